import {
  childExists,
  childList,
  childResult,
  childResultPush,
  closeAllChildren,
  closeOverlays,
  editing,
  endChildren,
  openChild,
  overlay,
  writeChildWindowQuery,
  type ChildWindowRequest,
  type ChildWindowResult,
} from '../../bridge/index.ts'
import { BrowserWindow } from '../../desktop/index.ts'
import { developing } from '../environment.ts'
import { handle, on, pushTo } from '../messages.ts'
import { centredOn } from './bounds.ts'
import { pageAddress, webPreferences, windowConfigs } from './config.ts'
import { tellMaximised } from './factory.ts'
import {
  type ChildWindow,
  childWindow,
  childWindowOf,
  mainWindow,
  reveal,
  windowInstances,
} from './registry.ts'

export function openChildWindow(request: ChildWindowRequest) {
  const { winId = 'default', disableMainWindow: modal = true, parentWindowId } = request
  const open = childWindow(winId)
  if (request.allowMultiple && open) {
    if (open.isMinimized()) open.restore()
    return open.focus()
  }

  const parent = childWindow(parentWindowId)
  if (parentWindowId && !parent) console.warn(`父窗口 ${parentWindowId} 不存在或已销毁，使用默认行为`)
  const opener = parent ?? mainWindow()
  // The second half of a double click: what the first one opens doesn't cover the opener yet.
  if (
    modal &&
    windowInstances.childWindows.some((child) => covers(opener)(child) && !child.window.isVisible())
  )
    return

  const { options, route, width, height } = windowConfigs.childWindow
  const { resizable, minimizable, maximizable, ...size } = request.windowSize ?? {}
  const window = new BrowserWindow({
    ...options,
    resizable: resizable ?? options.resizable,
    minimizable,
    maximizable,
    ...centredOn(opener?.getBounds(), { width: size.width ?? width, height: size.height ?? height }),
    modal,
    // What locks its opener stays above it.
    parent: modal ? opener : parent,
    show: false,
    webPreferences,
  })
  tellMaximised(window)
  const child = { winId, window, modal, opener, edited: false }
  windowInstances.childWindows.push(child)
  if (modal) {
    pushTo(opener, overlay, true)
    mainWindow()?.setEnabled(false)
  }

  window.once('ready-to-show', () => window.show())
  // Asked to close, or gone without being asked: whichever comes first.
  const release = () => {
    if (!windowInstances.childWindows.includes(child)) return
    windowInstances.childWindows = windowInstances.childWindows.filter((other) => other !== child)
    // Another window may still have to be answered there.
    pushTo(opener, overlay, windowInstances.childWindows.some(covers(opener)))
    if (modal) unlock(parent)
  }
  window.once('close', release)
  window.once('closed', release)

  if (developing) window.webContents.openDevTools({ mode: 'detach' })
  const query = writeChildWindowQuery({
    component: request.componentName,
    title: request.title ?? '',
    props: request.props ?? {},
    winId,
    resizable: resizable ?? options.resizable ?? true,
  })
  window.loadURL(`${pageAddress(route)}?${query}`).catch((error: unknown) => {
    console.error(`子窗口 ${winId} 加载失败:`, error)
  })
}

const covers = (opener: BrowserWindow | undefined) => (child: ChildWindow) =>
  child.modal && child.opener === opener

/** The main window waits for the last modal one. */
export const lockMainWindow = () =>
  mainWindow()?.setEnabled(!windowInstances.childWindows.some((child) => child.modal))

/** After a modal window the person goes on where it was opened. */
function unlock(parent: BrowserWindow | undefined) {
  lockMainWindow()
  const next = parent && !parent.isDestroyed() ? parent : mainWindow()
  if (!next) return
  reveal(next)
  next.moveTop()
}

/** What lies over the main window's own page stays. */
const endChildWindows = () => [...windowInstances.childWindows].forEach(({ window }) => window.close())
export function closeAllChildWindows() {
  endChildWindows()
  const main = mainWindow()
  main?.setEnabled(true)
  pushTo(main, overlay, false)
  pushTo(main, closeOverlays)
}

/** The person is led elsewhere. Windows in which he is writing stay, with those that they were opened from. */
export function leaveChildWindows() {
  const { childWindows } = windowInstances
  const isNeeded = (child: ChildWindow): boolean =>
    child.edited || childWindows.some((other) => other.opener === child.window && isNeeded(other))
  if (!childWindows.some(isNeeded)) return closeAllChildWindows()
  childWindows.filter((child) => !isNeeded(child)).forEach(({ window }) => window.close())
  pushTo(mainWindow(), closeOverlays)
}

/** A child window's outcome goes to the main window and, where one child opened another, to that one too. */
function relayResult(result: ChildWindowResult) {
  const main = mainWindow()
  if (!main) console.log('主窗口实例不存在')
  pushTo(main, childResultPush, result)
  pushTo(childWindow(result?.parentWindowId), childResultPush, result)
}

export function serveChildWindows() {
  on(openChild, openChildWindow)
  on(closeAllChildren, leaveChildWindows)
  on(endChildren, endChildWindows)
  on(editing, (edited, page) => void Object.assign(childWindowOf(page) ?? {}, { edited }))
  on(childResult, relayResult)
  handle(childExists, (winId) => childWindow(winId) !== undefined)
  handle(childList, () => [...new Set(windowInstances.childWindows.map((child) => child.winId))])
}
