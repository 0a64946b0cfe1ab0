import dayjs from 'dayjs'

/** Days as `YYYY-MM-DD`. */

export const addMonths = (day: string, months: number, days = 0) =>
  dayjs(day).add(months, 'month').add(days, 'day').format('YYYY-MM-DD')
export const addDays = (day: string, days: number) => addMonths(day, 0, days)

export const isDay = (day: string) => day !== '' && day !== '0000-00-00'

/** Whole years between two days; none without a first day. */
export const yearsBetween = (from: string, to: string) =>
  isDay(from) ? Math.max(0, dayjs(to).diff(from, 'year')) : 0
