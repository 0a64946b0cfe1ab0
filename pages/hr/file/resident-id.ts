import { isValidIdCardNumber } from '@/core/checks.ts'

const REGIONS =
  '11 12 13 14 15 21 22 23 31 32 33 34 35 36 37 41 42 43 44 45 46 50 51 52 53 54 61 62 63 64 65 71 81 82 91'

/** Numbers of before 1999 have 15 digits: the year without its century, and no check character. */
const isOld = (text: string) => text.length === 15

/** The day of birth that a resident identity number tells. */
export function birthIn(text: string) {
  const digits = isOld(text) ? `19${text.slice(6, 12)}` : text.slice(6, 14)
  return `${digits.slice(0, 4)}-${digits.slice(4, 6)}-${digits.slice(6)}`
}
/** 1 male, 0 female. */
export const sexIn = (text: string) => Number(text[isOld(text) ? 14 : 16]) % 2

const isDay = (day: string) => {
  const date = new Date(`${day}T00:00:00Z`)
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(day)
}

/** What is wrong with a resident identity number; empty when nothing is. */
export function validateResidentIdNumber(text: string): string {
  if (!/^(\d{15}|\d{17}[\dX])$/i.test(text)) return '你输入的身份证长度或格式错误'
  if (!REGIONS.split(' ').includes(text.slice(0, 2))) return '你的身份证地区非法'
  if (!isDay(birthIn(text))) return '身份证上的出生日期非法'
  return isOld(text) || isValidIdCardNumber(text) ? '' : '你输入的身份证号非法'
}
