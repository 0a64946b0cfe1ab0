import { setTimeout as pause } from 'node:timers/promises'
import { mayLoseEdits } from '../bridge/index.ts'
import { BrowserWindow } from '../desktop/index.ts'
import { handle } from './messages.ts'
import { askToLeave, holdsEdits, scriptOf } from './page-scripts.ts'
import { reveal, windowInstances } from './windows/registry.ts'

/** What people are writing in any window, which would be lost with it. */

/** A page that has hung or crashed can't be asked, nor saved from. */
const ANSWER_MS = 2000
const run = (window: BrowserWindow, script: () => unknown) =>
  window.webContents.executeJavaScript(scriptOf(script)).catch(() => undefined)

async function windowsWithEdits() {
  const windows = BrowserWindow.getAllWindows()
  const answers = await Promise.all(
    windows.map((window) =>
      Promise.race([run(window, holdsEdits), pause(ANSWER_MS, undefined, { ref: false })]),
    ),
  )
  return windows.filter((_, index) => answers[index] === true)
}
export const isSomebodyWriting = async () => (await windowsWithEdits()).length > 0

/** Asks once for all windows, where the person can answer: a window that locks the others stands before them. */
export async function mayLeaveAll(): Promise<boolean> {
  const edited = (await windowsWithEdits()).at(-1)
  if (!edited) return true
  const window = windowInstances.childWindows.findLast(({ modal }) => modal)?.window ?? edited
  reveal(window)
  return (await run(window, askToLeave)) === true
}

export const serveEdits = () => handle(mayLoseEdits, mayLeaveAll)
