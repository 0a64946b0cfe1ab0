/*
 * Turns one-way messages into calls with answers and into channels to listen on. `ask` numbers a
 * question and keeps its promise in `calls` until `receiver.reply` brings the same number back,
 * while `receiver.push` serves the listeners gathered by `ipcRenderer`. The two returned objects
 * share this state, so they work only as a pair from the same `messenger` call.
 */
import type { Desktop, IpcRenderer, IpcRendererListener } from '../renderer.ts'
import type { FromPage, ToPage } from './messages.ts'

interface Call {
  resolve(value: unknown): void
  reject(error: Error): void
}

/** The page's side of the messages: what a preload script gets, and what the runtime calls. */
export function messenger(post: (...message: FromPage) => void) {
  const listeners = new Map<string, { listener: IpcRendererListener; once: boolean }[]>()
  const calls = new Map<number, Call>()
  const files = new Map<number, File>()
  const pieces: string[] = []
  // Calls and files draw from one counter: a first `pathOf` keeps its file as 1 and asks as call
  // 2.
  let last = 0

  const ask = (message: (call: number) => FromPage) =>
    new Promise<unknown>((resolve, reject) => {
      // Kept before the message goes out, so that even an immediate answer finds its promise.
      calls.set(++last, { resolve, reject })
      post(...message(last))
    })
  const of = (channel: string) => listeners.get(channel) ?? []

  const ipcRenderer: IpcRenderer = {
    send: (channel, ...args) => post('send', channel, args),
    invoke: (channel, ...args) => ask((call) => ['invoke', call, channel, args]),
    on(channel, listener) {
      // Makes a new list instead of changing the old one, which `push` may be going through.
      listeners.set(channel, [...of(channel), { listener, once: false }])
      return ipcRenderer
    },
    once(channel, listener) {
      listeners.set(channel, [...of(channel), { listener, once: true }])
      return ipcRenderer
    },
    removeListener(channel, listener) {
      // Of a listener that was added twice, only the latest entry goes. One that isn't there gives
      // -1, which matches no index.
      const at = of(channel).findLastIndex((entry) => entry.listener === listener)
      listeners.set(
        channel,
        of(channel).filter((_, index) => index !== at),
      )
      return ipcRenderer
    },
    removeAllListeners(channel) {
      listeners.delete(channel)
      return ipcRenderer
    },
  }

  const desktop: Desktop = {
    ipcRenderer,
    async pathOf(file) {
      // A `File` can't travel as JSON, so the message carries a number by which the runtime can
      // get it through `receiver.file`. The entry goes when the answer is there, also after an
      // error.
      const number = ++last
      files.set(number, file)
      try {
        return (await ask((call) => ['path', call, number])) as string
      } finally {
        files.delete(number)
      }
    },
  }

  const receiver: ToPage = {
    push(channel, args) {
      const hearing = of(channel)
      // Those that hear once leave before anyone is called, so a `push` from within a listener
      // doesn't reach them again.
      if (hearing.some((entry) => entry.once))
        listeners.set(
          channel,
          hearing.filter((entry) => !entry.once),
        )
      for (const { listener } of hearing) {
        // One listener that throws must not keep the others from hearing.
        try {
          listener({ sender: ipcRenderer }, ...(args as never[]))
        } catch (error) {
          reportError(error)
        }
      }
    },
    reply(call, error, value) {
      const waiting = calls.get(call)
      calls.delete(call)
      if (error === null) waiting?.resolve(value)
      else waiting?.reject(new Error(error))
    },
    file: (number) => files.get(number),
    // `connect` puts the functions of `behaveAsWindow` over these two.
    shortcuts() {},
    edges() {},
    piece: (text) => void pieces.push(text),
    whole(name) {
      const call = receiver[name] as (...args: unknown[]) => unknown
      // `splice(0)` empties the list as it reads it, so the next long call starts afresh.
      call(...(JSON.parse(pieces.splice(0).join('')) as unknown[]))
    },
  }
  return { desktop, receiver }
}
