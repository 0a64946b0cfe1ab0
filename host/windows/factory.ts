import { maximised, reinstalled, restored } from '../../bridge/index.ts'
import { BrowserWindow, type BrowserWindowOptions } from '../../desktop/index.ts'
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

/** How the last one of each stood: where, whether in the tray, and what it filled. */
const places: Partial<Record<'main' | 'login', BrowserWindowOptions & { state?: 'maximize' | 'minimize' }>> =
  {}

function keepPlace(windowType: 'main' | 'login', window: BrowserWindow) {
  const keep = () => {
    const state = window.isMaximized() ? 'maximize' : window.isMinimized() ? 'minimize' : undefined
    places[windowType] = {
      ...(state ? places[windowType] : window.getBounds()),
      show: window.isVisible(),
      state,
    }
  }
  keep()
  for (const event of [
    'move',
    'resize',
    'show',
    'hide',
    'maximize',
    'unmaximize',
    'minimize',
    'restore',
  ] as const)
    window.on(event, keep)
}

/** The window went without being asked, as when its browser has died, and comes back as it was. */
export function reopenWindow(windowType: 'main' | 'login') {
  const { state, ...place } = places[windowType] ?? {}
  const window = createWindow(windowType, place)
  if (state) window.once('ready-to-show', () => window[state]())
}

/** Opens the main or the sign-in window. Callers see to it that there is only one of each. */
export function createWindow(windowType: 'main' | 'login', place: BrowserWindowOptions = {}): BrowserWindow {
  const config = windowConfigs[windowType]
  const window = new BrowserWindow({
    width: config.width,
    height: config.height,
    ...config.options,
    ...place,
    webPreferences,
  })
  windowInstances[windowType] = window
  keepPlace(windowType, window)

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
