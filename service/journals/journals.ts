import { type Member, refuse } from '../frame.ts'
import { bitByBit } from '../ground/bit-by-bit.ts'
import { PEOPLE } from '../ground/news.ts'
import { type PagedRows, type Paging, selectPage } from '../ground/pages.ts'
import { personName } from '../ground/person-name.ts'
import type { House } from '../house.ts'
import { countApart } from '../numbers.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import { filesIn, type FormField, readForm } from './fields.ts'
import { numbers } from './templates.ts'

/** Where all calls about journals stand. */
export const BASE = 'desktop/journal.Journal'

export const Role = { recipient: 1, copy: 2 } as const

export interface Journal {
  journal_id: number
  journal_setting_id: number
  customer_id: number
  staff_id: number
  /** The stretch of time that it is for. */
  cycle_id: number
  form: FormField[]
  is_release: number
  reservation_release_time: string
  /** 1 once the others can see it. */
  release_status: number
  create_time: string
  release_time: string
}
type Row = Omit<Journal, 'form'> & { form: string }
/** People get thousands, of which lists show a few: a form is read when somebody looks at it. */
function read(row: Row): Journal {
  let form: FormField[] | undefined
  return {
    ...row,
    get form() {
      return (form ??= readForm(row.form))
    },
  }
}

type Place = Pick<Journal, 'journal_setting_id' | 'cycle_id'>
export interface Reader {
  staff_id: number
  role: number
  is_read: number
}
export type Me = Pick<Member, 'staff_id' | 'customer_id'>

/** What a list is narrowed to. */
interface Wanted {
  /** Journals that he got in this role; without one, those that he wrote. */
  role?: number
  template?: number
  /** A part of what they are called: who wrote them, and what their templates are called. */
  title?: string
  named?: readonly [journal_setting_id: number, name: string][]
  writers?: readonly number[]
  departs?: readonly number[]
  from?: string
  to?: string
  isUnread?: boolean
}
/** Narrows journals `j` to what `@reader` got. */
export const GOT = `AND EXISTS (SELECT 1 FROM journal_readers r
  WHERE r.journal_id = j.journal_id AND r.staff_id = @reader AND r.role = ${Role.recipient})`
const GOT_AS = 'r.staff_id = @staff_id AND r.role = @role AND j.release_status = 1'
/** What somebody got in a role, found by him. */
const HIS = `journal_readers r JOIN journals j INDEXED BY journals_of USING (journal_id) WHERE ${GOT_AS}`
/** The same, found among everybody's: whoever has got very many soon meets some there. */
const amongAll = (index: string) =>
  `journals j INDEXED BY ${index} CROSS JOIN journal_readers r USING (journal_id) WHERE ${GOT_AS}`
/** On templates with such names; by people who are called so. Rows are called "陈思雨的周报". */
const named = (how: string) =>
  `j.journal_setting_id IN (SELECT value ->> 0 FROM json_each(@named) WHERE ${how})`
const by = (name: string) =>
  `j.staff_id IN (SELECT s.staff_id FROM staff s JOIN accounts a USING (staff_account_id)
     WHERE s.customer_id = @customer_id AND instr(lower(a.real_name) || '的', lower(${name})))`
type Got = Pick<Reader, 'staff_id' | 'role'>
/** So many are read in a moment. */
export const MANY = 20_000
const END = Number.MAX_SAFE_INTEGER
const AT_ONCE = 500

export interface Given {
  recipient_staff_id: string
  recipient_cc_staff_id: string
  form: FormField[]
  is_release: number
  reservation_release_time: string
}

/** `usual` are those to whom its template went when it was saved, unless it is an older one. */
interface Draft extends Given {
  usual?: Record<'recipients' | 'copies', number[]>
}

/** What people have written, for whom, and what was said about it. */
export class Journals {
  readonly #house: House

