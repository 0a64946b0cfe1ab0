import { isDate } from '../../input.ts'

const WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]

/** The last character of a resident identity number: it follows from the 17 digits before it. */
export function checkCharacter(digits: string) {
  const sum = WEIGHTS.reduce((total, weight, at) => total + weight * Number(digits[at]), 0)
  return '10X98765432'[sum % 11]!
}

/** Those of before 1999 have 15 digits, without a century and a check character. */
export function isResidentId(text: string) {
  const [, year, month, day] = /^\d{6}(\d\d|\d{4})(\d\d)(\d\d)\d{3}([\dX]?)$/i.exec(text) ?? []
  if (!year || !isDate([year.padStart(4, '19'), month, day].join('-'))) return false
  return text.length === 15 || (text.length === 18 && checkCharacter(text) === text[17]!.toUpperCase())
}
