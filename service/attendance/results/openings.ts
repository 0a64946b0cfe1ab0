import { minutesSince, momentAt } from '../calendar.ts'
import { type AttendancePlan, AttendanceType, type PlannedDay } from '../groups/groups-plans.ts'
import { DAY, minutesOf } from '../shifts/shift.ts'
import { type GrantedTime, isWhole } from './overtime-day.ts'
import { beginOf, endOf } from './slots.ts'

/** Where a night shift ends, its last punch may come so much later, in minutes. */
const AFTER_NIGHT = 300
/** How long somebody may rest between his work and overtime that goes on with it. */
const BREAK = 120
/** How long after the end of his work somebody may leave. */
const AFTER_WORK = 60

type Days = readonly [before: string, date: string]
interface Around {
  /** What he has to do that day, and had to the day before. */
  today: PlannedDay
  yesterday: PlannedDay
  /** How his group works then, if he attends in any. */
  group: (AttendancePlan & { start_time: string }) | undefined
  overtime: readonly GrantedTime[]
}

/** When somebody stops working and begins again, in minutes since the midnight between two days. */
interface Night {
  last: number
  /** Nothing where he doesn't work on the second day. */
  first: number | undefined
}

/** His overtime goes on with what he did the day before, or begins the new one. */
function withOvertime([before, date]: Days, { last, first }: Night, overtime: readonly GrantedTime[]): Night {
  for (const one of overtime) {
    if (one.start_time < before || one.start_time.slice(0, 10) > date || isWhole(one)) continue
    const [from, to] = [minutesSince(date, one.start_time), minutesSince(date, one.end_time)]
    if (from < 0 || (from - last <= BREAK && to <= (first ?? to)))
      // He may go on to his shift at once.
      last = Math.max(last, Math.min(to, (first ?? Infinity) - 30))
    else first = Math.min(first ?? from, from)
  }
  return { last, first }
}

/**
 * When punches begin to be for the second of two days: between the end of what somebody did on the first, however late
 * that was, and the beginning of what he does then.
 */
export function opensOn(days: Days, { today, yesterday, group, overtime }: Around) {
  const free = group?.attendance_type === AttendanceType.free ? group.attendance_value : undefined
  const turn = minutesOf(free?.working_day_start ?? (group?.start_time || '05:00'))
  const night = { last: (endOf(yesterday) ?? 0) - DAY, first: beginOf(today) }
  const { last, first } = withOvertime(days, night, overtime)
  const opening = () => {
    // Who comes and goes as he likes begins his day at its time, unless he was still at work.
    if (free && last + AFTER_WORK <= turn) return Math.min(turn, (first ?? Infinity) - 60)
    if (first === undefined) return Math.max(turn, last + AFTER_NIGHT)
    return Math.max(Math.min(turn, first - 60), (last + first) / 2)
  }
  return momentAt(days[1], Math.round(opening()))
}
