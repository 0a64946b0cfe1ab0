/*
 * Answers the requests about chat sessions and messages from the tables chat_sessions and
 * chat_messages. Columns hold what the statements filter and sort by, and the remaining details
 * lie as JSON text in data, which only the search parses here. A message is unread while its
 * send_status is 0 and it is not recalled. Recalling replaces its data, so the former text is gone
 * from the row.
 */
import { database as ask, type Id } from '@bridge'
import { refusal, serveRow, serveRows, serve, together, values, serveChange, type Open } from './frame.ts'

/** What a session keeps as JSON beside its columns, and what an empty field becomes. */
const sessionDetails: Record<string, unknown> = {
  name: undefined,
  real_name: undefined,
  avatar: undefined,
  cover: undefined,
  des: undefined,
  notices: 0,
  notice_status: 0,
  notice_type: 0,
  notice_call_num: 0,
  online_state: 1,
  members: [],
  tags: [],
  online_state_info: {},
  list: [],
  group_id: undefined,
  /** The row is named after the conversation, but actions need the chat. */
  chat_id: undefined,
  uid: undefined,
  customer_id: undefined,
  isGroup: undefined,
  draft: undefined,
}

function saveSession(open: Open, session: ask.ChatSessionRow) {
  // Fields whose usual value is undefined are taken as they are, and JSON.stringify drops those
  // the session lacks. For the others any falsy value gives way: notices of null become 0, members
  // of null or '' become [].
  const details = Object.entries(sessionDetails).map(([field, usual]) => [
    field,
    usual === undefined ? session[field] : session[field] || usual,
  ])
  const now = Date.now()
  const created_at = session.created_at ?? now
  // REPLACE removes the old row and writes a new one, so a column not named in the statement falls
  // back to its default. The same holds for saveMessage.
  return open.store
    .sql(
      `INSERT OR REPLACE INTO chat_sessions
         (id, type, time, top_status, data, customer_id, created_at, updated_at)
       VALUES (@id, @type, @time, ifnull(@top_status, 0), @data, @customer_id, @created_at, @now)`,
    )
    .run({
      ...session,
      time: session.time ?? ask.toSeconds(now),
      data: JSON.stringify({ ...Object.fromEntries(details), created_at }),
      created_at,
      now,
    })
}

/** Saves the columns, and as JSON what `data` holds beside the fields in `columns`. */
function saveMessage(open: Open, message: ask.ChatMessageRow, columns: string[]) {
  // Deleting from a copy leaves message.data whole, as its type is still needed for messages_type
  // even when 'type' is among the columns.
  const details = { ...message.data }
  for (const column of columns) delete details[column]
  const now = Date.now()
  // The object of new values is complete before Object.assign changes the message, so message.data
  // is still an object when its type is read. Afterwards it is JSON text, so the same message
  // object can't be saved twice.
  return open.store
    .sql(
      `INSERT OR REPLACE INTO chat_messages
         (id, group_id, uid, time, data, send_status, read_status, local_file_path, is_local_file, isMe,
          messages_type, created_at, updated_at)
       VALUES (@id, @group_id, @uid, @time, @data, ifnull(@send_status, 0), ifnull(@read_status, 0),
          @local_file_path, ifnull(@is_local_file, 0), ifnull(@isMe, 0), @messages_type, @created_at, @now)`,
    )
    .run(
      // Not spread: that would cost more than the statement.
      Object.assign(message, {
        data: JSON.stringify(details),
        messages_type: message.data?.type || 1,
        created_at: message.created_at ?? now,
        now,
      }),
    )
}

/**
 * SQLite may report the row id as a bigint, which JSON can't hold.
 */
const written = ({ changes, lastInsertRowid }: { changes: number; lastInsertRowid: number | bigint }) => ({
  changes,
  lastID: Number(lastInsertRowid),
})

/** Narrows a statement to one session when the request names it. */
const ofSession = (sessionId: Id | null | undefined) => (sessionId == null ? '' : 'AND group_id = @sessionId')

/**
 * Paging with listMessages compares time and id together: before { time: 100, id: 7 } come the
 * messages of time 100 with a smaller id, then all earlier ones, so messages of the same second
 * are neither skipped nor repeated. Its messageType may be one type or a list: flat() makes [3] of
 * 3 and leaves [3, 4] as it is, and json_each takes either as a single parameter.
 */
