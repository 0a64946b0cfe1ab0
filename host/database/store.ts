import Database from 'better-sqlite3'
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { upgrade, versionOf } from './schema.ts'

type Values = Record<string, unknown>

/** A prepared statement that takes its `@names` from a record; what the record lacks is NULL. */
class Prepared {
  readonly #statement: Database.Statement<unknown[]>
  readonly #names: string[]
  constructor(db: Database.Database, sql: string) {
    // By place: SQLite's own binding by name would cost as much as the statement.
    this.#names = Array.from(sql.matchAll(/@(\w+)/g), ([, name]) => name!)
    this.#statement = db.prepare(sql.replace(/@\w+/g, '?'))
  }
  #bound = (values: Values) =>
    this.#names.map((name) => {
      const value = values[name] ?? null
      return typeof value === 'boolean' ? Number(value) : value
    })
  run = (values: Values = {}) => this.#statement.run(this.#bound(values))
  all = <T>(values: Values = {}) => this.#statement.all(this.#bound(values)) as T[]
  get = <T>(values: Values = {}) => this.#statement.get(this.#bound(values)) as T | undefined
}

/** One account's open file. */
export class Store {
  readonly #db: Database.Database
  readonly #prepared = new Map<string, Prepared>()
  #reader: Database.Database | undefined

  /** Opens the file and brings it up to date; creates it when it is missing. */
  constructor(readonly file: string) {
    mkdirSync(dirname(file), { recursive: true })
    this.#db = new Database(file)
    try {
      versionOf(this.#db)
      this.#db.pragma('journal_mode = WAL')
      // A confirmed write is on the disk, not only with the system, so that it survives a power cut too.
      this.#db.pragma('synchronous = FULL')
      this.#db.pragma('fullfsync = ON')
      this.#db.pragma('foreign_keys = ON')
      upgrade(this.#db)
    } catch (error) {
      this.#db.close()
      throw error
    }
  }

  sql(text: string): Prepared {
    let prepared = this.#prepared.get(text)
    if (!prepared) this.#prepared.set(text, (prepared = new Prepared(this.#db, text)))
    return prepared
  }

  /** All that `work` writes stays, or none of it. */
  together<T>(work: () => T): T {
    return this.#db.transaction(work).immediate()
  }

  /** A second connection to the same file that can't write. */
  get reader(): Database.Database {
    return (this.#reader ??= new Database(this.file, { readonly: true }))
  }

  close() {
    this.#reader?.close()
    this.#db.close()
  }
}

const codeOf = (error: unknown) => (error instanceof Database.SqliteError ? error.code : '')

/** The file itself is at fault: it is damaged, or no database at all. */
export const isDamage = (error: unknown) => /^SQLITE_(CORRUPT|NOTADB)/.test(codeOf(error))
/** The same while opening, where a failed statement means tables that no client of ours has made. */
export const isUnusable = (error: unknown) => isDamage(error) || codeOf(error) === 'SQLITE_ERROR'

/** Keeps a damaged file under another name, with the log that belongs to it. */
export function setAside(file: string) {
  const name = `${file.replace(/\.db$/, '')}.damaged-${Date.now()}.db`
  for (const part of ['', '-wal', '-shm']) if (existsSync(file + part)) renameSync(file + part, name + part)
  return name
}
