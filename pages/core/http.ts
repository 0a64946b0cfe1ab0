import { toast } from './message.ts'
import type { Sources } from './news.ts'
import { isOffline, isOutOfReach, serviceIsBack, Unreachable } from './comeback.ts'
import { envConfig } from './endpoints.ts'
import { FILE_GONE, isReadable, readAgain } from './files.ts'
import { carriedOut, numbered } from './repeats.ts'
import {
  handleCancelled,
  handleExpired,
  handleKickedOut,
  handleLeft,
  type OpenedSession,
  sessionDebugLog,
  type SessionKeys,
  sessionOf,
  sessionToken,
} from './session.ts'

/** Every answer of the service. Code 200 is success; 422 is a refusal whose `msg` the caller shows. */
export interface ServiceReply<T = unknown> {
  code: number
  msg: string
  data: T
  mode_type?: string | number
  /** What `data` was made from; not every service says so. */
  sources?: Sources
}

export interface RequestOptions {
  /** How long the service may take, in milliseconds. */
  timeout?: number
}
/** The answer is a file, not a reply: it is handed over as it comes. */
export interface FileOptions extends RequestOptions {
  isBlob?: boolean
  isDownload?: boolean
  responseType?: 'blob' | 'arraybuffer'
}

const base = envConfig.getBaseApiUrl()
const TIMEOUT = 50_000
/** A form brings files along, and these take their time. */
const FORM_TIMEOUT = 10 * 60_000

export function httpGet<T = unknown>(
  path: string,
  params?: object,
  options?: RequestOptions,
): Promise<ServiceReply<T>>
export function httpGet(
  path: string,
  params: object | undefined,
  options: FileOptions & { responseType: 'arraybuffer' },
): Promise<ArrayBuffer>
export function httpGet(path: string, params: object | undefined, options: FileOptions): Promise<Blob>
export function httpGet(path: string, params?: object, options: FileOptions = {}): Promise<unknown> {
  const query = toQuery(params)
  return request({ url: path, method: 'GET', options }, query && `?${query}`)
}

/** `body` travels as JSON, a form as multipart. */
export function httpPost<T = unknown>(
  path: string,
  body?: object,
  options?: RequestOptions,
): Promise<ServiceReply<T>>
export function httpPost(
  path: string,
  body: object | undefined,
  options: FileOptions & { responseType: 'arraybuffer' },
): Promise<ArrayBuffer>
export function httpPost(path: string, body: object | undefined, options: FileOptions): Promise<Blob>
export function httpPost(path: string, body: object = {}, options: FileOptions = {}): Promise<unknown> {
  return request({ url: path, method: 'POST', options }, '', body)
}

/**
 * Posts what makes something new, such as a record or a message: it is made once, however often somebody presses the
 * button because no answer came. What changes something that is there is posted without this. Fields that are `passing`,
 * such as the time of the click, don't make it another call.
 */
export async function httpCreate<T = unknown>(
  path: string,
  body: object = {},
  passing: readonly string[] = [],
): Promise<ServiceReply<T>> {
  const { sent, answered } = numbered(path, body, passing)
  try {
    const reply = await httpPost<T>(path, sent)
    answered()
    return reply
  } catch (error) {
    if (isReply(error)) answered()
    throw error
  }
}

/** How far a call is that carries this number, as long as it runs. */
export const findProgress = (call_number: string) =>
  httpGet<{ progress?: { done: number; total: number } }>('desktop/home.AnsweredCall/find', { call_number })

/** What came of a call whose answer got lost: null when it never arrived, undefined from a service that can't tell. */
export const findAnswer = <T>(call_number: string): Promise<ServiceReply<T> | null | undefined> =>
  httpGet<{ outcome: ServiceReply<T> | null }>('desktop/home.AnsweredCall/find', { call_number }).then(
    ({ data }) => data?.outcome,
    (error: unknown) => {
      if (isOutOfReach(error)) throw error
      return undefined
    },
  )

