// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { bindClient } from './api/account.ts'
import { keepSession, resetKickState } from './session.ts'
import { CONNECTION_STATE, WebSocketManager, websocketManager } from './socket.ts'
import { secureStorage } from './storage.ts'

// Without a factory the functions become mocks that return undefined; `beforeEach` gives
// `bindClient` its usual reply.
vi.mock('./api/account.ts')

/** The service's end of each socket that was opened. */
class FakeSocket {
  /**
   * While this class replaces the global, `WebSocket.OPEN` is read from here.
   */
  static readonly OPEN = 1
  static all: FakeSocket[] = []
  static get last() {
    return FakeSocket.all.at(-1)!
  }
  /**
   * The numbers are those of the browser's sockets: 0 connecting, 1 open, 3 closed.
   */
  readyState = 0
  sent: Record<string, unknown>[] = []
  onopen?: () => void
  onmessage?: (event: { data: unknown }) => void
  onerror?: (event: unknown) => void
  onclose?: () => void

  /**
   * Each socket is recorded as it is made, so `sockets()` counts the attempts to connect,
   * including those that never opened.
   */
  constructor(readonly url: string) {
    FakeSocket.all.push(this)
  }
  /**
   * Stricter than a browser, which drops what is sent after the close without an error. So `sent`
   * holds only what went over an open connection.
   */
  send(text: string) {
    if (this.readyState !== 1) throw new Error('closed')
    this.sent.push(JSON.parse(text))
  }
  /**
   * Unlike a browser's socket it doesn't call `onclose`. A test that needs the connection to
   * report its end uses `die`.
   */
  close() {
    this.readyState = 3
  }
  open() {
    this.readyState = 1
    this.onopen?.()
  }
  push(frame: unknown) {
    // A string goes out as it stands, so that a test can push broken JSON.
    this.onmessage?.({ data: typeof frame === 'string' ? frame : JSON.stringify(frame) })
  }
  /** The service accepts and gives the connection its id. */
  async welcome(client_id = 'c1') {
    this.open()
    this.push({ action: 'connect', client_id })
    // Moving the clock by nothing still lets waiting promise callbacks run, such as those after
    // the reply to the binding.
    await vi.advanceTimersByTimeAsync(0)
  }
  die() {
    this.readyState = 3
    this.onerror?.({})
    this.onclose?.()
  }
}

