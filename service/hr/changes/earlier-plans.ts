import { standing } from '../../ground/dated-changes.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { hasTable, type SchemaStep } from '../../ground/steps.ts'
import type { House } from '../../house.ts'
import { isStaying, LEFT } from '../../people/directory.ts'
import { type Standing, standingOf } from '../../people/standings.ts'
import { addDays, dayBefore } from '../../ground/days.ts'
import type { Employees } from '../employees/employees.ts'
import { PLACE } from './change-records.ts'

/** What was to change about somebody, as it was kept until it was laid over what else is known of him. */
interface Plan {
  cause: number
  who: number
  date: string
  until: string
  change: Partial<Standing> & { employee_status?: number }
  /** How it was, once it had changed. */
  before: Partial<Standing> | null
  led: number
  state: 'waiting' | 'done' | 'void' | 'over'
  by: number
}
interface Means {
  employees: Employees
  /** Plans when it begins, or ends. */
  due(day: string, id: number, customer_id: number): void
}

const DATED = [
  'depart_id',
  'post_id',
  'job_id',
  'customer_contract_company_id',
  'employee_status',
  'to_formal_time',
]

/** Takes over the plans of states that were made before `standings`. */
export function earlierPlans({ service, people, standings }: House, { employees, due }: Means): SchemaStep[] {
  const { db } = service
  const inPlans = (work: () => void) => () => {
    if (hasTable(db, 'planned_changes')) work()
  }

  function takeOver() {
    db.exec(`DELETE FROM due_jobs WHERE name = 'planned change'`)
    // In the order in which they came, also what was written down late.
    const plans = db
      .prepare<[], { customer_id: number; data: string; begun: string }>(
        `SELECT p.customer_id, p.data, max(p.data ->> 'date', ifnull(date(c.create_time), '')) AS begun
         FROM planned_changes p LEFT JOIN personnel_changes c ON c.id = p.data ->> 'cause' ORDER BY begun, p.id`,
      )
      .all()
      .map(({ data, ...plan }) => ({ ...(JSON.parse(data) as Plan), ...plan }))
      .filter(({ who, change }) => people.staff(who) && change.employee_status !== LEFT)
    for (const who of new Set(plans.map((one) => one.who))) {
      const his = plans.filter((one) => one.who === who)
      const staff = people.staff(who)!
      const known = employees.find(staff, who)
      if (!known) continue
      const present = his
        .filter(({ date }) => date >= staff.entry_date)
        .reduceRight<Partial<Standing>>((now, { before }) => ({ ...now, ...before }), known)
      for (const plan of his) takeOne(plan, present)
    }
    db.exec('DROP TABLE planned_changes')
  }
  function takeOne(plan: Plan & { customer_id: number; begun: string }, present: Partial<Standing>) {
    const { cause, who, date: from, until, state, customer_id, led, by, begun } = plan
    const change = `UPDATE personnel_changes SET data = json_set(data, '$.state', ?, '$.by', ?) WHERE id = ?`
    db.prepare(change).run(state === 'void' ? 'off' : 'set', by, cause)
    const staff = people.staff(who)!
    if (state === 'void' || from < staff.entry_date) return
    // Somebody may have put him elsewhere by hand until then.
    const before = only(plan.before ?? {}, DATED)
    const others = changedIn(before, { ...before, ...standings.known(staff, begun) })
    if (others.length) standings.enter(staff, { from: begun, change: only(before, others) }, present)
    // What has begun was attended as it came.
    const write = from > service.clock.today() ? standings.write : standings.enter
    write(staff, { from, until, change: only(plan.change, DATED), cause }, present)
    if (state === 'waiting') due(from, cause, customer_id)
    if (state !== 'done' || !until) return
    due(addDays(until, 1), cause, customer_id)
    if (led && !people.department(led)?.head_staff_id)
      db.prepare('UPDATE departments SET led_until_moved = ? WHERE depart_id = ?').run(who, led)
  }

  return [
    inPlans(() =>
      db.exec(`UPDATE planned_changes SET data = json_set(data, '$.cause', data ->> 'staff_approval_id',
        '$.state', CASE WHEN data ->> 'before' IS NULL THEN 'waiting' ELSE 'done' END)`),
    ),
    // Who was lent out still led his department then; he is to do so again when he is back.
    inPlans(() =>
      db.exec(`UPDATE planned_changes SET data = json_set(data, '$.led', data ->> '$.before.depart_id')
        WHERE data ->> 'state' = 'done' AND data ->> 'until' <> '' AND IFNULL(data ->> 'led', 0) = 0
          AND data ->> 'who' = (SELECT head_staff_id FROM departments WHERE depart_id = data ->> '$.before.depart_id')`),
    ),
    inPlans(takeOver),
    // What is still to be agreed on holds only what it changes.
    () =>
      db
        .prepare<[], { id: number; data: string }>(
          `SELECT id, data FROM personnel_changes WHERE data ->> 'state' = 'asked' AND data ->> 'change' IS NULL`,
        )
        .all()
        .forEach(({ id, data }) => {
          const { was, becomes, further } = JSON.parse(data) as Record<
            'was' | 'becomes' | 'further',
            Partial<Standing>
          >
          const moved = DATED.filter(
            (name) => becomes[name as keyof Standing] !== was[name as keyof Standing],
          )
          const change = JSON.stringify({ ...only(becomes, moved), ...further })
          db.prepare(
            `UPDATE personnel_changes SET data = json_set(data, '$.change', json(?)) WHERE id = ?`,
          ).run(change, id)
        }),
  ]
}

