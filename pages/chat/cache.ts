import { database, type Id } from '@bridge'
import { ask, hasHost } from '@/core/host.ts'
import { sortMessages } from './messages.ts'
import { type ChatMessage, type ChatSession, isNotice, MessageSendStatus, MessageType } from './records.ts'
import { receiveSession } from './sessions.ts'

/**
 * Chat's part of the account's local store. The service stays the source of everything, so whatever fails
 * here counts as nothing stored.
 */

/** How a session is named in the store: a chat after its conversation, a notification session by its kind. */
export const sessionCacheKey = (session: Pick<ChatSession, 'id' | 'type' | 'group_id'>) =>
  isNotice(session)
    ? `notice:${session.id}`
    : String(Number(session.group_id) ? session.group_id : `chat:${session.id}`)

async function attempt<T>(work: () => Promise<T>, otherwise: T, what: string): Promise<T> {
  if (!hasHost()) return otherwise
  try {
    return await work()
  } catch (error) {
    console.warn(`${what}失败:`, error)
    return otherwise
  }
}
const read = (json: string) => JSON.parse(json) as Record<string, unknown>

/** The company's notification sessions, and the chats of the account. */
export const storedSessions = (company: Id | undefined) =>
  attempt(
    async () => {
      const { data = [] } = await ask(database.listSessions, company)
      return data.flatMap((row) => sessionFromCacheRow(row) ?? [])
    },
    [],
    '读取会话缓存',
  )

export function sessionFromCacheRow(row: database.StoredSession): ChatSession | undefined {
  const { id: key, data, ...columns } = row
  const { chat_id, group_id, ...details } = read(data)
  // Rows of earlier versions don't know their chat, so no action on them could be right.
  const id = (chat_id ?? (columns.type === 0 ? key.replace('notice:', '') : undefined)) as Id | undefined
  if (id == null) return
  return receiveSession({ ...columns, ...details, id, group_id: group_id as Id })
}

export function sessionToCacheRow(session: ChatSession, company: number | undefined) {
  const { name, real_name, avatar, cover, des, notices, notice_status, notice_type, notice_call_num } =
    session
  return {
    id: sessionCacheKey(session),
    chat_id: session.id,
    group_id: session.group_id,
    type: session.type,
    time: session.time,
    top_status: session.top_status,
    uid: session.uid,
    name,
    real_name: real_name ?? name,
    avatar: avatar || cover,
    cover,
    des,
    notices,
    notice_status,
    notice_type,
    notice_call_num,
    online_state: session.online_state,
    online_state_info: session.online_state_info,
    members: session.members,
    tags: session.tags,
    customer_id: isNotice(session) ? (session.customer_id ?? company) : null,
  }
}

/** Saves sessions as they are now; with `before`, those that are no longer there are deleted. */
export const storeSessions = (
  sessions: readonly ChatSession[],
  company: number | undefined,
  before: readonly ChatSession[] = [],
) =>
  attempt(
    async () => {
      const kept = new Set(sessions.map(sessionCacheKey))
      const gone = before.map(sessionCacheKey).filter((key) => !kept.has(key))
      await Promise.all(gone.map((key) => ask(database.deleteSession, key)))
      if (sessions.length)
        await ask(
          database.saveSessions,
          sessions.map((session) => sessionToCacheRow(session, company)),
        )
    },
    undefined,
    '保存会话缓存',
  )
export const forgetSession = (session: ChatSession) =>
  attempt(
    async () => void (await ask(database.deleteSession, sessionCacheKey(session))),
    undefined,
    '删除本地会话缓存',
  )

const PAGE = 40

/** The newest messages of a conversation, or those before a message, oldest first. */
export const storedMessages = (group: Id, before?: ChatMessage, limit = PAGE) =>
  attempt(
    async () => {
      const { data = [] } = await ask(database.listMessages, {
        groupId: group,
        limit,
        offset: 0,
        before: before?.time && before.id ? { time: before.time, id: before.id } : undefined,
      })
      return sortMessages(data.map(rowToMessage))
    },
    [],
    '读取消息缓存',
  )

export function rowToMessage(row: database.StoredMessage): ChatMessage {
  let details: Record<string, unknown> = {}
  try {
    details = read(row.data)
  } catch (error) {
    console.warn('解析消息data失败:', error)
  }
  const { id, group_id, uid, time, read_status } = row
  return {
    content: '',
    ...details,
    id,
    group_id,
    uid,
    time,
    read_status,
    // The column can't hold a tip's 0.
    type: Number(details.type ?? row.messages_type ?? MessageType.text),
    isMe: Boolean(row.isMe),
    send_status: MessageSendStatus.SUCCESS,
  }
}

export function buildMessageRow({ preview: _url, waiting: _waiting, ...message }: ChatMessage) {
  const { id, group_id, uid, time, read_status = 0, isMe, send_status, ...data } = message
  return { id, group_id, uid, time, read_status, isMe, send_status, data: data as Record<string, unknown> }
}

export const storeMessages = (messages: readonly ChatMessage[]) =>
  attempt(
    async () => {
      if (messages.length) await ask(database.saveMessages, messages.map(buildMessageRow))
    },
    undefined,
    '保存消息到缓存',
  )

/** A stretch of the conversation as the service has it: what it no longer has leaves the store too. */
export const storePage = (group: Id, page: readonly ChatMessage[], until?: ChatMessage) =>
  attempt(
    async () => {
      const first = page[0]
      const last = until ?? page.at(-1)
      if (!first || !last) return
      const { data = [] } = await ask(database.query, {
        sql: `SELECT id FROM chat_messages
              WHERE group_id = ? AND (time, id) >= (?, ?) AND (time, id) < (?, ?)`,
        params: [String(group), first.time, Number(first.id), last.time, Number(last.id)],
      })
      const kept = new Set(page.map((message) => String(message.id)))
      await forgetMessages(data.map((row) => row.id as Id).filter((id) => !kept.has(String(id))))
      await storeMessages(page)
    },
    undefined,
    '保存消息到缓存',
  )

export const forgetMessages = (ids: readonly Id[]) =>
  attempt(
    async () => void (await Promise.all(ids.map((id) => ask(database.deleteMessage, id)))),
    undefined,
    '删除聊天消息',
  )

export const storedMessagesById = (ids: readonly Id[]) =>
  attempt(
    async () => {
      const { data = [] } = await ask(database.getMessages, [...ids])
      return data.map(rowToMessage)
    },
    [],
    '读取消息缓存',
  )
