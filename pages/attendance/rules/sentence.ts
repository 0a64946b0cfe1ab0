/** The number in what was typed, with as many decimals as the format has, such as "0.00", and no larger than `max`. */
export function typedNumber(typed: string, format = '0', max = Infinity): number | string {
  const decimals = format.split('.')[1]?.length ?? 0
  const [number = ''] = new RegExp(`\\d+${decimals ? `(\\.\\d{0,${decimals}})?` : ''}`).exec(typed) ?? []
  if (number === '') return ''
  // While more is being typed, the point stays.
  return Number(number) > max ? max : /\.0*$/.test(number) ? number : Number(number)
}
