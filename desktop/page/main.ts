import type { Desktop } from '../renderer.ts'
import { messenger } from './ipc.ts'
import type { FromPage } from './messages.ts'
import { behaveAsWindow, display, border } from './window.ts'

export { keepBrowserAway } from './guard.ts'

/** Connects a page of ours with the runtime, before the page's own scripts run. */
export function connect(
  send: (text: string) => void,
  receiverName: string,
  hasCloseButton: boolean,
): Desktop {
  const post = (...message: FromPage) => send(JSON.stringify(message))
  const { desktop, receiver } = messenger(post)
  Object.assign(receiver, behaveAsWindow(post, hasCloseButton))
  Object.defineProperty(globalThis, receiverName, { value: receiver })

  post('ready', border(), display())
  return desktop
}