/**
 * The calls below one address:
 *
 *     const { get, post } = callsOf('/desktop/journal.Journal')
 *     export const fetchJournal = get<Journal>('detail')
 */
export const callsOf = (address: string) => ({
  get:
    <T>(call: string) =>
    (query: object = {}) =>
      httpGet<T>(`${address}/${call}`, query),
  post:
    <T>(call: string) =>
    (body: object = {}) =>
      httpPost<T>(`${address}/${call}`, body),
  create:
    <T>(call: string, passing?: readonly string[]) =>
    (body: object = {}) =>
      httpCreate<T>(`${address}/${call}`, body, passing),
})

/** The text for a person about a failed call; empty when he has been told already. */
export function failureText(reason: unknown) {
  if (isReply(reason))
    return reason.code === 400 || isKick(reason) || isCancelled(reason) || isExpired(reason)
      ? ''
      : reason.msg || '操作失败，请稍后再试'
  if (isRenewal(reason) || isAbort(reason)) return ''
  if (reason instanceof DOMException && reason.name === 'TimeoutError') return '服务响应超时，请稍后再试'
  if (isOffline(reason)) return '网络连接失败，请检查网络后重试'
  if (reason instanceof SyntaxError) return '服务返回了无法识别的内容'
  if (isFault(reason)) console.error('操作失败:', reason)
  else if (reason instanceof Error && reason.message) return reason.message
  return '操作失败，请稍后再试'
}
/** A mistake in a page: what the browser says of it is of no use to a person. */
const isFault = (reason: unknown) =>
  [TypeError, ReferenceError, RangeError].some((kind) => reason instanceof kind)

interface Call {
  url: string
  method: 'GET' | 'POST'
  options: FileOptions
}
const summary = ({ url, method }: Call) => ({ url, method, baseURL: base })

async function request(call: Call, query: string, body?: object): Promise<unknown> {
  const usual = body instanceof FormData ? FORM_TIMEOUT : TIMEOUT
  const { isBlob, isDownload, responseType, timeout = usual } = call.options
  const sent = content(body instanceof FormData ? await withFiles(body) : body)
  let httpStatus: number | undefined
  let failed: Partial<ServiceReply> | undefined
  let reply: ServiceReply
  try {
    const response = await fetch(`${base.replace(/\/+$/, '')}/${call.url.replace(/^\/+/, '')}${query}`, {
      method: call.method,
      ...sent,
      signal: AbortSignal.timeout(timeout),
    })
    httpStatus = response.status
    if (!response.ok) {
      failed = (await response.json().catch(() => undefined)) as typeof failed
      throw Object.assign(new Error(failed?.msg || `服务暂时不可用（${httpStatus}）`), { status: httpStatus })
    }
    if (isBlob || isDownload)
      return await (responseType === 'arraybuffer' ? response.arrayBuffer() : response.blob())
    reply = (await response.json()) as ServiceReply
    serviceIsBack()
  } catch (error) {
    sessionDebugLog('api-network-error', {
      ...summary(call),
      message: String(error instanceof Error ? error.message : error),
      httpStatus,
      responseCode: failed?.code,
      responseMsg: failed?.msg,
    })
    // This is how the browser says that a connection failed or broke.
    throw error instanceof TypeError ? new Unreachable(error.message) : error
  }
  if (reply?.code === 200) carriedOut(call.method, call.url)
  if (reply?.code === 200 || reply?.code === 422) return reply
  throw refuse(call, reply)
}

/** The form with its files as they are by now: people go on working in them while they fill it in. */
async function withFiles(form: FormData) {
  const parts = await Promise.all(
    [...form].map(async ([name, value]) => {
      const isThere = typeof value === 'string' || (await isReadable(value))
      return { name, value, now: isThere ? value : await readAgain(value) }
    }),
  )
  if (parts.every(({ value, now }) => value === now)) return form
  const fresh = new FormData()
  for (const { name, now } of parts) {
    if (now === undefined) throw new Error(FILE_GONE)
    fresh.append(name, now)
  }
  return fresh
}

