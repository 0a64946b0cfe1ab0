import type { HostBridge, Notice, Payload, Push, Request } from '@bridge'

declare global {
  interface Window {
    hostBridge?: HostBridge
  }
}

/** The desktop host, or nothing when the page runs outside the client. */
export const host = (): HostBridge | undefined => globalThis.window?.hostBridge
export const hasHost = () => host() !== undefined

function need(): HostBridge {
  const bridge = host()
  if (!bridge) throw new Error('与桌面端的通道不可用，请在Velqa客户端中使用')
  return bridge
}

/** Tells the host something. Throws without the host. */
export function tell<P>(message: Notice<P>, ...[payload]: Payload<P>) {
  need().messages.send(message.name, plain(payload))
}

/** Asks the host. Rejects without the host, and when the host refuses. */
export async function ask<P, R>(message: Request<P, R>, ...[payload]: Payload<P>): Promise<R> {
  return (await need().messages.invoke(message.name, plain(payload))) as R
}

/** Hears a push until the returned function is called. Without the host nothing is ever heard. */
export function hear<P>(message: Push<P>, listener: (payload: P) => void): () => void {
  const bridge = host()
  if (!bridge) return () => {}
  const wrapped = (_event: unknown, payload: P) => listener(payload)
  bridge.messages.on(message.name, wrapped)
  return () => bridge.messages.removeListener(message.name, wrapped)
}

/** Messages travel as JSON; reactive records of a page become plain ones. */
const plain = (value: unknown) =>
  value === undefined ? undefined : (JSON.parse(JSON.stringify(value)) as unknown)
