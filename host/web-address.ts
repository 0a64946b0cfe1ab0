/** What a browser may open and what may be downloaded: http and https, nothing else. */
export const isWebAddress = (address: string) =>
  URL.canParse(address) && ['http:', 'https:'].includes(new URL(address).protocol)
