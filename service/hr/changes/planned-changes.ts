import { unknown } from 'valibot'
import type { House } from '../../house.ts'
import { records } from '../../ground/records.ts'
import { num, orDate, orNum, orText } from '../../input.ts'
import { LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import { addDays } from '../dates.ts'
import { only } from '../entry/candidate-fields.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'

type Reader = Parameters<Employees['one']>[0]

const NAMES: Record<number, string> = { [LEFT]: '离职', [REGULAR]: '转正' }

/** `void`: by its day there was nothing left to change, or something stood in its way. `over`: it was for a time, which has passed. */
type State = 'waiting' | 'done' | 'void' | 'over'

/**
 * What is to change about employees. It comes on its day, once, and can be taken back before and afterwards. `cause`
 * is the number of whatever it belongs to.
 *
 *     planned.change(cause, me, '2026-04-01', staff_id, { depart_id })
 *     planned.change(cause, me, '2026-04-01', staff_id, { depart_id }, { until: '2026-06-30' })
 *     planned.undo(me, cause)
 */
export function openPlannedChanges(house: House, employees: Employees) {
  const { service, people, departures, jobs, notices } = house
  const plans = records(house, 'planned_changes', {
    id: 'planned_change_id',
    fields: {
      cause: num,
      date: orText(),
      /** The last day of what is for a time. */
      until: orDate,
      /** Who takes over his attendance duties, because they stay where he was. */
      shifts_to: orNum(),
      who: orNum(),
      change: unknown(),
      /** Where he is to be for good, whole: that ends what was for a time. */
      place: unknown(),
      /** How it was, once it has changed. */
      before: unknown(),
      /** The department that he led until then. */
      led: orNum(),
      state: orText('waiting'),
      /** Who wanted it. */
      by: orNum(),
    },
    by: ['cause', 'who'],
  })
  employees.keeps({ clear: (me, { staff_id: who }) => plans.clear(me, { who }) })
  service.steps('planned changes', [
    `UPDATE planned_changes SET data = json_set(data, '$.cause', data ->> 'staff_approval_id',
       '$.state', CASE WHEN data ->> 'before' IS NULL THEN 'waiting' ELSE 'done' END)`,
    // Who was lent out still led his department then; he is to do so again when he is back.
    `UPDATE planned_changes SET data = json_set(data, '$.led', data ->> '$.before.depart_id')
     WHERE data ->> 'state' = 'done' AND data ->> 'until' <> '' AND IFNULL(data ->> 'led', 0) = 0
       AND data ->> 'who' = (SELECT head_staff_id FROM departments WHERE depart_id = data ->> '$.before.depart_id')`,
  ])
  type Plan = ReturnType<typeof plans.one>
  // What was planned for him before he left is over, and so is what was for a time.
  people.returns((staff) => {
    for (const { planned_change_id, state, until } of plans.all(staff, { who: staff.staff_id }))
      if (state === 'waiting') plans.change(staff, { planned_change_id, state: 'void' })
      else if (state === 'done' && until) plans.change(staff, { planned_change_id, state: 'over' })
  })

  interface Due {
    id: number
    customer_id: number
  }
  const due = jobs.later('planned change', turn, { refused: giveUp })
  function turn({ id, customer_id }: Due) {
    const plan = plans.find({ staff_id: 0, customer_id }, id)
    if (!plan) return
    const me = { staff_id: plan.by, customer_id }
    if (plan.state === 'waiting') begin(me, plan)
    else if (plan.state === 'done') {
      takeBack(me, plan)
      plans.change(me, { planned_change_id: id, state: 'over' })
    }
  }
  function giveUp({ id, customer_id }: Due, reason: string) {
    const me = { staff_id: 0, customer_id }
    const plan = plans.find(me, id)
    if (!plan) return
    const { who, by, change, state } = plan
    plans.change(me, { planned_change_id: id, state: state === 'waiting' ? 'void' : 'over' })
    const what = NAMES[(change as EmployeeChanges).employee_status ?? 0] ?? '人事异动'
    notices.notDone(by, `${people.staff(who)?.real_name ?? ''}的${what}未能按计划生效`, reason)
  }
  function begin(me: Reader, plan: Plan) {
    const { planned_change_id: id, until } = plan
    const begun = changed(me, plan)
    plans.change(me, { planned_change_id: id, state: 'done', ...begun })
    if (until && !begun.state) due.at(addDays(until, 1), { id, customer_id: me.customer_id })
  }
  function changed(me: Reader, { who, change, place, shifts_to }: Plan): Partial<Plan> {
    const asked = change as EmployeeChanges
    const now = employees.find(me, who)
    // Nothing brings somebody back who has left, and who is leaving isn't made a regular employee.
    if (!now || now.employee_status === LEFT) return { state: 'void' }
    if (asked.employee_status === REGULAR && now.employee_status !== PROBATION) return { state: 'void' }
    const lent = place
      ? plans.all(me, { who }).find(({ state, until }) => state === 'done' && until)
      : undefined
    const wanted = { ...asked, ...(lent && only(place as object, Object.keys(lent.change as object))) }
    const before = Object.fromEntries(Object.keys(wanted).map((key) => [key, now[key as keyof typeof now]]))
    const led = people.department(now.depart_id)?.head_staff_id === who ? now.depart_id : 0
    employees.change(me, who, wanted)
    if (shifts_to) departures.give('attendance_group_head', people.staff(who)!, shifts_to)
    if (!lent) return { before, led }
    endEarly(me, lent)
    // If this is undone one day, he goes back to where he was at home.
    return { change: wanted, before: { ...before, ...(lent.before as object) }, led: led || lent.led }
  }
  function endEarly(me: Reader, lent: Plan) {
    const { planned_change_id: id } = lent
    due.drop({ id, customer_id: me.customer_id })
    plans.change(me, { planned_change_id: id, state: 'over', until: addDays(service.clock.today(), -1) })
    leadAgain(lent)
  }
  /** What something else has changed since then stays. */
  function takeBack(me: Reader, plan: Plan) {
    const now = employees.find(me, plan.who) as Record<string, unknown> | undefined
    const change = plan.change as Record<string, unknown>
    const still = Object.entries((plan.before as object | null) ?? {}).filter(
      ([key]) => !(key in change) || now?.[key] === change[key],
    )
    if (now && still.length) employees.change(me, plan.who, Object.fromEntries(still) as EmployeeChanges)
    leadAgain(plan)
  }
  /** Who led the department where he is again does so once more, unless it has a new head. */
  function leadAgain({ who, led }: Plan) {
    const place = people.staff(who)?.depart_id
    if (place === led && people.department(place)?.head_staff_id === 0) people.setHead(place, who)
  }

  function plan(me: Reader, what: Pick<Plan, 'cause' | 'date'> & Partial<Plan>) {
    const blank = {
      who: 0,
      until: '',
      shifts_to: 0,
      change: {},
      place: null,
      before: null,
      led: 0,
      state: 'waiting',
      by: me.staff_id,
    }
    const { planned_change_id: id } = plans.add(me, { ...blank, ...what })
    if (what.date <= service.clock.today()) begin(me, plans.one(me, id))
    else due.at(what.date, { id, customer_id: me.customer_id })
  }
  function forget(me: Reader, cause: number) {
    const all = plans.all(me, { cause }).map((one) => one.planned_change_id)
    for (const id of all) due.drop({ id, customer_id: me.customer_id })
    if (all.length) plans.remove(me, { planned_change_id: all })
  }

  return {
    change: (
      cause: number,
      me: Reader,
      date: string,
      who: number,
      change: EmployeeChanges,
      more: Partial<Pick<Plan, 'until' | 'shifts_to' | 'place'>> = {},
    ) => plan(me, { cause, date, who, change, ...more }),
    /** What has changed is again as it was. */
    undo(me: Reader, cause: number) {
      // The newest come first.
      for (const one of plans.all(me, { cause })) if (one.state === 'done') takeBack(me, one)
      forget(me, cause)
    },
    /** What is to come doesn't, and what has changed stays. */
    forget,
    /** How far it is; "done" as well when nothing was planned. */
    state(me: Reader, cause: number): State {
      const states = plans.all(me, { cause }).map(({ state }) => state as State)
      return states.find((state) => state === 'waiting') ?? states[0] ?? 'done'
    },
    /** The last day of what is for a time, which may have ended earlier than planned. */
    lastDay: (me: Reader, cause: number) => plans.all(me, { cause })[0]?.until,
  }
}
export type PlannedChanges = ReturnType<typeof openPlannedChanges>