function content(body?: object) {
  const headers = new Headers()
  const token = sessionToken()
  if (token) {
    headers.set('isToken', 'true')
    headers.set('X-Token', token)
  }
  if (!body || body instanceof FormData) return { headers, body }
  headers.set('Content-Type', 'application/json')
  return { headers, body: JSON.stringify(body) }
}

/** Missing fields are left out; a list travels as one entry for each element. */
function toQuery(params: object = {}) {
  const query = new URLSearchParams()
  for (const [key, value] of Object.entries(params)) {
    if (Array.isArray(value)) value.forEach((one) => query.append(`${key}[]`, String(one)))
    else if (value != null)
      query.append(key, typeof value === 'object' ? JSON.stringify(value) : String(value))
  }
  return query.toString()
}

interface Renewal {
  new_token_data: OpenedSession
  /** The company that has let him go, where that is why. */
  left?: string
}
const isRenewal = (data: unknown): data is Renewal => Boolean((data as Renewal | null)?.new_token_data)
/** The session of the company that the person works in now, where a call failed since another device had switched. */
export function sessionIn(reason: unknown): Partial<SessionKeys> | undefined {
  return isRenewal(reason) ? sessionOf(reason.new_token_data) : undefined
}
/** He works in another company by now because that one has let him go. */
export const hasLeft = (reason: unknown) => isRenewal(reason) && Boolean(reason.left)
/** Why such a call failed, for the person to read. */
export const switchInWords = (reason: unknown) =>
  isRenewal(reason) && reason.left
    ? `您已不在“${reason.left}”，将进入“${reason.new_token_data.customer?.customer_name}”`
    : '企业已在其他设备切换？'
/** The person thought better of it. */
const isAbort = (reason: unknown) => reason instanceof DOMException && reason.name === 'AbortError'
/** The service has answered, though not as one wished. */
export const isReply = (reason: unknown): reason is ServiceReply =>
  typeof (reason as ServiceReply | null)?.code === 'number' && !(reason instanceof Error)
const isKick = (reply: ServiceReply) => reply.code === -1 && String(reply.mode_type) === '0'
/** The service doesn't know the session; whoever has none is only told to sign in. */
const isExpired = (reply: ServiceReply) =>
  reply.code === -1 && String(reply.mode_type) === '1' && Boolean(sessionToken())
const isCancelled = (reply: ServiceReply) => reply.code === -1 && String(reply.mode_type) === '2'

/**
 * Acts on every other code and gives what the call rejects with. The session of another company is only told of: all
 * windows share what is kept, and what was begun in one company must not be saved in the other.
 */
function refuse(call: Call, reply: ServiceReply): unknown {
  const { code, msg, mode_type, data } = reply ?? {}
  if (Number(code) === 1001 && isRenewal(data)) {
    if (!data.new_token_data.staff) void handleLeft()
    else
      window.dispatchEvent(new CustomEvent('global-refresh', { detail: { source: 'join', elsewhere: true } }))
    sessionDebugLog('api-token-refresh-1001', { ...summary(call), code, msg })
    return data
  }
  if (isKick(reply ?? {})) {
    sessionDebugLog('api-single-login-kick', { ...summary(call), code, mode_type, msg })
    void handleKickedOut('api-single-login-kick', { url: call.url, code, mode_type, msg })
    return reply
  }
  if (isCancelled(reply ?? {})) void handleCancelled()
  else if (isExpired(reply ?? {})) void handleExpired(msg)
  sessionDebugLog('api-biz-error', { ...summary(call), code, msg, mode_type })
  if (code === 400) toast.error(msg || '请求错误，请稍后再试')
  return reply
}
