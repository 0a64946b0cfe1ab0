import type { Member } from '../../frame.ts'
import { dayAfter } from '../../ground/days.ts'
import { once } from '../../ground/once.ts'
import type { House } from '../../house.ts'
import type { PlannedDays } from '../attendance.ts'
import { minutesSince, momentAt } from '../calendar.ts'
import type { PlannedDay } from '../groups/groups-plans.ts'
import { Calculation, type OvertimeDay } from '../overtime-rules.ts'
import { ruleOn } from '../overtime.ts'
import { DAY, type Stretch } from '../shifts/shift.ts'
import type { ResultDay } from './results.ts'
import { beginOf, endOf, type Punch, type Slot } from './slots.ts'

/** Overtime as it was granted, `YYYY-MM-DD HH:mm`. */
export interface GrantedTime {
  staff_approval_id: number
  start_time: string
  end_time: string
}
/** Whole days end at 24:00. */
export const isWhole = ({ end_time }: Pick<GrantedTime, 'end_time'>) => end_time.endsWith('24:00')

/** What a day has of it, from beginning to end, however late that is. */
export interface OvertimeStay extends GrantedTime {
  /** Its own punches, as far as he has to make any: he comes shortly before it, and leaves after it. */
  comes: string
  leaves: string
  /** Whether it counts: he was there, or didn't have to punch for it. */
  isAttended: boolean
  /** The one of its punches that he has forgotten, if the other one says that he was there. */
  forgotten: string
}

/** Of a free day: what he was to punch for on it. */
export const overtimeOnFreeDay = ({ planned, overtime }: Pick<ResultDay, 'planned' | 'overtime'>) =>
  planned.minutes ? [] : overtime.filter(({ comes, leaves }) => comes || leaves)

/** Whether granted overtime counts only for who punched as it began and ended. */
export const wantsPunches = ({ calculation_method, more_settings, is_clock_in_required }: OvertimeDay) =>
  calculation_method !== Calculation.punched && Boolean(more_settings && is_clock_in_required)

/** What a day has of it: what begins between two moments, or the day itself of whole ones. */
function partOf(
  date: string,
  [from, until]: readonly [string, string],
  { staff_approval_id, start_time, end_time }: GrantedTime,
): GrantedTime | undefined {
  // Most of a month has nothing to do with a day.
  if (start_time >= until || end_time <= from) return undefined
  if (!isWhole({ end_time }))
    return start_time >= from ? { staff_approval_id, start_time, end_time } : undefined
  const isWithin = start_time.slice(0, 10) <= date && date <= end_time.slice(0, 10)
  return isWithin ? { staff_approval_id, start_time: `${date} 00:00`, end_time: `${date} 24:00` } : undefined
}

type Due = Pick<OvertimeStay, 'comes' | 'leaves'>
const NONE: Due = { comes: '', leaves: '' }
type Known = Punch & { staff_approval_id?: number }

/** How near a punch is to what it is for, in minutes. */
const NEAR = 60
const AT_ONCE = 5

/** Whether somebody was there from the beginning of his overtime to its end, by the punches of that day. */
function wasThere(one: GrantedTime, { comes, leaves }: Due, punches: readonly Known[]) {
  const times = punches.map(({ time }) => time)
  if (isWhole(one)) return new Set(times).size > 1
  // Who makes up for a punch of a shift that it touches hadn't left before it, or had come for it.
  const isMadeUpFor = (moment: string) =>
    punches.some(({ time, staff_approval_id }) => staff_approval_id && time.startsWith(moment))
  const came = !comes || times.some((time) => time <= `${comes}:59`) || (!leaves && isMadeUpFor(one.end_time))
  const left = !leaves || times.some((time) => time >= leaves) || (!comes && isMadeUpFor(one.start_time))
  return came && left
}

/** What else somebody comes and leaves for on the day of his overtime. */
interface Others {
  begins: readonly string[]
  ends: readonly string[]
  hasLeftWork: boolean
}

/** The one of its punches that somebody has forgotten. */
function forgottenOf(
  date: string,
  one: GrantedTime,
  { comes, leaves }: Due,
  punches: readonly Punch[],
  { begins, ends, hasLeftWork }: Others,
) {
  const times = punches.map(({ time }) => time).toSorted()
  const [first, last] = [times[0], times.at(-1)]
  // Who hasn't come has forgotten none. Beside a shift, those of the shift are made up for.
  if (!first || !last || !comes || !leaves) return ''
  const between = (time: string, moment: string) =>
    Math.abs(minutesSince(date, time) - minutesSince(date, moment))
  // Who has only come for what was later has forgotten none either.
  if (first >= leaves)
    return begins.some((begin) => between(first, begin) < between(first, leaves)) ? '' : comes
  const distance = (moment: string) => between(last, moment)
  // Who has come and gone long before it has left as well, and so has who went home from his work, unless just as it began.
  const isGone = new Set(times).size % 2 === 0 && distance(comes) > (hasLeftWork ? AT_ONCE : NEAR)
  const hasLeft = isGone || ends.some((end) => distance(end) < distance(comes))
  if (isWhole(one)) return hasLeft ? comes : leaves
  return last <= `${comes}:59` && !hasLeft ? leaves : ''
}

