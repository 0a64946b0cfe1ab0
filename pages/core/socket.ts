import type { Id } from '@bridge'
import { onScopeDispose } from 'vue'
import { bindClient } from './api/account.ts'
import { recordsChanged, type Sources } from './news.ts'
import { envConfig } from './endpoints.ts'
import { sessionIn } from './http.ts'
import { currentStaff, isSessionKicked, sessionToken } from './session.ts'
import type { SocketEvent } from './socket-event.ts'
import { secureStorage } from './storage.ts'

export type { SocketEvent }

export const CONNECTION_STATE = { DISCONNECTED: 0, CONNECTING: 1, CONNECTED: 2, RECONNECTING: 3 } as const
type ConnectionState = (typeof CONNECTION_STATE)[keyof typeof CONNECTION_STATE]

type Timer = ReturnType<typeof setTimeout>

/** Whom a connection is for. Signing in by QR code has no user yet, and no session. */
interface Purpose {
  uid: Id
  clientType: number
  withoutSession: boolean
}

/** One socket, and the promise of the client id that the service gives it. */
interface Connection extends Purpose {
  socket: WebSocket
  promise: Promise<string | undefined>
  resolve(clientId: string | undefined): void
  reject(error: unknown): void
  /** Gives up waiting for the client id; gone once it has come. */
  limit?: Timer
  binding?: Promise<void>
}

interface Waiting {
  text: string
  resolve(sent: true): void
  reject(error: Error): void
}

const SILENT_ACTIONS = ['heartbeat', 'online', 'connect']
const DESKTOP_CLIENT = 3

/**
 * This window's connection to the push channel.
 *
 * DISCONNECTED → CONNECTING → CONNECTED; whatever breaks leads to RECONNECTING, from there back to
 * CONNECTING after a growing pause. `disconnect` and `closeWebSocket` end all of it until the next
 * `connect`. Pages put their callbacks into the listener sets of `state` and take them out again; the
 * sets live through every reconnect. Child windows and the tray popup never connect: the main window passes on
 * to them what it hears.
 */
export class WebSocketManager {
  readonly config = Object.freeze({
    serverUrl: envConfig.getWebSocketUrl(),
    binaryType: 'arraybuffer' as const,
    maxReconnectAttempts: 999,
    baseReconnectDelay: 3000,
    maxReconnectDelay: 30_000,
    autoReconnectGap: 8000,
    connectTimeout: 10_000,
    keepaliveInterval: 25_000,
    heartbeatInterval: 5000,
    heartbeatSendInterval: 25_000,
    heartbeatNoInboundTimeout: 45_000,
    /** Bytes, in both directions. */
    maxMessageSize: 1024 * 1024,
    maxPendingQueueSize: 200,
  })

  readonly state = {
    messageListeners: new Set<(event: SocketEvent) => unknown>(),
    /** Called once after each reconnect. */
    reconnectListeners: new Set<() => unknown>(),
    isExplicitDisconnect: false,
    clientId: undefined as string | undefined,
    reconnectAttempts: 0,
  }

  connectionState: ConnectionState = CONNECTION_STATE.DISCONNECTED
  readonly #isSubWindow = /^#?\/(child|message)-window/.test(location.hash || location.pathname)
  readonly #windows = new BroadcastChannel('pushes')
  #connection?: Connection
  #lastUid?: Id
  #lastClientType = DESKTOP_CLIENT
  #boundUid?: Id
  #queue: Waiting[] = []
  #reconnectDue = false
  #lastAutoReconnectAt = -Infinity
  /** By the clock, which goes on while the machine sleeps. Setting it costs one new connection. */
  #lastInboundAt = 0
  #lastHeartbeatAt = -Infinity
  #heartbeatUid?: Id
  #retryTimer?: Timer
  #heartbeatTimer?: Timer
  #keepaliveTimer?: Timer
  #listening?: AbortController

