import { database, type Id } from '@bridge'
import { type CachedSession, ChatDatabaseAPI } from '@/localdb/chat.ts'
import { data, operation } from '@/localdb/operation.ts'
import { normalizeFileInfo } from '../message/files.ts'
import { order } from '../history/messages.ts'
import { type ChatMessage, type ChatSession, isNotice, MessageType, sameId } from '../types.ts'
import { receiveSession } from '../sessions/rules.ts'

/** Chat's part of the account's local store: how sessions and messages are written there and read back. */

/** What a session is called in the store: a chat after its conversation, so the kind keeps others apart. */
export const sessionCacheKey = (session: Pick<ChatSession, 'id' | 'type' | 'group_id'>) =>
  isNotice(session)
    ? `notice:${session.id}`
    : Number(session.group_id)
      ? String(session.group_id)
      : `chat:${session.id}`

export function sessionFromCacheRow(row: CachedSession): ChatSession[] {
  const { id: _key, chat_id, members, tags, online_state_info, list: _list, ...session } = row
  // Rows of earlier versions don't know their chat, so no action on them could be right.
  if (chat_id == null) return []
  const details = {
    members: read<ChatSession['members']>(members),
    tags: read<string[]>(tags),
    online_state_info: read<Record<string, unknown>>(online_state_info),
  }
  return [receiveSession({ ...session, ...details, id: chat_id as Id })]
}
function read<T>(json: unknown): T | undefined {
  try {
    return typeof json === 'string' ? (JSON.parse(json) as T) : (json as T)
  } catch {
    return
  }
}

/** Notification sessions belong to a company, chats to the account in all its companies. */
export const sessionToCacheRow = (session: ChatSession, company: number | undefined) => ({
  ...session,
  id: sessionCacheKey(session),
  chat_id: session.id,
  customer_id: isNotice(session) ? (session.customer_id ?? company) : null,
})

export const storedSessions = async (company: Id | undefined) =>
  (await ChatDatabaseAPI.getSessions(company ?? null)).flatMap(sessionFromCacheRow)
export const storeSessions = (sessions: readonly ChatSession[], company: number | undefined) =>
  ChatDatabaseAPI.saveSessions(sessions.map((session) => sessionToCacheRow(session, company)))
export const forgetStoredSession = (session: ChatSession) =>
  ChatDatabaseAPI.deleteSession(sessionCacheKey(session))

export function rowToMessage(row: database.StoredMessage): ChatMessage {
  const details = read<Partial<ChatMessage>>(row.data) ?? {}
  // Earlier versions kept attachments as the service writes them.
  if (typeof details.file_info === 'string') details.file_info = normalizeFileInfo(details.file_info)
  const { id, group_id, uid, time, read_status } = row
  return {
    content: '',
    send_status: 0,
    ...details,
    id,
    group_id,
    uid,
    time,
    read_status,
    // The column can't hold a tip's 0.
    type: Number(details.type ?? row.messages_type ?? MessageType.text),
    isMe: Boolean(row.isMe),
  }
}

export function buildMessageRow({ preview: _url, waiting: _waiting, ...message }: ChatMessage) {
  const { id, group_id, uid, time, read_status, isMe, send_status, ...data } = message
  return { id, group_id, uid, time, read_status, isMe, send_status, data: data as Record<string, unknown> }
}

export const storeMessages = async (messages: readonly ChatMessage[]) =>
  messages.length > 0 && ChatDatabaseAPI.saveMessages(messages.map(buildMessageRow))
export const forgetMessages = (ids: readonly Id[]) => Promise.all(ids.map(ChatDatabaseAPI.deleteMessage))

const PAGE = 40
const readBefore = operation(
  database.listMessages,
  (groupId: Id, before: { time: number; id: Id }, limit: number) => ({ groupId, before, limit, offset: 0 }),
  data,
  [],
  '获取消息失败:',
)

const EVER = 99_999_999_999

/**
 * The newest messages of a conversation up to that second, oldest first. The store knows no order within a
 * second, so each is read as a whole.
 */
export async function storedMessages(group: Id, until = EVER, limit = PAGE): Promise<ChatMessage[]> {
  const rows = await readBefore(group, { time: until + 1, id: 0 }, limit)
  const cut = rows.length < limit ? undefined : rows.at(-1)!.time
  const whole = rows.filter(({ time }) => time !== cut)
  if (rows.length && !whole.length) return storedMessages(group, until, 2 * limit)
  return whole.map(rowToMessage).sort(order)
}

let last: Promise<unknown> = Promise.resolve()
/** Whoever reads what he then writes does so while nobody else does. */
const inTurn =
  <A extends unknown[]>(work: (...args: A) => Promise<void>) =>
  (...args: A): Promise<void> => {
    const mine = last.then(() => work(...args))
    last = mine.catch(() => {})
    return mine
  }

/** A stretch of the conversation as the service has it: what it no longer has leaves the store too. */
export const storePage = inTurn(async (group: Id, page: readonly ChatMessage[], until?: ChatMessage) => {
  const end = until ?? page.at(-1)
  if (!page[0] || !end) return
  const kept = new Set(page.map((message) => String(message.id)))
  const rows = await readBefore(group, { time: end.time! + 1, id: 0 }, page.length + PAGE)
  const gone = rows
    .map(rowToMessage)
    .filter((row) => !kept.has(String(row.id)) && order(row, page[0]!) > 0 && order(row, end) < 0)
  await forgetMessages(gone.map((row) => row.id!))
  await storeMessages(page)
})

/** Everything that is stored of a conversation since then, and perhaps some more. */
async function storedSince(group: Id, time: number, limit = PAGE): Promise<database.StoredMessage[]> {
  const rows = await readBefore(group, { time: EVER, id: 0 }, limit)
  return rows.length === limit && rows.at(-1)!.time >= time ? storedSince(group, time, 2 * limit) : rows
}

/** Which stored messages answer this one: they came after it. */
export async function storedAnswers(id: Id): Promise<Id[]> {
  const [quoted] = await ChatDatabaseAPI.getMessagesById([id])
  const rows = quoted ? await storedSince(quoted.group_id, quoted.time) : []
  return rows.filter((row) => sameId(rowToMessage(row).quote_info?.id, id)).map((row) => row.id)
}

/** Stored messages that seem to have been said after this one. */
export const storedAfter = async ({ group_id, time }: ChatMessage): Promise<Id[]> =>
  (await storedSince(group_id, time!)).filter((row) => row.time > time!).map((row) => row.id)

export const storedById = async (ids: readonly Id[]) =>
  (await ChatDatabaseAPI.getMessagesById([...ids])).map(rowToMessage)

/** Brings stored messages up to date, whether or not they are on the screen. */
export const changeStored = inTurn(
  async (ids: readonly Id[], change: (messages: readonly ChatMessage[]) => readonly ChatMessage[]) => {
    const before = await storedById(ids)
    const after = change(before)
    const kept = new Set(after.map((message) => String(message.id)))
    await forgetMessages(before.flatMap(({ id }) => (kept.has(String(id)) ? [] : id!)))
    await storeMessages(after)
  },
)
