import { database as ask } from '@bridge'
import Database from 'better-sqlite3'
import { rmSync } from 'node:fs'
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

/** Medians of both, taken in turns so that both meet the same disk. */
function compare(ours: () => unknown, plain: () => unknown, times: number) {
  const taken: [number[], number[]] = [[], []]
  for (let round = 0; round < times; round++)
    for (const [side, work] of [ours, plain].entries()) {
      work() // The first call after the other connection has written finds its pages outdated.
      const start = performance.now()
      work()
      taken[side]!.push(performance.now() - start)
    }
  const [ms, plainMs] = taken.map((list) => list.sort((a, b) => a - b)[times >> 1]!)
  return { ms: ms!, plainMs: plainMs! }
}

export default function measure() {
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
  let last = 10_000_000
  const page = () =>
    Array.from({ length: PAGE }, () => ({ id: ++last, group_id: 5, uid: 5, time: last, data: details }))

  const rows = [5_000, 500_000].flatMap((size) => {
    db.pragma('synchronous = OFF')
    db.prepare('DELETE FROM chat_messages WHERE id > 10000000').run()
    db.prepare(fill).run({ size, data: JSON.stringify(details) })
    db.pragma('wal_checkpoint(TRUNCATE)')
    db.pragma('synchronous = FULL')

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
    return [
      {
        what: `save a page of ${PAGE} messages`,
        ...compare(
          () => send(ask.saveMessages, page()),
          () => savePlainly(page()),
          300,
        ),
      },
      {
        what: `read the newest ${PAGE} messages of a conversation`,
        ...compare(
          () => send(ask.listMessages, { groupId: 1, limit: PAGE }),
          () => newest.all(),
          300,
        ),
      },
      {
        what: `list ${CONVERSATIONS} conversations`,
        ...compare(
          () => send(ask.listSessions, 7),
          () => sessions.all(7),
          40,
        ),
      },
    ].map((row) => ({ ...row, size, times: row.ms / row.plainMs }))
  })
  db.close()
  closeDatabase()
  rmSync(folder, { recursive: true })
  return rows
}
