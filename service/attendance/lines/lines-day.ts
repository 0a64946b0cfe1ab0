import { parse } from 'valibot'
import { FREE_DAY, type PlannedDay } from '../groups/groups-plans.ts'
import { clockOf, DAY, lengthOf, minutesOf, segments, type Stretch } from '../shifts/shift.ts'

export const HALF_HOUR = 30
/** Those of a day, by the minutes since its midnight. */
export const HALF_HOURS = Array.from({ length: DAY / HALF_HOUR }, (_, index) => index * HALF_HOUR)

/** Which part of a day somebody works. */
export const DayPart = { whole: 1, morning: 2, afternoon: 3 } as const

/** A day that was painted half hour by half hour. */
export interface PaintedDay {
  day_type: number
  /** When the afternoon begins, or nothing. */
  middle_line: string
  /** Its worked half hours in order: the minutes since midnight, and what is done then; 0 where nobody says. */
  work: readonly (readonly [from: number, customer_hour_salary_work_id: number])[]
}

const stretchesIn = ({ work }: Pick<PaintedDay, 'work'>) =>
  work.reduce<[number, number][]>((stretches, [from]) => {
    const last = stretches.at(-1)
    if (last?.[1] === from) last[1] += HALF_HOUR
    else stretches.push([from, from + HALF_HOUR])
    return stretches
  }, [])

/** The other way round, for somebody whose day is a shift. */
export const halfHoursIn = (work: readonly Stretch[]) =>
  HALF_HOURS.filter((at) => work.some(([from, to]) => from < at + HALF_HOUR && to > at))

/** "09:00 - 12:00" for each stretch; one until midnight ends at 24:00. */
export const timesIn = (day: Pick<PaintedDay, 'work'>) =>
  stretchesIn(day).map(([from, to]) => `${clockOf(from)} - ${to === DAY ? '24:00' : clockOf(to)}`)

/** What somebody has to do on it. */
export function paintedDay(day: PaintedDay): PlannedDay {
  const work = stretchesIn(day)
  if (!work.length) return FREE_DAY
  const days = day.day_type === DayPart.whole ? 1 : 0.5
  const values = work.map(([from, to]) => ({
    work_time: clockOf(from),
    closing_type: to === DAY ? 2 : 1,
    closing_time: clockOf(to),
  }))
  return {
    shift: {
      shift_setting_id: 0,
      shift_name: timesIn(day).join('、'),
      shift_hours: days,
      values: parse(segments, values),
      open_rest_time: 0,
      rest_start_time: '',
      rest_end_time: '',
    },
    work,
    minutes: lengthOf(work),
    days,
    ...(day.middle_line && { middle: minutesOf(day.middle_line) }),
  }
}
