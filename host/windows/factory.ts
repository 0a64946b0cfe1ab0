import { maximised, reinstalled, restored } from '../../bridge/index.ts'
import { BrowserWindow } from '../../desktop/index.ts'
import { developing } from '../environment.ts'
import { pushTo } from '../messages.ts'
import { state } from '../state.ts'
import { shortcutsWhileFocused } from '../system/shortcuts.ts'
import { keepZoom } from '../system/zoom.ts'
import { primaryAddress, webPreferences, windowConfigs } from './config.ts'
import { windowInstances } from './registry.ts'

/** Keeps the window's title bar right, also that of a page which has only just been loaded. */
export function tellMaximised(window: BrowserWindow) {
  window.on('maximize', () => pushTo(window, maximised))
  window.on('unmaximize', () => pushTo(window, restored))
  window.webContents.on('did-finish-load', () => {
    if (window.isMaximized()) pushTo(window, maximised)
  })
}

/** Opens the main or the sign-in window. Callers see to it that there is only one of each. */
export function createWindow(windowType: 'main' | 'login'): BrowserWindow {
  const config = windowConfigs[windowType]
  const window = new BrowserWindow({
    width: config.width,
    height: config.height,
    ...config.options,
    webPreferences,
  })
  windowInstances[windowType] = window

  window.webContents.once('did-finish-load', () => {
    if (!state.needClearStorageOnReinstall) return
    state.needClearStorageOnReinstall = false
    pushTo(window, reinstalled)
  })
  tellMaximised(window)
  window.on('close', (event) => {
    // Only quitting ends it: otherwise it waits in the tray.
    if (state.isQuiting) return
    event.preventDefault()
    void import('../tray/tray.ts').then(({ createTray }) => createTray())
    window.hide()
  })
  window.on('closed', () => {
    if (windowInstances[windowType] === window) windowInstances[windowType] = null
  })
  if (windowType === 'main') {
    shortcutsWhileFocused(window)
    keepZoom(window)
  }

  if (developing) window.webContents.openDevTools({ mode: 'detach' })
  window.loadURL(primaryAddress(config.route)).catch((error: unknown) => {
    console.error(`页面加载失败 (${windowType}):`, error)
  })
  return window
}

export const createLoginWindow = () => createWindow('login')
