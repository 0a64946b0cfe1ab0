import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter } from '../calendar.ts'
import { modeOn, ruleOn } from '../overtime.ts'

/** Overtime that was approved. */
export interface Overtime {
  date: string
  hours: number
  /** On which kind of day, see `OvertimeMode`. */
  mode: number
  /** 1 is free time, 2 is pay; 0 where his rule gives nothing for it. */
  worth: number
}

/** People's overtime, by the day on which it began. */
export function overtimeOf({ service, attendance }: House, me: Pick<Member, 'staff_id' | 'customer_id'>) {
  const plans = attendance.groups.plans(me)
  const find = service.db.prepare<[number, string, string, string], Overtime>(
    `SELECT substr(start_time, 1, 10) AS date, hours, content ->> 'calculate' AS worth
     FROM absences JOIN approvals USING (staff_approval_id)
     WHERE absences.staff_id = ? AND end_time > ? AND why = '加班中' AND start_time >= ? AND start_time < ?
     ORDER BY start_time`,
  )
  return (staff: Staff, first: string, last: string): Overtime[] =>
    find.all(staff.staff_id, first, first, dayAfter(last)).map((one) => {
      const days = (date: string) => plans.on(staff.staff_id, date)
      const rule = ruleOn(attendance.overtimeRule(staff, one.date).value, days, one.date)
      return { ...one, mode: modeOn(days, one.date), worth: rule.is_open ? Number(one.worth) : 0 }
    })
}
