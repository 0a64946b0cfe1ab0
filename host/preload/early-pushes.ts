import {
  database,
  jump,
  maximised,
  notificationClicked,
  pendingJump,
  reinstalled,
  trayList,
} from '../../bridge/index.ts'
import type { IpcRenderer, IpcRendererListener } from '../../desktop/renderer.ts'

/** What a page must not miss because the view that listens is still loading. */
const kept = [
  database.databaseNotice,
  jump,
  maximised,
  pendingJump,
  notificationClicked,
  reinstalled,
  trayList,
]

/** The page's listeners. The latest early push of a kind waits for the first listener of that kind. */
export function keepEarlyPushes(ipc: IpcRenderer) {
  const early = new Map<string, Parameters<IpcRendererListener>>()
  const keepers = new Map<string, IpcRendererListener>()
  for (const { name } of kept) {
    const keep: IpcRendererListener = (...push) => early.set(name, push)
    keepers.set(name, keep)
    ipc.on(name, keep)
  }

  return {
    on(name: string, listener: IpcRendererListener) {
      ipc.on(name, listener)
      const keep = keepers.get(name)
      if (!keep) return
      ipc.removeListener(name, keep)
      keepers.delete(name)
      const push = early.get(name)
      if (push) queueMicrotask(() => listener(...push))
    },
    once: (name: string, listener: IpcRendererListener) => void ipc.once(name, listener),
    removeListener: (name: string, listener: IpcRendererListener) => void ipc.removeListener(name, listener),
    removeAllListeners: (name: string) => void ipc.removeAllListeners(name),
  }
}
