/*
 * Wraps one browser page as an event emitter that the rest of the program can load, script, zoom
 * and photograph. Commands go out through the page's protocol connection, while the page's life
 * cycle comes back as events. Messages from the page's own script are passed to ipcMain, and those
 * that expect an answer get it under their call number. The window replaces size and zoomed so
 * that zooming fits its real dimensions.
 */
import { EventEmitter } from 'node:events'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { browser } from './browser/browser.ts'
import type { Page } from './browser/page.ts'
import { ipcMain, type IpcMainEvent } from './ipc-main.ts'
import { NativeImage } from './native-image.ts'
import { userDataFolder } from './program.ts'
import type { Rectangle } from './screen.ts'

interface ContentsEvents {
  'dom-ready': []
  'did-start-loading': []
  'did-finish-load': []
  'did-fail-load': [event: object, errorCode: number, errorDescription: string, validatedURL: string]
  'devtools-opened': []
  'devtools-closed': []
  'render-process-gone': [event: object, details: { reason: string }]
  destroyed: []
}

export interface SessionCache {
  /** In bytes. */
  getCacheSize(): Promise<number>
  clearCache(): Promise<void>
}

/**
 * Goes with every failed load, whatever went wrong: only the description beside it tells the cases
 * apart.
 */
const FAILED = -2

export class WebContents extends EventEmitter<ContentsEvents> {
  /**
   * Field initialisers run before the constructor's body, when #page is not set yet, so it may
   * only be read inside these functions. The folder does not depend on the page: every instance
   * measures the same cache.
   */
  readonly session: SessionCache = {
    getCacheSize: () => sizeOf(join(userDataFolder(), 'browser/Default/Cache')),
    clearCache: () => this.#page.send('Network.clearBrowserCache'),
  }
  #page: Page
  #devTools: string | undefined
  #zoom = 1

  constructor(
    readonly id: number,
    page: Page,
  ) {
    super()
    this.#page = page
    page.on('message', (message) => {
      // A 'send' is passed on and forgotten. 'invoke' and 'path' carry a call number first, and
      // #reply sends that number back so the page can match the answer to its question.
      if (message[0] === 'send') this.#hear(message[1], message[2])
      else if (message[0] === 'invoke') void this.#answer(message[1], message[2], message[3])
      else if (message[0] === 'path')
        void this.#reply(message[1], async () => (await page.pathOf(message[2])) as unknown)
    })
    page.on('start-loading', () => this.emit('did-start-loading'))
    page.on('dom-ready', () => this.emit('dom-ready'))
    page.on('loaded', () => this.emit('did-finish-load'))
    page.on('failed', (url, reason) => this.emit('did-fail-load', {}, FAILED, reason, url))
    page.on('crashed', () => this.emit('render-process-gone', {}, { reason: 'crashed' }))
    page.on('gone', () => this.emit('destroyed'))
  }

