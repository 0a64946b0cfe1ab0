import type { Id } from '@bridge'
import { failureText } from '@/core/http.ts'
import { confirmPage, type MessagePage, order, putMessage } from './messages.ts'
import { type ChatMessage, sameId } from '../types.ts'
import { searchPage } from './search-page.ts'

/** What the screen shows of the open chat. */
export interface OpenConversation {
  /** Oldest first. */
  messages: readonly ChatMessage[]
  hasOlder: boolean
  /** There is nothing to show yet. */
  loading: boolean
  /** Why there is nothing to show; empty when there may be nothing. */
  problem: string
  /** The list shows an old stretch, which doesn't reach the newest messages. */
  away: boolean
}
export const nothing: OpenConversation = {
  messages: [],
  hasOlder: false,
  loading: false,
  problem: '',
  away: false,
}

export interface HistoryPorts {
  /** A page of the service, from 1, the newest. Throws when it can't be had. */
  fetchPage(group: Id, page: number): Promise<MessagePage>
  /** The newest stored messages, or those up to a time, oldest first. */
  stored(group: Id, until?: number): Promise<ChatMessage[]>
  /** Keeps a page of the service, oldest first; the next newer one began with `until`. */
  store(group: Id, page: readonly ChatMessage[], until?: ChatMessage): unknown
  /** Whether every push arrives at the moment. */
  connected(): boolean
  show(conversation: OpenConversation): void
}

/** Whoever clicks through the list asks the service only for the chat where he stays. */
const STAYS = 320
/** When the service takes longer than this, stored messages go first. */
const PATIENCE = 300
/** How many pages are caught up with at the most; what lies behind a wider gap comes with scrolling. */
const CATCH_UP = 30
/** A jump goes this many pages back before it searches for the right one. */
const NEAR = 5
/** How many messages stand on either side of the one that was jumped to. */
const CONTEXT = 5
const SINCE_EVER = -1

class Overtaken extends Error {}
/** What is to be loaded, if there still is anything. */
type Load = () => false | (() => Promise<unknown>)

/**
 * The messages of the open chat. Stored ones are there at once, but the store can't know what it missed
 * while the client was away. So it is kept for each conversation since when the store is complete;
 * anything older is confirmed by the service first. A new connection makes that void.
 */
