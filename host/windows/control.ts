/*
 * Carries out what pages ask of windows. A request names a kind of window and an action; the kind
 * is resolved to a live window first, and without one the request is only logged. For child
 * windows the asking page helps to decide which one is meant.
 */
import { controlWindow, toggleDevTools, type WindowControlRequest } from '../../bridge/index.ts'
import { BrowserWindow, type WebContents } from '../../desktop/index.ts'
import { on } from '../messages.ts'
import { windowConfigs } from './config.ts'
import { childWindow, childWindowOf, loginWindow, mainWindow } from './registry.ts'

/** Most pages speak of their own window, if not always by its id. */
function meantChild(winId: string | undefined, sender: WebContents) {
  const own = childWindowOf(sender)
  // Ids may be shared, and childWindow() gives the newest, so a sender that has the id itself
  // comes first; otherwise an older form would close the newer one.
  return own?.winId === winId ? own?.window : (childWindow(winId) ?? own?.window)
}

export function handleWindowControl(request: WindowControlRequest, sender: WebContents) {
  const { windowType, action, payload = {} } = request
  const target = {
    main: mainWindow,
    login: loginWindow,
    childWindow: () => meantChild(payload.winId, sender),
  }[windowType]()
  if (!target) return console.log(`未找到目标窗口: ${windowType}, winId: ${payload.winId}`)

  switch (action) {
    case 'minimize':
      return target.minimize()
    case 'maximize':
      return target.isMaximized() ? target.unmaximize() : target.maximize()
    case 'unmaximize':
      return target.unmaximize()
    // For the main and the sign-in window this ends in hiding, unless the app is quitting.
    case 'close':
      return target.close()
    case 'minimize-to-tray':
      return target.hide()
    case 'resize': {
      if (!payload.width) return
      // Written to the shared config too, so windows created later open at this size.
      const config = windowConfigs[windowType]
      config.width = payload.width
      if (payload.height) config.height = payload.height
      return target.setSize(payload.width, payload.height ?? target.getSize()[1])
    }
  }
}

export function serveWindowControl() {
  on(controlWindow, handleWindowControl)
  on(toggleDevTools, (_nothing, sender) => {
    if (BrowserWindow.fromWebContents(sender)) return sender.toggleDevTools()
  })
}
