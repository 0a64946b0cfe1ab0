import dayjs from 'dayjs'
import { once } from './once.ts'

/** Days as `YYYY-MM-DD`. */

const DAY_MS = 86_400_000
/** Nobody asks for longer at once; a slip of the year is caught here. */
const MOST_DAYS = 400

/** Since 1970, so neither time zones nor clock changes matter. */
export const dayNumber = (day: string) => Math.floor(Date.parse(day.slice(0, 10)) / DAY_MS)
export const dayOf = once((number: number) => new Date(number * DAY_MS).toISOString().slice(0, 10))

export const dayBefore = (day: string) => dayOf(dayNumber(day) - 1)
export const dayAfter = (day: string) => dayOf(dayNumber(day) + 1)
export function* datesBetween(start: string, end: string) {
  const first = dayNumber(start)
  const last = dayNumber(end)
  for (let day = first; day <= last && day - first < MOST_DAYS; day++) yield dayOf(day)
}

export const addMonths = (day: string, months: number, days = 0) =>
  dayjs(day).add(months, 'month').add(days, 'day').format('YYYY-MM-DD')
export const addDays = (day: string, days: number) => addMonths(day, 0, days)

export const isDay = (day: string) => day !== '' && day !== '0000-00-00'

const hasLeapDay = (year: number) => new Date(year, 1, 29).getDate() === 29
/** The day in another year, which may have no 29 February. */
const inYear = (day: string, year: number) =>
  day.endsWith('-02-29') && !hasLeapDay(year) ? `${year}-02-28` : `${year}${day.slice(4)}`

/** Whole years between two days; none without a first day. */
export function yearsBetween(from: string, to: string) {
  if (!isDay(from)) return 0
  const year = Number(to.slice(0, 4))
  return Math.max(0, year - Number(from.slice(0, 4)) - (to < inYear(from, year) ? 1 : 0))
}

/** How long it has been, in words; empty without a first day or before it. */
export function lengthBetween(from: string, to: string) {
  const months = isDay(from) ? dayjs(to).diff(from, 'month') : -1
  if (months < 0) return ''
  const years = Math.floor(months / 12)
  return [years && `${years}年`, (months % 12 || !years) && `${months % 12}个月`].filter(Boolean).join('')
}

export const daysBetween = (from: string, to: string) => dayjs(to).diff(from, 'day')

/** The next time that a day comes round, from a day on; the day itself doesn't count. */
export function nextYearly(day: string, from: string) {
  let year = Number(from.slice(0, 4))
  while (inYear(day, year) < from || inYear(day, year) <= day) year++
  return inYear(day, year)
}

export function endOfNextMonth(day: string) {
  const [year, month] = day.split('-').map(Number) as [number, number]
  return new Date(Date.UTC(year, month + 1, 0)).toISOString().slice(0, 10)
}

/** 2026年9月12日, also of the start of a time. */
export const dayInWords = (day: string) => `${Number(day.slice(0, 4))}年${monthDay(day)}`
/** 9月12日, where the year is plain. */
export const monthDay = (day: string) => `${Number(day.slice(5, 7))}月${Number(day.slice(8, 10))}日`
