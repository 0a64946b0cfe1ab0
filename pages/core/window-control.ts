import {
  controlWindow,
  endChildren,
  readChildWindowQuery,
  showMainWindow,
  type WindowControlRequest,
  type WindowType,
} from '@bridge'
import { ask, hasHost, tell } from './host.ts'

/** Minimises, closes or resizes a window; answers whether the host was asked. */
export function sendWindowControl(
  windowType: WindowType,
  action: WindowControlRequest['action'],
  payload?: WindowControlRequest['payload'],
) {
  if (!hasHost()) return false
  try {
    tell(controlWindow, { windowType, action, payload })
    return true
  } catch (error) {
    console.error(`窗口操作 ${action} 失败:`, error)
    return false
  }
}

/** What is half written in this window isn't wanted any more: its person closes it, not the end of his session. */
export const GIVEN_UP = 'given-up'

/** Closes the child window in which this page stands. */
export function closeChildWindow(winId: string) {
  window.dispatchEvent(new Event(GIVEN_UP))
  sendWindowControl('childWindow', 'close', { winId })
}

/** What the main window is about to say of the session must not wait behind those that were opened from it. */
export function endChildWindows() {
  if (hasHost() && !readChildWindowQuery(location.hash).winId) tell(endChildren)
}

/** What the main window has to ask is seen, wherever that is: in the tray, minimised or behind others. */
export function comeToFront() {
  if (!readChildWindowQuery(location.hash).winId) ask(showMainWindow).catch(() => {})
}

export const resizeMainWindow = (width: number) => void sendWindowControl('main', 'resize', { width })
