/*
 * Gives each overtime request without overtime_days the day, hours and rule by which it counts
 * from now on. For each one it finds the person, the rule of that time and the pieces of the
 * period beside work, and stores them as a list of one day in the details. What the request
 * already recorded or brought goes before the rule. A request once written is no longer selected,
 * so a second run leaves it alone.
 */
import type { House } from '../house.ts'
import { ApprovalType } from '../approval/codes.ts'
import { hasTable } from '../ground/steps.ts'
import { wholeDays } from '../approval/requests/times.ts'
import {
  type AgreedOvertime,
  besideWork,
  minutesOfAll,
  modeOn,
  overtimeOn,
  wantsPunches,
} from './overtime.ts'
import { Calculation, OvertimeChange } from './overtime-rules.ts'
import { sum } from './results/report.ts'
import type { OvertimePeriod } from './overtime-times.ts'

/**
 * Requests for overtime said little of the rule by which they were agreed. They keep their hours, and what they have brought
 * by now, whoever was there for it.
 */
export function keepAgreedHours({
  service: { db, clock },
  people,
  attendance,
}: Pick<House, 'service' | 'people' | 'attendance'>) {
  // Nobody can have asked for any before there were requests.
  if (!hasTable(db, 'approvals')) return
  type Known = Record<'mode' | 'worth' | 'ratio' | 'punches' | 'brought', number | null>
  const asked = db
    .prepare<
      [number],
      Known & Record<'staff_approval_id' | 'staff_id' | 'hours', number> & OvertimePeriod & { asked: string }
    >(
      `SELECT staff_approval_id, staff_id, hours, content ->> 'start_time' AS start_time, content ->> 'end_time' AS end_time,
         substr(create_time, 1, 10) AS asked,
         ifnull(details ->> 'overtime_worth', content ->> 'calculate') AS worth, details ->> 'overtime_ratio' AS ratio,
         details ->> 'overtime_punches' AS punches, details ->> 'overtime_mode' AS mode,
         (SELECT sum(ifnull(brings, hours)) FROM vacation_balances b
          WHERE b.staff_approval_id = a.staff_approval_id) AS brought
       FROM approvals a WHERE approval_type = ? AND details ->> 'overtime_days' IS NULL`,
    )
    .all(ApprovalType.overtime)
  // json(?) stores the text as a real list; without it the details would hold a string.
  const write = db.prepare(
    `UPDATE approvals SET details = json_set(details, '$.overtime_days', json(?)) WHERE staff_approval_id = ?`,
  )
  for (const one of asked) {
    const { staff_approval_id, staff_id, hours, mode, worth, ratio, punches, brought } = one
    const staff = people.staff(staff_id)
    if (!staff) continue
    const date = one.start_time.slice(0, 10)
    const days = attendance.workingDays(staff)(staff_id)
    // The rule is that of the earlier date: for overtime on the 14th asked for on the 10th, the
    // one of the 10th.
    const { value } = attendance.overtimeRule(staff, date < one.asked ? date : one.asked)
    // Modes count from 1 and the list from 0. A recorded mode goes before the one the plan gives
    // for that day.
    const rule = value[(mode ?? modeOn(days.planned, date)) - 1]!
    const period = wholeDays(one)
    const pieces = besideWork(days, period)
    const hoursOn = (date: string) =>
      overtimeOn(
        rule,
        period,
        pieces.filter((piece) => piece.date === date),
      ).hour
    /** What goes on or is to come brings as much as if it were asked for now. */
    const isSame =
      period.end_time > clock.stamp() &&
      hours === sum([...new Set(pieces.map((piece) => piece.date))], hoursOn)
    // A part of it may have become a shift since.
    const overtime_change_value =
      ratio ?? (brought && brought > hours ? brought / hours : rule.overtime_change_value)
    const isPunched = ratio === null && rule.calculation_method === Calculation.punched
    // With ?? a recorded 0 stands and isn't replaced by what the rule wants.
    const wants = punches ?? (isPunched || wantsPunches(rule))
    // If 8 hours brought 12 and no ratio was recorded, the ratio becomes 12 / 8 = 1.5 and the
    // hours stay 12 / 1.5 = 8. If they brought 4 at a ratio of 1, 4 hours are kept. Without
    // anything brought, the hours of the request stand.
    const day: AgreedOvertime = {
      date,
      ...(!isSame && {
        hours: (brought && brought / overtime_change_value) || hours,
        minutes: minutesOfAll(pieces),
        isBrought: Boolean(brought) && period.start_time <= clock.stamp(),
      }),
      worth: brought ? OvertimeChange.timeOff : ratio !== null || rule.is_open ? Number(worth) : 0,
      rule: {
        ...{ ...rule, overtime_change_value, more_settings: 1, is_clock_in_required: Number(wants) },
        calculation_method: isPunched ? Calculation.punched : Calculation.approved,
      },
    }
    write.run(JSON.stringify([day]), staff_approval_id)
  }
}
