import { jump, notificationClicked, pendingJump, reinstalled, trayList } from '../../bridge/index.ts'
import type { IpcRenderer, IpcRendererEvent } from '../../desktop/renderer.ts'

type Listener = (event: IpcRendererEvent, payload: never) => void
type Untyped = Parameters<IpcRenderer['on']>[1]

/** What a page must not miss because the view that listens is still loading. */
const kept = [jump, pendingJump, notificationClicked, reinstalled, trayList]

/** The page's listeners. The latest early push of a kind waits for the first listener of that kind. */
export function keepEarlyPushes(ipc: IpcRenderer) {
  const waiting = new Map<string, Parameters<Untyped> | undefined>(kept.map(({ name }) => [name, undefined]))
  const keepers = new Map<string, Untyped>()
  for (const { name } of kept) {
    const keep: Untyped = (...push) => waiting.set(name, push)
    keepers.set(name, keep)
    ipc.on(name, keep)
  }

  return {
    on(name: string, listener: Listener) {
      ipc.on(name, listener as Untyped)
      const keep = keepers.get(name)
      if (!keep) return
      ipc.removeListener(name, keep)
      keepers.delete(name)
      const push = waiting.get(name)
      if (push) queueMicrotask(() => (listener as Untyped)(...push))
    },
    once: (name: string, listener: Listener) => void ipc.once(name, listener as Untyped),
    removeListener: (name: string, listener: Listener) => void ipc.removeListener(name, listener as Untyped),
    removeAllListeners: (name: string) => void ipc.removeAllListeners(name),
  }
}
