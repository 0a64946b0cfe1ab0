import { database as db, type Id } from '@bridge'
import { hasHost } from '@/core/host.ts'
import { toMilliseconds } from '@/core/time-label.ts'
import { sqliteApi } from './client.ts'
import { data, done, itself, operation } from './operation.ts'

type Message = Record<string, unknown>

/** A cached session: its stored fields as one record. Lists and records in it are JSON text. */
export interface CachedSession extends Record<string, unknown> {
  id: string
  type: number
  time: number
  top_status: number
}

const asText = (value: unknown, empty: string) =>
  typeof value === 'string' ? value : value == null ? empty : JSON.stringify(value)

/** What the host keeps of a session. The rest of the given record stays on the page. */
function packSession(session: Record<string, unknown>): db.ChatSessionRow {
  const fields = ['id', 'group_id', 'chat_id', 'uid', 'name', 'avatar', 'cover', 'des', 'type', 'time']
  const numbers = ['notices', 'notice_status', 'notice_type', 'notice_call_num', 'top_status']
  return {
    ...Object.fromEntries(fields.map((field) => [field, session[field]])),
    customer_id: session.customer_id,
    ...Object.fromEntries(numbers.map((field) => [field, Number(session[field]) || 0])),
    real_name: session.real_name || session.name,
    online_state: session.online_state ?? 1,
    members: asText(session.members, '[]'),
    tags: asText(session.tags, '[]'),
    list: asText(session.list, '[]'),
    online_state_info: asText(session.online_state_info, '{}'),
    created_at: session.created_at ?? Date.now(),
  } as unknown as db.ChatSessionRow
}

/** A session whose details can't be read is still listed with its columns. */
function unpackSession({ data, customer_id: _, ...columns }: db.StoredSession): CachedSession {
  try {
    const { created_at: __, ...details } = JSON.parse(data || '{}') as Record<string, unknown>
    return { ...details, ...columns }
  } catch (error) {
    console.error('解析会话data失败:', error)
    return columns
  }
}

const now = () => db.toSeconds(Date.now())
const packMessage = (message: db.ChatMessageRow): db.ChatMessageRow => ({
  ...message,
  time: message.time ?? now(),
  send_status: message.send_status ?? 0,
})

/** The kinds of messages that a filter selects; without one, all. */
const filters: Record<string, number | number[]> = { txt: 1, file: 3, img_video: [2, 5], other: 4 }
export type MessageFilter = string | number | number[]
const typesOf = (filter?: MessageFilter) =>
  typeof filter === 'string' ? (filters[filter] ?? (parseInt(filter) || undefined)) : filter

const types: Record<number, string[]> = {
  2: ['.jpg', '.jpeg', '.png', '.gif', '.bmp', '.webp'],
  4: ['.mp3', '.wav', '.ogg', '.m4a'],
  5: ['.mp4', '.avi', '.mov', '.wmv'],
}

const saveRow = operation(db.saveMessage, packMessage, done, false, '保存消息失败:')
const saveRows = operation(
  db.saveMessages,
  (messages: db.ChatMessageRow[]) =>
    messages.map((message) => ({ ...packMessage(message), data: message.data ?? {} })),
  done,
  false,
  '保存消息失败:',
)

/** Whether a message can be stored at all; uid 0 is a valid sender. */
function isWhole({ group_id, uid }: db.ChatMessageRow) {
  const missing = group_id == null || group_id === '' ? 'group_id' : uid == null || uid === '' ? 'uid' : ''
  if (missing) console.error(`保存消息失败：缺少必需的 ${missing} 字段`)
  return !missing
}

/**
 * The chat cache of the account: it makes lists and history quick and is never the only copy. Sessions
 * and their messages go by the session's cache key. Times are Unix seconds.
 */
