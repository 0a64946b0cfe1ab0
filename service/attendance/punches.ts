import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { must } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { isWorked } from './calendar.ts'
import { openReminders } from './reminders.ts'

const MOST_REPAIRS = 3
const DAY = 86_400_000

/** Punches that people owe: each can be made up for with a request. Times are `YYYY-MM-DD HH:mm:ss`. */
export function openPunches(house: House) {
  const { service, people, leaves } = house
  const { db, clock } = service
  const reminders = openReminders(house)

  const note = (staff_id: number, time: string) =>
    db.prepare('INSERT OR IGNORE INTO missing_punches (staff_id, time) VALUES (?, ?)').run(staff_id, time)
      .changes
  function miss({ staff_id }: Pick<Staff, 'staff_id'>, time: string) {
    if (note(staff_id, time)) reminders.remind(staff_id, time)
  }
  /** Those for which nothing has been asked yet, the newest first. */
  const missing = (staff_id: number) =>
    db
      .prepare<[number], string>(
        'SELECT time FROM missing_punches WHERE staff_id = ? AND staff_approval_id = 0 ORDER BY time DESC',
      )
      .pluck()
      .all(staff_id)
  const askedFor = (staff_approval_id: number) =>
    db
      .prepare<[number], { staff_id: number; time: string }>(
        'SELECT staff_id, time FROM missing_punches WHERE staff_approval_id = ?',
      )
      .all(staff_approval_id)

  /** Now and then everybody has forgotten one. */
  function firstMisses() {
    for (const [index, staff] of people.everybody().entries()) {
      const calendar = leaves.calendar(staff.customer_id)
      const worked = Array.from({ length: 30 }, (_, ago) =>
        clock.stamp(clock.now() - (ago + 1) * DAY).slice(0, 10),
      ).filter((date) => isWorked(calendar, date))
      worked.forEach((date, ago) => {
        if ((index + ago) % 9 === 0) note(staff.staff_id, `${date} ${ago % 2 ? '09:00:00' : '18:00:00'}`)
      })
    }
    for (const { staff_id } of peopleToSignInAs(people))
      for (const time of missing(staff_id).reverse())
        clock.at(Date.parse(`${time.slice(0, 10)}T09:30`) + DAY, () => reminders.remind(staff_id, time))
  }
  service.steps('punches', [
    `CREATE TABLE missing_punches (
       staff_id INTEGER NOT NULL, time TEXT NOT NULL, staff_approval_id INTEGER NOT NULL DEFAULT 0,
       repaired INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (staff_id, time)) WITHOUT ROWID;
     CREATE INDEX missing_punches_by ON missing_punches (staff_approval_id) WHERE staff_approval_id > 0`,
    firstMisses,
  ])
  leaves.anomalies = (staff_id, month) =>
    db
      .prepare<[number, string], number>(
        'SELECT count(*) FROM missing_punches WHERE staff_id = ? AND substr(time, 1, 7) = ? AND repaired = 0',
      )
      .pluck()
      .get(staff_id, month)!

  service.control('miss_punch', { time: must('请输入时间') }, (me, { time }) => miss(me, time))

  return {
    miss,
    rule: `每月可补卡${MOST_REPAIRS}次，仅限已缺卡的时间`,
    missing,
    /** While a request runs, nobody makes a second one for the same punch. */
    claim(staff_approval_id: number, staff_id: number, time: string) {
      const asked = db
        .prepare<[number, string], number>(
          `SELECT count(*) FROM missing_punches
           WHERE staff_id = ? AND substr(time, 1, 7) = ? AND staff_approval_id > 0`,
        )
        .pluck()
        .get(staff_id, time.slice(0, 7))!
      if (asked >= MOST_REPAIRS) refuse(`每月最多补卡${MOST_REPAIRS}次`)
      const { changes } = db
        .prepare(
          'UPDATE missing_punches SET staff_approval_id = ? WHERE staff_id = ? AND time = ? AND staff_approval_id = 0',
        )
        .run(staff_approval_id, staff_id, time)
      if (!changes) refuse('该时间没有缺卡记录，请重新选择')
      reminders.asked(staff_id, time, staff_approval_id)
    },
    repair(staff_approval_id: number) {
      db.prepare('UPDATE missing_punches SET repaired = 1 WHERE staff_approval_id = ?').run(staff_approval_id)
      for (const { staff_id, time } of askedFor(staff_approval_id)) reminders.settled(staff_id, time)
    },
    giveBack(staff_approval_id: number) {
      const asked = askedFor(staff_approval_id)
      db.prepare(
        'UPDATE missing_punches SET staff_approval_id = 0, repaired = 0 WHERE staff_approval_id = ?',
      ).run(staff_approval_id)
      for (const { staff_id, time } of asked) reminders.reopened(staff_id, time)
    },
  }
}
export type Punches = ReturnType<typeof openPunches>
