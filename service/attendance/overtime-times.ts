import { datesBetween, dayAfter, dayBefore } from '../ground/days.ts'
import { minutesSince } from './calendar.ts'
import { DAY, minutesOf } from './shifts/shift.ts'

/** When overtime begins and ends, `YYYY-MM-DD HH:mm`; whole days end at 24:00. */
export interface OvertimePeriod {
  start_time: string
  end_time: string
}
export const isWhole = ({ end_time }: Pick<OvertimePeriod, 'end_time'>) => end_time.endsWith('24:00')

/** More than a day means the same hours of each one. */
export function timesOf({ start_time, end_time }: OvertimePeriod): OvertimePeriod[] {
  const [first, last] = [start_time.slice(0, 10), end_time.slice(0, 10)]
  if (isWhole({ end_time }))
    return [...datesBetween(first, last)].map((date) => ({
      start_time: `${date} 00:00`,
      end_time: `${date} 24:00`,
    }))
  const [from, to] = [start_time.slice(11), end_time.slice(11)]
  if (minutesSince(first, end_time) - minutesOf(from) <= DAY) return [{ start_time, end_time }]
  const isNight = to <= from
  return [...datesBetween(first, isNight ? dayBefore(last) : last)].map((date) => ({
    start_time: `${date} ${from}`,
    end_time: `${isNight ? dayAfter(date) : date} ${to}`,
  }))
}
