import { minutesSince, momentAt } from '../calendar.ts'
import type { FreeHoursPlan, PlannedDay } from '../groups/groups-plans.ts'
import { DAY, minutesOf, type ShiftSegment, type Stretch, stretchOf } from '../shifts/shift.ts'

/** What became of a punch that was due; the numbers are on the wire. */
export const PunchStatus = { open: 0, normal: 1, late: 2, missing: 5, early: 6 } as const
export type PunchStatus = (typeof PunchStatus)[keyof typeof PunchStatus]
export const PUNCH_STATUS_NAMES: Record<PunchStatus, string> = {
  0: '未打卡',
  1: '正常',
  2: '迟到',
  5: '缺卡',
  6: '早退',
}

export const Clocking = { coming: 1, leaving: 2 } as const
export type Clocking = (typeof Clocking)[keyof typeof Clocking]
export const CLOCKING_NAMES: Record<Clocking, string> = { 1: '上班', 2: '下班' }

/** When most people come and leave who may do it as they like. */
const USUAL_TIMES: Record<Clocking, string> = { 1: '09:30', 2: '18:30' }

/** When who comes and goes as he likes is expected: not before his day has begun, and as long after that as others. */
const usualOn = ({ work, isUsual }: PlannedDay, type: Clocking) =>
  minutesOf(USUAL_TIMES[type]) +
  (isUsual ? 0 : Math.max(0, work[0]![0] + 60 - minutesOf(USUAL_TIMES[Clocking.coming])))
/** When somebody is expected on a day, in minutes since its midnight; nothing on a free one. */
export const beginOf = (planned: PlannedDay) =>
  planned.minutes && !planned.shift ? usualOn(planned, Clocking.coming) : planned.work[0]?.[0]
/** The same for when he leaves. */
export const endOf = (planned: PlannedDay) =>
  planned.minutes && !planned.shift ? usualOn(planned, Clocking.leaving) : planned.work.at(-1)?.[1]

/** How late somebody came. */
export const Lateness = { late: 1, serious: 2, absent: 3 } as const
export type Lateness = (typeof Lateness)[keyof typeof Lateness]

/** Flexible times, and from when on being late is more than that, in minutes; each behind its switch. */
export interface ClockRules {
  show_clock_in_period: number
  relaxed_open: number
  /** 1: only for the first coming and the last leaving. */
  clock_relax_once: number
  clock_relax_on_h: number
  clock_relax_on_m: number
  clock_relax_off_h: number
  clock_relax_off_m: number
  more_setting: number
  minutes_seriously_late: number
  minutes_of_serious_miners: number
}

export interface Punch {
  clocking_id: number
  /** `YYYY-MM-DD HH:mm:ss` */
  time: string
}

/** A punch that was due. */
export interface Slot {
  /** The stretch of work that it belongs to, from 1. */
  part: number
  clocking_type: Clocking
  /** `YYYY-MM-DD HH:mm`; nothing where people come and go as they like. */
  due: string
  punch?: Punch
  status: PunchStatus
  /** Nobody has to punch then: the service does, on time. */
  isMade?: true
  /** How late he came, or how early he left. */
  minutes: number
  lateness?: Lateness
}

/** How long before or after its time a punch counts, unless its shift says so, in minutes. */
export const WINDOW = 300
export function lengthOfWindow(value = '', otherwise = WINDOW) {
  const [hours = 0, minutes = 0] = value.split(':').map(Number)
  return value ? hours * 60 + minutes : otherwise
}
export function isInWindow(
  segment: ShiftSegment,
  type: Clocking,
  due: number,
  at: number,
  rules?: Partial<ClockRules>,
  /** Whoever stays late leaves when he leaves. */
  latestLeaving = Infinity,
) {
  const [before, after] = !rules?.show_clock_in_period
    ? []
    : type === Clocking.coming
      ? [segment.start_work_before, segment.start_work_after]
      : [segment.start_closing_before, segment.start_closing_after]
  const latest = lengthOfWindow(after, type === Clocking.leaving ? latestLeaving : WINDOW)
  return at >= due - lengthOfWindow(before) && at <= due + latest
}

