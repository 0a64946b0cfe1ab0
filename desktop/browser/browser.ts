import { join } from 'node:path'
import { program, userDataFolder } from '../program.ts'
import type { Rectangle } from '../screen.ts'
import { Connection, type BrowserEvent } from './connection.ts'
import { prepareDataFolder } from './data-folder.ts'
import { watchDownload } from './downloads.ts'
import { lock, type SecondStart } from './instance.ts'
import { guardFrame, Page } from './page.ts'
import { startBrowser, type BrowserProcess } from './process.ts'
import { writeStored } from './stored.ts'
import { expectWindow, forgetWindows, nextWindow } from './window-manager.ts'

/** The program's first window, which the browser opens while the rest of the program still loads. */
export interface FirstWindow {
  url: string
  preload?: string
  width: number
  height: number
}

/** Only a browser that hangs takes this long. A busy one must not be cut off: pages would lose what they stored last. */
const END_MS = 15_000
/** How long the browser may need to write down what the last window stored. */
const WRITING_MS = 300
/** After this, a first page that has loaded has nothing to show. */
const BLANK_MS = 2000

/** A page that takes longer to open another window is stuck. */
const OPENING_MS = 2000

let process_: BrowserProcess | undefined
let connection: Connection | undefined
let hadWindow = false
/** A browser has died before this one. */
let hasLost = false
let ending = false
let ended: Promise<void> | undefined
let isFirstInstance: boolean | undefined
let firstPage: Page | undefined
let settle = () => {}
const sessions = new Map<string, Page>()
/** Pages whose windows are being opened, each with the page that opens it. */
let awaited: { page: Page; opener?: string }[] = []

function expect(page: Page) {
  void page.managed.then(expectWindow(process_!.pid, page.takesKeyboard))
}

export const browser = {
  onSecondStart: (_start: SecondStart) => {},
  /** The first window shows its page, or never will. What can wait until then should. */
  settled: new Promise<void>((resolve) => (settle = resolve)),
  /** The page that opens the others, when it is there: it is never busy. */
  opener: undefined as Page | undefined,
  /** Opens a window that stays: without one, the browser ends, and with it the way to open another. */
  keepAlive: async () => {},
  /** The browser ended without being asked to, or before it had a window. */
  onLost: (_hadWindow: boolean, _endPages: () => void): void => process.exit(1),

  get pages() {
    return [...sessions.values()]
  },

  /** Takes the user-data folder for this process; false when another one has it. */
  claim(): boolean {
    return (isFirstInstance ??= orEnd(() => {
      prepareDataFolder(userDataFolder())
      return lock(userDataFolder(), (start) => browser.onSecondStart(start))
    }))
  },

  start(first?: FirstWindow, more: string[] = []) {
    if (process_ || !browser.claim()) return
    hadWindow = false
    const url = first?.url ?? 'data:text/html,'
    const size = first ? [`--window-size=${first.width},${first.height}`] : []
    process_ = orEnd(() =>
      startBrowser(join(userDataFolder(), 'browser'), [...more, ...size, `--app=${url}`]),
    )
    if (!hasLost) writeStored(join(userDataFolder(), 'browser/stored.json'), process_.followsKilled)
    connection = new Connection(process_.output, process_.input, receive, () => {
      const pages = browser.pages
      sessions.clear()
      awaited = []
      browser.opener = undefined
      if (ending) return pages.forEach((page) => page.end())
      if (!hadWindow) console.error(`The browser does not start.\n${process_?.said()}`)
      process_ = connection = undefined
      hasLost = true
      forgetWindows()
      browser.onLost(hadWindow, () => pages.forEach((page) => page.end()))
    })
    firstPage = new Page(url, first?.preload)
    firstPage.restores = hasLost || process_.followsKilled
    const { restored } = process_
    firstPage.once('restored', () => setTimeout(restored, WRITING_MS).unref())
    awaited.push({ page: firstPage })
    expect(firstPage)
    for (const event of ['drawn', 'failed', 'gone'] as const) firstPage.once(event, settle)
    firstPage.once('loaded', () => setTimeout(settle, BLANK_MS).unref())
    connection
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }, { exclude: true }],
      })
      // Its end is told above.
      .catch(() => {})
  },

  /** Hands the first window over to the program, once. */
  takeFirst(preload?: string): Page | undefined {
    const page = firstPage
    firstPage = undefined
    if (page && page.preload !== preload) page.changePreload(preload)
    return page
  },

  /** Opens a window of its own for the page, without tabs and address bar. */
  async open(page: Page, { x, y, width, height }: Partial<Rectangle>) {
    const place = Object.entries({ left: x, top: y, width, height })
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => `${name}=${value}`)
    const features = ['popup', 'noopener', ...place].join(',')
    const script = `void open(${JSON.stringify(page.url)}, '', '${features}')`
    expect(page)
    while (!page.attached) {
      const opener = await readyPage()
      const opening = { page, opener: opener.targetId }
      awaited.push(opening)
      try {
        await opener.run(script, true)
        await page.opened
      } catch {
        // The page went away before it had done this, and leaves it to the next one.
        awaited = awaited.filter((other) => other !== opening)
      }
    }
  },

  async close(page: Page) {
    if (page.closed || page.closing) return
    if (!ending && browser.pages.every((other) => other === page)) await browser.keepAlive()
    // A window that is still being opened can't be closed yet, and would be lost with the page that opens it.
    await page.opened
    const { targetId } = page
    const opening = awaited.filter(({ opener }) => opener === targetId).map((other) => other.page.opened)
    await Promise.race([Promise.all(opening), new Promise((resolve) => setTimeout(resolve, OPENING_MS))])
    page.closing = true
    await connection?.send('Target.closeTarget', { targetId }).catch(() => {})
  },

  send: ((...call) =>
    connection
      ? connection.send(...call)
      : Promise.reject(new Error('The browser is not running'))) as Connection['send'],

  /** Lets the browser write down what pages stored, and ends it. Whoever asks again waits for the same end. */
  end: () => (ended ??= endBrowser()),
}

