/*
 * Appends session events as lines of JSON to a log in the user data folder, and lets pages add
 * events or open that folder. Both kinds of event pass through one function, which adds the state
 * of windows, session and tray. The folder is created on demand, so nothing has to be prepared
 * first.
 */
import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { diagnosticEvent, openDiagnosticLog } from '../../bridge/index.ts'
import { app, shell } from '../../desktop/index.ts'
import { answer } from '../answer.ts'
import { handle, on } from '../messages.ts'
import { state } from '../state.ts'
import { loginWindow, mainWindow } from '../windows/registry.ts'

/**
 * Added before `toISOString`, which writes UTC: time 0 becomes `1970-01-01 08:00:00.000`.
 */
const HOURS_8 = 8 * 3600_000

/** Beijing time, whatever the machine's own zone is. */
export const toBeijingTs = (time: number) =>
  new Date(time + HOURS_8).toISOString().slice(0, 23).replace('T', ' ')

function logFile() {
  const dir = join(app.getPath('userData'), 'logs')
  mkdirSync(dir, { recursive: true })
  return { dir, file: join(dir, 'session-debug.log') }
}

/** One line about the session, so that a sign-out nobody asked for can be traced afterwards. Never throws. */
export function appendSessionDebugLog(event: string, fields: Record<string, unknown> = {}) {
  try {
    const line = {
      ts: toBeijingTs(Date.now()),
      event,
      hasMain: Boolean(mainWindow()),
      hasLogin: Boolean(loginWindow()),
      appUserSessionActive: state.appUserSessionActive,
      trayUnread: state.trayMessages.length,
      ...fields,
    }
    // `event` is set again because `fields` may carry one of its own.
    appendFileSync(logFile().file, `${JSON.stringify({ ...line, event })}\n`)
    console.log(`[session] ${event}`)
  } catch (error) {
    console.warn('appendSessionDebugLog 失败:', error)
  }
}

export function serveDiagnosticLog() {
  // `senderId` comes last so that a page can't supply its own.
  on(diagnosticEvent, ({ event = 'renderer', ...fields }, sender) =>
    appendSessionDebugLog(event, { ...fields, senderId: sender.id }),
  )
  handle(openDiagnosticLog, () =>
    answer(async () => {
      const { dir, file } = logFile()
      // Creates the log if it is missing and changes nothing otherwise.
      appendFileSync(file, '')
      const error = await shell.openPath(dir)
      if (error) throw new Error(error)
      return { dir, file }
    }),
  )
}
