/*
 * Replaces the desktop runtime in tests with objects held in memory. Windows and pages change
 * plain fields and emit the events that host code listens for, and a shared journal keeps the
 * order of openings, reloads, focus and endings across windows. Messages run both ways: host code
 * registers handlers, which tests call in a page's name, and what the host pushes is kept on the
 * page. Only the user folders are real, in a temporary place.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, vi } from 'vitest'
import type { Notice, Payload, Push, Request } from '../../bridge/index.ts'
import type { BrowserWindowOptions, MenuItemOptions, Rectangle } from '../../desktop/index.ts'

/** Stands in for the desktop runtime: windows without a screen, which remember what was done to them. */

/** What happened, in order. */
export const journal: string[] = []

/**
 * A page never finishes loading by itself. A test calls loaded() when it wants the event, after
 * the first opening as after a reload.
 */
class Page extends EventEmitter {
  static count = 0
  readonly id = ++Page.count
  url = ''
  loading = true
  zoom = 1
  readonly sent: [name: string, payload: unknown][] = []
  readonly scripts: string[] = []
  /**
   * 3 << 20 is 3145728 bytes, exactly 3 MiB.
   */
  readonly session = { getCacheSize: async () => 3 << 20, clearCache: async () => {} }
  /** What a script in the page answers. */
  run: (script: string) => unknown = () => undefined
  constructor(readonly window: BrowserWindow) {
    super()
  }
  send(name: string, payload?: unknown) {
    this.sent.push([name, payload])
  }
  heard<P>({ name }: Push<P>): P[] {
    return this.sent.filter((push) => push[0] === name).map((push) => push[1] as P)
  }
  loaded() {
    this.loading = false
    this.emit('did-finish-load')
  }
  isLoading = () => this.loading
  isDestroyed = () => this.window.isDestroyed()
  /**
   * Being async, it turns an error thrown by a test's answer into a rejected promise. The script
   * is recorded in either case.
   */
  async executeJavaScript(script: string) {
    this.scripts.push(script)
    return this.run(script)
  }
  reload() {
    journal.push(`reload ${this.window.name}`)
    this.loading = true
  }
  setZoomFactor(factor: number) {
    this.zoom = factor
  }
}

export class BrowserWindow extends EventEmitter {
  /**
   * Ended windows stay in this list, so a test can still inspect them; getAllWindows leaves them
   * out.
   */
  static all: BrowserWindow[] = []
  static fromWebContents = (page: Page) => page.window
  static getAllWindows = () => BrowserWindow.all.filter((window) => !window.destroyed)
  static getFocusedWindow = () => null
  /**
   * Created before the constructor's body runs, so the page may only store the window here and not
   * read its bounds yet.
   */
  readonly webContents = new Page(this)
  visible: boolean
  minimized = false
  maximized = false
  enabled = true
  destroyed = false
  bounds: Rectangle

  constructor(readonly options: BrowserWindowOptions) {
    super()
    const { x = 0, y = 0, width = 0, height = 0, show = true } = options
    this.bounds = { x, y, width, height }
    this.visible = show
    BrowserWindow.all.push(this)
  }
  /** The route that the window shows, with a child window's component. */
  get name() {
    // An address ending in "#child?component=Notes" gives "Notes", one ending in "#main" gives
    // "main". Before an address is loaded the name is empty.
    const [, route = '', component = ''] = /#([^?]*)(?:.*component=(\w+))?/.exec(this.webContents.url) ?? []
    return component || route
  }
  async loadURL(url: string) {
    this.webContents.url = url
    journal.push(`open ${this.name}`)
    // Put off to a microtask, so that a listener added right after the window was opened still
    // hears it. A hidden window doesn't emit it here.
    if (this.visible) queueMicrotask(() => this.emit('ready-to-show'))
  }
  show() {
    this.visible = true
  }
  showInactive() {
    this.visible = true
  }
  hide() {
    this.visible = false
  }
  focus() {
    journal.push(`focus ${this.name}`)
  }
  /**
   * Listeners run during emit, so a handler that prevents the close has set the flag before it is
   * looked at.
   */
  close() {
    let kept = false
    this.emit('close', { preventDefault: () => (kept = true) })
    if (!kept) this.destroy()
  }
  destroy() {
    // A second call neither writes to the journal nor emits again. The mark is set before the
    // event, so listeners already find the window destroyed.
    if (this.destroyed) return
    this.destroyed = true
    journal.push(`end ${this.name}`)
    this.emit('closed')
  }
  isDestroyed = () => this.destroyed
  isVisible = () => this.visible
  isMinimized = () => this.minimized
  isMaximized = () => this.maximized
  isFocused = () => false
  minimize() {
    this.minimized = true
  }
  restore() {
    this.minimized = false
  }
  maximize() {
    this.maximized = true
    this.emit('maximize')
  }
  unmaximize() {
    this.maximized = false
    this.emit('unmaximize')
  }
  moveTop() {}
  setEnabled(enabled: boolean) {
    this.enabled = enabled
  }
  getBounds = () => this.bounds
  setBounds(bounds: Partial<Rectangle>) {
    this.bounds = { ...this.bounds, ...bounds }
  }
  getSize = () => [this.bounds.width, this.bounds.height]
  setSize(width: number, height: number) {
    this.setBounds({ width, height })
  }
  flashFrame = vi.fn()
  setOverlayIcon = vi.fn()
}

