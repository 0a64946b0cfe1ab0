import { datesBetween, dayAfter, dayBefore } from '../ground/days.ts'
import { once } from '../ground/once.ts'
import type { PlannedDays } from './attendance.ts'
import { minutesSince } from './calendar.ts'
import { type AttendancePlan, AttendanceType } from './groups/groups-plans.ts'
import { isLegalHoliday } from './holidays.ts'
import { beginOf, endOf } from './results/slots.ts'
import { DAY, minutesOf } from './shifts/shift.ts'

/** A time beside planned work, in minutes since the midnight of the day to which it belongs. */
export interface Beside {
  date: string
  side: 'before' | 'after' | 'free'
  from: number
  to: number
  /** When that day's work had ended, after it. */
  ended?: number
}

/** So long after his work somebody may leave, and so long before it he may come, in minutes. */
const LEAVES = 300
const COMES = 180
/** Who comes when he likes begins his day at its time. */
const COMES_FREELY = 60

/**
 * Each moment belongs to one working day of somebody: a night shift and what he works after it to the day on which that
 * began.
 *
 *     const days = workingDays(planned, group)
 *     days.begins('2026-03-12') // 300, which is 5:00
 *     days.beside('2026-03-12 17:00', '2026-03-12 20:00') // [{ date: '2026-03-12', side: 'after', from: 1080, to: 1200, … }]
 */
export function workingDays(
  planned: PlannedDays,
  group: (date: string) => (AttendancePlan & { start_time: string }) | undefined,
) {
  /** In minutes since the midnight of a day: there after a free one, else when his group says, but well away from work. */
  const begins = once((date: string) => {
    const [yesterday, today] = [planned(dayBefore(date)), planned(date)]
    const rules = group(date)
    const isFree = rules?.attendance_type === AttendanceType.free
    const starts = isFree ? rules.attendance_value.working_day_start : rules?.start_time || '05:00'
    const left = yesterday.minutes ? endOf(yesterday)! - DAY : -Infinity
    const comes = beginOf(today) ?? Infinity
    const [earliest, latest] = [left + LEAVES, comes - (isFree ? COMES_FREELY : COMES)]
    if (earliest > latest) return Math.round((left + comes) / 2)
    return Math.min(latest, Math.max(earliest, yesterday.minutes ? minutesOf(starts) : 0))
  })

  /** What of a time, in minutes since the midnight of a day, belongs to that day and lies beside its work. */
  function besideOn(date: string, start: number, end: number): Beside[] {
    const from = Math.max(start, begins(date))
    const to = Math.min(end, begins(dayAfter(date)) + DAY)
    const { shift, work } = planned(date)
    const pieces: Beside[] =
      shift && !isLegalHoliday(date)
        ? [
            { date, side: 'before', from, to: Math.min(to, work[0]![0]) },
            { date, side: 'after', from: Math.max(from, work.at(-1)![1]), to, ended: work.at(-1)![1] },
          ]
        : [{ date, side: 'free', from, to }]
    return pieces.filter((one) => one.from < one.to)
  }

  return {
    planned,
    begins,
    besideOn,
    /** The same of any time, `YYYY-MM-DD HH:mm`. */
    beside: (start: string, end: string) =>
      // A day of who comes at midnight has begun on the evening before.
      [...datesBetween(dayBefore(start), dayAfter(end))].flatMap((date) =>
        besideOn(date, minutesSince(date, start), minutesSince(date, end)),
      ),
  }
}
export type WorkingDays = ReturnType<typeof workingDays>
