/*
 * Takes the person to a module of the client. The popup is hidden and the child windows are left
 * first; then the main window, or the sign-in window in its absence, is brought forward and its
 * page is told where to go. A page that is still loading gets the request once it has loaded.
 */
import { jump, requestJump, type JumpRequest } from '../../bridge/index.ts'
import type { BrowserWindow } from '../../desktop/index.ts'
import { appendSessionDebugLog } from '../diagnostics/log.ts'
import { on, pushTo } from '../messages.ts'
import { hideMessageWindow } from '../tray/popup.ts'
import { leaveChildWindows } from './children.ts'
import { loginWindow, mainWindow, reveal } from './registry.ts'

export function focusPrimaryAppWindow(source = 'unknown'): BrowserWindow | undefined {
  const main = mainWindow()
  const login = loginWindow()
  const window = main ?? login
  if (window) reveal(window)
  if (main) appendSessionDebugLog('focus-primary', { source, target: 'main' })
  else if (login)
    appendSessionDebugLog('focus-primary-fallback-login', { source, warning: 'main_missing_show_login' })
  else appendSessionDebugLog('focus-primary-no-window', { source })
  return window
}

/** Jumps that wait for their window's page to load; of several only the last is made. */
const pendingMainJumpModule = new WeakMap<BrowserWindow, JumpRequest>()

export function deliverExecuteJumpModule(window: BrowserWindow, request: JumpRequest) {
  if (!window.webContents.isLoading()) return pushTo(window, jump, request)
  const waiting = pendingMainJumpModule.has(window)
  pendingMainJumpModule.set(window, request)
  // The listener of the first request reads the map only when the page has loaded, so a later
  // request just replaces the entry. A second listener would find the entry deleted and send
  // undefined.
  if (waiting) return
  window.webContents.once('did-finish-load', () => {
    pushTo(window, jump, pendingMainJumpModule.get(window)!)
    pendingMainJumpModule.delete(window)
  })
}

export function handleJumpToModule(request: JumpRequest) {
  hideMessageWindow()
  leaveChildWindows()
  const window = focusPrimaryAppWindow(requestJump.name)
  if (window) deliverExecuteJumpModule(window, request)
  else console.log('主窗口不存在或已销毁，无法执行跳转')
}

export const serveJumps = () => on(requestJump, handleJumpToModule)
