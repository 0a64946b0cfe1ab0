import type { House } from '../house.ts'
import { type Cycle, cycleAt, cyclesBetween, Deadline, isLeftOut, wholeCycleAt } from './cycles.ts'
import type { Me } from './journals.ts'
import type { Template, Templates } from './templates.ts'

/** Its deadline is still to come, or is over; or nobody has to write for it, though somebody has. */
export const State = { open: 0, closed: 1, free: 2 } as const

/** A stretch of time of one template. */
export interface Stretch extends Cycle {
  cycle_id: number
  journal_setting_id: number
  customer_id: number
  type: number
  state: number
  /** How many wrote in time, and how many not at all; the latter stays 0 until its deadline. */
  in_time: number
  missing: number
}
/** A journal counts from when it is written, also if it is sent later. */
export const IN_TIME = 'j.release_status = 1 AND j.create_time <= c."end"'
/** Who had to write when a deadline came, and hasn't until today. */
export const MISSING = `journal_cycles c JOIN journal_writers w USING (journal_setting_id)
  WHERE c.state = ${State.closed} AND w.since <= c."end" AND w.until > c."end"
    AND NOT EXISTS (SELECT 1 FROM journals j WHERE j.cycle_id = c.cycle_id AND j.staff_id = w.staff_id)`

/**
 * The days, weeks or months for which journals are due. Until its deadline a stretch follows its template and the
 * people; then both are written down and stay, whatever rules and writers come later.
 */
