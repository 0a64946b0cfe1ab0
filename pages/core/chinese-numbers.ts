/**
 * Turns Chinese number words into numbers in one pass from the left, and whole numbers into words
 * by recursing on the largest unit's count and the rest.
 */
const digits = '零一二三四五六七八九'
const units = ['', '十', '百', '千']

/** The value of a Chinese number word; NaN when it is none. */
export function Chinese_to_Arabia(text: string): number {
  let ended = 0 // closed by 亿
  let open = 0 // closed by 万
  let section = 0
  let digit: number | undefined
  for (const letter of text) {
    const unit = units.indexOf(letter)
    if (digits.includes(letter)) digit = digits.indexOf(letter)
    else if (unit > 0) {
      // A unit without a digit counts once: 十五 is 10 + 5.
      section += (digit || 1) * 10 ** unit
      digit = undefined
    } else if (letter === '万' || letter === '亿') {
      const value = section + (digit ?? 0)
      section = 0
      digit = undefined
      if (letter === '万') open += value * 1e4
      else if (open + value > 0) [ended, open] = [ended + (open + value) * 1e8, 0]
      else ended *= 1e8
    } else return NaN
  }
  return ended + open + section + (digit ?? 0)
}

/** Writes a whole number in Chinese: 1010 is 一千零一十, 100010 十万零一十. */
export const Arabia_to_Chinese = (number: number) =>
  Number.isSafeInteger(number) && number >= 0 ? write(number).replace(/^一十/, '十') : ''

/**
 * Must stay largest first, since write takes the first that fits.
 */
const steps: readonly [value: number, unit: string][] = [
  [1e8, '亿'],
  [1e4, '万'],
  [1e3, '千'],
  [1e2, '百'],
  [10, '十'],
]
function write(number: number): string {
  const [value, unit] = steps.find(([value]) => number >= value) ?? [1, '']
  if (!unit) return digits[number]!
  const rest = number % value
  // A rest that skips the next lower place needs 零: 1010 leaves 10, under 100.
  const gap = rest < value / 10 ? '零' : ''
  return write(Math.floor(number / value)) + unit + (rest ? gap + write(rest) : '')
}
