import { EventEmitter } from 'node:events'
import { app } from './app.ts'
import { browser } from './browser/browser.ts'
import { BLANK_MS, WindowFrame, type FrameState } from './browser/frame.ts'
import { Page } from './browser/page.ts'
import { headless } from './browser/process.ts'
import { Cancellable } from './cancellable.ts'
import { pressShortcut, registeredShortcuts } from './global-shortcut.ts'
import type { NativeImage } from './native-image.ts'
import { openWindows } from './open-windows.ts'
import { dragged } from './dragged.ts'
import type { Border, Edge, FromPage, ScreenInfo } from './page/messages.ts'
import {
  centred,
  hasSeenDisplay,
  screen,
  seeCursor,
  seeDisplay,
  fittedInto,
  type Rectangle,
} from './screen.ts'
import { WebContents } from './web-contents.ts'

export interface BrowserWindowOptions {
  width?: number
  height?: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  resizable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  frame?: boolean
  titleBarStyle?: 'default' | 'hidden'
  modal?: boolean
  parent?: BrowserWindow | null
  show?: boolean
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  /** Whether it can have the keyboard. */
  focusable?: boolean
  opacity?: number
  title?: string
  backgroundColor?: string
  webPreferences?: {
    /** Path of the script that runs before the page's own, in the top frame of our own pages only. */
    preload?: string
    /** Taken for the sake of a full runtime; here they always hold as given. */
    contextIsolation?: true
    nodeIntegration?: false
    sandbox?: boolean
    webSecurity?: true
    allowRunningInsecureContent?: false
    backgroundThrottling?: false
    devTools?: boolean
  }
}

export type CloseEvent = Cancellable

export interface WindowEvents {
  'ready-to-show': []
  show: []
  hide: []
  close: [event: CloseEvent]
  closed: []
  focus: []
  blur: []
  minimize: []
  maximize: []
  unmaximize: []
  restore: []
  move: []
  resize: []
}

const LOOK_MS = 400

/** A modal window that the person has to answer before others go on. */
const isAsking = (window: BrowserWindow) => window.isModal() && window.isVisible()

let lastId = 0
let focused: BrowserWindow | null = null

export class BrowserWindow extends EventEmitter<WindowEvents> {
  readonly id = ++lastId
  readonly webContents: WebContents

  #page: Page
  #frame: WindowFrame
  #opened: boolean
  #destroyed = false
  #isReady = false
  #bounds: Rectangle
  #state: FrameState = 'normal'
  #visible: boolean
  #enabled = true
  #grabbed: { bounds: Rectangle; edge: Edge } | undefined
  /** Got its place before any display was known. */
  #guessed: boolean
  /** Where the person had it before it grew; nothing once it is moved again. */
  #pushedFrom: Rectangle | undefined
  /** Was moved while it was hidden or minimised. */
  #movedAway = false
  #lookout: NodeJS.Timeout | undefined
  #options: BrowserWindowOptions

