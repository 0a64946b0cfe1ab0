import { unknown } from 'valibot'
import type { House } from '../house.ts'
import { records } from '../ground/records.ts'
import { num, orNum, orText } from '../input.ts'
import { LEFT } from '../people/directory.ts'
import type { EmployeeChanges, Employees } from './employees.ts'

type Reader = Parameters<Employees['one']>[0]
type Newcomer = Parameters<Employees['add']>[1]

/**
 * What approved requests change about employees. It comes on its day, and goes again when the request is taken back.
 *
 *     approved: (id, form, me) => planned.change(id, me, form.date, form.applicant, { depart_id: form.depart_id }),
 *     undone: planned.undo,
 */
export function openPlannedChanges(house: House, employees: Employees) {
  const { people, jobs, approvals } = house
  const plans = records(house, 'planned_changes', {
    id: 'planned_change_id',
    fields: {
      staff_approval_id: num,
      date: orText(),
      /** 0 for somebody who is still to come. */
      who: orNum(),
      change: unknown(),
      /** How it was, once it has changed. */
      before: unknown(),
      /** Who leads his departments and decides in his place afterwards. */
      heir: orNum(),
    },
    by: ['staff_approval_id'],
  })
  type Plan = ReturnType<typeof plans.one>

  const due = jobs.later('planned change', ({ id, ...me }: Reader & { id: number }) => {
    const plan = plans.one(me, id)
    plans.change(me, { planned_change_id: id, ...(plan.who ? changed(me, plan) : joined(me, plan)) })
  })
  /** He may have come on another way meanwhile. */
  function joined(me: Reader, { change }: Plan) {
    const newcomer = change as Newcomer
    const account = people.accountByMobile(newcomer.mobile)
    const there = account && people.staffOf(account.staff_account_id, me.customer_id)
    return there
      ? { who: there.staff_id }
      : { who: employees.add(me, newcomer), before: { employee_status: LEFT } }
  }
  function changed(me: Reader, { who, change, heir }: Plan) {
    // Nothing brings somebody back who has left.
    if (people.staff(who)!.staff_status === LEFT) return {}
    const now = employees.one(me, who) as Record<string, unknown>
    const before = Object.fromEntries(Object.keys(change as object).map((key) => [key, now[key]]))
    const led = people
      .departments(me.customer_id)
      .filter(({ head_staff_id }) => heir && head_staff_id === who)
    if (heir) approvals.inherit(people.staff(who)!, people.staff(heir)!)
    employees.change(me, who, change as EmployeeChanges)
    for (const { depart_id } of led) people.setHead(depart_id, heir)
    return { before }
  }

  function plan(
    staff_approval_id: number,
    { staff_id: by, customer_id }: Reader,
    date: string,
    what: Partial<Plan>,
  ) {
    const me = { staff_id: by, customer_id }
    const { planned_change_id: id } = plans.add(me, {
      who: 0,
      before: null,
      heir: 0,
      change: {},
      ...what,
      staff_approval_id,
      date,
    })
    due.at(date, { ...me, id })
  }
  return {
    change: (id: number, me: Reader, date: string, who: number, change: EmployeeChanges, heir = 0) =>
      plan(id, me, date, { who, change, heir }),
    /** Somebody begins on that day. */
    join: (id: number, me: Reader, date: string, change: Newcomer) => plan(id, me, date, { change }),
    undo(staff_approval_id: number) {
      const { promoter: staff_id, customer_id } = approvals.store.get(staff_approval_id)!
      const me = { staff_id, customer_id }
      // The newest come first.
      for (const { planned_change_id: id, who, before } of plans.all(me, { staff_approval_id })) {
        if (before) employees.change(me, who, before as EmployeeChanges)
        else due.drop({ ...me, id })
        plans.remove(me, { planned_change_id: [id] })
      }
    },
  }
}
