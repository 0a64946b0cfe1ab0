import { halvesOn, minutesSince, minutesWithin } from '../calendar.ts'
import { DayType, type FreeHoursPlan, type PlannedDay, type ScheduledDay } from '../groups/groups-plans.ts'
import type { Stretch } from '../shifts/shift.ts'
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

/** Time away by an approved request, `YYYY-MM-DD HH:mm`. */
export interface AwayTime {
  staff_approval_id: number
  why: string
  start_time: string
  end_time: string
}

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
  /** Until when he was allowed to work overtime, `YYYY-MM-DD HH:mm`. */
  overtime?: string | undefined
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

/** Where several requests cover the same time, the first of these counts: leave was taken from somebody's balance. */
export const AWAY = { 请假中: DayKind.leave, 出差中: DayKind.trip, 外出中: DayKind.out } as const
const RANKS = Object.keys(AWAY)
const LATENESS: Record<Lateness, string> = { 1: '迟到', 2: '严重迟到', 3: '旷工迟到' }

/** What is left of stretches when others are taken out. */
const without = (stretches: readonly Stretch[], others: readonly Stretch[]) =>
  others.reduce<readonly Stretch[]>(
    (left, [from, to]) =>
      left
        .flatMap(([begins, ends]): Stretch[] => [
          [begins, Math.min(ends, from)],
          [Math.max(begins, to), ends],
        ])
        .filter(([begins, ends]) => begins < ends),
    stretches,
  )

/** How much of his day somebody is away. Both halves of it count the same, however long they are. */
function shareOf(planned: PlannedDay, [from, to]: Stretch, length: number) {
  const { morning, afternoon } = halvesOn(planned)
  const covers = ([begins, ends]: Stretch) => from <= begins && to >= ends
  const isHalf = (covers(morning) && to <= afternoon[0]) || (covers(afternoon) && from >= morning[1])
  return isHalf ? 0.5 : length / planned.minutes
}

/** How long somebody is away by each of his requests. No time counts twice, however many cover it. */
function awayOn(planned: PlannedDay, all: readonly AwayTime[], stretches: readonly Stretch[]) {
  const away = all.map((one) => ({ ...one, minutes: 0, days: 0 }))
  const left = { minutes: planned.minutes, days: planned.days }
  const covered: Stretch[] = []
  const order = [...away.keys()].sort((a, b) => RANKS.indexOf(all[a]!.why) - RANKS.indexOf(all[b]!.why))
  for (const index of order) {
    const one = away[index]!
    const stretch = stretches[index]!
    for (const piece of without([stretch], covered)) {
      const minutes = Math.min(left.minutes, minutesWithin(planned.work, ...piece))
      const days = minutes && Math.min(left.days, shareOf(planned, piece, minutes) * planned.days)
      one.minutes += minutes
      one.days += days
      left.minutes -= minutes
      left.days -= days
    }
    covered.push(stretch)
  }
  return away
}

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

/** When somebody was away, as far as it is about that day. */
function awayText(date: string, { why, start_time, end_time }: AwayTime) {
  const name = why.replace('中', '')
  const [start, end] = [start_time, end_time].map((time) => time.startsWith(date) && time.slice(11))
  if (start && end) return `${name}：${start} 至 ${end}`
  if (start) return `${name}：${start}起`
  return end ? `${name}：至${end}` : name
}

function faultIn(slots: readonly Slot[]): DayKind | undefined {
  const has = (status: PunchStatus) => slots.some((slot) => slot.status === status)
  if (slots.some((slot) => (slot.lateness ?? 0) > Lateness.late)) return DayKind.veryLate
  if (has(PunchStatus.missing)) return DayKind.missing
  if (has(PunchStatus.late)) return DayKind.late
  return has(PunchStatus.early) ? DayKind.early : undefined
}

/** What somebody's day came to, from everything that is known of it. */
export function dayResult(facts: DayFacts): DayResult {
  const { date, planned, roster, free, rules, punches, overtime, now } = facts
  const { work, minutes, days } = planned
  const stretches = facts.away.map(({ start_time, end_time }): Stretch => [
    minutesSince(date, start_time),
    minutesSince(date, end_time),
  ])
  // Nobody has said yet that it is free.
  const isUnplanned = roster?.shift_type_by_day === DayType.nothing
  const away = awayOn((isUnplanned && facts.expected) || planned, facts.away, stretches)
  // It is filled in step by step: years of thousands of people are too many to copy each day.
  const result: DayResult = {
    date,
    kind: roster?.work_day ? DayKind.leaveRest : DayKind.rest,
    planned,
    slots: [],
    worked: 0,
    attended: 0,
    rested: isUnplanned ? 0 : 1 - Math.min(1, days),
    away,
    texts: isUnplanned ? ['未排班'] : [],
  }
  const awayFor = (unit: 'minutes' | 'days') => away.reduce((sum, one) => sum + one[unit], 0)
  // Who comes and goes as he likes owes no more than a day's work.
  const owed = free && awayFor('minutes') >= minutes ? [] : without(work, stretches)
  const wentAway = away.filter((one) => one.minutes)
  const awayTexts = wentAway.map((one) => awayText(date, one))
  // Nobody is absent who was allowed to be away all day.
  if (facts.correction?.day_type === Handling.absent && (owed.length || !minutes))
    return Object.assign(result, {
      kind: DayKind.absent,
      rested: days && result.rested,
      texts: ['旷工', ...awayTexts],
    })
  const reason = wentAway[0] && AWAY[wentAway[0].why as keyof typeof AWAY]
  if (isUnplanned && reason) return Object.assign(result, { kind: reason, texts: awayTexts })
  if (!minutes)
    return punches.length
      ? Object.assign(result, { slots: slotsOfFreeDay(date, facts.freeDayMode ?? 1, punches) })
      : result

  // What was corrected to a free day, and planned otherwise since, is a day like any other.
  const correction = facts.correction?.day_type === Handling.attendance ? facts.correction : undefined
  const isOver = !now
  const into = (moment?: string) => (moment ? minutesSince(date, moment) : undefined)
  const slots = correction
    ? correctedSlots(date, correction, rules)
    : !owed.length
      ? []
      : free
        ? slotsOfFreeHours(date, free, punches, isOver)
        : slotsOfShift(date, planned.shift?.values ?? [], owed, punches, {
            now: into(now),
            overtime: into(overtime),
            since: into(facts.since),
            before: facts.before,
            rules,
          })
  const asked = slots.filter(({ isMade }) => !isMade)
  if (isOver && asked.length && asked.every(({ status }) => status === PunchStatus.missing))
    return Object.assign(result, { slots, kind: DayKind.absent, texts: ['旷工', ...awayTexts] })

  const worked = workedIn(date, slots, owed)
  const present = asked.some(({ punch }) => punch) || (!asked.length && owed.length > 0)
  // Time away counts towards the hours of a day, but by itself.
  const whole = free ? shareOfFree(free, worked + awayFor('minutes')) : days
  return Object.assign(result, {
    slots,
    worked,
    attended: present ? Math.max(0, whole - awayFor('days')) : 0,
    kind: faultIn(slots) ?? reason ?? DayKind.normal,
    texts: [...slots.map(slotText).filter(Boolean), ...awayTexts],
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