  constructor() {
    if (this.#isSubWindow) {
      this.#windows.onmessage = ({ data }: MessageEvent<SocketEvent | 'reconnected'>) =>
        data === 'reconnected' ? this.#catchUp() : this.#spread(data)
      return
    }
    const { signal } = (this.#listening = new AbortController())
    window.addEventListener('online', this.handleNetworkChange, { signal })
    window.addEventListener('offline', this.handleNetworkChange, { signal })
    window.addEventListener('pagehide', () => this.isConnected && this.disconnect(), { signal })
    document.addEventListener('visibilitychange', () => this.#becomeVisible(), { signal })
    this.#startKeepalive()
  }

  get isConnected() {
    return this.#connection?.socket.readyState === WebSocket.OPEN
  }

  /** The client id, or nothing when this window may not connect now. Later callers join a running attempt. */
  connect(uid?: Id, clientType?: number, { allowWithoutSession = false } = {}): Promise<string | undefined> {
    if (this.#isSubWindow || !(allowWithoutSession || this.#mayConnect())) return Promise.resolve(undefined)
    const running = this.#connection
    if (running?.limit && running.socket.readyState <= WebSocket.OPEN) return running.promise
    if (this.isConnected) return Promise.resolve(this.state.clientId)

    this.state.isExplicitDisconnect = false
    if (uid) this.#lastUid = uid
    this.#lastClientType = clientType ?? this.#lastClientType
    return this.#open({
      uid: uid === '' ? '' : (this.#resolveUid(uid) ?? ''),
      clientType: this.#lastClientType,
      withoutSession: allowWithoutSession,
    })
  }

  /** Connects for a signed-in person; nothing on the sign-in page, offline or after a sign-out. */
  reconnect(uid?: Id): Promise<string | undefined> {
    if (this.#isSubWindow || isSignInPage() || !this.#mayConnect()) return Promise.resolve(undefined)
    if (navigator.onLine) return this.connect(this.#resolveUid(uid), DESKTOP_CLIENT)
    console.warn('[WS] 当前离线，跳过重连')
    return Promise.resolve(undefined)
  }

  /** True once the frame is written. Without a connection it waits for the next one. */
  send(frame: object): Promise<true> {
    if (frame === null || typeof frame !== 'object' || Array.isArray(frame))
      return Promise.reject(new Error('无效的消息格式'))
    const text = JSON.stringify(frame)
    return new Promise((resolve, reject) => {
      const waiting = { text, resolve, reject }
      if (this.isConnected) return this.#write(waiting)
      if (this.#queue.length >= this.config.maxPendingQueueSize)
        return reject(new Error('离线消息队列已满，请稍后重试'))
      this.#queue.push(waiting)
      if (this.connectionState !== CONNECTION_STATE.DISCONNECTED || !this.#mayConnect()) return
      this.connect().catch((error: Error) => {
        this.#queue = this.#queue.filter((other) => other !== waiting)
        reject(error)
      })
    })
  }

  disconnect() {
    this.state.isExplicitDisconnect = true
    clearInterval(this.#keepaliveTimer)
    this.#drop()
    this.state.messageListeners.clear()
    this.state.reconnectListeners.clear()
    this.#lastUid = undefined
    this.state.clientId = undefined
    this.state.reconnectAttempts = 0
    this.#reconnectDue = false
    for (const { reject } of this.#queue.splice(0)) reject(new Error('连接已关闭'))
  }

  closeWebSocket() {
    this.disconnect()
  }

  /** Ends everything; the instance is of no use afterwards. */
  destroy() {
    this.#listening?.abort()
    this.#windows.close()
    this.disconnect()
  }

  startHeartbeat(uid: Id | undefined = this.#resolveUid()) {
    this.stopHeartbeat()
    this.#heartbeatUid = uid
    this.#lastHeartbeatAt = -Infinity
    this.#heartbeatTimer = setInterval(() => this.#beat(), this.config.heartbeatInterval)
  }

  stopHeartbeat() {
    clearInterval(this.#heartbeatTimer)
    this.#heartbeatTimer = undefined
  }

  handleNetworkChange = () => {
    if (!navigator.onLine) {
      console.warn('[WS] 检测到网络断开，主动断连')
      this.#drop()
    } else if (!this.isConnected && !isSignInPage() && this.#mayConnect()) {
      this.#drop()
      this.#reconnectDue = true
      this.#quietly(this.reconnect())
    }
  }

  // Connecting

  #open({ uid, clientType, withoutSession }: Purpose): Promise<string | undefined> {
    this.#drop()
    this.state.clientId = undefined
    this.connectionState = CONNECTION_STATE.CONNECTING
    let socket: WebSocket
    try {
      socket = new WebSocket(this.config.serverUrl)
    } catch (error) {
      this.#giveUp(error)
      return Promise.reject(error)
    }
    socket.binaryType = this.config.binaryType
    const connection: Connection = { uid, clientType, withoutSession, socket, ...promised() }
    this.#connection = connection
    connection.limit = setTimeout(() => this.#runOutOfTime(connection), this.config.connectTimeout)
    socket.onopen = () => this.#opened()
    socket.onmessage = ({ data }) => this.#receive(data, connection)
    socket.onerror = (event) => console.error('WebSocket 错误:', event)
    socket.onclose = () => this.#retryLater(connection)
    return connection.promise
  }

  #opened() {
    this.connectionState = CONNECTION_STATE.CONNECTED
    this.state.reconnectAttempts = 0
    this.#lastInboundAt = Date.now()
    this.#startKeepalive()
    while (this.isConnected && this.#queue.length) this.#write(this.#queue.shift()!)
  }

  #runOutOfTime(connection: Connection) {
    connection.limit = undefined
    connection.reject(new Error('连接超时'))
    if (connection === this.#connection) this.#retryLater(connection)
  }

  /** The service has named this connection: binds it to the person, and whoever waits for it goes on. */
  async #welcome(clientId: string, connection: Connection) {
    const isNew = clientId !== this.state.clientId
    this.state.clientId = clientId
    if (connection.uid !== '' && (isNew || !sameId(this.#boundUid, connection.uid))) {
      connection.binding ??= this.#bind(clientId, connection).finally(() => (connection.binding = undefined))
      await connection.binding
    }
    if (connection !== this.#connection) return
    if (!this.#heartbeatTimer) this.startHeartbeat(connection.uid)
    clearTimeout(connection.limit)
    connection.limit = undefined
    connection.resolve(clientId)
    // Until the service knows whose connection it is, it tells him nothing.
    const isDeaf = connection.uid !== '' && !sameId(this.#boundUid, connection.uid)
    if (isDeaf) this.#reconnectDue = true
    if (isDeaf || !this.#reconnectDue) return
    this.#reconnectDue = false
    this.#catchUp()
    this.#windows.postMessage('reconnected')
  }

  async #bind(client_id: string, connection: Connection) {
    const { uid, clientType: client_type } = connection
    if (isSessionKicked()) return
    try {
      const { code, data } = await bindClient({ client_type, client_id, uid })
      if (code !== 200 || connection !== this.#connection || isSessionKicked()) return
      // Named anew meanwhile; the next frame binds that name.
      if (client_id !== this.state.clientId) return
      secureStorage.set('bindClientInfor', data, { encrypt: true })
      this.#boundUid = uid
    } catch (error) {
      console.error('绑定客户端失败:', error)
      // He works in another company by now, and nobody could tell: the other windows have to ask, too.
      if (sessionIn(error)) this.#windows.postMessage('reconnected')
    }
  }

  // Receiving and sending

  #receive(data: unknown, connection: Connection) {
    this.#lastInboundAt = Date.now()
    const event = readFrame(data, this.config.maxMessageSize)
    if (!event) return
    if (event.client_id && event.action !== 'logout') void this.#welcome(event.client_id, connection)
    if (!event.action || SILENT_ACTIONS.includes(event.action)) return
    this.#spread(event)
    // What comes before somebody has signed in is for the sign-in page alone.
    if (connection.uid !== '') this.#windows.postMessage(event)
  }

  #spread(event: SocketEvent) {
    if (event.action === 'record_changes') guard(() => recordsChanged(changeIn(event)), '记录更新处理错误:')
    for (const listener of [...this.state.messageListeners]) guard(() => listener(event), '消息回调处理错误:')
  }
  #catchUp() {
    recordsChanged()
    for (const listener of [...this.state.reconnectListeners]) guard(listener, '重连回调处理错误:')
  }

  #write({ text, resolve, reject }: Waiting) {
    if (isLarger(text, this.config.maxMessageSize)) return reject(new Error('消息大小超出限制'))
    try {
      this.#connection!.socket.send(text)
      resolve(true)
    } catch (error) {
      reject(error as Error)
    }
  }

  // Staying alive

  #beat() {
    const now = performance.now()
    if (!this.isConnected) {
      if (this.#connection) this.#retryLater(this.#connection)
    } else if (Math.abs(Date.now() - this.#lastInboundAt) >= this.config.heartbeatNoInboundTimeout) {
      console.warn('[WS] 检测到心跳回包超时，主动重连')
      this.#retryLater(this.#connection!)
    } else if (this.state.clientId && now - this.#lastHeartbeatAt >= this.config.heartbeatSendInterval) {
      this.#lastHeartbeatAt = now
      const heartbeat = { action: 'heartbeat', client_id: this.state.clientId, uid: this.#heartbeatUid }
      this.send(heartbeat).catch(() => this.#connection && this.#retryLater(this.#connection))
    }
  }

  #startKeepalive() {
    clearInterval(this.#keepaliveTimer)
    this.#keepaliveTimer = setInterval(
      () => (this.isConnected ? this.#beat() : this.#reconnectUnasked('保活检查发现未连接')),
      this.config.keepaliveInterval,
    )
  }

  #becomeVisible() {
    if (document.visibilityState !== 'visible') return
    if (this.isConnected) this.#beat()
    else this.#reconnectUnasked('页面恢复可见')
  }

  /** Where nothing else is under way to bring the connection back. */
  #reconnectUnasked(reason: string) {
    const now = performance.now()
    if (isSignInPage() || !this.#mayConnect() || !this.#resolveUid()) return
    if (this.connectionState !== CONNECTION_STATE.DISCONNECTED) return
    if (now - this.#lastAutoReconnectAt < this.config.autoReconnectGap) return
    this.#lastAutoReconnectAt = now
    this.#reconnectDue = true
    console.log(`[WS] ${reason}，触发重连`)
    this.#quietly(this.reconnect())
  }

  /** Drops the connection and tries again after a pause that grows with every failure. */
  #retryLater(purpose: Connection) {
    if (this.#retryTimer !== undefined) return
    this.#drop()
    if (!this.#mayRetry(purpose)) return
    const { maxReconnectAttempts: most, baseReconnectDelay, maxReconnectDelay } = this.config
    if (this.state.reconnectAttempts >= most) {
      const error = new Error(`超过最大重连次数(${most})`)
      this.#giveUp(error)
      return purpose.reject(error)
    }
    this.#reconnectDue = true
    this.connectionState = CONNECTION_STATE.RECONNECTING
    const delay = Math.min(baseReconnectDelay * 2 ** this.state.reconnectAttempts, maxReconnectDelay)
    console.log(`[WS] ${delay}ms 后第 ${this.state.reconnectAttempts + 1} 次重连`)
    this.#retryTimer = setTimeout(() => {
      this.#drop()
      if (!this.#mayRetry(purpose)) return
      this.state.reconnectAttempts++
      this.#open(purpose).then(purpose.resolve, purpose.reject)
    }, delay)
  }

  /** Ends the socket and all that runs for it. Whoever waits for it is answered by its time limit. */
  #drop() {
    this.stopHeartbeat()
    clearTimeout(this.#retryTimer)
    this.#retryTimer = undefined
    const socket = this.#connection?.socket
    this.#connection = undefined
    this.#boundUid = undefined
    this.connectionState = CONNECTION_STATE.DISCONNECTED
    if (!socket) return
    socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
    socket.close()
  }

  #giveUp(error: unknown) {
    console.error('WebSocket关键错误:', error)
    this.#drop()
  }

  #mayConnect = () => !isSessionKicked() && !this.state.isExplicitDisconnect && Boolean(sessionToken())

  #mayRetry({ uid, withoutSession }: Purpose) {
    if (!navigator.onLine || isSessionKicked() || this.state.isExplicitDisconnect) return false
    return isSignInPage() ? uid === '' : withoutSession || Boolean(sessionToken())
  }

  #resolveUid = (uid?: Id) => uid || this.#lastUid || currentStaff()?.staff_account_id

  /** Nobody waits for these; the retries go on by themselves. */
  #quietly = (attempt: Promise<unknown>) => void attempt.catch(() => {})
}

const isSignInPage = () => `${location.pathname}${location.hash}`.includes('/login')
const sameId = (a: Id | undefined, b: Id | undefined) => String(a) === String(b)

function promised<T>() {
  let resolve!: (value: T) => void
  let reject!: (error: unknown) => void
  const promise = new Promise<T>((yes, no) => ([resolve, reject] = [yes, no]))
  promise.catch(() => {}) // Those who wait hear of a failure; nobody has to.
  return { promise, resolve, reject }
}

/** One listener's failure never keeps the next from hearing. */
function guard(work: () => unknown, failure: string) {
  try {
    work()
  } catch (error) {
    console.error(failure, error)
  }
}

/** Counts UTF-8 bytes only where the length leaves a doubt. */
const isLarger = (text: string, bytes: number) =>
  text.length > bytes || (text.length * 3 > bytes && new TextEncoder().encode(text).length > bytes)

/** A change that can't be read may be any. */
function changeIn({ at, of }: SocketEvent): Sources | undefined {
  return typeof at === 'number' && Array.isArray(of) ? { at, of: of.map(String) } : undefined
}

function readFrame(data: unknown, limit: number): SocketEvent | undefined {
  if (typeof data !== 'string' || !data) return void console.warn('[WS] 忽略空消息或二进制消息')
  if (isLarger(data, limit)) return void console.error('消息大小超出限制:', data.length)
  try {
    const event: unknown = JSON.parse(data)
    if (event !== null && typeof event === 'object') return event as SocketEvent
  } catch (error) {
    console.warn('WebSocket 消息解析失败:', error)
  }
}

/** The one connection of this window. */
export const websocketManager = new WebSocketManager()
window.__websocketManager = websocketManager

/** Hears every frame of the push channel while the component is there; `missed` runs after a lost connection. */
export function usePushes(hear: (event: SocketEvent) => unknown, missed: () => unknown) {
  const { messageListeners, reconnectListeners } = websocketManager.state
  messageListeners.add(hear)
  reconnectListeners.add(missed)
  onScopeDispose(() => {
    messageListeners.delete(hear)
    reconnectListeners.delete(missed)
  })
}
