import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import { isWorked } from './calendar.ts'
import type { ShiftSettings } from './shift-settings.ts'

const WEEK = 7 * 86_400_000

/** Who works which shift on a day, where a company plans them. */
export function openShifts(house: House, settings: ShiftSettings) {
  const { service, people, leaves } = house
  const { db } = service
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
  ])

  const isScheduled = (staff_id: number) =>
    db.prepare('SELECT 1 FROM scheduled_staff WHERE staff_id = ?').get(staff_id) !== undefined

  /** The shifts follow each other week by week, unless a day was changed; undefined is a free day. */
  function on(staff: Pick<Staff, 'staff_id' | 'customer_id'>, date: string) {
    const { staff_id, customer_id } = staff
    if (!isScheduled(staff_id)) return undefined
    const all = settings.all(staff)
    const shifts = all.filter((shift) => !shift.is_default)
    const changed = db
      .prepare<[number, string], number>(
        `SELECT shift_setting_id FROM changed_shifts WHERE staff_id = ? AND date = ?
         ORDER BY changed_shift_id DESC LIMIT 1`,
      )
      .pluck()
      .get(staff_id, date)
    if (changed !== undefined) return all.find(({ shift_setting_id: id }) => id === changed)
    if (!isWorked(leaves.calendar(customer_id), date)) return undefined
    return shifts[(Math.floor(Date.parse(date) / WEEK) + staff_id) % shifts.length]
  }

  return {
    isScheduled,
    on,
    settings,
    change: (staff_approval_id: number, staff_id: number, date: string, shift_setting_id = 0) =>
      void db
        .prepare(
          'INSERT INTO changed_shifts (staff_approval_id, staff_id, date, shift_setting_id) VALUES (?, ?, ?, ?)',
        )
        .run(staff_approval_id, staff_id, date, shift_setting_id),
    changeBack: (staff_approval_id: number) =>
      void db.prepare('DELETE FROM changed_shifts WHERE staff_approval_id = ?').run(staff_approval_id),
  }
}
export type Shifts = ReturnType<typeof openShifts>
