import { appendFileSync, readFileSync, writeFileSync } from 'node:fs'
import { stat, utimes } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import { app } from '../../desktop/index.ts'

/**
 * What the client itself has put into the file cache, with the size and time that it had then: a file that has others by
 * now was saved by somebody, and is his.
 */

export const fileCache = () => join(app.getPath('userData'), 'file_cache')
const register = () => join(app.getPath('userData'), 'received-files.txt')
/** The folder may be moved. */
const nameOf = (path: string) => relative(fileCache(), path)
const lineOf = ([name, state]: [name: string, state: string]) => `${state}\t${name}\n`

let known: Map<string, string> | undefined
function received() {
  if (known) return known
  known = new Map()
  try {
    for (const line of readFileSync(register(), 'utf8').split('\n')) {
      const [state, name] = line.split('\t')
      if (name) known.set(name, state!)
    }
  } catch {
    // Nothing was received yet.
  }
  return known
}

const stateOf = async (path: string) => {
  const { size, mtimeMs } = await stat(path)
  return `${size} ${mtimeMs}`
}

/** `isOurs`: nobody has saved it yet. */
export async function noteReceived(path: string, isOurs = true) {
  // A full and even second that is over: where times are coarse, too, whoever saves the file gives it another one.
  const time = Math.floor(Date.now() / 2000) * 2 - 2
  if (isOurs) await utimes(path, time, time)
  const entry: [string, string] = [nameOf(path), isOurs ? await stateOf(path) : 'saved']
  received().set(...entry)
  appendFileSync(register(), lineOf(entry))
}

/** Whether it came whole, whatever somebody has made of it since. */
export const isReceived = (path: string) => received().has(nameOf(path))

/** Whether nobody has saved it. */
export async function isAsReceived(path: string) {
  const state = received().get(nameOf(path))
  if (state) return state === (await stateOf(path))
  // Earlier versions wrote nothing down. Pictures have no name of their own, films and sounds are only played, and documents
  // are still write-protected.
  const isNameless = dirname(path) === fileCache() && /^[0-9a-f]{32}\./.test(basename(path))
  const isOnlySeen = isNameless || /\.(mp4|m4v|mov|webm|avi|mkv|wmv|mp3|m4a|wav|ogg|amr)$/i.test(path)
  return (isOnlySeen && !(await wasSavedLater(path))) || ((await stat(path)).mode & 0o222) === 0
}

/** What can be told of a copy without a note: nothing takes that long to arrive. */
export async function wasSavedLater(path: string) {
  const { birthtimeMs, mtimeMs } = await stat(path)
  return mtimeMs - birthtimeMs > 10 * 60_000
}

export function forgetReceived(paths: readonly string[]) {
  for (const path of paths) received().delete(nameOf(path))
  writeFileSync(register(), [...received()].map(lineOf).join(''))
}
