import type { Member } from '../../frame.ts'
import { counting, datedChanges } from '../../ground/dated-changes.ts'
import { hasTable } from '../../ground/steps.ts'
import type { House } from '../../house.ts'
import { LEFT, PROBATION, REGULAR, type Staff } from '../../people/directory.ts'
import { addDays, isDay } from '../../ground/days.ts'
import type { Employees } from '../employees/employees.ts'
import { type Amount, amountIn, EARNED, totalOf, yuan } from './items.ts'
import type { SalaryTemplates } from './templates.ts'

/** What somebody earns while he is on probation, and after it. */
export const STATES = ['probation', 'regular'] as const
export type State = (typeof STATES)[number]
/** As forms hold it. */
export const LISTS = { probation: 'probation_item', regular: 'regular_item' } as const
export type Lists = { [list in (typeof LISTS)[State]]: Amount[] }
/** What somebody is who earns it. */
export const STATUS = { probation: PROBATION, regular: REGULAR }
const NAMES = { probation: '试用期工资', regular: '转正后工资' }

type Item = `${State}_${number}`
/** The amounts of single items, which of them are more than he earned, and the template by which they were set. */
type Pay = { [item in Item]: number } & { raised: Item[]; template: number }
/** An amount, and what it was when somebody wrote another one. */
export type Raised = Amount & { was?: number }
type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** Pay is agreed by the month; others have a rate of the day or hour. */
const MONTHLY = 1

/** Amounts of one state as fields of a change. */
export const payOf = (state: State, list: readonly Amount[]) =>
  Object.fromEntries(list.map(({ field_id, salary }) => [`${state}_${field_id}`, salary])) as Partial<Pay>

/** The same for amounts that somebody wrote, with those that are raised by it. */
export const raiseOf = (state: State, list: readonly Raised[]) => ({
  ...payOf(state, list),
  raised: list
    .filter(({ salary, was = salary }) => salary > was)
    .map(({ field_id }): Item => `${state}_${field_id}`),
})

const own = (pay: Partial<Pay>, state: State): Amount[] =>
  EARNED.flatMap(({ field_id }) => {
    const salary = pay[`${state}_${field_id}`]
    return salary === undefined ? [] : [{ field_id, salary }]
  })
/** What nobody has agreed on for the time after probation goes on as it was. */
const goingOn = (pay: Partial<Pay>): Partial<Pay> => ({ ...payOf('regular', own(pay, 'probation')), ...pay })
export const inWords = (list: readonly Amount[] = []) => {
  const total = totalOf(list.map(({ salary }) => salary))
  return total ? yuan(total) : ''
}

/**
 * What people earn on any day. A change holds only the items that somebody wrote:
 *
 *     earnings.write(me, staff_id, { from: '2026-05-01', change: { regular_4: 1000 }, cause: staff_approval_id })
 *     earnings.on(me, staff_id, '2026-05-01')?.regular_item
 */
