import { array, type InferOutput, object, optional, pipe, transform, union } from 'valibot'
import { readInput } from '../../frame.ts'
import { addDays, dayAfter, dayBefore, dayNumber } from '../../ground/days.ts'
import { ids, num, orDate, orNum, orText, text } from '../../input.ts'
import type { PaintedDay } from '../lines/lines-day.ts'
import type { ClockRules } from '../results/slots.ts'
import {
  DAY,
  lengthOf,
  minutesOf,
  segments,
  type ShiftSegment,
  type ShiftTimes,
  type Stretch,
  timeOfDay,
  workOf,
} from '../shifts/shift.ts'

/** The kind of record that rosters are to open windows. */
export const ROSTERS = 'rosters'

/** How the people of a group work. */
export const AttendanceType = { fixed: 1, shifts: 2, free: 3 } as const
export type AttendanceType = (typeof AttendanceType)[keyof typeof AttendanceType]

/** Boxes travel as "1" and "0", some of them as numbers. */
const box = (usual: '0' | '1') =>
  pipe(
    orText(usual),
    transform((value) => (Number(value) ? '1' : '0')),
  )
/** The shift of a day: 0 on a free one, nothing where none has been chosen yet. */
const shiftId = pipe(
  orText(),
  transform((value) => (value === '' ? '' : Number(value) || 0)),
)
const weekday = { weekday: text, weekday_cn: orText(), check: box('0') }

/** The times that a day was given when it was planned; a free one says "休息" there. */
const times = optional(array(union([segments.item, text])), [])

/** The same week again and again, with dates that are different. */
const fixedWeek = object({
  weekday: array(object({ ...weekday, shift_setting_id: shiftId, date: times })),
  legal_holidays_auto_rest: box('1'),
  must_punch_date: optional(array(object({ date: orDate, shift_setting_id: num, values: times })), []),
  no_must_punch_date: optional(array(object({ date: orDate, values: orText('无需打卡') })), []),
  is_no_allow_clock_invalid: orNum(),
})
export type FixedWeekPlan = InferOutput<typeof fixedWeek>

export const ShiftCycleType = { days: 1, week: 2 } as const
const cycle = object({
  /** 0 until it is stored. */
  shift_cycle_id: orNum(),
  cycle_name: text,
  cycle_type: orNum(ShiftCycleType.days),
  cycle_days: num,
  set_shift: array(
    object({
      day: optional(num),
      weekday: optional(text),
      weekday_cn: optional(text),
      check: optional(text),
      shift_setting_id: shiftId,
      shift_setting_cn: orText(),
    }),
  ),
  legal_holidays_auto_rest: box('1'),
  is_overwrite: orNum(),
  is_auto_monthly: orNum(),
  /** The last day that it fills, since it doesn't go on by itself any more. */
  fills_until: orText(),
})
export type ShiftCycle = InferOutput<typeof cycle>

/** Everybody's days are planned, from these shifts. */
export const shiftGroup = object({
  shift_setting_ids: pipe(
    ids,
    transform((all) => all.join()),
  ),
  no_rostering_clock_in_rules: orText(),
  shift_cycle: optional(array(cycle), []),
  shift_line: orNum(),
  shift_line_work_type: orNum(2),
  is_no_allow_clock_invalid: orNum(),
})
export type ShiftGroupPlan = InferOutput<typeof shiftGroup>

/** People come and go as they like; what counts is how long they were there. */
export const freeHours = object({
  weekday: array(object(weekday)),
  legal_holidays_auto_rest: box('1'),
  working_hours_switch: box('1'),
  working_hours_open: orNum(1),
  working_hours: orNum(8),
  working_hours_half_open: orNum(),
  working_hours_half: orNum(4),
  working_day_start: timeOfDay('00:00'),
  working_clock_type: orNum(1),
  /** Until that day people came at the usual time, also before theirs had begun. */
  usual_until: orText(),
})
export type FreeHoursPlan = InferOutput<typeof freeHours>

