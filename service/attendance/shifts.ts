/*
 * Tells which shift somebody works on a day, and writes down where an approval has changed it.
 * Questions are answered from the plans of the groups, while the changes are kept in a table here
 * and offered to the groups through `changedShift`.
 */
import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import type { AttendanceGroups } from './groups.ts'
import { GroupType } from './groups-plans.ts'

/** Who works which shift on a day, where a company plans them. */
export function openShifts({ service, people }: Pick<House, 'service' | 'people'>, groups: AttendanceGroups) {
  const { db } = service
  // The steps build on each other: the second fills the table that the first has made, and the
  // last drops it.
  service.steps('shifts', [
    `CREATE TABLE scheduled_staff (staff_id INTEGER PRIMARY KEY);
     CREATE TABLE changed_shifts (
       changed_shift_id INTEGER PRIMARY KEY, staff_approval_id INTEGER NOT NULL, staff_id INTEGER NOT NULL,
       date TEXT NOT NULL, shift_setting_id INTEGER NOT NULL);
     CREATE INDEX changed_shifts_on ON changed_shifts (staff_id, date)`,
    // Those who answer customers work in turns.
    () => {
      const add = db.prepare('INSERT INTO scheduled_staff VALUES (?)')
      for (const staff of people.everybody()) if (staff.depart_name === '客户服务部') add.run(staff.staff_id)
    },
    // Their group says so now.
    'DROP TABLE scheduled_staff',
  ])

  // The latest change of a day wins. Without one this is undefined, which differs from the 0 of a
  // change that names no shift.
  groups.changedShift = (staff_id, date) =>
    db
      .prepare<[number, string], number>(
        `SELECT shift_setting_id FROM changed_shifts WHERE staff_id = ? AND date = ?
         ORDER BY changed_shift_id DESC LIMIT 1`,
      )
      .pluck()
      .get(staff_id, date)

  return {
    isScheduled: (staff: Staff) =>
      groups.plans(staff).group(staff.staff_id, service.clock.today())?.attendance_type === GroupType.shifts,
    /** Nothing on a free day. */
    on: (staff: Staff, date: string) => groups.plans(staff).on(staff.staff_id, date).shift,
    change: (staff_approval_id: number, staff_id: number, date: string, shift_setting_id = 0) =>
      void db
        .prepare(
          'INSERT INTO changed_shifts (staff_approval_id, staff_id, date, shift_setting_id) VALUES (?, ?, ?, ?)',
        )
        .run(staff_approval_id, staff_id, date, shift_setting_id),
    // Taking back one approval leaves the changes of others, so an earlier one for the same day
    // counts again.
    changeBack: (staff_approval_id: number) =>
      void db.prepare('DELETE FROM changed_shifts WHERE staff_approval_id = ?').run(staff_approval_id),
  }
}
export type Shifts = ReturnType<typeof openShifts>
