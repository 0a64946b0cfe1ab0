import {
  hideMainWindow,
  screenshotTaken,
  showMainWindow,
  takeScreenshot,
  type Screenshot,
} from '../../bridge/index.ts'
import { BrowserWindow, type WebContents } from '../../desktop/index.ts'
import { message } from '../answer.ts'
import { handle, on, push } from '../messages.ts'
import { scriptOf } from '../page-scripts.ts'
import { mainWindow, reveal, windowInstances } from '../windows/registry.ts'
import { selectArea } from './select-area.ts'

/** The client can see its own windows: the one that asks, or another while that one is hidden. */
function windowToCapture(page: WebContents) {
  const own = BrowserWindow.fromWebContents(page)
  const others = windowInstances.childWindows.map((child) => child.window)
  return [own, ...others].find((window) => window?.isVisible() && !window.isMinimized())
}

async function capture(page: WebContents): Promise<Screenshot> {
  const window = windowToCapture(page)
  if (!window) return { type: 'error', error: '没有可以截取的窗口' }
  const picture = await window.webContents.capturePage()
  const chosen = await window.webContents.executeJavaScript(scriptOf(selectArea, picture.toDataURL()))
  return chosen ? { type: 'ok', ...(chosen as object) } : { type: 'cancel' }
}

let capturing = false

export function serveScreenshots() {
  on(takeScreenshot, async (_nothing, sender) => {
    // One result answers everybody who asked meanwhile.
    if (capturing) return
    capturing = true
    const result = await capture(sender).catch((error): Screenshot => ({
      type: 'error',
      error: message(error),
    }))
    capturing = false
    const main = mainWindow()
    if (main && !main.isVisible()) reveal(main)
    push(sender, screenshotTaken, result)
  })
  handle(hideMainWindow, () => mainWindow()?.hide())
  handle(showMainWindow, () => {
    const main = mainWindow()
    if (main) reveal(main)
  })
}
