/*
 * Opens a window for one of the runtime's own pages and connects that page with a table of
 * listeners. The constructor listens to the page before it starts to open it, and `opened` settles
 * when the window is in place. Both `send` and `invoke` from the page end in `#call`, but only
 * `invoke` gets a `reply`; `tell` goes the other way.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { browser } from './browser/browser.ts'
import { WindowFrame } from './browser/frame.ts'
import { Page } from './browser/page.ts'
import type { Border } from './page/messages.ts'
import { seeCursor, type Rectangle } from './screen.ts'

type Listener = (...args: never[]) => unknown

/** A window of the runtime itself, with a page from the folder beside the programs. */
export class OwnWindow {
  readonly page: Page
  readonly frame: WindowFrame
  readonly opened: Promise<void>
  #listeners: Record<string, Listener>

  /** One that isn't `visible` comes and goes by itself, and leaves the keyboard where it is. */
  constructor(name: string, bounds: Rectangle, visible: boolean, listeners: Record<string, Listener>) {
    const folder = join(import.meta.dirname, '../desktop')
    this.#listeners = listeners
    this.page = new Page(
      pathToFileURL(join(folder, `${name}.html`)).href,
      join(folder, `${name}.js`),
      visible,
    )
    this.frame = new WindowFrame(this.page)
    // Other kinds, such as `grab` and `drag`, are dropped here, so the page can't move its window
    // by them.
    this.page.on('message', ([kind, ...data]) => {
      if (kind === 'ready') void this.frame.measured(data[0] as Border)
      else if (kind === 'pointer') seeCursor({ x: data[0] as number, y: data[1] as number })
      else if (kind === 'send') void this.#call(data[0] as string, data[1] as never[])
      else if (kind === 'invoke') void this.#answer(data as [number, string, never[]])
    })
    this.page.on('crashed', () => void this.page.send('Page.reload'))
    this.opened = this.#open(bounds, visible)
    // Marks a failure as handled, since an unhandled rejection would end the process by default.
    // Whoever awaits `opened` still gets the error.
    this.opened.catch(() => {})
  }

  /**
   * The page is resumed last, once its window has been placed and, if need be, hidden. If one of
   * the awaited steps fails, it isn't resumed.
   */
  async #open(bounds: Rectangle, visible: boolean) {
    await browser.open(this.page, bounds)
    void this.frame.style({ frame: false, resizable: false, alwaysOnTop: true, skipTaskbar: true })
    await this.frame.place(bounds)
    if (!visible) await this.frame.hide()
    this.page.resume()
  }

  tell(channel: string, ...args: unknown[]) {
    this.page.tell('push', channel, args)
  }
  close() {
    return browser.close(this.page)
  }

  /**
   * A channel without a listener gives `undefined`, so an `invoke` on it resolves instead of
   * failing.
   */
  async #call(channel: string, args: never[]) {
    return this.#listeners[channel]?.(...args)
  }
  async #answer([call, channel, args]: [number, string, never[]]) {
    try {
      // The page takes exactly `null` as success; any string in its place, even an empty one,
      // rejects the call.
      this.page.tell('reply', call, null, await this.#call(channel, args))
    } catch (error) {
      this.page.tell('reply', call, (error as Error).message, undefined)
    }
  }
}
