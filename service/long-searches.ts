import type { Database } from 'better-sqlite3'

/** What grows with every day of a company. */
const GROWING =
  'absences|approvals|approval_comments|approval_copies|approval_flows|approval_places|approval_steps|changed_shifts|' +
  'chat_messages|clockings|file_log|journals|journal_comments|journal_readers|notices|pay_slips'
const NAMED = new RegExp(`\\b(${GROWING})\\b(?: AS)?(?: (\\w+))?`, 'g')

/** How the database finds what a query asks for, step by step. */
export const planOf = (db: Pick<Database, 'prepare'>, sql: string) =>
  db
    .prepare<[], { detail: string }>(`EXPLAIN QUERY PLAN ${sql.replace(/\?|@\w+/g, '1')}`)
    .all()
    .map(({ detail }) => detail)

const known = new Set<string>()

/**
 * Does something in which nobody may look for a thing by going through all that was ever stored. Companies in tests are
 * too young to notice how long that takes.
 */
export function withoutLongSearches<T>(db: Database, work: () => T): T {
  const { prepare } = db
  const isPartial = prepare('SELECT partial FROM pragma_index_list(?) WHERE name = ?').pluck()

  function check(sql: string) {
    const tables = new Map(
      [...sql.matchAll(NAMED)].flatMap(([, table, alias = table]) => [
        [table, table],
        [alias, table],
      ]),
    )
    if (!tables.size) return
    for (const detail of planOf({ prepare }, sql)) {
      const [, name = '', index] = /^SCAN (\w+)(?: USING .*INDEX (\w+))?/.exec(detail) ?? []
      const table = tables.get(name)
      if (table && !(index && isPartial.get(table, index))) throw new Error(`This reads all ${table}: ${sql}`)
    }
  }
  db.prepare = ((sql: string) => {
    if (!known.has(sql)) check(sql)
    known.add(sql)
    return prepare(sql)
  }) as typeof prepare
  try {
    return work()
  } finally {
    db.prepare = prepare
  }
}