process.on('exit', () => process_?.kill())

/** Without its data folder or the browser a program can't run; it says so, and ends. */
function orEnd<T>(work: () => T): T {
  try {
    return work()
  } catch (error) {
    console.error(`${program.name} can't start: ${(error as Error).message}`)
    return process.exit(1)
  }
}

async function endBrowser() {
  if (!connection || !process_ || process_.input.closed) return
  ending = true
  const late = new Promise((resolve) => setTimeout(resolve, END_MS).unref())
  // What a page has stored is written down when its window goes.
  const windows = browser.pages.filter((page) => page !== browser.opener)
  const gone = windows.map((page) => new Promise<void>((resolve) => page.once('gone', resolve)))
  for (const page of windows) void browser.close(page)
  await Promise.race([Promise.all(gone), late])
  if (windows.length > 0) await new Promise((resolve) => setTimeout(resolve, WRITING_MS))
  connection.send('Browser.close').catch(() => {})
  await Promise.race([process_.ended, late])
}

/** A page that can open a window: one that has only just been opened itself can't, nor can one that is going away. */
async function readyPage(): Promise<Page> {
  for (;;) {
    const ready = [browser.opener, ...browser.pages].find((page) => page?.ready)
    if (ready) return ready
    if (browser.pages.length + awaited.length === 0)
      throw new Error('There is no window left that could open another')
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
}

function receive(event: BrowserEvent) {
  if (event.method === 'Target.attachedToTarget') {
    const { sessionId, targetInfo } = event.params
    const send: Page['send'] = (method, params) => connection!.send(method, params, sessionId)
    if (targetInfo.type === 'iframe') return guardFrame(send)
    hadWindow = true
    const at = awaited.findIndex(({ opener }) => opener === targetInfo.openerId)
    // A window that a page opened by itself is an ordinary one of the browser.
    const [{ page } = {}] = at < 0 ? [] : awaited.splice(at, 1)
    const managed = nextWindow(process_!.pid, page?.takesKeyboard ?? true)
    if (!page) {
      void managed.then((window) => (window?.reveal(), window?.setFrame(true)))
      return void send('Runtime.runIfWaitingForDebugger')
    }
    sessions.set(sessionId, page)
    page.attach(targetInfo.targetId, send, managed)
  } else if (event.method === 'Target.detachedFromTarget') {
    connection!.forget(event.params.sessionId)
    sessions.get(event.params.sessionId)?.end()
    sessions.delete(event.params.sessionId)
  } else if (/^Browser\.download/.test(event.method))
    void watchDownload(event, browser.pages, (guid) => browser.send('Browser.cancelDownload', { guid }))
  else if (event.sessionId) sessions.get(event.sessionId)?.onEvent(event)
}
