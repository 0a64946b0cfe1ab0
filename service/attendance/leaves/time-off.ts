import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { minutesSince, momentAt } from '../calendar.ts'
import { OvertimeChange } from '../overtime-rules.ts'
import { wantsPunches } from '../overtime.ts'
import { keepAgreedHours } from '../overtime-step.ts'
import { isWhole } from '../overtime-times.ts'
import { type GrantedTime, openAgreements } from '../results/overtime-day.ts'
import { type Overtime, overtimeByDay } from '../results/overtime.ts'
import { FARTHEST } from '../results/phones.ts'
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
  service.steps('agreed overtime', [() => keepAgreedHours(house)])

  /** What somebody's days have brought, from one to another. */
  function write(staff: Staff, days: readonly [first: string, last: string], overtime: readonly Overtime[]) {
    const kind = leaves.kinds(staff.customer_id).find((one) => one.from_overtime)
    if (!kind) return
    const brought = overtime
      // What is counted by punches alone is known once the day is over.
      .filter(({ date, staff_approval_id }) => staff_approval_id || date < today())
      .filter(({ worth, date }) => worth === OvertimeChange.timeOff && date >= staff.entry_date)
      .map(({ date, staff_approval_id, hours, ratio }) => ({ date, staff_approval_id, hours: hours * ratio }))
    leaves.balances.setTimeOff(staff, kind, days, brought)
  }
  function settle(staff: Staff, first: string, last: string, changed?: readonly [string, string]) {
    const days = results.of(staff)(staff).between(first, last)
    write(staff, [first, last], overtimeByDay(house, staff, changed)(staff, days))
  }

  // Who stays on over the beginning of a day works on both.
  results.changed((staff_id, first, last) =>
    settle(people.staff(staff_id)!, dayBefore(first), dayAfter(last), [first, last]),
  )
  attendance.groups.replanned((staff_ids, first, last) => {
    for (const { staff_id, start_time, end_time } of whereabouts.overtime(staff_ids, first, last))
      settle(people.staff(staff_id)!, dayBefore(start_time), dayAfter(end_time))
  })

  return {
    /** These days are over, and what has been worked out of them. */
    note: write,
    /** Overtime was granted or taken back. On days that are over, his phone wasn't played for it. */
    changed(staff: Staff, { staff_approval_id, start_time, end_time }: GrantedTime) {
      const date = start_time.slice(0, 10)
      const { rule } = openAgreements(service)(staff_approval_id, date) ?? {}
      // Once it is taken back, he had come for it on the day before, if that was still on.
      const came = momentAt(date, minutesSince(date, start_time) - FARTHEST)
      const first = isWhole({ end_time }) ? date : results.of(staff)(staff).dateAt(came)
      if (start_time <= service.clock.stamp() && rule && wantsPunches(rule))
        attendance.groups.changedSince.tell(staff.staff_id, first, dayAfter(end_time))
      settle(staff, dayBefore(date), dayAfter(end_time))
    },
  }
}
export type TimeOff = ReturnType<typeof openTimeOff>