export function openEarnings(
  { service, people, departures }: House,
  employees: Employees,
  templates: SalaryTemplates,
) {
  const { db, clock } = service
  const changes = datedChanges<Pay>({ service }, 'salary_changes')
  employees.keeps({ clear: (me, { staff_id }) => changes.forget(me, staff_id) })
  people.returns((staff, day) => changes.end(staff, staff.staff_id, addDays(day, -1)))
  // Who turns out to have come earlier has earned it since then.
  people.firstDayChanged((staff, before) => {
    const { staff_id, entry_date: from } = staff
    if (!isDay(from) || from >= before) return
    for (const first of changes.of(staff, staff_id).filter((one) => one.from === before))
      changes.add(staff, { ...first, from, until: addDays(before, -1) })
  })

  /** Each item as it was set last, but a raise that was agreed on before he got even more takes nothing from him. */
  function payOn(staff: Staff, day: string) {
    const pay: Partial<Pay> = {}
    for (const { from, change } of counting(changes.of(staff, staff.staff_id), day)) {
      const earned = goingOn(pay)
      Object.assign(pay, change)
      const raised = change.raised ?? []
      // Who was thought to be on probation still may be a regular employee by then.
      const isRegular = raised.length > 0 && stateOn(staff, from) === 'regular'
      for (const item of raised)
        for (const one of isRegular ? [item, item.replace('probation', 'regular') as Item] : [item])
          pay[one] = Math.max(change[item]!, earned[one] ?? 0)
    }
    return pay
  }

  /** Nothing where nobody has set his pay. */
  function on(me: Reader, staff_id: number, day = clock.today()) {
    const staff = people.staff(staff_id)!
    // What was to change after his last day doesn't.
    const end = staff.staff_status === LEFT ? departures.dayOf(staff) : ''
    const pay = payOn(staff, end && end <= day ? addDays(end, -1) : day)
    const [probation_item, agreed] = [own(pay, 'probation'), own(pay, 'regular')]
    if (!probation_item.length && !agreed.length) return undefined
    return {
      pay_confirm_template_id: pay.template ?? 0,
      probation_item,
      regular_item: own(goingOn(pay), 'regular'),
      isAgreed: agreed.length > 0,
    }
  }

  /** Whether he was, is or will be on probation on a day, as far as his file tells. */
  function stateOn(staff: Staff, day: string): State {
    const turn = employees.one(staff, staff.staff_id).to_formal_time
    const today = clock.today()
    // Who is leaving isn't made a regular employee any more.
    const status = departures.statusOf(staff)
    const isBefore =
      status === PROBATION ? turn <= today || day < turn : day < turn && (status !== REGULAR || turn <= today)
    return isBefore ? 'probation' : 'regular'
  }

  /** The same as a state of his record, where nothing is set any more for who leaves. */
  const statusOn = (staff: Staff, day: string) =>
    staff.staff_status === departures.statusOf(staff) ? STATUS[stateOn(staff, day)] : staff.staff_status

  service.steps('salaries', [
    () => {
      // The newest employee is still to get his.
      const staff = people.everybody().toSorted((a, b) => a.entry_date.localeCompare(b.entry_date))
      staff.slice(0, -1).forEach((one, rank) => {
        const full = [12_000, 5_000, 2_000, 500].map((salary, index) => ({
          field_id: index + 1,
          salary: index < 2 ? salary - rank * 100 : salary,
        }))
        const trial = full.map((item) => ({ ...item, salary: item.salary * 0.8 }))
        changes.add(one, {
          about: one.staff_id,
          from: one.entry_date,
          change: {
            ...payOf('probation', trial),
            ...payOf('regular', full),
            template: templates.all(one)[0]!.pay_confirm_template_id,
          },
        })
      })
    },
    takeOverLists,
  ])
  /** A change used to hold whole lists, and what such a list didn't name was nothing from then on. */
  function takeOverLists() {
    if (!hasTable(db, 'salaries')) return
    const kept = db
      .prepare<[], { customer_id: number; data: string }>(
        'SELECT customer_id, data FROM salaries ORDER BY id',
      )
      .all()
    for (const { customer_id, data } of kept) {
      const one = JSON.parse(data) as Record<string, number> &
        Lists & { until?: string; change_salary_date: string }
      const lists = STATES.flatMap((state) => {
        const list = one[LISTS[state]]
        const whole = EARNED.map(({ field_id }) => ({ field_id, salary: amountIn(list, field_id) || 0 }))
        return list.some(({ salary }) => salary) ? [payOf(state, whole)] : []
      })
      if (lists.length)
        changes.add(
          { customer_id },
          {
            about: one.staff_id!,
            from: one.change_salary_date,
            until: one.until && addDays(one.until, -1),
            change: Object.assign({ template: one.pay_confirm_template_id }, ...lists) as Partial<Pay>,
            cause: one.staff_approval_id || one.staff_abnormal_record_id || 0,
          },
        )
    }
    db.exec('DROP TABLE salaries')
  }

  return {
    on,
    stateOn,
    statusOn,
    isMonthly: (staff_id: number) => (people.salaryTypeOf(staff_id) || MONTHLY) === MONTHLY,
    /** What has changed after a day, and counts by now. */
    since: (me: Reader, staff_id: number, day: string) =>
      changes.of(me, staff_id).filter(({ from, until }) => from > day && from <= clock.today() && !until),
    /** What he is to be and to earn from each later day on which that changes. */
    planned(staff: Staff) {
      const { staff_id } = staff
      const days = changes.of(staff, staff_id).map(({ from }) => from)
      return [...new Set([...days, employees.one(staff, staff_id).to_formal_time])]
        .filter((from) => from > clock.today())
        .toSorted()
        .map((from) => ({
          ...{ from, employee_status: statusOn(staff, from) },
          ...on(staff, staff_id, from)!,
        }))
    },
    write(me: Reader, staff_id: number, written: { from: string; change: Partial<Pay>; cause: number }) {
      const { from, change } = written
      const before = on(me, staff_id, from)
      changes.add(me, { about: staff_id, ...written })
      const after = on(me, staff_id, from)
      const changed = STATES.filter((state) => own(change, state).length).flatMap((state) => {
        const [was, is] = [before, after].map((then) => inWords(then?.[LISTS[state]]) || '空')
        return was === is ? [] : `${NAMES[state]}由“${was}”改为“${is}”`
      })
      if (changed.length) employees.log.note(me, staff_id, `将${changed.join('，')}，自${from}起生效`)
    },
    undo(me: Reader, cause: number) {
      for (const { about, from } of changes.undo(me, cause))
        employees.log.note(me, about, `撤销了自${from}起生效的工资`)
    },
  }
}
