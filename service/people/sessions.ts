import { createHash, randomBytes } from 'node:crypto'
import { type Member, refuse, type Service } from '../frame.ts'
import { event } from '../ground/events.ts'
import type { People } from './directory.ts'

/** What a person signs in with; he has one session on each kind at a time. */
export type Device = 'desktop' | 'phone' | 'site'

/** Why a session is over: a newer sign-in took its place, or the account is gone. */
export type Ending = 'elsewhere' | 'cancelled'

interface Row {
  session_id: number
  staff_account_id: number
  device: Device
  /** The company that this token was made for. */
  customer_id: number
  ended: '' | Ending
}

export type Found =
  | { state: 'valid'; me: Member }
  /** The person has changed company since: the token has to be replaced. */
  | { state: 'stale'; staff_account_id: number; session_id: number; customer_id: number }
  | { state: 'unknown' | Ending }

/** Who is signed in where. Only digests of tokens are kept, so the database opens no door. */
export class Sessions {
  readonly #service: Service
  readonly #people: People
  /** One is over; with the client that took its place, if it is known. */
  readonly ends = event<[session_id: number, why: Ending, byClient: string]>()

  constructor(service: Service, people: People) {
    this.#service = service
    this.#people = people
    people.hasCancelled = (staff_account_id) => this.isCancelled(staff_account_id)
    service.steps('sessions', [
      `CREATE TABLE IF NOT EXISTS sessions (
        session_id INTEGER PRIMARY KEY, staff_account_id INTEGER NOT NULL REFERENCES accounts, device TEXT NOT NULL,
        ended TEXT NOT NULL DEFAULT '', began INTEGER NOT NULL);
      CREATE INDEX IF NOT EXISTS sessions_of ON sessions (staff_account_id);
      CREATE TABLE IF NOT EXISTS tokens (
        digest TEXT PRIMARY KEY, session_id INTEGER NOT NULL REFERENCES sessions, customer_id INTEGER NOT NULL
      ) WITHOUT ROWID;`,
    ])
  }

  /** Signs the account in and gives the token; its earlier session on the same kind of device ends. */
  begin(staff_account_id: number, device: Device, customer_id: number, byClient = ''): string {
    const { db, clock } = this.#service
    for (const earlier of this.#running(staff_account_id))
      if (earlier.device === device) this.#end(earlier.session_id, 'elsewhere', byClient)
    const { lastInsertRowid } = db
      .prepare('INSERT INTO sessions (staff_account_id, device, began) VALUES (?, ?, ?)')
      .run(staff_account_id, device, clock.seconds())
    return this.token(Number(lastInsertRowid), customer_id)
  }

  /** Another token of a running session, for the company given. */
  token(session_id: number, customer_id: number): string {
    const token = randomBytes(24).toString('base64url')
    this.#service.db
      .prepare('INSERT INTO tokens (digest, session_id, customer_id) VALUES (?, ?, ?)')
      .run(digest(token), session_id, customer_id)
    return token
  }

  find(token: string): Found {
    const row = this.#service.db
      .prepare<[string], Row>(
        `SELECT session_id, staff_account_id, device, t.customer_id, ended
         FROM tokens t JOIN sessions USING (session_id) WHERE digest = ?`,
      )
      .get(digest(token))
    if (!row) return { state: 'unknown' }
    if (row.ended) return { state: row.ended }
    const { session_id, staff_account_id, customer_id } = row
    const account = this.#people.account(staff_account_id)!
    // A page of the staff site stays with the company that it was opened for.
    if (row.device !== 'site' && customer_id !== account.customer_id)
      return { state: 'stale', staff_account_id, session_id, customer_id }
    const work = this.#people.staffOf(staff_account_id, customer_id)
    const staff = work?.opened ? work : undefined
    const me = {
      staff_id: staff?.staff_id ?? 0,
      staff_account_id,
      customer_id: staff?.customer_id ?? 0,
      real_name: account.real_name,
      session_id,
    }
    return { state: 'valid', me }
  }

  /** Ends every session of an account that no longer exists. */
  cancel(staff_account_id: number) {
    for (const { session_id } of this.#running(staff_account_id)) this.#end(session_id, 'cancelled')
  }
  /** Who has cancelled his account may still work somewhere; he has one again when a company opens the client for him. */
  isCancelled(staff_account_id: number) {
    const last = this.#service.db
      .prepare<[number], Ending | ''>(
        'SELECT ended FROM sessions WHERE staff_account_id = ? ORDER BY session_id DESC LIMIT 1',
      )
      .pluck()
      .get(staff_account_id)
    return (
      this.#people.isCancelled(staff_account_id) ||
      (last === 'cancelled' && !this.#people.openFor(staff_account_id).length)
    )
  }

  /** Whether a number is nobody's. Whoever has only signed in with it, and has no name yet, doesn't count. */
  isFree(mobile: string) {
    const holder = this.#people.accountByMobile(mobile)
    return !holder?.real_name || this.#people.isForgotten(holder)
  }
  checkFree(mobile: string) {
    if (!this.isFree(mobile)) refuse('该手机号已被使用')
  }
  /** The number becomes that of an account; who had no name yet signs in anew, and is somebody. */
  takeOver(mobile: string, staff_account_id: number) {
    this.checkFree(mobile)
    const nobody = this.#people.accountByMobile(mobile)?.staff_account_id
    if (nobody === staff_account_id) return
    if (nobody) {
      this.#people.cancelAccount(nobody)
      this.cancel(nobody)
    }
    this.#people.changeAccount(staff_account_id, { mobile })
  }

  #running = (staff_account_id: number) =>
    this.#service.db
      .prepare<[number], { session_id: number; device: Device }>(
        "SELECT session_id, device FROM sessions WHERE staff_account_id = ? AND ended = ''",
      )
      .all(staff_account_id)

  #end(session_id: number, why: Ending, byClient = '') {
    this.#service.db.prepare('UPDATE sessions SET ended = ? WHERE session_id = ?').run(why, session_id)
    this.#service.afterCommit(() => this.ends.tell(session_id, why, byClient))
  }
}

const digest = (token: string) => createHash('sha256').update(token).digest('hex')
