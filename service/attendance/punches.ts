/*
 * Finds the punches that people lack, reminds of them, and keeps the requests that make up for
 * them. A request starts with `claim`, which checks it and writes a row into `punch_repairs`;
 * `repair` then adds the clocking, and `giveBack` removes both again. That row is the state that
 * the parts share: while it stands, the punch isn't offered again and the guarded `remind` stays
 * silent. What is missing comes from `results`, and `remindAnew` listens there for changes to days
 * that are already over.
 */
import dayjs from 'dayjs'
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { mustDate, orText } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { WHEREABOUTS } from './whereabouts.ts'
import { dayAfter, dayBefore } from '../ground/days.ts'
import { momentAt } from './calendar.ts'
import { cardFault, cardRuleLines, countedFrom, hasLimit, Limit, reachesBackTo } from './card-rules.ts'
import { openPunchReminders } from './reminders.ts'
import type { ClockRecord } from './results/clockings.ts'
import { isFault } from './results/day.ts'
import type { Miss } from './results/results.ts'
import { datesOf } from './roster/roster.ts'
import { MORNING, morningAfter, openRounds } from './rounds.ts'

const DAY = 24 * 3_600_000

/** Punches that people have forgotten: each can be made up for with a request. Times are `YYYY-MM-DD HH:mm:ss`. */
export function openPunches(house: House) {
  const { service, people, leaves, attendance, results } = house
  const { db, clock } = service
  /** The request by which somebody makes up for a punch, or 0. */
  const askedBy = (staff_id: number, time: string) =>
    db
      .prepare<[number, string], number>(
        'SELECT staff_approval_id FROM punch_repairs WHERE staff_id = ? AND time = ?',
      )
      .pluck()
      .get(staff_id, time) ?? 0
  // What was missed while another rule held can be made up for as that rule says.
  const faultOf = (staff: Staff, { time, date, isLeaving }: Miss) =>
    cardFault(
      attendance.cardRule(staff, date),
      { time, isLeaving, isFreeDay: !attendance.days(staff)(date).minutes },
      clock.today(),
    )
  const reminders = openPunchReminders(house, { askedBy, faultOf })
  /** What he has asked for in the evening is on its way, and nobody hears of anything twice. */
  function remind(staff_id: number, time: string) {
    // The results of one day can change more than once, and the last check keeps a repeat from
    // sending a second message. The control calls below go past these checks to
    // `reminders.remind`.
    if (people.may(staff_id) && !askedBy(staff_id, time) && !reminders.hasReminded(staff_id, time))
      reminders.remind(staff_id, time)
  }
  const rounds = openRounds(house, { ...reminders, remind })
  const of = (staff: Staff) => results.of(staff)(staff)

  /** Now and then everybody has forgotten one. */
  function firstMisses() {
    const note = db.prepare('INSERT OR IGNORE INTO missing_punches (staff_id, time) VALUES (?, ?)')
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
        // `ago` counts working days here, as the free ones are filtered out. The person at index 0
        // misses a punch at `ago` 0 and 9, the one at index 1 at 8 and 17. An even `ago` takes the
        // end of the last stretch of work, an odd one the start of the first.
        if ((index + ago) % 9 === 0)
          note.run(staff.staff_id, `${momentAt(date, ago % 2 ? work[0]![0] : work.at(-1)![1])}:00`)
      })
    }
    const missed = db
      .prepare<[number], string>('SELECT time FROM missing_punches WHERE staff_id = ? ORDER BY time')
      .pluck()
    // Each reminder is sent as of the morning after. For yesterday that morning may still lie
    // ahead, and `Math.min` then takes the present moment, so that no message comes from the
    // future.
    for (const { staff_id } of peopleToSignInAs(people))
      for (const time of missed.all(staff_id))
        clock.at(Math.min(clock.now(), Date.parse(`${time.slice(0, 10)}T${MORNING}`) + DAY), () =>
          reminders.remind(staff_id, time),
        )
  }

  /** What was only known as missed becomes what was punched, from the last month on. */
  function firstPunches() {
    const rows = db.prepare<[], Repair & { repaired: number }>('SELECT * FROM missing_punches').all()
    // Cut to the minute, because `due` below comes without seconds.
    const missed = new Set(rows.map(({ staff_id, time }) => `${staff_id} ${time.slice(0, 16)}`))
    const lastMonth = `${dayBefore(`${clock.today().slice(0, 7)}-01`).slice(0, 7)}-01`
    rounds.begin(lastMonth, (staff_id, due) => missed.has(`${staff_id} ${due}`))
    for (const row of rows) if (row.repaired) putIn(row)
  }

  type Repair = Pick<ClockRecord, 'staff_id' | 'time' | 'staff_approval_id'>
  const putIn = ({ staff_id, time, staff_approval_id }: Repair) =>
    results.clockings.add({ staff_id, time, staff_approval_id, machine_name: '补卡' })

  // The steps build on each other: `firstPunches` still reads `missing_punches`, which the last
  // step drops after copying only the rows that have a request.
  service.steps('punches', [
    `CREATE TABLE missing_punches (
       staff_id INTEGER NOT NULL, time TEXT NOT NULL, staff_approval_id INTEGER NOT NULL DEFAULT 0,
       repaired INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (staff_id, time)) WITHOUT ROWID;
     CREATE INDEX missing_punches_by ON missing_punches (staff_approval_id) WHERE staff_approval_id > 0`,
    firstMisses,
    // On which day it was asked for.
    `ALTER TABLE missing_punches ADD COLUMN asked_on TEXT NOT NULL DEFAULT ''`,
    firstPunches,
    `CREATE TABLE punch_repairs (
       staff_approval_id INTEGER PRIMARY KEY, staff_id INTEGER NOT NULL, time TEXT NOT NULL, asked_on TEXT NOT NULL,
       UNIQUE (staff_id, time));
     INSERT INTO punch_repairs SELECT staff_approval_id, staff_id, time, asked_on FROM missing_punches
       WHERE staff_approval_id > 0;
     DROP TABLE missing_punches`,
  ])
  const askedFor = (staff_approval_id: number) =>
    db
      .prepare<[number], Repair>('SELECT * FROM punch_repairs WHERE staff_approval_id = ?')
      .get(staff_approval_id)

  // Counts days, not punches. A request that is still running lowers nothing until `repair` adds
  // the clocking.
  leaves.anomalies = (staff_id, month) =>
    of(people.staff(staff_id)!)
      .between(`${month}-01`, datesOf(month.replace('-', '')).at(-1)!)
      .filter(({ kind }) => isFault(kind)).length

  function punchedOtherwise({ customer_id, staff_id }: Staff, date: string) {
    service.news.changed(customer_id, WHEREABOUTS)
    results.changed.tell(staff_id, date, date)
  }
  service.control('punches', { date: mustDate('请选择日期'), times: orText() }, (me, { date, times }) => {
    const staff = people.staff(me.staff_id)!
    const { opens, missing } = of(staff)
    results.clockings.remove(staff.staff_id, opens(date), opens(dayAfter(date)))
    for (const time of times.split(',').filter(Boolean))
      results.clockings.add({ staff_id: staff.staff_id, time: `${date} ${time}:00` })
    const missed = missing(date, date).map(({ time }) => time)
    for (const time of missed) reminders.remind(staff.staff_id, time)
    // Comes after the reminders: on a day that is over, `remindAnew` would otherwise send them
    // first and the loop above a second time.
    punchedOtherwise(staff, date)
    return missed
  })

  /** The newest day that is over lacks its first punch. */
  service.control('miss_punch', {}, (me) => {
    const staff = people.staff(me.staff_id)!
    const { between, opens } = of(staff)
    const today = clock.today()
    const day = between(`${Number(today.slice(0, 4)) - 1}${today.slice(4)}`, dayBefore(today)).findLast(
      ({ slots }) => slots[0]?.due,
    )
    const [first, ...others] = day?.slots ?? refuse('没有可缺卡的日期')
    results.clockings.remove(staff.staff_id, opens(day!.date), opens(dayAfter(day!.date)))
    for (const { due } of others) results.clockings.add({ staff_id: staff.staff_id, time: `${due}:00` })
    const time = `${first!.due}:00`
    reminders.remind(staff.staff_id, time)
    punchedOtherwise(staff, day!.date)
    return time
  })

  /** Those for which nothing has been asked yet, the newest first. */
  function missing(staff: Staff) {
    const today = clock.today()
    const monthAgo = dayjs(today).subtract(1, 'month').format('YYYY-MM-DD')
    // Takes the earlier of two reaches, by the rule of a month ago and by today's, so that a rule
    // made stricter since doesn't hide older misses. Dates in this form sort as text.
    const [first] = [monthAgo, today]
      .map((day) => reachesBackTo(attendance.cardRule(staff, day), today))
      .toSorted()
    return of(staff)
      .missing(first!, today)
      .filter(({ time }) => !askedBy(staff.staff_id, time))
  }

  /** Days that are over are otherwise than they were when he heard of them in the morning. */
  function remindAnew(staff_id: number, first: string, last: string) {
    const staff = people.staff(staff_id)!
    // Until the morning after a day the round will speak of it, so only days past that moment
    // count here.
    const isOver = ({ date }: Miss) => date >= first && date <= last && clock.stamp() > morningAfter(date)
    for (const one of missing(staff).toReversed())
      if (isOver(one) && !faultOf(staff, one)) remind(staff_id, one.time)
  }
  results.changed(remindAnew)

  return {
    rule: (staff: Staff) => cardRuleLines(attendance.cardRule(staff)).join('；'),
    /** Those that can still be asked for, the newest first. */
    missing: (staff: Staff) =>
      missing(staff)
        .filter((one) => !faultOf(staff, one))
        .map(({ time }) => time),
    /** While a request runs, nobody makes a second one for the same punch. */
    claim(staff_approval_id: number, staff: Staff, time: string) {
      const { staff_id } = staff
      // Today's rule limits the number of requests, whereas `faultOf` goes by the rule of the
      // punch's own day.
      const rule = attendance.cardRule(staff)
      const today = clock.today()
      const missed = missing(staff).find((one) => one.time === time)
      // A time that isn't missing still passes through the rule, so he hears first what that
      // forbids and only at the end that nothing is missing there.
      const fault = faultOf(staff, missed ?? { time, date: time.slice(0, 10), isLeaving: false })
      if (fault) refuse(fault)
      // Counts by the day of asking, not by that of the punch. With a limit of 3, three rows
      // refuse the fourth request; one given back has lost its row and no longer counts.
      const asked = db
        .prepare<[number, string], { time: string }>(
          'SELECT time FROM punch_repairs WHERE staff_id = ? AND asked_on >= ?',
        )
        .all(staff_id, countedFrom(rule, today))
      if (asked.length >= rule.card_replacement_number)
        refuse(`每月最多补卡${rule.card_replacement_number}次`)
      // `dateAt` gives the working day, which for a punch at midnight can be the day before.
      const { dateAt } = of(staff)
      if (hasLimit(rule, Limit.onceADay) && asked.some((one) => dateAt(one.time) === dateAt(time)))
        refuse('每天最多补卡1次')
      if (!missed) refuse('该时间没有缺卡记录，请重新选择')
      db.prepare('INSERT INTO punch_repairs VALUES (?, ?, ?, ?)').run(
        staff_approval_id,
        staff_id,
        time,
        today,
      )
      service.news.changed(staff.customer_id, WHEREABOUTS)
    },
    repair(staff_approval_id: number) {
      const { staff_id, time } = askedFor(staff_approval_id)!
      putIn({ staff_id, time, staff_approval_id })
    },
    giveBack(staff_approval_id: number, staff: Staff) {
      // The time has to be read before the row goes, and the row has to go before `remindAnew`
      // looks, or the punch would still count as asked for. Without a row `time` is empty and
      // nobody is reminded. The search starts a day earlier, since a punch at midnight can belong
      // to the shift of the day before.
      const { time = '' } = askedFor(staff_approval_id) ?? {}
      db.prepare('DELETE FROM punch_repairs WHERE staff_approval_id = ?').run(staff_approval_id)
      results.clockings.takeBack(staff_approval_id)
      service.news.changed(staff.customer_id, WHEREABOUTS)
      // Who had asked for it before the morning was reminded of nothing then.
      if (time) remindAnew(staff.staff_id, dayBefore(time), time.slice(0, 10))
    },
  }
}
export type Punches = ReturnType<typeof openPunches>