  static getAllWindows = (): BrowserWindow[] => [...openWindows]
  static getFocusedWindow = (): BrowserWindow | null => focused
  static fromId = (id: number): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.id === id) ?? null
  static fromWebContents = (contents: WebContents): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.webContents === contents) ?? null

  constructor(options: BrowserWindowOptions = {}) {
    super()
    const { width = 800, height = 600, show = true, webPreferences } = options
    const { x, y } = options
    this.#options = options
    this.#visible = show
    const placed = x !== undefined && y !== undefined
    this.#bounds = placed
      ? { x, y, width, height }
      : centred(screen.getPrimaryDisplay().workArea, { width, height })
    this.#guessed = !placed && !hasSeenDisplay()
    const first = browser.takeFirst(webPreferences?.preload)
    this.#opened = first !== undefined
    this.#page = first ?? new Page('about:blank', webPreferences?.preload, options.focusable)
    this.#frame = new WindowFrame(this.#page)
    this.webContents = new WebContents(this.id, this.#page)
    this.webContents.size = () => this.#bounds
    this.webContents.zoomed = () => this.#keepLooking()
    this.#watch()
    openWindows.add(this)
    app.emit('browser-window-created', {}, this)
  }

  loadURL(url: string): Promise<void> {
    const page = this.#page
    const done = new Promise<void>((resolve, reject) => {
      page.once('loaded', resolve)
      page.once('failed', (failed, reason) => reject(new Error(`${reason}: ${failed}`)))
      page.once('gone', () => reject(new Error(`The window was closed before it showed ${url}`)))
    })
    if (!this.#opened) {
      this.#opened = true
      page.url = url
      browser.open(page, this.#bounds).then(() => this.#appear())
    } else {
      this.#appear()
      if (!page.shows(url)) void page.navigate(url)
      else if (!page.loading) setImmediate(() => page.emit('loaded'))
    }
    // Programs that don't wait for a page are not told of its failure this way, but by `did-fail-load`.
    done.catch(() => {})
    return done
  }

  show(): void {
    this.showInactive()
    this.focus()
  }
  showInactive(): void {
    if (this.#visible) return
    this.#visible = true
    void this.#comeBack()
    this.emit('show')
  }
  hide(): void {
    if (!this.#visible) return
    this.#visible = false
    void this.#frame.hide()
    this.#focus(false)
    this.emit('hide')
  }
  /** Asks: the `close` event may keep the window. */
  close(): void {
    if (this.#destroyed) return
    const event = new Cancellable()
    this.emit('close', event)
    if (!event.defaultPrevented) this.destroy()
  }
  /** Ends the window without asking; `closed` follows, `close` doesn't. */
  destroy(): void {
    if (this.#destroyed) return
    void browser.close(this.#page)
    this.#gone()
  }
  #gone() {
    if (this.#destroyed) return
    this.#destroyed = true
    clearInterval(this.#lookout)
    this.#focus(false)
    openWindows.delete(this)
    this.emit('closed')
    if (openWindows.size === 0 && !app.isQuitting && !app.isRecovering) app.emit('window-all-closed')
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }
  isVisible(): boolean {
    return this.#visible && !this.#destroyed
  }
  isMinimized(): boolean {
    return this.#state === 'minimized'
  }
  isMaximized(): boolean {
    return this.#state === 'maximized'
  }
  minimize(): void {
    this.#set('minimized')
  }
  maximize(): void {
    this.#set('maximized')
  }
  unmaximize(): void {
    if (this.isMaximized()) this.#set('normal')
  }
  restore(): void {
    if (this.isMinimized()) this.#set('normal')
  }
  #set(state: FrameState) {
    if (state === this.#state) return
    if (state === 'normal') void this.#comeBack(state)
    else void this.#frame.set(state)
    this.#changed(state, this.#bounds)
  }

  focus(): void {
    this.#page.send('Page.bringToFront').catch(() => {})
    this.#focus(true)
  }
  blur(): void {
    this.#focus(false)
  }
  isModal(): boolean {
    return this.#options.modal ?? false
  }
  isFocused(): boolean {
    return focused === this
  }
  moveTop(): void {
    this.focus()
  }

  get #workArea() {
    return screen.getDisplayMatching(this.#bounds).workArea
  }

  getBounds(): Rectangle {
    return { ...this.#bounds }
  }
  /** A maximised window stays as it is; one that is not on the screen moves when it comes back. */
  setBounds(bounds: Partial<Rectangle>): void {
    if (this.isMaximized()) return
    const wanted = this.#allowed({ ...this.#bounds, ...bounds })
    this.#pushedFrom = undefined
    if (this.#visible && !this.isMinimized()) void this.#frame.place(wanted)
    // The browser would bring the window to the screen only to move it.
    else this.#movedAway = true
    this.#changed(this.#state, wanted)
  }
  async #comeBack(state = this.#state) {
    this.#standAboveParent()
    await this.#frame.show(state, this.#movedAway && state === 'normal' ? this.#bounds : undefined)
    this.#movedAway = false
  }
  getSize(): [width: number, height: number] {
    return [this.#bounds.width, this.#bounds.height]
  }
  /** A window that grows makes room for itself: none of it leaves the screen. Smaller again, it goes back. */
  setSize(width: number, height: number): void {
    const from = this.#pushedFrom ?? this.#bounds
    const place = fittedInto(this.#workArea, { ...from, width, height })
    this.setBounds(place)
    if (place.x !== from.x || place.y !== from.y) this.#pushedFrom = from
  }
  /** A frame that was taken away leaves nothing to resize the window by. */
  async #tellEdges() {
    const bare = await this.#frame.isBare()
    this.#page.tell('edges', bare && this.isResizable() && !this.isMaximized())
  }
  isResizable(): boolean {
    return this.#options.resizable ?? true
  }
  #allowed(bounds: Rectangle): Rectangle {
    const { minWidth = 0, minHeight = 0 } = this.#options
    return {
      ...bounds,
      width: Math.max(bounds.width, minWidth),
      height: Math.max(bounds.height, minHeight),
    }
  }

  /** A window that is not enabled takes neither mouse nor keyboard. */
  setEnabled(enabled: boolean): void {
    if (enabled === this.#enabled) return
    this.#enabled = enabled
    this.#page.send('Input.setIgnoreInputEvents', { ignore: !enabled }).catch(() => {})
  }

  setOpacity(opacity: number): void {
    this.#style({ opacity })
  }
  #style(change: BrowserWindowOptions) {
    this.#options = { ...this.#options, ...change }
    void this.#frame.style(this.#options)
  }
  flashFrame(flag: boolean): void {
    this.#frame.flash(flag)
  }
  /** A small picture on the window's entry in the taskbar, which only some systems have. */
  setOverlayIcon(_overlay: NativeImage | null, _description: string): void {}

  #watch() {
    const page = this.#page
    page.on('message', (message) => this.#hear(message))
    // A page that is out of sight isn't drawn.
    page.once('loaded', () => setTimeout(() => this.#ready(), this.#visible ? BLANK_MS : 0))
    page.once('drawn', () => this.#ready())
    page.on('close-asked', () => this.close())
    page.on('gone', () => this.#gone())
  }

  #ready() {
    if (!this.#isReady && !this.#destroyed) this.emit('ready-to-show')
    this.#isReady = true
  }

  #hear([kind, ...data]: FromPage) {
    switch (kind) {
      case 'ready': {
        const [border, display] = data as [Border, ScreenInfo]
        void this.#frame.measured(border)
        seeDisplay(display)
        if (this.#guessed) this.setBounds(centred(this.#workArea, this.#bounds))
        this.#guessed = false
        this.#page.tell('shortcuts', registeredShortcuts())
        void this.#tellEdges()
        return
      }
      case 'focus':
        return this.#focus(true)
      case 'blur':
        if (!headless) this.#focus(false)
        return
      case 'changed':
        // A page that is shown at a factor can't tell.
        if (this.webContents.getZoomFactor() === 1) {
          const [border, display] = data as [Border, ScreenInfo]
          void this.#frame.measured(border)
          seeDisplay(display)
        }
        return void this.#look()
      case 'pointer':
        return seeCursor({ x: data[0] as number, y: data[1] as number })
      case 'grab':
        this.#grabbed = { bounds: this.getBounds(), edge: data[0] as Edge }
        return
      case 'drag':
        if (this.#grabbed && this.#state === 'normal')
          this.setBounds(dragged(this.#grabbed, data as [number, number], this.#options))
        return
      case 'toggle-maximize':
        if (this.isResizable()) this.#set(this.isMaximized() ? 'normal' : 'maximized')
        return
      case 'shortcut':
        pressShortcut(data[0] as string)
    }
  }

  /** The window exists now. It takes its place before its page begins to load. */
  async #appear() {
    if (this.#destroyed) return
    // Without its frame, the window would stand lower by what the system drew above it.
    const styled = this.#frame.style(this.#options)
    void styled.then(() => {
      if (this.isVisible() && this.#state === 'normal') void this.#frame.place(this.#bounds)
    })
    await this.#frame.place(this.#bounds)
    if (!this.#visible) await this.#frame.hide()
    this.#page.resume()
    if (!this.#visible) return
    this.#standAboveParent()
    this.#focus(true)
  }

  #standAboveParent() {
    const { parent } = this.#options
    if (parent && !parent.isDestroyed()) this.#frame.standAbove(parent.#frame, this.isModal())
  }

  /** A page that is shown at a factor hears nothing of its window's size. */
  #keepLooking() {
    clearInterval(this.#lookout)
    if (this.webContents.getZoomFactor() === 1 || this.#destroyed) return
    this.#lookout = setInterval(() => void this.#look(), LOOK_MS)
  }

  /** What the person did to the window with the system's own means. */
  async #look() {
    const found = await this.#frame.read()
    if (!found || !this.#visible || this.#movedAway) return
    const { state, bounds } = found
    const { width, height } = this.#bounds
    const wanted =
      state !== 'normal'
        ? bounds
        : this.isResizable() || this.#state !== 'normal'
          ? this.#allowed(bounds)
          : { ...bounds, width, height }
    if (wanted.width !== bounds.width || wanted.height !== bounds.height) void this.#frame.place(wanted)
    if (state === 'normal' && (bounds.x !== this.#bounds.x || bounds.y !== this.#bounds.y))
      this.#pushedFrom = undefined
    this.#changed(state, state === 'minimized' ? this.#bounds : wanted)
  }

  #changed(state: FrameState, bounds: Rectangle) {
    const before = { state: this.#state, bounds: this.#bounds }
    this.#state = state
    this.#bounds = bounds
    if (before.state !== state) {
      if (before.state === 'minimized') this.emit('restore')
      if (before.state === 'maximized') this.emit('unmaximize')
      if (state !== 'normal') this.emit(state === 'maximized' ? 'maximize' : 'minimize')
      void this.#tellEdges()
      void this.#look()
    }
    if (before.bounds.x !== bounds.x || before.bounds.y !== bounds.y) this.emit('move')
    if (before.bounds.width !== bounds.width || before.bounds.height !== bounds.height) {
      if (this.webContents.getZoomFactor() !== 1) this.webContents.fitZoom()
      this.emit('resize')
    }
  }

  #focus(has: boolean) {
    if (has && this.#options.focusable === false) return
    // One that is locked came to the front: what it waits for must not lie behind it.
    if (has && !this.#enabled) return void [...openWindows].findLast(isAsking)?.focus()
    if (has === (focused === this)) return
    const other = has ? focused : null
    focused = has ? this : null
    other?.emit('blur')
    this.emit(has ? 'focus' : 'blur')
  }
}
