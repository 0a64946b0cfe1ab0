/*
 * Keeps each bulletin once and a record of it for each recipient, which holds when he read and
 * confirmed it. Publishing writes both and then sends messages that carry the record's number, and
 * through that number reading and confirming later update the message, too. What a person asks for
 * goes through his own `staff_id`, so a number alone opens nothing. Lists first give him the
 * institutions for everybody that he lacks. Changes and reads are reported to `news`, under the
 * company or one person of it.
 */
import { refuse } from '../frame.ts'
import { type Audience, audienceOf } from '../ground/audience.ts'
import { type Paging, selectPage } from '../ground/pages.ts'
import { checkSignature } from '../ground/signature.ts'
import type { House } from '../house.ts'
import { countApart } from '../numbers.ts'
import { type BulletinKind, BULLETIN_KINDS } from './kinds.ts'

export interface Bulletin {
  kind: BulletinKind
  title: string
  /**
   * A key of `types` in `BULLETIN_KINDS` for this kind. `add` refuses others.
   */
  type_id: number
  /** Who signs for it. */
  signed: string
  /** Markup. */
  content: string
  attachments?: { name: string; path: string }[]
  /** Readers confirm that they have received it, perhaps with their signature or their face. */
  is_sign_receive?: number
  /**
   * Counts only together with `is_sign_receive`, which `receive` looks at first.
   */
  is_hand_sign?: number
  /**
   * Alone it makes `receive` refuse. With `is_hand_sign` the signature is enough.
   */
  is_face_auth?: number
}

/** A bulletin as one person got it. */
interface Received extends Required<Omit<Bulletin, 'attachments'>> {
  /**
   * The number of this person's record, by which calls and messages name the bulletin.
   * `bulletin_id` is the same for all its recipients.
   */
  recipient_id: number
  bulletin_id: number
  /**
   * Text for display, either the word for everybody or names joined with 、, and not the audience
   * itself.
   */
  range: string
  /**
   * A list of names and paths as JSON, which `shown` parses.
   */
  attachments: string
  time: string
  /**
   * Null until he opens or confirms it, and then the first such time.
   */
  read_time: string | null
  receive_time: string | null
  /**
   * How many recipients have read it, not how often this one did.
   */
  read_num: number
  receive_num: number
}

type Reader = { staff_id: number; staff_account_id: number; customer_id: number }

/**
 * `count` of a column skips nulls, so only recipients with a time are counted. The text ends in AS
 * for the caller to add a name, and needs the bulletin as `b` in the outer query.
 */
const counted = (column: string) =>
  `(SELECT count(${column}) FROM bulletin_recipients o WHERE o.bulletin_id = b.bulletin_id) AS`
const COLUMNS = `*, ${counted('read_time')} read_num, ${counted('receive_time')} receive_num`
const MINE = 'bulletin_recipients r JOIN bulletins b USING (bulletin_id) WHERE r.staff_id = @staff_id'

/**
 * Stored as the range and compared by `#takeIn`. With another text here, institutions stored under
 * the old one would no longer reach newcomers.
 */
const EVERYBODY = '全体员工'

/** Notices and institutions of companies, with a record for each person who gets one. */
export class Bulletins {
  readonly #house: House

  /**
   * `#house` is set before the steps are handed over, because `first` gets this object and may
   * call `add` on it.
   */
  constructor(house: House, first: (bulletins: Bulletins) => void) {
    this.#house = house
    const { db, steps } = house.service
    steps('bulletins', [
      `CREATE TABLE bulletins (
        bulletin_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL, kind TEXT NOT NULL,
        title TEXT NOT NULL, type_id INTEGER NOT NULL, signed TEXT NOT NULL, range TEXT NOT NULL,
        content TEXT NOT NULL, attachments TEXT NOT NULL, is_sign_receive INTEGER NOT NULL,
        is_hand_sign INTEGER NOT NULL, is_face_auth INTEGER NOT NULL, time TEXT NOT NULL);
      CREATE TABLE bulletin_recipients (
        recipient_id INTEGER PRIMARY KEY AUTOINCREMENT, bulletin_id INTEGER NOT NULL REFERENCES bulletins,
        staff_id INTEGER NOT NULL, read_time TEXT, receive_time TEXT, sign TEXT NOT NULL DEFAULT '',
        UNIQUE (bulletin_id, staff_id));
      CREATE INDEX bulletin_recipients_of ON bulletin_recipients (staff_id);`,
      () => {
        for (const table of ['bulletins', 'bulletin_recipients']) countApart(db, table)
        first(this)
      },
    ])
  }

