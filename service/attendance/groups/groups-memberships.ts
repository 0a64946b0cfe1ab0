import type { Member } from '../../frame.ts'
import { PEOPLE } from '../../ground/news.ts'
import { once } from '../../ground/once.ts'
import type { House } from '../../house.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import { heldOn } from './groups-history.ts'
import type { GroupRecords } from './groups-records.ts'
import { type AttendedPlace, attendsAt, departsOf, isSame, NOWHERE } from './groups-scope.ts'

/** Since when somebody attends there. */
export interface Membership extends AttendedPlace {
  from_date: string
  /** `HH:mm`, if he attended nowhere until then on that day. */
  from_time: string
}
/** The same as it was decided. */
interface Decision extends Membership {
  /** When he came there, if days since then have stayed with the group before. */
  came_on: string
}
type Company = Pick<Member, 'staff_id' | 'customer_id'>

/**
 * Who attends in which group, and since when; in one at most. Stored is what was decided. Who is to come, move or go is
 * laid over that, and where he comes to he attends as was last decided about him there:
 *
 *     const lifeOf = memberships.lives(me)
 *     heldOn(lifeOf(staff_id), '2026-04-10')?.attendance_group_id
 */
export function openMemberships(
  { service, people, standings }: Pick<House, 'service' | 'people' | 'standings'>,
  groups: GroupRecords,
) {
  const { db, clock, news } = service
  service.steps('taken_from', [
    // Where somebody was when a group took him in: of a day, only what was decided last is kept otherwise.
    `CREATE TABLE taken_from (
       staff_id INTEGER NOT NULL, taken_by INTEGER NOT NULL, taken_on TEXT NOT NULL, from_date TEXT NOT NULL,
       attendance_group_id INTEGER NOT NULL, depart_id INTEGER NOT NULL,
       PRIMARY KEY (staff_id, taken_by, taken_on)) WITHOUT ROWID`,
  ])
  /** What was decided about him, the newest first. */
  const decided = (staff_id: number) =>
    db
      .prepare<[number], Decision>(
        `SELECT from_date, from_time, came_on, attendance_group_id, depart_id
         FROM attendance_members WHERE staff_id = ? ORDER BY from_date DESC`,
      )
      .all(staff_id)
  const join = (staff_id: number, one: AttendedPlace & Pick<Decision, 'from_date'> & Partial<Decision>) =>
    db
      .prepare(
        `INSERT OR REPLACE INTO attendance_members
           (staff_id, from_date, from_time, came_on, attendance_group_id, depart_id)
         VALUES (@staff_id, @from_date, @from_time, @came_on, @attendance_group_id, @depart_id)`,
      )
      .run({ from_time: '', came_on: '', ...one, staff_id })

  /** Where people attend who come to a department, by what was decided about them until then. */
  function comers(me: Company) {
    const all = groups.all(me)
    const departs = departsOf(people, me.customer_id)
    return ({ staff_id, entry_date }: Staff, depart_id: number, before: readonly Membership[]) => {
      // Who has been here before begins anew.
      const first = before.findIndex(({ from_date }) => from_date <= entry_date)
      const since = first < 0 ? before : before.slice(0, first + 1)
      return attendsAt({ staff_id, departs: departs(depart_id) }, all, since)
    }
  }

  /** Where each of a company attended, attends and will, the last first. */
  function lives(me: Company) {
    const courseOf = standings.courses(me)
    let arrive: ReturnType<typeof comers> | undefined
    const today = clock.today()

    return once((staff_id: number): readonly Membership[] => {
      const his = decided(staff_id)
      const staff = people.staff(staff_id)
      if (!staff) return his
      const { known, on, ...course } = courseOf(staff)
      const turns = course.turns()
      if (!turns.length) return his

      const placeOn = (day: string): AttendedPlace => {
        const before = his.filter(({ from_date }) => from_date <= day)
        // What is over was decided on its day.
        if (day < today) return (!known(day).has_left && before[0]) || NOWHERE
        const then = on(day)
        if (!then) return NOWHERE
        if (then.depart_id === staff.depart_id) return before[0] ?? NOWHERE
        arrive ??= comers(me)
        return arrive(staff, then.depart_id, before)
      }
      const days = [...his.map(({ from_date }) => from_date), ...turns]
      const life: Membership[] = []
      for (const from_date of [...new Set(days)].toSorted()) {
        const place = placeOn(from_date)
        if (isSame(place, life[0] ?? NOWHERE)) continue
        const { attendance_group_id, depart_id } = place
        const from_time = his.find((one) => one.from_date === from_date)?.from_time ?? ''
        life.unshift({ from_date, from_time, attendance_group_id, depart_id })
      }
      return life
    })
  }

  /** From that date on he attends there, whatever was planned before. */
  function attend(staff_id: number, from_date: string, place: AttendedPlace, came_on = '') {
    const isThere = (one: AttendedPlace) => one.attendance_group_id === place.attendance_group_id
    const begun = decided(staff_id).find((one) => one.from_date === from_date && isThere(one))
    db.prepare('DELETE FROM attendance_members WHERE staff_id = ? AND from_date >= ?').run(
      staff_id,
      from_date,
    )
    const [before = NOWHERE] = decided(staff_id)
    if (isSame(before, place)) return
    const isNew = place.attendance_group_id && !isThere(before) && from_date === clock.today()
    const from_time = isNew ? (begun?.from_time ?? clock.stamp().slice(11, 16)) : ''
    join(staff_id, { ...place, from_date, from_time, came_on })
  }

  /** Where people attend who work where he did on a day, by what was decided about him until then. */
  function placesOn(staff: Staff) {
    const arrive = comers(staff)
    const his = decided(staff.staff_id)
    return (day: string) => {
      const then = standings.on(staff, day)
      const before = his.filter(({ from_date }) => from_date <= day)
      return then && arrive(staff, then.depart_id, before)
    }
  }

  return {
    decided,
    comers,
    lives,
    placesOn,
    /** Who was taken into a group of a company, once the last decision counts; those who are lent out are in the other one. */
    members({ customer_id }: Pick<Member, 'customer_id'>) {
      news.read(customer_id, PEOPLE)
      const present = db
        .prepare<[number], Membership & { staff_id: number }>(
          `SELECT m.* FROM staff s CROSS JOIN attendance_members m USING (staff_id)
           WHERE customer_id = ? AND staff_status <> ${LEFT} AND attendance_group_id > 0
             AND from_date = (SELECT max(from_date) FROM attendance_members WHERE staff_id = s.staff_id)
           ORDER BY staff_id`,
        )
        .all(customer_id)
      return new Map(present.map((one) => [one.staff_id, one]))
    },
    /** Who may attend there on some day: whoever ever has, and who is to come or move. */
    candidates(me: Company, attendance_group_id: number) {
      const known = db
        .prepare<[number], number>(
          'SELECT DISTINCT staff_id FROM attendance_members WHERE attendance_group_id = ?',
        )
        .pluck()
        .all(attendance_group_id)
      return [...new Set([...known, ...standings.ahead(me)])].toSorted((one, other) => one - other)
    },

    attend,
    /** A group takes him in from that date on. */
    take(staff_id: number, from_date: string, place: AttendedPlace) {
      // With what a company begins, nobody was elsewhere before.
      const before = from_date < clock.today() ? undefined : heldOn(decided(staff_id), from_date)
      if (before && before.attendance_group_id !== place.attendance_group_id)
        db.prepare(
          `INSERT OR REPLACE INTO taken_from (staff_id, taken_by, taken_on, from_date, attendance_group_id, depart_id)
           VALUES (@staff_id, @taken_by, @taken_on, @from_date, @attendance_group_id, @depart_id)`,
        ).run({ ...before, staff_id, taken_by: place.attendance_group_id, taken_on: from_date })
      attend(staff_id, from_date, place)
    },
    /** Where people would attend if a group had never taken them in; nothing for who didn't attend before. */
    without(me: Company, attendance_group_id: number) {
      const arrive = comers(me)
      const taken = db.prepare<[number, number, string], Membership>(
        'SELECT * FROM taken_from WHERE staff_id = ? AND taken_by = ? AND taken_on = ?',
      )
      return (staff_id: number) => {
        const his = decided(staff_id)
        const before = [
          ...taken.all(staff_id, attendance_group_id, his[0]?.from_date ?? ''),
          ...his.filter((one) => one.attendance_group_id !== attendance_group_id),
        ]
        if (isSame(before[0] ?? NOWHERE, NOWHERE)) return undefined
        const staff = people.staff(staff_id)!
        const place = arrive(staff, staff.depart_id, before)
        const isElsewhere = place.attendance_group_id !== attendance_group_id && !isSame(place, NOWHERE)
        return isElsewhere ? place : undefined
      }
    },
    /** From that date on he attends elsewhere, if he does there; where he hasn't begun yet, he stays where he is. */
    leave(staff_id: number, from_date: string, attendance_group_id: number, place = NOWHERE) {
      db.prepare(
        'DELETE FROM attendance_members WHERE staff_id = ? AND from_date > ? AND attendance_group_id = ?',
      ).run(staff_id, clock.today(), attendance_group_id)
      const [last = NOWHERE] = decided(staff_id)
      const isOut = !last.attendance_group_id && !isSame(last, place)
      if (isOut || last.attendance_group_id === attendance_group_id) attend(staff_id, from_date, place)
    },
    /** He has left, and when is soon known nowhere else. */
    keepFormer(me: Company, staff_id: number) {
      const { entered, entry_date } = people.staff(staff_id)!
      // Who was entered only today was entered by mistake.
      const since = entered === clock.today() ? entry_date : '9999'
      const life = lives(me)(staff_id).filter(({ from_date }) => from_date < since)
      db.prepare('DELETE FROM attendance_members WHERE staff_id = ?').run(staff_id)
      for (const one of life) join(staff_id, one)
    },
    /** From one day until before another, both of them over, he worked elsewhere than was known. Says whether that matters. */
    decideAnew(staff: Staff, ...days: [from: string, until: string]) {
      const here = placesOn(staff)
      const moves = days.map((from_date) => {
        const place = here(from_date)
        const known = heldOn(decided(staff.staff_id), from_date) ?? NOWHERE
        if (!place || isSame(place, known)) return false
        join(staff.staff_id, { ...place, from_date })
        return true
      })
      return moves.includes(true)
    },
    /** He began on another day than was thought: where he attended after both, he has attended since then. */
    beginOn(staff_id: number, day: string, before: string) {
      const [since, until] = [day, before].toSorted() as [string, string]
      const first = heldOn(decided(staff_id), until)
      if (!first || first.from_date < since) return
      db.prepare('DELETE FROM attendance_members WHERE staff_id = ? AND from_date BETWEEN ? AND ?').run(
        staff_id,
        since,
        until,
      )
      join(staff_id, { ...first, from_date: day, from_time: '' })
    },
  }
}
export type Memberships = ReturnType<typeof openMemberships>
