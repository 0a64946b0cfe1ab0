import Database from 'better-sqlite3'
import { existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'

/** Keeps a damaged state in a folder of its own, which it tells. Without it the company starts as on its first day. */
export function setDamagedAside(folder: string, file: string): string | undefined {
  if (!existsSync(join(folder, file)) || isWhole(join(folder, file))) return
  const aside = join(folder, `damaged-${Date.now()}`)
  const state = readdirSync(folder).filter((name) => name.startsWith(file) || name === 'files')
  mkdirSync(aside)
  for (const name of state) renameSync(join(folder, name), join(aside, name))
  console.error(`The state of the service was damaged. It is kept in ${aside}; the company starts anew.`)
  return aside
}

function isWhole(file: string): boolean {
  const db = new Database(file)
  try {
    return db.pragma('quick_check', { simple: true }) === 'ok'
  } catch (error) {
    if (error instanceof Database.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code)) return false
    throw error
  } finally {
    db.close()
  }
}
