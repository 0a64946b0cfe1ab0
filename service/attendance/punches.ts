import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { must } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { openReminders } from './reminders.ts'
import { dayBefore, momentAt } from './calendar.ts'
import { cardFault, cardRuleLines, countedFrom, has, Limit, type Missing } from './card-rules.ts'
import { stretchOf } from './shift.ts'

const DAY = 86_400_000

/** Punches that people owe: each can be made up for with a request. Times are `YYYY-MM-DD HH:mm:ss`. */
export function openPunches(house: House) {
  const { service, people, leaves, attendance } = house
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
    const plans = new Map(
      people
        .companies()
        .map(({ customer_id }) => [customer_id, attendance.groups.plans({ customer_id, staff_id: 0 })]),
    )
    for (const [index, staff] of people.everybody().entries()) {
      const days = (date: string) => plans.get(staff.customer_id)!.on(staff.staff_id, date)
      const worked = Array.from({ length: 30 }, (_, ago) =>
        clock.stamp(clock.now() - (ago + 1) * DAY).slice(0, 10),
      ).filter((date) => days(date).shift)
      worked.forEach((date, ago) => {
        const { work } = days(date)
        if ((index + ago) % 9 === 0)
          note(staff.staff_id, `${momentAt(date, ago % 2 ? work[0]![0] : work.at(-1)![1])}:00`)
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
    // On which day it was asked for.
    `ALTER TABLE missing_punches ADD COLUMN asked_on TEXT NOT NULL DEFAULT ''`,
  ])
  leaves.anomalies = (staff_id, month) =>
    db
      .prepare<[number, string], number>(
        'SELECT count(*) FROM missing_punches WHERE staff_id = ? AND substr(time, 1, 7) = ? AND repaired = 0',
      )
      .pluck()
      .get(staff_id, month)!

  service.control('miss_punch', { time: must('请输入时间') }, (me, { time }) => miss(me, time))

  /** What a rule asks about a missed punch. */
  function about(staff: Staff, time: string): Missing {
    const days = attendance.days(staff)
    const date = time.slice(0, 10)
    const leavings = [dayBefore(date), date].flatMap((day) =>
      (days(day).shift?.values ?? []).map((segment) => momentAt(day, stretchOf(segment)[1])),
    )
    return { time, isLeaving: leavings.includes(time.slice(0, 16)), isFreeDay: !days(date).minutes }
  }
  const faultOf = (staff: Staff, time: string) =>
    cardFault(attendance.cardRule(staff), about(staff, time), clock.today())

  return {
    miss,
    rule: (staff: Staff) => cardRuleLines(attendance.cardRule(staff)).join('；'),
    /** Those for which nothing has been asked yet, and still can be, the newest first. */
    missing: (staff: Staff) => missing(staff.staff_id).filter((time) => !faultOf(staff, time)),
    /** While a request runs, nobody makes a second one for the same punch. */
    claim(staff_approval_id: number, staff: Staff, time: string) {
      const { staff_id } = staff
      const rule = attendance.cardRule(staff)
      const today = clock.today()
      const asked = db
        .prepare<[number, string], { time: string }>(
          'SELECT time FROM missing_punches WHERE staff_id = ? AND asked_on >= ? AND staff_approval_id > 0',
        )
        .all(staff_id, countedFrom(rule, today))
      const fault = faultOf(staff, time)
      if (fault) refuse(fault)
      if (asked.length >= rule.card_replacement_number)
        refuse(`每月最多补卡${rule.card_replacement_number}次`)
      if (has(rule, Limit.onceADay) && asked.some((one) => one.time.slice(0, 10) === time.slice(0, 10)))
        refuse('每天最多补卡1次')
      const { changes } = db
        .prepare(
          `UPDATE missing_punches SET staff_approval_id = ?, asked_on = ?
           WHERE staff_id = ? AND time = ? AND staff_approval_id = 0`,
        )
        .run(staff_approval_id, today, staff_id, time)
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
