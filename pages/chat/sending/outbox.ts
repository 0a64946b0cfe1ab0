import type { Id } from '@bridge'
import { failureText, type ServiceReply } from '@/core/http.ts'
import {
  type ChatMessage,
  type FileInfo,
  type InputFile,
  MessageSendStatus,
  MessageType,
  type OutgoingMessage,
} from '../types.ts'

/** A message on its way, as the screen shows it, with the file that it carries. */
export interface Parcel {
  message: ChatMessage & { request_id: string }
  file?: InputFile
  uploaded?: FileInfo
  /** Its words are as they may go out. */
  checked?: boolean
  /** When the service took it, on the page's own watch. It stays until it has come back as a message. */
  sentAt?: number
}

/** Where parcels outlive the page. */
export interface ParcelStore {
  load(): Promise<Parcel[]>
  put(parcel: Parcel): Promise<void>
  delete(request_id: string): Promise<void>
}

export interface OutboxPorts {
  /** The text as it may go out. */
  check(text: string): Promise<string>
  post(message: OutgoingMessage): Promise<ServiceReply>
  /** Puts the file into the object storage. */
  upload(file: InputFile): Promise<{ code: number; msg: string; info?: FileInfo }>
  store: ParcelStore
  /** Asks the service for next to nothing, to find out whether it is there. */
  ping(): Promise<unknown>
  changed(): void
  /** The service took a message, but it didn't come back. */
  lost(group: Id): void
}

const FAILED = '发送失败，点击重新发送'
const RETRY = { first: 2_000, most: 30_000 }
const COMES_BACK_WITHIN = 3_000
/** How often the service or the storage may break on a message before it stops holding up the others. */
const ERRORS = 5

/**
 * What is not yet a message of the service. Each conversation has its own queue, so that a large file in
 * one doesn't hold up another; within one, everything goes out in order, one after the other. Without the
 * service a queue waits and goes on by itself: a request id is taken only once, so asking again is safe.
 */