export class Tray extends EventEmitter {
  static last: Tray | undefined
  image: unknown
  tooltip = ''
  menu: MenuItemOptions[] = []
  destroyed = false
  constructor(image: unknown) {
    super()
    this.image = image
    // Host code creates the tray itself; tests reach the newest one through this.
    Tray.last = this
  }
  setImage(image: unknown) {
    this.image = image
  }
  setToolTip(text: string) {
    this.tooltip = text
  }
  setContextMenu(menu: MenuItemOptions[]) {
    this.menu = menu
  }
  getBounds = () => ({ x: 1800, y: 1050, width: 24, height: 24 })
  isDestroyed = () => this.destroyed
  destroy() {
    this.destroyed = true
  }
}

export class Notification extends EventEmitter {
  static shown: Notification[] = []
  constructor(readonly options: { title: string; body: string }) {
    super()
  }
  show() {
    Notification.shown.push(this)
  }
}

type Handler = (event: { sender: unknown }, payload: unknown) => unknown
/**
 * One handler for each name: registering a name again replaces the earlier one.
 */
const listeners = new Map<string, Handler>()
const handlers = new Map<string, Handler>()
export const ipcMain = {
  on: (name: string, handler: Handler) => void listeners.set(name, handler),
  handle: (name: string, handler: Handler) => void handlers.set(name, handler),
}
/** What a page does. */
export const tell = async <P>(page: Page, { name }: Notice<P>, ...[payload]: Payload<P>) =>
  await listeners.get(name)?.({ sender: page }, payload)
/**
 * Fails when nobody has registered the request, whereas telling an unheard notice does nothing.
 */
export const ask = async <P, R>(page: Page, { name }: Request<P, R>, ...[payload]: Payload<P>) =>
  (await handlers.get(name)!({ sender: page }, payload)) as R

const picture = { isEmpty: () => false }
const blank = { isEmpty: () => true }
export const nativeImage = {
  createFromPath: () => picture,
  createFromDataURL: () => picture,
  createEmpty: () => blank,
}
/**
 * Returns the template as it is, so tests can read a tray's menu entries and call their handlers
 * directly.
 */
export const Menu = { buildFromTemplate: (items: MenuItemOptions[]) => items }
/**
 * Handed out as this same object, so a test moves the pointer by changing its fields.
 */
export const cursor = { x: 0, y: 0 }
export const screen = {
  getCursorScreenPoint: () => cursor,
  getDisplayNearestPoint: () => ({ workArea: { x: 0, y: 0, width: 1920, height: 1080 } }),
  getDisplayMatching: () => screen.getDisplayNearestPoint(),
}
export { fittedInto } from '../../desktop/screen.ts'
export const globalShortcut = {
  register: vi.fn(),
  unregister: vi.fn(),
  // Since nothing ever counts as registered, code that asks first will register every time.
  isRegistered: () => false,
  unregisterAll: vi.fn(),
}
export const shell = { openPath: vi.fn(async () => ''), openExternal: vi.fn(), showItemInFolder: vi.fn() }
export const dialog = { showSaveDialog: vi.fn(), showOpenDialog: vi.fn() }
export const clipboard = { readFiles: vi.fn(async () => [] as string[]), writeFiles: vi.fn(async () => true) }

/**
 * Made when the module loads and removed after the tests; the folders within it are only named
 * here, not created.
 */
const home = mkdtempSync(join(tmpdir(), 'velqa-host-'))
afterAll(() => rmSync(home, { recursive: true, force: true }))
export const folders = { userData: join(home, 'data'), downloads: join(home, 'downloads') }
export const app = Object.assign(new EventEmitter(), {
  isPackaged: true,
  getName: () => 'velqa',
  getVersion: () => '1.1.2',
  getPath: (name: keyof typeof folders) => folders[name],
  quit: vi.fn(() => {
    app.emit('before-quit')
    // Goes through close and not destroy, so a window whose handler prevents the close survives
    // quitting. The event comes first, which lets host code note that it is quitting.
    for (const window of BrowserWindow.all) if (!window.isDestroyed()) window.close()
  }),
})
