import { isDate } from '../../input.ts'

const WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]

/** The last character of a resident identity number: it follows from the 17 digits before it. */
export function checkCharacter(digits: string) {
  const sum = WEIGHTS.reduce((total, weight, at) => total + weight * Number(digits[at]), 0)
  return '10X98765432'[sum % 11]!
}

/** As papers print it, it has blanks within. */
const plain = (id_card: string) => id_card.replaceAll(/\s/g, '')

/** The day of birth and the sex that a number holds. Those of before 1999 have 15 digits, without a century. */
export function toldBy(id_card: string) {
  const [, year, month, day, order] =
    /^\d{6}(\d\d(?=\d{7}$)|\d{4}(?=\d{7}[\dX]$))(\d\d)(\d\d)(\d{3})/i.exec(plain(id_card)) ?? []
  const birth = [year?.padStart(4, '19'), month, day].join('-')
  return isDate(birth) ? { birth, sex: Number(order) % 2 ? 1 : 2 } : undefined
}

/** Those of 15 digits have no check character. */
export function isResidentId(text: string) {
  const number = plain(text)
  return (
    toldBy(number) !== undefined &&
    (number.length === 15 || checkCharacter(number) === number[17]!.toUpperCase())
  )
}
