import type { Id } from '@bridge'
import { type MessagePage, order, putMessage, putNewest, putOlder, sortMessages } from './messages.ts'
import { type ChatMessage, sameId } from './records.ts'
import { searchPage } from './search-page.ts'

/** What the screen shows of the open chat. */
export interface Conversation {
  /** Oldest first. */
  messages: readonly ChatMessage[]
  hasOlder: boolean
  /** There is nothing to show yet. */
  loading: boolean
  /** The list shows an old stretch, which doesn't reach the newest messages. */
  away: boolean
}
export const nothing: Conversation = { messages: [], hasOlder: false, loading: false, away: false }

export interface HistoryPorts {
  /** A page of the service, from 1, the newest. Null: it refuses. Throws when it can't be reached. */
  fetchPage(group: Id, page: number): Promise<MessagePage | null>
  /** The newest stored messages, or those before one, oldest first. */
  stored(group: Id, before?: ChatMessage): Promise<ChatMessage[]>
  /** Keeps a page of the service, oldest first; the next newer one began with `until`. */
  store(group: Id, page: readonly ChatMessage[], until?: ChatMessage): unknown
  /** Whether every push arrives at the moment. */
  connected(): boolean
  show(conversation: Conversation): void
}

/** Whoever clicks through the list asks the service only for the chat where he stays. */
const STAYS = 320
/** When the service takes longer than this, stored messages go first. */
const PATIENCE = 300
/** How many pages are caught up with at the most; what lies behind a wider gap comes with scrolling. */
const CATCH_UP = 30
/** A jump goes this many pages back before it searches for the right one. */
const NEAR = 5

class Overtaken extends Error {}

/**
 * The messages of the open chat. Stored ones are there at once, but the store can't know what it missed
 * while the client was away. So it is kept for each conversation from which message on the store is
 * complete; anything older is confirmed by the service first. A new connection makes that void.
 */
export function createHistory({ fetchPage, stored, store, connected, show }: HistoryPorts) {
  let group: Id = ''
  let now = nothing
  /** What stands on the screen is confirmed from here to the newest. */
  let reach: ChatMessage | undefined
  let pageSize = 0
  /** While away from the newest messages: the oldest page on the screen. */
  let awayPage = 0
  let busy = false

  const complete = new Map<string, ChatMessage>()
  let connection = 0
  let turn = 0

  const set = (patch: Partial<Conversation>) => show((now = { ...now, ...patch }))
  const has = (id: Id) => now.messages.some((message) => sameId(message.id, id))
  const isOlder = (a: ChatMessage, b: ChatMessage | undefined) => !b || order(a, b) < 0
  /** How many messages at the start of the list are not confirmed. */
  const unsure = () => {
    const first = now.messages.findIndex((message) => !isOlder(message, reach))
    return first < 0 ? now.messages.length : first
  }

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
      set({ loading: false })
    })

  function start(next: Id) {
    turn++
    group = next
    reach = undefined
    awayPage = 0
    busy = false
    set({ ...nothing, loading: next !== '' })
  }

  /** Puts a page of the service into the list and the store. */
  async function confirm(page: number) {
    const asked = now.messages
    const during = connection
    const reply = await wait(fetchPage(group, page))
    if (!reply) return set({ ...(page === 1 && { messages: [] }), hasOlder: false, loading: false })
    const { list, isEnd } = reply
    const until = page === 1 ? undefined : reach
    const messages = until ? putOlder(now.messages, reply, until) : putNewest(now.messages, reply, asked)
    const oldest = isEnd ? messages[0] : sortMessages(list)[0]
    if (!isEnd) pageSize = list.length
    if (oldest && isOlder(oldest, reach)) reach = oldest
    if (oldest && connected() && during === connection && isOlder(oldest, complete.get(String(group))))
      complete.set(String(group), oldest)
    set({ messages, hasOlder: !isEnd, loading: false })
    const listed = new Set(list.map((message) => String(message.id)))
    store(
      group,
      messages.filter((message) => listed.has(String(message.id))),
      until,
    )
  }
  const confirmNext = () =>
    confirm(pageSize ? Math.floor((now.messages.length - unsure()) / pageSize) + 1 : 1)
  const trim = () => unsure() && set({ messages: now.messages.slice(unsure()) })

  async function catchUp() {
    for (let pages = 0; pages < CATCH_UP && now.hasOlder && unsure(); pages++) await confirmNext()
    trim()
  }

  async function older() {
    const [first] = now.messages
    const rows = await wait(stored(group, first))
    const oldest = connected() && !unsure() ? complete.get(String(group)) : undefined
    const sure = oldest ? rows.filter((row) => !isOlder(row, oldest)) : []
    if (sure.length) {
      reach = sure[0]
      return set({ messages: [...sure, ...now.messages] })
    }
    const mine = turn
    let bridged = !rows.length
    const bridge = () => {
      if (!bridged && mine === turn) set({ messages: [...rows, ...now.messages] })
      bridged = true
    }
    const timer = setTimeout(bridge, PATIENCE)
    try {
      await confirmNext()
      await catchUp()
    } catch (error) {
      bridge()
      if (!(error instanceof Overtaken)) set({ hasOlder: rows.length > 0 })
      throw error
    } finally {
      clearTimeout(timer)
    }
  }

  async function olderWhileAway() {
    const page = await wait(fetchPage(group, awayPage + 1))
    awayPage++
    set({
      messages: page ? putOlder(now.messages, page, now.messages[0]!) : now.messages,
      hasOlder: page?.isEnd === false,
    })
  }

  return {
    /** Shows the newest messages of a conversation; none closes the list. */
    open: (next: Id) =>
      run(async () => {
        start(next)
        if (next === '') return
        const rows = await wait(stored(group))
        if (rows.length)
          set({ messages: now.messages.reduce(putMessage, rows), loading: false, hasOlder: true })
        await wait(pause(STAYS))
        await confirm(1)
        trim()
      }),

    /** Shows the stretch around one message. False when there is no such message. */
    async openAt(next: Id, id: Id): Promise<boolean> {
      start(next)
      await run(async () => {
        await confirm(1)
        for (let page = 1; page < NEAR && now.hasOlder && !has(id); page++) await confirmNext()
        if (has(id) || !now.hasOlder) return
        const hit = await wait(searchPage((page) => fetchPage(group, page), id, NEAR))
        if (!hit) return
        awayPage = hit.page
        set({ messages: sortMessages(hit.found.list), hasOlder: !hit.found.isEnd, away: true })
      })
      return sameId(group, next) && has(id)
    },

    async loadOlder() {
      if (busy || !now.hasOlder) return
      const mine = turn
      busy = true
      await run(awayPage ? olderWhileAway : older)
      if (mine === turn) busy = false
    },

    /** Brings the list up to date, after a new connection all of it. */
    async refresh({ reconnected = false } = {}) {
      if (reconnected) {
        connection++
        complete.clear()
        reach = undefined
      }
      if (group === '' || awayPage) return
      await run(async () => {
        await confirm(1)
        await catchUp()
      })
    },

    /** A message of the open conversation has come. */
    arrive(message: ChatMessage) {
      if (!awayPage || has(message.id!)) set({ messages: putMessage(now.messages, message) })
    },
    /** Changes the messages on the screen, whatever has happened to the list since. */
    change(work: (messages: readonly ChatMessage[]) => readonly ChatMessage[]) {
      set({ messages: work(now.messages) })
    },
  }
}
export type History = ReturnType<typeof createHistory>

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
