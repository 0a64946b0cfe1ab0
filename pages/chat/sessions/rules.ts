import type { Id } from '@bridge'
import {
  type ChatMessage,
  type ChatSession,
  isNotice,
  MESSAGE_TYPE_LABELS,
  MessageType,
  sameId,
  sameSession,
  type SessionKey,
  sessionKey,
  SessionType,
} from '../types.ts'

/** Rules of the session list. Every function gives new records and leaves the old ones alone. */

/** Pinned first, then the latest, then the smaller id. */
export const sortSessions = (sessions: readonly ChatSession[]) =>
  [...sessions].sort(
    (a, b) => num(b.top_status) - num(a.top_status) || num(b.time) - num(a.time) || num(a.id) - num(b.id),
  )
const num = (value: unknown) => Number(value) || 0

/** A session as the service sends it; some fields may be missing. */
export function receiveSession(raw: Partial<ChatSession> & { id: Id }): ChatSession {
  const session = {
    ...raw,
    type: num(raw.type),
    name: raw.name ?? raw.real_name ?? '',
    avatar: raw.avatar || raw.cover || '',
    time: num(raw.time),
    notices: num(raw.notices),
    notice_status: raw.notice_status ?? 1,
    notice_call_num: num(raw.notice_call_num),
    top_status: num(raw.top_status),
    tags: Array.isArray(raw.tags) ? raw.tags : [],
    members: Array.isArray(raw.members) ? raw.members : [],
  }
  return { ...session, group_id: isNotice(session) ? raw.id : (raw.group_id ?? '') }
}

/** What only this page knows of a session, and no list of the service brings. */
const OWN = ['draft', 'old_content', 'pending_quote', 'user_list', 'desp', 'isGroup', 'admin_uid'] as const
const pick = (session: ChatSession, keys: readonly (keyof ChatSession)[]) =>
  Object.fromEntries(keys.filter((key) => session[key] != null).map((key) => [key, session[key]]))

/** Something that has happened to a session; with a message, or with its number `since` which it counts. */
export interface SessionChange {
  key: SessionKey
  patch: Partial<ChatSession> | ((session: ChatSession) => Partial<ChatSession>)
  since?: number
}
export const withChange = (session: ChatSession, { patch }: SessionChange): ChatSession => ({
  ...session,
  ...(typeof patch === 'function' ? patch(session) : patch),
})

/** An answer of the service with what has happened since it was given. One that doesn't say how far it counts knows all. */
export const withChanges = (session: ChatSession, changes: readonly SessionChange[]): ChatSession =>
  changes
    .filter(
      ({ key, since }) =>
        key === sessionKey(session) && (since === undefined || since > (session.counted_to ?? Infinity)),
    )
    .reduce(withChange, session)

/**
 * The service's list takes the place of the shown one; sessions that it no longer names are gone. It was `asked` for
 * when these were shown, and `changes` have happened since.
 */
export function mergeSessions(
  fetched: readonly ChatSession[],
  shown: readonly ChatSession[],
  {
    asked,
    changes = [],
    open,
  }: { asked: readonly ChatSession[]; changes?: readonly SessionChange[]; open?: ChatSession },
): ChatSession[] {
  const before = new Set(asked.map(sessionKey))
  const now = new Map(shown.map((session) => [sessionKey(session), session]))
  const listed = new Set(fetched.map(sessionKey))
  const added = shown.filter((one) => !listed.has(sessionKey(one)) && !before.has(sessionKey(one)))
  const merged = fetched.flatMap((session) => {
    const key = sessionKey(session)
    const old = now.get(key)
    if (!old && before.has(key)) return []
    return {
      ...withChanges(session, changes),
      ...(old && pick(old, OWN)),
      // Notices stay unread until the person has dealt with them.
      ...(!isNotice(session) && sameSession(session, open) && { notices: 0, notice_call_num: 0 }),
    }
  })
  return sortSessions([...merged, ...added])
}

/** Where more is unread than is known, because nobody told of it: `notices` is how much more. */
export function unheard(fetched: readonly ChatSession[], known: readonly ChatSession[]): ChatSession[] {
  const before = new Map(known.map((session) => [sessionKey(session), session]))
  return fetched.flatMap((session) => {
    const { time = 0, notices = 0, counted_to } = before.get(sessionKey(session)) ?? {}
    const more = session.notices - notices
    // Much may be said within a second.
    const isNewer = session.counted_to && counted_to ? session.counted_to > counted_to : session.time > time
    return isNewer && more > 0 ? { ...session, notices: more } : []
  })
}

