import type { Database } from 'better-sqlite3'

/** How many steps of each module a state has seen. */
const SEEN = `CREATE TABLE IF NOT EXISTS schema_steps (module TEXT PRIMARY KEY, seen INTEGER NOT NULL) WITHOUT ROWID`

export type SchemaStep = string | (() => void)

/**
 * Brings the tables of a module to where this program expects them, from any earlier state:
 *
 *     service.steps('phrases', [
 *       `CREATE TABLE chat_phrases (id INTEGER PRIMARY KEY AUTOINCREMENT, content TEXT NOT NULL)`,
 *       `ALTER TABLE chat_phrases ADD COLUMN used INTEGER NOT NULL DEFAULT 0`,
 *     ])
 *
 * Each step runs once in the life of a state. Never change one that has been in use: add another to the end.
 * A function is for what SQL can't do, such as the records that a new company starts with.
 */
export function runSteps(db: Database, module: string, steps: readonly SchemaStep[]) {
  db.exec(SEEN)
  const seen = db
    .prepare<[string], { seen: number }>('SELECT seen FROM schema_steps WHERE module = ?')
    .get(module)
  const done = seen?.seen ?? 0
  if (done > steps.length)
    throw new Error(`The state comes from a newer version of the service (${module}); it is left as it is.`)
  if (done === steps.length) return
  // A table that is made anew is dropped for a moment, and must not take along what refers to it.
  db.pragma('foreign_keys = OFF')
  try {
    db.transaction(() => {
      for (const step of steps.slice(done)) {
        if (typeof step === 'string') db.exec(step)
        else step()
      }
      db.prepare('INSERT OR REPLACE INTO schema_steps VALUES (?, ?)').run(module, steps.length)
    }).immediate()
  } finally {
    db.pragma('foreign_keys = ON')
  }
}

/** For steps that take something over from a table that not every state has. */
export const hasTable = (db: Database, name: string) =>
  db.prepare<[string]>('SELECT 1 FROM sqlite_master WHERE name = ?').get(name) !== undefined
