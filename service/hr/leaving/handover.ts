/*
 * Shows what somebody who leaves still holds and records who takes over each part. `resignRisk`
 * joins the duties held now, the suggested heir and the receivers chosen last time;
 * `resignRiskDimission` counts approvals alone. `resignTransfer` checks the chosen receivers and
 * replaces the saved handover, which is carried out at once if the person has already left. Each
 * call asks `employees.one` for the person before it reads or writes anything about him.
 */
import { refuse, say } from '../../frame.ts'
import type { House } from '../../house.ts'
import { num } from '../../input.ts'
import type { Duty } from '../../people/departures.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import { widerRole } from '../../people/rights.ts'
import type { Employees } from '../employees/employees.ts'
import { RECEIVERS, receivers, type Resignations } from './resignations.ts'

/**
 * Passes undefined through, so that callers can put null in its place.
 */
const personOf = (staff: Staff | undefined) =>
  staff && { staff_id: staff.staff_id, real_name: staff.real_name, avatar: staff.avatar }

/** What somebody who leaves still holds, and who is to take it over. */
export function handover(
  { service, people, approvals, departures }: House,
  { employees, resignations }: { employees: Employees; resignations: Resignations },
) {
  const { get, post } = service.for('resign_employee')

  const resignRisk = get('desktop/hr.Workbenches/resignRisk', { staff_id: num }, (me, { staff_id }) => {
    employees.one(me, staff_id)
    const staff = people.staff(staff_id)!
    const saved = resignations.handoverOf(me, staff_id)
    /** Who has left meanwhile takes nothing over: somebody else is chosen. */
    const present = (id = 0) => {
      const one = people.staff(id)
      return one?.staff_status === LEFT ? undefined : one
    }
    // If the suggested heir has left himself, the receiver fields below become 0 and null.
    const heir = present(resignations.heirOf(me, staff_id))
    const duty = (name: Duty) => {
      const titles = departures.held(name, staff)
      return { total: titles.length, list: titles.map((title) => ({ title, approval_title: title })) }
    }
    const receiver = { handover_staff_id: heir?.staff_id ?? 0, handover_staff_info: personOf(heir) ?? null }
    // The first leader is shown as head and the others as `leader`; with no leaders the head is
    // null.
    const [head, ...leader] = people.leadersOf(staff_id).map(personOf)
    return {
      employee_info: personOf(staff),
      approval: { ...duty('approval'), ...receiver },
      manage_power: duty('manage_power').total,
      attendance_group_head: duty('attendance_group_head'),
      department_head: duty('department_head'),
      journal: { ...duty('journal'), ...receiver },
      // Rights pass only to whom the department names here.
      manage_power_receive_staff_id: 0,
      manage_power_receive_staff_info: null,
      attendance_group_head_receive_staff_id: receiver.handover_staff_id,
      attendance_group_head_receive_staff_info: receiver.handover_staff_info,
      department_head_receive_staff_id: receiver.handover_staff_id,
      department_head_receive_staff_info: receiver.handover_staff_info,
      last_setting: Object.fromEntries(
        Object.values(RECEIVERS).flatMap((field): [string, string | number][] => {
          // Where nothing was saved for a field, or the receiver has left, the answer holds 0 and
          // two empty texts.
          const to = present(saved?.[field])
          return [
            [field, to?.staff_id ?? 0],
            [field.replace('staff_id', 'staff_real_name'), to?.real_name ?? ''],
            [field.replace('staff_id', 'staff_real_avatar'), to?.avatar ?? ''],
          ]
        }),
      ),
      department_leader_head_info: { head: head ?? null, leader },
    }
  })

  /** How much he had to decide on, and what of it is still open. */
  const resignRiskDimission = get(
    'desktop/hr.Workbenches/resignRiskDimission',
    { staff_id: num },
    (me, { staff_id }) => {
      employees.one(me, staff_id)
      const remaining = departures.held('approval', people.staff(staff_id)!).length
      // With 3 approvals still open and 4 handed on, `total` is 7 and `remaining` is 3.
      return { approval: { total: remaining + approvals.store.handedOn(staff_id), remaining } }
    },
  )

  post(
    'desktop/hr.Workbenches/resignTransfer',
    { ...receivers, resign_staff_id: num },
    (me, { resign_staff_id: staff_id, ...chosen }) => {
      employees.one(me, staff_id)
      // The two roles matter only if the caller names himself for the rights: he is refused when
      // the leaver's role is wider than his own, and may take an equal or narrower one.
      const [leaver, mine] = [people.staff(staff_id)!, people.staff(me.staff_id)!]
      if (
        chosen.manage_power_receive_staff_id === me.staff_id &&
        widerRole(leaver.role, mine.role) !== mine.role
      )
        refuse('不能把自己没有的管理权限转交给自己')
      // A receiver of 0 means that nobody was chosen and passes. Everybody else must belong to the
      // caller's company and not have left.
      for (const heir of Object.values(chosen)) {
        const staff = people.staff(heir)
        if (heir === staff_id) refuse('交接人不能是离职人员本人')
        if (heir && (staff?.customer_id !== me.customer_id || staff.staff_status === LEFT))
          refuse(`${staff?.real_name ?? '交接人'}不在本企业，请重新选择`)
      }
      // Keeps one handover per person. It comes after the checks, so a refused request leaves the
      // former choice in place.
      if (resignations.handoverOf(me, staff_id)) resignations.handovers.clear(me, { staff_id })
      resignations.handovers.add(me, { ...chosen, staff_id })
      // Who has left already hands over at once.
      if (leaver.staff_status === LEFT) departures.passOn(leaver)
      return say('操作成功')
    },
  )

  return { resignRisk, resignRiskDimission }
}