/** Records of such plans didn't tell what they change. */
export const earlierRecords =
  ({ service: { db }, standings }: House): SchemaStep =>
  () => {
    const records = db
      .prepare<[], { id: number; customer_id: number; staff_id: number; date: string }>(
        `SELECT id, customer_id, data ->> 'staff_id' AS staff_id, data ->> 'date' AS date
         FROM personnel_changes WHERE data ->> 'state' = 'set' AND data ->> 'change' IS NULL`,
      )
      .all()
    const write = db.prepare(
      `UPDATE personnel_changes SET data = json_set(data, '$.change', json(?)) WHERE id = ?`,
    )
    for (const { id, date, ...whose } of records) {
      const its = standings.of(whose).filter(({ cause, from }) => cause === id && from === date)
      if (its.length) write.run(JSON.stringify(standing(its, date)), id)
    }
  }

/**
 * What people's records say is so, and stays so when something else changes. Where only plans were known, nobody had
 * written down what was put right by hand since; and what was said of a first day stayed behind when that came forward.
 */
export const asRecorded =
  ({ service: { db, clock }, people, standings }: House, { files }: Employees): SchemaStep =>
  () => {
    const overdue = db
      .prepare<[string, number], string | null>(
        `SELECT min(date(due)) FROM due_jobs JOIN personnel_changes ON id = about ->> 'id'
         WHERE name = 'planned change' AND due <= ? AND data ->> 'staff_id' = ?`,
      )
      .pluck()
    for (const staff_id of db.prepare<[], number>('SELECT DISTINCT about FROM standings').pluck().all()) {
      const staff = people.staff(staff_id)
      const file = staff && files.all(staff, { staff_id })[0]
      if (!file) continue
      standings.begins(staff)
      const { staff_status, entry_date } = staff
      // What came due while the service was off, or once he had left, hasn't reached his record.
      const missed = staff_status === LEFT ? file.dimission_time : overdue.get(clock.today(), staff_id)
      const from = missed && missed > entry_date ? dayBefore(missed) : standings.presentDay(staff)
      const told = isStaying(staff_status) ? [...PLACE, 'to_formal_time'] : PLACE
      const now: Partial<Standing> = { ...standingOf(staff), ...only(file, told) }
      const otherOn = (day: string) => changedIn(now, { ...now, ...standings.known(staff, day) })
      const stillOther = otherOn(standings.presentDay(staff))
      const others = otherOn(from).filter((name) => stillOther.includes(name))
      if (others.length) standings.enter(staff, { from, change: only(now, others) }, {})
    }
  }
