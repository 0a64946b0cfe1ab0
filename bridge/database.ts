/*
 * Declares the database requests a page can send, each as a name, a valibot schema for its input
 * and a type for its reply. `ask` fixes the reply type, and the shared schemas `key`, `seconds`,
 * `flag` and `list` bring loosely typed input into a common form. Replies have types but no schema
 * here, so a change to a stored row has to be made in its interface by hand. The page's input is
 * in camel case in many places where stored rows use snake case.
 */
import {
  array,
  boolean,
  check,
  looseObject,
  nullish,
  number,
  object,
  optional,
  pipe,
  record,
  string,
  transform,
  union,
  unknown,
  type GenericSchema,
  type InferOutput,
} from 'valibot'
import { push, request, type Outcome } from './define.ts'
import { id, type Id } from './records.ts'

/** Answer of every database request: the result's fields, or why there are none. */
export type DatabaseReply<Fields = object> = Outcome<Fields>
/**
 * TypeScript infers the type arguments of one call all or not at all, so the reply type is given
 * in a first call and the rest is inferred from name and schema in a second.
 */
const ask = <Fields>() => request<DatabaseReply<Fields>>()

type Changes = { changes: number }
type Written = { lastID: number; changes: number }
type Data<T> = { data: T }

/** Keys of text columns always travel as text: SQLite would store a large number as "3000000000.0". */
const key = pipe(
  id,
  transform((given): Id => String(given)),
)
/**
 * Takes `true` as well as 1 and passes on what was given, so whoever stores it has to turn it into
 * the number that stored rows hold.
 */
const flag = union([boolean(), number()])
/**
 * `usual` is a default and no ceiling: a missing value becomes `usual`, a larger number passes as
 * it is, and null is refused.
 */
const upTo = (usual: number) => optional(number(), usual)
/** Anything but a list counts as an empty one; a wrong item is still refused. */
const list = <T>(item: GenericSchema<unknown, T>) =>
  pipe(
    optional(unknown(), null),
    transform((given) => (Array.isArray(given) ? (given as unknown[]) : [])),
    array(item),
  )

/** Chat times are Unix seconds. Some writers only have milliseconds. */
export const toSeconds = (time: number) => (time >= 1e12 ? Math.floor(time / 1000) : time)
/**
 * Converts to a number before the size is compared, so the text '1700000000000' and the number
 * 1700000000 both end as 1700000000.
 */
const seconds = pipe(
  id,
  transform((time): Id => toSeconds(Number(time))),
)

/** The host could not use the account's database as it was, and a page may tell the user. */
export const databaseNotice = push<'renewed' | 'newer'>('database.notice')

/** Reads the store's own tables with the page's own SQL; anything else is refused. */
export const query = ask<Data<Record<string, unknown>[]>>()(
  'database.query',
  object({ sql: string(), params: optional(array(unknown()), []) }),
)

// Chat sessions and messages

const session = looseObject({
  id: key,
  type: nullish(number()),
  time: nullish(seconds),
  top_status: nullish(number()),
  customer_id: nullish(id),
  created_at: nullish(number()),
})
/**
 * The shape after parsing, when `id` is text and `time` is in seconds. The schema is loose, so
 * fields it doesn't name stay on the object.
 */
export type ChatSessionRow = InferOutput<typeof session>
/** A session as it is stored: its columns, and its other fields as JSON text. */
export interface StoredSession {
  id: string
  type: number
  time: number
  top_status: number
  data: string
  customer_id: number | null
  created_at: number
  updated_at: number
}

/**
 * Unlike the session schema, `object` drops the fields it doesn't name, so the content of a
 * message has to travel inside `data`.
 */
