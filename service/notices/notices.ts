import type { Service } from '../frame.ts'
import type { Jobs } from '../ground/jobs.ts'
import { type Paging, selectPage } from '../ground/pages.ts'
import { countFrom } from '../numbers.ts'
import type { Departures } from '../people/departures.ts'
import { LEFT, type People } from '../people/directory.ts'
import { NOTICE_KINDS, NoticeType } from './kinds.ts'

interface Notice {
  notice_type: NoticeType
  /** Heads the entry, and names the notice in tray and notification. */
  title: string
  /** One line of text: the preview in the session list. */
  content?: string
  /** What the entry of the list shows, under the client's names. */
  card?: Record<string, unknown>
  /** The record that the notice is about (an approval, a pay slip …): `change` and `read` find it by this. */
  about?: number | string
  /** Something is left to do for the person; until `change` takes it back, he finds it among his to-dos. */
  waiting?: boolean
  /** The company, when the people are given as accounts; otherwise the one that they work in now. */
  customer_id?: number
}

/** The collected notices of one kind that a person got in one company. */
interface Session {
  session_id: number
  staff_account_id: number
  customer_id: number
  notice_type: NoticeType
  top_status: number
}

interface Entry {
  notice_id: number
  session_id: number
  about: number | string
  title: string
  content: string
  card: string
  time: number
  waiting: number
  is_read: number
}

type Card = Record<string, unknown>
const isRecord = (value: unknown): value is Card =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
/** Records within the card keep what the change doesn't mention. */
const merged = (card: Card, change: Card): Card => {
  const all = { ...card, ...change }
  for (const [name, value] of Object.entries(change))
    if (isRecord(value) && isRecord(card[name])) all[name] = { ...card[name], ...value }
  return all
}

type Reader = { staff_account_id: number; customer_id: number }
/** So many people are told at once; the others hear it a moment later. */
const AT_ONCE = 500

/** Tells people what happened, and keeps it for them until they read it. */
export class Notices {
  /** What the entries of a kind show their reader of the record that they are about, as it is now. */
  readonly views = new Map<
    NoticeType,
    (about: number | string, customer_id: number, card: Card, staff_account_id: number) => Card
  >()
  readonly #service: Service
  readonly #people: People
  readonly #departures: Departures
  readonly #others

