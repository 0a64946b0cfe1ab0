import { refuse } from '../frame.ts'
import type { Staff } from '../people/directory.ts'
import type { Attendance, PlannedDays } from './attendance.ts'
import { type Duration, rounded, totalOf } from './calendar.ts'
import { isLegalHoliday } from './holidays.ts'
import {
  Calculation,
  OVERTIME_MODE_NAMES,
  OvertimeChange,
  type OvertimeDay,
  OvertimeMode,
} from './overtime-rules.ts'
import { without } from './results/away.ts'
import { DAY, lengthOf, minutesOf, type Stretch } from './shifts/shift.ts'
import { isWhole, type OvertimePeriod, timesOf } from './overtime-times.ts'
import type { Beside, WorkingDays } from './working-days.ts'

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

/** What somebody's rule says of overtime on a date. */
export const ruleOn = (value: readonly OvertimeDay[], days: PlannedDays, date: string) =>
  value[modeOn(days, date) - 1]!

/** The settings that wait behind a switch count only while it is on. */
export const overtimeUnitOf = ({ more_settings, overtime_duration_unit }: OvertimeDay) =>
  more_settings ? overtime_duration_unit : OvertimeUnit.hours

/** Whether granted overtime counts only as far as somebody was there by his punches. */
export const wantsPunches = ({ calculation_method, more_settings, is_clock_in_required }: OvertimeDay) =>
  calculation_method === Calculation.punched || Boolean(more_settings && is_clock_in_required)

/** When people rest on a day and around it, in minutes since its midnight. */
const restsOn = ({ is_deduct_rest_time, rest_time_range }: OvertimeDay) =>
  (is_deduct_rest_time ? rest_time_range : []).flatMap(({ start_time, end_time }) =>
    [-DAY, 0, DAY].map((midnight): Stretch => {
      const [from, to] = [minutesOf(start_time), minutesOf(end_time)]
      return [midnight + from, midnight + to + (to < from ? DAY : 0)]
    }),
  )

/** Minutes of what a day has beside its work, as far as they count by a rule. */
export function overtimeMinutes(rule: OvertimeDay, pieces: readonly Beside[]): number {
  const rests = restsOn(rule)
  // What was agreed for a free day has no shift to keep away from.
  const isAround = rule.overtime_mode === OvertimeMode.workday
  function on(side: Beside['side'], least = 0, since = 0) {
    const stretches = pieces
      .filter((one) => one.side === side)
      .map(({ from, to, ended = -DAY }): Stretch => [isAround ? Math.max(from, ended + since) : from, to])
      .filter(([from, to]) => from < to)
    const minutes = lengthOf(without(stretches, rests))
    return isAround && minutes < least ? 0 : minutes
  }
  const allows = (side: number) => !isAround || rule.overtime_type !== side
  const total =
    on('free') +
    (allows(Side.after) ? on('before', rule.before_less) : 0) +
    (allows(Side.before) ? on('after', rule.after_less, rule.start_time_of_overtime) : 0)
  return total < rule.total_less ? 0 : total
}

export const dayLengthOf = ({ more_settings, hour, minute }: OvertimeDay) =>
  more_settings ? hour * 60 + minute : 8 * 60

/** What minutes come to in the unit of their rule, rounded as it says. */
export function countedBy(rule: OvertimeDay, minutes: number): Duration {
  const day = dayLengthOf(rule)
  const unit = overtimeUnitOf(rule) === OvertimeUnit.days ? day : 60
  const round = (rule.more_settings && ROUNDING[rule.overtime_duration_method]) || rounded
  const counted = round(minutes / unit) * unit
  return { hour: rounded(counted / 60), day: rounded(counted / day) }
}

/** What a request has beside planned work, and on which day he began it. A whole day counts only where he doesn't work on it. */
export const besideWork = (days: WorkingDays, period: OvertimePeriod): (Beside & { begun: string })[] =>
  timesOf(period).flatMap(({ start_time, end_time }) => {
    if (!isWhole({ end_time })) {
      const pieces = days.beside(start_time, end_time)
      return pieces.map((one) => ({ ...one, begun: pieces[0]!.date }))
    }
    const date = start_time.slice(0, 10)
    return modeOn(days.planned, date) === OvertimeMode.workday
      ? []
      : [{ date, side: 'free', from: 0, to: DAY, begun: date }]
  })

export const minutesOfAll = (pieces: readonly Beside[]) =>
  pieces.reduce((all, { from, to }) => all + to - from, 0)

/** What that comes to on one of its days. */
export const overtimeOn = (
  rule: OvertimeDay,
  period: Pick<OvertimePeriod, 'end_time'>,
  pieces: readonly Beside[],
) => countedBy(rule, isWhole(period) ? pieces.length && dayLengthOf(rule) : overtimeMinutes(rule, pieces))

/** How long overtime is on each of its days, by the rule of that day, and which is the first that brings something by now. */
export function overtimeBetween(
  valueOn: (date: string) => readonly OvertimeDay[],
  days: WorkingDays,
  period: OvertimePeriod,
) {
  if (period.end_time <= period.start_time) refuse('结束时间必须晚于开始时间')
  const pieces = besideWork(days, period)
  const counted = [...new Set(pieces.map(({ date }) => date))].map((date) => {
    const rule = ruleOn(valueOn(date), days.planned, date)
    if (!rule.is_allow_overtime) refuse(`${OVERTIME_MODE_NAMES[rule.overtime_mode - 1]}不允许加班`)
    return {
      date,
      rule,
      ...overtimeOn(
        rule,
        period,
        pieces.filter((one) => one.date === date),
      ),
    }
  })
  const first = counted.find(({ hour }) => hour) ?? refuse('所选时间内没有可计的加班时长')
  return { days: counted, first, length: totalOf(counted) }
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
function worthOn(attendance: Attendance, staff: Staff, rule: OvertimeDay, chosen: number) {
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

/** Somebody's overtime, by the rules that hold on its days. */
export const overtimeOf = (attendance: Attendance, staff: Staff, period: OvertimePeriod) =>
  overtimeBetween(
    (date) => attendance.overtimeRule(staff, date).value,
    attendance.workingDays(staff)(staff.staff_id),
    period,
  )

/** By which rule a day of somebody's overtime was agreed, and what it gives: it stays so, whichever rule comes since. */
export interface AgreedOvertime {
  date: string
  rule: OvertimeDay
  worth: number
  /** Of what was granted before rules were kept: all that it brings, or nothing to who wasn't there for it. */
  hours?: number
  /** As long as his plan leaves so much of it. */
  minutes?: number
  /** It had brought them by then: he was there. */
  isBrought?: boolean
}
/** He chose what the first day gives; others give that, too, where their rule doesn't say otherwise. */
export const agreedDays = (
  attendance: Attendance,
  staff: Staff,
  { days, first }: Pick<ReturnType<typeof overtimeOf>, 'days' | 'first'>,
  chosen: number,
): AgreedOvertime[] =>
  days.map(({ date, rule }) => {
    if (date === first.date) return { date, rule, worth: worthOn(attendance, staff, rule, chosen) }
    const { overtime_change } = rule
    const own = overtime_change === OvertimeChange.chosen ? chosen : overtime_change
    return { date, rule, worth: worthOf(rule, own) }
  })