  constructor(house: House) {
    this.#house = house
    const { db, steps } = house.service
    steps('journals', [
      `CREATE TABLE journals (
        journal_id INTEGER PRIMARY KEY AUTOINCREMENT, journal_setting_id INTEGER NOT NULL,
        customer_id INTEGER NOT NULL, staff_id INTEGER NOT NULL, form TEXT NOT NULL, is_release INTEGER NOT NULL,
        reservation_release_time TEXT NOT NULL, release_status INTEGER NOT NULL, create_time TEXT NOT NULL,
        release_time TEXT NOT NULL);
      CREATE INDEX journals_by ON journals (staff_id, release_time);
      CREATE INDEX journals_on ON journals (journal_setting_id, release_time);
      CREATE TABLE journal_readers (
        journal_id INTEGER NOT NULL REFERENCES journals ON DELETE CASCADE, staff_id INTEGER NOT NULL,
        role INTEGER NOT NULL, is_read INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (journal_id, staff_id)) WITHOUT ROWID;
      CREATE INDEX journal_readers_of ON journal_readers (staff_id, role);
      CREATE TABLE journal_praise (
        journal_id INTEGER NOT NULL REFERENCES journals ON DELETE CASCADE, staff_id INTEGER NOT NULL,
        PRIMARY KEY (journal_id, staff_id)) WITHOUT ROWID;
      CREATE TABLE journal_comments (
        journal_discuss_id INTEGER PRIMARY KEY AUTOINCREMENT,
        journal_id INTEGER NOT NULL REFERENCES journals ON DELETE CASCADE, staff_id INTEGER NOT NULL,
        content TEXT NOT NULL, parent_id INTEGER NOT NULL, create_time TEXT NOT NULL);
      CREATE INDEX journal_comments_of ON journal_comments (journal_id);
      CREATE TABLE journal_drafts (
        staff_id INTEGER NOT NULL, journal_setting_id INTEGER NOT NULL, draft TEXT NOT NULL,
        update_time TEXT NOT NULL, PRIMARY KEY (staff_id, journal_setting_id)) WITHOUT ROWID;`,
      () => ['journals', 'journal_comments'].forEach((table) => countApart(db, table)),
      // Lists and statistics go through thousands of journals, and open only those that they show.
      `DROP INDEX journals_by;
      DROP INDEX journals_on;
      CREATE INDEX journals_by ON journals (staff_id, journal_setting_id, release_status, release_time);
      CREATE INDEX journals_on ON journals (journal_setting_id, release_status, release_time, staff_id);
      CREATE INDEX journals_of ON journals (journal_id, release_status, release_time, journal_setting_id, staff_id);`,
      // See `dues.ts`.
      `CREATE TABLE journal_cycles (
        cycle_id INTEGER PRIMARY KEY AUTOINCREMENT, journal_setting_id INTEGER NOT NULL, customer_id INTEGER NOT NULL,
        type INTEGER NOT NULL, day TEXT NOT NULL, start TEXT NOT NULL, "end" TEXT NOT NULL, next TEXT NOT NULL,
        state INTEGER NOT NULL, in_time INTEGER NOT NULL DEFAULT 0, missing INTEGER NOT NULL DEFAULT 0,
        UNIQUE (journal_setting_id, type, day));
      CREATE TABLE journal_writers (
        journal_setting_id INTEGER NOT NULL, staff_id INTEGER NOT NULL, since TEXT NOT NULL,
        until TEXT NOT NULL DEFAULT '9', PRIMARY KEY (journal_setting_id, staff_id, since)) WITHOUT ROWID;
      ALTER TABLE journals ADD COLUMN cycle_id INTEGER NOT NULL DEFAULT 0;
      CREATE INDEX journals_for ON journals (cycle_id, staff_id, release_status, create_time, release_time);`,
      () => countApart(db, 'journal_cycles'),
      'CREATE INDEX journal_cycles_by ON journal_cycles (journal_setting_id, start)',
      `CREATE INDEX journals_latest ON journals
         (customer_id, release_status, release_time, journal_id, journal_setting_id, staff_id)`,
    ])
  }

