import {
  hideMainWindow,
  screenshotTaken,
  showMainWindow,
  takeScreenshot,
  type Screenshot,
} from '../../bridge/index.ts'
import {
  BrowserWindow,
  desktopCapturer,
  screen,
  type NativeImage,
  type WebContents,
} from '../../desktop/index.ts'
import { message } from '../answer.ts'
import { handle, on, pushTo } from '../messages.ts'
import { scriptOf } from '../page-scripts.ts'
import { mainWindow, reveal, windowInstances } from '../windows/registry.ts'
import { selectArea } from './select-area.ts'

/** Where the screens can't be seen: the window that asks, or another while that one is hidden. */
function windowToCapture(page: WebContents) {
  const own = BrowserWindow.fromWebContents(page)
  const others = windowInstances.childWindows.map((child) => child.window)
  return [own, ...others].find((window) => window?.isVisible() && !window.isMinimized())
}

async function capture(page: WebContents): Promise<Screenshot> {
  const [screens] = await desktopCapturer.getSources({ types: ['screen'] })
  if (screens) return selectOnScreens(screens.thumbnail)
  const window = windowToCapture(page)
  if (!window) return { type: 'error', error: '没有可以截取的窗口' }
  return select(window, await window.webContents.capturePage())
}

async function select(window: BrowserWindow, picture: NativeImage, ofScreens = false): Promise<Screenshot> {
  const chosen = await window.webContents.executeJavaScript(
    scriptOf(selectArea, picture.toDataURL(), ofScreens),
  )
  return chosen ? { type: 'ok', ...(chosen as object) } : { type: 'cancel' }
}

/** The frozen picture lies over all screens, point on point, until the person has marked a part. */
async function selectOnScreens(picture: NativeImage): Promise<Screenshot> {
  const { scaleFactor } = screen.getPrimaryDisplay()
  const { width, height } = picture.getSize()
  const window = new BrowserWindow({
    x: 0,
    y: 0,
    width: Math.round(width / scaleFactor),
    height: Math.round(height / scaleFactor),
    frame: false,
    resizable: false,
    alwaysOnTop: true,
    skipTaskbar: true,
    show: false,
  })
  void window.loadURL('about:blank')
  // An empty window over everything would flash.
  window.webContents.executeJavaScript(scriptOf(hasPicture)).then(
    () => window.show(),
    () => {},
  )
  const gone = new Promise<Screenshot>((resolve) => window.once('closed', () => resolve({ type: 'cancel' })))
  try {
    return await Promise.race([select(window, picture, true), gone])
  } finally {
    window.destroy()
  }
}

/** Runs in the page: answers once the picture lies in it. */
const hasPicture = () =>
  new Promise<void>((resolve) => {
    const look = setInterval(() => {
      if (!document.images[0]?.complete) return
      clearInterval(look)
      resolve()
    }, 20)
  })

/** Until the screen shows what lay behind a window. */
const HIDING_MS = 400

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
    pushTo(sender, screenshotTaken, result)
  })
  handle(hideMainWindow, async () => {
    mainWindow()?.hide()
    await new Promise((resolve) => setTimeout(resolve, HIDING_MS))
  })
  handle(showMainWindow, () => {
    const main = mainWindow()
    if (main) reveal(main)
  })
}