/** How a group works; the plan is that of its type. */
export type AttendancePlan =
  | { attendance_type: typeof AttendanceType.fixed; attendance_value: FixedWeekPlan }
  | { attendance_type: typeof AttendanceType.shifts; attendance_value: ShiftGroupPlan }
  | { attendance_type: typeof AttendanceType.free; attendance_value: FreeHoursPlan }

/** Reads a plan as it travels. */
export function readPlan(attendance_type: number, attendance_value: unknown): AttendancePlan {
  if (attendance_type === AttendanceType.shifts)
    return { attendance_type, attendance_value: readInput(shiftGroup, attendance_value) }
  if (attendance_type === AttendanceType.free)
    return { attendance_type, attendance_value: readInput(freeHours, attendance_value) }
  return { attendance_type: AttendanceType.fixed, attendance_value: readInput(fixedWeek, attendance_value) }
}

/** The shifts that a plan is made of. */
export function shiftsInPlan({ attendance_type, attendance_value: plan }: AttendancePlan): number[] {
  if (attendance_type === AttendanceType.free) return []
  if (attendance_type === AttendanceType.shifts) return plan.shift_setting_ids.split(',').map(Number)
  return [...plan.weekday, ...plan.must_punch_date].map((day) => Number(day.shift_setting_id))
}

/** The cycles from which a plan's months can be filled. */
export const cyclesOf = ({ attendance_type, attendance_value: plan }: AttendancePlan): ShiftCycle[] =>
  attendance_type === AttendanceType.shifts ? plan.shift_cycle : []

/** Whether each day is painted in half hours. */
export const isPainted = ({ attendance_type, attendance_value: plan }: AttendancePlan) =>
  attendance_type === AttendanceType.shifts && plan.shift_line === 1

export interface PlannedShift extends ShiftTimes, Partial<ClockRules> {
  shift_setting_id: number
  shift_name: string
  /** How many days of attendance it counts for: 1 or 0.5. */
  shift_hours: number
}

/** What somebody has to do on a day. */
export interface PlannedDay {
  /** Nothing where people come and go as they like. */
  shift?: PlannedShift
  /** When he works, in minutes since that day's midnight; empty on a free day. */
  work: readonly Stretch[]
  /** What makes up his whole day, in minutes. */
  minutes: number
  /** How many days of attendance it counts for. */
  days: number
  /** When its afternoon begins, where that was said. */
  middle?: number
  /** Who comes and goes as he likes is expected at the usual time, whenever his day begins. */
  isUsual?: boolean
  /** Time away is measured as it was before an update, see `settled_until`. */
  isFormer?: boolean
}

/** What a roster has for somebody's day. */
export const DayType = { nothing: 0, shift: 1, rest: 2 } as const
export interface ScheduledDay {
  /** 0 on a day without one. */
  shift_setting_id: number
  shift_type_by_day: number
  /** 1 where he rests for a day that he has worked. */
  work_day: number
  /** Its hours, where they were painted and belong to no shift. */
  painted?: PaintedDay
}
export const scheduledDay = (
  shift_setting_id = 0,
  shift_type_by_day: number = shift_setting_id ? DayType.shift : DayType.rest,
  work_day = 0,
): ScheduledDay => ({ shift_setting_id, shift_type_by_day, work_day })
export const UNPLANNED = scheduledDay(0, DayType.nothing)

export const FREE_DAY: PlannedDay = { work: [], minutes: 0, days: 0 }

/** For who attends in no group. */
export const USUAL_PLAN = readPlan(AttendanceType.fixed, {
  weekday: [1, 2, 3, 4, 5].map((weekday) => ({
    weekday,
    check: 1,
    date: [
      { work_time: '09:00', closing_time: '12:00' },
      { work_time: '13:00', closing_time: '18:00' },
    ],
  })),
})

/** What plans are read with. */
export interface PlanMeans {
  /** What it was on that day. */
  shift(shift_setting_id: number, date: string): PlannedShift | undefined
  /** Days that the state sets: true is a worked one of a weekend, false a holiday. */
  holidays: { get(date: string): boolean | undefined }
}

/** 1 is Monday. */
export const weekdayOf = (date: string) => ((((dayNumber(date) + 3) % 7) + 7) % 7) + 1
/** A weekend's day that is worked for a holiday goes by the plan of the weekday beside it. */
export const workDateOf = (date: string) => (weekdayOf(date) === 6 ? dayBefore(date) : dayAfter(date))

