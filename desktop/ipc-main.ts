import { EventEmitter } from 'node:events'
import type { WebContents } from './web-contents.ts'

export interface SenderFrame {
  readonly url: string
  readonly origin: string
}
export interface IpcMainInvokeEvent {
  readonly sender: WebContents
  /** Always the top frame: no other frame can send. */
  readonly senderFrame: SenderFrame
}
export interface IpcMainEvent extends IpcMainInvokeEvent {
  reply(channel: string, ...args: unknown[]): void
}

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown

class IpcMain extends EventEmitter<Record<string, [event: IpcMainEvent, ...args: unknown[]]>> {
  #handlers = new Map<string, Handler>()

  /** The page's promise gets what the handler returns; a handler that throws rejects it with the message. */
  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`A handler for '${channel}' is there already`)
    this.#handlers.set(channel, handler)
  }
  removeHandler(channel: string): void {
    this.#handlers.delete(channel)
  }
  /** The runtime's own call for a page's question. */
  async answer(channel: string, event: IpcMainInvokeEvent, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(event, ...args)
  }
}

export const ipcMain = new IpcMain()
