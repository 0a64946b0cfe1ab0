/*
 * Plays sign-in, company switch and sign-out against a fake desktop runtime and a fake database.
 * Both write into one shared journal, so a test can compare the order of windows opening and
 * ending with that of database steps. Windows and session state are module-wide; they are reset
 * before each test, while the handlers are registered once. Tests speak as a page through tell and
 * then read the journal, the windows and what the pages heard.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  companySwitched,
  pendingJump,
  reinstalled,
  sessionEnded,
  signedIn,
  signedOut,
} from '../bridge/index.ts'
import { serveSession } from './session.ts'
import { state } from './state.ts'
import { BrowserWindow, journal, tell } from './testing/runtime.ts'
import { createTray } from './tray/tray.ts'
import { ingestTrayMessage } from './tray/unread.ts'
import { openChildWindow } from './windows/children.ts'
import { createLoginWindow } from './windows/factory.ts'
import { windowInstances } from './windows/registry.ts'

vi.mock('../desktop/index.ts', () => import('./testing/runtime.ts'))
// The factory is hoisted above the imports, so it fetches the journal itself; it is the same array
// that the tests read.
vi.mock('./database/index.ts', async () => {
  const { journal } = await import('./testing/runtime.ts')
  return {
    switchUserDatabase: ({ staff_account_id }: { staff_account_id: number }) => {
      // Account 666 plays a database that cannot be opened. It throws before it writes, so the
      // journal has no entry for it.
      if (staff_account_id === 666) throw new Error('disk full')
      journal.push(`database ${staff_account_id}`)
    },
    closeDatabase: () => journal.push('database closed'),
  }
})

/**
 * The page of the newest window: the sign-in window at the start of a test, the main window after
 * signIn.
 */
const last = () => BrowserWindow.all.at(-1)!.webContents
/**
 * Looked up at each call, since a new sign-in replaces the main window.
 */
const main = () => (windowInstances.main as unknown as BrowserWindow).webContents
const chat = { show_bb_type: 1, chat_id: 1, content: '在吗' }

serveSession()
createTray()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  BrowserWindow.all = []
  Object.assign(windowInstances, { main: null, login: null, childWindows: [] })
  Object.assign(state, { appUserSessionActive: false, trayMessages: [] })
  // Opened before the journal is emptied, so its own entry does not show up in the expectations.
  createLoginWindow()
  journal.length = 0
})

async function signIn(account = 1) {
  await tell(last(), signedIn, { staff_account_id: account, staff_name: '张三' })
}

describe('signing in', () => {
  it('opens the database before the main window, and closes the sign-in window after it', async () => {
    await signIn()
    expect(journal).toEqual(['database 1', 'open /', 'end /login'])
    expect(windowInstances.login).toBeNull()
  })

  it('handles one notice at a time', async () => {
    // Neither call waits for the other. The second notice arrives while the first is still
    // handled, and leaves only a warning.
    await Promise.all([signIn(), signIn()])
    expect(journal).toEqual(['database 1', 'open /', 'end /login'])
    expect(console.warn).toHaveBeenCalledOnce()
  })

  it('goes on without a database, and replaces an open main window', async () => {
    await signIn()
    journal.length = 0
    // This notice comes from the main window, which is the newest by now. The old one must end
    // before its successor opens, and the failed database stops neither.
    await signIn(666)
    expect(journal).toEqual(['end /', 'open /'])
    expect(BrowserWindow.all.filter((window) => !window.isDestroyed())).toHaveLength(1)
  })

  it('keeps the sign-in window when the session ends before the main window shows anything', async () => {
    const { emit } = BrowserWindow.prototype
    // Swaps the moment of first display for a sign-out: the page reports the end of its session,
    // and ready-to-show reaches no listener. Other events pass through to the real emit, which
    // needs its window as this.
    vi.spyOn(BrowserWindow.prototype, 'emit').mockImplementation(function (
      this: BrowserWindow,
      name,
      ...more
    ) {
      if (name !== 'ready-to-show') return emit.call(this, name, ...more)
      void tell(this.webContents, signedOut, { reason: 'no-session' })
      return true
    })
    await signIn()
    // Put back at once, or windows of later tests would also sign out when they are ready.
    vi.mocked(BrowserWindow.prototype.emit).mockRestore()
    expect(journal).toEqual(expect.arrayContaining(['open /', 'end /']))
    expect(BrowserWindow.all.filter((window) => !window.isDestroyed())).toHaveLength(1)
    expect(windowInstances.login).not.toBeNull()
  })

  it('starts with an empty tray', async () => {
    await signIn()
    ingestTrayMessage(chat)
    expect(state.trayMessages).toHaveLength(1)
    // Even the same account begins with an empty tray.
    await signIn()
    expect(state.trayMessages).toEqual([])
  })
})

describe('switching the company', () => {
  const jump = { id: 6, customer_id: 2 }

  it('reloads the main page and hands the jump over after the load', async () => {
    await signIn()
    main().loaded()
    openChildWindow({ componentName: 'Join' })
    ingestTrayMessage(chat)
    journal.length = 0
    await tell(last(), companySwitched, { staff_account_id: 1, pendingTrayJump: jump })
    // The first check leaves the order open; the next one demands that the reload comes last,
    // after the database is switched.
    expect(journal).toEqual(expect.arrayContaining(['end Join', 'database 1', 'reload /']))
    expect(journal.at(-1)).toBe('reload /')
    // Unlike a new sign-in, a switch keeps the messages in the tray.
    expect(state.trayMessages).toHaveLength(1)
    main().loaded()
    // The jump follows 400 ms after the load: nothing at 399, and one more millisecond brings it.
    vi.advanceTimersByTime(399)
    expect(main().heard(pendingJump)).toEqual([])
    vi.advanceTimersByTime(1)
    expect(main().heard(pendingJump)).toEqual([jump])
  })

  it('only switches the database when there is no main window', async () => {
    await tell(last(), companySwitched, { staff_account_id: 1 })
    expect(journal).toEqual(['database 1'])
  })
})

describe('signing out', () => {
  it('tells the page, shows the sign-in window, ends all others and closes the database', async () => {
    await signIn()
    ingestTrayMessage(chat)
    // Held from before the sign-out, because the registry need not point to this window
    // afterwards.
    const page = main()
    openChildWindow({ componentName: 'QrCode' })
    journal.length = 0
    await tell(page, signedOut, {})
    expect(page.heard(sessionEnded)).toHaveLength(1)
    // The tray popup may end at any point, so its entry is left out. The rest is strict: the
    // sign-in window opens before the others end, and the database closes last.
    expect(journal.filter((entry) => entry !== 'end /message-window')).toEqual([
      'open /login',
      'end /',
      'end QrCode',
      'database closed',
    ])
    expect(state).toMatchObject({ appUserSessionActive: false, trayMessages: [] })
  })

  it('shows one sign-in window, however many pages report the end', async () => {
    await signIn()
    await tell(main(), signedOut, { reason: 'kicked' })
    // The second report comes from the newest window, after the first has been dealt with, and
    // must not leave another window open.
    await tell(last(), signedOut, { reason: 'kicked' })
    expect(BrowserWindow.all.filter((window) => !window.isDestroyed())).toHaveLength(1)
  })
})

// The flag is used up by the first load, so the second load of the same page brings no further
// notice.
it('tells a new installation to the first page that loads, once', () => {
  state.needClearStorageOnReinstall = true
  last().loaded()
  last().loaded()
  expect(last().heard(reinstalled)).toHaveLength(1)
})