  constructor(service: Service, people: People, jobs: Jobs, departures: Departures) {
    this.#service = service
    this.#people = people
    this.#departures = departures
    this.#others = jobs.later('notices', ({ to, notice }: { to: number[]; notice: Notice }) =>
      this.send(to, notice),
    )
    service.steps('notices', [
      `CREATE TABLE IF NOT EXISTS notice_sessions (
        session_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_account_id INTEGER NOT NULL,
        customer_id INTEGER NOT NULL, notice_type INTEGER NOT NULL, top_status INTEGER NOT NULL DEFAULT 0,
        UNIQUE (staff_account_id, customer_id, notice_type));
      CREATE TABLE IF NOT EXISTS notices (
        notice_id INTEGER PRIMARY KEY AUTOINCREMENT, session_id INTEGER NOT NULL REFERENCES notice_sessions,
        about NOT NULL, title TEXT NOT NULL, content TEXT NOT NULL, card TEXT NOT NULL, time INTEGER NOT NULL,
        waiting INTEGER NOT NULL, is_read INTEGER NOT NULL DEFAULT 0);
      CREATE INDEX IF NOT EXISTS notices_of ON notices (session_id, notice_id);
      CREATE INDEX IF NOT EXISTS notices_about ON notices (about, session_id);
      CREATE INDEX IF NOT EXISTS notices_unread ON notices (session_id) WHERE is_read = 0;
      CREATE INDEX IF NOT EXISTS notices_waiting ON notices (session_id, notice_id) WHERE waiting = 1;`,
    ])
    countFrom(service.db, 'notice_sessions', 'notice_sessions')
    countFrom(service.db, 'notices', 'notices')
  }

  /** To staff ids or accounts, whichever the sender has; who is named twice hears it once. */
  send(to: number | Iterable<number>, notice: Notice) {
    const all = typeof to === 'number' ? [to] : [...new Set(to)]
    this.#service.transact(() => {
      const told = new Set<number>()
      for (const one of all.slice(0, AT_ONCE)) {
        const reader = this.#reader(one, notice.customer_id)
        if (!reader || told.has(reader.staff_account_id) || !this.#worksThere(reader)) continue
        told.add(reader.staff_account_id)
        this.#deliver(reader, notice)
      }
      const others = all.slice(AT_ONCE)
      if (others.length) this.#others.at(this.#service.clock.stamp(), { to: others, notice })
    })
  }

  /**
   * What he had planned can't be done on its day. He hears of it once, and where he hears of all that waits for him; if he
   * has left or cancelled his account, whoever has his rights does.
   */
  notDone(to: number, title: string, reason: string) {
    const card = { infos: [{ field: '原因', value: reason }] }
    const staff = this.#people.staff(to)
    const isAway = staff && (staff.staff_status === LEFT || !staff.opened)
    const next = isAway ? this.#departures.minderAfter(staff) : staff
    this.send(next?.staff_id ?? to, { notice_type: NoticeType.approval, title, content: reason, card })
  }

  #reader(id: number, customer_id?: number): Reader | undefined {
    const staff = this.#people.staff(id)
    if (staff) return staff
    const account = this.#people.account(id)
    return account && { ...account, customer_id: customer_id ?? account.customer_id }
  }

  /** What goes on in a company is nobody's business who has left it. */
  #worksThere = ({ staff_account_id, customer_id }: Reader) =>
    this.#people.staffOf(staff_account_id, customer_id) !== undefined

  #deliver(reader: Reader, notice: Notice) {
    const { notice_type, title, content = '', card = {}, about = '', waiting = false } = notice
    const { session_id } = this.#sessionFor(reader, notice_type)
    const time = this.#service.clock.seconds()
    const { lastInsertRowid } = this.#service.db
      .prepare(
        `INSERT INTO notices (session_id, about, title, content, card, time, waiting) VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(session_id, about, title, content, JSON.stringify(card), time, Number(waiting))
    this.#service.push(reader.staff_account_id, {
      action: 'message_notice',
      notice_data: {
        notice_type,
        customer_id: reader.customer_id,
        chat_id: session_id,
        notice_id: Number(lastInsertRowid),
        title,
        content,
        des: content || title,
        time: this.#stamp(time),
        approval_audit_revoke: 0,
      },
    })
  }

  /**
   * The record behind notices has changed: their entries show it, for everybody who got one, only for `of`, or
   * only where the card says what `where` names.
   */
  change(
    notice_type: NoticeType,
    about: number | string,
    change: {
      card?: Card
      content?: string
      waiting?: boolean
      /** The person has done what it asks for, on whatever way. */
      isRead?: boolean
      of?: number
      where?: Card
    },
  ) {
    this.#service.transact(() => {
      const only = change.of && this.#reader(change.of)?.staff_account_id
      const save = this.#service.db.prepare(
        'UPDATE notices SET card = ?, content = ?, waiting = ?, is_read = ? WHERE notice_id = ?',
      )
      const touched = new Map<number, Session>()
      for (const entry of this.#about(notice_type, about, only)) {
        const old = JSON.parse(entry.card) as Card
        if (Object.entries(change.where ?? {}).some(([name, value]) => old[name] !== value)) continue
        const card = JSON.stringify(merged(old, change.card ?? {}))
        const content = change.content ?? entry.content
        const waiting = Number(change.waiting ?? entry.waiting)
        const is_read = change.isRead ? 1 : entry.is_read
        const isSame = waiting === entry.waiting && is_read === entry.is_read
        if (card === entry.card && content === entry.content && isSame) continue
        save.run(card, content, waiting, is_read, entry.notice_id)
        touched.set(entry.session_id, entry)
      }
      const action = notice_type === 1 ? 'approval_audit_deal' : 'app_notice_readed'
      for (const session of touched.values()) this.#tell(session, action)
    })
  }

  /** Those that everybody got, or only one account. */
  #about = (notice_type: NoticeType, about: number | string, of?: number) =>
    this.#service.db
      .prepare<[object], Entry & Session>(
        `SELECT * FROM notices JOIN notice_sessions USING (session_id)
         WHERE about = @about AND notice_type = @notice_type ${of ? 'AND staff_account_id = @of' : ''}`,
      )
      .all({ about, notice_type, of })

  /** Whether the person was ever told of it. */
  hasTold = (reader: Pick<Reader, 'staff_account_id'>, notice_type: NoticeType, about: number | string) =>
    this.#about(notice_type, about, reader.staff_account_id).length > 0

  /** The person has seen the record, on whatever way he got there. */
  read(reader: Reader, notice_type: NoticeType, about: number | string) {
    const these = this.#about(notice_type, about, reader.staff_account_id).map((entry) => entry.notice_id)
    this.readThese(reader, these)
  }

  #tell(session: Session, action: 'approval_audit_deal' | 'app_notice_readed') {
    const { session_id: chat_id, notice_type, customer_id } = session
    this.#service.push(session.staff_account_id, {
      action,
      other: { chat_id },
      notice_data: { notice_type, customer_id, chat_id },
    })
  }

  #sessionFor(reader: Reader, notice_type: NoticeType): Session {
    const { staff_account_id, customer_id } = reader
    return this.#service.db
      .prepare<[number, number, number], Session>(
        `INSERT INTO notice_sessions (staff_account_id, customer_id, notice_type) VALUES (?, ?, ?)
         ON CONFLICT DO UPDATE SET notice_type = notice_type RETURNING *`,
      )
      .get(staff_account_id, customer_id, notice_type)!
  }

  #sessionOf = (reader: Reader, notice_type: NoticeType) =>
    this.#service.db
      .prepare<[number, number, number], number>(
        `SELECT session_id FROM notice_sessions
         WHERE staff_account_id = ? AND customer_id = ? AND notice_type = ?`,
      )
      .pluck()
      .get(reader.staff_account_id, reader.customer_id, notice_type) ?? 0

  /** A session of the person's own, or nothing. */
  session = (reader: Reader, session_id: number) =>
    this.#service.db
      .prepare<[number, number], Session>(
        'SELECT * FROM notice_sessions WHERE session_id = ? AND staff_account_id = ?',
      )
      .get(session_id, reader.staff_account_id)

  /** The person's notices of this company as entries of his session list. */
  sessions(reader: Reader) {
    const mine = this.#service.db
      .prepare<[number, number], Session>(
        'SELECT * FROM notice_sessions WHERE staff_account_id = ? AND customer_id = ? ORDER BY session_id',
      )
      .all(reader.staff_account_id, reader.customer_id)
    return mine.map((session) => this.record(session))
  }

  record({ session_id, notice_type, customer_id, top_status }: Session) {
    const db = this.#service.db
    const last = db
      .prepare<[number], Entry>('SELECT * FROM notices WHERE session_id = ? ORDER BY notice_id DESC LIMIT 1')
      .get(session_id)
    const notices = this.#unread(session_id)
    const { name } = NOTICE_KINDS[notice_type]
    return {
      id: session_id,
      group_id: session_id,
      type: 0,
      notice_type,
      name,
      real_name: name,
      avatar: '',
      cover: '',
      des: last ? last.content || last.title : '',
      last_notice_msg: last?.title ?? '',
      time: last?.time ?? 0,
      notices,
      counted_to: last?.notice_id ?? 0,
      notice_status: 1,
      notice_call_num: 0,
      top_status,
      tags: [],
      members: [],
      customer_id,
      is_read: Number(notices === 0),
    }
  }

  #unread = (session_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT count(*) FROM notices WHERE session_id = ? AND is_read = 0')
      .pluck()
      .get(session_id)!

  unread = (reader: Reader) =>
    this.#service.db
      .prepare<[number, number], number>(
        `SELECT count(*) FROM notice_sessions JOIN notices USING (session_id)
         WHERE staff_account_id = ? AND customer_id = ? AND is_read = 0`,
      )
      .pluck()
      .get(reader.staff_account_id, reader.customer_id)!

  pin(session: Session, top_status: 0 | 1) {
    const { session_id: chat_id, staff_account_id } = session
    this.#service.db
      .prepare('UPDATE notice_sessions SET top_status = ? WHERE session_id = ?')
      .run(top_status, chat_id)
    this.#service.push(staff_account_id, {
      action: 'chat_service_setting',
      chat_service_setting: { type: top_status ? 'set_chat_top' : 'cancel_chat_top', chat_id },
    })
  }

  readSession = (session: Session) => this.#read([session], '1')

  /** Marks these notices read, as far as they are the person's own. */
  readThese = (reader: Reader, notice_ids: number[]) =>
    this.#read(
      this.#service.db
        .prepare<[number], Session>('SELECT * FROM notice_sessions WHERE staff_account_id = ?')
        .all(reader.staff_account_id),
      'notice_id IN (SELECT value FROM json_each(@given))',
      JSON.stringify(notice_ids),
    )

  /** Marks the notices of a kind read whose card names this action. */
  readAll = (reader: Reader, notice_type: NoticeType, action: string) => {
    const session = this.session(reader, this.#sessionOf(reader, notice_type))
    if (session) this.#read([session], "json_extract(card, '$.action') = @given", action)
  }

  /** The person's other windows count anew. */
  #read(sessions: Session[], which: string, given = '') {
    const mark = this.#service.db.prepare(
      `UPDATE notices SET is_read = 1 WHERE session_id = @id AND is_read = 0 AND ${which}`,
    )
    for (const session of sessions)
      if (mark.run({ id: session.session_id, given }).changes) this.#tell(session, 'app_notice_readed')
  }

  /** One page of a person's notices of a kind, the newest first. */
  page(reader: Reader, notice_type: NoticeType, paging: Paging, { waiting = false } = {}) {
    const id = this.#sessionOf(reader, notice_type)
    const from = `notices WHERE session_id = @id ${waiting ? 'AND waiting = 1' : ''}`
    const query = { rows: '*', from, order: 'notice_id DESC' }
    const found = selectPage<Entry>(this.#service.db, query, { id }, paging)
    return { ...found, data: found.data.map((row) => this.#entry(reader, notice_type, row)) }
  }

  /** One notice of the person's own, by its number. */
  one(reader: Reader, notice_type: NoticeType, notice_id: number) {
    const row = this.#service.db
      .prepare<[number, number], Entry>('SELECT * FROM notices WHERE notice_id = ? AND session_id = ?')
      .get(notice_id, this.#sessionOf(reader, notice_type))
    return row && this.#entry(reader, notice_type, row)
  }

  #stamp = (seconds: number) => this.#service.clock.stamp(seconds * 1000)

  /** The sender's card says most; what it leaves out follows from the notice itself. */
  #entry({ customer_id, staff_account_id }: Reader, notice_type: NoticeType, row: Entry) {
    const { time, own, about } = NOTICE_KINDS[notice_type]
    const card = JSON.parse(row.card) as Card
    return {
      title: row.title,
      content: row.content,
      [time]: notice_type === 1 ? row.time : this.#stamp(row.time).slice(0, 16),
      read_status: row.is_read,
      read_state: row.is_read,
      is_read: row.is_read,
      remind_status: row.is_read ? 2 : 1,
      remind_status_cn: row.is_read ? '已查看' : '未查看',
      ...(own && { [own]: row.notice_id }),
      ...(about && { [about]: row.about }),
      ...card,
      ...this.views.get(notice_type)?.(row.about, customer_id, card, staff_account_id),
      id: row.notice_id,
    }
  }
}
