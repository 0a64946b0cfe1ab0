import { EventEmitter } from 'node:events'
import type { NativeImage } from './native-image.ts'
import { pending } from './pending.ts'
import type { Rectangle } from './screen.ts'
import type { WebContents } from './web-contents.ts'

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

export interface CloseEvent {
  preventDefault(): void
  readonly defaultPrevented: boolean
}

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

export class BrowserWindow extends EventEmitter<WindowEvents> {
  readonly id: number = 0
  readonly webContents!: WebContents

  static getAllWindows(): BrowserWindow[] {
    return pending()
  }
  static getFocusedWindow(): BrowserWindow | null {
    return pending()
  }
  static fromId(_id: number): BrowserWindow | null {
    return pending()
  }
  static fromWebContents(_contents: WebContents): BrowserWindow | null {
    return pending()
  }

  constructor(_options: BrowserWindowOptions = {}) {
    super()
  }

  loadURL(_url: string): Promise<void> {
    return pending()
  }
  /** `hash` and `search` are put behind the file's URL as they are, with their sign added when missing. */
  loadFile(
    _path: string,
    _options?: { hash?: string; search?: string; query?: Record<string, string> },
  ): Promise<void> {
    return pending()
  }

  show(): void {
    pending()
  }
  showInactive(): void {
    pending()
  }
  hide(): void {
    pending()
  }
  /** Asks: the `close` event may keep the window. */
  close(): void {
    pending()
  }
  /** Ends the window without asking; `closed` follows, `close` doesn't. */
  destroy(): void {
    pending()
  }
  isDestroyed(): boolean {
    return pending()
  }
  isVisible(): boolean {
    return pending()
  }
  isMinimized(): boolean {
    return pending()
  }
  isMaximized(): boolean {
    return pending()
  }
  minimize(): void {
    pending()
  }
  maximize(): void {
    pending()
  }
  unmaximize(): void {
    pending()
  }
  restore(): void {
    pending()
  }
  focus(): void {
    pending()
  }
  blur(): void {
    pending()
  }
  isFocused(): boolean {
    return pending()
  }
  moveTop(): void {
    pending()
  }
  center(): void {
    pending()
  }
  getBounds(): Rectangle {
    return pending()
  }
  setBounds(_bounds: Partial<Rectangle>): void {
    pending()
  }
  getSize(): [width: number, height: number] {
    return pending()
  }
  setSize(_width: number, _height: number): void {
    pending()
  }
  getPosition(): [x: number, y: number] {
    return pending()
  }
  setPosition(_x: number, _y: number): void {
    pending()
  }
  setMinimumSize(_width: number, _height: number): void {
    pending()
  }
  setResizable(_resizable: boolean): void {
    pending()
  }
  isResizable(): boolean {
    return pending()
  }
  /** A window that is not enabled takes neither mouse nor keyboard. */
  setEnabled(_enabled: boolean): void {
    pending()
  }
  isEnabled(): boolean {
    return pending()
  }
  setOpacity(_opacity: number): void {
    pending()
  }
  getOpacity(): number {
    return pending()
  }
  setAlwaysOnTop(_flag: boolean, _level?: string): void {
    pending()
  }
  isAlwaysOnTop(): boolean {
    return pending()
  }
  setSkipTaskbar(_skip: boolean): void {
    pending()
  }
  flashFrame(_flag: boolean): void {
    pending()
  }
  setOverlayIcon(_overlay: NativeImage | null, _description: string): void {
    pending()
  }
  setTitle(_title: string): void {
    pending()
  }
  getTitle(): string {
    return pending()
  }
  getParentWindow(): BrowserWindow | null {
    return pending()
  }
  isModal(): boolean {
    return pending()
  }
}
