import type { Id } from '@bridge'
import type { ShiftSegment } from '../../shift/shift.ts'

/** How the people of a group work. */
export const AttendanceType = { fixed: 1, shifts: 2, free: 3 } as const
export const ShiftCycleType = { days: 1, week: 2 } as const

/** Boxes are "1" or "0". Some readers and writers take the number for it. */
export type Box = '0' | '1'
export const isOn = (value: unknown) => Number(value) === 1
export const boxOf = (value: unknown): Box => (isOn(value) ? '1' : '0')

/** A shift that plans choose from. */
export interface PlanShift {
  shift_setting_id: Id
  shift_name: string
  shift_color: string
  values: ShiftSegment[]
  values_cn: string[]
}

/** A day of a week; a free one has the shift "0". */
export interface WeekdayShift {
  weekday: string
  weekday_cn: string
  check: Box
  shift_setting_id: Id
  shift_setting_cn: string
  date: (ShiftSegment | string)[]
}

export interface MustPunchDate {
  date: string
  shift_setting_id: Id
  values: ShiftSegment[]
}
export interface NoPunchDate {
  date: string
  /** Always "无需打卡". */
  values: string
}
export interface FixedWeekPlan {
  weekday: WeekdayShift[]
  legal_holidays_auto_rest: Box
  must_punch_date: MustPunchDate[]
  no_must_punch_date: NoPunchDate[]
  is_no_allow_clock_invalid: number
}

export interface CycleDayShift {
  day: number
  shift_setting_id: Id
  shift_setting_cn: string
}
/** Shifts that come again and again: some days in a row, or the days of a week. */
export interface ShiftCycle {
  shift_cycle_id?: Id
  cycle_name: string
  cycle_type: number
  cycle_days: number
  set_shift: (CycleDayShift | WeekdayShift)[]
  legal_holidays_auto_rest: Box
  is_overwrite: number
  is_auto_monthly: number
}
export interface ShiftGroupPlan {
  shift_setting_ids: string
  no_rostering_clock_in_rules: string
  shift_cycle: ShiftCycle[]
  shift_line: number
  shift_line_work_type: number
  is_no_allow_clock_invalid: number
}

export interface FreeHoursPlan {
  weekday: Pick<WeekdayShift, 'weekday' | 'weekday_cn' | 'check'>[]
  legal_holidays_auto_rest: Box
  working_hours_switch: Box
  working_hours_open: number
  working_hours: number
  working_hours_half_open: number
  working_hours_half: number
  working_day_start: string
  working_clock_type: number
}

export const FREE = '休息'
/** Instead of the number of a shift. */
export const FREE_DAY = 0
const NAMES = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']
const weekdays = () =>
  NAMES.map((weekday_cn, index) => ({
    weekday: String(index + 1),
    weekday_cn,
    check: boxOf(index < 5 ? 1 : 0),
  }))

/** The day with this shift, or free without one. */
export const works = <D extends WeekdayShift>(day: D, shift: PlanShift | undefined): D => ({
  ...day,
  check: '1',
  shift_setting_id: shift?.shift_setting_id ?? '',
  shift_setting_cn: shift?.shift_name ?? '',
  date: shift ? [...shift.values] : [],
})
export const rests = <D extends WeekdayShift>(day: D): D => ({
  ...day,
  check: '0',
  shift_setting_id: '0',
  shift_setting_cn: FREE,
  date: [FREE],
})
/** Monday to Friday in a shift. */
export const usualWeek = (shift?: PlanShift): WeekdayShift[] =>
  weekdays().map((day) => {
    const blank = { ...day, shift_setting_id: '', shift_setting_cn: '', date: [] }
    return isOn(day.check) ? works(blank, shift) : rests(blank)
  })

export const newFixedWeek = (shift?: PlanShift): FixedWeekPlan => ({
  weekday: usualWeek(shift),
  legal_holidays_auto_rest: '1',
  must_punch_date: [],
  no_must_punch_date: [],
  is_no_allow_clock_invalid: 0,
})
export const newShiftGroup = (): ShiftGroupPlan => ({
  shift_setting_ids: '',
  no_rostering_clock_in_rules: '',
  shift_cycle: [],
  shift_line: 0,
  shift_line_work_type: 2,
  is_no_allow_clock_invalid: 0,
})
export const newFreeHours = (): FreeHoursPlan => ({
  weekday: weekdays(),
  legal_holidays_auto_rest: '1',
  working_hours_switch: '1',
  working_hours_open: 1,
  working_hours: 8,
  working_hours_half_open: 0,
  working_hours_half: 4,
  working_day_start: '00:00',
  working_clock_type: 1,
})

