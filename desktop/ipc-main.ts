import { pending } from './pending.ts'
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

type Listener = (event: IpcMainEvent, ...args: unknown[]) => void
type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown

class IpcMain {
  on(_channel: string, _listener: Listener): this {
    return pending()
  }
  once(_channel: string, _listener: Listener): this {
    return pending()
  }
  removeListener(_channel: string, _listener: Listener): this {
    return pending()
  }
  removeAllListeners(_channel?: string): this {
    return pending()
  }
  /** The page's promise gets what the handler returns; a handler that throws rejects it with the message. */
  handle(_channel: string, _handler: Handler): void {
    pending()
  }
  removeHandler(_channel: string): void {
    pending()
  }
}

export const ipcMain = new IpcMain()
