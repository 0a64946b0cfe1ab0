import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { browser } from './browser/browser.ts'
import { Gone } from './browser/connection.ts'
import type { BrowserWindow } from './browser-window.ts'
import { Cancellable } from './cancellable.ts'
import { openWindows } from './open-windows.ts'
import { argument, configFolder, program, userDataFolder } from './program.ts'

export type PathName =
  'home' | 'appData' | 'userData' | 'temp' | 'exe' | 'downloads' | 'documents' | 'desktop' | 'logs'

interface AppEvents {
  ready: []
  activate: [event: object, hasVisibleWindows: boolean]
  'before-quit': [event: Cancellable]
  'will-quit': [event: Cancellable]
  quit: [event: object, exitCode: number]
  'window-all-closed': []
  'browser-window-created': [event: object, window: BrowserWindow]
  'second-instance': [event: object, argv: string[], workingDirectory: string]
}

/** After a signal, a window that keeps itself open doesn't keep the program. */
const SIGNAL_MS = 3000
/** A browser that dies sooner than this after it was started anew isn't started again. */
const LASTING_MS = 30_000

export class App extends EventEmitter<AppEvents> {
  /** True when the built programs run, false from their sources. */
  readonly isPackaged = !import.meta.filename.endsWith('.ts')
  readonly commandLine = {
    hasSwitch: (name: string) => argument(name) !== undefined,
    getSwitchValue: (name: string) => argument(name) ?? '',
  }

  #quitting = false
  #whenReady = new Promise<void>((resolve) =>
    setImmediate(() => {
      if (!browser.claim()) return
      browser.start()
      void browser.settled.then(() => this.#allowDownloads())
      this.emit('ready')
      resolve()
    }),
  )

  /** What pages save by themselves. Without a screen, the browser would drop it. */
  #allowDownloads() {
    const downloadPath = this.getPath('downloads')
    const behaviour = { behavior: 'allow', downloadPath, eventsEnabled: true } as const
    browser.send('Browser.setDownloadBehavior', behaviour).catch(console.warn)
  }

  #lostAt = -Infinity
  /**
   * The browser has died, and all windows with it: they come back, but for those of a program that is ending. Whoever
   * ends his desktop takes the screen away as well; then no browser starts again.
   */
  recover(hadWindow: boolean, endPages: () => void): void {
    const hasLasted = performance.now() - this.#lostAt > LASTING_MS
    this.#lostAt = performance.now()
    this.isRecovering = hadWindow && hasLasted && !this.#quitting
    endPages()
    if (!hadWindow) return this.exit(1)
    if (!this.isRecovering) return this.quit()
    this.isRecovering = false
    browser.start()
    this.#allowDownloads()
    void browser.keepAlive()
    this.emit('activate', {}, false)
  }
  /** No window is left, but there will be. */
  isRecovering = false

  /** True from the moment that every window is asked to close. */
  get isQuitting() {
    return this.#quitting
  }

  whenReady(): Promise<void> {
    return this.#whenReady
  }
  getName(): string {
    return program.name
  }
  getVersion(): string {
    return program.version
  }
  getAppPath(): string {
    return program.folder
  }

  getPath(name: PathName): string {
    switch (name) {
      case 'home':
        return homedir()
      case 'appData':
        return configFolder()
      case 'userData':
        return userDataFolder()
      case 'logs':
        return join(userDataFolder(), 'logs')
      case 'temp':
        return tmpdir()
      case 'exe':
        return program.main
      case 'downloads':
        return personalFolder('DOWNLOAD', 'Downloads')
      case 'documents':
        return personalFolder('DOCUMENTS', 'Documents')
      case 'desktop':
        return personalFolder('DESKTOP', 'Desktop')
    }
  }

  /** False when another process uses the same user-data folder; that one hears `second-instance`. */
  requestSingleInstanceLock(): boolean {
    return browser.claim()
  }

  /** Asks every window to close, then ends. */
  quit(): void {
    if (this.#quitting) return
    this.#quitting = true
    void this.#quit().then((done) => (this.#quitting = done))
  }

  async #quit(): Promise<boolean> {
    if (this.#cancelled('before-quit')) return false
    for (const window of [...openWindows]) {
      window.close()
      if (!window.isDestroyed()) return false
    }
    if (this.#cancelled('will-quit')) return false
    await this.#end(0)
    return true
  }

  #cancelled(name: 'before-quit' | 'will-quit'): boolean {
    const event = new Cancellable()
    this.emit(name, event)
    return event.defaultPrevented
  }

  async #end(code: number) {
    this.emit('quit', {}, code)
    await browser.end()
    process.exit(code)
  }

  /** Ends at once, without asking. */
  exit(code = 0): void {
    void this.#end(code)
  }

  getLoginItemSettings(): { openAtLogin: boolean } {
    return { openAtLogin: existsSync(this.#loginItem()) }
  }
  setLoginItemSettings({ openAtLogin, args = [] }: { openAtLogin: boolean; args?: string[] }): void {
    const file = this.#loginItem()
    if (!openAtLogin) return rmSync(file, { force: true })
    const command = [process.execPath, program.main, ...args].map((part) => `"${part}"`).join(' ')
    mkdirSync(join(configFolder(), 'autostart'), { recursive: true })
    writeFileSync(file, `[Desktop Entry]\nType=Application\nName=${program.name}\nExec=${command}\n`)
  }

  #loginItem = () => join(configFolder(), 'autostart', `${program.name.toLowerCase()}.desktop`)
}

/** The folder that the person's desktop has for this; translated systems name it differently. */
function personalFolder(key: string, usual: string): string {
  try {
    const settings = readFileSync(join(configFolder(), 'user-dirs.dirs'), 'utf8')
    const folder = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(settings)?.[1]
    if (folder) return folder.replace('$HOME', homedir())
  } catch {
    // Most servers, and many small desktops, have no such settings.
  }
  return join(homedir(), usual)
}

export const app = new App()

browser.onSecondStart = ({ argv, workingDirectory }) =>
  app.emit('second-instance', {}, argv, workingDirectory)
browser.onLost = (hadWindow, endPages) => app.recover(hadWindow, endPages)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
  process.on(signal, () => {
    app.quit()
    setTimeout(() => app.exit(), SIGNAL_MS).unref()
  })
// A window may close while something is still asked of it, which is no fault. Whatever it is must not end the program.
process.on('unhandledRejection', (error) => {
  if (!(error instanceof Gone)) console.error(error)
})
