import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { countApart } from '../numbers.ts'
import { once } from './once.ts'

type Reader = Pick<Member, 'customer_id'>

export interface DatedChange<F> {
  /** The number of the employee, group or rule that it is about. */
  about: number
  /** The first day on which it counts, and the last one if it ends. */
  from: string
  until: string
  /** Only the fields that it changes. */
  change: Partial<F>
  /** The number of what brought it and may take it back, such as a request; 0 where nothing does. */
  cause: number
}

/**
 * How things stand on any day: where people work, what they earn, by which rules a group attends. Stored are only
 * changes, each with the fields that it changes. All that count on a day, laid over each other by day and then by
 * order, tell how things stand then. So one can come late, end or be taken back without a thought of the others:
 *
 *     const places = datedChanges<{ depart_id: number; post_id: number }>(house, 'work_places')
 *     places.add(me, { about: staff_id, from: '2026-03-01', change: { depart_id: 4002, post_id: 9001 } })
 *     places.add(me, { about: staff_id, from: '2026-04-01', until: '2026-04-30', change: { depart_id: 4005 }, cause })
 *     places.on(me, staff_id, '2026-04-10') // { depart_id: 4005, post_id: 9001 }
 *     places.undo(me, cause) // he has never been away
 *
 * Lists and reports ask for many people or days, and read each of them once:
 *
 *     const placeOf = places.all(me)
 *     placeOf(staff_id, '2026-04-10').depart_id
 *
 * What is to happen on the day itself is a job of the module, see `jobs.later`. Whole states that a module has kept until
 * now go on as changes of every field; a schema step makes them.
 */
export function datedChanges<F extends object>({ service }: Pick<House, 'service'>, table: string) {
  const { db, news } = service
  type Change = DatedChange<F>
  type Row = Omit<Change, 'change'> & { change: string }
  db.exec(`CREATE TABLE IF NOT EXISTS ${table} (
      change_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL, about INTEGER NOT NULL,
      "from" TEXT NOT NULL, until TEXT NOT NULL, "change" TEXT NOT NULL, cause INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS ${table}_about ON ${table} (customer_id, about, "from");
    CREATE INDEX IF NOT EXISTS ${table}_cause ON ${table} (cause) WHERE cause > 0`)
  countApart(db, table)

  const rows = 'about, "from", until, "change", cause'
  const read = ({ change, ...row }: Row): Change => ({ ...row, change: JSON.parse(change) as Partial<F> })
  const tell = ({ customer_id }: Reader, about: number) => news.changed(customer_id, table, about)

  const stored = ({ customer_id }: Reader, about: number): Change[] =>
    db
      .prepare<[number, number], Row>(
        `SELECT ${rows} FROM ${table} WHERE customer_id = ? AND about = ? ORDER BY "from", change_id`,
      )
      .all(customer_id, about)
      .map(read)
  /** The changes themselves, in the order in which they count. */
  function of(me: Reader, about: number): Change[] {
    news.read(me.customer_id, table, about)
    return stored(me, about)
  }
  /** The same for as many as are asked for; each is read once. */
  function each(me: Reader) {
    news.read(me.customer_id, table)
    return once((about: number) => stored(me, about))
  }

  return {
    of,
    add({ customer_id }: Reader, change: Pick<Change, 'about' | 'from' | 'change'> & Partial<Change>) {
      db.prepare(
        `INSERT INTO ${table} (customer_id, ${rows}) VALUES (@customer_id, @about, @from, @until, @change, @cause)`,
      ).run({ customer_id, until: '', cause: 0, ...change, change: JSON.stringify(change.change) })
      tell({ customer_id }, change.about)
    },
    /** How things stand on a day; without the fields of which nothing is known. */
    on: (me: Reader, about: number, day: string) => standing(of(me, about), day),
    each,
    /** How things stand on a day, for as many as are asked for. */
    all(me: Reader) {
      const changesOf = each(me)
      return (about: number, day: string) => standing(changesOf(about), day)
    },
    /** About whom or what something is still to change after a day. */
    ahead({ customer_id }: Reader, day: string) {
      news.read(customer_id, table)
      return db
        .prepare<[object], number>(
          `SELECT DISTINCT about FROM ${table} WHERE customer_id = @customer_id AND ("from" > @day OR until >= @day)`,
        )
        .pluck()
        .all({ customer_id, day })
    },
    /** Takes back all that belongs to a cause, and says what that was. */
    undo(me: Reader, cause: number): Change[] {
      if (!cause) return []
      const undone = db
        .prepare<[number, number], Row>(
          `DELETE FROM ${table} WHERE customer_id = ? AND cause = ? RETURNING ${rows}`,
        )
        .all(me.customer_id, cause)
      for (const { about } of undone) tell(me, about)
      return undone.map(read)
    },
    /** What is known already counts on other days than was thought; nothing is said anew by that. */
    redate({ customer_id }: Reader, about: number, daysOf: (one: Change) => Pick<Change, 'from' | 'until'>) {
      const move = db.prepare(
        `UPDATE ${table} SET "from" = @from, until = @until WHERE change_id = @change_id`,
      )
      db.prepare<[number, number], Row & { change_id: number }>(
        `SELECT change_id, ${rows} FROM ${table} WHERE customer_id = ? AND about = ?`,
      )
        .all(customer_id, about)
        .forEach(({ change_id, ...row }) => move.run({ change_id, ...daysOf(read(row)) }))
      tell({ customer_id }, about)
    },
    /** Whatever has counted or was to count ends with that day: he begins anew. */
    end(me: Reader, about: number, until: string) {
      db.prepare(
        `UPDATE ${table} SET until = @until
         WHERE customer_id = @customer_id AND about = @about AND (until = '' OR until > @until)`,
      ).run({ customer_id: me.customer_id, about, until })
      tell(me, about)
    },
    /** There never was anything. */
    forget(me: Reader, about: number) {
      db.prepare(`DELETE FROM ${table} WHERE customer_id = ? AND about = ?`).run(me.customer_id, about)
      tell(me, about)
    },
  }
}

/** Those of these changes that count on a day. */
export const counting = <F>(changes: readonly DatedChange<F>[], day: string) =>
  changes.filter(({ from, until }) => from <= day && (!until || day <= until))

/** How things stand on a day by these changes, which are in their order. */
export const standing = <F>(changes: readonly DatedChange<F>[], day: string): Partial<F> =>
  Object.assign({}, ...counting(changes, day).map(({ change }) => change)) as Partial<F>
