import { controlWindow, type WindowControlRequest, type WindowType } from '@bridge'
import { hasHost, tell } from './host.ts'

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

/** Closes the child window of that id, or the one that asks when there is none. */
export const closeChildWindow = (winId: string) => void sendWindowControl('childWindow', 'close', { winId })

export const resizeMainWindow = (width: number) => void sendWindowControl('main', 'resize', { width })
