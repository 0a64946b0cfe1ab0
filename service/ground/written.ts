import { pipe, transform } from 'valibot'
import { refuse } from '../frame.ts'
import { isDate, must, orText } from '../input.ts'
import { personName } from './person-name.ts'

/** What people write into sheets, as the service keeps it. */

/** Also with wide digits and spaces around it. */
const plain = (text: string) => text.normalize('NFKC').trim()

const DAY = /^(\d{4})(?:\s*[-/.年]\s*(\d\d?)\s*[-/.月]\s*(\d\d?)\s*日?|(\d\d)(\d\d))(?:[T ][\d:.]+Z?)?$/

/** A day, however it is written, as long as it can only mean one: 2026/1/31, 2026.1.31, 2026年1月31日, 20260131. */
export function writtenDay(text: string, what = '日期'): string {
  const given = plain(text)
  if (!given || given === '0000-00-00') return ''
  const [, ...parts] = DAY.exec(given) ?? refuse(`${what}应写成2026-01-31`)
  const day = parts.flatMap((part) => part?.padStart(2, '0') ?? []).join('-')
  return isDate(day) ? day : refuse(`${what}“${given}”不存在`)
}
/** A column of days, or a field of them: `readSheet(file, { start_date: ['开始日期', day('开始日期')] })` */
export const day = (what: string) =>
  pipe(
    orText(),
    transform((text) => writtenDay(text, what)),
  )

/** A mobile number without what people put between or before its digits: 138 0000 0001, 138-0000-0001, +86 138…. */
export const writtenMobile = (text: string) =>
  plain(text)
    .replaceAll(/[\s\p{Pd}().]/gu, '')
    .replace(/^(?:\+|00)?86(?=1\d{10}$)/, '')
export const mobileNumber = (missing?: string) =>
  pipe(
    orText(),
    transform((text) => writtenMobile(text) || (missing === undefined ? '' : refuse(missing))),
  )

/** How somebody is called; without that, the call says what is missing. */
export const mustName = (missing: string) => pipe(must(missing), transform(personName))

const NUMERALS = '零一二三四五六七八九十'
const asSpoken = (text: string) =>
  plain(text)
    .replace('两', '二')
    .replace(/\d+/, (digits) => NUMERALS[Number(digits)] ?? digits)
/** Which of the choices is meant, also by its beginning or end, or with digits: 汉, 身份证, 3个月. -1 where none is, or several are. */
export function choiceMeant(given: string, choices: readonly string[]): number {
  const wanted = asSpoken(given)
  const names = choices.map(asSpoken)
  if (names.includes(wanted)) return names.indexOf(wanted)
  const found = names.flatMap((name, at) => {
    const isShort = (name.startsWith(wanted) || name.endsWith(wanted)) && name.length <= wanted.length * 3
    return isShort ? at : []
  })
  return found.length === 1 ? found[0]! : -1
}

/** Longer lists nobody reads. */
const MOST_CHOICES = 15
/** What isn't among the choices is refused with them. */
export const refuseChoice = (what: string, given: string, choices: readonly string[]): never =>
  refuse(`${what}“${given}”不存在${choices.length <= MOST_CHOICES ? `，可填写：${choices.join('、')}` : ''}`)
