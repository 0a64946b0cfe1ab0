/**
 * What a preload script stands on. It runs in the page, before the page's own scripts, and is bundled with the
 * preload script; it must import nothing of the rest of the runtime.
 */
export interface IpcRendererEvent {
  readonly sender: IpcRenderer
}
export type IpcRendererListener = (event: IpcRendererEvent, ...args: never[]) => void

export interface IpcRenderer {
  /** Arguments travel as JSON. */
  send(channel: string, ...args: unknown[]): void
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  on(channel: string, listener: IpcRendererListener): IpcRenderer
  once(channel: string, listener: IpcRendererListener): IpcRenderer
  removeListener(channel: string, listener: IpcRendererListener): IpcRenderer
  removeAllListeners(channel: string): IpcRenderer
}

export interface Desktop {
  ipcRenderer: IpcRenderer
  pathOf(file: File): Promise<string>
}

/** The runtime puts this around every preload script. */
declare const __desktop: Desktop

export const ipcRenderer: IpcRenderer = __desktop.ipcRenderer

export const contextBridge = {
  /** Puts an object on the page's global scope that the page can't replace. */
  exposeInMainWorld(name: string, api: object): void {
    Object.defineProperty(globalThis, name, { value: api, enumerable: true })
  },
}

export const webUtils = {
  /** The full path of a file that was dropped, pasted or chosen; empty when it has none. */
  getPathForFile: (file: File): Promise<string> => __desktop.pathOf(file),
}
