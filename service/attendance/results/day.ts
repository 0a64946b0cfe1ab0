import { minutesSince, minutesUntil, minutesWithin, rounded } from '../calendar.ts'
import {
  DayType,
  FREE_DAY,
  type FreeHoursPlan,
  type PlannedDay,
  type ScheduledDay,
} from '../groups/groups-plans.ts'
import { lengthOf, type Stretch } from '../shifts/shift.ts'
import { awayOn, awayText, type AwayTime, isSettled, without } from './away.ts'
import {
  Clocking,
  CLOCKING_NAMES,
  type ClockRules,
  Lateness,
  latenessOf,
  type Punch,
  PunchStatus,
  type Slot,
  slotsOfFreeDay,
  slotsOfFreeHours,
  slotsOfShift,
} from './slots.ts'

/** What a day came to; the numbers are on the wire. A day with several faults has the gravest. */
export const DayKind = {
  /** There was nothing to attend: he didn't work here, attended in no group, or the day is still to come. */
  none: 1,
  rest: 2,
  late: 3,
  /** Free for a day that he has worked. */
  leaveRest: 4,
  missing: 5,
  early: 6,
  absent: 7,
  normal: 8,
  leave: 9,
  out: 10,
  trip: 11,
  veryLate: 13,
} as const
export type DayKind = (typeof DayKind)[keyof typeof DayKind]

/** What people have to explain, or somebody has to put right. */
export const isFault = (kind: DayKind) =>
  ([DayKind.late, DayKind.missing, DayKind.early, DayKind.absent, DayKind.veryLate] as DayKind[]).includes(
    kind,
  )

/** What a correction makes of a day; the numbers are on the wire. */
export const Handling = { attendance: 1, rest: 2, absent: 3, undo: 4, leaveRest: 5 } as const

/** What stands in the place of a day's punches, because somebody who keeps the records says so. */
export interface Correction {
  day_type: number
  rows: readonly { part: number; type: Clocking; due: string; clock_time: string; status: PunchStatus }[]
}

export interface DayFacts {
  date: string
  planned: PlannedDay
  /** What his time away counts by on a day that nobody has planned. */
  expected?: PlannedDay | undefined
  /** What his roster has for the day, where there is one. */
  roster?: ScheduledDay | undefined
  /** Where people come and go as they like. */
  free?: FreeHoursPlan | undefined
  /** How people of his group punch on free days. */
  freeDayMode?: number | undefined
  rules?: ClockRules | undefined
  /** Those that belong to this day, the first one first. */
  punches: readonly Punch[]
  away: readonly AwayTime[]
  correction?: Correction | undefined
  /** What time it is while the day runs, `YYYY-MM-DD HH:mm`; nothing when no more will happen on it. */
  now?: string | undefined
  /** When he was allowed to work overtime, in minutes since the midnight of that day. */
  overtime?: readonly Stretch[] | undefined
  /** Since when he attends here, if that was on this day, `YYYY-MM-DD HH:mm`. */
  since?: string | undefined
  /** What he had to do elsewhere until then. */
  before?: readonly Stretch[] | undefined
}

export interface DayResult {
  date: string
  kind: DayKind
  planned: PlannedDay
  slots: readonly Slot[]
  /** How long he was there of the time that was planned, in minutes. */
  worked: number
  /** How many days of attendance that is. */
  attended: number
  /** How many days of rest. */
  rested: number
  away: readonly (AwayTime & { minutes: number; days: number })[]
  /** What was wrong or different, in words. */
  texts: readonly string[]
}

const LATENESS: Record<Lateness, string> = { 1: '迟到', 2: '严重迟到', 3: '旷工迟到' }

/** What a correction says, as if people had punched so. */
const correctedSlots = (date: string, { rows }: Correction, rules?: ClockRules) =>
  rows.map(({ part, type, due, clock_time, status }): Slot => {
    const slot = { part, clocking_type: type, due, minutes: 0, status }
    if (status === PunchStatus.missing || !clock_time) return slot
    const punch = { clocking_id: 0, time: `${clock_time}:00` }
    const late = due ? minutesSince(date, clock_time) - minutesSince(date, due) : 0
    if (status === PunchStatus.late && late > 0)
      return { ...slot, punch, minutes: late, lateness: latenessOf(late, rules) }
    return { ...slot, punch, minutes: status === PunchStatus.early ? Math.max(0, -late) : 0 }
  })

