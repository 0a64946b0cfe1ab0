import type { Statement } from 'better-sqlite3'
import type { Service } from '../frame.ts'
import { countFrom } from '../numbers.ts'
import { type Membership, type Stay, STAYS } from './conversations.ts'

export const MessageType = { tip: 0, text: 1, image: 2, file: 3, voice: 4, video: 5, card: 6 } as const

/** An attachment as it is kept; its address is put together when somebody reads it. */
export interface MessageFile {
  name: string
  /** Its place in the storage. */
  key: string
  ext: string
  /** Bytes; seconds for a voice message. */
  size: number
}

export const CardType = { birthday: 1, welcome: 2, anniversary: 3, group: 4 } as const
/** What the service itself puts into a conversation: a greeting, or the card of a group. */
export interface MessageCard {
  type: (typeof CardType)[keyof typeof CardType]
  title: string
  des: string
  cover: string
  ext_param: Record<string, unknown>
}

export interface Message {
  message_id: number
  group_id: number
  seq: number
  /** Who wrote it; 0 for the service. */
  uid: number
  type: number
  content: string
  file: MessageFile | null
  card: MessageCard | null
  quote_id: number
  call_uids: string
  emoji_id: number
  video_height: number
  request_id: string
  time: number
  /** 1: recalled. Nothing is left of it but a tip in its place. */
  recalled: number
}

export type NewMessage = Pick<Message, 'uid' | 'type'> & Partial<Message>

/** What a search of the chat records looks at. */
export interface RecordQuery {
  kinds: readonly number[]
  stickers?: boolean
  keyword: string
  /** Unix seconds; `until` is no longer part of it. */
  since: number
  until: number
}

type Row = Omit<Message, 'file' | 'card'> & { file: string; card: string }

const BLANK = {
  content: '',
  quote_id: 0,
  call_uids: '',
  emoji_id: 0,
  video_height: 0,
  request_id: '',
}

const read = (row: Row): Message => ({
  ...row,
  file: row.file ? (JSON.parse(row.file) as MessageFile) : null,
  card: row.card ? (JSON.parse(row.card) as MessageCard) : null,
})

/** What was said. */
export class Messages {
  readonly #service: Service
  readonly #next: Statement<[number], number>
  readonly #insert: Statement<[object], Row>

