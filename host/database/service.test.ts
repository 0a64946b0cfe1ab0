/*
 * Runs the database service on real files in temporary folders and checks what a page would get
 * back. Requests go through the handlers the service registered, so a case covers the path from
 * sign-in through the open store to the reply. Where a case ages or damages an account's database,
 * it does so before the sign-in or after closing, then signs in to see what the service makes of
 * it. Notices to pages gather in `pushed`, which shows both their content and that one is
 * delivered once.
 */
import { database as ask } from '@bridge'
import Database from 'better-sqlite3'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { readApart } from './read-apart.ts'
import { testService } from './testing.ts'

const closed = { success: false, error: '数据库未初始化' }
/**
 * A higher id also means a later time: id 2 gets 1700000002. All share group 77, so one listing
 * finds them.
 */
const message = (id: number, text = `message ${id}`) => ({
  id,
  group_id: 77,
  uid: 5,
  time: 1_700_000_000 + id,
  data: { type: 1, content: text },
})

// The service logs the failures these cases provoke. `void` matters: vitest takes a function
// returned from `beforeEach` for a cleanup, and the spy is a function.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

/** Makes an account's file by hand, as some other client would have left it. */
function leaveFile(file: string, work: (db: Database.Database) => void) {
  // No sign-in has made the account's folder yet, and opening a database creates a missing file
  // but not a missing folder.
  mkdirSync(dirname(file), { recursive: true })
  const db = new Database(file)
  work(db)
  db.close()
}
/**
 * Names starting with `sqlite` are left out because SQLite adds such tables and indexes itself,
 * for instance for a UNIQUE column.
 */
const tablesOf = (file: string) => {
  const db = new Database(file, { readonly: true })
  const names = db.prepare(`SELECT type, name FROM sqlite_schema WHERE name NOT LIKE 'sqlite%'`).all()
  db.close()
  return names as { type: string; name: string }[]
}

describe('an account and its file', () => {
  it('refuses every request until somebody signs in, and after the sign-out', () => {
    const { ask: send, switchUserDatabase, closeDatabase, handlers, fileOf } = testService()
    // An undefined payload is enough here: the service looks for an open store before the
    // request's own code sees the payload.
    for (const handler of handlers.values())
      expect(handler({ sender: { send() {} } }, undefined)).toEqual(closed)
    switchUserDatabase({ staff_account_id: 12 })
    expect(send(ask.listWords)).toEqual({ success: true, data: [] })
    send(ask.query, { sql: 'SELECT 1' })
    closeDatabase()
    expect(send(ask.listWords)).toEqual(closed)
    // Its log goes with the last connection.
    expect(readdirSync(dirname(fileOf(12)))).toEqual(['local-data.db'])
  })

  it('creates the whole schema at the first sign-in', () => {
    const { switchUserDatabase, closeDatabase, fileOf } = testService()
    // A string of digits serves as well as a number: both lead to the folder `users/12`.
    switchUserDatabase({ staff_account_id: '12' })
    closeDatabase()
    const kinds = tablesOf(fileOf(12)).map(({ type }) => type)
    // Whoever adds a table or a named index to the schema has to raise these numbers.
    expect([
      kinds.filter((kind) => kind === 'table'),
      kinds.filter((kind) => kind === 'index'),
    ]).toMatchObject([{ length: 8 }, { length: 13 }])
  })

  it('shows an account nothing of another, and each its own again', () => {
    const { ask: send, switchUserDatabase } = testService()
    switchUserDatabase({ staff_account_id: 1 })
    send(ask.saveMessage, message(1))
    switchUserDatabase({ staff_account_id: 2 })
    expect(send(ask.listMessages, { groupId: 77 }).data).toEqual([])
    // Coming back opens a new store on the file, so the row found next was read from disk and not
    // kept in memory.
    switchUserDatabase({ staff_account_id: 1 })
    expect(send(ask.listMessages, { groupId: 77 }).data).toHaveLength(1)
  })

  // The id becomes a folder name, so only digits pass. Undefined and null turn into an empty
  // string, and 1e30 into `1e+30`, which fails on its letter and sign.
  it.each([undefined, null, '', '../2', '2/../3', ' 2', '2.5', -2, 1e30])(
    'opens nothing for the account id %j and leaves what is open',
    (staff_account_id) => {
      const { ask: send, switchUserDatabase, folder } = testService()
      switchUserDatabase({ staff_account_id: 1 })
      // The id is checked before the open database is closed; the other way round, a bad id would
      // sign account 1 out.
      expect(() => switchUserDatabase({ staff_account_id })).toThrow('必须提供有效的用户ID')
      expect(send(ask.listWords).success).toBe(true)
      expect(readdirSync(`${folder}/users`)).toEqual(['1'])
    },
  )

  it('has neither file nor identity open after an opening that failed', () => {
    const { ask: send, switchUserDatabase, folder } = testService()
    switchUserDatabase({ staff_account_id: 1 })
    // Creating the account's folder fails on this file with an error that is not SQLite's, so it
    // is thrown on instead of being treated as a damaged database.
    writeFileSync(`${folder}/users/2`, 'a file where the folder should be')
    expect(() => switchUserDatabase({ staff_account_id: 2 })).toThrow()
    // Account 1 was closed before the opening of 2 was tried, so a page can't go on reading the
    // previous account's data.
    expect(send(ask.listWords)).toEqual(closed)
  })
})

