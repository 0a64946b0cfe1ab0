import { atOnce } from '../ground/bit-by-bit.ts'
import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import { dayAfter, dayBefore } from '../ground/days.ts'
import { AttendanceType } from './groups/groups-plans.ts'
import { type GroupDays, type PunchReminders, settleDays, tellOfDays } from './reminders.ts'
import { type Miss, missesOn } from './results/results.ts'
import { isForgotten, isPlayedFor, openPhones, playAnew } from './results/phones.ts'

const HOUR = 3_600_000
/** When people are reminded of what they missed the day before. */
export const MORNING = '09:30'
export const morningAfter = (date: string) => `${dayAfter(date)} ${MORNING}`

interface Round {
  /** When the last one began. */
  played: string
  /** Until which day people have heard of theirs. */
  reminded: string
  /** Of one that goes on: when it began, whose turn was the last, and what heads will hear. */
  began?: string
  last?: number
  groupDays?: GroupDays
}

interface OvertimeDays {
  staff_id: number
  first: string
  last: string
}

/**
 * Every hour phones are played, and every morning people hear of the day before. It is done for some people at a time,
 * so that others are answered in between, however long the service was off. Whoever is asked about before it is his turn
 * is brought up to now.
 */
export function openRounds(house: House, reminders: PunchReminders) {
  const { service, people, attendance, whereabouts, results, jobs } = house
  const { db, clock, transact } = service
  const overtimeAnew = jobs.later('overtime anew', countOvertimeAnew)
  service.steps('attendance rounds', [
    // Until when somebody's phone was played.
    `CREATE TABLE played_phones (staff_id INTEGER PRIMARY KEY, until TEXT NOT NULL);
     INSERT INTO played_phones
       SELECT staff_id, about ->> 'played' FROM staff, due_jobs WHERE due_jobs.name = 'attendance'`,
    // A day that is to be played once more.
    `ALTER TABLE played_phones ADD COLUMN anew TEXT NOT NULL DEFAULT ''`,
    // Phones were played for one overtime a day at most, and some of its punches fell on other days.
    () => overtimeAnew.all(clock.stamp(), overtimePlayed()),
    // It also wrote down what overtime had been agreed to bring.
    '',
    keepUsualTimes,
    // What people have asked for from tomorrow on takes what it takes by now.
    () => {
      const everybody = people.everybody().map(({ staff_id }) => staff_id)
      attendance.groups.replanned.tell(everybody, dayAfter(clock.today()))
    },
    // Phones of who is at it now were played for other punches of his overtime.
    () => overtimeAnew.all(clock.stamp(), overtimePlayed(clock.stamp())),
  ])
  function overtimePlayed(since = '') {
    return db
      .prepare<[string, string], OvertimeDays>(
        // Before its worth was written down, it brought time off as soon as it was granted.
        `SELECT DISTINCT staff_id, substr(start_time, 1, 10) AS first, substr(end_time, 1, 10) AS last
         FROM absences JOIN played_phones USING (staff_id)
         WHERE kind = 'overtime' AND start_time <= ? AND end_time > ? AND staff_approval_id IN (
           SELECT staff_approval_id FROM approvals WHERE details ->> 'overtime_worth' IS NOT NULL
             OR details -> 'overtime_days' IS NOT NULL)`,
      )
      .all(clock.stamp(), since)
  }
  /** Since the third step, days of people who come and go as they like had begun by 8:30, whatever their group said. */
  function keepUsualTimes() {
    for (const table of ['attendance_groups', 'attendance_rules'])
      db.prepare(
        `UPDATE ${table} SET data = json_set(data, '$.attendance_value.usual_until', ?)
         WHERE data ->> 'attendance_type' = ${AttendanceType.free}
           AND (SELECT seen FROM schema_steps WHERE module = 'attendance rounds') > 2`,
      ).run(clock.today())
  }
  const phoneOf = (staff_id: number) =>
    db
      .prepare<[number], { until: string; anew: string }>('SELECT * FROM played_phones WHERE staff_id = ?')
      .get(staff_id)
  const playedUntil = (staff_id: number) => phoneOf(staff_id)?.until
  const note = (staff_id: number, until: string) =>
    void db
      .prepare('INSERT OR REPLACE INTO played_phones (staff_id, until) VALUES (?, ?)')
      .run(staff_id, until)
  /** Their hours of today are others than those for which their phones were played. */
  const playTodayAnew = (staff_ids: readonly number[]) =>
    void db
      .prepare('UPDATE played_phones SET anew = ? WHERE staff_id IN (SELECT value FROM json_each(?))')
      .run(clock.today(), JSON.stringify(staff_ids))
  /** Who works in any company, or has worked there. */
  const everybodyAfter = (staff_id: number) =>
    db
      .prepare<[number], number>('SELECT staff_id FROM staff WHERE staff_id > ? ORDER BY staff_id')
      .pluck()
      .all(staff_id)

  /** What he has been reminded of stays so. */
  const hasForgotten = (staff_id: number, due: string) => reminders.hasReminded(staff_id, `${due}:00`)

  /** Plays somebody's phone from where it was left until now. */
  function bringingUp(forgets?: Parameters<typeof openPhones>[1]) {
    const now = clock.stamp()
    const play = openPhones(house, forgets)
    return (staff: Staff, played: string) => {
      const { anew = '' } = phoneOf(staff.staff_id) ?? {}
      note(staff.staff_id, now)
      // Where the clock was ahead for a while, he has punched on days to come.
      if (played > now) results.clockings.forgetPlayed(staff.staff_id, now)
      else play(staff, played, now)
      // Who has come on a day that is free by now has come.
      if (anew && attendance.days(staff)(anew).minutes)
        playAnew(house, staff, [anew, dayAfter(anew)], hasForgotten)
    }
  }
  results.asked((staff) => {
    const phone = phoneOf(staff.staff_id)
    if (phone && (phone.anew || phone.until < clock.stamp(clock.now() - HOUR)))
      transact(() => bringingUp()(staff, phone.until))
  })
  attendance.groups.replanned((staff_ids, first, last = '9999') => {
    if (first <= clock.today() && last >= clock.today()) playTodayAnew(staff_ids)
  })
  function playDays(staff_id: number, first: string, before: string, forgets: typeof isForgotten) {
    const staff = people.staff(staff_id)!
    bringingUp()(staff, playedUntil(staff_id) ?? clock.stamp())
    // What ends before midnight may belong to the day that begins then.
    const until = before > first ? before : dayAfter(first)
    results.changed.tell(staff_id, ...playAnew(house, staff, [first, until], forgets))
  }
  // Overtime is seen to by `openTimeOff`.
  whereabouts.changed(({ staff_id, kind, start_time, end_time }) => {
    if (!playedUntil(staff_id) || kind === 'overtime' || start_time > clock.stamp()) return
    const staff = people.staff(staff_id)!
    playDays(staff_id, results.of(staff)(staff).dateAt(start_time), dayAfter(end_time), hasForgotten)
  })
  attendance.groups.changedSince((staff_id, date, before = dayAfter(clock.today())) =>
    playDays(staff_id, date, before, (...due) => isForgotten(...due) || hasForgotten(...due)),
  )

  /** What overtime has come to, as if phones had always been played for it. */
  function countOvertimeAnew({ staff_id, first, last }: OvertimeDays) {
    const staff = people.staff(staff_id)!
    const days = results.of(staff)(staff).between(dayBefore(first), last)
    const [granted, punches] = [days.flatMap((day) => day.overtime), days.flatMap((day) => day.punches)]
    /** A phone was played as overtime began or ended, and not for this punch: he hadn't forgotten it. */
    const isAstray = ({ time, isLeaving }: Miss) =>
      granted
        .map(({ start_time, end_time }) => (isLeaving ? end_time : start_time))
        .filter((moment) => moment > time === isLeaving)
        .some((moment) => punches.some((punch) => isPlayedFor(moment, punch.time)))
    const forgotten = days
      .flatMap(missesOn)
      .filter((miss) => !isAstray(miss))
      .map(({ time }) => time.slice(0, 16))
    const lacking = days.filter(
      (day) => day.overtime.some(({ comes, leaves }) => comes || leaves) || missesOn(day).some(isAstray),
    )
    const [from, until] = [lacking[0], lacking.at(-1)]
    const forgets = (who: number, due: string) => isForgotten(who, due) || forgotten.includes(due)
    if (until) playDays(staff_id, from!.date, dayAfter(until.date), forgets)
    else results.changed.tell(staff_id, first, last)
  }

  const rounds = jobs.later('attendance', goRound, { within: HOUR })
  const plan = (round: Round) => rounds.at(clock.stamp(clock.now() + HOUR), round)
  function goRound({ played, reminded: heard, began = clock.stamp(), last = 0, groupDays = {} }: Round) {
    const yesterday = dayBefore(began)
    const reminded = heard < yesterday ? heard : yesterday
    const isMorning = began.slice(11) >= MORNING && reminded < yesterday
    const bringUp = bringingUp()
    const span = [morningAfter(reminded), morningAfter(yesterday)] as const
    const settle = settleDays(house, reminders, span, groupDays)
    for (const staff_id of atOnce(everybodyAfter(last))) {
      const staff = people.staff(staff_id)!
      bringUp(staff, playedUntil(staff_id) ?? played)
      // Also the last day of who has left since.
      if (isMorning) settle(staff)
      last = staff_id
    }
    if (everybodyAfter(last).length)
      return rounds.at(clock.stamp(), { played, reminded: heard, began, last, groupDays })
    tellOfDays(house, groupDays)
    plan({ played: began, reminded: isMorning ? yesterday : reminded })
  }

  return {
    /** People have punched since then, but for what they have forgotten. */
    begin(since: string, forgets: (staff_id: number, due: string) => boolean) {
      const bringUp = bringingUp(forgets)
      for (const staff_id of everybodyAfter(0)) bringUp(people.staff(staff_id)!, since)
      plan({ played: clock.stamp(), reminded: dayBefore(clock.today()) })
    },
  }
}
