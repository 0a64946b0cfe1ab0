/*
 * Installs a recording host as `window.hostBridge` and returns the handles by which a test reads
 * and drives it. What the page sends, invokes or opens lands in one shared list in call order,
 * while replies and listeners are kept by message name. Calling it again replaces the bridge and
 * starts with empty records.
 */
import type { HostBridge, Notice, Push, Request } from '@bridge'

/** For tests: a host that writes down what it is told, answers as asked and pushes at will. */
export function fakeHost(endpoints: HostBridge['endpoints'] = {}) {
  const told: [name: string, payload: unknown][] = []
  const answers = new Map<string, (payload: never) => unknown>()
  const listeners = new Map<string, Set<(event: unknown, payload: never) => void>>()
  // Creates the set on first use, so removing, pushing and counting also work for a name nobody
  // has listened to.
  const heard = (name: string) => listeners.get(name) ?? listeners.set(name, new Set()).get(name)!

  window.hostBridge = {
    endpoints,
    messages: {
      send: (name: string, payload: unknown) => void told.push([name, payload]),
      async invoke(name: string, payload: unknown) {
        told.push([name, payload])
        // The request is recorded by now, so a test still finds it when the call rejects for want
        // of an answer.
        if (!answers.has(name)) throw new Error(`Nobody answers ${name}`)
        return answers.get(name)!(payload as never)
      },
      on: (name: string, listener: never) => void heard(name).add(listener),
      removeListener: (name: string, listener: never) => void heard(name).delete(listener),
    },
    shell: { openExternal: async (url: string) => void told.push(['openExternal', url]) },
  } as unknown as HostBridge

  return {
    told,
    /** The payloads of one message, in their order. */
    toldOf: <P>(message: Notice<P> | Request<P, unknown>) =>
      told.filter(([name]) => name === message.name).map(([, payload]) => payload as P),
    answer: <P, R>(message: Request<P, R>, reply: (payload: P) => R | Promise<R>) =>
      void answers.set(message.name, reply as (payload: never) => unknown),
    // Goes through a copy, so listeners that add or remove others while they run don't change who
    // hears this push.
    push: <P>(message: Push<P>, payload?: P) =>
      [...heard(message.name)].forEach((listener) => listener({}, payload as never)),
    listeners: <P>(message: Push<P>) => heard(message.name).size,
  }
}
