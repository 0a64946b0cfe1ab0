/*
 * Opens a frameless window about an update and disables the other windows for as long as it may
 * not be closed. The latest PromptInfo is its single state: show() merges a change into it, the
 * lock is derived from its closable field, and the page gets the whole of it after loading and
 * after each change.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type PromptInfo, updatePrompt } from '../../bridge/index.ts'
import { app, BrowserWindow } from '../../desktop/index.ts'
import { pushTo } from '../messages.ts'
import { clientFolder } from '../places.ts'
import { state } from '../state.ts'
import { lockMainWindow } from '../windows/children.ts'
import { webPreferences } from '../windows/config.ts'

const page = pathToFileURL(join(clientFolder, 'host/prompt.html')).href

/** The window that tells of a forced update. While it has something to do, no other window can be used. */
export class UpdatePromptWindow {
  readonly window: BrowserWindow
  #shown: PromptInfo

  constructor(first: PromptInfo, onClosed: () => void) {
    this.#shown = first
    this.window = new BrowserWindow({
      width: 500,
      height: 380,
      resizable: false,
      alwaysOnTop: true,
      modal: true,
      parent: BrowserWindow.getFocusedWindow(),
      frame: false,
      webPreferences,
    })
    // Windows opened later miss the sweep in #enableOthers, so each takes the lock as it stands at
    // that moment.
    const lock = (_event: unknown, opened: BrowserWindow) => opened.setEnabled(!this.#locks)
    app.on('browser-window-created', lock)
    // Quitting has to get past this refusal, or a locked prompt would keep the client running.
    this.window.on('close', (event) => {
      if (!this.#shown.closable && !state.isQuiting) event.preventDefault()
    })
    this.window.once('closed', () => {
      app.off('browser-window-created', lock)
      this.#enableOthers(true)
      onClosed()
    })
    // A page that has just loaded knows nothing yet, so it gets the current state, including
    // changes made through show() meanwhile.
    this.window.webContents.on('did-finish-load', () => pushTo(this.window, updatePrompt, this.#shown))
    this.#enableOthers(!this.#locks)
    this.window.loadURL(page).catch((error: unknown) => {
      // A small installer is there before the window is.
      if (!this.window.isDestroyed()) console.error('更新提示窗加载失败:', error)
    })
  }

  get #locks() {
    return !this.#shown.closable
  }

  show(change: Partial<PromptInfo>) {
    const locked = this.#locks
    this.#shown = { ...this.#shown, ...change }
    if (this.#locks !== locked) this.#enableOthers(!this.#locks)
    pushTo(this.window, updatePrompt, this.#shown)
  }

  #enableOthers(enabled: boolean) {
    for (const window of BrowserWindow.getAllWindows())
      if (window !== this.window && !window.isDestroyed()) window.setEnabled(enabled)
    // It may be waiting for one of its own windows to be answered.
    if (enabled) lockMainWindow()
  }
}
