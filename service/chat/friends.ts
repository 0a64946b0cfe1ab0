/*
 * Keeps friendships and the requests that lead to them in two tables of the service's database. A
 * friendship is two rows, one for each side, so that a look from either side needs just one key. A
 * request waits with status 0 until it is decided, renewed or withdrawn. Deciding one doesn't make
 * a friendship: whoever accepts has to call `join` as well.
 */
import type { Service } from '../frame.ts'

/**
 * A row of `friend_requests` as `SELECT *` gives it, so its fields have to keep the names of the
 * columns.
 */
export interface FriendRequest {
  request_id: number
  from_uid: number
  to_uid: number
  message: string
  /** 0 waiting, 1 accepted, 2 refused. */
  status: 0 | 1 | 2
  time: number
}

/** Who is friends with whom, and who would like to be. */
export class Friends {
  readonly #service: Service

  constructor(service: Service) {
    this.#service = service
    // Runs in the constructor, because the queries below expect both tables to be there.
    service.steps('friends', [
      `CREATE TABLE IF NOT EXISTS friends (
        uid INTEGER NOT NULL, friend_uid INTEGER NOT NULL, since INTEGER NOT NULL, PRIMARY KEY (uid, friend_uid)
      ) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS friend_requests (
        request_id INTEGER PRIMARY KEY, from_uid INTEGER NOT NULL, to_uid INTEGER NOT NULL,
        message TEXT NOT NULL, status INTEGER NOT NULL DEFAULT 0, time INTEGER NOT NULL);
      CREATE INDEX IF NOT EXISTS friend_requests_from ON friend_requests (from_uid);
      CREATE INDEX IF NOT EXISTS friend_requests_to ON friend_requests (to_uid, status);`,
    ])
  }

  /**
   * Asks for one direction only, which is enough as long as `join` and `part` write and delete
   * both.
   */
  are = (a: number, b: number) =>
    this.#service.db.prepare('SELECT 1 FROM friends WHERE uid = ? AND friend_uid = ?').get(a, b) !== undefined

  /**
   * The newest friends come first; those of the same second are ordered by uid, so the list
   * doesn't jump about.
   */
  of = (uid: number) =>
    this.#service.db
      .prepare<[number], { friend_uid: number; since: number }>(
        'SELECT friend_uid, since FROM friends WHERE uid = ? ORDER BY since DESC, friend_uid',
      )
      .all(uid)

  /**
   * Both rows get the same time. If the two are friends already, the inserts are ignored and the
   * old `since` stays.
   */
  join(a: number, b: number) {
    const add = this.#service.db.prepare(
      'INSERT OR IGNORE INTO friends (uid, friend_uid, since) VALUES (?, ?, ?)',
    )
    const now = this.#service.clock.seconds()
    add.run(a, b, now)
    add.run(b, a, now)
  }

  /**
   * Named parameters, as each uid is needed twice: the rows of both directions go in one
   * statement.
   */
  part = (a: number, b: number) =>
    void this.#service.db
      .prepare('DELETE FROM friends WHERE (uid = @a AND friend_uid = @b) OR (uid = @b AND friend_uid = @a)')
      .run({ a, b })

  /** What the first still wants of the second. */
  pending = (from_uid: number, to_uid: number) =>
    this.#service.db
      .prepare<[number, number], FriendRequest>(
        'SELECT * FROM friend_requests WHERE from_uid = ? AND to_uid = ? AND status = 0',
      )
      .get(from_uid, to_uid)

  /** Asking again renews what is still waiting. */
  ask(from_uid: number, to_uid: number, message: string) {
    // Leaves at most one waiting request from the one to the other. Those that were answered stay
    // as they are.
    this.#service.db
      .prepare('DELETE FROM friend_requests WHERE from_uid = ? AND to_uid = ? AND status = 0')
      .run(from_uid, to_uid)
    this.#service.db
      .prepare('INSERT INTO friend_requests (from_uid, to_uid, message, time) VALUES (?, ?, ?, ?)')
      .run(from_uid, to_uid, message, this.#service.clock.seconds())
  }

  /** Nobody has to answer what he has asked for. Says who would have had to. */
  withdraw = (from_uid: number) =>
    this.#service.db
      .prepare<[number], number>(
        'DELETE FROM friend_requests WHERE from_uid = ? AND status = 0 RETURNING to_uid',
      )
      .pluck()
      .all(from_uid)

  /**
   * Finds a request in whatever state it is, or undefined.
   */
  request = (request_id: number) =>
    this.#service.db
      .prepare<[number], FriendRequest>('SELECT * FROM friend_requests WHERE request_id = ?')
      .get(request_id)

  /** Sent and received, the newest first. */
  requests = (uid: number) =>
    this.#service.db
      .prepare<[object], FriendRequest>(
        'SELECT * FROM friend_requests WHERE from_uid = @uid OR to_uid = @uid ORDER BY request_id DESC',
      )
      .all({ uid })

  /**
   * A count gives a row even when nothing waits, so the result is 0 and not undefined.
   */
  waiting = (uid: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT count(*) FROM friend_requests WHERE to_uid = ? AND status = 0')
      .pluck()
      .get(uid)!

  /**
   * Overwrites whatever status there was, so the caller has to check beforehand that the request
   * still waits.
   */
  decide = (request_id: number, status: 1 | 2) =>
    void this.#service.db
      .prepare('UPDATE friend_requests SET status = ? WHERE request_id = ?')
      .run(status, request_id)
}
