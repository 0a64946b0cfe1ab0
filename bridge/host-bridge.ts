import type { Screenshot, VersionInfoReply } from './system.ts'
import type { FileReply } from './files.ts'

type Listener = (event: unknown, payload: never) => void

/** Where the service is, as the host was configured. Pages may override each address locally. */
export interface Endpoints {
  console: string
  api: string
  site: string
  file: string
  socket: string
  /** The key of the map service; without one maps are only drawn. */
  mapKey: string
}

/** The one object through which a page reaches the host; `pages/core/host.ts` gives it types. */
export interface HostBridge {
  messages: {
    send(name: string, data?: unknown): void
    invoke(name: string, ...data: unknown[]): Promise<unknown>
    on(name: string, listener: Listener): void
    once(name: string, listener: Listener): void
    removeListener(name: string, listener: Listener): void
    removeAllListeners(name: string): void
  }
  fs: {
    existsSync(path: string): Promise<boolean>
    statSync(path: string): Promise<unknown>
    access(path: string): Promise<boolean>
  }
  endpoints: Partial<Endpoints>
  onAppWillQuit(callback: (warning: { actions: string[] }) => void): void
  openScreenshot(): Promise<Screenshot>
  saveFile(url: string, fileName?: string): Promise<FileReply>
  cacheFile(url: string, fileName?: string): Promise<FileReply>
  openFileDirectly(url: string, fileName?: string): Promise<FileReply>
  /** Where a file lies that was dropped, pasted or chosen; empty when it has no place of its own. */
  getPathForFile(file: File): Promise<string>
  hideMainWindow(): Promise<void>
  showMainWindow(): Promise<void>
  onDragEnter(callback: (event: unknown, items: { kind: string; type: string }[]) => void): void
  onDragLeave(callback: (event: unknown) => void): void
  onDropFiles(callback: (event: unknown, paths: string[]) => void): void
  removeDragEnterListener(): void
  removeDragLeaveListener(): void
  removeDropFilesListener(): void
  checkForUpdates(): Promise<unknown>
  getVersionInfo(): Promise<VersionInfoReply>
  getAppBuildId(): Promise<string>
  shell: { openExternal(url: string): Promise<void> }
}