export function openStretches({ service, people, jobs }: House, templates: Templates) {
  const { db, clock, news } = service

  const turning = jobs.later(
    'journal stretch',
    ({ id, customer_id }: { id: number; customer_id: number }) => {
      const found = templates.find({ staff_id: 0, customer_id }, id)
      if (found) follow(found, customer_id)
    },
  )

  /** Keeps a stretch, unless it is closed already. None reaches back into one that is. */
  function keep(template: Template, customer_id: number, cycle: Cycle, state: number) {
    const { journal_setting_id: id, type } = template
    const { changes } = db
      .prepare(
        `INSERT INTO journal_cycles (journal_setting_id, customer_id, type, day, start, "end", next, state)
         VALUES (@id, @customer_id, @type, @day,
           max(@start, ifnull((SELECT max("end") FROM journal_cycles WHERE journal_setting_id = @id AND state = ${State.closed}), '')),
           @end, @next, @state)
         ON CONFLICT DO UPDATE SET start = excluded.start, "end" = excluded."end", next = excluded.next,
           state = excluded.state WHERE state <> ${State.closed}`,
      )
      .run({ ...cycle, id, customer_id, type, state })
    return changes > 0
  }
  const count = (cycle_id: number) =>
    db
      .prepare<[object], Stretch>(
        `UPDATE journal_cycles AS c SET
           in_time = (SELECT count(DISTINCT j.staff_id) FROM journals j WHERE j.cycle_id = c.cycle_id AND ${IN_TIME}),
           missing = (SELECT count(*) FROM ${MISSING} AND c.cycle_id = @cycle_id)
         WHERE cycle_id = @cycle_id RETURNING *`,
      )
      .get({ cycle_id })

  /** Its deadline has come: whoever has to write now had to. */
  function close({ cycle_id, customer_id, end }: Stretch, template: Template) {
    const writers = templates.writersOf(template, customer_id).map(({ staff_id }) => staff_id)
    const values = { id: template.journal_setting_id, end, writers: JSON.stringify(writers) }
    db.prepare(
      `UPDATE journal_writers SET until = @end WHERE journal_setting_id = @id AND until = '9'
         AND staff_id NOT IN (SELECT value FROM json_each(@writers))`,
    ).run(values)
    db.prepare(
      `INSERT INTO journal_writers (journal_setting_id, staff_id, since) SELECT @id, value, @end FROM json_each(@writers)
       WHERE value NOT IN (SELECT staff_id FROM journal_writers WHERE journal_setting_id = @id AND until = '9')`,
    ).run(values)
    settle(cycle_id, State.closed)
  }
  function settle(cycle_id: number, state: number) {
    db.prepare('UPDATE journal_cycles SET state = ? WHERE cycle_id = ?').run(state, cycle_id)
    count(cycle_id)
  }

  const openOf = (id: number) =>
    db
      .prepare<[number], Stretch>(
        `SELECT * FROM journal_cycles WHERE journal_setting_id = ? AND state = ${State.open}`,
      )
      .get(id)

  /** Brings a template's stretches up to now: at a deadline, when the next one begins, and when its rules change. */
  function follow(template: Template, customer_id: number) {
    const { journal_setting_id: id, type, status } = template
    const now = clock.stamp()
    const wanted = status === 1 ? cycleAt(now, template) : undefined
    const running = openOf(id)
    const isOver = running && running.end <= now
    const goesOn = running && !isOver && running.type === type && running.day === wanted?.day
    if (isOver) close(running, template)
    else if (running && !goesOn) release(running, now)
    if (wanted) {
      // Nothing is due at a time that is over already; whoever was promised a later one has it.
      const [promised] = goesOn ? [running.end, wanted.next].toSorted() : []
      const end = wanted.end > now ? wanted.end : promised
      if (end) begin(template, customer_id, { ...wanted, end })
      turning.at(openOf(id)?.end ?? wanted.next, { id, customer_id })
    } else turning.drop({ id, customer_id })
    news.changed(customer_id, 'journals')
  }
  function begin(template: Template, customer_id: number, cycle: Cycle) {
    if (!keep(template, customer_id, cycle, State.open)) return
    db.prepare(
      `UPDATE journal_cycles SET next = @start
       WHERE journal_setting_id = @id AND state = ${State.closed} AND next > @start`,
    ).run({ id: template.journal_setting_id, start: openOf(template.journal_setting_id)!.start })
  }
  /** Nobody has to write for it any more; what was written stays. */
  function release({ cycle_id }: Stretch, now: string) {
    db.prepare('UPDATE journal_cycles SET "end" = @now, next = @now WHERE cycle_id = @cycle_id').run({
      now,
      cycle_id,
    })
    settle(cycle_id, State.free)
  }

  /** The one for which people write now, until the next begins; it may be over. */
  const present = (id: number, now: string) =>
    db
      .prepare<[object], Stretch>(
        `SELECT * FROM journal_cycles WHERE journal_setting_id = @id AND state <> ${State.free}
           AND next > @now ORDER BY start DESC`,
      )
      .get({ id, now })
  const owes = (staff_id: number, cycle_id: number) =>
    db.prepare(`SELECT 1 FROM ${MISSING} AND c.cycle_id = ? AND w.staff_id = ?`).get(cycle_id, staff_id) !==
    undefined

  /** What he writes now is for this one. On a day that is left out it is the last one, if he still owes it. */
  function toWrite({ staff_id, customer_id }: Me, template: Template): number {
    const now = clock.stamp()
    const found = present(template.journal_setting_id, now)
    const isFree = found?.state === State.closed && isLeftOut(clock.today(), template)
    if (found && (!isFree || owes(staff_id, found.cycle_id))) return found.cycle_id
    const whole = wholeCycleAt(now, template)
    keep(template, customer_id, whole, State.free)
    return db
      .prepare<[number, number, string], number>(
        'SELECT cycle_id FROM journal_cycles WHERE journal_setting_id = ? AND type = ? AND day = ?',
      )
      .pluck()
      .get(template.journal_setting_id, template.type, whole.day)!
  }

  const writtenOn = (id: number) =>
    db
      .prepare<[number], string>(
        'SELECT DISTINCT date(create_time) FROM journals WHERE journal_setting_id = ?',
      )
      .pluck()
      .all(id)

  /** Of the past nobody knows more than today's rules and people, and since when these have been there. */
  function fillPast(template: Template, customer_id: number) {
    const { journal_setting_id: id, create_time, update_time, status, end_time_type } = template
    const until = status === 1 ? clock.stamp() : update_time
    const due = [...cyclesBetween(create_time, until, template)]
      .filter(({ end }) => end <= until)
      .map((cycle) => ({ cycle, state: cycle.end < create_time ? State.free : State.closed }))
    const free = (end_time_type === Deadline.next ? [] : writtenOn(id))
      .filter((day) => isLeftOut(day, template))
      .map((day) => ({ cycle: wholeCycleAt(day, template), state: State.free }))
    for (const { cycle, state } of [...due, ...free].toSorted((one, other) =>
      one.cycle.start.localeCompare(other.cycle.start),
    ))
      keep(template, customer_id, cycle, state)
    const add = db.prepare(
      'INSERT INTO journal_writers (journal_setting_id, staff_id, since) VALUES (?, ?, ?)',
    )
    for (const { staff_id, entry_date, entered } of templates.writersOf(template, customer_id))
      add.run(id, staff_id, [entry_date, entered].toSorted().at(-1))
    follow(template, customer_id)
  }
  service.steps('journal stretches', [
    () => {
      for (const { customer_id } of people.companies())
        for (const found of templates.all({ staff_id: 0, customer_id }, {})) fillPast(found, customer_id)
      // An index is made anew in less time than hundreds of thousands of journals take to change their places in it.
      db.exec(
        `DROP INDEX journals_for;
         UPDATE journals SET cycle_id = ifnull((SELECT cycle_id FROM journal_cycles c
           WHERE c.journal_setting_id = journals.journal_setting_id AND c.start <= journals.create_time
           ORDER BY c.start DESC LIMIT 1), 0);
         CREATE INDEX journals_for ON journals (cycle_id, staff_id, release_status, create_time, release_time);`,
      )
      db.prepare<[], number>('SELECT cycle_id FROM journal_cycles').pluck().all().forEach(count)
    },
  ])

  return {
    follow,
    toWrite,
    /** Something was written for it, sent or taken back. */
    count,
    forget(id: number, customer_id: number) {
      turning.drop({ id, customer_id })
      for (const table of ['journal_cycles', 'journal_writers'])
        db.prepare(`DELETE FROM ${table} WHERE journal_setting_id = ?`).run(id)
    },
  }
}