const message = object({
  id: nullish(id),
  group_id: nullish(key),
  uid: nullish(id),
  time: nullish(seconds),
  send_status: nullish(number()),
  read_status: nullish(number()),
  local_file_path: nullish(string()),
  is_local_file: nullish(flag),
  isMe: nullish(flag),
  created_at: nullish(number()),
  data: nullish(record(string(), unknown())),
})
export type ChatMessageRow = InferOutput<typeof message>
/** A message as it is stored: its columns, and its other fields as JSON text. */
export interface StoredMessage {
  id: number
  group_id: string
  uid: number
  time: number
  data: string
  send_status: number
  read_status: number
  local_file_path: string | null
  is_local_file: number
  isMe: number
  messages_type: number
  is_recalled: number
  recall_time: number | null
  created_at: number
  updated_at: number
}

export const saveSession = ask<Written>()('database.save-session', session)
/**
 * Plain `array` refuses anything that is no list, where `list` would take it for an empty one. One
 * wrong session refuses them all.
 */
export const saveSessions = ask<{ processed: number }>()('database.save-sessions', array(session))
/**
 * A missing argument becomes null, so both ways of naming no customer arrive alike.
 */
export const listSessions = ask<Data<StoredSession[]>>()('database.list-sessions', nullish(id, null))
/**
 * A successful reply can still hold null, so test `data` as well as the outcome.
 */
export const getSession = ask<Data<StoredSession | null>>()('database.get-session', key)
export const deleteSession = ask<{ deletedMessages: number; deletedSessions: number }>()(
  'database.delete-session',
  key,
)
/**
 * With pages of 20, a message that arrives between two calls shifts what `offset` 20 points at,
 * while `before` stays tied to one message. It takes the id beside the time because several
 * messages can share a second. Its time goes through `seconds`, so milliseconds work there too.
 */
export const listMessages = ask<Data<StoredMessage[]>>()(
  'database.list-messages',
  object({
    groupId: key,
    limit: upTo(20),
    offset: upTo(0),
    /** Only what is older than this message: a page that newer messages don't push along. */
    before: nullish(object({ time: seconds, id })),
    messageType: nullish(union([number(), array(number())])),
  }),
)
export const messagesAround = ask<Data<StoredMessage[]>>()(
  'database.messages-around',
  object({ groupId: key, messageId: id, count: upTo(50) }),
)
/** Messages of any session. */
export const getMessages = ask<Data<StoredMessage[]>>()('database.get-messages', array(id))
export const saveMessage = ask<Written>()('database.save-message', message)
/**
 * The reply has one of two shapes, so check for a field such as `total` before reading it. The
 * items reuse the entries of `message`, and `data` has to stand after the spread: the later key
 * wins, which makes `data` required here though it is optional for a single message.
 */
export const saveMessages = ask<
  { processed: number; total: number } | { inserted: number; updated: number }
>()(
  'database.save-messages',
  list(
    object({
      ...message.entries,
      session_id: nullish(key),
      sender_id: nullish(id),
      data: record(string(), unknown()),
    }),
  ),
)
export const setSendStatus = ask<Changes>()(
  'database.set-send-status',
  object({ messageId: id, status: number() }),
)
export const recallMessage = ask<Changes>()(
  'database.recall-message',
  object({ messageId: id, revokeContent: nullish(string()) }),
)
export const deleteMessage = ask<Changes>()('database.delete-message', nullish(id))
export const countUnread = ask<Data<number>>()('database.count-unread', key)
export const countAllUnread = ask<Data<number>>()('database.count-all-unread')
/**
 * A missing session falls back to an empty text, so that the check can refuse it with its own
 * message. `messageIds` may be left out and then arrives as an empty list.
 */
export const markRead = ask<Changes>()(
  'database.mark-read',
  object({
    sessionId: pipe(
      nullish(key, ''),
      check((session) => session !== '', 'sessionId不能为空'),
    ),
    messageIds: list(id),
  }),
)
export const searchMessages = ask<Data<StoredMessage[]>>()(
  'database.search-messages',
  object({ keyword: nullish(string(), ''), sessionId: nullish(key), limit: upTo(50) }),
)
export const removeOldMessages = ask<{ deleted: number; days: number }>()(
  'database.remove-old-messages',
  object({ days: upTo(30), sessionId: nullish(key) }),
)