/** How much of the time that he owed somebody was there, by his punches. */
function workedIn(date: string, slots: readonly Slot[], owed: readonly Stretch[]) {
  const parts = new Map<number, Slot[]>()
  for (const slot of slots) parts.set(slot.part, [...(parts.get(slot.part) ?? []), slot])
  return [...parts.values()].reduce((sum, of) => {
    // Where nobody has to punch, people come and leave on time.
    const at = (type: Clocking, otherwise: number) => {
      const slot = of.find((one) => one.clocking_type === type)
      if (!slot) return otherwise
      return slot.punch ? minutesSince(date, slot.punch.time) : NaN
    }
    const [from, to] = [at(Clocking.coming, -Infinity), at(Clocking.leaving, Infinity)]
    return from < to ? sum + minutesWithin(owed, from, to) : sum
  }, 0)
}

/** Punches that are counted one by one: a day on which nobody came is counted as a whole. */
export const countedSlots = ({ kind, slots }: Pick<DayResult, 'kind' | 'slots'>) =>
  kind === DayKind.absent ? [] : slots

/** What was wrong with a punch. */
export const slotText = ({ status, clocking_type, minutes, lateness, due }: Slot) => {
  const name = CLOCKING_NAMES[clocking_type]
  if (status === PunchStatus.missing) return `${name}缺卡${due && `（${due.slice(11)}）`}`
  if (status === PunchStatus.late) return `${name}${LATENESS[lateness ?? Lateness.late]}${minutes}分钟`
  return status === PunchStatus.early ? `${name}早退${minutes}分钟` : ''
}

function faultIn(slots: readonly Slot[]): DayKind | undefined {
  const has = (status: PunchStatus) => slots.some((slot) => slot.status === status)
  if (slots.some((slot) => (slot.lateness ?? 0) > Lateness.late)) return DayKind.veryLate
  if (has(PunchStatus.missing)) return DayKind.missing
  if (has(PunchStatus.late)) return DayKind.late
  return has(PunchStatus.early) ? DayKind.early : undefined
}

/** Nobody has said yet whether it is free. */
const isUnplanned = ({ roster }: DayFacts) => roster?.shift_type_by_day === DayType.nothing
/** What a day is called because of time away. */
const AWAY_KINDS = { leave: DayKind.leave, trip: DayKind.trip, out: DayKind.out } as const
function kindOfAway(away: DayResult['away']): DayKind | undefined {
  const first = away.find(({ minutes }) => minutes)
  return first && AWAY_KINDS[first.kind]
}
const awayTexts = (date: string, away: DayResult['away']) =>
  away.filter(({ minutes }) => minutes).map((one) => awayText(date, one))
const awayFor = (away: DayResult['away'], unit: 'minutes' | 'days') =>
  away.reduce((sum, one) => sum + one[unit], 0)

/** How much of a day is free beside a short shift. */
const freeIn = ({ days }: PlannedDay) => 1 - Math.min(1, days)

/** A day on which he doesn't attend, or that is still to come. */
export const nothingOn = (date: string): DayResult => ({
  date,
  kind: DayKind.none,
  planned: FREE_DAY,
  slots: [],
  worked: 0,
  attended: 0,
  rested: 0,
  away: [],
  texts: [],
})

/** What somebody's day came to, from everything that is known of it. */
export function dayResult(facts: DayFacts): DayResult {
  const { date, planned, free, correction, now } = facts
  const stretches = facts.away.map(({ start_time, end_time }): Stretch => [
    minutesSince(date, start_time),
    minutesUntil(date, end_time),
  ])
  const away = awayOn(date, (isUnplanned(facts) && facts.expected) || planned, facts.away, stretches)
  // Who comes and goes as he likes owes no more than a day's work.
  const isAllAway =
    rounded(awayFor(away, 'days')) >= planned.days ||
    (away.some((one) => isSettled(date, one)) && awayFor(away, 'minutes') >= planned.minutes)
  const owed = free && isAllAway ? [] : without(planned.work, stretches)
  // Nobody is absent who was allowed to be away all day.
  if (correction?.day_type === Handling.absent && (owed.length || !planned.minutes))
    return absentDay(facts, away, [])
  if (!planned.minutes) return freeDay(facts, away)

  const slots = slotsOn(facts, owed)
  const asked = slots.filter(({ isMade }) => !isMade)
  const isAbsent = !now && asked.length && asked.every(({ status }) => status === PunchStatus.missing)
  return isAbsent ? absentDay(facts, away, slots) : workedDay(facts, away, slots, owed)
}

