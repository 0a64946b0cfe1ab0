import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts'
import type { Readable, Writable } from 'node:stream'

export type Commands = ProtocolMapping.Commands
export type Events = ProtocolMapping.Events
export type Parameters<M extends keyof Commands> = Commands[M]['paramsType']
export type Result<M extends keyof Commands> = Commands[M]['returnType']

export type BrowserEvent = {
  [M in keyof Events]: { method: M; params: Events[M][0]; sessionId?: string }
}[keyof Events]

interface Reply {
  id: number
  result?: unknown
  error?: { message: string }
}

interface Call {
  sessionId?: string
  resolve(result: never): void
  reject(error: Error): void
}

/** What was asked has no answer, for whoever would give it has ended. */
export class Gone extends Error {}

/** The DevTools protocol over a pair of pipes. The browser ends by itself when they close. */
export class Connection {
  #lastId = 0
  #calls = new Map<number, Call>()
  #closed = false

  constructor(
    readonly output: Writable,
    input: Readable,
    readonly onEvent: (event: BrowserEvent) => void,
    onClose: () => void,
  ) {
    let rest = ''
    input.setEncoding('utf8')
    input.on('data', (data: string) => {
      const messages = (rest + data).split('\0')
      rest = messages.pop() ?? ''
      for (const message of messages) this.#receive(JSON.parse(message) as Reply | BrowserEvent)
    })
    input.on('close', () => {
      this.#closed = true
      this.#refuse('The browser has ended')
      onClose()
    })
    // A browser that ended takes nothing more; its end is told above.
    output.on('error', () => {})
    input.on('error', () => {})
  }

  send<M extends keyof Commands>(
    method: M,
    params?: Parameters<M>[0],
    sessionId?: string,
  ): Promise<Result<M>> {
    if (this.#closed) return Promise.reject(new Gone('The browser has ended'))
    const id = ++this.#lastId
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return new Promise((resolve, reject) => this.#calls.set(id, { sessionId, resolve, reject }))
  }

  /** The page behind a session is gone; the browser leaves open what it was asked. */
  forget(sessionId: string) {
    this.#refuse('The window is gone', (call) => call.sessionId === sessionId)
  }

  #refuse(reason: string, which = (_call: Call) => true) {
    for (const [id, call] of this.#calls) {
      if (!which(call)) continue
      this.#calls.delete(id)
      call.reject(new Gone(reason))
    }
  }

  #receive(message: Reply | BrowserEvent) {
    if ('method' in message) return this.onEvent(message)
    const call = this.#calls.get(message.id)
    this.#calls.delete(message.id)
    if (message.error) call?.reject(new Error(message.error.message))
    else call?.resolve(message.result as never)
  }
}