/** How a frame names a chat: by its own id, or by the conversation. */
export interface ChatRef {
  chat_id?: Id | null
  group_id?: Id | null
}
export const findChat = (sessions: readonly ChatSession[], { chat_id, group_id }: ChatRef) =>
  sessions.find((one) => !isNotice(one) && sameId(one.id, chat_id)) ??
  sessions.find((one) => !isNotice(one) && sameId(one.group_id, group_id))
export const findNotice = (sessions: readonly ChatSession[], id: Id | null | undefined) =>
  sessions.find((one) => isNotice(one) && sameId(one.id, id))
export const findNoticeType = (sessions: readonly ChatSession[], type: Id | null | undefined) =>
  sessions.find((one) => isNotice(one) && sameId(one.notice_type, type))

/** Whether the message names the person, or everybody and comes from someone else. */
export function mentions(message: Pick<ChatMessage, 'call_uids' | 'uid'>, me: Id): boolean {
  const named = String(message.call_uids ?? '')
    .split(',')
    .map((one) => one.trim())
  return named.includes(String(me)) || (named.includes('0') && !sameId(message.uid, me))
}

export type PushedMessage = ChatMessage & { last_msg_content?: string }

/** What a session says once this was written in it. */
export function lineOf(
  session: Pick<ChatSession, 'type' | 'des'>,
  message: PushedMessage,
): Pick<ChatSession, 'des' | 'last_writer'> {
  const { type, content, last_msg_content, name, real_name } = message
  const label = type === MessageType.text ? '' : MESSAGE_TYPE_LABELS[type]
  const isSaid = Number(session.type) === SessionType.group && type !== MessageType.tip
  return {
    des: content || last_msg_content || label || session.des,
    last_writer: isSaid ? name || real_name : '',
  }
}
/** The same in one line, for where the session isn't listed among others. */
export const lastLine = ({ des = '', last_writer }: Pick<ChatSession, 'des' | 'last_writer'>) =>
  last_writer ? `${last_writer}：${des}` : des

/** The session after a new message. In the open session nothing counts as unread. */
export function withMessage(
  session: ChatSession,
  message: PushedMessage,
  { me, open }: { me: Id; open: boolean },
): ChatSession {
  const unread = !open && !sameId(message.uid, me) && message.type !== MessageType.tip
  return {
    ...session,
    ...lineOf(session, message),
    time: message.time ?? session.time,
    notices: session.notices + (unread ? 1 : 0),
    notice_call_num: !open && mentions(message, me) ? 1 : session.notice_call_num,
    counted_to: Number(message.id) || session.counted_to,
  }
}

/** The service's own numbers, and up to which message they go. */
export type UnreadNumbers = Partial<Pick<ChatSession, 'notices' | 'notice_call_num' | 'counted_to'>>
/** Numbers hold until something is said after them. */
export const sinceNumbers = ({ counted_to }: UnreadNumbers) =>
  counted_to === undefined ? undefined : counted_to + 1

/** What `chat_msg_revoke` tells in its `other`. */
export interface RecallRecord extends ChatRef, UnreadNumbers {
  id: Id
  uid?: Id
  nickname?: string
  isMe?: boolean | number
  revoke_tips_msg_id?: Id
}

/** What was recalled is no longer unread. In the open session nothing is. */
export function withRecall(
  session: ChatSession,
  recall: RecallRecord,
  { me, open }: { me: Id; open: boolean },
): ChatSession {
  const { notices = session.notices, notice_call_num = session.notice_call_num } = recall
  const line = { des: recallPreview(recall, me), last_writer: '' }
  return { ...session, ...line, ...(!open && { notices, notice_call_num }) }
}
const recallPreview = ({ uid, nickname }: RecallRecord, me: Id) =>
  sameId(uid, me) ? '你撤回一条消息' : `"${nickname || '对方'}"撤回一条消息`

/** Muted sessions don't count. */
export const unreadTotal = (sessions: readonly ChatSession[]) =>
  sessions.reduce((sum, one) => sum + (Number(one.notice_status) !== 0 ? Math.max(0, one.notices) : 0), 0)
