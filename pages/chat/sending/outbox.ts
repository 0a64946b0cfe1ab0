import type { Id } from '@bridge'
import { FILE_GONE, isReadable, readAgain } from '@/core/files.ts'
import { failureText, isReply, type ServiceReply } from '@/core/http.ts'
import {
  type ChatMessage,
  type FileInfo,
  type InputFile,
  MessageSendStatus,
  MessageType,
  type OutgoingMessage,
} from '../types.ts'
import { withPreview } from './send-queue.ts'

/** A message on its way, as the screen shows it, with the file that it carries. */
export interface SendQueueEntry {
  message: ChatMessage & { request_id: string }
  file?: InputFile
  uploaded?: FileInfo
  /** Its words are as they may go out. */
  checked?: boolean
  /** When the service took it, on the page's own watch. It stays until it has come back as a message. */
  sentAt?: number
}

/** Where the queue outlives the page. */
export interface SendQueueStore {
  load(): Promise<SendQueueEntry[]>
  file(request_id: string): Promise<InputFile | undefined>
  put(entry: SendQueueEntry): Promise<void>
  delete(request_id: string): Promise<void>
}

export interface OutboxPorts {
  /** The text as it may go out. */
  check(text: string): Promise<string>
  post(message: OutgoingMessage): Promise<ServiceReply>
  /** Puts the file into the object storage; code 507 when that has no room. */
  upload(file: InputFile): Promise<{ code: number; msg: string; info?: FileInfo }>
  store: SendQueueStore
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
/** When what couldn't be written down is tried again. */
const KEEP_AGAIN = 5_000
const NO_ROOM = 507

/**
 * What is not yet a message of the service. Each conversation has its own queue, so that a large file in
 * one doesn't hold up another; within one, everything goes out in order, one after the other. Without the
 * service a queue waits and goes on by itself: a request id is taken only once, so asking again is safe.
 */
export function createOutbox({ check, post, upload, store, ping, changed, lost }: OutboxPorts) {
  let entries: SendQueueEntry[] = []
  const busy = new Set<string>()
  const stuck = new Set<string>()
  const sleepers = new Set<() => void>()
  const errors = new Map<string, number>()
  let lastId = 0

  const find = (id: string | undefined) => entries.find(({ message }) => message.request_id === id)
  const groupOf = (entry: SendQueueEntry) => String(entry.message.group_id)

  function put(entry: SendQueueEntry) {
    entries = find(entry.message.request_id)
      ? entries.map((one) => (one.message.request_id === entry.message.request_id ? entry : one))
      : [...entries, entry]
    void keep(entry.message.request_id)
    changed()
  }
  function drop(entry: SendQueueEntry) {
    entries = entries.filter((one) => one.message.request_id !== entry.message.request_id)
    void keep(entry.message.request_id)
    changed()
  }

  /** What the store doesn't know yet, since the disk is full. */
  const unkept = new Set<string>()
  let again: ReturnType<typeof setTimeout> | undefined
  async function keep(id: string) {
    const entry = find(id)
    try {
      await (entry ? store.put(entry) : store.delete(id))
      if (unkept.delete(id)) changed()
    } catch (error) {
      if (await renew(id)) return
      if (!unkept.has(id)) console.warn('保存待发送消息失败:', error)
      unkept.add(id)
      changed()
      again ??= setTimeout(() => {
        again = undefined
        unkept.forEach(keep)
      }, KEEP_AGAIN)
    }
  }
  /** A file that can't be read any more goes out as it was kept, else as it is by now. False: it can be read. */
  function renew(id: string) {
    const running = renewals.get(id) ?? renewOnce(id).finally(() => renewals.delete(id))
    renewals.set(id, running)
    return running
  }
  const renewals = new Map<string, Promise<boolean>>()
  async function renewOnce(id: string) {
    const { file: old, uploaded } = find(id) ?? {}
    if (!old || uploaded || (await isReadable(old))) return false
    const kept = await store.file(id).catch(() => undefined)
    const file = kept && (await isReadable(kept)) ? kept : await readAgain(old)
    const entry = find(id)
    if (entry?.file !== old) return true
    if (file) put(withPreview({ ...entry, file }))
    else put({ ...mark(entry, MessageSendStatus.FAILED, FILE_GONE), file: undefined })
    return true
  }
  const mark = (entry: SendQueueEntry, send_status: MessageSendStatus, send_status_msg?: string) => ({
    ...entry,
    message: { ...entry.message, send_status, send_status_msg },
  })

  async function run(group: string) {
    if (busy.has(group)) return
    busy.add(group)
    let pause = RETRY.first
    for (let entry; (entry = next(group));)
      if (await deliver(entry)) {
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
    entries.find(
      (one) =>
        groupOf(one) === group &&
        one.sentAt === undefined &&
        one.message.send_status === MessageSendStatus.SENDING,
    )

  /** False: the service can't be reached, so the entry keeps its place. */
  async function deliver(entry: SendQueueEntry): Promise<boolean> {
    const id = entry.message.request_id
    /** What waits may have changed meanwhile, or be given up. */
    const take = (change: (now: SendQueueEntry) => SendQueueEntry) => {
      const now = find(id)
      if (now) put((entry = change(now)))
      return now !== undefined
    }
    try {
      if (entry.message.type === MessageType.text && !entry.checked) {
        const content = await check(entry.message.content)
        if (!take((now) => ({ ...now, checked: true, message: { ...now.message, content } }))) return true
      }
      if (entry.message.type !== MessageType.text && !entry.uploaded) {
        // The client was ended while the file was being written down.
        if (!entry.file) return refuse(id, '文件未能保留，请重新添加')
        if (await renew(id)) return true
        const { code, msg, info } = await upload(entry.file)
        if (code === NO_ROOM) return refuse(id, msg)
        if (code !== 200 || !info) return (await reached()) && breaks(id, msg)
        if (!take((now) => ({ ...now, uploaded: info }))) return true
      }
      const { code, msg } = await post(toOutgoing(entry))
      if (code !== 200) return refuse(id, msg)
    } catch (reason) {
      if (isReply(reason)) return refuse(id, reason.msg || failureText(reason))
      return isError(reason) && breaks(id, failureText(reason))
    }
    // It may have come back before the answer did.
    const sent = find(id)
    if (sent) {
      put({ ...mark(sent, MessageSendStatus.SUCCESS), sentAt: performance.now() })
      setTimeout(() => find(id) && lost(entry.message.group_id), COMES_BACK_WITHIN)
    }
    return true
  }

  const reached = () =>
    ping().then(
      () => true,
      (reason) => isReply(reason) || isError(reason),
    )
  function breaks(id: string, msg: string) {
    errors.set(id, (errors.get(id) ?? 0) + 1)
    return errors.get(id) === ERRORS && refuse(id, msg)
  }
  function refuse(id: string, msg?: string) {
    errors.delete(id)
    const entry = find(id)
    if (entry) put(mark(entry, MessageSendStatus.FAILED, msg || FAILED))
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

    add(message: SendQueueEntry['message'], file?: InputFile) {
      put({ message, file })
      void run(String(message.group_id))
    },

    /** Everything of a conversation that has not come back yet. */
    of: (group: Id): ChatMessage[] =>
      entries
        .filter((entry) => groupOf(entry) === String(group))
        .map(({ message }) =>
          message.send_status === MessageSendStatus.SENDING && stuck.has(String(group))
            ? { ...message, waiting: true, unkept: unkept.has(message.request_id) }
            : message,
        ),

    /** The message came back from the service; gives what was shown until now. */
    arrived(request_id: string | undefined) {
      const entry = find(request_id)
      if (entry) drop(entry)
      return entry?.message
    },
    /** The newest messages were asked for at that time: all that was sent before is among them. */
    settle(group: Id, askedAt: number) {
      for (const entry of entries)
        if (groupOf(entry) === String(group) && (entry.sentAt ?? Infinity) < askedAt) drop(entry)
    },

    /** Changes what waits, where `work` gives another message. */
    change(work: (message: ChatMessage) => ChatMessage) {
      for (const entry of entries) {
        const message = work(entry.message)
        if (message !== entry.message) put({ ...entry, message: { ...entry.message, ...message } })
      }
    },

    retry(request_id: string | undefined) {
      const entry = find(request_id)
      if (entry?.message.send_status !== MessageSendStatus.FAILED) return
      // It goes to the end, and what was kept of its file stays.
      entries = entries.filter((one) => one !== entry)
      put(mark(entry, MessageSendStatus.SENDING))
      void run(groupOf(entry))
    },
    discard(request_id: string | undefined) {
      const entry = find(request_id)
      if (entry) drop(entry)
    },

    /** The service is there again. */
    wake: () => sleepers.forEach((wake) => wake()),

    /** Goes on with what an earlier page left behind. */
    async restore() {
      const left = (await store.load()).filter(({ sentAt }) => sentAt === undefined)
      entries = [...left.filter(({ message }) => !find(message.request_id)), ...entries]
      changed()
      new Set(left.map(groupOf)).forEach((group) => void run(group))
    },
  }
}

/** The service is there, but broke on this; otherwise it couldn't be reached. */
const isError = (reason: unknown) => typeof (reason as { status?: number } | null)?.status === 'number'

function toOutgoing({ message, uploaded }: SendQueueEntry): OutgoingMessage {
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