// Files: cached copies and when they were opened

const file = object({
  id: key,
  url: nullish(string()),
  fileName: nullish(string()),
  localPath: nullish(string()),
  fileSize: nullish(number()),
  fileType: nullish(string()),
  downloadTime: nullish(number()),
  expiresAt: nullish(number()),
  accessCount: nullish(number()),
  isCached: nullish(flag),
  cacheStatus: nullish(string()),
})

/**
 * Read with other names than those it is saved with: `fileName` goes in, `file_name` comes out.
 * `is_cached` is a number, so a comparison with `true` fails.
 */
export interface StoredFileRow {
  id: string
  url: string
  file_name: string
  local_path: string | null
  file_size: number
  file_type: string | null
  download_time: number | null
  expires_at: number | null
  access_count: number
  is_cached: number
  cache_status: string | null
  staff_id: string | null
  customer_id: string | null
}
export interface StoredOpening {
  id: string
  file_id: string
  open_time: number
  source: string | null
  duration: number | null
  success: number
  error_message: string | null
  staff_id: string | null
  customer_id: string | null
}
/** Whether a file has a local copy that exists, and where. */
export interface CachedCopy {
  cached: boolean
  localPath: string | null
  fileInfo?: { name: string; size: number; type: string | null }
}

export const saveFileRecord = ask<Written>()('database.save-file', file)
export const getFileRecord = ask<Data<StoredFileRow | null>>()('database.get-file', key)
/**
 * The input is the bare number, not an object with a `limit`; without one, 100 applies.
 */
export const listFileRecords = ask<Data<StoredFileRow[]>>()('database.list-files', upTo(100))
export const setFilePath = ask<Changes>()(
  'database.set-file-path',
  object({ id: key, localPath: nullish(string()) }),
)
export const deleteFileRecord = ask<Changes>()('database.delete-file', key)
export const removeExpiredFiles = ask<Changes>()('database.remove-expired-files')
export const recordOpening = ask<Written>()(
  'database.record-opening',
  object({
    id: key,
    fileId: nullish(key),
    openTime: nullish(number()),
    source: nullish(string()),
    duration: nullish(number()),
    success: nullish(flag),
  }),
)
/**
 * Takes the `id` of the opening, as `recordOpening` does. An error text belongs here:
 * `recordOpening` has no such field, and its schema would drop one without complaint.
 */
export const setOpeningResult = ask<Changes>()(
  'database.set-opening-result',
  object({
    id: key,
    duration: nullish(number()),
    success: nullish(flag),
    errorMessage: nullish(string()),
  }),
)
/**
 * The columns of the file may be null, so an opening can be listed without a file to go with it.
 */
export const listOpenings = ask<
  Data<(StoredOpening & { file_name: string | null; local_path: string | null; url: string | null })[]>
>()('database.list-openings', upTo(20))
export const listRecentFiles = ask<Data<(StoredFileRow & { last_open_time: number })[]>>()(
  'database.list-recent-files',
  upTo(20),
)

/**
 * The fields of `fileInfo` are `name` and `size`, not `fileName` and `fileSize` as in
 * `saveFileRecord`; the wrong ones are dropped without an error. `localPath` is required, while
 * `fileInfo` may be left out.
 */
export const saveMessageFile = ask<{ messageChanges: number; cacheChanges: number }>()(
  'database.save-message-file',
  object({
    messageId: id,
    localPath: string(),
    fileInfo: nullish(
      object({
        url: nullish(string()),
        name: nullish(string()),
        size: nullish(number()),
        ext: nullish(string()),
      }),
    ),
  }),
)
export const getMessageFile = ask<{ data: string | null; exists: boolean }>()('database.get-message-file', id)
export const findCachedCopy = ask<CachedCopy>()(
  'database.find-cached-copy',
  object({ url: nullish(string()), fileName: nullish(string()) }),
)
/**
 * The items are loose, so fields beside `url` survive the parsing, and the reply type leaves room
 * for more fields as well.
 */