export function createOutbox({ check, post, upload, store, ping, changed, lost }: OutboxPorts) {
  let parcels: Parcel[] = []
  const busy = new Set<string>()
  const stuck = new Set<string>()
  const sleepers = new Set<() => void>()
  const errors = new Map<string, number>()
  let lastId = 0

  const find = (id: string | undefined) => parcels.find(({ message }) => message.request_id === id)
  const groupOf = (parcel: Parcel) => String(parcel.message.group_id)

  function put(parcel: Parcel) {
    parcels = find(parcel.message.request_id)
      ? parcels.map((one) => (one.message.request_id === parcel.message.request_id ? parcel : one))
      : [...parcels, parcel]
    keep(store.put(parcel))
    changed()
  }
  function drop(parcel: Parcel) {
    parcels = parcels.filter((one) => one.message.request_id !== parcel.message.request_id)
    keep(store.delete(parcel.message.request_id))
    changed()
  }
  const mark = (parcel: Parcel, send_status: MessageSendStatus, send_status_msg?: string) => ({
    ...parcel,
    message: { ...parcel.message, send_status, send_status_msg },
  })

  async function run(group: string) {
    if (busy.has(group)) return
    busy.add(group)
    let pause = RETRY.first
    for (let parcel; (parcel = next(group));)
      if (await deliver(parcel)) {
        if (stuck.delete(group)) changed()
        pause = RETRY.first
      } else {
        stuck.add(group)
        changed()
        await sleep(pause)
        pause = Math.min(pause * 2, RETRY.most)
      }
    busy.delete(group)
  }
  const next = (group: string) =>
    parcels.find(
      (one) =>
        groupOf(one) === group &&
        one.sentAt === undefined &&
        one.message.send_status === MessageSendStatus.SENDING,
    )

  /** False: the service can't be reached, so the parcel keeps its place. */
  async function deliver(parcel: Parcel): Promise<boolean> {
    const id = parcel.message.request_id
    /** What waits may have changed meanwhile, or be given up. */
    const take = (change: (now: Parcel) => Parcel) => {
      const now = find(id)
      if (now) put((parcel = change(now)))
      return now !== undefined
    }
    try {
      if (parcel.message.type === MessageType.text && !parcel.checked) {
        const content = await check(parcel.message.content)
        if (!take((now) => ({ ...now, checked: true, message: { ...now.message, content } }))) return true
      }
      if (parcel.message.type !== MessageType.text && !parcel.uploaded) {
        // The client was ended while the file was being written down.
        if (!parcel.file) return refuse(id, '文件未能保留，请重新添加')
        const { code, msg, info } = await upload(parcel.file)
        if (code !== 200 || !info) return (await reached()) && breaks(id, msg)
        if (!take((now) => ({ ...now, uploaded: info }))) return true
      }
      const { code, msg } = await post(toOutgoing(parcel))
      if (code !== 200) return refuse(id, msg)
    } catch (reason) {
      if (isRefusal(reason)) return refuse(id, reason.msg || failureText(reason))
      return isError(reason) && breaks(id, failureText(reason))
    }
    // It may have come back before the answer did.
    const sent = find(id)
    if (sent) {
      put({ ...mark(sent, MessageSendStatus.SUCCESS), sentAt: performance.now() })
      setTimeout(() => find(id) && lost(parcel.message.group_id), COMES_BACK_WITHIN)
    }
    return true
  }

  const reached = () =>
    ping().then(
      () => true,
      (reason) => isRefusal(reason) || isError(reason),
    )
  function breaks(id: string, msg: string) {
    errors.set(id, (errors.get(id) ?? 0) + 1)
    return errors.get(id) === ERRORS && refuse(id, msg)
  }
  function refuse(id: string, msg?: string) {
    errors.delete(id)
    const parcel = find(id)
    if (parcel) put(mark(parcel, MessageSendStatus.FAILED, msg || FAILED))
    return true
  }

  const sleep = (ms: number) =>
    new Promise<void>((resolve) => {
      const wake = () => {
        clearTimeout(timer)
        sleepers.delete(wake)
        resolve()
      }
      const timer = setTimeout(wake, ms)
      sleepers.add(wake)
    })

  return {
    /** Ids of one client rise strictly, also within a millisecond. */
    nextId: (group: Id) => `${group}_${(lastId = Math.max(Date.now(), lastId + 1))}`,

    add(message: Parcel['message'], file?: InputFile) {
      put({ message, file })
      void run(String(message.group_id))
    },

    /** Everything of a conversation that has not come back yet. */
    of: (group: Id): ChatMessage[] =>
      parcels
        .filter((parcel) => groupOf(parcel) === String(group))
        .map(({ message }) =>
          message.send_status === MessageSendStatus.SENDING && stuck.has(String(group))
            ? { ...message, waiting: true }
            : message,
        ),

    /** The message came back from the service; gives what was shown until now. */
    arrived(request_id: string | undefined) {
      const parcel = find(request_id)
      if (parcel) drop(parcel)
      return parcel?.message
    },
    /** The newest messages were asked for at that time: all that was sent before is among them. */
    settle(group: Id, askedAt: number) {
      for (const parcel of parcels)
        if (groupOf(parcel) === String(group) && (parcel.sentAt ?? Infinity) < askedAt) drop(parcel)
    },

    /** Changes what waits, where `work` gives another message. */
    change(work: (message: ChatMessage) => ChatMessage) {
      for (const parcel of parcels) {
        const message = work(parcel.message)
        if (message !== parcel.message) put({ ...parcel, message: { ...parcel.message, ...message } })
      }
    },

    retry(request_id: string | undefined) {
      const parcel = find(request_id)
      if (parcel?.message.send_status !== MessageSendStatus.FAILED) return
      drop(parcel)
      put(mark(parcel, MessageSendStatus.SENDING))
      void run(groupOf(parcel))
    },
    discard(request_id: string | undefined) {
      const parcel = find(request_id)
      if (parcel) drop(parcel)
    },

    /** The service is there again. */
    wake: () => sleepers.forEach((wake) => wake()),

    /** Goes on with what an earlier page left behind. */
    async restore() {
      const left = (await store.load()).filter(({ sentAt }) => sentAt === undefined)
      parcels = [...left.filter(({ message }) => !find(message.request_id)), ...parcels]
      changed()
      new Set(left.map(groupOf)).forEach((group) => void run(group))
    },
  }
}
export type Outbox = ReturnType<typeof createOutbox>

const isRefusal = (reason: unknown): reason is ServiceReply =>
  !(reason instanceof Error) && typeof (reason as ServiceReply | null)?.code === 'number'
/** The service is there, but broke on this; otherwise it couldn't be reached. */
const isError = (reason: unknown) => typeof (reason as { status?: number } | null)?.status === 'number'
const keep = (work: Promise<void>) => work.catch((error) => console.warn('保存待发送消息失败:', error))

function toOutgoing({ message, uploaded }: Parcel): OutgoingMessage {
  const { group_id, content, call_uids = '', quote_id, quote_info, type, uid, request_id, emoji_id } = message
  return {
    group_id,
    content,
    call_uids,
    file_info: uploaded ? JSON.stringify(uploaded) : {},
    ...(quote_id && { quote_id, quote_info }),
    isMe: true,
    video_height: '',
    module_data: [],
    read_status: 0,
    type,
    uid,
    request_id,
    ...(emoji_id && { emoji_id }),
  }
}
