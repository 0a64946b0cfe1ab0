import type { Service } from '../../frame.ts'
import { dayAfter } from '../../ground/days.ts'
import { once } from '../../ground/once.ts'
import { minutesSince, minutesUntil } from '../calendar.ts'
import { type AgreedOvertime, modeOn, wantsPunches } from '../overtime.ts'
import { OvertimeMode } from '../overtime-rules.ts'
import { DAY, type Stretch } from '../shifts/shift.ts'
import type { WorkingDays } from '../working-days.ts'
import { isWhole, type OvertimePeriod } from '../overtime-times.ts'
import { without } from './away.ts'
import type { ResultDay } from './results.ts'
import { beginOf, endOf, type Punch } from './slots.ts'

/** Overtime as it was granted. */
export interface GrantedTime extends OvertimePeriod {
  staff_approval_id: number
}

/** What begins of it on a day, from beginning to end, however late that is. */
export interface OvertimeStay extends GrantedTime {
  /** Its own punches, as far as he has to make any: he comes shortly before it, and leaves after it. */
  comes: string
  leaves: string
}

/** By which rule a day of a request was agreed; where his plan has moved it to another one since, that beside it. */
export function openAgreements({ db }: Pick<Service, 'db'>) {
  const find = db
    .prepare<[number], string | null>(
      `SELECT details ->> 'overtime_days' FROM approvals WHERE staff_approval_id = ?`,
    )
    .pluck()
  const daysOf = once((id: number) => JSON.parse(find.get(id) ?? '[]') as AgreedOvertime[])
  return (staff_approval_id: number, date: string) => {
    const days = daysOf(staff_approval_id)
    return days.findLast((one) => one.date <= date) ?? days[0]
  }
}

/** Of all that somebody was granted, what begins on a day. */
export function staysOn(
  date: string,
  granted: readonly GrantedTime[],
  away: readonly OvertimePeriod[],
  { planned, begins }: WorkingDays,
  agreed: ReturnType<typeof openAgreements>,
): OvertimeStay[] {
  if (!granted.length) return []
  const [today, tomorrow] = [planned(date), planned(dayAfter(date))]
  const [opens, closes] = [begins(date), begins(dayAfter(date)) + DAY]
  const owed = without(
    today.shift ? today.work : [],
    away.map((one) => [minutesSince(date, one.start_time), minutesUntil(date, one.end_time)]),
  )
  /** Who works then, or has just come for it, needn't punch once more. */
  const isAtWork = (at: number) =>
    (owed.length && at >= owed[0]![0] && at <= owed.at(-1)![1]) || at - DAY >= (beginOf(tomorrow) ?? Infinity)

  return granted.flatMap((one) => {
    const [from, to] = [minutesSince(date, one.start_time), minutesSince(date, one.end_time)]
    const isHere = isWhole(one)
      ? from === 0 && modeOn(planned, date) !== OvertimeMode.workday
      : from >= opens && from < closes
    if (!isHere) return []
    const { staff_approval_id, start_time, end_time } = one
    const stay = { staff_approval_id, start_time, end_time, comes: '', leaves: '' }
    const rule = agreed(staff_approval_id, date)?.rule
    if (!rule || !wantsPunches(rule)) return stay
    // Nobody says when he works on a day that is overtime as a whole.
    if (isWhole(one))
      return today.minutes ? stay : { ...stay, comes: `${date} 09:00`, leaves: `${date} 18:00` }
    return { ...stay, comes: isAtWork(from) ? '' : start_time, leaves: isAtWork(to) ? '' : end_time }
  })
}

type Known = Pick<ResultDay, 'date' | 'planned' | 'overtime'>

/** Of a free day: what he was to punch for on it. */
export const overtimeOnFreeDay = ({ planned, overtime }: Omit<Known, 'date'>) =>
  planned.minutes ? [] : overtime.filter(({ comes, leaves }) => comes || leaves)

/** How near a punch is to what it is for, in minutes. */
export const NEAR = 60
/** Whether a punch was made as overtime began or ended that wants one then. */
export const isForOvertime = ({ date, overtime }: Omit<Known, 'planned'>, time: string) =>
  overtime
    .flatMap(({ comes, leaves }) => [comes, leaves])
    .some((due) => due && Math.abs(minutesSince(date, time) - minutesSince(date, due)) <= NEAR)

