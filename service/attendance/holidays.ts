import solarlunar from 'solarlunar'

/** What is different on a day. */
interface PublicDay {
  /** Of a holiday itself; a day that is only free or worked for one has none. */
  name?: string
  isWorked: boolean
}
const DAY = 86_400_000
const text = (year: number, month: number, day: number) =>
  new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10)

/** The days that are free by law, each year anew; empty where the calendar of the moon isn't known. */
function* legalDays(year: number): Generator<[day: string, name: string]> {
  const lunar = (month: number, day: number, later = 0) => {
    const found = solarlunar.lunar2solar(year, month, day)
    return found === -1 ? '' : text(found.cYear, found.cMonth, found.cDay + later)
  }
  yield [text(year, 1, 1), '元旦']
  // Since 2025 its eve is free, too, and so is 2 May.
  const isLonger = year >= 2025
  for (const day of isLonger ? [-1, 0, 1, 2] : [0, 1, 2]) yield [lunar(1, 1, day), '春节']
  const term = solarlunar.getTerm(year, PURE_BRIGHTNESS)
  yield [term > 0 ? text(year, 4, term) : '', '清明节']
  for (const day of isLonger ? [1, 2] : [1]) yield [text(year, 5, day), '劳动节']
  yield [lunar(5, 5), '端午节']
  yield [lunar(8, 15), '中秋节']
  for (const day of [1, 2, 3]) yield [text(year, 10, day), '国庆节']
}
/** Its place among the 24 terms of a solar year. */
const PURE_BRIGHTNESS = 7

/**
 * What is announced for a year in the autumn before it: the days that are free around its holidays, and the weekend days
 * that are worked for them. `a..b` are all days from a to b.
 */
const ANNOUNCED: Record<number, { free: string; worked: string }> = {
  2025: {
    free: '2025-01-28..2025-02-04 2025-04-04..2025-04-06 2025-05-01..2025-05-05 2025-05-31..2025-06-02 2025-10-01..2025-10-08',
    worked: '2025-01-26 2025-02-08 2025-04-27 2025-09-28 2025-10-11',
  },
  2026: {
    free: '2026-01-01..2026-01-03 2026-02-15..2026-02-23 2026-04-04..2026-04-06 2026-05-01..2026-05-05 2026-06-19..2026-06-21 2026-09-25..2026-09-27 2026-10-01..2026-10-07',
    worked: '2026-01-04 2026-02-14 2026-02-28 2026-05-09 2026-09-20 2026-10-10',
  },
}
const days = (list = '') =>
  list.split(' ').flatMap((stretch) => {
    const [first, last = first] = stretch.split('..').map((day) => Date.parse(day)) as [number, number?]
    return Array.from({ length: (last - first) / DAY + 1 || 0 }, (_, index) =>
      new Date(first + index * DAY).toISOString().slice(0, 10),
    )
  })

const years = new Map<number, ReadonlyMap<string, PublicDay>>()
/** The days of a year that are no usual ones. */
function publicDays(year: number) {
  const known = years.get(year)
  if (known) return known
  const { free, worked } = ANNOUNCED[year] ?? {}
  const found = new Map<string, PublicDay>([
    ...days(worked).map((day) => [day, { isWorked: true }] as const),
    ...days(free).map((day) => [day, { isWorked: false }] as const),
    ...[...legalDays(year)].map(([day, name]) => [day, { name, isWorked: false }] as const),
  ])
  found.delete('')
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