  constructor(service: Service) {
    this.#service = service
    service.steps('messages', [
      `CREATE TABLE IF NOT EXISTS chat_messages (
        message_id INTEGER PRIMARY KEY AUTOINCREMENT, group_id INTEGER NOT NULL REFERENCES chat_groups,
        seq INTEGER NOT NULL, uid INTEGER NOT NULL, type INTEGER NOT NULL, content TEXT NOT NULL DEFAULT '',
        file TEXT NOT NULL DEFAULT '', card TEXT NOT NULL DEFAULT '', quote_id INTEGER NOT NULL DEFAULT 0,
        call_uids TEXT NOT NULL DEFAULT '', emoji_id INTEGER NOT NULL DEFAULT 0,
        video_height INTEGER NOT NULL DEFAULT 0, request_id TEXT NOT NULL DEFAULT '', time INTEGER NOT NULL,
        recalled INTEGER NOT NULL DEFAULT 0);
      CREATE INDEX IF NOT EXISTS chat_messages_of ON chat_messages (group_id, seq, uid, type);
      CREATE INDEX IF NOT EXISTS chat_messages_calling ON chat_messages (group_id, seq) WHERE call_uids <> '';
      CREATE UNIQUE INDEX IF NOT EXISTS chat_messages_requested ON chat_messages (uid, group_id, request_id)
        WHERE request_id <> '';`,
    ])
    countFrom(service.db, 'chat_messages', 'messages')
    this.#next = service.db
      .prepare<[number], number>(
        'UPDATE chat_groups SET last_seq = last_seq + 1 WHERE group_id = ? RETURNING last_seq',
      )
      .pluck()
    const names = ['group_id', 'seq', 'uid', 'type', 'file', 'card', 'time', ...Object.keys(BLANK)]
    this.#insert = service.db.prepare<[object], Row>(
      `INSERT INTO chat_messages (${names.join()}) VALUES (${names.map((name) => `@${name}`).join()}) RETURNING *`,
    )
  }

  add(group_id: number, message: NewMessage): Message {
    const { file, card, time = this.#service.clock.seconds(), ...plain } = message
    this.#notAfter(group_id, time)
    const row = this.#insert.get({
      ...BLANK,
      ...plain,
      time,
      file: file ? JSON.stringify(file) : '',
      card: card ? JSON.stringify(card) : '',
      group_id,
      seq: this.#next.get(group_id),
    })
    return read(row!)
  }

  /** Whoever reads goes by time. What seems to have been said later comes from a clock that was ahead. */
  #notAfter(group_id: number, time: number) {
    const last = this.#service.db
      .prepare<[number], number>(
        'SELECT time FROM chat_messages WHERE group_id = ? ORDER BY seq DESC LIMIT 1',
      )
      .pluck()
      .get(group_id)
    if (last && last > time)
      this.#service.db
        .prepare('UPDATE chat_messages SET time = @time WHERE group_id = @group_id AND time > @time')
        .run({ group_id, time })
  }

  get(message_id: number): Message | undefined {
    const row = this.#service.db
      .prepare<[number], Row>('SELECT * FROM chat_messages WHERE message_id = ?')
      .get(message_id)
    return row && read(row)
  }

  /** Whether a member of the group has sent him its card or a link to it. */
  hasIntroduced = (group_id: number, uid: number) =>
    this.#service.db
      .prepare<[object]>(
        `SELECT 1 FROM ${STAYS} m
           JOIN chat_messages s ON s.group_id = m.group_id AND s.seq > m.from_seq AND s.seq <= m.until_seq
           JOIN chat_members by ON by.group_id = @group_id AND by.uid = s.uid
         WHERE m.uid = @uid AND s.uid <> @uid
           AND (s.card <> '' AND s.card ->> '$.ext_param.group_id' = @group_id
             OR s.type = ${MessageType.text} AND s.content || ' ' GLOB '*group_id=' || CAST(@group_id AS INTEGER) || '[^0-9]*')`,
      )
      .get({ group_id, uid }) !== undefined

  /** What the person has sent under this request already. */
  requested(uid: number, group_id: number, request_id: string): Message | undefined {
    const row = this.#service.db
      .prepare<[number, number, string], Row>(
        `SELECT * FROM chat_messages WHERE uid = ? AND group_id = ? AND request_id = ? AND request_id <> ''`,
      )
      .get(uid, group_id, request_id)
    return row && read(row)
  }

  /** The messages numbered `from` to `to`, the newest first. */
  range = (group_id: number, from: number, to: number) =>
    this.#service.db
      .prepare<[number, number, number], Row>(
        'SELECT * FROM chat_messages WHERE group_id = ? AND seq BETWEEN ? AND ? ORDER BY seq DESC',
      )
      .all(group_id, from, to)
      .map(read)

  /** A page of what somebody sees, the newest first. What was said is numbered without a gap. */
  page(group_id: number, stays: readonly Stay[], page: number, size: number) {
    let skip = (page - 1) * size
    const list: Message[] = []
    for (const { from_seq, until_seq } of stays) {
      const to = until_seq - skip
      skip = Math.max(0, from_seq - to)
      if (to > from_seq && list.length < size)
        list.push(...this.range(group_id, Math.max(from_seq, to - size + list.length) + 1, to))
    }
    const all = stays.reduce((sum, { from_seq, until_seq }) => sum + until_seq - from_seq, 0)
    return { list, isEnd: page * size >= all }
  }

  /** What others have written in this stretch: number and writer. */
  fromOthers = (group_id: number, uid: number, after: number, to: number) =>
    this.#service.db
      .prepare<[number, number, number, number], Pick<Message, 'message_id' | 'seq' | 'uid'>>(
        `SELECT message_id, seq, uid FROM chat_messages
         WHERE group_id = ? AND seq > ? AND seq <= ? AND uid <> ? AND type <> 0 ORDER BY seq`,
      )
      .all(group_id, after, to, uid)

  /** The highest number within the conversation among these messages. */
  lastOf = (group_id: number, message_ids: number[]) =>
    this.#service.db
      .prepare<[number, string], number | null>(
        `SELECT max(seq) FROM chat_messages WHERE group_id = ? AND message_id IN (SELECT value FROM json_each(?))`,
      )
      .pluck()
      .get(group_id, JSON.stringify(message_ids)) ?? 0

  recall = (message_id: number) =>
    void this.#service.db
      .prepare(
        `UPDATE chat_messages SET recalled = 1, type = 0, content = '', file = '', card = '', quote_id = 0,
           call_uids = '', emoji_id = 0 WHERE message_id = ?`,
      )
      .run(message_id)

  unread = ({ uid, chat_id }: Membership) =>
    this.#service.db
      .prepare<[number, number], number>(`SELECT count(*) ${UNREAD} AND m.chat_id = ?`)
      .pluck()
      .get(uid, chat_id)!

  /** Over all his chats but the muted ones. */
  unreadOf = (uid: number) =>
    this.#service.db
      .prepare<[number], number>(`SELECT count(*) ${UNREAD} AND m.hidden = 0 AND m.notice_status = 1`)
      .pluck()
      .get(uid)!

  /** How many of the unread messages mention him, or everybody. */
  unreadCalls = ({ group_id, uid, read_seq, unread_from, left_seq, active }: Membership) =>
    this.#service.db
      .prepare<[object], number>(
        `SELECT count(*) FROM chat_messages
         WHERE group_id = @group_id AND seq > max(@read_seq, @unread_from) AND (@active OR seq <= @left_seq)
           AND call_uids <> '' AND uid <> @uid AND type <> 0
           AND (',' || call_uids || ',' LIKE '%,' || CAST(@uid AS INTEGER) || ',%' OR ',' || call_uids || ',' LIKE '%,0,%')`,
      )
      .pluck()
      .get({ group_id, uid, read_seq, unread_from, left_seq, active })!

  /** What matches of what a member sees, the newest first. The kinds are never taken from outside. */
  search(group_id: number, stays: readonly Stay[], query: RecordQuery, limit: number, offset: number) {
    return this.#service.db
      .prepare<[object], Row>(
        `SELECT * FROM chat_messages WHERE group_id = @group_id AND seq BETWEEN @from AND @to
           AND (@gaps = '[]' OR NOT EXISTS (SELECT 1 FROM json_each(@gaps) WHERE seq BETWEEN value ->> 0 AND value ->> 1))
           AND type IN (${query.kinds.join()})
           AND time >= @since AND time < @until AND (@stickers IS NULL OR (emoji_id > 0) = @stickers)
           AND (@keyword = '' OR instr(lower(CASE WHEN file = '' THEN content ELSE file ->> 'name' END), lower(@keyword)))
         ORDER BY seq DESC LIMIT @limit OFFSET @offset`,
      )
      .all({
        group_id,
        from: (stays.at(-1)?.from_seq ?? 0) + 1,
        to: stays[0]?.until_seq ?? 0,
        gaps: JSON.stringify(stays.slice(1).map(({ until_seq }, at) => [until_seq + 1, stays[at]!.from_seq])),
        stickers: query.stickers === undefined ? null : Number(query.stickers),
        keyword: query.keyword,
        since: query.since,
        until: query.until,
        limit,
        offset,
      })
      .map(read)
  }
}

const UNREAD = `FROM chat_members m JOIN chat_messages s ON s.group_id = m.group_id AND s.seq > max(m.read_seq, m.unread_from)
  WHERE m.uid = ? AND (m.active OR s.seq <= m.left_seq) AND s.uid <> m.uid AND s.type <> 0`
