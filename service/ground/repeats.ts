import type { Database } from 'better-sqlite3'
import { string } from 'valibot'
import type { House } from '../house.ts'
import { runSteps } from './steps.ts'

/** What a call came to, as its caller is told. */
export interface CallOutcome {
  code: number
  msg: string
  data: unknown
}
/** A call as its caller made it; the number is a random one of his own. */
export interface Numbered {
  staff_account_id: number
  call_number: string
  path: string
}

/** For so long a call is known again. */
const KNOWN_MS = 7 * 86_400_000

/**
 * What came of calls that had a number. Whoever creates something sends one as `call_number`, and the same again when
 * he has heard no answer: he is then told what came of the first call, and nothing is made twice. A number says nothing
 * in anybody else's hands or in another call. What was refused isn't kept, so it is judged anew.
 */
export class Repeats {
  readonly #db: Database
  readonly #now: () => number

  constructor(db: Database, now: () => number) {
    this.#db = db
    this.#now = now
    runSteps(db, 'repeats', [
      `CREATE TABLE answered_calls (
         staff_account_id INTEGER NOT NULL, call_number TEXT NOT NULL, path TEXT NOT NULL, outcome TEXT NOT NULL,
         time INTEGER NOT NULL, PRIMARY KEY (staff_account_id, call_number, path)) WITHOUT ROWID;
       CREATE INDEX answered_calls_time ON answered_calls (time)`,
    ])
  }

  /** Without a path, whatever call had the number. */
  find({ path, ...call }: Omit<Numbered, 'path'> & Partial<Numbered>): CallOutcome | undefined {
    const found = this.#db
      .prepare<[object], string>(
        `SELECT outcome FROM answered_calls
         WHERE staff_account_id = @staff_account_id AND call_number = @call_number AND path = IFNULL(@path, path)`,
      )
      .pluck()
      .get({ ...call, path: path ?? null })
    return found === undefined ? undefined : (JSON.parse(found) as CallOutcome)
  }

  keep(call: Numbered, outcome: CallOutcome) {
    const time = this.#now()
    this.#db.prepare('DELETE FROM answered_calls WHERE time < ?').run(time - KNOWN_MS)
    this.#db
      .prepare('INSERT INTO answered_calls VALUES (@staff_account_id, @call_number, @path, @outcome, @time)')
      .run({ ...call, outcome: JSON.stringify(outcome), time })
  }
}

/** Lets a client ask whether a call has arrived to which it heard no answer, and how far it is. */
export const answeredCalls = ({ service }: House) =>
  service.get(
    'desktop/home.AnsweredCall/find',
    { call_number: string() },
    ({ staff_account_id }, { call_number }) => {
      const call = { staff_account_id, call_number }
      const progress = service.progressOf(call)
      return { outcome: service.repeats.find(call) ?? null, ...(progress && { progress }) }
    },
  )