/** Whether a punch was made as overtime began or ended that wants one then. */
export const isForOvertime = ({ date, overtime }: Pick<ResultDay, 'date' | 'overtime'>, time: string) =>
  overtime
    .flatMap(({ comes, leaves }) => [comes, leaves])
    .some((due) => due && Math.abs(minutesSince(date, time) - minutesSince(date, due)) <= NEAR)

/** Of a day that he works. */
const middleOf = (planned: PlannedDay) => (beginOf(planned)! + endOf(planned)!) / 2
const isWithin = (shifts: readonly Stretch[], at: number) =>
  shifts.some(([from, to]) => from <= at && at <= to)

/** The punches that somebody made for his overtime alone, nearer to it than to his shift. */
function madeFor<P extends Punch>(
  date: string,
  { end_time }: GrantedTime,
  { comes, leaves }: Due,
  punches: readonly P[],
  { shifts, isOver }: { shifts: readonly Stretch[]; isOver: boolean },
): P[] {
  const isFor = (due: string, time: string) => {
    const [at, punched] = [minutesSince(date, due), minutesSince(date, time)]
    const distance = Math.abs(punched - at)
    return distance <= NEAR && shifts.flat().every((edge) => Math.abs(punched - edge) > distance)
  }
  // Beside a shift of that day, they are for both.
  if (!comes || isWithin(shifts, minutesSince(date, end_time))) return []
  const came = punches.findLast(({ time }) => time <= `${comes}:59` && isFor(comes, time))
  if (!came || !leaves) return came ? [came] : []
  const left = punches.find(({ time }) => time >= leaves && isFor(leaves, time))
  // He may still leave.
  return left ? [came, left] : isOver ? [] : [came]
}

/** What somebody's days have of the overtime that he was granted, and which punches are for it. */
export function openOvertimeDays(
  { attendance }: Pick<House, 'attendance'>,
  me: Pick<Member, 'staff_id' | 'customer_id'>,
) {
  const rules = once(attendance.overtimeRules)

  return (
    staff_id: number,
    date: string,
    times: readonly [string, string],
    granted: readonly GrantedTime[],
    planned: PlannedDays,
  ) => {
    const hasToPunch = ({ start_time }: GrantedTime) => {
      const day = start_time.slice(0, 10)
      return wantsPunches(ruleOn(rules(me)(staff_id, day).value, planned, day))
    }
    const parts = granted.flatMap((one) => partOf(date, times, one) ?? [])
    if (!parts.length) return undefined
    const wanting = parts.filter(hasToPunch)
    const [today, tomorrow] = wanting.length ? [planned(date), planned(dayAfter(date))] : []
    const shifts = today?.shift ? today.work : []
    /** It needs none where it touches his shifts, or on a day that he works anyway. */
    function duesOf(one: GrantedTime): Due {
      // Nobody says when he works on a day that is overtime as a whole.
      if (isWhole(one)) return today!.minutes ? NONE : { comes: `${date} 09:00`, leaves: `${date} 18:00` }
      const isAtWork = (at: number) => isWithin(shifts, at) || at - DAY >= (beginOf(tomorrow!) ?? Infinity)
      const needed = (moment: string) => (isAtWork(minutesSince(date, moment)) ? '' : moment)
      return { comes: needed(one.start_time), leaves: needed(one.end_time) }
    }
    const dues = new Map(wanting.map((one) => [one, duesOf(one)]))

    return {
      /** How late he may leave by it. */
      until: parts
        .map(({ end_time }) => end_time)
        .toSorted()
        .at(-1),
      /**
       * The punches of his day without those for overtime alone. Where one is left without another, unless he has only come
       * yet, or none at all once the day is over, some were for both.
       */
      others<P extends Punch>(punches: readonly P[], isOver: boolean): readonly P[] {
        const own = [...dues].flatMap(([one, due]) => madeFor(date, one, due, punches, { shifts, isOver }))
        if (!own.length) return punches
        const others = punches.filter((one) => !own.includes(one))
        const last = punches.at(-1)!
        const hasCome = last === others.at(-1) && minutesSince(date, last.time) < middleOf(today!)
        return (others.length % 2 && !hasCome) || (isOver && !others.length) ? punches : others
      },
      /** `slots` are those of a day that is over. */
      stays(punches: readonly Known[], slots?: readonly Slot[]): OvertimeStay[] {
        // Who hasn't left his work may have stayed on.
        const hasLeftWork = Boolean(today?.minutes && slots?.at(-1)?.punch)
        const others = {
          begins: [
            ...(today?.minutes ? [momentAt(date, beginOf(today)!)] : []),
            ...[...dues.values()].flatMap(({ comes }) => comes || []),
          ],
          ends: [
            ...(hasLeftWork ? [momentAt(date, endOf(today!)!)] : []),
            ...[...dues.values()].flatMap(({ leaves }) => leaves || []),
          ],
          hasLeftWork,
        }
        return parts.map((one) => {
          const due = dues.get(one)
          const isAttended = !due || wasThere(one, due, punches)
          const forgotten = slots && due && !isAttended ? forgottenOf(date, one, due, punches, others) : ''
          return { ...one, ...(due ?? NONE), isAttended, forgotten }
        })
      },
    }
  }
}