/** Days as they are stored, with what screens work with. */
const readDays = <D extends { check?: unknown }>(days: readonly D[] = []) =>
  days.map((day) => ({ ...day, check: boxOf(day.check) }))

/** What is stored over what is usual; a field that was never stored is usual. */
const over = <T extends object>(usual: T, stored: Partial<T>): T => {
  const known = Object.entries(stored).filter(([, value]) => value !== undefined && value !== null)
  return { ...usual, ...(Object.fromEntries(known) as Partial<T>) }
}
export const readFixedWeek = (stored: Partial<FixedWeekPlan>): FixedWeekPlan => {
  const plan = over(newFixedWeek(), stored)
  return {
    ...plan,
    weekday: readDays(plan.weekday),
    legal_holidays_auto_rest: boxOf(plan.legal_holidays_auto_rest),
  }
}
export const readShiftGroup = (stored: Partial<ShiftGroupPlan>): ShiftGroupPlan => {
  const plan = over(newShiftGroup(), stored)
  return {
    ...plan,
    shift_line: Number(plan.shift_line),
    shift_line_work_type: Number(plan.shift_line_work_type),
  }
}
export const readFreeHours = (stored: Partial<FreeHoursPlan>): FreeHoursPlan => {
  const plan = over(newFreeHours(), stored)
  return {
    ...plan,
    weekday: readDays(plan.weekday),
    legal_holidays_auto_rest: boxOf(plan.legal_holidays_auto_rest),
    working_hours_switch: boxOf(plan.working_hours_switch),
    working_clock_type: Number(plan.working_clock_type) || 1,
  }
}

const listOf = (text: string) =>
  text
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean)
/** The shifts that a roster can choose from, in their order. */
export const poolOf = ({ shift_setting_ids }: ShiftGroupPlan, shifts: readonly PlanShift[]) => {
  const ids = listOf(shift_setting_ids)
  return ids.flatMap((id) => shifts.find((one) => String(one.shift_setting_id) === id) ?? [])
}
/** What holds for who has no shift on a day. */
export const unplannedRules = ({ no_rostering_clock_in_rules: rules }: ShiftGroupPlan) =>
  listOf(String(rules))

/** The shifts that a cycle needs, each once. */
export const shiftsInCycle = ({ set_shift }: ShiftCycle) => [
  ...new Set(set_shift.map((day) => String(day.shift_setting_id)).filter((id) => Number(id))),
]

/** What a day of a cycle is called: by its shift, as long as that is known. */
export const dayName = (
  day: CycleDayShift | WeekdayShift,
  shifts: readonly Pick<PlanShift, 'shift_setting_id' | 'shift_name'>[],
) =>
  String(day.shift_setting_id) === '0'
    ? FREE
    : (shifts.find((one) => String(one.shift_setting_id) === String(day.shift_setting_id))?.shift_name ??
      day.shift_setting_cn)

export const cycleText = ({ cycle_type, set_shift }: ShiftCycle, shifts: readonly PlanShift[]) =>
  set_shift
    .map((day) =>
      cycle_type === ShiftCycleType.week && 'weekday_cn' in day
        ? `${day.weekday_cn}（${dayName(day, shifts)}）`
        : dayName(day, shifts),
    )
    .filter(Boolean)
    .join('-')

/** What a cycle lacks, in the words for who makes it. */
export function faultInCycle({
  cycle_name,
  cycle_type,
  cycle_days,
  set_shift,
}: ShiftCycle): string | undefined {
  if (!cycle_name) return '请输入周期名称'
  if (cycle_type === ShiftCycleType.week)
    return set_shift.some((day) => 'check' in day && isOn(day.check))
      ? undefined
      : '按周循环至少需要选择一个工作日'
  if (!(cycle_days >= 2)) return '周期天数不能少于2天'
  const isFree = ({ shift_setting_id: id }: ShiftCycle['set_shift'][number]) =>
    String(id) === String(FREE_DAY)
  if (set_shift.some((day) => !Number(day.shift_setting_id) && !isFree(day)) || set_shift.every(isFree))
    return '请为每一天设置班次'
}

/** Days in a row; those that are added get this shift. */
export const resized = (days: readonly CycleDayShift[], length: number, shift?: PlanShift): CycleDayShift[] =>
  Array.from(
    { length },
    (_, index) =>
      days[index] ?? {
        day: index + 1,
        shift_setting_id: shift?.shift_setting_id ?? '',
        shift_setting_cn: shift?.shift_name ?? '',
      },
  )
