import type { Service } from '../frame.ts'
import { dayBefore } from '../ground/days.ts'
import { event } from '../ground/events.ts'
import type { Away } from '../people/directory.ts'
import { timesOf } from './overtime-times.ts'

/** What takes somebody elsewhere for a time, or keeps him at work when others have left; and how people call it. */
export const GRANTED = { leave: '请假', out: '外出', trip: '出差', overtime: '加班' } as const
export type Granted = keyof typeof GRANTED

interface Stay {
  staff_id: number
  kind: Granted
  start_time: string
  end_time: string
}

type Stored = Stay & { customer_id: number; staff_approval_id: number }

/** The kind of record that people's days are to open windows: where they were, and what was put right later. */
export const WHEREABOUTS = 'whereabouts'

/** Who is away or works overtime, and until when, as far as it has been approved. Times are `YYYY-MM-DD HH:mm`. */
export class Whereabouts {
  readonly #service: Service
  /** Somebody is away or works overtime between two moments, or doesn't any more. */
  readonly changed = event<[stay: Stay]>()

  constructor(service: Service) {
    this.#service = service
    service.steps('absences', [
      `CREATE TABLE IF NOT EXISTS absences (
        staff_approval_id INTEGER PRIMARY KEY, customer_id INTEGER NOT NULL, staff_id INTEGER NOT NULL,
        why TEXT NOT NULL, start_time TEXT NOT NULL, end_time TEXT NOT NULL);
      CREATE INDEX IF NOT EXISTS absences_until ON absences (customer_id, end_time);`,
      'CREATE INDEX absences_of ON absences (staff_id, end_time)',
      // They were told apart by what the phone book says of them.
      `ALTER TABLE absences RENAME COLUMN why TO kind;
       UPDATE absences SET kind = CASE kind
         WHEN '请假中' THEN 'leave' WHEN '外出中' THEN 'out' WHEN '出差中' THEN 'trip' ELSE 'overtime' END`,
    ])
    service.steps('settled absences', [
      `ALTER TABLE absences ADD COLUMN settled_until TEXT NOT NULL DEFAULT ''`,
      // Days that are over stay as people have read them.
      () => service.db.prepare('UPDATE absences SET settled_until = ?').run(dayBefore(service.clock.today())),
    ])
  }

  add(staff_approval_id: number, customer_id: number, stay: Stay) {
    this.#service.db
      .prepare(
        `INSERT OR REPLACE INTO absences (staff_approval_id, customer_id, staff_id, kind, start_time, end_time)
         VALUES (@staff_approval_id, @customer_id, @staff_id, @kind, @start_time, @end_time)`,
      )
      .run({ ...stay, staff_approval_id, customer_id })
    this.#tell([{ ...stay, customer_id }])
  }

  /** It lasts from another time to another, if it has been granted. */
  move = (staff_approval_id: number, { start_time, end_time }: Pick<Stay, 'start_time' | 'end_time'>) =>
    this.#tell(
      this.#service.db
        .prepare<[string, string, number], Stored>(
          'UPDATE absences SET start_time = ?, end_time = ? WHERE staff_approval_id = ? RETURNING *',
        )
        .all(start_time, end_time, staff_approval_id),
    )

  /** Says what it was, if it had been granted. */
  remove = (staff_approval_id: number) => {
    const gone = this.#service.db
      .prepare<[number], Stored>('DELETE FROM absences WHERE staff_approval_id = ? RETURNING *')
      .all(staff_approval_id)
    this.#tell(gone)
    return gone
  }

  #tell(changed: readonly Omit<Stored, 'staff_approval_id'>[]) {
    for (const stay of changed) {
      this.#service.news.changed(stay.customer_id, WHEREABOUTS)
      this.changed.tell(stay)
    }
  }

  /** Somebody's, as far as they touch these days. */
  between = (staff_id: number, first: string, last: string) =>
    this.#service.db
      .prepare<[number, string, string], Stored>(
        'SELECT * FROM absences WHERE staff_id = ? AND end_time > ? AND start_time <= ? ORDER BY start_time',
      )
      .all(staff_id, `${first} 00:00`, `${last} 23:59`)

  /** The overtime that some people may work in a time. */
  overtime = (staff_ids: readonly number[], first: string, last = '9999') =>
    this.#service.db
      .prepare<[object], Stored>(
        `SELECT * FROM absences WHERE staff_id IN (SELECT value FROM json_each(@staff_ids))
           AND end_time > @first AND start_time <= @last || ' 24:00' AND kind = 'overtime'`,
      )
      .all({ staff_ids: JSON.stringify(staff_ids), first, last })

  now = (customer_id: number): ReadonlyMap<number, Away> => {
    const now = this.#service.clock.stamp().slice(0, 16)
    return new Map(
      this.#service.db
        .prepare<[number, string, string], Stored>(
          'SELECT * FROM absences WHERE customer_id = ? AND end_time > ? AND start_time <= ?',
        )
        .all(customer_id, now, now)
        .filter(
          (one) =>
            one.kind !== 'overtime' ||
            timesOf(one).some((time) => time.end_time > now && time.start_time <= now),
        )
        .map(({ staff_id, kind, start_time, end_time }) => [
          staff_id,
          { approval_type_cn: `${GRANTED[kind]}中`, approval_type_time: `${start_time} 至 ${end_time}` },
        ]),
    )
  }
}
