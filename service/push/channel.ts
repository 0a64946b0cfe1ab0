import { randomUUID } from 'node:crypto'
import type { Frame, Member } from '../frame.ts'

interface Client {
  send(frame: Frame): void
  /** Whose window it is, once it is bound; 0 before. */
  account: number
  session: number
}

/** The open windows of people who are signed in, and of clients that wait for a sign-in by QR code. */
export class PushChannel {
  readonly #clients = new Map<string, Client>()

  /** Takes a connection in. The client learns its number from the first frame. */
  open(send: (frame: Frame) => void): string {
    const client_id = randomUUID().replaceAll('-', '')
    this.#clients.set(client_id, { send, account: 0, session: 0 })
    send({ action: 'connect', client_id })
    return client_id
  }

  close = (client_id: string) => void this.#clients.delete(client_id)

  /** What a client sends. Heartbeats are answered; nothing else is expected. */
  hear(client_id: string, text: string) {
    let frame: Partial<Frame> | null
    try {
      frame = JSON.parse(text) as Partial<Frame> | null
    } catch {
      return
    }
    if (frame?.action === 'heartbeat') this.tell(client_id, { action: 'heartbeat', client_id })
  }

  has = (client_id: string) => this.#clients.has(client_id)

  /** The accounts that have a window open. */
  present = () => new Set([...this.#clients.values()].map((client) => client.account))

  /** From now on the client hears what the person hears. False for a client that isn't connected. */
  bind(client_id: string, { staff_account_id, session_id }: Pick<Member, 'staff_account_id' | 'session_id'>) {
    const client = this.#clients.get(client_id)
    if (client) Object.assign(client, { account: staff_account_id, session: session_id })
    return client !== undefined
  }

  /** Sends a last frame to the windows of a session that has ended; they hear nothing after it. */
  dismiss(session_id: number, frame?: Frame) {
    for (const client of this.#clients.values())
      if (client.session === session_id) {
        Object.assign(client, { account: 0, session: 0 })
        if (frame) client.send(frame)
      }
  }

  deliver = (account: number, frame: Frame) => {
    for (const client of this.#clients.values()) if (client.account === account) client.send(frame)
  }

  /** To one client that nobody has signed in on yet. */
  tell(client_id: string, frame: Frame): boolean {
    const client = this.#clients.get(client_id)
    client?.send(frame)
    return client !== undefined
  }
}
