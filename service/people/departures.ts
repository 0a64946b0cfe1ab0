import type { Service } from '../frame.ts'
import { event } from '../ground/events.ts'
import { isStaying, LEFT, type People, type Staff } from './directory.ts'
import { MODULES_OF, widerRole } from './rights.ts'
import type { Standings } from './standings.ts'

/** What people are responsible for until somebody else takes it over, under the names that callers know it by. */
export type Duty = 'approval' | 'manage_power' | 'attendance_group_head' | 'department_head' | 'journal'

interface Rules<P> {
  /** What somebody holds of it, a title for each. */
  held(staff: Staff): string[]
  /** Both say what went where, for `back`. */
  pass(from: Staff, to: Staff): P
  /** What becomes of it when nobody takes it over; without this it stays with his name. */
  lapse?(from: Staff): P
  /** He hasn't left after all, and has again what still lies where it went. */
  back(staff: Staff, passed: P): void
}

/** From his first day until before the day on which he was gone. */
interface Stay {
  from: string
  until: string
}

/**
 * What ends and what passes on when somebody leaves a company, whichever way he leaves. Modules say what theirs is:
 *
 *     departures.duty('attendance_group_head', {
 *       held: ({ staff_id }) => groupsLedBy(staff_id).map((group) => group.name),
 *       pass: (from, to) => groupsLedBy(from.staff_id).map((group) => setHead(group, to.staff_id)),
 *       back: (staff, groups) => groups.forEach((group) => setHead(group, staff.staff_id)),
 *     })
 *     departures.ends((staff, day) => removeFromGroups(staff, day))
 */
export class Departures {
  readonly #people: People
  readonly #db: Service['db']
  readonly #duties = new Map<Duty, Rules<unknown>>()
  /** `day` is the first one on which he doesn't work there any more: today, or an earlier one that is written down late. */
  readonly ends = event<[staff: Staff, day: string]>()
  /** He hasn't left after all, or on another day: from `day` on it is otherwise than was known. */
  readonly undone = event<[staff: Staff, day: string]>()
  /** Who takes over which duty, by `staff_id`; set by those who keep the resignations. */
  heirs: (staff: Staff) => Partial<Record<Duty, number>> = () => ({})
  /** The first day on which he isn't there any more, if anybody has written it down; set by the same. */
  dayOf: (staff: Staff) => string = () => ''
  /** What he was, on probation or a regular employee, before he was to leave; set by the same. */
  statusBefore: (staff: Staff) => number = () => 0
  /** When he worked there before he came back, as far as anybody has written it down; set by the same. */
  formerStays: (staff: Staff) => readonly Stay[] = () => []