  /** Arguments travel as JSON. Nothing happens when the page is gone or not one of our own. */
  send(channel: string, ...args: unknown[]): void {
    this.#page.tell('push', channel, args)
  }
  isLoading(): boolean {
    return this.#page.loading
  }
  isDestroyed(): boolean {
    return this.#page.closed
  }
  /** The script's value, awaited when it is a promise; rejects when the script throws. */
  executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    return this.#page.run(code, userGesture)
  }
  reload(): void {
    // Set here and not left to the page's events, so that isLoading() is already true when
    // reload() returns.
    this.#page.loading = true
    this.#page.send('Page.reload').catch(() => {})
  }

  openDevTools(_options?: { mode?: 'detach' | 'right' | 'bottom' | 'undocked' }): void {
    const { targetId } = this.#page
    browser.send('Target.openDevTools', { targetId }).then((tools) => {
      // Kept because the tools are a target of their own, which closeDevTools must name to close.
      this.#devTools = tools.targetId
      this.emit('devtools-opened')
    }, console.warn)
  }
  closeDevTools(): void {
    if (!this.#devTools) return
    browser.send('Target.closeTarget', { targetId: this.#devTools }).catch(() => {})
    this.#devTools = undefined
    this.emit('devtools-closed')
  }
  /** The person may have closed them himself, which nobody tells. */
  async toggleDevTools(): Promise<void> {
    // The browser is asked because #devTools keeps its id even after the tools' window is gone. An
    // id that is no longer listed, or none at all, leads to opening them anew.
    const { targetInfos } = await browser.send('Target.getTargets', { filter: [{}] })
    if (targetInfos.some(({ targetId }) => targetId === this.#devTools)) this.closeDevTools()
    else this.openDevTools()
  }
  isDevToolsOpened(): boolean {
    return this.#devTools !== undefined
  }

  setZoomFactor(factor: number): void {
    this.#zoom = factor
    this.fitZoom()
    this.zoomed()
  }
  getZoomFactor(): number {
    return this.#zoom
  }
  /** The browser's own zoom is out of reach: the page gets a smaller or larger view, shown at the factor. */
  fitZoom(size = this.size()) {
    // At factor 1.25 a window of 1200 by 800 gives a view of 960 by 640, which the scale of 1.25
    // stretches over the whole window again. At factor 1 the override is removed altogether.
    const view = { width: Math.round(size.width / this.#zoom), height: Math.round(size.height / this.#zoom) }
    const call =
      this.#zoom === 1
        ? this.#page.send('Emulation.clearDeviceMetricsOverride')
        : this.#page.send('Emulation.setDeviceMetricsOverride', {
            ...view,
            scale: this.#zoom,
            deviceScaleFactor: 0,
            mobile: false,
          })
    call.catch(() => {})
  }
  /** The window says how large it is. */
  size = () => ({ width: 0, height: 0 })
  /** The window hears that its page is shown at another factor. */
  zoomed = () => {}

  paste(): void {
    const key = { key: 'v', code: 'KeyV', modifiers: 2 }
    // The pasting rides on the key press as an editing command, and the second call lets the key
    // go again.
    void this.#page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: ['paste'] })
    void this.#page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
  async capturePage(rectangle?: Rectangle): Promise<NativeImage> {
    const clip = rectangle && { ...rectangle, scale: 1 }
    const { data } = await this.#page.send('Page.captureScreenshot', { clip })
    return new NativeImage(Buffer.from(data, 'base64'))
  }

  /**
   * Made anew for each message, since the page may have moved to another address in between. Its
   * reply() pushes to a channel like send() and does not settle an 'invoke'.
   */
  #event(): IpcMainEvent {
    const { url } = this.#page
    return {
      sender: this,
      senderFrame: { url, origin: new URL(url).origin },
      reply: (channel, ...args) => this.send(channel, ...args),
    }
  }
  #hear(channel: string, args: unknown[]) {
    ipcMain.emit(channel, this.#event(), ...args)
  }
  #answer(call: number, channel: string, args: unknown[]) {
    return this.#reply(call, () => ipcMain.answer(channel, this.#event(), args))
  }
  async #reply(call: number, work: () => Promise<unknown>) {
    // The work is started inside the try, so what it throws at once, a bad address in #event()
    // included, reaches the page just like a rejection. Only the message text crosses over, not
    // the error itself.
    try {
      this.#page.tell('reply', call, null, await work())
    } catch (error) {
      this.#page.tell('reply', call, error instanceof Error ? error.message : String(error), undefined)
    }
  }
}

async function sizeOf(folder: string): Promise<number> {
  // A folder that can't be read counts as empty, and a file that vanishes between the listing and
  // its stat counts as 0, so the sum never fails on a cache in use.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  const sizes = entries
    .filter((entry) => entry.isFile())
    .map((entry) =>
      stat(join(entry.parentPath, entry.name)).then(
        ({ size }) => size,
        () => 0,
      ),
    )
  return (await Promise.all(sizes)).reduce((total, size) => total + size, 0)
}
