import Database from 'better-sqlite3'
import { type ChildProcess, execFile } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { constants, setPriority } from 'node:os'
import { join } from 'node:path'

const DAMAGE = /SQLITE_(CORRUPT|NOTADB)/
export const isDamage = (error: unknown) => error instanceof Database.SqliteError && DAMAGE.test(error.code)

/** Nothing stops a running check; a process ends at once. */
const CHECK = `
  const db = new (require('better-sqlite3'))(process.argv[1], { readonly: true })
  process.stdout.write(db.pragma('quick_check(1)', { simple: true }))`

/**
 * The file that holds the state. A damaged one is kept in a folder of its own, and the company starts as on its first day.
 *
 * The larger it is, the longer it takes to read. So a start waits for that only after a crash or a power cut, or when
 * somebody has touched the file; where the service was ended, it is read while people work already.
 */
export function keepState(folder: string, file: string) {
  const path = join(folder, file)
  /** Only there while the service is off after a proper end: how that left the file. */
  const note = `${path}-left`
  const look = () => {
    const { size, mtime } = statSync(path)
    return `${size} ${mtime.toISOString()}`
  }
  const isThere = existsSync(path)
  const isAsLeft = isThere && existsSync(note) && readFileSync(note, 'utf8') === look()
  rmSync(note, { force: true })
  let reading: ChildProcess | undefined
  let isDamaged = false

  return {
    path,
    /** Where the state lies that was found damaged at this start. */
    setAside: isThere && !isAsLeft && !isWhole(path) ? setAside(folder, file) : undefined,

    /** Looks for damage if the start didn't. Whoever hears of it ends the service: the next start does the rest. */
    check(onDamage: () => void) {
      if (!isAsLeft) return
      // Where the database library is found.
      const options = { cwd: import.meta.dirname }
      reading = execFile(process.execPath, ['-e', CHECK, path], options, (_error, found, failure) => {
        isDamaged = found ? found !== 'ok' : DAMAGE.test(failure)
        if (!isDamaged) return
        console.error('The state of the service is damaged. The next start keeps it aside.')
        onDamage()
      })
      if (reading.pid) setPriority(reading.pid, constants.priority.PRIORITY_LOW)
    },

    /** The service ends, with all written. */
    leave() {
      reading?.kill('SIGKILL')
      if (!isDamaged) writeFileSync(note, look())
    },
  }
}
export type KeptState = ReturnType<typeof keepState>

function setAside(folder: string, file: string): string {
  const aside = join(folder, `damaged-${Date.now()}`)
  const state = readdirSync(folder).filter((name) => name.startsWith(file) || name === 'files')
  mkdirSync(aside)
  for (const name of state) renameSync(join(folder, name), join(aside, name))
  console.error(`The state of the service was damaged. It is kept in ${aside}; the company starts anew.`)
  return aside
}

function isWhole(path: string): boolean {
  const db = new Database(path)
  try {
    return db.pragma('quick_check(1)', { simple: true }) === 'ok'
  } catch (error) {
    if (isDamage(error)) return false
    throw error
  } finally {
    db.close()
  }
}
