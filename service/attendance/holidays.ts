import { getSolarDateFromLunar } from 'chinese-days'
import announced from 'chinese-days/dist/chinese-days.json' with { type: 'json' }
import { dayAfter } from '../ground/days.ts'
import { weekdayOf } from './groups/groups-plans.ts'

/** What is different on a day. */
interface PublicDay {
  /** Of a holiday itself; a day that is only free or worked for one has none. */
  name?: string
  isWorked: boolean
}
const text = (year: number, month: number, day: number) =>
  new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10)

/** The days that are free by law, each year anew; empty where the calendar of the moon isn't known. */
function* legalDays(year: number): Generator<[day: string, name: string]> {
  const isKnown = year < 2100
  const lunar = (month: number, day: number, later = 0) => {
    if (!isKnown) return ''
    const { date } = getSolarDateFromLunar(new Date(year, month - 1, day))
    return text(year, Number(date.slice(5, 7)), Number(date.slice(8)) + later)
  }
  yield [text(year, 1, 1), '元旦']
  // Since 2025 its eve is free, too, and so is 2 May.
  const isLonger = year >= 2025
  for (const day of isLonger ? [-1, 0, 1, 2] : [0, 1, 2]) yield [lunar(1, 1, day), '春节']
  yield [isKnown ? text(year, 4, pureBrightness(year % 100)) : '', '清明节']
  for (const day of isLonger ? [1, 2] : [1]) yield [text(year, 5, day), '劳动节']
  yield [lunar(5, 5), '端午节']
  yield [lunar(8, 15), '中秋节']
  for (const day of [1, 2, 3]) yield [text(year, 10, day), '国庆节']
}
/** On which day of April it is, in a year of this century. */
const pureBrightness = (year: number) => Math.floor(year * 0.2422 + 4.81) - Math.floor(year / 4)

/** The next working days are free for legal ones that fall on a weekend, or on one another. */
function madeUpFor(legal: readonly string[]) {
  const free = new Set(legal)
  const isFree = (day: string) => weekdayOf(day) > 5 || free.has(day)
  return legal
    .filter((day, index) => weekdayOf(day) > 5 || legal.indexOf(day) < index)
    .map((lost) => {
      let day = lost
      while (isFree(day)) day = dayAfter(day)
      free.add(day)
      return day
    })
}

/**
 * The state announces in autumn which days of the next year are free around its holidays, and which weekend days are
 * worked for them. Until then only the legal days are known, and how they are made up for.
 */
const daysIn = (year: number, days: object) => Object.keys(days).filter((day) => day.startsWith(`${year}-`))

const years = new Map<number, ReadonlyMap<string, PublicDay>>()
/** The days of a year that are no usual ones. */
function publicDays(year: number) {
  const known = years.get(year)
  if (known) return known
  const legal = [...legalDays(year)].filter(([day]) => day)
  const free = daysIn(year, announced.holidays)
  const found = new Map<string, PublicDay>([
    ...daysIn(year, announced.workdays).map((day) => [day, { isWorked: true }] as const),
    ...(free.length ? free : madeUpFor(legal.map(([day]) => day))).map(
      (day) => [day, { isWorked: false }] as const,
    ),
    ...legal.map(([day, name]) => [day, { name, isWorked: false }] as const),
  ])
  years.set(year, found)
  return found
}
const on = (date: string) => publicDays(Number(date.slice(0, 4))).get(date)

export const isLegalHoliday = (date: string) => on(date)?.name !== undefined

/** True is worked, false is free. */
export const publicHolidays = { get: (date: string) => on(date)?.isWorked }

const REST = 2
const WORK = 3
/** The days of a month, `YYYYMM`, that are no usual ones, as the calendar shows them. */
export const holidaysIn = (month: string) =>
  [...publicDays(Number(month.slice(0, 4)))]
    .map(([day, { name = '', isWorked }]) => ({
      date: day.replaceAll('-', ''),
      holiday_legal: Number(name !== ''),
      holiday_or_cn: name,
      holiday_value: name ? 1 : isWorked ? WORK : REST,
      holiday_value_cn: name ? '' : isWorked ? '补班' : '放假',
    }))
    .filter(({ date }) => date.startsWith(month))
    .sort((one, other) => one.date.localeCompare(other.date))
