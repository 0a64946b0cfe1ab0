/**
 * Public holidays: their legal days, all days that are free with them, and the weekend days that are worked for that.
 * `a..b` are all days from a to b.
 */
const HOLIDAYS = `
  元旦   2025-01-01             2025-01-01             -
  春节   2025-01-28..2025-01-31 2025-01-28..2025-02-04 2025-01-26,2025-02-08
  清明节 2025-04-04             2025-04-04..2025-04-06 -
  劳动节 2025-05-01..2025-05-02 2025-05-01..2025-05-05 2025-04-27
  端午节 2025-05-31             2025-05-31..2025-06-02 -
  国庆节 2025-10-01..2025-10-03 2025-10-01..2025-10-08 2025-09-28,2025-10-11
  中秋节 2025-10-06             2025-10-06             -
  元旦   2026-01-01             2026-01-01..2026-01-03 2026-01-04
  春节   2026-02-16..2026-02-19 2026-02-15..2026-02-23 2026-02-14,2026-02-28
  清明节 2026-04-05             2026-04-04..2026-04-06 -
  劳动节 2026-05-01..2026-05-02 2026-05-01..2026-05-05 2026-05-09
  端午节 2026-06-19             2026-06-19..2026-06-21 -
  中秋节 2026-09-25             2026-09-25..2026-09-27 -
  国庆节 2026-10-01..2026-10-03 2026-10-01..2026-10-07 2026-09-20,2026-10-10
  元旦   2027-01-01             2027-01-01             -
  春节   2027-02-05..2027-02-08 2027-02-05..2027-02-08 -
  清明节 2027-04-05             2027-04-05             -
  劳动节 2027-05-01..2027-05-02 2027-05-01..2027-05-02 -
  端午节 2027-06-09             2027-06-09             -
  中秋节 2027-09-15             2027-09-15             -
  国庆节 2027-10-01..2027-10-03 2027-10-01..2027-10-03 -`

function* days(list: string) {
  for (const stretch of list === '-' ? [] : list.split(',')) {
    const [first, last = first] = stretch.split('..') as [string, string?]
    for (let time = Date.parse(first); time <= Date.parse(last); time += 86_400_000)
      yield new Date(time).toISOString().slice(0, 10)
  }
}

/** What is different on a day, by `YYYY-MM-DD`. */
interface PublicDay {
  name: string
  isWorked: boolean
  /** A holiday itself, not a day that is only free with it. */
  isLegal: boolean
}
const publicDays = new Map<string, PublicDay>()
for (const line of HOLIDAYS.trim().split('\n')) {
  const [name, legal, free, worked] = line.trim().split(/\s+/) as [string, string, string, string]
  for (const day of days(worked)) publicDays.set(day, { name, isWorked: true, isLegal: false })
  for (const day of days(free))
    if (!publicDays.get(day)?.isLegal) publicDays.set(day, { name, isWorked: false, isLegal: false })
  for (const day of days(legal)) publicDays.set(day, { name, isWorked: false, isLegal: true })
}

export const isLegalHoliday = (date: string) => publicDays.get(date)?.isLegal ?? false

/** True is worked, false is free. */
export const publicHolidays: ReadonlyMap<string, boolean> = new Map(
  [...publicDays].map(([day, { isWorked }]) => [day, isWorked]),
)

const REST = 2
const WORK = 3
/** The days of a month, `YYYYMM`, that are no usual ones, as the calendar shows them. */
export const holidaysIn = (month: string) =>
  [...publicDays]
    .map(([day, { name, isWorked, isLegal }]) => ({
      date: day.replaceAll('-', ''),
      holiday_legal: Number(isLegal),
      holiday_or_cn: isLegal ? name : '',
      holiday_value: isLegal ? 1 : isWorked ? WORK : REST,
      holiday_value_cn: isLegal ? '' : isWorked ? '补班' : '放假',
    }))
    .filter(({ date }) => date.startsWith(month))
    .sort((one, other) => one.date.localeCompare(other.date))