describe('files of other times', () => {
  it('brings an old file up to date and keeps its rows, with times in seconds', () => {
    const { ask: send, switchUserDatabase, fileOf } = testService()
    // This table lacks the recall columns, and its second row has its time in milliseconds:
    // 1700000001234 has to come out as 1700000001, while 1700000000 stays as it is.
    leaveFile(fileOf(1), (db) =>
      db.exec(`
        CREATE TABLE chat_messages (id INTEGER PRIMARY KEY, group_id TEXT NOT NULL, uid INTEGER NOT NULL,
          time INTEGER NOT NULL, data TEXT NOT NULL, send_status INTEGER DEFAULT 0,
          read_status INTEGER DEFAULT 0, local_file_path TEXT, is_local_file INTEGER DEFAULT 0,
          isMe INTEGER DEFAULT 0, messages_type INTEGER DEFAULT 1, created_at INTEGER, updated_at INTEGER);
        CREATE INDEX idx_messages_group ON chat_messages (group_id);
        INSERT INTO chat_messages (id, group_id, uid, time, data)
          VALUES (1, '77', 5, 1700000000, '{}'), (2, '77', 5, 1700000001234, '{}');`),
    )
    // The second round opens the file that the first has already upgraded: no time may be
    // shortened twice and no column added again.
    for (let start = 0; start < 2; start++) {
      switchUserDatabase({ staff_account_id: 1 })
      expect(send(ask.listMessages, { groupId: 77 }).data).toMatchObject([
        { id: 2, time: 1_700_000_001, is_recalled: 0, recall_time: null },
        { id: 1, time: 1_700_000_000 },
      ])
    }
  })

  it('leaves a newer file as it is and tells the next page', () => {
    const { ask: send, switchUserDatabase, fileOf, pushed, folder } = testService()
    leaveFile(fileOf(1), (db) => db.exec('CREATE TABLE of_the_future (id); PRAGMA user_version = 999'))
    const before = readFileSync(fileOf(1))
    expect(() => switchUserDatabase({ staff_account_id: 1 })).toThrow('更高版本')
    // The version is read before the journal mode is set, because the switch to WAL alone would
    // already change bytes in the file's header.
    expect(readFileSync(fileOf(1)).equals(before)).toBe(true)
    expect(readdirSync(`${folder}/users/1`)).toEqual(['local-data.db'])
    // The elements are evaluated in order, so both requests have run when `pushed` is compared:
    // the first takes the notice along and the second finds none left.
    expect([send(ask.listWords), send(ask.listWords), pushed]).toEqual([
      closed,
      closed,
      [[ask.databaseNotice.name, 'newer']],
    ])
  })
})