  get #db() {
    return this.#house.service.db
  }
  #changed = (customer_id: number) => this.#house.service.news.changed(customer_id, 'journals')
  /** Open windows hear of what comes or changes. */
  seen({ customer_id }: Pick<Me, 'customer_id'>) {
    this.#house.service.news.read(customer_id, 'journals')
    this.#house.service.news.read(customer_id, PEOPLE)
  }

  /** Somebody as these calls name him, whatever he is to a journal. */
  person = (staff_id: number) => {
    const { real_name = '', avatar = '' } = this.#house.people.staff(staff_id) ?? {}
    return { staff_id, real_name, staff_name: real_name, recipient_name: real_name, avatar }
  }

  /** One page of what somebody has got or sent, the newest first. Others are answered while very many are counted. */
  page(me: Me, { role, template, from, to, isUnread, title = '', ...lists }: Wanted, paging: Paging) {
    this.seen(me)
    const { staff_id, customer_id } = me
    const [, writer = title, rest = ''] = /^(.*?的)(.*)$/.exec(title) ?? []
    const parts = [
      template && 'j.journal_setting_id = @template',
      title &&
        `(${named('instr(value ->> 1, @title)')} OR ${by('@called')}
          OR ${by('@writer')} AND ${named('instr(value ->> 1, @rest) = 1')})`,
      lists.writers && 'j.staff_id IN (SELECT value FROM json_each(@writers))',
      lists.departs &&
        'j.staff_id IN (SELECT staff_id FROM staff WHERE depart_id IN (SELECT value FROM json_each(@departs)))',
      from && 'j.release_time >= @from',
      to && "j.release_time <= @to || ' 23:59:59'",
      isUnread &&
        (role
          ? 'r.is_read = 0'
          : `NOT EXISTS (SELECT 1 FROM journal_readers
               WHERE journal_id = j.journal_id AND is_read = 1 AND staff_id <> j.staff_id)`),
    ]
    const narrowed = (whose: string) => [whose, ...parts.filter(Boolean)].join(' AND ')
    const texts = Object.entries(lists).map(([name, list]) => [name, JSON.stringify(list)])
    const values = {
      ...{ staff_id, customer_id, role, template, from, to },
      ...{ title: title.toLowerCase(), rest: rest.toLowerCase() },
      ...{ called: personName(title), writer: personName(writer) },
    }
    Object.assign(values, Object.fromEntries(texts))
    const pageOf = (whose: string, total?: number): PagedRows<Journal> => {
      const order = 'j.release_time DESC, j.journal_id DESC'
      const these = { rows: 'j.journal_id', from: narrowed(whose), order }
      const { data, ...page } = selectPage<{ journal_id: number }>(this.#db, these, values, paging, total)
      return { ...page, data: this.#these(data.map(({ journal_id }) => journal_id)) }
    }
    if (!role) return async () => pageOf('journals j WHERE j.staff_id = @staff_id')
    const count = this.#db
      .prepare<[object], number>(
        `SELECT count(*) FROM ${narrowed(HIS)} AND r.journal_id >= @first AND r.journal_id < @until`,
      )
      .pluck()
    return async () => {
      const counts = await bitByBit(this.#stretchesOf({ staff_id, role }), (stretch) =>
        count.get({ ...values, ...stretch }),
      )
      const total = counts.reduce<number>((sum, some) => sum + some!, 0)
      const isMany = counts.length > 1
      return pageOf(isMany ? `${amongAll('journals_latest')} AND j.customer_id = @customer_id` : HIS, total)
    }
  }
  #these = (ids: readonly number[]): Journal[] =>
    this.#db
      .prepare<[string], Row>(
        `SELECT j.* FROM json_each(?) JOIN journals j ON journal_id = value ORDER BY key`,
      )
      .all(JSON.stringify(ids))
      .map(read)

  /** On which templates somebody has got journals. */
  templatesOf(me: Me, role: number): ReadonlySet<number> {
    this.seen(me)
    const his = { staff_id: me.staff_id, role }
    const [, more] = this.#stretchesOf(his)
    const found = more
      ? `SELECT id FROM journal_templates t WHERE customer_id = @customer_id
           AND EXISTS (SELECT 1 FROM ${amongAll('journals_on')} AND j.journal_setting_id = t.id)`
      : `SELECT DISTINCT j.journal_setting_id FROM ${HIS}`
    const values = { ...his, customer_id: me.customer_id }
    return new Set(this.#db.prepare<[object], number>(found).pluck().all(values))
  }

  /** What he got, a moment's worth at a time: from one journal until before another. */
  *#stretchesOf(his: Got) {
    const next = this.#db
      .prepare<[object], number>(
        `SELECT journal_id FROM journal_readers WHERE staff_id = @staff_id AND role = @role AND journal_id >= @first
         ORDER BY journal_id LIMIT 1 OFFSET ${MANY}`,
      )
      .pluck()
    let until = 0
    while (until < END) {
      const first = until
      until = next.get({ ...his, first }) ?? END
      yield { first, until }
    }
  }

  /**
   * What was written on a template, the newest first: all of it, or for the stretches between two times, whenever it
   * came; only what `reader` got, if there is one. Forms come in parts, for there may be very many.
   */
  *writtenOn(id: number, { from, to }: { from: string; to: string }, reader?: number) {
    const within = `AND j.cycle_id IN (SELECT cycle_id FROM journal_cycles
      WHERE journal_setting_id = @id AND start >= @from AND "end" <= @to)`
    const ids = this.#db
      .prepare<[object], number>(
        `SELECT j.journal_id FROM journals j WHERE j.journal_setting_id = @id AND j.release_status = 1
           ${from || to ? within : ''} ${reader ? GOT : ''}
         ORDER BY j.release_time DESC, j.journal_id DESC`,
      )
      .pluck()
      .all({ id, from, to: to || '9', reader })
    for (let start = 0; start < ids.length; start += AT_ONCE)
      yield this.#these(ids.slice(start, start + AT_ONCE))
  }

  /** His last one for a stretch of time, also one that still waits for its time. */
  lastFor = (staff_id: number, cycle_id: number) =>
    this.#db
      .prepare<[number, number], Pick<Journal, 'journal_id' | 'create_time'>>(
        `SELECT journal_id, create_time FROM journals WHERE staff_id = ? AND cycle_id = ?
         ORDER BY journal_id DESC LIMIT 1`,
      )
      .get(staff_id, cycle_id)

  readers = (journal_id: number): Reader[] =>
    this.#db.prepare<[number], Reader>('SELECT * FROM journal_readers WHERE journal_id = ?').all(journal_id)

  isThere = (journal_id: unknown) =>
    this.#db.prepare<[unknown]>('SELECT 1 FROM journals WHERE journal_id = ?').get(journal_id) !== undefined
  /** One that the person has written or got, or for which he has another reason. */
  one(me: Me, journal_id: number, mayToo: (journal: Journal) => boolean = () => false): Journal {
    this.seen(me)
    const [row] = this.#these([journal_id])
    const found = row?.customer_id === me.customer_id ? row : undefined
    const isReader = () => this.readers(journal_id).some((one) => one.staff_id === me.staff_id)
    if (
      !found ||
      !(found.staff_id === me.staff_id || (found.release_status && (isReader() || mayToo(found))))
    )
      refuse('日志不存在或已被删除')
    return found
  }
  own(me: Me, journal_id: number): Journal {
    const found = this.one(me, journal_id)
    return found.staff_id === me.staff_id ? found : refuse('只能操作自己的日志')
  }
  /** By somebody else than who wrote it: he may be among those who get it. */
  isRead = ({ journal_id, staff_id: writer }: Pick<Journal, 'journal_id' | 'staff_id'>) =>
    this.readers(journal_id).some(({ staff_id, is_read }) => is_read && staff_id !== writer)

  /** A new one on a template, for one of its stretches; or another version of one that there is. */
  write(
    me: Me,
    { journal_setting_id, cycle_id, journal_id: id }: Place & Partial<Pick<Journal, 'journal_id'>>,
    given: Given,
  ): Journal {
    const now = this.#house.service.clock.stamp()
    const isNow = given.is_release ? 1 : 0
    const values = {
      journal_setting_id,
      cycle_id,
      customer_id: me.customer_id,
      staff_id: me.staff_id,
      form: JSON.stringify(given.form),
      is_release: isNow,
      reservation_release_time: given.reservation_release_time,
      release_status: isNow,
      now,
      // One that waits stands where it will be sent.
      release_time: isNow ? now : `${given.reservation_release_time}:00`,
    }
    const journal_id = id ?? this.#insert(values)
    if (id)
      this.#db
        .prepare(
          `UPDATE journals SET form = @form, is_release = @is_release,
             reservation_release_time = @reservation_release_time, release_status = @release_status,
             release_time = CASE release_status WHEN 1 THEN release_time ELSE @release_time END
           WHERE journal_id = @id`,
        )
        .run({ ...values, id })
    const known = new Map(this.readers(journal_id).map((one) => [one.staff_id, one.is_read]))
    this.#db.prepare('DELETE FROM journal_readers WHERE journal_id = ?').run(journal_id)
    const add = this.#db.prepare('INSERT OR IGNORE INTO journal_readers VALUES (?, ?, ?, ?)')
    for (const [text, role] of [
      [given.recipient_staff_id, Role.recipient],
      [given.recipient_cc_staff_id, Role.copy],
    ] as const)
      for (const chosen of numbers(text)) {
        const staff = this.#house.people.staff(chosen)
        if (staff?.customer_id !== me.customer_id) refuse('接收人不存在')
        const { staff_id } = this.#present(staff) ?? refuse(`${staff.real_name}已离职，请重新选择接收人`)
        add.run(journal_id, staff_id, role, known.get(staff_id) ?? 0)
      }
    this.#changed(me.customer_id)
    return this.own(me, journal_id)
  }
  /** He himself, or who reads journals in his place since he has left. */
  #present = (staff: Staff) =>
    staff.staff_status === LEFT ? this.#house.departures.heirOf('journal', staff) : staff
  #insert = (values: object) =>
    Number(
      this.#db
        .prepare(
          `INSERT INTO journals (journal_setting_id, cycle_id, customer_id, staff_id, form, is_release,
             reservation_release_time, release_status, create_time, release_time)
           VALUES (@journal_setting_id, @cycle_id, @customer_id, @staff_id, @form, @is_release,
             @reservation_release_time, @release_status, @now, @release_time)`,
        )
        .run(values).lastInsertRowid,
    )

  /** Its time has come; nothing happens twice. */
  release(journal_id: number): Journal | undefined {
    const now = this.#house.service.clock.stamp()
    const row = this.#db
      .prepare<[string, number], Row>(
        `UPDATE journals SET release_status = 1, release_time = ?
         WHERE journal_id = ? AND release_status = 0 RETURNING *`,
      )
      .get(now, journal_id)
    // Somebody may have left since it was written.
    for (const { staff_id } of row ? this.readers(journal_id) : []) {
      const reader = this.#present(this.#house.people.staff(staff_id)!)
      if (reader && reader.staff_id !== staff_id)
        this.#db
          .prepare('UPDATE OR IGNORE journal_readers SET staff_id = ? WHERE journal_id = ? AND staff_id = ?')
          .run(reader.staff_id, journal_id, staff_id)
    }
    if (row) this.#changed(row.customer_id)
    return row && read(row)
  }

  markRead(me: Me, journal_id: number) {
    const { changes } = this.#db
      .prepare('UPDATE journal_readers SET is_read = 1 WHERE journal_id = ? AND staff_id = ? AND is_read = 0')
      .run(journal_id, me.staff_id)
    if (changes) this.#changed(me.customer_id)
  }

  remove(me: Me, journal_id: number) {
    this.#db.prepare('DELETE FROM journals WHERE journal_id = ?').run(journal_id)
    this.#changed(me.customer_id)
  }

  /** Removes what was written on a template, some at a time; true as long as there is more. */
  clear({ id, customer_id }: { id: number; customer_id: number }): boolean {
    const gone = this.#db
      .prepare<[number, number, number], Row>(
        `DELETE FROM journals WHERE journal_id IN
           (SELECT journal_id FROM journals WHERE journal_setting_id = ? AND customer_id = ? LIMIT ?) RETURNING *`,
      )
      .all(id, customer_id, AT_ONCE)
    for (const { staff_id, form } of gone) {
      const { staff_account_id } = this.#house.people.staff(staff_id)!
      this.#house.files.drop(filesIn(readForm(form)), staff_account_id)
    }
    this.#db.prepare('DELETE FROM journal_drafts WHERE journal_setting_id = ?').run(id)
    this.#changed(customer_id)
    return gone.length === AT_ONCE
  }

  praisers = (journal_id: number) =>
    this.#db
      .prepare<[number], number>('SELECT staff_id FROM journal_praise WHERE journal_id = ?')
      .pluck()
      .all(journal_id)
  praise(me: Me, journal_id: number) {
    this.#db.prepare('INSERT OR IGNORE INTO journal_praise VALUES (?, ?)').run(journal_id, me.staff_id)
    this.#changed(me.customer_id)
  }

  comments = (journal_id: number) =>
    this.#db
      .prepare<
        [number],
        {
          journal_discuss_id: number
          staff_id: number
          content: string
          parent_id: number
          create_time: string
        }
      >('SELECT * FROM journal_comments WHERE journal_id = ? ORDER BY journal_discuss_id')
      .all(journal_id)
  comment(me: Me, journal_id: number, content: string, parent_id: number) {
    if (parent_id && !this.comments(journal_id).some((one) => one.journal_discuss_id === parent_id))
      refuse('引用的评论不存在或已被删除')
    this.#db
      .prepare(
        `INSERT INTO journal_comments (journal_id, staff_id, content, parent_id, create_time) VALUES (?, ?, ?, ?, ?)`,
      )
      .run(journal_id, me.staff_id, content, parent_id, this.#house.service.clock.stamp())
    this.#changed(me.customer_id)
  }

  saveDraft = (me: Me, journal_setting_id: number, draft: Draft) =>
    void this.#db
      .prepare('INSERT OR REPLACE INTO journal_drafts VALUES (?, ?, ?, ?)')
      .run(me.staff_id, journal_setting_id, JSON.stringify(draft), this.#house.service.clock.stamp())
  draft(me: Me, journal_setting_id: number) {
    const row = this.#db
      .prepare<[number, number], { draft: string; update_time: string }>(
        'SELECT draft, update_time FROM journal_drafts WHERE staff_id = ? AND journal_setting_id = ?',
      )
      .get(me.staff_id, journal_setting_id)
    return row && { ...(JSON.parse(row.draft) as Draft), update_time: row.update_time }
  }
}
