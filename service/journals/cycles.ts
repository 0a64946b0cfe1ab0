import dayjs, { type Dayjs } from 'dayjs'
import { isLegalHoliday, publicHolidays } from '../attendance/holidays.ts'

/** How often a template is written on; the codes are on the wire. */
export const CycleType = { daily: 1, weekly: 2, monthly: 3 } as const
export const Deadline = { same: 1, next: 2 } as const

export interface CycleRules {
  type: number
  /** The deadline lies in the same stretch or in the next one. */
  end_time_type: number
  /** Monday to Sunday as 1 to 7, or a day of the month. */
  end_time_day: number | string
  end_time: string
  skip_weekend?: number
  skip_festival?: number
}

/** A stretch of time for which a journal is due. */
export interface Cycle {
  /** The day, Monday or first of the month that it is called by. */
  day: string
  /** From when a journal counts for it, until when it is on time, and when the next begins. */
  start: string
  end: string
  next: string
}

const UNIT = { [CycleType.daily]: 'day', [CycleType.weekly]: 'week', [CycleType.monthly]: 'month' } as const
const unitOf = ({ type }: CycleRules) => UNIT[type as keyof typeof UNIT] ?? 'day'
const dayOf = (time: Dayjs) => time.format('YYYY-MM-DD')
const stamp = (time: Dayjs) => time.format('YYYY-MM-DD HH:mm:ss')

/** On a day that its template leaves out nobody has to write, though anybody may. */
export function isLeftOut(day: string, { type, skip_weekend, skip_festival }: CycleRules): boolean {
  if (type !== CycleType.daily) return false
  const worked = publicHolidays.get(day)
  const isWeekend = worked !== true && new Date(`${day}T00:00:00Z`).getUTCDay() % 6 === 0
  const isFestival = worked === false || isLegalHoliday(day)
  return Boolean((skip_weekend && isWeekend) || (skip_festival && isFestival))
}

/** Weeks begin on Monday. */
const startOf = (time: Dayjs, unit: 'day' | 'week' | 'month') =>
  unit === 'week' ? time.subtract((time.day() + 6) % 7, 'day').startOf('day') : time.startOf(unit)

/** Where the next stretch begins, or the one before, over all days that are left out. */
function beside(first: Dayjs, by: 1 | -1, rules: CycleRules): Dayjs {
  let found = first.add(by, unitOf(rules))
  while (isLeftOut(dayOf(found), rules)) found = found.add(by, 'day')
  return found
}

/** The moment within the stretch that begins here at which its deadline, or the start of what follows it, lies. */
function momentIn(first: Dayjs, { type, end_time_day, end_time }: CycleRules): Dayjs {
  const [hour = 0, minute = 0] = end_time.split(':').map((part) => Number(part) || 0)
  const wanted = Number(end_time_day) || 1
  const day =
    type === CycleType.weekly
      ? first.add(Math.min(wanted, 7) - 1, 'day')
      : type === CycleType.monthly
        ? first.date(Math.min(wanted, first.daysInMonth()))
        : first
  return day.hour(hour).minute(minute)
}

function cycleFrom(first: Dayjs, rules: CycleRules): Cycle {
  const after = beside(first, 1, rules)
  const isSame = rules.end_time_type !== Deadline.next
  const deadline = momentIn(isSame ? first : after, rules)
  return {
    day: dayOf(first),
    start: stamp(isSame ? first : momentIn(first, rules)),
    end: stamp(deadline),
    next: stamp(isSame ? after : deadline),
  }
}

/** The stretch that a moment belongs to; days that are left out belong to the one before them. */
export function cycleAt(time: string, rules: CycleRules): Cycle {
  const here = startOf(dayjs(time), unitOf(rules))
  const first = isLeftOut(dayOf(here), rules) ? beside(here, -1, rules) : here
  const found = cycleFrom(first, rules)
  return found.start > time ? cycleFrom(beside(first, -1, rules), rules) : found
}

/** The whole day, week or month of a moment, for what somebody writes though nothing is due. */
export function wholeCycleAt(time: string, rules: CycleRules): Cycle {
  const first = startOf(dayjs(time), unitOf(rules))
  const next = first.add(1, unitOf(rules))
  return {
    day: dayOf(first),
    start: stamp(first),
    end: stamp(next.subtract(1, 'second')),
    next: stamp(next),
  }
}

/** All stretches from the one in which a template was made to that of a moment, the newest first. */
export function* cyclesBetween(from: string, to: string, rules: CycleRules): Generator<Cycle> {
  let one = cycleAt(to, rules)
  while (one.next > from) {
    yield one
    one = cycleFrom(beside(dayjs(one.day), -1, rules), rules)
  }
}

/** When people are to be reminded next, after a moment; never on a day that is left out. */
export function nextReminder(
  time: string,
  rules: CycleRules & { remind_time_day: number | string; remind_time: string },
): string {
  const at = { ...rules, end_time_day: rules.remind_time_day, end_time: rules.remind_time }
  const first = startOf(dayjs(time), unitOf(rules))
  const here = stamp(momentIn(first, at))
  return here > time && !isLeftOut(dayOf(first), rules) ? here : stamp(momentIn(beside(first, 1, rules), at))
}
