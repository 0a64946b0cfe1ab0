import type { House } from '../house.ts'
import { cycleAt } from './cycles.ts'
import { GOT } from './journals.ts'
import { IN_TIME, MISSING, openStretches, State, type Stretch } from './stretches.ts'
import type { Template, Templates } from './templates.ts'

/** That somebody has written, and when. */
interface Written {
  staff_id: number
  journal_id: number
  release_time: string
}

/**
 * For whom a journal is due in a stretch of time, and what became of it. Cards, lists and reminders all ask here. Whoever
 * was late, or has set a time for sending, is neither in time nor missing.
 */
export function openDues(house: House, templates: Templates) {
  const { db, clock } = house.service

  /** All that there are of a template, the newest first; a free one only if somebody wrote, or `reader` got that. */
  function stretches(id: number, reader?: number) {
    const written = `EXISTS (SELECT 1 FROM journals j WHERE j.cycle_id = c.cycle_id AND ${IN_TIME} ${GOT})`
    return db
      .prepare<[object], Stretch>(
        `SELECT * FROM journal_cycles c
         WHERE journal_setting_id = @id AND (state <> ${State.free} OR ${reader ? written : 'in_time'})
         ORDER BY start DESC`,
      )
      .all({ id, reader })
  }

  /** Who has written in time, each with his last journal; only what `reader` got, if there is one. */
  const inTime = ({ cycle_id }: Stretch, reader?: number) =>
    db
      .prepare<[object], Written>(
        `SELECT j.staff_id, j.journal_id, max(j.release_time) AS release_time
         FROM journals j JOIN journal_cycles c USING (cycle_id)
         WHERE cycle_id = @cycle_id AND ${IN_TIME} ${reader ? GOT : ''}
         GROUP BY j.staff_id ORDER BY release_time DESC`,
      )
      .all({ cycle_id, reader })

  /** How many of them there are, without reading who. */
  const countInTime = ({ cycle_id, in_time }: Stretch, reader?: number) =>
    reader
      ? db
          .prepare<[object], number>(
            `SELECT count(DISTINCT j.staff_id) FROM journals j JOIN journal_cycles c USING (cycle_id)
             WHERE cycle_id = @cycle_id AND ${IN_TIME} ${GOT}`,
          )
          .pluck()
          .get({ cycle_id, reader })!
      : in_time

  /** Who has to write and hasn't, by `staff_id`. */
  function missing({ cycle_id, customer_id, state }: Stretch, template: Template): number[] {
    if (state !== State.open)
      return db
        .prepare<[number], number>(`SELECT w.staff_id FROM ${MISSING} AND c.cycle_id = ?`)
        .pluck()
        .all(cycle_id)
    const written = new Set(
      db.prepare<[number], number>('SELECT staff_id FROM journals WHERE cycle_id = ?').pluck().all(cycle_id),
    )
    return templates
      .writersOf(template, customer_id)
      .flatMap(({ staff_id }) => (written.has(staff_id) ? [] : staff_id))
  }

  /** The first day for which people have to write, where that is still to come: its template was made after a deadline. */
  function firstDay(template: Template): string | undefined {
    const now = cycleAt(clock.stamp(), template)
    const newest = stretches(template.journal_setting_id).find(({ state }) => state !== State.free)
    return newest?.day === now.day ? undefined : cycleAt(now.next, template).day
  }

  const countMissing = (stretch: Stretch, template: Template) =>
    stretch.state === State.open ? missing(stretch, template).length : stretch.missing

  /** How it went for one of the writers until now, and whether he has written for the present stretch. */
  const record = (staff_id: number, id: number) =>
    db
      .prepare<[object], { submit: number; fault: number; curr_cycle_fill: number }>(
        `WITH own AS (SELECT * FROM journals j JOIN journal_cycles c USING (cycle_id)
           WHERE j.staff_id = @staff_id AND j.journal_setting_id = @id)
         SELECT (SELECT count(DISTINCT cycle_id) FROM own WHERE release_status = 1 AND create_time <= "end") AS submit,
           (SELECT count(*) FROM ${MISSING} AND c.journal_setting_id = @id AND w.staff_id = @staff_id) AS fault,
           EXISTS (SELECT 1 FROM own WHERE next > @now) AS curr_cycle_fill`,
      )
      .get({ staff_id, id, now: clock.stamp() })!

  return {
    ...openStretches(house, templates),
    stretches,
    inTime,
    countInTime,
    missing,
    firstDay,
    countMissing,
    record,
  }
}
export type Dues = ReturnType<typeof openDues>