export function latenessOf(minutes: number, rules?: ClockRules): Lateness {
  if (!rules?.more_setting) return Lateness.late
  if (minutes >= rules.minutes_of_serious_miners) return Lateness.absent
  return minutes >= rules.minutes_seriously_late ? Lateness.serious : Lateness.late
}

/** How many minutes somebody may come late or leave early without anybody minding. */
function allowance(type: Clocking, isOutermost: boolean, rules?: ClockRules) {
  if (!rules?.relaxed_open || (rules.clock_relax_once === 1 && !isOutermost)) return 0
  return type === Clocking.coming
    ? rules.clock_relax_on_h * 60 + rules.clock_relax_on_m
    : rules.clock_relax_off_h * 60 + rules.clock_relax_off_m
}

/** In minutes since the midnight of the day. */
interface DayLimits {
  /** How much of it has gone while it runs. */
  now?: number | undefined
  /** When he was allowed to work overtime. */
  overtime?: readonly Stretch[] | undefined
  /** Since when this day is his: nobody is late for what was due earlier, or misses it. */
  since?: number | undefined
  /** Unless it was due at the same time by what he had to do until then. */
  before?: readonly Stretch[] | undefined
  rules?: ClockRules | undefined
}

/** Somebody has to punch then; at other times the service does it for him. */
const PUNCHED = 1

/** The punches of somebody whose day has its times. Of each part, the first is for coming and the last for leaving. */
export function slotsOfShift(
  date: string,
  segments: readonly ShiftSegment[],
  /** What was to be worked, without the time that he was allowed to be away. */
  owed: readonly Stretch[],
  punches: readonly Punch[],
  { now = Infinity, overtime = [], since = -Infinity, before = [], rules }: DayLimits,
): Slot[] {
  const parts = segments.flatMap((segment, index) => {
    const [begins, ends] = stretchOf(segment)
    const work = owed.filter(([from, to]) => from >= begins && to <= ends)
    return work.length ? [{ segment, part: index + 1, from: work[0]![0], to: work.at(-1)![1] }] : []
  })
  const times = punches.map((punch) => ({ punch, at: minutesSince(date, punch.time) }))
  const [earliest, latest] = [
    Math.min(...overtime.map(([from]) => from)),
    Math.max(...overtime.map(([, to]) => to)),
  ]

  return parts.flatMap(({ segment, part, from, to }, index) => {
    const opens = index ? (parts[index - 1]!.to + from) / 2 : -Infinity
    const closes = index < parts.length - 1 ? (to + parts[index + 1]!.from) / 2 : Infinity
    const his = times.filter(({ at }) => at >= opens && at < closes)
    const fits = (type: Clocking, due: number, at: number) => isInWindow(segment, type, due, at, rules)
    // Nobody comes after work, or leaves before it; and until it ends, whoever has gone may come back.
    let coming = his.find(
      ({ at }) => at < to && [from, Math.min(from, earliest)].some((due) => fits(Clocking.coming, due, at)),
    )
    let leaving = his.findLast(
      ({ at }) =>
        at > from &&
        (at >= to || now >= to) &&
        [to, Math.max(to, latest)].some((due) => fits(Clocking.leaving, due, at)),
    )
    if (coming && leaving && leaving.at <= coming.at) {
      if (coming.at - from <= to - leaving.at) leaving = undefined
      else coming = undefined
    }

    function slot(type: Clocking, due: number, found: typeof coming, isOutermost: boolean): Slot {
      const empty = { part, clocking_type: type, due: momentAt(date, due), minutes: 0 }
      if (!found)
        return {
          ...empty,
          // Who has left can't come any more.
          status:
            now === Infinity || (type === Clocking.coming && leaving)
              ? PunchStatus.missing
              : PunchStatus.open,
        }
      const made = { ...empty, punch: found.punch }
      const minutes = type === Clocking.coming ? found.at - due : due - found.at
      if (minutes <= allowance(type, isOutermost, rules)) return { ...made, status: PunchStatus.normal }
      return type === Clocking.coming
        ? { ...made, status: PunchStatus.late, minutes, lateness: latenessOf(minutes, rules) }
        : { ...made, status: PunchStatus.early, minutes }
    }
    function made(type: Clocking, due: number): Slot {
      const time = `${momentAt(date, due)}:00`
      const empty = { part, clocking_type: type, due: time.slice(0, 16), minutes: 0, isMade: true as const }
      if (due > now) return { ...empty, status: PunchStatus.open }
      const punch = his.find((one) => one.punch.time === time)?.punch ?? { clocking_id: 0, time }
      return { ...empty, punch, status: PunchStatus.normal }
    }
    return [
      segment.work_clock_in === PUNCHED
        ? slot(Clocking.coming, from, coming, index === 0)
        : made(Clocking.coming, from),
      segment.closing_clock_in === PUNCHED
        ? slot(Clocking.leaving, to, leaving, index === parts.length - 1)
        : made(Clocking.leaving, to),
    ].filter(({ due, status }) => {
      const at = minutesSince(date, due)
      return at >= since || status === PunchStatus.normal || before.some((work) => work.includes(at))
    })
  })
}