describe('a damaged file', () => {
  // The pattern ends in `.db`, so a log set aside along with the file, `….db-wal`, is not counted
  // as a second one.
  const aside = (folder: string) =>
    readdirSync(`${folder}/users/1`).filter((name) => /damaged-\d+\.db$/.test(name))

  // The first file fails on its header. The second keeps a valid header but is shorter than its
  // contents need, so it passes for a database until more is read.
  it.each([
    ['holds something else', (file: string) => writeFileSync(file, 'no database at all '.repeat(400))],
    ['was cut short', (file: string) => writeFileSync(file, readFileSync(file).subarray(0, 9000))],
    [
      'has tables that are not ours',
      (file: string) => {
        // SQLite takes an empty file for an empty database, so the foreign table can be created
        // without meeting the existing one. The result is a sound file on which the upgrade's
        // statements fail; that counts as unusable during opening only, not for later requests.
        writeFileSync(file, '')
        leaveFile(file, (db) => db.exec('CREATE TABLE chat_messages (something_else)'))
      },
    ],
  ])('is set aside when it %s, and a new one says so', (_what, damage) => {
    const { ask: send, switchUserDatabase, closeDatabase, fileOf, folder, pushed } = testService()
    switchUserDatabase({ staff_account_id: 1 })
    send(ask.saveMessage, message(1))
    // Closing the last connection moves the log into the file. Otherwise intact pages could remain
    // in the log, and the damage would not be complete.
    closeDatabase()
    damage(fileOf(1))
    const damaged = readFileSync(fileOf(1))

    switchUserDatabase({ staff_account_id: 1 })
    expect(send(ask.saveMessage, message(2)).success).toBe(true)
    expect(pushed).toEqual([[ask.databaseNotice.name, 'renewed']])
    const [kept] = aside(folder)
    // All but the header, which says how the file was opened last.
    expect(readFileSync(`${folder}/users/1/${kept}`).subarray(100).equals(damaged.subarray(100))).toBe(true)
    // The replacement opens like any sound file, without a second notice. Message 1 stays behind
    // in the file set aside.
    switchUserDatabase({ staff_account_id: 1 })
    expect(send(ask.listMessages, { groupId: 77 }).data).toMatchObject([{ id: 2 }])
    expect(pushed).toHaveLength(1)
  })

  it('is replaced while the client runs when the damage shows only then', () => {
    const { ask: send, switchUserDatabase, closeDatabase, fileOf, folder, pushed } = testService()
    switchUserDatabase({ staff_account_id: 1, staff_id: 3, customer_id: 4 })
    // 500 texts of 500 characters come to at least 250000 bytes, far more than the schema needs,
    // so the second half of the file holds no part that the opening depends on.
    send(
      ask.saveMessages,
      Array.from({ length: 500 }, (_, id) => message(id + 1, 'x'.repeat(500))),
    )
    closeDatabase()
    const bytes = readFileSync(fileOf(1))
    // The schema stands in the first pages; the rows come after it.
    bytes.fill(0xff, bytes.length / 2)
    writeFileSync(fileOf(1), bytes)

    switchUserDatabase({ staff_account_id: 1, staff_id: 3, customer_id: 4 })
    // The limit makes the query read all rows and so reach the damage. This request still fails,
    // but the store is exchanged before its reply returns, so the notice goes out along with it.
    expect(send(ask.listMessages, { groupId: 77, limit: 500 })).toMatchObject({ success: false })
    expect(pushed).toEqual([[ask.databaseNotice.name, 'renewed']])
    expect(aside(folder)).toHaveLength(1)
    // The new file serves the next request without another sign-in.
    expect(send(ask.saveFileRecord, { id: 'a', url: 'u', fileName: 'n' }).success).toBe(true)
    // Only the store is exchanged; the identity given at sign-in is carried over, as strings: 3 is
    // saved as `3`.
    expect(send(ask.getFileRecord, 'a').data).toMatchObject({ staff_id: '3', customer_id: '4' })
  })
})

