import {
  finite,
  type GenericSchema,
  nullish,
  number,
  optional,
  pipe,
  rawTransform,
  string,
  transform,
  union,
  unknown,
} from 'valibot'
import { refuse } from './frame.ts'

/** Descriptions of call fields. Queries carry everything as text, bodies carry numbers now so, now so. */

/** The most characters that people may write into one field. The fields of the pages end there as well. */
export const LONGEST_TEXT = 10_000
/** What pages put together may be longer: a signature, the ids of all colleagues. */
const LONGEST = 1_000_000

/** Refuses what is too long. */
export const checkLength = (written: string, most = LONGEST_TEXT) =>
  written.length > most ? refuse(`内容不能超过${most}个字符`) : written
const textUpTo = (most: number) =>
  pipe(
    union([string(), number()]),
    transform((value) => checkLength(String(value), most)),
  )
export const text = textUpTo(LONGEST_TEXT)
export const num = pipe(
  union([
    number(),
    pipe(
      string(),
      transform((value) => (value.trim() === '' ? NaN : Number(value))),
    ),
  ]),
  number(),
  finite(),
)

/** What isn't a number, such as a list, gives none. */
export const numberOf = (value: unknown) => (typeof value === 'object' || value === '' ? NaN : Number(value))

/** May be missing, null or empty; then it is the value given here. */
export const orText = (missing = '', most = LONGEST_TEXT) =>
  pipe(
    nullish(textUpTo(most), missing),
    transform((value) => value ?? missing),
  )
/** What pages have put together, such as ids joined by commas, or nothing. */
export const orMade = orText('', LONGEST)
export const orNum = (missing = 0) =>
  pipe(
    optional(unknown(), ''),
    transform((value) => {
      const given = numberOf(value)
      return Number.isFinite(given) ? given : missing
    }),
  )

/** A text without which the call says what is missing. */
export const must = (missing: string, most = LONGEST_TEXT) =>
  pipe(
    orText('', most),
    transform((value) => value.trim() || refuse(missing)),
  )

/** Whether the calendar has such a day, `YYYY-MM-DD`. */
export function isDate(day: string) {
  const time = Date.parse(`${day}T00:00:00Z`)
  return !Number.isNaN(time) && new Date(time).toISOString().slice(0, 10) === day
}
/** 24:00 is the end of a day. */
const TIME = /^( (([01]\d|2[0-3]):[0-5]\d(:[0-5]\d)?|24:00(:00)?))?$/
/** Whether it is a day, perhaps with a time: `YYYY-MM-DD HH:mm`, also with seconds. */
export const isMoment = (value: string) => isDate(value.slice(0, 10)) && TIME.test(value.slice(10))

/** Refuse what no calendar has. */
export const realDate = (day: string) => (isDate(day) ? day : refuse(`日期不正确：${day}`))
export const realMoment = (value: string) => (isMoment(value) ? value : refuse(`时间不正确：${value}`))

export const date = pipe(text, transform(realDate))
export const moment = pipe(text, transform(realMoment))
/** A day without which the call says what is missing. */
export const mustDate = (missing: string) => pipe(must(missing), transform(realDate))
/** A day, or nothing. Of `0000-00-00` nobody knows which it was. */
export const orDate = pipe(
  orText(),
  transform((day) => (!day || day === '0000-00-00' ? day : realDate(day))),
)

/** No list has more pages, and the numbers of a database end somewhere. */
const LAST_PAGE = 1_000_000_000
/** Which page of a list, from 1. */
export const pageNumber = pipe(
  orNum(1),
  transform((value) => Math.min(Math.max(1, Math.trunc(value)), LAST_PAGE)),
)

/** Ids, joined by commas or as a list. */
export const ids = pipe(
  optional(unknown(), ''),
  transform((value) =>
    (Array.isArray(value) ? value : typeof value === 'object' ? [] : String(value).split(','))
      .map(numberOf)
      .filter((one) => Number.isSafeInteger(one) && one > 0),
  ),
)

/** A record or list that may travel as its JSON text. */
export const json = <T>(schema: GenericSchema<unknown, T>) =>
  pipe(
    unknown(),
    rawTransform<unknown, unknown>(({ dataset, addIssue, NEVER }) => {
      if (typeof dataset.value !== 'string') return dataset.value
      try {
        return JSON.parse(dataset.value)
      } catch {
        addIssue({ message: 'not JSON' })
        return NEVER
      }
    }),
    schema,
  )
