import type { BrowserWindow, WebContents } from '../../desktop/index.ts'

export interface ChildWindow {
  /** The id that its opener gave. Two windows may have the same one; then the newer is meant. */
  winId: string
  window: BrowserWindow
  /** The main window is locked while it is open. */
  modal: boolean
  /** Where it was opened: another child window, else the main window. */
  opener: BrowserWindow | undefined
  /** Something is being written in it. */
  edited: boolean
}

/** The open windows. */
export const windowInstances = {
  main: null as BrowserWindow | null,
  login: null as BrowserWindow | null,
  childWindows: [] as ChildWindow[],
}

const alive = (window: BrowserWindow | null) => (window && !window.isDestroyed() ? window : undefined)

export const mainWindow = () => alive(windowInstances.main)
export const loginWindow = () => alive(windowInstances.login)
/** The window that stands for the client: the main one, else the sign-in window. */
export const primaryWindow = () => mainWindow() ?? loginWindow()

export const childWindow = (winId: string | undefined) =>
  windowInstances.childWindows.findLast((child) => child.winId === winId)?.window
/** The child window that a page belongs to, if it is one. */
export const childWindowOf = (page: WebContents) =>
  windowInstances.childWindows.find((child) => child.window.webContents === page)

/** Brings a window to the person, wherever it is: minimised, in the tray or behind others. */
export function reveal(window: BrowserWindow) {
  if (window.isMinimized()) window.restore()
  if (!window.isVisible()) window.show()
  window.focus()
}