describe("a page's own query", () => {
  // Leaves account 1 open and account 2 closed, with a row in the same table of each, so a query
  // that reached the wrong file would have something to show.
  const secret = () => {
    const { fileOf, ...service } = testService()
    service.switchUserDatabase({ staff_account_id: 2 })
    service.ask(ask.setConfig, { key: 'secret', value: 'of account 2' })
    service.switchUserDatabase({ staff_account_id: 1 })
    service.ask(ask.setConfig, { key: 'version', value: '7' })
    return { ...service, own: fileOf(1), other: fileOf(2) }
  }

  // Lower case, a `WITH` and a compound select must all pass. In the last one the join on 0 gives
  // no rows, so the single 7 comes from the part after `UNION`.
  it.each([
    ['SELECT value FROM forbidden_words_config WHERE key = ?', ['version']],
    [
      'with own as (select * from forbidden_words_config) select value from own where id in (select id from own)',
    ],
    [
      'SELECT value FROM forbidden_words_config JOIN chat_messages ON 0 UNION SELECT value FROM forbidden_words_config',
    ],
  ])('may read: %s', async (sql, params = []) => {
    expect(await secret().ask(ask.query, { sql, params })).toEqual({ success: true, data: [{ value: '7' }] })
  })

  it.each([
    `DELETE FROM forbidden_words_config`,
    `DELETE FROM forbidden_words_config RETURNING *`,
    `WITH gone AS (SELECT 1) DELETE FROM forbidden_words_config RETURNING *`,
    `/* SELECT */ UPDATE forbidden_words_config SET value = 1 RETURNING *`,
    `SELECT 1; DELETE FROM forbidden_words_config`,
    `ATTACH '$other' AS other`,
    `SELECT * FROM other.forbidden_words_config`,
    `VACUUM INTO '$other.copy'`,
    `PRAGMA query_only = OFF`,
    `EXPLAIN PRAGMA foreign_keys = OFF`,
    `SELECT file FROM pragma_database_list`,
    `SELECT * FROM forbidden_words_config, pragma_database_list`,
    `SELECT value FROM forbidden_words_config WHERE id IN (SELECT seq FROM pragma_database_list)`,
    `SELECT sql FROM sqlite_schema`,
    `SELECT (SELECT count(*) FROM sqlite_schema) FROM forbidden_words_config`,
    `SELECT * FROM dbstat`,
    `SELECT load_extension('$other')`,
    `CREATE TEMP TABLE t AS SELECT 1`,
    `BEGIN`,
  ])('may not: %s', async (text) => {
    const { ask: send, other } = secret()
    // `replace` with a string exchanges the first occurrence only, which is enough as no text
    // names `$other` twice.
    const sql = text.replace('$other', other)
    const refused = { success: false, error: expect.any(String) as string }
    expect([await send(ask.query, { sql }), await send(ask.inspect, { sql })]).toMatchObject([
      refused,
      refused,
    ])
    expect(send(ask.getConfig, 'version').data).toEqual({ value: '7' })
    expect(existsSync(`${other}.copy`)).toBe(false)
    // A lock left behind by a refused statement would make this write fail.
    expect(send(ask.saveWords, ['still writes']).success).toBe(true)
  })

  it('is stopped when it never ends', async () => {
    // The count needs the end of a recursion that has none, so not even a first row comes back;
    // only a limit from outside can end it.
    const endless = 'WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT count(*) FROM n'
    await expect(readApart(secret().own, endless, [], 1000)).rejects.toThrow('查询时间过长')
  })
})
