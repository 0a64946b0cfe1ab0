/*
 * Stores what somebody decided about a day, at most one correction for each person and date, with
 * its punches as JSON. Correcting a day first undoes the earlier correction, then inserts the new
 * one and, for people planned day by day, changes the roster under the negated correction id.
 * Undoing uses that same negated id to put the roster back. Both report the change through news
 * and tell, while reading turns the stored rows into the shape that a day is judged by.
 */
import { type InferOutput, object, pipe, regex, transform } from 'valibot'
import type { House } from '../../house.ts'
import { num, orDate, orNum, orText } from '../../input.ts'
import { WHEREABOUTS } from '../whereabouts.ts'
import { DayType, scheduledDay } from '../groups/groups-plans.ts'
import { timeOfDay } from '../shifts/shift.ts'
import { type Correction, Handling } from './day.ts'
import type { Clocking, PunchStatus } from './slots.ts'

/** One punch of a corrected day. */
export const correctedRow = object({
  part: num,
  type: num,
  /** `YYYY-MM-DD HH:mm`, or nothing. */
  clock_time: pipe(
    orText(),
    transform((time) => time.trim()),
    regex(/^(\d{4}-\d\d-\d\d ([01]\d|2[0-3]):[0-5]\d)?$/),
  ),
  attendance_day: orDate,
  attendance_time: timeOfDay(),
  status: orNum(),
})
export type CorrectedRow = InferOutput<typeof correctedRow>

export interface CorrectedDay extends Correction {
  shift_setting_id: number
  remark: string
}

interface Stored {
  data: string
  remark: string
  day_type: number
  shift_setting_id: number
}

/** What a roster has for a day that was corrected so; nothing where it stays as it was planned. */
function plannedBy({ day_type, shift_setting_id }: Pick<CorrectedDay, 'day_type' | 'shift_setting_id'>) {
  if (day_type === Handling.rest) return scheduledDay()
  if (day_type === Handling.leaveRest) return scheduledDay(0, DayType.rest, 1)
  // Attendance with a shift_setting_id of 0, or any other handling such as absent, gives
  // undefined, so the roster isn't touched.
  return day_type === Handling.attendance && shift_setting_id ? scheduledDay(shift_setting_id) : undefined
}

/** Days that somebody who keeps the records has put right. */
export function openCorrections(
  { service, people, attendance }: Pick<House, 'service' | 'people' | 'attendance'>,
  tell: (staff_id: number, first: string, last: string) => void,
) {
  const { db, news } = service
  service.steps('attendance_corrections', [
    `CREATE TABLE attendance_corrections (
       correction_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL, date TEXT NOT NULL,
       day_type INTEGER NOT NULL, shift_setting_id INTEGER NOT NULL, data TEXT NOT NULL, remark TEXT NOT NULL,
       corrected_by INTEGER NOT NULL, update_time TEXT NOT NULL, UNIQUE (staff_id, date))`,
  ])
  // BETWEEN takes in both the first and the last date. Comparing them as text works because
  // YYYY-MM-DD sorts by time.
  const find = db.prepare<[number, string, string], Stored & { date: string }>(
    'SELECT * FROM attendance_corrections WHERE staff_id = ? AND date BETWEEN ? AND ?',
  )

  function changed(staff_id: number, date: string) {
    news.changed(people.staff(staff_id)!.customer_id, WHEREABOUTS)
    tell(staff_id, date, date)
  }

  /** The day is as the records said before. */
  function undo(staff_id: number, date: string) {
    const id = db
      .prepare<[number, string], number>(
        'DELETE FROM attendance_corrections WHERE staff_id = ? AND date = ? RETURNING correction_id',
      )
      .pluck()
      .get(staff_id, date)
    // AUTOINCREMENT ids begin at 1, so a falsy id means that no row was deleted. Then nobody is
    // told of a change.
    if (!id) return false
    // The sign must match the one in correct, or the roster keeps the corrected turn. This is
    // called even if the correction had made no turn.
    attendance.turns.changeBack(-id)
    changed(staff_id, date)
    return true
  }

  return {
    // Days without a correction have no entry in the map. A row without attendance_time gets no
    // due moment, and correctedSlots then counts 0 minutes late or early for it.
    between: (staff_id: number, first: string, last: string) =>
      new Map(
        find.all(staff_id, first, last).map(({ date, data, ...day }): [string, CorrectedDay] => [
          date,
          {
            ...day,
            rows: (JSON.parse(data) as CorrectedRow[]).map((one) => ({
              part: one.part,
              type: one.type as Clocking,
              clock_time: one.clock_time,
              due: one.attendance_time && `${one.attendance_day} ${one.attendance_time}`,
              status: one.status as PunchStatus,
            })),
          },
        ]),
      ),
    undo,
    /** The plan of somebody whose days are planned one by one follows, and with it what he has rested. */
    correct(
      { staff_id }: { staff_id: number },
      date: string,
      day: Pick<CorrectedDay, 'day_type' | 'shift_setting_id' | 'remark'> & { data: readonly CorrectedRow[] },
      { isPlanned, by, now }: { isPlanned: boolean; by: number; now: string },
    ) {
      // This has to come before the insert: UNIQUE (staff_id, date) would refuse a second row, and
      // the roster must lose the old turn before it gets another.
      undo(staff_id, date)
      const { lastInsertRowid } = db
        .prepare(
          `INSERT INTO attendance_corrections (staff_id, date, day_type, shift_setting_id, data, remark, corrected_by, update_time)
           VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(
          staff_id,
          date,
          day.day_type,
          day.shift_setting_id,
          JSON.stringify(day.data),
          day.remark,
          by,
          now,
        )
      const planned = isPlanned && plannedBy(day)
      // The driver types the row id as number or bigint, hence Number before the sign is turned.
      if (planned) attendance.turns.correct(-Number(lastInsertRowid), staff_id, date, planned)
      changed(staff_id, date)
    },
  }
}