  constructor(
    people: People,
    service: Pick<Service, 'db' | 'clock' | 'steps'>,
    standings: Pick<Standings, 'lasting'>,
  ) {
    const { db, clock } = service
    this.#people = people
    this.#db = db
    service.steps('departures', [
      `CREATE TABLE passed_on (staff_id INTEGER NOT NULL, duty TEXT NOT NULL, passed TEXT NOT NULL);
       CREATE INDEX passed_on_from ON passed_on (staff_id)`,
    ])
    people.formerTime = (staff) => ({ until: this.dayOf(staff), status: this.statusBefore(staff) })
    // Who begins anew begins without them.
    people.returns(({ staff_id }) => void this.#passedFrom(staff_id))
    people.leaving((staff) => {
      this.passOn(staff)
      const [day, today] = [this.dayOf(staff), clock.today()]
      this.ends.tell(staff, day && day < today ? day : today)
    })
    /** Also his own department while he is lent to another. */
    function ledBy(staff: Staff) {
      const { customer_id, staff_id } = staff
      const { depart_id: own = staff.depart_id } = standings.lasting(staff, clock.today())
      return people
        .departments(customer_id)
        .filter(
          ({ depart_id, head_staff_id, led_until_moved }) =>
            head_staff_id === staff_id || (led_until_moved === staff_id && depart_id === own),
        )
    }
    this.duty('department_head', {
      held: (staff) => ledBy(staff).map(({ depart_name }) => depart_name),
      pass: (from, to) =>
        ledBy(from).map(({ depart_id, led_until_moved }) => {
          people.setHead(depart_id, to.staff_id)
          return { depart_id, heir: to.staff_id, led_until_moved }
        }),
      back({ staff_id, depart_id: here }, passed) {
        for (const { depart_id, heir, led_until_moved } of passed) {
          // The heir may have been moved away from there since.
          const now = people.department(depart_id)
          if ((now?.head_staff_id || now?.led_until_moved) !== heir) continue
          // As long as he is lent elsewhere, he leads it as little as before.
          if (led_until_moved && depart_id !== here) people.setHead(depart_id, 0, staff_id)
          else people.setHead(depart_id, staff_id)
        }
      },
    })
    this.duty('manage_power', {
      held: ({ role }) => [...MODULES_OF[role]],
      pass(from, to) {
        const given = widerRole(from.role, to.role)
        people.changeStaff(to.staff_id, { role: given })
        people.changeStaff(from.staff_id, { role: 'staff' })
        return { heir: to.staff_id, given, own: to.role, role: from.role }
      },
      back({ staff_id }, { heir, given, own, role }) {
        if (people.staff(heir)?.role !== given) return
        people.changeStaff(heir, { role: own })
        people.changeStaff(staff_id, { role })
      },
    })
  }

  /** On probation, or a regular employee; of who has left or is to, what he was until then. */
  statusOf = (staff: Staff) => (isStaying(staff.staff_status) ? staff.staff_status : this.statusBefore(staff))

  duty = <P>(name: Duty, rules: Rules<P>) => void this.#duties.set(name, rules as Rules<unknown>)

  held = (name: Duty, staff: Staff): string[] => this.#duties.get(name)?.held(staff) ?? []

  /** Hands a duty over, unless the heir has left himself. */
  give(name: Duty, from: Staff, heir: number): unknown {
    const to = this.#people.staff(heir)
    if (to && to.staff_status !== LEFT && heir !== from.staff_id && this.held(name, from).length)
      return this.#duties.get(name)!.pass(from, to)
  }

  /** Who takes something over; if he has left as well, the one after him. */
  heirOf(name: Duty, staff: Staff): Staff | undefined {
    const passed = new Set<number>()
    let heir: Staff | undefined = staff
    do {
      passed.add(heir.staff_id)
      heir = this.#people.staff(this.heirs(heir)[name] ?? 0)
    } while (heir?.staff_status === LEFT && !passed.has(heir.staff_id))
    return heir && !passed.has(heir.staff_id) ? heir : undefined
  }

  /** Who minds what he did for the personnel department: his heir, or the first who may. Both have the client. */
  minderAfter(staff: Staff): Staff | undefined {
    const able = this.#people
      .minders(staff.customer_id)
      .filter((one) => one.opened && one.staff_id !== staff.staff_id)
    const heir = this.heirOf('manage_power', staff)?.staff_id
    return able.find(({ staff_id }) => staff_id === heir) ?? able[0]
  }

  /**
   * Who was moved away while that didn't end his lead, with the department that he still leads. Whoever took one over
   * from somebody who left may work elsewhere, and so may the head of the company.
   */
  headsMovedAway(): [head: Staff, depart_id: number][] {
    const people = this.#people
    const isHeir = (head: Staff) =>
      people
        .former(head.customer_id)
        .some((one) => this.heirOf('department_head', one)?.staff_id === head.staff_id)
    return people
      .companies()
      .flatMap(({ customer_id }) => people.departments(customer_id))
      .flatMap(({ depart_id, parent_id }) => {
        const head = people.headOf(depart_id)
        const isAway = head && parent_id && head.depart_id !== depart_id && !isHeir(head)
        return isAway ? [[head, depart_id] as [Staff, number]] : []
      })
  }

  /** Gives each duty to its heir. */
  passOn(staff: Staff) {
    for (const name of Object.keys(this.heirs(staff)) as Duty[]) this.#passOn(name, staff)
  }
  #passOn(name: Duty, staff: Staff) {
    const heir = this.heirOf(name, staff)
    const passed = heir
      ? this.give(name, staff, heir.staff_id)
      : this.held(name, staff).length && this.#duties.get(name)!.lapse?.(staff)
    if (passed)
      this.#db
        .prepare('INSERT INTO passed_on (staff_id, duty, passed) VALUES (?, ?, ?)')
        .run(staff.staff_id, name, JSON.stringify(passed))
  }

  /** His departure on that day is taken back, and with it what others have taken over and not changed since. */
  takeBack(staff: Staff, day: string) {
    for (const { id, duty, passed } of this.#passedFrom(staff.staff_id).toReversed()) {
      const { back } = this.#duties.get(duty)!
      // Who has left after him may have found it otherwise because of that, so they hand on anew.
      const later = this.#passedAfter(id, duty, staff)
      for (const one of later.toReversed()) back(this.#people.staff(one.staff_id)!, JSON.parse(one.passed))
      back(staff, JSON.parse(passed))
      for (const { staff_id } of later) this.#passOn(duty, this.#people.staff(staff_id)!)
    }
    this.undone.tell(staff, day)
  }
  #passedFrom = (staff_id: number) =>
    this.#db
      .prepare<[number], { id: number; duty: Duty; passed: string }>(
        'DELETE FROM passed_on WHERE staff_id = ? RETURNING rowid AS id, duty, passed',
      )
      .all(staff_id)
  #passedAfter = (id: number, duty: Duty, { customer_id }: Staff) =>
    this.#db
      .prepare<[number, Duty, number], { staff_id: number; passed: string }>(
        `DELETE FROM passed_on WHERE rowid > ? AND duty = ?
           AND staff_id IN (SELECT staff_id FROM staff WHERE customer_id = ?) RETURNING staff_id, passed`,
      )
      .all(id, duty, customer_id)
}
