import { trayList } from '../../bridge/index.ts'
import { BrowserWindow, screen } from '../../desktop/index.ts'
import { pushTo } from '../messages.ts'
import { state } from '../state.ts'
import { pageAddress, webPreferences } from '../windows/config.ts'
import { DEFAULT_TRAY_TOOLTIP, trayIcon } from './icon.ts'
import { contains, popupBounds } from './place.ts'

const POLL_MS = 50
/** How long the popup stays when the pointer left it, is still close by, or never came. */
const LEFT_MS = 80
const NEARBY_MS = 500
const NEARBY_PX = 30
const UNVISITED_MS = 10_000

const nowhere = { x: 0, y: 0, width: 0, height: 0 }

let messageWindow: BrowserWindow | undefined
let ready: Promise<void> = Promise.resolve()
let watch: NodeJS.Timeout | undefined
/** The tray icon reports its own visitors. */
export const pointer = { overTray: false }

/** Builds the popup ahead of its first use, so that it shows without a wait. */
export function ensureMessageWindow(): Promise<void> {
  if (state.isQuiting || !trayIcon()) return Promise.reject(new Error('tray not ready'))
  if (messageWindow && !messageWindow.isDestroyed()) return ready

  const window = new BrowserWindow({
    ...popupBounds(1, nowhere, nowhere),
    frame: false,
    resizable: false,
    alwaysOnTop: true,
    skipTaskbar: true,
    focusable: false,
    show: false,
    webPreferences,
  })
  messageWindow = window
  // Also when the page starts anew.
  window.webContents.on('did-finish-load', pushTrayList)
  ready = window.loadURL(`${pageAddress('/message-window')}?prewarm=1&messages=%5B%5D`)
  ready.catch(() => !window.isDestroyed() && window.destroy())
  return ready
}

export const isMessageWindowOpen = () => watch !== undefined

export function pushTrayList() {
  pushTo(messageWindow, trayList, state.trayMessages)
  if (isMessageWindowOpen()) placeMessageWindow()
}

function placeMessageWindow() {
  const place = trayIcon()?.getBounds()
  if (!place || !messageWindow || messageWindow.isDestroyed()) return
  const display = screen.getDisplayNearestPoint(place).workArea
  messageWindow.setBounds(popupBounds(state.trayMessages.length, place, display))
}

export async function showMessageWindow() {
  const tray = trayIcon()
  if (!tray || state.trayMessages.length === 0) return
  await ensureMessageWindow()
  // Meanwhile the list may have been read, or the session may have ended.
  if (!messageWindow || messageWindow.isDestroyed() || state.trayMessages.length === 0) return
  pushTrayList()
  placeMessageWindow()
  messageWindow.showInactive()
  tray.setToolTip('')
  hideWhenLeft(messageWindow)
}

/** Hides the popup once the pointer has left both it and the tray icon, but not on the way between them. */
function hideWhenLeft(window: BrowserWindow) {
  let visited = false
  let lastInside = performance.now()
  clearInterval(watch)
  watch = setInterval(() => {
    if (window.isDestroyed()) return hideMessageWindow()
    const bounds = window.getBounds()
    const cursor = screen.getCursorScreenPoint()
    if (pointer.overTray || contains(bounds, cursor)) {
      visited = true
      lastInside = performance.now()
      return
    }
    const patience = !visited ? UNVISITED_MS : contains(bounds, cursor, NEARBY_PX) ? NEARBY_MS : LEFT_MS
    if (performance.now() - lastInside >= patience) hideMessageWindow()
  }, POLL_MS)
}

export function hideMessageWindow() {
  if (!watch) return
  clearInterval(watch)
  watch = undefined
  if (messageWindow && !messageWindow.isDestroyed()) messageWindow.hide()
  trayIcon()?.setToolTip(DEFAULT_TRAY_TOOLTIP)
}

/** The next popup is a fresh one, which reads the session anew. */
export function destroyMessageWindow() {
  hideMessageWindow()
  if (messageWindow && !messageWindow.isDestroyed()) messageWindow.destroy()
  messageWindow = undefined
}