/** Nothing was due. */
function freeDay(facts: DayFacts, away: DayResult['away']): DayResult {
  const { date, planned, roster, freeDayMode = 1, punches, correction, overtime, rules } = facts
  const isOpen = isUnplanned(facts)
  const reason = isOpen && kindOfAway(away)
  return {
    date,
    kind: reason || (roster?.work_day ? DayKind.leaveRest : DayKind.rest),
    planned,
    slots: reason
      ? []
      : correction?.day_type === Handling.attendance && overtime?.length
        ? correctedSlots(date, correction, rules)
        : slotsOfFreeDay(date, freeDayMode, punches),
    worked: 0,
    attended: 0,
    rested: isOpen ? 0 : 1,
    away,
    texts: reason ? awayTexts(date, away) : isOpen ? ['未排班'] : [],
  }
}

/** He didn't come, or somebody who keeps the records says so, perhaps also of a free day. */
function absentDay({ date, planned }: DayFacts, away: DayResult['away'], slots: readonly Slot[]): DayResult {
  return {
    date,
    kind: DayKind.absent,
    planned,
    slots,
    worked: 0,
    attended: 0,
    rested: planned.days && freeIn(planned),
    away,
    texts: ['旷工', ...awayTexts(date, away)],
  }
}

/** He was there, is expected yet, or was allowed to be away. */
function workedDay(
  { date, planned, free, overtime = [] }: DayFacts,
  away: DayResult['away'],
  slots: readonly Slot[],
  owed: readonly Stretch[],
): DayResult {
  const present = workedIn(date, slots, owed)
  // Where no hours are laid down, his overtime may lie among those that he works.
  const worked = free ? workedIn(date, slots, without(owed, overtime)) : present
  const asked = slots.filter(({ isMade }) => !isMade)
  const isPresent = asked.some(({ punch }) => punch) || (!asked.length && owed.length > 0)
  // Time away counts towards the hours of a day, but by itself.
  const whole = free ? shareOfFree(free, present + lengthOf(planned.work) - lengthOf(owed)) : planned.days
  return {
    date,
    kind: faultIn(slots) ?? kindOfAway(away) ?? DayKind.normal,
    planned,
    slots,
    worked,
    attended: isPresent ? Math.max(0, whole - awayFor(away, 'days')) : 0,
    rested: freeIn(planned),
    away,
    texts: [...slots.map(slotText).filter(Boolean), ...awayTexts(date, away)],
  }
}

/** The punches that were due, with what became of them. */
function slotsOn(facts: DayFacts, owed: readonly Stretch[]): readonly Slot[] {
  const { date, planned, free, rules, punches, correction, now } = facts
  // What was corrected to a free day, and planned otherwise since, is a day like any other.
  if (correction?.day_type === Handling.attendance) return correctedSlots(date, correction, rules)
  if (!owed.length) return []
  if (free) return slotsOfFreeHours(date, free, punches, !now)
  const into = (moment?: string) => (moment ? minutesSince(date, moment) : undefined)
  return slotsOfShift(date, planned.shift?.values ?? [], owed, punches, {
    now: into(now),
    overtime: facts.overtime,
    since: into(facts.since),
    before: facts.before,
    rules,
  })
}

/** What the hours of somebody who comes and goes as he likes are worth, in days. */
function shareOfFree(plan: FreeHoursPlan, worked: number) {
  const whole = plan.working_hours_switch === '1' && plan.working_hours_open === 1
  const half = plan.working_hours_switch === '1' && plan.working_hours_half_open === 1
  if (!whole && !half) return 1
  if (whole && worked >= plan.working_hours * 60) return 1
  return half && worked >= plan.working_hours_half * 60 ? 0.5 : 0
}
