import { refuse } from '../frame.ts'
import type { Staff } from '../people/directory.ts'
import type { Attendance, PlannedDays } from './attendance.ts'
import { datesBetween, dayBefore } from '../ground/days.ts'
import { type Duration, minutesSince, minutesWithin, rounded } from './calendar.ts'
import { isLegalHoliday } from './holidays.ts'
import { OVERTIME_MODE_NAMES, OvertimeChange, type OvertimeDay, OvertimeMode } from './overtime-rules.ts'
import { DAY, minutesOf, type Stretch } from './shifts/shift.ts'

/** Around the shift. */
const Side = { both: 1, before: 2, after: 3 } as const
export const OvertimeUnit = { hours: 1, days: 2 } as const
const ROUNDING: Record<number, (value: number) => number> = { 2: Math.floor, 3: Math.ceil, 4: Math.round }

/** What kind of day a date is for somebody. */
export const modeOn = (days: PlannedDays, date: string) =>
  isLegalHoliday(date)
    ? OvertimeMode.holiday
    : days(date).minutes
      ? OvertimeMode.workday
      : OvertimeMode.restDay

/** What somebody's rule says of overtime that begins on a date. */
export const ruleOn = (value: readonly OvertimeDay[], days: PlannedDays, date: string) =>
  value[modeOn(days, date) - 1]!

/** The settings that wait behind a switch count only while it is on. */
export const overtimeUnitOf = ({ more_settings, overtime_duration_unit }: OvertimeDay) =>
  more_settings ? overtime_duration_unit : OvertimeUnit.hours

/** When people rest, in minutes since the midnight of the first day; periods that meet are one. */
function restsBetween(periods: OvertimeDay['rest_time_range'], start: string, end: string): Stretch[] {
  const date = start.slice(0, 10)
  const all = [...datesBetween(dayBefore(start), end)].flatMap((each) =>
    periods.map(({ start_time, end_time }): Stretch => {
      const from = minutesSince(date, `${each} ${start_time}`)
      const length = minutesOf(end_time) - minutesOf(start_time)
      return [from, from + (length < 0 ? length + DAY : length)]
    }),
  )
  const apart: Stretch[] = []
  for (const [from, to] of all.sort(([one], [other]) => one - other)) {
    const last = apart.at(-1)
    if (last && from <= last[1]) apart[apart.length - 1] = [last[0], Math.max(last[1], to)]
    else apart.push([from, to])
  }
  return apart
}

/** Minutes of a stretch that count by the rule of their day; both times are `YYYY-MM-DD HH:mm`. */
export function overtimeMinutes(rule: OvertimeDay, days: PlannedDays, start: string, end: string): number {
  const date = start.slice(0, 10)
  const stretch = [minutesSince(date, start), minutesSince(date, end)] as const
  const rests = rule.is_deduct_rest_time ? restsBetween(rule.rest_time_range, start, end) : []
  const between = (from: number, to: number) => {
    const [begins, ends] = [Math.max(from, stretch[0]), Math.min(to, stretch[1])]
    return ends > begins ? ends - begins - minutesWithin(rests, begins, ends) : 0
  }
  const enough = (minutes: number, least = 0) => (minutes < least ? 0 : minutes)

  const { work } = days(date)
  // Where people come and go as they like, nobody can say when their day ends.
  const total =
    rule.overtime_mode !== OvertimeMode.workday || !days(date).shift
      ? between(...stretch)
      : (rule.overtime_type === Side.after ? 0 : enough(between(-DAY, work[0]![0]), rule.before_less)) +
        (rule.overtime_type === Side.before
          ? 0
          : enough(between(work.at(-1)![1] + (rule.start_time_of_overtime ?? 0), Infinity), rule.after_less))
  return enough(total, rule.total_less)
}

const dayOf = ({ more_settings, hour, minute }: OvertimeDay) => (more_settings ? hour * 60 + minute : 8 * 60)

/** What minutes come to in the unit of their rule, rounded as it says. */
export function countedBy(rule: OvertimeDay, minutes: number): Duration {
  const day = dayOf(rule)
  const unit = overtimeUnitOf(rule) === OvertimeUnit.days ? day : 60
  const round = (rule.more_settings && ROUNDING[rule.overtime_duration_method]) || rounded
  const counted = round(minutes / unit) * unit
  return { hour: rounded(counted / 60), day: rounded(counted / day) }
}

/** How long overtime is, in the unit of its rule; dates without a time are whole days. */
export function overtimeBetween(rule: OvertimeDay, days: PlannedDays, start: string, end: string): Duration {
  if (!rule.is_allow_overtime) refuse(`${OVERTIME_MODE_NAMES[rule.overtime_mode - 1]}不允许加班`)
  const isDated = start.length <= 10
  const minutes = isDated
    ? [...datesBetween(start, end)].length * dayOf(rule)
    : overtimeMinutes(rule, days, start, end)
  if (!minutes) refuse('所选时间内没有可计的加班时长')
  return countedBy(rule, minutes)
}

/** What overtime can give. */
export const CHANGES: Record<number, string> = { 0: '不计调休和加班费', 1: '计为调休', 2: '计为加班费' }
/** What the rule gives, or the employee chose where he may; 0 is nothing. */
function worthOf({ is_open, overtime_change, overtime_mode }: OvertimeDay, chosen: number): number {
  if (!is_open) return 0
  if (overtime_change !== OvertimeChange.chosen && overtime_change !== chosen)
    refuse(`${OVERTIME_MODE_NAMES[overtime_mode - 1]}加班只能${CHANGES[overtime_change]}`)
  return chosen in CHANGES && chosen ? chosen : refuse('请选择核算方式')
}

/** The same for who filled in a form that offers what his rule gives today: on an earlier day it may have given another. */
export function worthOn(attendance: Attendance, staff: Staff, rule: OvertimeDay, chosen: number) {
  const present = attendance.overtimeRule(staff).value[rule.overtime_mode - 1]!.overtime_change
  const isOther = present !== rule.overtime_change && rule.overtime_change !== OvertimeChange.chosen
  return worthOf(rule, isOther ? rule.overtime_change : chosen)
}

/** What the form offers, before anybody knows for which day it is. */
export function overtimeChoices(attendance: Attendance, staff: Staff) {
  const allowed = attendance.overtimeRule(staff).value.filter((one) => one.is_allow_overtime)
  const changes = new Set(allowed.filter((one) => one.is_open).map((one) => one.overtime_change))
  const { 0: nothing, ...some } = CHANGES
  const [change = OvertimeChange.timeOff] = changes
  return {
    info: {
      overtime_duration_unit: allowed[0] ? overtimeUnitOf(allowed[0]) : OvertimeUnit.hours,
      calculate: changes.size > 1 ? OvertimeChange.chosen : change,
    },
    overtime_change_list: changes.size ? some : { [change]: nothing },
  }
}

/** What somebody's rule says of overtime that begins on a date, as it was then. */
export const overtimeDay = (attendance: Attendance, staff: Staff, date: string) =>
  ruleOn(attendance.overtimeRule(staff, date).value, attendance.days(staff), date)

/** Somebody's overtime, with the rule that it goes by: that of the day on which it begins. */
export function overtimeOf(
  attendance: Attendance,
  staff: Staff,
  { start_time, end_time }: { start_time: string; end_time: string },
) {
  const isDated = start_time.length <= 10
  if (isDated ? end_time < start_time : end_time <= start_time) refuse('结束时间必须晚于开始时间')
  const rule = overtimeDay(attendance, staff, start_time.slice(0, 10))
  return { rule, length: overtimeBetween(rule, attendance.days(staff), start_time, end_time) }
}