// The page's own instance would act beside the one under test.
websocketManager.destroy()
let manager: WebSocketManager
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
const sockets = () => FakeSocket.all.length
const setOnline = (online: boolean) => {
  // The property changes before the event, because a listener may read it.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
  window.dispatchEvent(new Event(online ? 'online' : 'offline'))
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers({ now: 1_000_000 })
  vi.stubGlobal('WebSocket', FakeSocket)
  // The spies keep the output quiet and let a test check what was reported.
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  FakeSocket.all = []
  // The hash tells which window this is. The tests of the sign-in page and of the child window
  // change it.
  location.hash = '#/home/message'
  secureStorage.clear()
  resetKickState()
  keepSession({ token: 't' })
  // The `uid` of 5 in the expected bindings comes from this record where the caller names no
  // person.
  secureStorage.set('staff', { staff_account_id: 5 }, { encrypt: true })
  vi.mocked(bindClient).mockResolvedValue({ code: 200, msg: '', data: { client_id: 'c1' } })
  manager = new WebSocketManager()
})
afterEach(() => {
  // The manager ends while the fake clock is still in place, on which its timers were set.
  manager.destroy()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('connects, binds the person once and answers everybody who waits', async () => {
  // Two callers at once share one socket and get the same id.
  const waiting = [manager.reconnect(), manager.connect(5, 3)]
  expect(sockets()).toBe(1)
  await FakeSocket.last.welcome()
  expect(await Promise.all(waiting)).toEqual(['c1', 'c1'])
  // A frame that names the id already bound doesn't bind again; the new id `c2` further down does.
  FakeSocket.last.push({ action: 'heartbeat', client_id: 'c1' })
  expect(bindClient).toHaveBeenCalledExactlyOnceWith({ client_type: 3, client_id: 'c1', uid: 5 })
  expect(await manager.connect()).toBe('c1')
  expect(sockets()).toBe(1)

  FakeSocket.last.push({ action: 'connect', client_id: 'c2' })
  expect(bindClient).toHaveBeenCalledTimes(2)
})

it('still connects when binding fails, and binds with the next frame that names the connection', async () => {
  // Only the first call fails; the next one gets the reply set in `beforeEach`.
  vi.mocked(bindClient).mockRejectedValueOnce(new Error('down'))
  const missed = vi.fn()
  manager.state.reconnectListeners.add(missed)
  const connected = manager.reconnect()
  await FakeSocket.last.welcome()
  expect(await connected).toBe('c1')
  // The connection stands, but the listeners aren't told before the person is bound.
  expect(missed).not.toHaveBeenCalled()
  FakeSocket.last.push({ action: 'heartbeat', client_id: 'c1' })
  expect(bindClient).toHaveBeenCalledTimes(2)
  // What was pushed in between is lost.
  await vi.waitFor(() => expect(missed).toHaveBeenCalledTimes(1))
})

it('binds a new connection while the service still owes the answer for the last one', async () => {
  // This answer never comes. If the manager waited for it, `c2` would stay unbound after the
  // retry.
  vi.mocked(bindClient).mockReturnValueOnce(new Promise(() => {}))
  void manager.reconnect()
  await FakeSocket.last.welcome('c1')
  FakeSocket.last.die()
  await seconds(3)
  await FakeSocket.last.welcome('c2')
  expect(bindClient).toHaveBeenLastCalledWith({ client_type: 3, client_id: 'c2', uid: 5 })
})

it('waits longer after every failure, starts over after a success, and tells of the reconnect once', async () => {
  const back = vi.fn()
  manager.state.reconnectListeners.add(back)
  void manager.reconnect()
  // The pause doubles from 3 to 24 seconds; 48 would be next, but 30 is the most.
  for (const pause of [3, 6, 12, 24, 30, 30]) {
    const before = sockets()
    FakeSocket.last.die()
    expect(manager.connectionState).toBe(CONNECTION_STATE.RECONNECTING)
    // One millisecond before the pause is over nothing may have opened; the last millisecond
    // brings the next socket.
    await seconds(pause - 0.001)
    expect(sockets()).toBe(before)
    await seconds(0.001)
    expect(sockets()).toBe(before + 1)
  }
  await FakeSocket.last.welcome()
  expect(back).toHaveBeenCalledTimes(1)

  // After the welcome the pause is 3 seconds again, not 30.
  FakeSocket.last.die()
  const before = sockets()
  await seconds(3)
  expect(sockets()).toBe(before + 1)
})

it('answers the caller of a connection that a retry brought about', async () => {
  const connected = manager.reconnect()
  // The death of the first socket doesn't reject the caller's promise, which stays open until the
  // retry gets its id.
  FakeSocket.last.die()
  await seconds(3)
  await FakeSocket.last.welcome('c9')
  expect(await connected).toBe('c9')
})

it('gives up a service that accepts and stays silent, and tries again', async () => {
  const connected = manager.reconnect()
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const refused = expect(connected).rejects.toThrow('连接超时')
  // An open socket isn't enough: the connection counts only once the service has sent its id, and
  // it has 10 seconds for that.
  FakeSocket.last.open()
  await seconds(10)
  await refused
  expect(FakeSocket.last.readyState).toBe(3)
  await seconds(3)
  expect(sockets()).toBe(2)
})

it('ends after the last allowed retry', async () => {
  void manager.reconnect()
  // Sets the counter to its limit instead of playing through 999 retries, so the next failure is
  // the last.
  manager.state.reconnectAttempts = 999
  FakeSocket.last.die()
  expect(console.error).toHaveBeenCalledWith('WebSocket关键错误:', new Error('超过最大重连次数(999)'))
  expect(manager.connectionState).toBe(CONNECTION_STATE.DISCONNECTED)
})

it('sends a heartbeat every 25 seconds and leaves a connection that has gone silent for 45', async () => {
  void manager.reconnect()
  const socket = FakeSocket.last
  await socket.welcome()
  const heartbeats = () => socket.sent.filter(({ action }) => action === 'heartbeat')
  // Counted from the welcome, there is one heartbeat by second 5, still one at second 25, and two
  // at second 30.
  await seconds(5)
  expect(heartbeats()).toEqual([{ action: 'heartbeat', client_id: 'c1', uid: 5 }])
  await seconds(20)
  expect(heartbeats()).toHaveLength(1)
  await seconds(5)
  expect(heartbeats()).toHaveLength(2)
  // Even a frame that can't be parsed ends the silence. It comes at second 30, so the connection
  // holds at 74 and is given up at 75.
  socket.push('rubbish that still proves life')
  await seconds(44)
  expect(manager.isConnected).toBe(true)
  await seconds(1)
  expect(manager.connectionState).toBe(CONNECTION_STATE.RECONNECTING)
  await seconds(3)
  expect(sockets()).toBe(2)
})

it('survives rubbish, and hands every good frame to each listener', async () => {
  // The first listener throws on each frame, which must not keep the frame from the second.
  const [broken, good] = [vi.fn(() => JSON.parse('{')), vi.fn()]
  manager.state.messageListeners.add(broken).add(good)
  void manager.reconnect()
  await FakeSocket.last.welcome()
  // The filler makes the frame exactly 1,048,576 characters long. That size is still accepted, and
  // the same frame with one more `x` is dropped.
  const filler = 'x'.repeat(1024 * 1024 - '{"action":"a","t":""}'.length)
  const largest = `{"action":"a","t":"${filler}"}`
  for (const frame of [
    '{',
    '[]',
    'null',
    '42',
    '',
    { action: 'online' },
    { no: 'action' },
    largest.replace('"}', 'x"}'),
  ])
    FakeSocket.last.push(frame)
  FakeSocket.last.onmessage?.({ data: new ArrayBuffer(4) })
  expect(good).not.toHaveBeenCalled()
  FakeSocket.last.push(largest)
  FakeSocket.last.push({ action: 'chat_msg_read', msg: { ids: '1' } })
  // Two calls, one for each good frame: what was dropped reached neither listener.
  expect(broken).toHaveBeenCalledTimes(2)
  expect(good).toHaveBeenLastCalledWith({ action: 'chat_msg_read', msg: { ids: '1' } })
})

it('keeps listeners through a reconnect, but never brings back one that was taken out', async () => {
  const [stays, goes] = [vi.fn(), vi.fn()]
  manager.state.messageListeners.add(stays).add(goes)
  void manager.reconnect()
  await FakeSocket.last.welcome()
  FakeSocket.last.die()
  // The listener goes between two connections, so a reconnect that restored an earlier list would
  // bring it back.
  manager.state.messageListeners.delete(goes)
  await seconds(3)
  await FakeSocket.last.welcome('c2')
  FakeSocket.last.push({ action: 'x' })
  expect([stays.mock.calls.length, goes.mock.calls.length]).toEqual([1, 0])
})

it('keeps what is sent offline, in order, up to its limit', async () => {
  // Nobody has connected yet: sending puts the messages in the queue and opens the socket by
  // itself.
  const sent = Array.from({ length: 200 }, (_, at) => manager.send({ at }))
  // The numbers 0 to 199 fill the queue, so this is the 201st message.
  await expect(manager.send({ at: 200 })).rejects.toThrow('离线消息队列已满，请稍后重试')
  // The queue is still full here, so the format is checked before the room in it.
  await expect(manager.send('text' as never)).rejects.toThrow('无效的消息格式')
  await FakeSocket.last.welcome()
  expect(await Promise.all(sent)).toEqual(Array(200).fill(true))
  expect(FakeSocket.last.sent.map(({ at }) => at)).toEqual(Array.from({ length: 200 }, (_, at) => at))
  // Each of these characters takes three bytes in UTF-8, which makes 1,200,000 bytes, although the
  // count of characters is far lower.
  await expect(manager.send({ text: '字'.repeat(400_000) })).rejects.toThrow('消息大小超出限制')
})

it('never sends later what it reported as failed', async () => {
  const sent = manager.send({ at: 1 })
  const refused = expect(sent).rejects.toThrow('连接超时')
  await seconds(10)
  await refused
  await seconds(3)
  await FakeSocket.last.welcome()
  // The caller was told of a failure and may have sent it again, so a later delivery could double
  // the message.
  expect(FakeSocket.last.sent).toEqual([])
})

it('rests while the machine is offline and comes back with the network', async () => {
  void manager.reconnect()
  await FakeSocket.last.welcome()
  setOnline(false)
  expect(FakeSocket.last.readyState).toBe(3)
  // Far longer than the longest pause of 30 seconds, so a retry that was still planned would show.
  await seconds(120)
  expect(sockets()).toBe(1)
  setOnline(true)
  // The `online` event connects at once; the clock hasn't moved.
  expect(sockets()).toBe(2)
})

it('connects by itself after a sign-in, at most once in 8 seconds', async () => {
  await seconds(25)
  expect(sockets()).toBe(1)
  setOnline(false)
  // Only the property says that the network is back. No `online` event is sent, so the page coming
  // into sight has to do the work.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(sockets()).toBe(1)
  await seconds(8)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(sockets()).toBe(2)
})

it('stays closed after a sign-out, and drops all that waited', async () => {
  void manager.reconnect()
  await FakeSocket.last.welcome()
  FakeSocket.last.die()
  // The message waits for the retry, and the sign-out must reject it rather than leave its caller
  // waiting.
  const lost = expect(manager.send({ a: 1 })).rejects.toThrow()
  manager.closeWebSocket()
  await lost
  await seconds(200)
  // Neither time, nor sight, nor a direct call opens a socket, although the test leaves the token
  // stored.
  document.dispatchEvent(new Event('visibilitychange'))
  expect(await manager.reconnect()).toBeUndefined()
  expect(sockets()).toBe(1)
})

it.each([
  ['a kicked session', () => (window.__sessionKicked = true)],
  ['no session', () => secureStorage.remove('token')],
])('does not connect or retry with %s', async (_, end) => {
  void manager.reconnect()
  // A retry is already planned when the session ends, so the check has to be made again when its
  // time comes.
  FakeSocket.last.die()
  end()
  await seconds(60)
  expect(await manager.connect(5)).toBeUndefined()
  expect(sockets()).toBe(1)
})

it('lets the sign-in page connect without a person, and tries again for it', async () => {
  location.hash = '#/login'
  secureStorage.remove('token')
  // The page alone gives no right to connect without a session; the caller must ask for it with
  // `allowWithoutSession`.
  expect(await manager.reconnect()).toBeUndefined()
  const connected = manager.connect('', 3, { allowWithoutSession: true })
  // The retry has to keep that permission, or the caller would never get `qr`. With no person
  // given, nothing is bound.
  FakeSocket.last.die()
  await seconds(3)
  await FakeSocket.last.welcome('qr')
  expect(await connected).toBe('qr')
  expect(bindClient).not.toHaveBeenCalled()
})

it('never connects in a child window, which hears from the main window', async () => {
  const connected = manager.connect(5)
  await FakeSocket.last.welcome()
  await connected
  // The hash changes before the second manager is made, while the first stays connected as the
  // main window's.
  location.hash = '#/child-window?component=Join'
  const child = new WebSocketManager()
  const hear = vi.fn()
  child.state.messageListeners.add(hear)
  // With real timers `waitFor` polls in real time until the frame has come from one manager to the
  // other.
  vi.useRealTimers()
  FakeSocket.last.push({ action: 'chat_msg_revoke', other: { id: 1 } })
  await vi.waitFor(() =>
    expect(hear).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ other: { id: 1 } })),
  )
  vi.useFakeTimers()

  // With the first manager gone and the list emptied, a socket that is counted from here on could
  // only be the child's.
  manager.destroy()
  FakeSocket.all = []
  expect([await child.connect(5), await child.reconnect(5)]).toEqual([undefined, undefined])
  await seconds(60)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(sockets()).toBe(0)
})