/** By which weekday a date goes, if the plan follows holidays; nothing on a holiday. */
function weekdayBy(date: string, legal_holidays_auto_rest: string, { holidays }: PlanMeans) {
  const worked = legal_holidays_auto_rest === '1' ? holidays.get(date) : undefined
  return worked === false ? undefined : String(weekdayOf(worked ? workDateOf(date) : date))
}

const shiftDay = (shift: PlannedShift): PlannedDay => {
  const work = workOf(shift)
  return work.length ? { shift, work, minutes: lengthOf(work), days: shift.shift_hours } : FREE_DAY
}

/** A shift that is gone leaves the times that the plan has copied from it. */
const copied = (shift_setting_id: number, values: readonly (ShiftSegment | string)[]): PlannedShift => ({
  shift_setting_id,
  shift_name: '',
  shift_hours: 1,
  values: values.filter((one) => typeof one !== 'string'),
  open_rest_time: 0,
  rest_start_time: '',
  rest_end_time: '',
})

function fixedDay(plan: FixedWeekPlan, date: string, means: PlanMeans): PlannedDay {
  const planned = (id: number, values: readonly (ShiftSegment | string)[]) =>
    shiftDay(means.shift(id, date) ?? copied(id, values))
  const must = plan.must_punch_date.find((one) => one.date === date)
  if (must) return planned(must.shift_setting_id, must.values)
  if (plan.no_must_punch_date.some((one) => one.date === date)) return FREE_DAY
  const weekday = weekdayBy(date, plan.legal_holidays_auto_rest, means)
  const day = plan.weekday.find((one) => one.weekday === weekday)
  return day?.check === '1' ? planned(Number(day.shift_setting_id), day.date) : FREE_DAY
}

function freeDay(plan: FreeHoursPlan, date: string, means: PlanMeans): PlannedDay {
  const weekday = weekdayBy(date, plan.legal_holidays_auto_rest, means)
  if (!plan.weekday.some((one) => one.weekday === weekday && one.check === '1')) return FREE_DAY
  const begins = minutesOf(plan.working_day_start)
  const converts = plan.working_hours_switch === '1' && plan.working_hours_open === 1
  const minutes = (converts ? plan.working_hours : 8) * 60
  return { work: [[begins, begins + DAY]], minutes, days: 1, isUsual: date <= plan.usual_until }
}

/** Which day of a cycle a date is, counted from 0, if the first one was on `start`. */
const placeIn = ({ set_shift }: ShiftCycle, start: string, date: string) =>
  (dayNumber(date) - dayNumber(start)) % set_shift.length
/** When a cycle must have begun for who goes on in it on a date where he was, though it had another length `before`. */
export const firstDayAnew = (before: ShiftCycle, after: ShiftCycle, start: string, date: string) =>
  addDays(date, -(placeIn(before, start, date) % after.set_shift.length))

/** The shift that a cycle brings on a date, 0 for a free day. It begins with its first day on `start`. */
export function shiftInCycle(cycle: ShiftCycle, start: string, date: string, means: PlanMeans): number {
  const weekday = weekdayBy(date, cycle.legal_holidays_auto_rest, means)
  if (!weekday) return 0
  const { cycle_type, set_shift } = cycle
  const day =
    cycle_type === ShiftCycleType.week
      ? set_shift.find((one) => one.weekday === weekday)
      : set_shift[placeIn(cycle, start, date)]
  return Number(day?.shift_setting_id)
}

/**
 * What somebody has to do on a date by the plan of his group. `scheduled` is his shift where each person's days are
 * planned; 0 is a free day.
 */
export function dayBy(plan: AttendancePlan, date: string, means: PlanMeans, scheduled = 0): PlannedDay {
  if (plan.attendance_type === AttendanceType.fixed) return fixedDay(plan.attendance_value, date, means)
  if (plan.attendance_type === AttendanceType.free) return freeDay(plan.attendance_value, date, means)
  const shift = means.shift(scheduled, date)
  return shift ? shiftDay(shift) : FREE_DAY
}