  /** Keeps a bulletin for everybody who is meant now; the number of each person's record by his `staff_id`. */
  add(customer_id: number, bulletin: Bulletin, { range, time }: { range: Audience; time?: string }) {
    const { people, service } = this.#house
    const { attachments = [], ...rest } = bulletin
    const meant = audienceOf(people, customer_id, range)
    // Both refusals come before the first write, so neither leaves a bulletin without recipients
    // or with an unknown type.
    if (!meant.length) refuse('请选择发布范围')
    if (!BULLETIN_KINDS[bulletin.kind].types[bulletin.type_id]) refuse('请选择类型')
    // Departments come first, then people chosen singly, as in 陈思雨、王子轩 for two of them. Somebody
    // chosen who isn't in the audience isn't named.
    const named = [
      ...people.departments(customer_id).filter(({ depart_id }) => range.departs.includes(depart_id)),
      ...meant.filter(({ staff_id }) => range.staff.includes(staff_id)),
    ].map((one) => ('real_name' in one ? one.real_name : one.depart_name))
    // The zeros stand before `rest`, so flags that the bulletin has replace them and those left
    // out still fill their NOT NULL columns. Company, range, attachments and time come last and
    // can't be overridden by it.
    const { lastInsertRowid } = service.db
      .prepare(
        `INSERT INTO bulletins (customer_id, kind, title, type_id, signed, range, content, attachments,
           is_sign_receive, is_hand_sign, is_face_auth, time)
         VALUES (@customer_id, @kind, @title, @type_id, @signed, @range, @content, @attachments,
           @is_sign_receive, @is_hand_sign, @is_face_auth, @time)`,
      )
      .run({
        is_sign_receive: 0,
        is_hand_sign: 0,
        is_face_auth: 0,
        ...rest,
        customer_id,
        range: range.all ? EVERYBODY : named.join('、'),
        attachments: JSON.stringify(attachments),
        time: time ?? service.clock.stamp(),
      })
    service.news.changed(customer_id, 'bulletins')
    // One record for each who is meant. The map from `staff_id` to `recipient_id` is what `tell`
    // needs.
    const save = service.db.prepare('INSERT INTO bulletin_recipients (bulletin_id, staff_id) VALUES (?, ?)')
    return new Map(
      meant.map(({ staff_id }) => [staff_id, Number(save.run(lastInsertRowid, staff_id).lastInsertRowid)]),
    )
  }

  /** Adds a bulletin and tells its readers. */
  publish(customer_id: number, bulletin: Bulletin, range: Audience) {
    // `add` runs first, as a message needs the number of its reader's record.
    this.tell(bulletin, this.add(customer_id, bulletin, { range }))
  }
  /** `readers` have the number of each person's record by his `staff_id`. */
  tell({ kind, title, type_id, signed }: Bulletin, readers: Iterable<[staff_id: number, id: number]>) {
    const { notice_type, types, name } = BULLETIN_KINDS[kind]
    // For a notice of type 4 the first line reads 公告类型 with 行政通知.
    const content = [
      { field: `${name}类型`, value: types[type_id] },
      { field: '发布人', value: signed },
    ]
    // `about` is the `recipient_id`. `#read` and `receive` find the message again by the same
    // number and `notice_type`.
    for (const [staff_id, about] of readers)
      this.#house.notices.send(staff_id, { notice_type, title, about, card: { content } })
  }

