import type { Member } from '../../frame.ts'
import { PEOPLE } from '../../ground/news.ts'
import type { House } from '../../house.ts'
import { LEFT } from '../../people/directory.ts'
import { history } from './groups-history.ts'

/** Since when somebody attends in a group, and through which of its departments; 0 stands for none. */
export interface Membership {
  staff_id: number
  from_date: string
  /** `HH:mm`, if he attended nowhere until then on that day. */
  from_time: string
  attendance_group_id: number
  depart_id: number
}

/** Who attends in which group, and since when. A person attends in one at most. */
export function openMemberships({ service }: Pick<House, 'service'>) {
  const { db, clock, news } = service
  const of = (staff_id: number) =>
    db
      .prepare<[number], Membership>(
        'SELECT * FROM attendance_members WHERE staff_id = ? ORDER BY from_date DESC',
      )
      .all(staff_id)
  const { on, all } = history(of)

  const join = (one: Membership) =>
    db
      .prepare(
        `INSERT OR REPLACE INTO attendance_members (staff_id, from_date, from_time, attendance_group_id, depart_id)
         VALUES (@staff_id, @from_date, @from_time, @attendance_group_id, @depart_id)`,
      )
      .run(one)

  return {
    on,
    all,
    /** Where he attended on any day from one to another, the last one first. */
    between: (staff_id: number, start: string, end: string) =>
      of(staff_id).filter(
        ({ from_date }, index, his) => from_date <= end && (his[index - 1]?.from_date ?? '9') > start,
      ),
    /** Who attends where in a company once the last change counts. */
    members({ customer_id }: Pick<Member, 'customer_id'>) {
      news.read(customer_id, PEOPLE)
      const present = db
        .prepare<[number], Membership>(
          `SELECT m.* FROM staff s CROSS JOIN attendance_members m USING (staff_id)
           WHERE customer_id = ? AND staff_status <> ${LEFT} AND attendance_group_id > 0
             AND from_date = (SELECT max(from_date) FROM attendance_members WHERE staff_id = s.staff_id)
           ORDER BY staff_id`,
        )
        .all(customer_id)
      return new Map(present.map((one) => [one.staff_id, one]))
    },
    /** Everybody who has ever attended there. */
    everIn: (attendance_group_id: number) =>
      db
        .prepare<[number], number>(
          'SELECT DISTINCT staff_id FROM attendance_members WHERE attendance_group_id = ? ORDER BY staff_id',
        )
        .pluck()
        .all(attendance_group_id),

    /** From that date on he attends there, whatever was planned before. */
    attend(staff_id: number, from_date: string, attendance_group_id: number, depart_id: number) {
      const begun = of(staff_id).find(
        (one) => one.from_date === from_date && one.attendance_group_id === attendance_group_id,
      )
      db.prepare('DELETE FROM attendance_members WHERE staff_id = ? AND from_date >= ?').run(
        staff_id,
        from_date,
      )
      const before = on(staff_id)
      if (before?.attendance_group_id === attendance_group_id && before.depart_id === depart_id) return
      const isNew = from_date === clock.today() && before?.attendance_group_id !== attendance_group_id
      const from_time = isNew ? (begun?.from_time ?? clock.stamp().slice(11, 16)) : ''
      join({ staff_id, from_date, from_time, attendance_group_id, depart_id })
    },
    /** From that date on he doesn't attend there; where he hasn't begun yet, he stays where he is. */
    leave(staff_id: number, from_date: string, attendance_group_id: number) {
      db.prepare(
        'DELETE FROM attendance_members WHERE staff_id = ? AND from_date > ? AND attendance_group_id = ?',
      ).run(staff_id, clock.today(), attendance_group_id)
      if (on(staff_id)?.attendance_group_id === attendance_group_id)
        join({ staff_id, from_date, from_time: '', attendance_group_id: 0, depart_id: 0 })
    },
    /** He has attended there since an earlier day, whatever was known of the days between. */
    extend(membership: Membership, from_date: string) {
      db.prepare('DELETE FROM attendance_members WHERE staff_id = ? AND from_date BETWEEN ? AND ?').run(
        membership.staff_id,
        from_date,
        membership.from_date,
      )
      join({ ...membership, from_date, from_time: '' })
    },
  }
}
export type Memberships = ReturnType<typeof openMemberships>
