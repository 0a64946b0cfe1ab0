import type { Id } from '@bridge'
import { toMilliseconds } from '@/core/time-label.ts'
import { isShowableImageInfo, normalizeFileInfo, normalizeMessageImages } from '../message/files.ts'
import {
  type ChatMember,
  type ChatMessage,
  MessageSendStatus,
  messageKey,
  MessageType,
  type QuoteInfo,
  sameId,
} from '../types.ts'
import type { RecallRecord } from '../sessions/rules.ts'

/** Rules of a conversation's messages. Every function gives new records and leaves the old ones alone. */

/** How long a recalled text may be written anew, in seconds. */
const REWRITE = 240

/** What the service may say about a message; anything else in its record is this client's own. */
const WIRE = [
  'id',
  'group_id',
  'uid',
  'name',
  'real_name',
  'avatar',
  'quote_id',
  'call_uids',
  'read_status',
  'is_emoji',
  'emoji_id',
  'module_info',
  'members',
  'video_height',
  'revoke_expire_time',
  'is_expired',
  'request_id',
  'rank',
] as const

/** The service's times are seconds; some of them come as text, some in milliseconds. */
const toSeconds = (time: unknown) => {
  const ms = toMilliseconds(time as number)
  return ms === undefined ? undefined : Math.floor(ms / 1000)
}

/** A message as the service sends it, without fields that a sender must not set. */
export function receiveMessage(raw: Record<string, unknown>, me: Id): ChatMessage {
  const wire = Object.fromEntries(WIRE.filter((key) => raw[key] != null).map((key) => [key, raw[key]]))
  const nickname = raw.nickname as string | undefined
  return normalizeMessageImages({
    ...(wire as Pick<ChatMessage, 'group_id' | 'uid'>),
    type: Number(raw.type ?? raw.messages_type ?? MessageType.text),
    content: raw.content == null ? '' : String(raw.content),
    time: toSeconds(raw.time),
    name: (raw.name ?? nickname) as string | undefined,
    real_name: (raw.real_name ?? nickname) as string | undefined,
    is_emoji: Boolean(Number(raw.is_emoji ?? 0)),
    file_info: normalizeFileInfo(raw.file_info),
    quote_info: receiveQuote(raw.quote_info),
    isMe: sameId(raw.uid as Id, me),
    send_status: MessageSendStatus.SUCCESS,
  })
}

function receiveQuote(raw: unknown): QuoteInfo | undefined {
  const quote = typeof raw === 'string' ? parse(raw) : (raw as QuoteInfo | undefined)
  if (!quote?.type) return
  const { id, type, uid, real_name, content } = quote
  const { name, path, ext, size } = normalizeFileInfo({
    file_name: quote.file_name,
    path: quote.path || quote.file_path,
    ext: quote.file_ext,
    size: quote.size ?? quote.file_size,
  })
  return { id, type: Number(type), uid, real_name, content, file_name: name, path, file_ext: ext, size }
}
function parse(text: string): QuoteInfo | undefined {
  try {
    return JSON.parse(text) as QuoteInfo
  } catch {
    return
  }
}

/** Gives messages the names and avatars that the conversation's members have now. */
export function withMembers(members: readonly ChatMember[] | undefined) {
  const byUid = new Map(members?.map((member) => [String(member.uid), member]))
  return (message: ChatMessage): ChatMessage => {
    const member = byUid.get(String(message.uid))
    const quoted = message.quote_info && byUid.get(String(message.quote_info.uid))
    if (!member && !quoted?.name) return message
    return {
      ...message,
      name: member?.name ?? message.name ?? member?.real_name ?? message.real_name ?? '',
      real_name: member?.real_name ?? message.real_name ?? message.name,
      avatar: member?.avatar || message.avatar,
      ...(quoted?.name && { quote_info: { ...message.quote_info, real_name: quoted.name } }),
    }
  }
}

type Place = Pick<ChatMessage, 'id' | 'time' | 'rank'>
const rankOf = ({ rank, id }: Place) => rank ?? Number(id)
/** Older first; within a second the ids decide. */
export const order = (a: Place, b: Place) =>
  (a.time ?? Infinity) - (b.time ?? Infinity) || rankOf(a) - rankOf(b)

/** Nothing was said after what came later: such times are of a clock that was ahead. */
export const notAfter =
  ({ id, time }: ChatMessage) =>
  (message: ChatMessage): ChatMessage =>
    message.time! > time! && rankOf(message) < Number(id) ? { ...message, time } : message

/**
 * What was recalled leaves a tip with a number of its own, so its neighbours on the page tell where it
 * stands. `list` is the service's, the newest first.
 */
export function rankTips(list: readonly ChatMessage[]): ChatMessage[] {
  const ranked = [...list]
  for (let at = ranked.length - 1; at >= 0; at--) {
    if (ranked[at]!.type !== MessageType.tip || ranked[at]!.rank !== undefined) continue
    const older = ranked[at + 1]
    const newer = ranked.slice(0, at).findLast(({ type }) => type !== MessageType.tip)
    const rank = older ? rankOf(older) + 0.001 : newer && rankOf(newer) - 0.5
    ranked[at] = { ...ranked[at]!, rank }
  }
  return ranked
}

