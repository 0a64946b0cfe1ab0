import { getCurrentInstance, getCurrentScope, onActivated, onDeactivated, onScopeDispose } from 'vue'

/** What the service made a reply from, and how new that was; or what has changed, and when. */
export interface Sources {
  at: number
  of: string[]
}

/** Whoever changes something himself often loads it again before he could be told, in milliseconds. */
const SOON = 300
const LATER = 1_000
interface Loader {
  hear(change?: Sources): void
  /** It may be in sight again. */
  seen(): void
}
const loaders = new Set<Loader>()

/** The latest changes: one may be told of while the answer to a first question is still on its way. */
const latest: Sources[] = []
const MOST_LATEST = 50

/** What the person may do has changed, and with it what he may see. */
const isOfRights = ({ of }: Sources) => of.some((one) => one.split('/')[1] === 'rights')

/** The service has told of a change, or may have done so while nobody could hear it. */
export function recordsChanged(change?: Sources) {
  if (change) latest.push(change)
  if (latest.length > MOST_LATEST) latest.shift()
  const told = change && isOfRights(change) ? undefined : change
  loaders.forEach(({ hear }) => hear(told))
}
globalThis.addEventListener?.('visibilitychange', () => loaders.forEach(({ seen }) => seen()))

/** For a window that closes in a moment: until then it stays as it is. */
export const endChanges = () => loaders.clear()

const isWithin = (one: string, other: string) => one === other || one.startsWith(`${other}/`)
/** Kinds of record stand for those of every person: `20001/jobs` for `20001/jobs/30012`. */
const touches = (some: string[], others: string[]) =>
  some.some((one) => others.some((other) => isWithin(one, other) || isWithin(other, one)))
const isNews = (change: Sources, than: Sources) => change.at > than.at && touches(than.of, change.of)

/**
 * For something that loads: loads it again when the service tells that it has changed. What is out of sight waits until
 * it is seen, and what `isHeld` until it is free. Nothing is loaded that has been loaded since, and a service that names
 * no sources is never asked again.
 *
 *     const changes = useChanges(() => load({ quietly: true }), () => isEdited)
 *     changes.saw(reply.sources) // after each that is shown
 */
export function useChanges(reload: () => unknown, isHeld: (isKnown: boolean) => boolean) {
  let sources: Sources | undefined
  /** The last change that isn't shown yet. */
  let due = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let isAway = false

  const soon = (pause = SOON) => (timer ??= setTimeout(catchUp, pause))
  function catchUp() {
    timer = undefined
    if (!due || isAway || !loaders.has(loader) || globalThis.document?.hidden) return
    // After a break of the connection something may have changed; then nobody has said so.
    if (isHeld(due > (sources?.at ?? 0))) soon(LATER)
    else reload()
  }
  function hear(change?: Sources) {
    if (!sources || (change && !isNews(change, sources))) return
    due = Math.max(due, change?.at ?? sources.at)
    soon()
  }
  const seen = () => void (due && soon(0))

  const loader = { hear, seen }
  loaders.add(loader)
  if (getCurrentScope())
    onScopeDispose(() => {
      clearTimeout(timer)
      due = 0
      loaders.delete(loader)
    })
  if (getCurrentInstance()) {
    onDeactivated(() => (isAway = true))
    onActivated(() => {
      isAway = false
      seen()
    })
  }

  return {
    /** Not yet, so once more a little later. */
    wait: () => void soon(LATER),
    /** `more`: it was added to what is shown already. */
    saw(now: Sources | undefined, more = false) {
      sources = more && now && sources ? { of: now.of, at: Math.min(now.at, sources.at) } : now
      const missed = latest.filter((change) => sources && isNews(change, sources))
      due = Math.max(due, ...missed.map(({ at }) => at))
      if (!sources || sources.at >= due) due = 0
      else soon()
    },
  }
}
