import type { House } from '../../house.ts'
import { history } from './groups-history.ts'
import type { AttendancePlan } from './groups-plans.ts'
import type { GroupRecord } from './groups-records.ts'

/** A group with its plan. */
export type PlannedGroup = GroupRecord & AttendancePlan & { attendance_group_id: number }

/** By which rules each group works, and since when. */
export function openGroupRules({ service }: Pick<House, 'service'>) {
  const { db, clock } = service
  const of = (attendance_group_id: number) =>
    db
      .prepare<[number], { from_date: string; data: string }>(
        'SELECT from_date, data FROM attendance_rules WHERE attendance_group_id = ? ORDER BY from_date DESC',
      )
      .all(attendance_group_id)
      .map(({ from_date, data }) => ({ from_date, group: JSON.parse(data) as PlannedGroup }))

  return {
    ...history(of),
    /** From that date on the group is like this, whatever was to count later. */
    set(group: PlannedGroup, from_date: string) {
      const { attendance_group_id } = group
      db.prepare('DELETE FROM attendance_rules WHERE attendance_group_id = ? AND from_date >= ?').run(
        attendance_group_id,
        from_date,
      )
      db.prepare('INSERT INTO attendance_rules VALUES (?, ?, ?)').run(
        attendance_group_id,
        from_date,
        JSON.stringify(group),
      )
    },
    /** A part of the rules is otherwise from today on, also in what is to count later; the rest of them stays. */
    patch: (attendance_group_id: number, part: object) =>
      void db
        .prepare(
          `UPDATE attendance_rules SET data = json_patch(data, ?)
           WHERE attendance_group_id = ? AND from_date >= (
             SELECT MAX(from_date) FROM attendance_rules WHERE attendance_group_id = ? AND from_date <= ?)`,
        )
        .run(JSON.stringify(part), attendance_group_id, attendance_group_id, clock.today()),
  }
}
export type GroupRules = ReturnType<typeof openGroupRules>