  /** One page of what a person got of a kind, the newest first. */
  page(
    me: Reader,
    kind: BulletinKind,
    { type_id, title, ...paging }: Paging & { type_id: number; title: string },
  ) {
    this.#house.service.news.read(me.customer_id, 'bulletins')
    // Comes before the query, so that rows and total include what he is given just now.
    this.#takeIn(me)
    // A `type_id` of 0 means each type. The title may stand anywhere in the bulletin's, in either
    // case. Equal times are ordered by the record's number, which keeps pages stable.
    const found = selectPage<Received>(
      this.#house.service.db,
      {
        rows: COLUMNS,
        from: `${MINE} AND kind = @kind AND (@type_id = 0 OR type_id = @type_id)
          AND instr(lower(title), lower(@title))`,
        order: 'time DESC, recipient_id DESC',
      },
      { staff_id: me.staff_id, kind, type_id, title: title.trim() },
      paging,
    )
    return { ...found, data: found.data.map(shown) }
  }

  /** The newest that a person got, of both kinds. */
  latest(me: Reader, { title, page_size }: { title: string; page_size: number }) {
    // Who else has read them isn't told here.
    this.#house.service.news.read(me.customer_id, 'bulletins', me.staff_id)
    this.#takeIn(me)
    // These rows come without `read_num` and `receive_num`, though `Received` declares them. Use
    // neither below unless `rows` becomes `COLUMNS`.
    const { data, total } = selectPage<Received>(
      this.#house.service.db,
      {
        rows: '*',
        from: `${MINE} AND instr(lower(title), lower(@title))`,
        order: 'time DESC, recipient_id DESC',
      },
      { staff_id: me.staff_id, title: title.trim() },
      { page: 1, page_size },
    )
    const list = data.map(({ kind, recipient_id: id, title, time }) => {
      const { field, field_type, field_name } = BULLETIN_KINDS[kind]
      // The first 16 characters are date, hour and minute, as in 2026-03-12 09:30.
      return { id, title, field, field_type, field_name, relaese_time: time.slice(0, 16) }
    })
    return { list, total }
  }

