import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { OvertimeChange } from '../overtime-rules.ts'
import { overtimeDay } from '../overtime.ts'
import { type GrantedTime, isWhole, wantsPunches } from '../results/overtime-day.ts'
import { type Overtime, overtimeByDay } from '../results/overtime.ts'
import type { Leaves } from './leaves.ts'

/**
 * Free time for overtime: exactly what the reports count. It is settled when overtime is granted or taken back, on the
 * morning after it, and whenever the roster or the punches of such a day change.
 */
export function openTimeOff(
  house: Pick<House, 'service' | 'people' | 'attendance' | 'whereabouts' | 'results'> & { leaves: Leaves },
) {
  const { service, people, attendance, whereabouts, results, leaves } = house
  const { today } = service.clock

  /** What somebody's days have brought, from one to another. */
  function write(staff: Staff, days: readonly [first: string, last: string], overtime: readonly Overtime[]) {
    const kind = leaves.kinds(staff.customer_id).find((one) => one.from_overtime)
    if (!kind) return
    const brought = overtime
      // What is counted by punches alone is known once the day is over.
      .filter(({ date, staff_approval_id }) => staff_approval_id || date < today())
      .filter(({ worth, date }) => worth === OvertimeChange.timeOff && date >= staff.entry_date)
      .map(({ date, staff_approval_id, hours, rule }) => ({
        ...{ date, staff_approval_id, hours: hours * rule.overtime_change_value },
      }))
    leaves.balances.setTimeOff(staff, kind, days, brought)
  }
  function settleDays(staff: Staff, first: string, last: string) {
    const days = results.of(staff)(staff).between(first, last)
    write(staff, [first, last], overtimeByDay(house, staff)(staff, days))
  }
  /** On which days overtime began that has to do with these: it goes on there, or went on with them after midnight. */
  const begun = ({ staff_id }: Staff, first: string, last: string) =>
    whereabouts
      .overtime([staff_id], first, dayAfter(last))
      .map(({ start_time }) => start_time.slice(0, 10))
      .filter((date) => date < first || date > last)
  function settle(staff: Staff, first: string, last = first) {
    settleDays(staff, first, last)
    for (const date of new Set(begun(staff, first, last))) settleDays(staff, date, date)
  }

  results.changed((staff_id, first, last) => settle(people.staff(staff_id)!, first, last))
  attendance.groups.replanned((staff_ids, first, last) => {
    for (const { staff_id, start_time } of whereabouts.overtime(staff_ids, first, last))
      settle(people.staff(staff_id)!, start_time.slice(0, 10))
  })

  return {
    /** These days are over, and what has been worked out of them. */
    note(staff: Staff, days: readonly [first: string, last: string], overtime: readonly Overtime[]) {
      write(staff, days, overtime)
      for (const date of new Set(begun(staff, ...days))) settleDays(staff, date, date)
    },
    /** Overtime was granted or taken back. On days that are over, his phone wasn't played for it. */
    changed(staff: Staff, one: Omit<GrantedTime, 'staff_approval_id'>) {
      const date = one.start_time.slice(0, 10)
      if (date <= today() && wantsPunches(overtimeDay(attendance, staff, date))) {
        const first = isWhole(one) ? date : results.of(staff)(staff).dateAt(one.start_time)
        attendance.groups.changedSince.tell(staff.staff_id, first, dayAfter(one.end_time))
      }
      // Where punches alone count, it may have taken some from the days around it.
      settle(staff, dayBefore(date), dayAfter(one.end_time))
    },
  }
}
export type TimeOff = ReturnType<typeof openTimeOff>
