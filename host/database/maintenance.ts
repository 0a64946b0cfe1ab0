import { database as ask } from '@bridge'
import type { Database } from 'better-sqlite3'
import { refusal, serve } from './frame.ts'
import { readApart } from './read-apart.ts'
import type { Store } from './store.ts'

interface Step {
  opcode: string
  p1: number
  p2: number
  p3: number
}

/** Places for rows that a statement keeps while it runs. */
const scratch = ['OpenEphemeral', 'OpenPseudo', 'OpenAutoindex', 'OpenDup', 'SorterOpen']

/**
 * Whether a page's own SQL only reads the store's tables. The wording proves nothing (there are comments,
 * WITH … DELETE, functions that are tables), so what counts is the program that SQLite makes of it: which
 * trees of which file it opens, and how. Only a SELECT is even compiled, as some pragmas act on that.
 */
function readsOwnTables(db: Database, sql: string, params: unknown[]) {
  if (!/^\s*(select|with)\b/i.test(sql)) return false
  const trees = db
    .prepare(`SELECT rootpage FROM sqlite_schema WHERE tbl_name NOT LIKE 'sqlite\\_%' ESCAPE '\\'`)
    .pluck()
    .all()
  const program = db.prepare(`EXPLAIN ${sql}`).all(...params) as Step[]
  return program.every(({ opcode, p1: file, p2, p3 }) => {
    if (opcode === 'Transaction') return file === 0 && p2 === 0
    if (opcode === 'OpenRead' || opcode === 'ReopenIdx') return p3 === 0 && trees.includes(p2)
    return !opcode.includes('Open') || scratch.includes(opcode)
  })
}

async function select({ file, reader }: Store, sql: string, params: unknown[] = []) {
  if (!readsOwnTables(reader, sql, params)) return refusal('只能查询本地数据库自己的表')
  return { data: await readApart<Record<string, unknown>>(file, sql, params) }
}

const tableNames = (store: Store) =>
  store
    .sql(
      `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY name`,
    )
    .all<{ name: string }>()

const count = (table: string, where = '') => `(SELECT count(*) FROM ${table} ${where})`

export const maintenance = [
  serve(ask.query, ({ store }, { sql, params }) => select(store, sql, params)),
  serve(ask.inspect, ({ store }, { action, sql }) => {
    const tables = tableNames(store)
    if (action === 'list-tables') return { data: tables }
    if (action !== 'table-info' && action !== 'table-data') return select(store, sql)
    if (!tables.some(({ name }) => name === sql)) return refusal(`没有名为“${sql}”的表`)
    return {
      data:
        action === 'table-info'
          ? store.sql('SELECT * FROM pragma_table_info(@table)').all({ table: sql })
          : store.sql(`SELECT * FROM "${sql}" ORDER BY rowid DESC LIMIT 100`).all(),
    }
  }),
  serve(ask.statistics, ({ store }) => ({
    data: store
      .sql(
        `SELECT ${count('file_cache')} AS totalFiles, ${count('open_history')} AS totalHistory,
           ${count('file_cache', 'WHERE is_cached = 1')} AS cachedFiles,
           (SELECT ifnull(sum(file_size), 0) FROM file_cache WHERE is_cached = 1) AS totalSize,
           ${count('chat_sessions')} AS chatSessions, ${count('chat_messages')} AS chatMessages`,
      )
      .get<ask.DatabaseStatistics>()!,
  })),
]