export function createHistory({ fetchPage, stored, store, connected, show }: HistoryPorts) {
  let group: Id = ''
  let now = nothing
  /** How many messages at the start of the list the service has not confirmed. */
  let unsure = 0
  let pageSize = 0
  /** While away from the newest messages: the oldest and the newest page on the screen, and what has come since. */
  let awayPage = 0
  let awayUpTo = 0
  let missed = 0
  let busy = false
  /** While a message is searched for, what is found on the way isn't shown. */
  let seeking = false
  const waiting = new Set<Load>()
  let turn = 0
  let connection = 0
  const completeSince = new Map<string, number>()

  const completeFrom = () => (connected() && completeSince.get(String(group))) || Infinity
  function set(patch: Partial<OpenConversation>) {
    now = { ...now, ...patch }
    if (!seeking) show(now)
  }
  const has = (id: Id | undefined) => now.messages.some((message) => sameId(message.id, id))

  /** Awaits something for the open chat: once another is open, the answer goes no further. */
  async function wait<T>(work: Promise<T>): Promise<T> {
    const mine = turn
    const result = await work.catch((error) => {
      throw mine === turn ? error : new Overtaken()
    })
    if (mine !== turn) throw new Overtaken()
    return result
  }
  const run = (work: () => Promise<unknown>) =>
    work().catch((error) => {
      if (error instanceof Overtaken) return
      console.warn('读取消息失败:', error)
      set({ loading: false, problem: now.messages.length ? '' : failureText(error) || '消息加载失败' })
    })

  function start(id: Id) {
    turn++
    group = id
    unsure = awayPage = 0
    busy = seeking = false
    waiting.clear()
    set({ ...nothing, loading: group !== '' })
  }

  function prepend(rows: readonly ChatMessage[], areSure: boolean) {
    unsure = areSure ? 0 : unsure + rows.length
    set({ messages: [...rows, ...now.messages] })
  }

  /** Puts a page of the service into the list and the store. */
  async function ask(page: number) {
    const newest = now.messages.at(-1)
    const during = connection
    const reply = await wait(fetchPage(group, page))

    const came = (message: ChatMessage) => !newest || order(message, newest) > 0
    const [head, tail] =
      page === 1
        ? [now.messages.filter((message) => !came(message)), now.messages.filter(came)]
        : [now.messages.slice(0, unsure), now.messages.slice(unsure)]
    const confirmed = confirmPage(head, reply, tail)
    if (!reply.isEnd) pageSize = reply.list.length
    unsure = Math.min(unsure, confirmed.older.length)
    set({
      messages: [...confirmed.older, ...confirmed.page, ...tail],
      hasOlder: !reply.isEnd,
      loading: false,
      problem: '',
    })
    store(group, confirmed.page, page === 1 ? undefined : tail[0])
    if (connected() && during === connection) {
      const since = reply.isEnd ? SINCE_EVER : (confirmed.page[0]?.time ?? Infinity)
      completeSince.set(String(group), Math.min(since, completeSince.get(String(group)) ?? Infinity))
    }
  }
  const askNext = () => ask(pageSize ? Math.floor((now.messages.length - unsure) / pageSize) + 1 : 1)

  /** Confirms what stands on the screen, and drops what lies behind a gap. */
  async function catchUp(pages = CATCH_UP) {
    while (pages-- > 0 && unsure && now.hasOlder) await askNext()
    if (unsure) set({ messages: now.messages.slice(unsure) })
    unsure = 0
  }

  async function storedOlder() {
    const [first] = now.messages
    // The store goes by time, and some of that second may be on the screen.
    return (await wait(stored(group, first?.time))).filter((row) => !first || order(row, first) < 0)
  }
  async function older() {
    const rows = await storedOlder()
    const since = unsure ? Infinity : completeFrom()
    const sure = rows.filter((row) => row.time! > since)
    if (sure.length) return prepend(sure, true)

    const mine = turn
    let bridged = !rows.length
    const bridge = () => {
      if (!bridged && mine === turn) prepend(rows, false)
      bridged = true
    }
    const timer = setTimeout(bridge, PATIENCE)
    try {
      await askNext()
      await catchUp()
    } catch (error) {
      bridge()
      if (!(error instanceof Overtaken)) set({ hasOlder: rows.length > 0 })
      throw error
    } finally {
      clearTimeout(timer)
    }
  }

  /** Without the service the stored messages have to do. */
  async function searchStore(id: Id) {
    const isFirst = () => sameId(now.messages[0]?.id, id)
    for (let step = 0; step < CATCH_UP && (!has(id) || isFirst()); step++) {
      const rows = await storedOlder()
      if (!rows.length) break
      prepend(rows, false)
    }
    set({ hasOlder: unsure > 0 && !isFirst(), loading: false })
  }

  async function olderWhileAway() {
    const page = await wait(fetchPage(group, awayPage + 1))
    awayPage++
    const fresh = confirmPage([], page, now.messages).page
    set({ messages: [...fresh, ...now.messages], hasOlder: !page.isEnd })
  }

  /** Goes on towards the newest messages. Whatever has come since has pushed the pages back. */
  async function newerWhileAway() {
    const last = now.messages.at(-1)
    const before = missed
    let page = await wait(fetchPage(group, awayUpTo))
    let at = -1
    while ((at = page.list.findIndex((message) => sameId(message.id, last?.id))) < 0 && !page.isEnd)
      page = await wait(fetchPage(group, ++awayUpTo))
    if (at < 0) return
    let fresh = page.list.slice(0, at)
    if (!fresh.length && awayUpTo > 1) {
      const next = await wait(fetchPage(group, awayUpTo - 1))
      // Something has come in between, so the pages may not meet.
      if (before !== missed) return
      awayUpTo--
      fresh = [...next.list]
    }
    if (awayUpTo === 1 && before === missed) awayPage = 0
    set({ messages: [...now.messages, ...[...fresh].reverse()], away: awayPage > 0 })
  }

  /** One at a time; whoever asks meanwhile gets his turn afterwards. */
  async function load(choose?: Load) {
    if (choose) waiting.add(choose)
    const mine = turn
    for (const next of busy ? [] : waiting) {
      waiting.delete(next)
      const work = next()
      if (!work) continue
      busy = true
      await run(work)
      if (mine !== turn) return
      busy = false
    }
  }
  const olderOnes: Load = () => now.hasOlder && (awayPage ? olderWhileAway : older)
  const newerOnes: Load = () => awayPage > 0 && newerWhileAway
  const newest: Load = () =>
    group !== '' &&
    !awayPage &&
    (async () => {
      await ask(1)
      await catchUp()
    })

  /** Loads the stretch around a message, if there is such a message. */
  async function seek(id: Id) {
    try {
      await ask(1)
    } catch (error) {
      if (error instanceof Overtaken) throw error
      await searchStore(id)
      if (now.messages.length) return
      throw error
    }
    for (let page = 1; page < NEAR && now.hasOlder && !has(id); page++) await askNext()
    if (!has(id) && now.hasOlder) {
      const hit = await wait(searchPage((page) => fetchPage(group, page), id, NEAR))
      if (!hit) return
      awayPage = awayUpTo = hit.page
      set({ messages: [...hit.found.list].reverse(), hasOlder: !hit.found.isEnd, away: true })
    }
    // What was said before and after it belongs to it.
    const at = now.messages.findIndex((message) => sameId(message.id, id))
    if (awayPage && at >= now.messages.length - CONTEXT) await newerWhileAway()
    if (now.hasOlder && at >= 0 && at < CONTEXT) await (awayPage ? olderWhileAway() : askNext())
  }

  return {
    /** Shows the newest messages of a conversation; none closes the list. */
    open: (next: Id) =>
      run(async () => {
        start(next)
        if (next === '') return
        const rows = await wait(stored(group))
        if (rows.length) {
          unsure = rows.length
          set({ messages: now.messages.reduce(putMessage, rows), loading: false, hasOlder: true })
        }
        await wait(pause(STAYS))
        await ask(1)
        unsure = now.messages.slice(0, unsure).filter((row) => row.time! <= completeFrom()).length
        // The person may be reading what was stored, so it is confirmed where it stands.
        await load(() => () => catchUp(Math.floor(unsure / pageSize)))
      }),

    /** Shows the stretch around one message. False when there is no such message. */
    async openAt(next: Id, id: Id): Promise<boolean> {
      start(next)
      const mine = turn
      busy = seeking = true
      await run(() => seek(id))
      if (mine !== turn) return false
      busy = seeking = false
      show(now)
      void load()
      return has(id)
    },

    loadOlder: () => load(olderOnes),
    /** While away: what follows on the stretch that is shown. */
    loadNewer: () => load(newerOnes),

    /** Brings the list up to date, after a new connection all of it. */
    async refresh({ reconnected = false } = {}) {
      if (reconnected) {
        connection++
        completeSince.clear()
        unsure = now.messages.length
      }
      await load(newest)
    },

    /** A message of the open conversation has come. */
    arrive(message: ChatMessage) {
      if (!awayPage || has(message.id)) set({ messages: putMessage(now.messages, message) })
      else missed++
    },
    /** Changes messages where they stand, whatever has happened to the list since. */
    change(work: (messages: readonly ChatMessage[]) => readonly ChatMessage[]) {
      set({ messages: work(now.messages) })
    },
  }
}
export type History = ReturnType<typeof createHistory>

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