export const ChatDatabaseAPI = {
  isAvailable: () => hasHost() && sqliteApi.isAvailable(),

  saveSession: operation(db.saveSession, packSession, done, false, '保存会话失败:'),
  /** All or none, and in one go: many single saves would each wait for the disk. */
  saveSessions: operation(
    db.saveSessions,
    (sessions: Record<string, unknown>[]) => sessions.map(packSession),
    done,
    false,
    '保存会话失败:',
  ),
  /** Those of the company and those without one; pinned first, then the latest saved. */
  getSessions: operation(
    db.listSessions,
    itself<Id | null>,
    ({ data }) => data.map(unpackSession),
    [],
    '获取会话列表失败:',
  ),
  /** With its messages. */
  deleteSession: operation(db.deleteSession, itself<Id>, done, false, '删除会话失败:'),

  saveMessage: async (message: db.ChatMessageRow) => isWhole(message) && saveRow(message),
  /** All or none, and in one go. */
  saveMessages: async (messages: db.ChatMessageRow[]) => messages.every(isWhole) && saveRows(messages),
  /** Newest first. */
  getMessages: operation(
    db.listMessages,
    (groupId: Id, limit: number = 20, offset: number = 0, type?: MessageFilter) => ({
      groupId,
      limit,
      offset,
      messageType: typesOf(type),
    }),
    data,
    [],
    '获取消息失败:',
  ),
  /** Up to `count` messages up to this one and as many after it, oldest first. */
  getMessagesAroundMessageId: operation(
    db.messagesAround,
    (groupId: Id, messageId: Id, count: number = 50) => ({ groupId, messageId, count }),
    data,
    [],
    '获取消息上下文失败:',
  ),
  /** In whichever sessions they stand. */
  getMessagesById: operation(db.getMessages, itself<Id[]>, data, [], '获取消息失败:'),
  updateMessageStatus: operation(
    db.setSendStatus,
    (messageId: Id, status: number) => ({ messageId, status }),
    done,
    false,
    '更新消息状态失败:',
  ),
  revokeMessage: operation(
    db.recallMessage,
    (messageId: Id, revokeContent?: string) => ({ messageId, revokeContent }),
    done,
    false,
    '撤回消息失败:',
  ),
  deleteMessage: operation(db.deleteMessage, itself<Id>, done, false, '删除聊天消息失败:'),
  getUnreadCount: operation(db.countUnread, itself<Id>, data, 0, '获取未读消息数失败:'),
  markMessagesAsRead: operation(
    db.markRead,
    (sessionId: Id, messageIds: Id[] = []) => ({ sessionId, messageIds }),
    done,
    false,
    '标记消息已读失败:',
  ),
  searchMessages: operation(
    db.searchMessages,
    (keyword: string, sessionId?: Id) => ({ keyword, sessionId, limit: 50 }),
    data,
    [],
    '搜索消息失败:',
  ),
  cleanupExpiredMessages: operation(
    db.removeOldMessages,
    (days: number = 30) => ({ days }),
    ({ deleted }) => deleted,
    0,
    '清理过期消息失败:',
  ),

  saveMessageFilePath: operation(
    db.saveMessageFile,
    (
      messageId: Id,
      localPath: string,
      fileInfo?: { url?: string; name?: string; size?: number; ext?: string },
    ) => ({
      messageId,
      localPath,
      fileInfo,
    }),
    done,
    false,
    '保存消息文件路径失败:',
  ),
  getMessageFilePath: operation(
    db.getMessageFile,
    itself<Id>,
    ({ data, exists }) => ({ path: data ?? '', exists }),
    { path: '', exists: false },
    '获取消息文件路径失败:',
  ),
  isFileCached: operation(
    db.findCachedCopy,
    itself<{ url?: string; fileName?: string }>,
    ({ cached, localPath, fileInfo }): Partial<db.CachedCopy> => ({ cached, localPath, fileInfo }),
    { cached: false },
    '检查文件缓存失败:',
  ),
  async batchCheckFileCache<T extends { url?: string }>(files: T[]): Promise<(T & Partial<db.CachedCopy>)[]> {
    const found = files.length ? await findCopies(files) : []
    return found.length
      ? (found as unknown as (T & db.CachedCopy)[])
      : files.map((file) => ({ ...file, cached: false }))
  },

  /** The newest cached page; when it is short, what the service has is cached and the page read again. */
  async getAndMergeMessages(
    key: Id,
    type?: MessageFilter,
    limit = 20,
    fetchRemote?: () => Promise<Message[] | undefined>,
  ) {
    const local = await ChatDatabaseAPI.getMessages(key, limit, 0, type)
    if (local.length >= limit || !fetchRemote) return local
    const remote = await fetchRemote().catch(
      (error: unknown) => void console.error('获取线上消息失败:', error),
    )
    if (!remote?.length) return local
    await ChatDatabaseAPI.saveApiMessages(remote, new Set(local.map(({ id }) => String(id))))
    return ChatDatabaseAPI.getMessages(key, limit, 0, type)
  },
  /** Caches the messages whose ids are not known yet, and adds theirs to the known. */
  async saveApiMessages(messages: Message[], knownIds = new Set<string>()) {
    const counts = { saved: 0, skipped: 0 }
    for (const message of messages) {
      const id = message.id == null ? '' : String(message.id)
      if (!id) continue
      if (knownIds.has(id)) counts.skipped++
      else if (await ChatDatabaseAPI.saveMessage(ChatDatabaseAPI.convertApiMessageToDb(message))) {
        counts.saved++
        knownIds.add(id)
      }
    }
    return counts
  },
  convertApiMessageToDb(message: Message): db.ChatMessageRow {
    const ms = toMilliseconds(message.time as number)
    const time = ms ? db.toSeconds(ms) : now()
    const { group_id, uid, send_status, read_status, is_local_file } = message as db.ChatMessageRow
    return {
      id: String(message.id),
      group_id,
      uid,
      time,
      send_status,
      read_status,
      is_local_file,
      isMe: Boolean(message.isMe),
      created_at: Date.now(),
      data: { ...message, time },
    }
  },
  /** The type of a message by its file's extension, which has its dot here. */
  detectMessageType({ file_info }: { file_info?: { name?: string; ext?: string } }) {
    if (!file_info?.name) return 1
    const ext = file_info.ext?.toLowerCase() ?? ''
    return Number(Object.entries(types).find(([, exts]) => exts.includes(ext))?.[0] ?? 3)
  },
}

const findCopies = operation(
  db.findCachedCopies,
  itself<{ url?: string }[]>,
  ({ results }) => results,
  [],
  '批量检查文件缓存失败:',
)
