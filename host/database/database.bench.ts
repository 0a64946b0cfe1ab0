/*
 * Sets up a test service with its conversations once and opens a second, plain connection to the
 * same file. For each store size it fills the message table up to that size, then times saving,
 * reading and listing through both ways in turn. The rows of all measurements are returned
 * together, each marked with the number of messages stored.
 */
import { database as ask } from '@bridge'
import Database from 'better-sqlite3'
import { rmSync } from 'node:fs'
import { inTurns } from '../../tests/in-turns.ts'
import { testService } from './testing.ts'

/** What the requests cost beside plain prepared statements on the same file, in a small and in a large store. */

const CONVERSATIONS = 2000
const PAGE = 50
const text = '今天下午三点开会，请带上上周的报表和你的意见。'
const person = { avatar: 'https://files.example/avatar/1.png', real_name: '王小明' }
const details = {
  ...person,
  name: '王小明',
  type: 1,
  content: text,
  file_info: {},
  quote_info: {},
  call_uids: '',
}

/**
 * Ids 1 to 9 are pinned to the top, which gives the sorting by top_status something to do.
 */
const session = (id: number) => ({
  ...person,
  id,
  type: 2,
  time: 1_700_000_000 + id,
  top_status: Number(id < 10),
  name: `项目群 ${id}`,
  des: text,
  members: JSON.stringify(Array.from({ length: 9 }, (_, uid) => ({ ...person, uid }))),
})

/** Spreads messages over the conversations, one in ten of them in the first. */
const fill = `
  WITH RECURSIVE ids (id) AS
    (SELECT ifnull(max(id), 0) + 1 FROM chat_messages UNION ALL SELECT id + 1 FROM ids WHERE id < @size)
  INSERT INTO chat_messages (id, group_id, uid, time, data, created_at, updated_at)
  SELECT id, iif(id % 10, 1 + id % ${CONVERSATIONS}, 1), id % 30, 1700000000 + id, @data, 0, 0 FROM ids`

/** The first call after the other connection has written finds its pages outdated, so the second one counts. */
const timed = (what: string, work: () => unknown) => () => {
  work()
  const start = performance.now()
  work()
  return { [what]: performance.now() - start }
}
const compare = (what: string, rounds: number, ours: () => unknown, plain: () => unknown) =>
  inTurns(rounds, { 'requests, ms': timed(what, ours), 'plain statements, ms': timed(what, plain) })

export default async function measure() {
  // The account's database must be chosen before anything is sent, and its file is the one opened
  // again below.
  const { ask: send, switchUserDatabase, closeDatabase, fileOf, folder } = testService()
  switchUserDatabase({ staff_account_id: 1 })
  send(
    ask.saveSessions,
    Array.from({ length: CONVERSATIONS }, (_, index) => session(index + 1)),
  )

  const db = new Database(fileOf(1))
  const insert = db.prepare(
    `INSERT OR REPLACE INTO chat_messages (id, group_id, uid, time, data, send_status, read_status,
       local_file_path, is_local_file, isMe, messages_type, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  const newest = db.prepare(
    `SELECT * FROM chat_messages WHERE group_id = '1' ORDER BY time DESC LIMIT ${PAGE}`,
  )
  const sessions = db.prepare(
    'SELECT * FROM chat_sessions WHERE customer_id = ? OR customer_id IS NULL ORDER BY top_status DESC, updated_at DESC',
  )
  // Far above the largest store size, so that the messages saved while measuring can be told from
  // the filled ones by their id.
  let last = 10_000_000
  // Each call makes new ids, starting at 10,000,001, so both the uncounted and the counted run
  // insert rows and never replace any.
  const page = () =>
    Array.from({ length: PAGE }, () => ({ id: ++last, group_id: 5, uid: 5, time: last, data: details }))

  const rows: object[] = []
  // The sizes must rise, because the filling goes on from the largest id: the second round adds
  // 5,001 to 500,000. Message 21 goes to conversation 22, message 20 to the first.
  for (const size of [5_000, 500_000]) {
    // Filling needs no durability, so it skips waiting for the disk. FULL is set again before
    // measuring, as plain commits should pay for it. The setting concerns this connection alone.
    db.pragma('synchronous = OFF')
    // Without this the largest id would lie above ten million after the first round, and the
    // filling would stop after a single row.
    db.prepare('DELETE FROM chat_messages WHERE id > 10000000').run()
    db.prepare(fill).run({ size, data: JSON.stringify(details) })
    // Moves the filled rows from the write-ahead log into the database file, so that the measured
    // reads don't have to search a huge log.
    db.pragma('wal_checkpoint(TRUNCATE)')
    db.pragma('synchronous = FULL')

    // One transaction for the page means one commit, not one for each of its 50 messages.
    const savePlainly = db.transaction((messages: ReturnType<typeof page>) => {
      for (const { id, group_id, uid, time, data } of messages)
        insert.run(
          id,
          String(group_id),
          uid,
          time,
          JSON.stringify(data),
          0,
          0,
          null,
          0,
          0,
          data.type,
          time,
          time,
        )
    })
    const measured = [
      await compare(
        `save a page of ${PAGE} messages`,
        300,
        () => send(ask.saveMessages, page()),
        () => savePlainly(page()),
      ),
      await compare(
        `read the newest ${PAGE} messages of a conversation`,
        300,
        () => send(ask.listMessages, { groupId: 1, limit: PAGE }),
        () => newest.all(),
      ),
      await compare(
        `list ${CONVERSATIONS} conversations`,
        40,
        () => send(ask.listSessions, 7),
        () => sessions.all(7),
      ),
    ]
    rows.push(...measured.flat().map((row) => ({ 'messages stored': size, ...row })))
  }
  // Both connections are closed before the folder goes, since Windows does not delete files that
  // are open.
  db.close()
  closeDatabase()
  rmSync(folder, { recursive: true })
  return rows
}
