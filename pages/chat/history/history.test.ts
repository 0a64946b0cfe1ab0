/*
 * Drives createHistory through its ports, with a service and a store that live in memory, and
 * checks the list it shows. A test builds one `world`, changes it between calls, and compares the
 * ids on the screen with a run of numbers, so a gap, a duplicate or a wrong order fails. The page
 * numbers in `world.asked` tell what was fetched and in which order. The clock is a fake one, so a
 * wait inside the history ends only when a test moves the time on.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { Unreachable } from '@/core/comeback.ts'
import { type OpenConversation, createHistory, nothing } from './history.ts'
import { receiveMessage } from './messages.ts'
import type { ChatMessage } from '../types.ts'

const SIZE = 20
/**
 * The id also serves as the time, so both orders agree and a time limit can be read as an id.
 * Author 2 is not the reader, 1.
 */
const message = (id: number, content = `m${id}`) =>
  receiveMessage({ id, group_id: 7, uid: 2, time: id, content }, 1)
const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => message(from + index))
const ids = (messages: readonly ChatMessage[]) => messages.map((one) => Number(one.id))
const numbers = (from: number, to: number) => ids(range(from, to))

/** A service and a store that hold one conversation, and what the screen shows of it. */
function conversation(service: ChatMessage[], stored: ChatMessage[] = []) {
  const world = {
    service,
    stored: new Map(stored.map((one) => [Number(one.id), one])),
    connected: true,
    up: true,
    delay: 0,
    asked: [] as number[],
    /** Happens while a page is on its way. */
    meanwhile: () => {},
    shown: nothing as OpenConversation,
  }
  const history = createHistory({
    async fetchPage(_group, page) {
      // Noted before the service can fail, so failed requests count too.
      world.asked.push(page)
      if (!world.up) throw new Unreachable('Failed to fetch')
      if (world.delay) await new Promise((resolve) => setTimeout(resolve, world.delay))
      // The copy is taken before `meanwhile` runs: what comes then is missing from this reply, as
      // with an answer already under way.
      const newest = [...world.service].reverse()
      world.meanwhile()
      // The last full page is already the end: with 100 messages page 5 says so, and no empty page
      // 6 is needed.
      return { list: newest.slice((page - 1) * SIZE, page * SIZE), isEnd: newest.length <= page * SIZE }
    },
    async stored(_group, until = Infinity) {
      const all = [...world.stored.values()].sort((a, b) => Number(a.id) - Number(b.id))
      // The limit is inclusive, so the message that was asked from comes back too. From 161 this
      // gives 122 to 161, and the history drops 161 again.
      return all.filter((one) => one.time! <= until).slice(-40)
    },
    // Page 1 comes without `until`, so its own last message is the limit. Stored ids from the
    // page's first up to the limit go before the page is written; that is how a recalled message
    // leaves the store.
    store(_group, page, until = page.at(-1)) {
      for (const id of world.stored.keys())
        if (id >= Number(page[0]!.id) && id < Number(until!.id)) world.stored.delete(id)
      page.forEach((one) => world.stored.set(Number(one.id), one))
    },
    connected: () => world.connected,
    show: (shown) => (world.shown = shown),
  })
  const open = async () => {
    const opened = history.open(7)
    // Opening waits 320 ms before it asks the service, and nobody else moves the clock. With a
    // `delay` set, the last await would hang.
    await vi.advanceTimersByTimeAsync(320)
    await opened
  }
  return { world, history, open }
}

