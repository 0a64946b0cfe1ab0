/** What a browser may open and what may be downloaded: http and https, nothing else. */
export const isWebAddress = (address: string) =>
  URL.canParse(address) && ['http:', 'https:'].includes(new URL(address).protocol)

export function checkWebAddress(address: string) {
  if (!isWebAddress(address)) throw new Error('URL协议不支持，仅支持http://和https://')
}
