import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * What the service could not be asked is asked again by itself. After a pause one of those that wait tries,
 * then the next; as soon as the service answers anything at all, everybody goes on.
 */
const waiting = new Set<() => unknown>()
const PAUSE = { first: 3_000, most: 30_000 }
let pause = PAUSE.first
let timer: ReturnType<typeof setTimeout> | undefined

function wait() {
  if (waiting.size) timer ??= setTimeout(tryOne, pause)
}
function tryOne() {
  timer = undefined
  pause = Math.min(pause * 2, PAUSE.most)
  const [first] = waiting
  if (first) goOn(first)
  wait()
}
function goOn(run: () => unknown) {
  waiting.delete(run)
  run()
}

/** The service answers, or the network is there again. */
export function serviceIsBack() {
  pause = PAUSE.first
  for (const run of [...waiting]) goOn(run)
}
globalThis.addEventListener?.('online', serviceIsBack)

/** No service was there to answer. */
export class Unreachable extends Error {}
export const isOffline = (reason: unknown) => reason instanceof Unreachable
/** A service that answers with a refusal or an error of its own would only do so again. */
export const isOutOfReach = (reason: unknown) =>
  isOffline(reason) ||
  // A network may answer with a page of its own, such as a hotel's sign-in.
  reason instanceof SyntaxError ||
  (reason instanceof DOMException && reason.name === 'TimeoutError') ||
  [502, 503, 504].includes((reason as { status?: number } | null)?.status ?? 0)

/**
 * For something that loads: repeats a request that failed because the service was out of reach.
 *
 *     const comeback = useComeback()
 *     comeback.forget() // before each request
 *     comeback.after(error, () => load())
 */
export function useComeback() {
  let waits: (() => unknown) | undefined
  let gone = false
  function forget() {
    if (waits) waiting.delete(waits)
    waits = undefined
  }
  if (getCurrentScope())
    onScopeDispose(() => {
      gone = true
      forget()
    })
  return {
    forget,
    /** False when it won't be repeated, because the service did answer. */
    after(reason: unknown, again: () => unknown): boolean {
      if (gone || !isOutOfReach(reason)) return false
      forget()
      waiting.add((waits = () => again()))
      wait()
      return true
    },
  }
}