/**
 * The punches of a day for its work, without those before and after it for overtime, which may also be that of the days around
 * it: the middle between both parts them. Where one is left without another, unless he has only come yet, or none at all once
 * the day is over, some were for both.
 */
export function punchesForWork<P extends Punch>(
  known: Known,
  around: readonly OvertimeStay[],
  punches: readonly P[],
  isOver: boolean,
): readonly P[] {
  const { date, planned } = known
  const last = punches.at(-1)
  if (!planned.minutes || !around.length || !last) return punches
  const [begins, ends] = [beginOf(planned)!, endOf(planned)!]
  const at = (time: string) => (time ? minutesSince(date, time) : NaN)
  const before = around.map(({ leaves }) => at(leaves)).filter((left) => left <= begins)
  const after = around.map(({ comes }) => at(comes)).filter((came) => came >= ends)
  const [from, to] = [(Math.max(...before) + begins) / 2, (ends + Math.min(...after)) / 2]
  const own = punches.filter(({ time }) => at(time) >= from && at(time) <= to)
  const hasCome = last === own.at(-1) && at(last.time) < (begins + ends) / 2
  const isAlone = (own.length % 2 && !hasCome) || (punches.length % 2 && !isComing(known, last.time))
  return isAlone || (isOver && !own.length) ? punches : own
}

/** Whether somebody was at work after a punch: it was for coming, unless something that he left for was nearer. */
export function isComing({ date, planned, overtime }: Known, time: string) {
  const at = minutesSince(date, time)
  const distance = (work: number | undefined, dues: readonly string[]) =>
    Math.min(
      ...dues.filter(Boolean).map((due) => Math.abs(minutesSince(date, due) - at)),
      Math.abs((work ?? Infinity) - at),
    )
  const toComing = distance(
    beginOf(planned),
    overtime.map(({ comes }) => comes),
  )
  const toLeaving = distance(
    endOf(planned),
    overtime.map(({ leaves }) => leaves),
  )
  return toComing < toLeaving || toLeaving > NEAR
}

/** So shortly before overtime, a punch is for coming to it. */
const AT_ONCE = 5

/** What somebody has forgotten to punch for his overtime on a day that is over; `times` are those that he has punched. */
export function forgottenOn(known: Known, times: ReadonlySet<string>) {
  const { date, planned, overtime } = known
  const sorted = [...times].sort()
  const [first, last] = [sorted[0], sorted.at(-1)]
  if (!first || !last) return undefined
  const after = (due: string, time = last) => (due ? minutesSince(date, due) - minutesSince(date, time) : -1)
  const isOdd = times.size % 2 === 1
  // Who has punched an odd number of times hasn't left, unless he has just done so.
  if (
    (isOdd && isComing(known, last)) ||
    overtime.some(({ comes }) => after(comes) >= 0 && after(comes) <= AT_ONCE)
  )
    return overtime.find(({ leaves }) => after(leaves) > 0)?.leaves
  // Or hasn't come, if he had left overtime before he came to work.
  if (
    !(isOdd || planned.minutes) ||
    isComing(known, first) ||
    minutesSince(date, first) >= (beginOf(planned) ?? Infinity)
  )
    return undefined
  return overtime.find(({ leaves }) => leaves && Math.abs(after(leaves, first)) < NEAR)?.comes
}

/** When somebody comes who works overtime until a moment at which his work begins, or leaves who goes on when it ends. */
export const dueWith = (overtime: readonly OvertimeStay[], due: string, isLeaving: boolean) =>
  (isLeaving
    ? overtime.find(({ comes, start_time }) => !comes && start_time === due)?.leaves
    : overtime.find(({ comes, leaves, end_time }) => !leaves && comes < due && due <= end_time)?.comes) || due

/** When somebody was there, in minutes since the midnight of a day: each time from its first punch to its last. */
export const presenceIn = (date: string, times: readonly (readonly string[])[]): Stretch[] =>
  times
    .map((one) => one.map((time) => minutesSince(date, time)))
    .map((one): Stretch => [Math.min(...one), Math.max(...one)])
    .filter(([came, left]) => came < left)
