import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import type { PlannedDays } from '../attendance.ts'
import { datesBetween, dayAfter, dayBefore } from '../../ground/days.ts'
import { once } from '../../ground/once.ts'
import { rounded } from '../calendar.ts'
import { FREE_DAY } from '../groups/groups-plans.ts'
import { Calculation, OvertimeChange, type OvertimeDay, OvertimeMode } from '../overtime-rules.ts'
import { countedBy, modeOn, overtimeMinutes, ruleOn } from '../overtime.ts'
import { isWhole } from './overtime-day.ts'
import { sum } from './report.ts'
import type { ResultDay } from './results.ts'
import { presenceIn } from './slots.ts'

/** Overtime that counts. */
export interface Overtime {
  date: string
  /** The request by which it was granted, or 0. */
  staff_approval_id: number
  hours: number
  /** On which kind of day, see `OvertimeMode`. */
  mode: number
  /** 1 is free time, 2 is pay; 0 where his rule gives nothing for it. */
  worth: number
  rule: OvertimeDay
}

interface Approved {
  staff_approval_id: number
  hours: number
  worth: string
  start_time: string
  end_time: string
  /** Of what was asked for in whole days: on which kind of day. */
  mode: number | null
  /** Hours off for an hour, as it was agreed; nothing where punches alone counted, or where that wasn't written down. */
  ratio: number | null
  /** 1 if he was to punch for it. */
  punches: number | null
}

/** Every minute of it counts. */
const ALL = { overtime_type: 1, start_time_of_overtime: 0, before_less: 0, after_less: 0, total_less: 0 }
/**
 * What has come of what was granted, whatever rule has come since: all of it, but for hours in which he has a shift by now.
 * They are work like any other.
 */
function besideWork({ hours, start_time, end_time }: Approved, rule: OvertimeDay, days: PlannedDays) {
  const minutes = (plan: PlannedDays) => overtimeMinutes({ ...rule, ...ALL }, plan, start_time, end_time)
  const left = minutes(days)
  return left === minutes(() => FREE_DAY) ? hours : Math.min(hours, countedBy(rule, left).hour)
}

/** What somebody's punches of a day come to, where nobody has to ask for overtime. */
function punchedOn({ punches, slots, planned }: ResultDay, rule: OvertimeDay, days: PlannedDays) {
  const [came, left] = [punches[0]?.time ?? '', punches.at(-1)?.time ?? '']
  // On a free day his breaks may have been punched as well.
  const stretches = planned.minutes ? [[came, left] as const] : presenceIn(slots)
  const minutes = sum(stretches, ([from, to]) =>
    from < to ? overtimeMinutes({ ...rule, total_less: 0 }, days, from.slice(0, 16), to.slice(0, 16)) : 0,
  )
  const counts = rule.is_allow_overtime && minutes >= rule.total_less
  // Where he could choose, it is free time.
  const worth = rule.overtime_change === OvertimeChange.pay ? OvertimeChange.pay : OvertimeChange.timeOff
  return {
    staff_approval_id: 0,
    hours: counts ? countedBy(rule, minutes).hour : 0,
    worth: rule.is_open ? worth : 0,
  }
}

/** People's overtime, by the day on which it began: what was approved, or what was punched where their rule says so. */
export function overtimeByDay(
  { service, attendance, results }: Pick<House, 'service' | 'attendance' | 'results'>,
  me: Pick<Member, 'staff_id' | 'customer_id'>,
) {
  const plans = attendance.groups.plans(me)
  const rulesOn = attendance.overtimeRules(me)
  const resultsOf = once(results.of)
  const approved = service.db.prepare<[number, string, string, string], Approved>(
    `SELECT staff_approval_id, hours, ifnull(details ->> 'overtime_worth', content ->> 'calculate') AS worth, start_time, end_time, details ->> 'overtime_mode' AS mode,
       details ->> 'overtime_ratio' AS ratio, details ->> 'overtime_punches' AS punches
     FROM absences JOIN approvals USING (staff_approval_id)
     WHERE absences.staff_id = ? AND end_time > ? AND kind = 'overtime' AND start_time >= ? AND start_time < ?
     ORDER BY start_time`,
  )

  return (staff: Staff, days: readonly ResultDay[]): Overtime[] => {
    const { staff_id } = staff
    const [first, last] = [days[0]!.date, days.at(-1)!.date]
    const requests = approved.all(staff_id, first, first, dayAfter(last))
    const planned = (date: string) => plans.on(staff_id, date)
    /** Whether he was there for what a day has of it. */
    function isAttended({ staff_approval_id: id, punches }: Approved, date: string, rule: OvertimeDay) {
      const day = days.find((one) => one.date === date) ?? resultsOf(me)(staff).between(date, date)[0]!
      const [first, last] = [day.punches[0]?.time ?? '', day.punches.at(-1)?.time ?? '']
      // Where punches alone count by now, nobody is asked for those of his overtime, but he was to come for it.
      const hadToCome = punches && rule.calculation_method === Calculation.punched
      return day.overtime.some(
        (one) =>
          one.staff_approval_id === id &&
          one.isAttended &&
          (!hadToCome || (first < one.end_time && last > one.start_time)),
      )
    }
    function hoursOf(one: Approved, rule: OvertimeDay) {
      const date = one.start_time.slice(0, 10)
      // What begins after midnight may belong to the day before.
      if (!isWhole(one))
        return [date, dayBefore(date)].some((day) => isAttended(one, day, rule))
          ? besideWork(one, rule, planned)
          : 0
      const dates = [...datesBetween(date, one.end_time)]
      const counted = dates.filter(
        (day) => isAttended(one, day, rule) && (one.mode !== OvertimeMode.restDay || !planned(day).minutes),
      )
      return rounded((one.hours * counted.length) / dates.length)
    }
    /** What was agreed stays so, whatever rule has come since. */
    const grantedOn = (date: string, rule: OvertimeDay) =>
      requests
        .filter(({ start_time }) => start_time.slice(0, 10) === date)
        .filter(({ ratio }) => ratio !== null || rule.calculation_method !== Calculation.punched)
        .map((one) => ({
          staff_approval_id: one.staff_approval_id,
          hours: hoursOf(one, rule),
          worth: rule.is_open || one.ratio !== null ? Number(one.worth) : 0,
          rule: { ...rule, overtime_change_value: one.ratio ?? rule.overtime_change_value },
        }))
    return days.flatMap((day) => {
      const { date } = day
      const rule = ruleOn(rulesOn(staff_id, date).value, planned, date)
      const brought: Omit<Overtime, 'date' | 'mode'>[] = grantedOn(date, rule)
      if (rule.calculation_method === Calculation.punched) {
        const punched = punchedOn(day, rule, planned)
        const hours = rounded(punched.hours - sum(brought, (one) => one.hours))
        brought.push({ ...punched, hours, rule })
      }
      return brought
        .filter(({ hours }) => hours > 0)
        .map((one) => ({ ...one, date, mode: modeOn(planned, date) }))
    })
  }
}