/** The service's word replaces what was known, but for what only this client can know. */
const update = (old: ChatMessage, fresh: ChatMessage): ChatMessage => ({
  ...old,
  ...Object.fromEntries(Object.entries(fresh).filter(([, value]) => value !== undefined)),
  file_info: fresh.file_info && { ...old.file_info, ...fresh.file_info },
  // A read mark may have come while the answer was on its way.
  read_status: Math.max(old.read_status ?? 0, fresh.read_status ?? 0),
})

/** Adds one message, or brings the same one up to date. */
export function putMessage(messages: readonly ChatMessage[], message: ChatMessage): ChatMessage[] {
  const place = messages.findLastIndex((one) => order(one, message) <= 0) + 1
  const old = messages[place - 1]
  return old && sameId(old.id, message.id)
    ? messages.with(place - 1, update(old, message))
    : messages.toSpliced(place, 0, message)
}

export interface MessagePage {
  /** Newest first. */
  list: readonly ChatMessage[]
  /** Nothing older exists. */
  isEnd: boolean
}

/** The message isn't where a page, the newest first, would list it: it was recalled or deleted. */
export const lacks = (page: readonly ChatMessage[], message: ChatMessage) =>
  page.length > 0 &&
  order(message, page[0]!) < 0 &&
  order(message, page.at(-1)!) > 0 &&
  !page.some(({ id }) => sameId(id, message.id))

/**
 * What a page of the service makes of the messages that were not certain, `head`: those that still lie
 * before the page, and the page itself, both oldest first. Where the page is, the service is right: what
 * it doesn't list was recalled or deleted. `tail` is certain and stays as it is; pages overlap with it when
 * messages have come since.
 */
export function confirmPage(
  head: readonly ChatMessage[],
  { list, isEnd }: MessagePage,
  tail: readonly ChatMessage[],
): { older: ChatMessage[]; page: ChatMessage[] } {
  const certain = new Set(tail.slice(0, 2 * list.length).map((message) => String(message.id)))
  const known = new Map(head.map((message) => [String(message.id), message]))
  const page = list
    .filter((message) => !certain.has(String(message.id)))
    .reverse()
    .map((message) => {
      const old = known.get(String(message.id))
      return old ? update(old, message) : message
    })
  const listed = new Set(page.map((message) => String(message.id)))
  const [first] = page
  const older = head.filter(
    (message) => !isEnd && !listed.has(String(message.id)) && (!first || order(message, first) < 0),
  )
  return { older, page }
}

/**
 * What has come at the end of a conversation: how many messages of others, and whether the person has sent
 * one. What he has sent stands last until the service has it, so others come before it.
 */
export function newsSince(before: readonly ChatMessage[], now: readonly ChatMessage[]) {
  const newest = before.findLast(({ id }) => id !== undefined)
  const at = newest ? now.findLastIndex((one) => messageKey(one) === messageKey(newest)) : -1
  const last = now.at(-1)
  return {
    received: at < 0 ? 0 : now.slice(at + 1).filter(({ id, isMe }) => id !== undefined && !isMe).length,
    sent: !!last && last.id === undefined && before.every((one) => messageKey(one) !== messageKey(last)),
  }
}

/** The tip that takes the place of a recalled message. */
export function recallTip(message: ChatMessage, recall: RecallRecord, now: number, me: Id): ChatMessage {
  const own = sameId(message.uid, me) || sameId(recall.uid, me)
  const { group_id, uid, time, name, real_name, isMe } = message
  const rewrite = own && message.type === MessageType.text && !message.file_info?.path
  return {
    group_id,
    uid,
    time,
    name,
    real_name,
    isMe,
    id: recall.revoke_tips_msg_id || message.id,
    rank: rankOf(message),
    type: MessageType.tip,
    itemType: message.type,
    content: own ? '你撤回了一条消息' : `"${recall.nickname || '对方'}"撤回了一条消息`,
    ...(rewrite && {
      revoke_content: message.content,
      revoke_call_uids: message.call_uids,
      revoke_exit_expire_time: now + REWRITE,
    }),
    send_status: MessageSendStatus.SUCCESS,
  }
}

/** What the service tells of a quoted message that was recalled. */
const RECALLED = { type: MessageType.text, content: '该消息已撤回' }
/** The message that the next one answers, once it was recalled. */
export const recallQuoted = ({ file_info: _file, ...message }: ChatMessage): ChatMessage => ({
  ...message,
  ...RECALLED,
})
/** An answer whose quoted message was recalled. */
export const recallQuote = (message: ChatMessage): ChatMessage => {
  const { id, uid, real_name } = message.quote_info!
  return { ...message, quote_info: { id, uid, real_name, ...RECALLED } }
}

/** Marks own messages as read by the others. Gives the same list when nothing changes. */
export function withReadMarks(
  messages: readonly ChatMessage[],
  ids: ReadonlySet<string>,
): readonly ChatMessage[] {
  const changes = (message: ChatMessage) => message.read_status !== 1 && ids.has(String(message.id))
  return messages.some(changes)
    ? messages.map((message) => (changes(message) ? { ...message, read_status: 1 } : message))
    : messages
}

/** Ids come as a list, a number or a text with commas. */
export const toIds = (value: unknown): string[] =>
  (Array.isArray(value) ? value : String(value ?? '').split(','))
    .map((one) => String(one ?? '').trim())
    .filter(Boolean)

export const isPictureMessage = (message: ChatMessage) =>
  message.type === MessageType.image && !message.is_emoji && isShowableImageInfo(message.file_info)