export const findCachedCopies = ask<{ results: (CachedCopy & Record<string, unknown>)[] }>()(
  'database.find-cached-copies',
  list(looseObject({ url: nullish(string()) })),
)

// Forbidden words and the small configuration

export const saveWords = ask<Data<{ processed: number; successCount: number }>>()(
  'database.save-words',
  array(unknown()),
)
export const listWords = ask<Data<string[]>>()('database.list-words')
export const deleteWord = ask<{ deleted: boolean }>()('database.delete-word', string())
export const hasWord = ask<Data<{ exists: boolean }>>()('database.has-word', string())
/**
 * Here `data` may be absent, where `getSession` answers null, so test for undefined.
 */
export const getConfig = ask<{ data?: { value: string } }>()('database.get-config', string())
export const setConfig = ask<Changes>()(
  'database.set-config',
  object({ key: string(), value: nullish(string()) }),
)

// Emojis

const emojiRecord = object({
  emoji_id: nullish(id),
  emoji_url: nullish(string()),
  emoji_url_local: nullish(string()),
})
/**
 * Used in both directions, by `saveEmojis` and `listEmojis`. A category without `emojis` gets an
 * empty list, so code that reads a parsed one can loop over it without a test.
 */
const emojiCategory = object({
  id: nullish(id),
  name: nullish(string()),
  icon: nullish(string()),
  icon_local: nullish(string()),
  emojis: list(emojiRecord),
})
export type EmojiRecord = InferOutput<typeof emojiRecord>
export type EmojiCategoryRecord = InferOutput<typeof emojiCategory>

/**
 * A missing `type` counts as 'emoji'; any other text passes, as the schema knows no fixed choice.
 */
const localCopy = object({ id: nullish(id), localPath: nullish(string()), type: optional(string(), 'emoji') })
/**
 * A missing or null id becomes 0, and 0 is refused with the message given in `otherwise`. `Number`
 * makes the text '0' fail too, whereas a text that is no number gives NaN, which differs from 0
 * and gets past this check.
 */
const someId = (otherwise: string) =>
  object({
    id: pipe(
      nullish(id, 0),
      check((given) => Number(given) !== 0, otherwise),
    ),
  })

export const saveEmojis = ask<{ categories: number; emojis: number }>()(
  'database.save-emojis',
  array(emojiCategory),
)
export const listEmojis = ask<Data<EmojiCategoryRecord[]>>()('database.list-emojis')
export const setEmojiPath = ask<Changes>()('database.set-emoji-path', localCopy)
/**
 * Anything but a list passes as an empty one, so a reply with `processed` 0 need not mean that the
 * input was well formed.
 */
export const setEmojiPaths = ask<{ processed: number }>()('database.set-emoji-paths', list(localCopy))
export const deleteEmoji = ask<{ deleted: boolean; changes: number }>()(
  'database.delete-emoji',
  someId('表情ID不能为空'),
)
export const deleteEmojiCategory = ask<{ deleted: boolean; changes: number }>()(
  'database.delete-emoji-category',
  someId('分类ID不能为空'),
)
export const clearEmojis = ask<{ deletedEmojis: number; deletedCategories: number }>()(
  'database.clear-emojis',
)

// Maintenance

export const inspect = ask<Data<Record<string, unknown>[]>>()(
  'database.inspect',
  object({
    sql: optional(string(), ''),
    /** Anything but "list-tables", "table-info" and "table-data" runs `sql` as a query. */
    action: optional(string(), 'query'),
  }),
)
export interface DatabaseStatistics {
  totalFiles: number
  totalHistory: number
  cachedFiles: number
  totalSize: number
  chatSessions: number
  chatMessages: number
}
/**
 * Takes no input and so has no schema. The counts lie inside `data`, whereas those of
 * `clearEmojis` are fields of the reply itself.
 */
export const statistics = ask<Data<DatabaseStatistics>>()('database.statistics')