/** In strict mode, people punch for coming and leaving in turns, and can make up for what they forget. */
export const STRICT = 2

type FreeHours = Pick<FreeHoursPlan, 'working_clock_type' | 'working_hours' | 'working_day_start'>

/**
 * When somebody has come, in minutes since midnight, whose last punch can't be for coming: his day is over before he could have
 * done a day's work. What he has done of it before counts.
 */
function forgottenComing({ working_hours, working_day_start }: FreeHours, times: readonly number[]) {
  const [last, length] = [times.at(-1)!, working_hours * 60]
  if (!(times.length % 2) || last + length < minutesOf(working_day_start) + DAY) return undefined
  const done = times.reduce((sum, time, index) => (index % 2 ? sum + time - times[index - 1]! : sum), 0)
  return Math.max(times.at(-2) ?? minutesOf(working_day_start), last - Math.max(0, length - done))
}

/** The punches of somebody who comes and goes as he likes. */
export function slotsOfFreeHours(
  date: string,
  plan: FreeHours,
  punches: readonly Punch[],
  isOver: boolean,
): Slot[] {
  const isStrict = plan.working_clock_type === STRICT
  const counted = isStrict || punches.length < 2 ? punches : [punches[0]!, punches.at(-1)!]
  const times = counted.map(({ time }) => minutesSince(date, time))
  const came = isStrict && isOver ? forgottenComing(plan, times) : undefined
  const all = came === undefined ? counted : [...counted.slice(0, -1), undefined, counted.at(-1)]
  const count = Math.max(2, all.length + (all.length % 2))
  return Array.from({ length: count }, (_, index) => {
    const [before, punch] = [times[index - 1], all[index]]
    const slot = {
      part: Math.floor(index / 2) + 1,
      clocking_type: index % 2 ? Clocking.leaving : Clocking.coming,
      due: '',
      minutes: 0,
    }
    if (punch) return { ...slot, punch, status: PunchStatus.normal }
    if (!isOver) return { ...slot, status: PunchStatus.open }
    // Nobody knows when he left, but a day's work after he came is likely.
    const likely = came ?? (before === undefined ? undefined : before + plan.working_hours * 60)
    const due = isStrict && likely !== undefined ? momentAt(date, likely) : ''
    return { ...slot, due, status: PunchStatus.missing }
  })
}

/** On a free day nobody has to punch, but who does comes and leaves by the same rules; `mode` is that of his group. */
export const slotsOfFreeDay = (date: string, mode: number, punches: readonly Punch[]) =>
  slotsOfFreeHours(
    date,
    { working_clock_type: mode, working_hours: 0, working_day_start: '' },
    punches,
    false,
  ).filter(({ punch }) => punch)

/** From when to when somebody was there by his punches, `YYYY-MM-DD HH:mm:ss`. */
export const pairsIn = (slots: readonly Slot[]) =>
  slots.flatMap(({ clocking_type, part, punch }) => {
    const left = slots.find((one) => one.part === part && one.clocking_type === Clocking.leaving)?.punch
    return clocking_type === Clocking.coming && punch && left ? [[punch.time, left.time] as const] : []
  })