  /** One bulletin of the person's own, which is then read. */
  open(me: Reader, kind: BulletinKind, id: number) {
    this.#house.service.news.read(me.customer_id, 'bulletins')
    // Refuses before anything is marked, since `#read` doesn't check whose record it gets. The
    // second look fetches the new read time and count for the answer.
    this.#one(me, kind, id)
    this.#read(me, kind, [id])
    return shown(this.#one(me, kind, id))
  }

  readAll(me: Reader, kind: BulletinKind) {
    // The numbers are gathered first, because each record has a message of its own that must be
    // marked along with it.
    const unread = this.#house.service.db
      .prepare<[object], number>(`SELECT recipient_id FROM ${MINE} AND kind = @kind AND read_time IS NULL`)
      .pluck()
      .all({ staff_id: me.staff_id, kind })
    this.#read(me, kind, unread)
  }

  /** The person confirms it. Once is enough: who asks again has perhaps not heard the answer. */
  receive(me: Reader, kind: BulletinKind, id: number, sign: string) {
    // The order matters: a receipt already given returns before the signature is checked, so a
    // repeated call succeeds without one and keeps the first time and signature.
    const { is_sign_receive, is_hand_sign, is_face_auth, receive_time } = this.#one(me, kind, id)
    if (!is_sign_receive) refuse(`该${BULLETIN_KINDS[kind].name}无需签收`)
    if (receive_time) return
    if (is_hand_sign) checkSignature(sign)
    if (is_face_auth && !is_hand_sign) refuse('请在手机APP上进行人脸签收')
    const { db, clock, news } = this.#house.service
    // Who confirms has also read it, even if he never opened it, so the count of readers can't
    // fall below that of receipts.
    this.#read(me, kind, [id])
    // Only the number selects the record. That it is the person's own was settled by `#one` above.
    db.prepare('UPDATE bulletin_recipients SET receive_time = ?, sign = ? WHERE recipient_id = ?').run(
      clock.stamp(),
      is_hand_sign ? sign : '',
      id,
    )
    news.changed(me.customer_id, 'bulletins', me.staff_id)
    // The card in his list of messages then shows it as read and confirmed.
    this.#house.notices.change(BULLETIN_KINDS[kind].notice_type, id, {
      card: { read_status: 2, receive_status: 2, remind_status: 3, remind_status_cn: '已查收' },
    })
  }

  /** Institutions stay in force: what holds for everybody holds for who came later, too. */
  #takeIn = ({ customer_id, staff_id }: Reader) =>
    this.#house.service.db
      .prepare(
        `INSERT INTO bulletin_recipients (bulletin_id, staff_id)
         SELECT bulletin_id, @staff_id FROM bulletins b
         WHERE customer_id = @customer_id AND kind = 'institution' AND range = '${EVERYBODY}'
           AND NOT EXISTS (SELECT 1 FROM bulletin_recipients r WHERE r.bulletin_id = b.bulletin_id AND staff_id = @staff_id)`,
      )
      .run({ customer_id, staff_id })

  /**
   * Somebody else's record, one of the other kind and one that doesn't exist all give the same
   * refusal, so the answer doesn't tell them apart.
   */
  #one = (me: Reader, kind: BulletinKind, id: number) =>
    this.#house.service.db
      .prepare<[object], Received>(`SELECT ${COLUMNS} FROM ${MINE} AND kind = @kind AND recipient_id = @id`)
      .get({ staff_id: me.staff_id, kind, id }) ?? refuse(`${BULLETIN_KINDS[kind].name}不存在或已被删除`)

  #read(me: Reader, kind: BulletinKind, these: number[]) {
    const { service, notices } = this.#house
    // The condition on null keeps the first time of reading. A second opening changes no row, so
    // no news goes out, but the message is still marked read.
    const mark = service.db.prepare(
      'UPDATE bulletin_recipients SET read_time = ? WHERE recipient_id = ? AND read_time IS NULL',
    )
    for (const id of these) {
      if (mark.run(service.clock.stamp(), id).changes)
        service.news.changed(me.customer_id, 'bulletins', me.staff_id)
      notices.read(me, BULLETIN_KINDS[kind].notice_type, id)
    }
  }
}

/** A bulletin under the names that its kind has on the wire. */
function shown({ kind, recipient_id, bulletin_id, attachments, ...bulletin }: Received) {
  const files = JSON.parse(attachments) as { name: string; path: string }[]
  const { is_sign_receive, is_hand_sign, is_face_auth, read_num, receive_num } = bulletin
  // The kind makes the names: a notice gets `customer_notice_staff_id` and `notice_title`, an
  // institution `customer_institution_staff_id` and `institution_title`. Statuses are 2 when a
  // time is set, else 1.
  return {
    [`customer_${kind}_staff_id`]: recipient_id,
    [`customer_${kind}_id`]: bulletin_id,
    [`${kind}_title`]: bulletin.title,
    [`${kind}_type_name`]: BULLETIN_KINDS[kind].types[bulletin.type_id] ?? '',
    [`${kind}_signed`]: bulletin.signed,
    [`${kind}_range_message`]: bulletin.range,
    [`${kind}_content`]: bulletin.content,
    // Both travel as lists with commas, so no name may hold one.
    [`${kind}_attachment`]: files.map(({ path }) => path).join(','),
    [`${kind}_attachment_name`]: files.map(({ name }) => name.replaceAll(',', '，')).join(','),
    relaese_time: bulletin.time.slice(0, 16),
    create_time: bulletin.time,
    read_num,
    receive_num,
    read_status: bulletin.read_time ? 2 : 1,
    receive_status: bulletin.receive_time ? 2 : 1,
    is_sign_receive,
    is_hand_sign,
    is_face_auth,
  }
}
