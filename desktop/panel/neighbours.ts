import { mkdirSync, readdirSync, rmSync, watch, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The panels of programs that run side by side stand one above the other, in the order in which they came. Each leaves
 * a file in a common folder whose name says how high it is, and hears when another one grows, shrinks or goes.
 */
export function openNeighbours(folder: string, changed: () => void, since = Date.now()) {
  const me = `${since}-${process.pid}-`
  let mine = ''
  const leave = () => rmSync(join(folder, mine), { force: true })
  attempt(() => {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    watch(folder, { persistent: false }, changed).on('error', () => {})
  })
  process.once('exit', () => mine && attempt(leave))
  return {
    /** Its height is 0 while nothing of it is on the screen. */
    stand: (height: number) =>
      attempt(() => {
        if (mine === me + height) return
        writeFileSync(join(folder, me + height), '')
        if (mine) leave()
        mine = me + height
      }),
    /** How much room those take that came before. */
    below: () =>
      (attempt(() => readdirSync(folder)) ?? [])
        .filter((name) => name < me)
        .map((name) => name.split('-').map(Number) as [since: number, pid: number, height: number])
        .reduce((sum, [, pid, height]) => sum + (isRunning(pid) ? height : 0), 0),
  }
}

/** Where nothing can be written down, such as on a full disk, a panel stands as if it were alone. */
function attempt<T>(act: () => T) {
  try {
    return act()
  } catch {
    return undefined
  }
}
/** Who was killed has left its file behind. */
const isRunning = (pid: number) => attempt(() => process.kill(pid, 0)) ?? false
