import { type Member, refuse } from '../frame.ts'
import { PEOPLE } from '../ground/news.ts'
import type { House } from '../house.ts'
import { countApart } from '../numbers.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import { type FormField, readForm } from './fields.ts'
import { numbers } from './templates.ts'

/** Where all calls about journals stand. */
export const BASE = 'desktop/journal.Journal'

export const Role = { recipient: 1, copy: 2 } as const

export interface Journal {
  journal_id: number
  journal_setting_id: number
  customer_id: number
  staff_id: number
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

export interface Reader {
  staff_id: number
  role: number
  is_read: number
}
export type Me = Pick<Member, 'staff_id' | 'customer_id'>

export interface Given {
  recipient_staff_id: string
  recipient_cc_staff_id: string
  form: FormField[]
  is_release: number
  reservation_release_time: string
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
    ])
  }

  get #db() {
    return this.#house.service.db
  }
  #changed = (customer_id: number) => this.#house.service.news.changed(customer_id, 'journals')
  #seen({ customer_id }: Pick<Me, 'customer_id'>) {
    this.#house.service.news.read(customer_id, 'journals')
    this.#house.service.news.read(customer_id, PEOPLE)
  }

  /** Somebody as these calls name him, whatever he is to a journal. */
  person = (staff_id: number) => {
    const { real_name = '', avatar = '' } = this.#house.people.staff(staff_id) ?? {}
    return { staff_id, real_name, staff_name: real_name, recipient_name: real_name, avatar }
  }

  /** The newest first. */
  find(me: Pick<Me, 'customer_id'>, where: string, values: object): Journal[] {
    this.#seen(me)
    return this.#db
      .prepare<[object], Row>(
        `SELECT j.* FROM journals j ${where} ORDER BY j.release_time DESC, j.journal_id DESC`,
      )
      .all({ customer_id: me.customer_id, ...values })
      .map(read)
  }
  received = (me: Me, role: number) =>
    this.find(
      me,
      `JOIN journal_readers r USING (journal_id)
       WHERE r.staff_id = @staff_id AND r.role = @role AND j.release_status = 1`,
      { staff_id: me.staff_id, role },
    )
  sent = (me: Me) => this.find(me, 'WHERE j.staff_id = @staff_id', { staff_id: me.staff_id })
  readers = (journal_id: number): Reader[] =>
    this.#db.prepare<[number], Reader>('SELECT * FROM journal_readers WHERE journal_id = ?').all(journal_id)

  /** One that the person has written or got, or for which he has another reason. */
  one(me: Me, journal_id: number, mayToo: (journal: Journal) => boolean = () => false): Journal {
    const [found] = this.find(me, 'WHERE j.journal_id = @journal_id AND j.customer_id = @customer_id', {
      journal_id,
    })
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
  isRead = (journal_id: number) => this.readers(journal_id).some(({ is_read }) => is_read)

  write(me: Me, journal_setting_id: number, given: Given, id?: number): Journal {
    const now = this.#house.service.clock.stamp()
    const isNow = given.is_release ? 1 : 0
    const values = {
      journal_setting_id,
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
          `INSERT INTO journals (journal_setting_id, customer_id, staff_id, form, is_release,
             reservation_release_time, release_status, create_time, release_time)
           VALUES (@journal_setting_id, @customer_id, @staff_id, @form, @is_release,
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

  saveDraft = (me: Me, journal_setting_id: number, draft: object) =>
    void this.#db
      .prepare('INSERT OR REPLACE INTO journal_drafts VALUES (?, ?, ?, ?)')
      .run(me.staff_id, journal_setting_id, JSON.stringify(draft), this.#house.service.clock.stamp())
  draft(me: Me, journal_setting_id: number) {
    const row = this.#db
      .prepare<[number, number], { draft: string; update_time: string }>(
        'SELECT draft, update_time FROM journal_drafts WHERE staff_id = ? AND journal_setting_id = ?',
      )
      .get(me.staff_id, journal_setting_id)
    return row && { ...(JSON.parse(row.draft) as Given), update_time: row.update_time }
  }
}
