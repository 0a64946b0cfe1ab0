import { EventEmitter } from 'node:events'
import type { BrowserWindow } from './browser-window.ts'
import { pending } from './pending.ts'

export type PathName =
  'home' | 'appData' | 'userData' | 'temp' | 'exe' | 'downloads' | 'documents' | 'desktop' | 'logs'

export interface QuitEvent {
  preventDefault(): void
  readonly defaultPrevented: boolean
}

interface AppEvents {
  ready: []
  activate: [event: object, hasVisibleWindows: boolean]
  'before-quit': [event: QuitEvent]
  'will-quit': [event: QuitEvent]
  quit: [event: object, exitCode: number]
  'window-all-closed': []
  'browser-window-created': [event: object, window: BrowserWindow]
  'second-instance': [event: object, argv: string[], workingDirectory: string]
}

export class App extends EventEmitter<AppEvents> {
  /** True when the programs run from a build that was made for shipping, without the sources beside it. */
  get isPackaged(): boolean {
    return pending()
  }
  readonly commandLine = {
    hasSwitch: (_name: string): boolean => pending(),
    getSwitchValue: (_name: string): string => pending(),
    /** Works only before the browser starts, so it is of use to the runtime itself and to tests. */
    appendSwitch: (_name: string, _value?: string): void => pending(),
  }
  whenReady(): Promise<void> {
    return pending()
  }
  isReady(): boolean {
    return pending()
  }
  getName(): string {
    return pending()
  }
  setName(_name: string): void {
    pending()
  }
  getVersion(): string {
    return pending()
  }
  getAppPath(): string {
    return pending()
  }
  getPath(_name: PathName): string {
    return pending()
  }
  /** False when another client uses the same user-data folder; that one hears `second-instance`. */
  requestSingleInstanceLock(): boolean {
    return pending()
  }
  /** Asks every window to close, then ends. */
  quit(): void {
    pending()
  }
  /** Ends at once, without asking. */
  exit(_code = 0): void {
    pending()
  }
  relaunch(_options?: { args?: string[] }): void {
    pending()
  }
  setLoginItemSettings(_settings: { openAtLogin: boolean; args?: string[]; path?: string }): void {
    pending()
  }
  getLoginItemSettings(): { openAtLogin: boolean } {
    return pending()
  }
}

export const app = new App()