beforeEach(() => {
  vi.useFakeTimers()
  // A failed load is logged by the history, which the tests without a service bring about on
  // purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

test('stored messages are there at once, the service follows when the person stays', async () => {
  const { world, history } = conversation(range(1, 100), range(61, 100))
  void history.open(7)
  await vi.advanceTimersByTimeAsync(0)
  expect(ids(world.shown.messages)).toEqual(numbers(61, 100))
  void history.open(8)
  // One millisecond short of the wait, so chat 8 never asks. The second opening of 7 then asks for
  // page 1, and for page 2 to confirm the 20 stored messages before it.
  await vi.advanceTimersByTimeAsync(319)
  void history.open(7)
  await vi.advanceTimersByTimeAsync(320)
  expect(world.asked).toEqual([1, 2])
  expect(world.shown).toMatchObject({ hasOlder: true, loading: false })
  expect(ids(world.shown.messages)).toEqual(numbers(61, 100))
})

test('whoever scrolls back at once keeps what he reads while the service confirms it', async () => {
  const { world, history } = conversation(range(1, 200), range(1, 200))
  world.delay = 1000
  void history.open(7)
  await vi.advanceTimersByTimeAsync(0)
  void history.loadOlder()
  for (let step = 0; step < 100; step++) {
    await vi.advanceTimersByTimeAsync(100)
    const shown = ids(world.shown.messages)
    // The lower bound lets the list grow early but not late: after three steps the stored rows
    // from 122 must be there, as they go first once the service takes over 300 ms. The end stays
    // at 200 throughout.
    expect(shown).toEqual(numbers(Math.min(shown[0]!, step < 3 ? 161 : 122), 200))
  }
})

describe('after time away', () => {
  test('nothing is missing, what was recalled is gone, and what was read counts as read', async () => {
    const service = range(1, 160)
      .filter((one) => one.id !== 95)
      .map((one) => ({ ...one, read_status: 1 }))
    const { world, history, open } = conversation(service, range(1, 100))
    await open()
    // The 40 stored messages allow two more pages after the first, which reach back to 101. They
    // are still unconfirmed then, so they are dropped and come back with scrolling.
    expect(ids(world.shown.messages)).toEqual(numbers(101, 160))
    while (world.shown.hasOlder) await history.loadOlder()
    expect(world.shown.messages).toEqual(service)
    // Its neighbours 94 and 96 arrive on one page, so storing that page clears 95.
    expect(world.stored.has(95)).toBe(false)
    expect([...world.stored.values()].every((one) => one.read_status === 1)).toBe(true)
  })

  test('the open chat catches up and keeps the place where the person reads', async () => {
    const { world, history, open } = conversation(range(1, 100))
    await open()
    await history.loadOlder()
    world.service = range(1, 170).filter((one) => one.id !== 70)
    await history.refresh({ reconnected: true })
    // Page 6 begins at 69, because 70 is gone, and ends at 50. That is why the list reaches
    // further back than the 61 it began with.
    expect(ids(world.shown.messages)).toEqual([...numbers(50, 69), ...numbers(71, 170)])
  })
})

test('what was confirmed since the connection needs no request; a new connection makes it void', async () => {
  const { world, history, open } = conversation(range(1, 100))
  await open()
  await history.loadOlder()
  expect(world.asked).toEqual([1, 2])
  await open()
  expect(world.asked).toEqual([1, 2, 1])
  // The store counts as complete after the second of message 61, not within it, so 61 itself is
  // unconfirmed. One message is less than a page, so it is dropped without a request.
  expect(ids(world.shown.messages)).toEqual(numbers(62, 100))

  await history.open('')
  // With no chat open this loads nothing, but it still voids what was known about chat 7.
  await history.refresh({ reconnected: true })
  world.asked = []
  await open()
  expect(world.asked).toEqual([1, 2])
})

test('a store that was emptied hides nothing of what the service has', async () => {
  const { world, history, open } = conversation(range(1, 100))
  for (const empty of [false, true]) {
    // The history still holds the chat for complete here. An empty answer from the store must
    // therefore lead to a request and not pass for the beginning of the chat.
    if (empty) world.stored.clear()
    await open()
    while (world.shown.hasOlder) await history.loadOlder()
    expect(ids(world.shown.messages)).toEqual(numbers(1, 100))
  }
})

test('without the service the stored messages can be read to the end', async () => {
  const { world, history, open } = conversation(range(1, 100), range(1, 100))
  world.up = world.connected = false
  await open()
  // Each failed request falls back on the store: the list starts at 61, then 22, then 1. One more
  // turn finds no rows and ends the loop.
  while (world.shown.hasOlder) await history.loadOlder()
  expect(ids(world.shown.messages)).toEqual(numbers(1, 100))
})

test('a chat that could not be loaded says why, and loads when the service is back', async () => {
  const { world, history, open } = conversation(range(1, 30))
  world.up = world.connected = false
  await open()
  expect(world.shown).toMatchObject({ messages: [], loading: false, problem: /网络连接失败/ })
  world.up = world.connected = true
  await history.refresh({ reconnected: true })
  expect(world.shown).toMatchObject({ problem: '', messages: { length: SIZE } })
})

test('messages that come while a page is on its way stay, also in an empty chat', async () => {
  for (const service of [range(1, 30), []]) {
    const { world, history, open } = conversation(service)
    // The list is still empty when 200 arrives, so there is no newest message to compare with, and
    // all that is in it counts as newer than the page.
    world.meanwhile = () => history.arrive(message(200))
    await open()
    expect(ids(world.shown.messages)).toEqual([...ids(service).slice(-SIZE), 200])
  }
})

test('a chat that was left leaves no trace in the next one', async () => {
  const { world, history } = conversation(range(1, 30))
  const slow = history.open(7)
  await vi.advanceTimersByTimeAsync(320)
  await history.open('')
  // The earlier opening must settle without an error, even when it finds that another chat has
  // taken its place.
  await slow
  expect(world.shown).toEqual(nothing)
})

describe('a jump', () => {
  test.each([
    [490, false],
    [481, false],
    [30, true],
    [21, true],
    [1, true],
  ])('finds message %i of 500', async (id, away) => {
    const { world, history } = conversation(range(1, 500))
    expect(await history.openAt(7, id)).toBe(true)
    // The first five pages reach back to 401 and join the newest messages. Older targets are
    // searched for and shown as a stretch of their own.
    expect(world.shown.away).toBe(away)
    // Message 481 is the first on its page, so one more page is loaded before it. Only message 1
    // has nothing older and may stand first.
    expect(ids(world.shown.messages).indexOf(id) > 0).toBe(id > 1)
    // Message 30 is on page 24, so walking there page by page would break this limit.
    expect(world.asked.length).toBeLessThan(20)
    if (world.shown.hasOlder) await history.loadOlder()
    const shown = ids(world.shown.messages)
    expect(shown).toEqual(numbers(shown[0]!, shown.at(-1)!))
  })
  test('is not disturbed by what is loaded at the same time', async () => {
    const { world, history } = conversation(range(1, 500))
    const seen: number[] = []
    // Runs inside the requests of the search. The loads it starts have to queue until the jump is
    // done.
    world.meanwhile = () => {
      // As long as the search goes on.
      if (world.asked.length > 6) return
      void history.loadOlder()
      void history.loadNewer()
      void history.refresh({ reconnected: true })
      seen.push(world.shown.messages.length)
    }
    expect(await history.openAt(7, 200)).toBe(true)
    // Nothing is shown but the stretch that was asked for.
    expect(new Set(seen)).toEqual(new Set([0]))
    // Lets the queued loads finish; they must extend the stretch without tearing it.
    await vi.advanceTimersByTimeAsync(1000)
    const shown = ids(world.shown.messages)
    expect(shown).toContain(200)
    expect(shown).toEqual(numbers(shown[0]!, shown.at(-1)!))
  })
  test('finds a stored message without the service', async () => {
    const { world, history } = conversation(range(1, 500), range(201, 500))
    world.up = world.connected = false
    for (const id of [333, 461, 201]) {
      expect(await history.openAt(7, id)).toBe(true)
      // The list holds back the first message while there are older ones.
      expect(ids(world.shown.messages).indexOf(id) > 0 || !world.shown.hasOlder).toBe(true)
    }
    // The search reads the store down to 201 and finds nothing, but what it read stays on the
    // screen.
    expect(await history.openAt(7, 99)).toBe(false)
    expect(ids(world.shown.messages)).toEqual(numbers(201, 500))
  })
  test('leads back to the newest messages, though more have come meanwhile', async () => {
    const { world, history } = conversation(range(1, 500))
    await history.openAt(7, 380)
    expect(world.shown.away).toBe(true)
    // The turn limit ends the loop if the list never gets back to the newest messages.
    for (let turn = 0; world.shown.away && turn < 30; turn++) {
      if (turn < 5)
        for (const one of range(501 + 3 * turn, 503 + 3 * turn)) {
          world.service = [...world.service, one]
          // While away, a new message is only counted, yet it pushes the service's pages back by
          // one. Loading on must find its place again by the last message shown.
          history.arrive(one)
        }
      await history.loadNewer()
    }
    const shown = ids(world.shown.messages)
    expect(shown).toEqual(numbers(shown[0]!, 515))
    history.arrive(message(516))
    expect(ids(world.shown.messages).at(-1)).toBe(516)
    // The 156 messages from 361 on are no whole number of pages, so page 8 is asked for. It holds
    // 356 to 375, and what is already shown must not appear twice.
    await history.loadOlder()
    expect(ids(world.shown.messages)).toEqual(numbers(Number(world.shown.messages[0]!.id), 516))
  })
  test('says when there is no such message', async () => {
    const { history } = conversation(range(1, 500).filter((one) => one.id !== 77))
    expect(await history.openAt(7, 77)).toBe(false)
    // Unlike 77, which leaves a hole between its neighbours, this id is newer than anything there
    // is.
    expect(await history.openAt(7, 9999)).toBe(false)
  })
})
