import { quitApp, quitWarning } from '../bridge/index.ts'
import { app, globalShortcut } from '../desktop/index.ts'
import { mayLeaveAll } from './edits.ts'
import { on, pushTo } from './messages.ts'
import { state } from './state.ts'
import { stopTrayFlash } from './tray/icon.ts'
import { destroyMessageWindow } from './tray/popup.ts'
import { primaryWindow } from './windows/registry.ts'

const FAREWELL_MS = 600

/** Quits for the person: the page first closes its connection to the service. */
export async function quitFromTray() {
  if (!(await mayLeaveAll())) return
  leave()
  const window = primaryWindow()
  pushTo(window, quitWarning, { actions: ['close-websocket'] })
  if (window) setTimeout(() => app.quit(), FAREWELL_MS)
  else app.quit()
}

function leave() {
  state.isQuiting = true
  destroyMessageWindow()
  stopTrayFlash()
}

export function serveQuitting() {
  on(quitApp, () => app.quit())
  app.on('before-quit', leave)
  app.on('window-all-closed', () => {
    // Between two main windows there may be none for a moment.
    if (process.platform !== 'darwin' && !state.loginSuccessFlowActive) app.quit()
  })
  app.on('quit', (_event, exitCode) => {
    globalShortcut.unregisterAll()
    console.log(`应用已退出，退出码: ${exitCode}`)
  })
}