export const chatRequests = [
  serve(ask.saveSession, (open, session) => written(saveSession(open, session))),
  together(ask.saveSessions, (open, sessions) => {
    for (const session of sessions) saveSession(open, session)
    return { processed: sessions.length }
  }),
  // The details stay JSON text: the page that asked reads them, not the process that serves every window.
  serveRows(
    ask.listSessions,
    `SELECT * FROM chat_sessions WHERE customer_id = @it OR customer_id IS NULL
     ORDER BY top_status DESC, updated_at DESC`,
  ),
  serveRow(ask.getSession, 'SELECT * FROM chat_sessions WHERE id = @it'),
  together(ask.deleteSession, ({ store }, it) => ({
    deletedMessages: store.sql('DELETE FROM chat_messages WHERE group_id = @it').run({ it }).changes,
    deletedSessions: store.sql('DELETE FROM chat_sessions WHERE id = @it').run({ it }).changes,
  })),

  serve(ask.listMessages, ({ store }, { messageType, before, ...page }) => ({
    data: store
      .sql(
        `SELECT * FROM chat_messages WHERE group_id = @groupId
         ${before ? 'AND (time, id) < (@time, @id)' : ''}
         ${messageType == null ? '' : 'AND messages_type IN (SELECT value FROM json_each(@types))'}
         ORDER BY time DESC, id DESC LIMIT @limit OFFSET @offset`,
      )
      .all({ ...page, ...before, types: JSON.stringify([messageType].flat()) }),
  })),
  serve(ask.messagesAround, ({ store }, { groupId, messageId, count }) => {
    // The count is selected back so that this row can serve as the parameters of both statements
    // below.
    const anchor = store
      .sql(
        'SELECT id, time, group_id, @count AS count FROM chat_messages WHERE id = @id AND group_id = @groupId',
      )
      .get<Record<string, unknown>>({ id: messageId, groupId, count })
    if (!anchor) return { data: [] }
    const side = (compare: string, order: string) =>
      store
        .sql(
          `SELECT * FROM chat_messages WHERE group_id = @group_id AND (time, id) ${compare} (@time, @id)
           ORDER BY time ${order}, id ${order} LIMIT @count`,
        )
        .all<ask.StoredMessage>(anchor)
    // The older side includes the message itself and is read backwards, then turned round. With a
    // count of 2 around the fifth of nine messages, the answer is the fourth to the seventh.
    return { data: [...side('<=', 'DESC').reverse(), ...side('>', 'ASC')] }
  }),
  serve(ask.getMessages, ({ store }, ids) => ({
    data: store
      .sql('SELECT * FROM chat_messages WHERE id IN (SELECT value FROM json_each(@ids))')
      .all({ ids: JSON.stringify(ids) }),
  })),
  serve(ask.saveMessage, (open, message) => written(saveMessage(open, message, ['type']))),
  together(ask.saveMessages, (open, messages) => {
    if (!messages.length) return { inserted: 0, updated: 0 }
    for (const message of messages) {
      // Only null or undefined gives way here, so a group_id that the message brings itself wins
      // over its session_id.
      message.group_id ??= message.session_id
      message.uid ??= message.sender_id
      // Messages saved in bulk without a status count as read, whereas saveMessage alone would
      // store 0, which is unread.
      message.send_status ??= 1
      // Here the type stays in the JSON too, while the request for a single message takes it out.
      saveMessage(open, message, ['id', 'group_id', 'uid', 'time'])
    }
    return { processed: messages.length, total: messages.length }
  }),
  serveChange(ask.setSendStatus, 'UPDATE chat_messages SET send_status = @status WHERE id = @messageId'),
  serveChange(
    ask.recallMessage,
    `UPDATE chat_messages SET is_recalled = 1, recall_time = @now,
       data = json_object('revoke_content', ifnull(nullif(@revokeContent, ''), '消息已撤回'))
     WHERE id = @messageId`,
  ),
  serve(ask.deleteMessage, ({ store }, id) =>
    id == null || id === '' || Number.isNaN(Number(id))
      ? refusal('无效的 messageId', { changes: 0 })
      : { changes: store.sql('DELETE FROM chat_messages WHERE id = @id').run({ id }).changes },
  ),

  serve(ask.countUnread, ({ store }, it) => ({
    data: store
      .sql(
        'SELECT count(*) AS unread FROM chat_messages WHERE group_id = @it AND send_status = 0 AND is_recalled = 0',
      )
      .get<{ unread: number }>({ it })!.unread,
  })),
  serve(ask.countAllUnread, ({ store }) => ({
    data: store
      .sql('SELECT count(*) AS unread FROM chat_messages WHERE send_status = 0 AND is_recalled = 0')
      .get<{ unread: number }>()!.unread,
  })),
  serve(ask.markRead, ({ store }, { sessionId, messageIds }) => ({
    changes: store
      .sql(
        `UPDATE chat_messages SET send_status = 1 WHERE send_status = 0
         AND ${messageIds.length ? 'id IN (SELECT value FROM json_each(@ids))' : 'group_id = @sessionId'}`,
      )
      .run({ sessionId, ids: JSON.stringify(messageIds) }).changes,
  })),
  serve(ask.searchMessages, ({ store }, { keyword, sessionId, limit }) => {
    // Every text contains the empty string, so a blank keyword would match all messages that have
    // one.
    if (!keyword.trim()) return { data: [] }
    // Only the newest messages are looked through, twice as many as may be returned: with a limit
    // of 20 the search reads 40 rows, and an older match is not found.
    const newest = store
      .sql(
        `SELECT * FROM chat_messages WHERE is_recalled = 0 ${ofSession(sessionId)}
         ORDER BY time DESC, id DESC LIMIT 2 * @limit`,
      )
      .all<ask.StoredMessage>({ sessionId, limit })
    return { data: newest.filter(({ data }) => mentions(data, keyword.toLowerCase())).slice(0, limit) }
  }),
  serve(ask.removeOldMessages, (open, { days, sessionId }) => ({
    deleted: open.store
      .sql(
        `DELETE FROM chat_messages WHERE created_at < @now - @days * 86400000
         AND send_status IN (1, 2) AND is_recalled = 1 ${ofSession(sessionId)}`,
      )
      .run(values(open, { days, sessionId })).changes,
    days,
  })),
]

/** Whether a message's text or the name of its file holds the keyword. */
function mentions(data: string, keyword: string) {
  // The keyword must arrive in lower case. Data that isn't a JSON object counts as no match, so
  // one odd row can't end the whole search.
  try {
    const { content, file_name } = JSON.parse(data) as Record<string, unknown>
    return [content, file_name].some(
      (text) => typeof text === 'string' && text.toLowerCase().includes(keyword),
    )
  } catch {
    return false
  }
}
