import { randomInt } from 'node:crypto'
import type { Service } from '../frame.ts'
import { event } from '../ground/events.ts'
import { DEPARTMENTS, PEOPLE, RIGHTS } from '../ground/news.ts'
import { countFrom, NUMBERS_FROM } from '../numbers.ts'
import { type Right, type CompanyRole, roleMay } from './rights.ts'

/** A person, the same in every company. */
export interface Account {
  staff_account_id: number
  mobile: string
  real_name: string
  avatar: string
  /** The number by which others find him in chat. */
  chat_no: string
  /** 1 a man, 2 a woman, 0 while nobody has said. */
  sex: 0 | 1 | 2
  birthday: string
  /** The state that he shows to others, see `ONLINE_STATES`. */
  online_state: number
  /** The company that he works in at the moment, 0 before the first. */
  customer_id: number
  /** 1 once he has signed in for the first time. */
  activated: number
}

export interface Company {
  customer_id: number
  customer_name: string
  logo: string
  identify_code: string
  /** Until when the code lets anybody in; empty for ever. */
  code_expires: string
  /** Who may join: anybody, who knows the code, who an administrator accepts, or nobody. */
  joining: 'open' | 'code' | 'apply' | 'closed'
}

export interface Department {
  depart_id: number
  customer_id: number
  /** 0 for the company itself, the root of its tree. */
  parent_id: number
  depart_name: string
  /** 0 without one. */
  head_staff_id: number
  /** Who led it until he was moved, as long as nobody else does: back again, he leads it once more. */
  led_until_moved: number
  sort: number
}

export interface Post {
  post_id: number
  post_name: string
}

/** A person at work in one company. */
export interface Staff {
  staff_id: number
  staff_account_id: number
  customer_id: number
  /** 0 outside any department. */
  depart_id: number
  depart_name: string
  /** 0 without one. */
  post_id: number
  post_name: string
  role: CompanyRole
  /** Codes of the personnel dictionaries: 43 full-time …, 52 on probation, 53 regular … */
  staff_type: number
  staff_status: number
  entry_date: string
  /** The day on which he was entered here, perhaps years after his first; empty for whom the records begin with. */
  entered: string
  real_name: string
  /** On which the company calls him; his account has the one that he signs in with. */
  mobile: string
  avatar: string
  activated: number
  /** 0 as long as the company hasn't opened the client for him, 1 if he may use it, 2 if somebody has opened it for him. */
  opened: number
}

/** What a company settles about somebody's work. */
type Work = Pick<
  Staff,
  'depart_id' | 'post_id' | 'role' | 'staff_type' | 'staff_status' | 'entry_date' | 'entered' | 'opened'
> & {
  /** Empty where he is called on the number that he signs in with. */
  company_mobile: string
}

/** Why somebody is not at his desk at the moment, as the phone book shows it. */
export interface Away {
  approval_type_cn: '加班中' | '请假中' | '外出中' | '出差中'
  approval_type_time: string
}

/** That he works in another department, until he comes back. */
export interface Lent {
  transfer_status: number
  transfer_depart_name: string
  transfer_start: string
  transfer_end: string
}

/** Whether he has the client: it was opened for him, or he may use it and has signed in. */
export const hasClient = ({ activated, opened }: Staff) =>
  Number(opened === 2 || Boolean(opened && activated))

/** The time of somebody who has left. */
export interface FormerTime {
  /** The first day on which he wasn't there any more, if anybody has written it down. */
  until: string
  /** What he was, on probation or a regular employee. */
  status: number
}

export const FULL_TIME = 43

export const PROBATION = 52
export const REGULAR = 53
/** He has resigned, and works until his last day. */
export const LEAVING = 54
/** Who left keeps his record, so that old messages and approvals still have a name. */
export const LEFT = 55
/** Who works here. */
export const ON_THE_JOB = [PROBATION, REGULAR, LEAVING]
/** On probation, or a regular employee. */
export const isStaying = (staff_status: number) => staff_status === PROBATION || staff_status === REGULAR
/** Leaving, or gone. */
export const isGoing = (staff_status: number) => staff_status === LEAVING || staff_status === LEFT

/** Who has cancelled his account has no number any more, but the table wants one of everybody. */
const MOBILE = `iif(a.mobile GLOB '注销*', '', a.mobile)`

const STAFF = `SELECT s.staff_id, s.staff_account_id, s.customer_id, s.depart_id, IFNULL(d.depart_name, '') AS depart_name,
    s.post_id, IFNULL(p.post_name, '') AS post_name, s.role, s.staff_type, s.staff_status, s.entry_date, s.entered, s.opened,
    a.real_name, ifnull(nullif(s.company_mobile, ''), ${MOBILE}) AS mobile, a.avatar, a.activated
  FROM staff s JOIN accounts a USING (staff_account_id) LEFT JOIN departments d USING (depart_id)
    LEFT JOIN posts p USING (post_id)`

const ACCOUNT = `SELECT staff_account_id, ${MOBILE} AS mobile, real_name, avatar, chat_no, sex, birthday, online_state, customer_id,
    activated
  FROM accounts a`

/** Who there is: accounts, companies, departments, and who works where. */
export class People {
  readonly #db: Service['db']
  readonly #news: Service['news']
  readonly #clock: Service['clock']
  /**
   * Somebody wrote him down once, such as by mistake: nobody has signed in as him, and no company has a file of him any
   * more, so his number is free. So is that of who has cancelled his account, once he works nowhere any more. Set by the
   * module that keeps the files.
   */
  isForgotten: (account: Account) => boolean = () => false
  /** Who has cancelled his account may still work somewhere. Set by the sessions, which know how his last one ended. */
  hasCancelled: (staff_account_id: number) => boolean = () => false
  /** By staff id; set by the module that knows of leave and trips. */
  away: (customer_id: number) => ReadonlyMap<number, Away> = () => new Map()
  /** Who works in another department for a time, by staff id; from the module that moves people. */
  lent: (customer_id: number) => ReadonlyMap<number, Lent> = () => new Map()
  /** Whether his salary has been set; from the module that knows of pay. */
  isPaid: (staff: Staff) => boolean = () => true
  /** The company's own number of somebody; from the personnel files. */
  codeOf: (staff_id: number) => string = () => ''
  /** How his pay is counted, by the month, day or hour: 1, 2 or 3; from the personnel files. */
  salaryTypeOf: (staff_id: number) => number = () => 0
  /** Since when his years in the company count; from the personnel files. */
  serviceSince: (staff: Staff) => string = ({ entry_date }) => entry_date
  /** 1 a man, 2 a woman, 0 while nobody has said; from the personnel files. */
  sexOf: (staff: Staff) => number = ({ staff_account_id }) => this.account(staff_account_id)!.sex
  /** Everybody's birthday, by staff id; from the personnel files. */
  birthdays: (customer_id: number) => ReadonlyMap<number, string> = () => new Map()
  /** Whether the company wants him back on no account; from the personnel files. */
  isBarred: (staff_account_id: number, customer_id: number) => boolean = () => false
  /** How the time ended that somebody who has left was here; from those who keep the resignations. */
  formerTime: (staff: Staff) => FormerTime = () => ({ until: '', status: 0 })
  /** Whether he is in an attendance group; from the module that knows of them. */
  attends: (staff: Staff) => boolean = () => true

  /** Somebody is new, and since which day, or has another department than before. */
  readonly moves = event<[staff: Staff, from_depart_id: number, began?: string]>()
  /** What a company has settled about his work is otherwise than `before`. */
  readonly changes = event<[staff: Staff, before: Staff]>()
  /** He has left, and is to begin anew on that day: what is only about his `former` time ends, and nothing has yet. */
  readonly returns = event<[staff: Staff, day: string, former: FormerTime]>()
  /** He has come by himself, with an invitation or the company's code. */
  readonly walksIn = event<[staff: Staff]>()
  /** He turns out to have begun on another day than `before`. */
  readonly firstDayChanged = event<[staff: Staff, before: string]>()
  /** He leaves his company, and still works there; see `Departures`. */
  readonly leaving = event<[staff: Staff]>()
  /** He is reached, and signs in, with another number than `before`. */
  readonly numberChanges = event<[account: Account, before: string]>()
  /** An account is gone, and with it whatever it had beside its work. */
  readonly cancels = event<[staff_account_id: number]>()

  constructor(service: Service) {
    this.#db = service.db
    this.#news = service.news
    this.#clock = service.clock
    service.may = (staff_id, right) => this.may(staff_id, right)
    service.steps('people', [
      `CREATE TABLE IF NOT EXISTS companies (
        customer_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_name TEXT NOT NULL, logo TEXT NOT NULL DEFAULT '',
        identify_code TEXT NOT NULL UNIQUE, joining TEXT NOT NULL DEFAULT 'apply');
      CREATE TABLE IF NOT EXISTS accounts (
        staff_account_id INTEGER PRIMARY KEY AUTOINCREMENT, mobile TEXT NOT NULL UNIQUE, real_name TEXT NOT NULL,
        avatar TEXT NOT NULL DEFAULT '', chat_no TEXT NOT NULL UNIQUE, sex INTEGER NOT NULL DEFAULT 1,
        birthday TEXT NOT NULL DEFAULT '0000-00-00', online_state INTEGER NOT NULL DEFAULT 1,
        customer_id INTEGER NOT NULL DEFAULT 0, activated INTEGER NOT NULL DEFAULT 1, password TEXT NOT NULL DEFAULT '');
      CREATE TABLE IF NOT EXISTS departments (
        depart_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies,
        parent_id INTEGER NOT NULL, depart_name TEXT NOT NULL, head_staff_id INTEGER NOT NULL DEFAULT 0,
        sort INTEGER NOT NULL DEFAULT 0);
      CREATE INDEX IF NOT EXISTS departments_of ON departments (customer_id, parent_id);
      CREATE TABLE IF NOT EXISTS staff (
        staff_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_account_id INTEGER NOT NULL REFERENCES accounts,
        customer_id INTEGER NOT NULL REFERENCES companies, depart_id INTEGER NOT NULL DEFAULT 0,
        post_name TEXT NOT NULL DEFAULT '', role TEXT NOT NULL DEFAULT 'staff', staff_type INTEGER NOT NULL DEFAULT 43,
        staff_status INTEGER NOT NULL DEFAULT 53, entry_date TEXT NOT NULL DEFAULT '0000-00-00',
        UNIQUE (staff_account_id, customer_id));
      CREATE INDEX IF NOT EXISTS staff_of ON staff (customer_id, depart_id);
      CREATE TABLE IF NOT EXISTS invitations (
        staff_account_id INTEGER NOT NULL REFERENCES accounts, customer_id INTEGER NOT NULL REFERENCES companies,
        PRIMARY KEY (staff_account_id, customer_id)) WITHOUT ROWID;`,
      `CREATE TABLE posts (
        post_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies,
        post_name TEXT NOT NULL, UNIQUE (customer_id, post_name));
      INSERT INTO sqlite_sequence VALUES ('posts', ${NUMBERS_FROM.posts - 1});
      INSERT INTO posts (customer_id, post_name)
        SELECT DISTINCT customer_id, post_name FROM staff WHERE post_name <> '' ORDER BY staff_id;
      ALTER TABLE staff ADD COLUMN post_id INTEGER NOT NULL DEFAULT 0;
      UPDATE staff SET post_id = IFNULL((SELECT post_id FROM posts p
        WHERE p.customer_id = staff.customer_id AND p.post_name = staff.post_name), 0);
      ALTER TABLE staff DROP COLUMN post_name`,
      `ALTER TABLE staff ADD COLUMN opened INTEGER NOT NULL DEFAULT 1`,
      `ALTER TABLE companies ADD COLUMN code_expires TEXT NOT NULL DEFAULT '';
      CREATE TABLE former_codes (identify_code TEXT PRIMARY KEY COLLATE NOCASE,
        customer_id INTEGER NOT NULL REFERENCES companies, expires TEXT NOT NULL) WITHOUT ROWID`,
      'CREATE INDEX staff_with ON staff (customer_id, role)',
      `ALTER TABLE staff ADD COLUMN entered TEXT NOT NULL DEFAULT ''`,
      `ALTER TABLE staff ADD COLUMN company_mobile TEXT NOT NULL DEFAULT ''`,
      'ALTER TABLE departments ADD COLUMN led_until_moved INTEGER NOT NULL DEFAULT 0',
      'CREATE INDEX staff_called ON staff (company_mobile, customer_id)',
      'UPDATE accounts SET real_name = person_name(real_name) WHERE real_name <> person_name(real_name)',
    ])
    for (const table of ['companies', 'accounts', 'departments', 'staff'] as const)
      countFrom(this.#db, table, table)
  }

  account = (staff_account_id: number) =>
    this.#db.prepare<[number], Account>(`${ACCOUNT} WHERE staff_account_id = ?`).get(staff_account_id)

  accounts = (staff_account_ids: readonly number[]) =>
    this.#db
      .prepare<[string], Account>(`${ACCOUNT} WHERE staff_account_id IN (SELECT value FROM json_each(?))`)
      .all(JSON.stringify(staff_account_ids))

  accountByMobile = (mobile: string) =>
    this.#db.prepare<[string], Account>(`${ACCOUNT} WHERE mobile = ?`).get(mobile)

  /** By mobile number or chat number, as people look for one another. */
  findAccount = (keyword: string) =>
    this.#db
      .prepare<[string, string], Account>(`${ACCOUNT} WHERE mobile = ? OR chat_no = ?`)
      .get(keyword, keyword)

  /** Also who has left. */
  staff = (staff_id: number) =>
    this.#db.prepare<[number], Staff>(`${STAFF} WHERE s.staff_id = ?`).get(staff_id)

  /** The person's work in a company, unless he has left it. */
  staffOf = (staff_account_id: number, customer_id: number) =>
    this.#db
      .prepare<[number, number], Staff>(
        `${STAFF} WHERE s.staff_account_id = ? AND s.customer_id = ? AND s.staff_status <> ${LEFT}`,
      )
      .get(staff_account_id, customer_id)

  /** Whether the company calls one of its people on that number, though he signs in with another. */
  isCalledOn = (mobile: string, customer_id: number) =>
    this.#db
      .prepare<[number, string]>(
        `SELECT 1 FROM staff WHERE customer_id = ? AND company_mobile = ? AND staff_status <> ${LEFT}`,
      )
      .get(customer_id, mobile) !== undefined

  /** Everybody who works in a company. */
  colleagues(customer_id: number) {
    this.#news.read(customer_id, PEOPLE)
    return this.#db
      .prepare<[number], Staff>(
        `${STAFF} WHERE s.customer_id = ? AND s.staff_status <> ${LEFT} ORDER BY s.staff_id`,
      )
      .all(customer_id)
  }

  /** Who has left a company. */
  former = (customer_id: number) =>
    this.#db
      .prepare<[number], Staff>(`${STAFF} WHERE s.customer_id = ? AND s.staff_status = ${LEFT}`)
      .all(customer_id)

  /** Who has left, by the number on which the company called him. */
  formerOn = (mobile: string, customer_id: number) =>
    this.#db
      .prepare<[number, string, string], Staff>(
        `${STAFF} WHERE +s.customer_id = ? AND s.staff_status = ${LEFT} AND s.staff_id IN (
           SELECT staff_id FROM staff WHERE company_mobile = ?
           UNION SELECT staff_id FROM staff JOIN accounts USING (staff_account_id) WHERE mobile = ?)`,
      )
      .get(customer_id, mobile, mobile)

  /** Who works in any company. */
  everybody = () =>
    this.#db.prepare<[], Staff>(`${STAFF} WHERE s.staff_status <> ${LEFT} ORDER BY s.staff_id`).all()

  withRole = (customer_id: number, role: CompanyRole) =>
    this.#db
      .prepare<[number, CompanyRole], Staff>(
        `${STAFF} WHERE s.customer_id = ? AND s.role = ? AND s.staff_status <> ${LEFT} ORDER BY s.staff_id`,
      )
      .all(customer_id, role)

  /** Who may look after what concerns the staff, the personnel department first. */
  minders = (customer_id: number) =>
    (['personnel', 'admin', 'owner'] as const).flatMap((role) => this.withRole(customer_id, role))

  company = (customer_id: number) =>
    this.#db.prepare<[number], Company>('SELECT * FROM companies WHERE customer_id = ?').get(customer_id)

  companies = () => this.#db.prepare<[], Company>('SELECT * FROM companies ORDER BY customer_id').all()

  changeCompany = (customer_id: number, change: Partial<Pick<Company, 'code_expires' | 'joining'>>) =>
    this.#update('companies', 'customer_id', customer_id, change)

  /** What has been handed out with the old code goes on working until its time is over. */
  renewCode({ customer_id, identify_code, code_expires }: Company, code: string, expires: string) {
    if (code_expires)
      this.#db
        .prepare('INSERT OR REPLACE INTO former_codes VALUES (?, ?, ?)')
        .run(identify_code, customer_id, code_expires)
    this.#update('companies', 'customer_id', customer_id, { identify_code: code, code_expires: expires })
  }

  /** Whose code it is, as long as it is valid. */
  companyByCode = (code: string) =>
    this.#db
      .prepare<[object], Company>(
        `SELECT * FROM companies
         WHERE identify_code = @code COLLATE NOCASE AND (code_expires = '' OR code_expires >= @now)
           OR customer_id = (SELECT customer_id FROM former_codes WHERE identify_code = @code AND expires >= @now)`,
      )
      .get({ code, now: this.#clock.stamp() })

  companiesOf = (staff_account_id: number) =>
    this.#db
      .prepare<[number], Company>(
        `SELECT c.* FROM companies c JOIN staff s USING (customer_id)
         WHERE s.staff_account_id = ? AND s.staff_status <> ${LEFT} ORDER BY s.staff_id`,
      )
      .all(staff_account_id)

  /** The companies in which he may use the client. */
  openFor = (staff_account_id: number) =>
    this.companiesOf(staff_account_id).filter(
      ({ customer_id }) => this.staffOf(staff_account_id, customer_id)!.opened,
    )

  /** Companies that he may join: those open to everybody, and those that invited him. */
  companiesFor = (staff_account_id: number) =>
    this.#db
      .prepare<[number, number], Company>(
        `SELECT c.* FROM companies c LEFT JOIN invitations i ON i.customer_id = c.customer_id AND i.staff_account_id = ?
         WHERE (c.joining = 'open' OR i.customer_id IS NOT NULL) AND c.customer_id NOT IN
           (SELECT customer_id FROM staff WHERE staff_account_id = ? AND staff_status <> ${LEFT})
         ORDER BY c.customer_id`,
      )
      .all(staff_account_id, staff_account_id)

  invite = (staff_account_id: number, customer_id: number) =>
    void this.#db
      .prepare('INSERT OR IGNORE INTO invitations (staff_account_id, customer_id) VALUES (?, ?)')
      .run(staff_account_id, customer_id)

  /**
   * He begins to work in a company, on probation and outside any department. Who comes back keeps his number, but leads
   * nobody any more; he may use the client again, also if he had cancelled his account.
   */
  join(staff_account_id: number, customer_id: number, entry_date: string): number {
    const start = {
      depart_id: 0,
      post_id: 0,
      role: 'staff',
      staff_status: PROBATION,
      entry_date,
      entered: this.#clock.today(),
    } as const
    const before = this.#db
      .prepare<[number, number], Staff>(`${STAFF} WHERE s.staff_account_id = ? AND s.customer_id = ?`)
      .get(staff_account_id, customer_id)
    if (before) {
      this.returns.tell(before, entry_date, this.formerTime(before))
      for (const { depart_id, head_staff_id, led_until_moved } of this.departments(customer_id))
        if ([head_staff_id, led_until_moved].includes(before.staff_id)) this.setHead(depart_id, 0)
      const opened = this.hasCancelled(staff_account_id) ? 1 : before.opened
      this.changeStaff(before.staff_id, { ...start, staff_type: FULL_TIME, opened })
    }
    const staff_id = before?.staff_id ?? this.addStaff({ staff_account_id, customer_id, ...start })
    this.#db
      .prepare('DELETE FROM invitations WHERE staff_account_id = ? AND customer_id = ?')
      .run(staff_account_id, customer_id)
    this.#worksIn({ staff_account_id, customer_id })
    return staff_id
  }
  /** Who works nowhere else is in that company from now on. */
  #worksIn({ staff_account_id, customer_id }: Pick<Staff, 'staff_account_id' | 'customer_id'>) {
    if (!this.account(staff_account_id)!.customer_id) this.changeAccount(staff_account_id, { customer_id })
  }

  /** All departments, parents before their children; the first is the company itself. */
  departments(customer_id: number): Department[] {
    this.#news.read(customer_id, DEPARTMENTS)
    const all = this.#db
      .prepare<[number], Department>(
        'SELECT * FROM departments WHERE customer_id = ? ORDER BY sort, depart_id',
      )
      .all(customer_id)
    return inTreeOrder(all)
  }

  /** Some departments with all below them. */
  departmentsWithin(customer_id: number, chosen: readonly number[]): ReadonlySet<number> {
    const found = new Set(chosen)
    for (const { depart_id, parent_id } of this.departments(customer_id))
      if (found.has(parent_id)) found.add(depart_id)
    return found
  }

  /** The department that is the company itself. */
  root = (customer_id: number) =>
    this.#db
      .prepare<[number], Department>(
        'SELECT * FROM departments WHERE customer_id = ? AND parent_id = 0 ORDER BY sort, depart_id',
      )
      .get(customer_id)

  /** Of several with that name, the first in the tree. */
  departmentNamed(customer_id: number, depart_name: string): Department | undefined {
    const found = this.#db
      .prepare<[number, string], Department>(
        'SELECT * FROM departments WHERE customer_id = ? AND depart_name = ?',
      )
      .all(customer_id, depart_name)
    return found.length > 1
      ? this.departments(customer_id).find((one) => one.depart_name === depart_name)
      : found[0]
  }

  department = (depart_id: number) =>
    this.#db.prepare<[number], Department>('SELECT * FROM departments WHERE depart_id = ?').get(depart_id)

  posts = (customer_id: number) =>
    this.#db
      .prepare<[number], Post>('SELECT post_id, post_name FROM posts WHERE customer_id = ? ORDER BY post_id')
      .all(customer_id)

  /** The number of a post by its name; a new name becomes a new post. */
  post = (customer_id: number, post_name: string) =>
    this.#db
      .prepare<[number, string], number>(
        `INSERT INTO posts (customer_id, post_name) VALUES (?, ?)
         ON CONFLICT DO UPDATE SET post_name = post_name RETURNING post_id`,
      )
      .pluck()
      .get(customer_id, post_name)!

  /**
   * The people of a department; `deep` adds those of the departments below it. Below the company itself is everybody who
   * works there, also who is in no department yet.
   */
  membersOf(depart_id: number, { deep = false } = {}): Staff[] {
    const place = this.department(depart_id)
    if (deep && place?.parent_id === 0) return this.colleagues(place.customer_id)
    const within = deep
      ? `IN (WITH RECURSIVE below (id) AS (SELECT ? UNION SELECT depart_id FROM departments JOIN below ON parent_id = id)
           SELECT id FROM below)`
      : '= ?'
    return this.#db
      .prepare<[number], Staff>(
        `${STAFF} WHERE s.depart_id ${within} AND s.staff_status <> ${LEFT} ORDER BY s.staff_id`,
      )
      .all(depart_id)
  }

  /** The head of this very department, if it has one who is still there. */
  headOf(depart_id: number): Staff | undefined {
    const head = this.staff(this.department(depart_id)?.head_staff_id ?? 0)
    return head?.staff_status === LEFT ? undefined : head
  }

  /** The head of a department, then those of the departments above it. */
  headsFrom(depart_id: number): Staff[] {
    const heads = new Map<number, Staff>()
    let place = this.department(depart_id)
    while (place) {
      const head = this.headOf(place.depart_id)
      if (head) heads.set(head.staff_id, head)
      place = this.department(place.parent_id)
    }
    return [...heads.values()]
  }

  /** The head of his department, then those of the departments above it; himself left out. */
  leadersOf = (staff_id: number): Staff[] =>
    this.headsFrom(this.staff(staff_id)?.depart_id ?? 0).filter((head) => head.staff_id !== staff_id)

  /** A company in which both work, or nothing. */
  sharedCompany(accountA: number, accountB: number): Company | undefined {
    const theirs = new Set(this.companiesOf(accountB).map((company) => company.customer_id))
    return this.companiesOf(accountA).find((company) => theirs.has(company.customer_id))
  }

  addCompany = (company: Partial<Company> & Pick<Company, 'customer_name' | 'identify_code'>) =>
    this.#insert('companies', company)

  addAccount = (account: Partial<Account> & Pick<Account, 'mobile' | 'real_name'> & { password?: string }) =>
    this.#insert('accounts', { chat_no: `vq${randomInt(1e8, 1e9)}`, ...account })

  addDepartment = (
    department: Partial<Department> & Pick<Department, 'customer_id' | 'depart_name' | 'parent_id'>,
  ) => {
    this.#news.changed(department.customer_id, DEPARTMENTS)
    return this.#insert('departments', department)
  }

  addStaff = (staff: Partial<Work> & Pick<Staff, 'staff_account_id' | 'customer_id'>) => {
    const staff_id = this.#insert('staff', staff)
    this.#news.changed(staff.customer_id, PEOPLE, staff_id)
    this.moves.tell(this.staff(staff_id)!, 0, staff.entry_date)
    return staff_id
  }

  setHead(depart_id: number, staff_id: number, led_until_moved = 0) {
    this.#update('departments', 'depart_id', depart_id, { head_staff_id: staff_id, led_until_moved })
    this.#news.changed(this.department(depart_id)!.customer_id, DEPARTMENTS)
  }

  /** Its number may be used for a new account; the name stays for what the person wrote. */
  cancelAccount(staff_account_id: number) {
    this.changeAccount(staff_account_id, { mobile: `注销${staff_account_id}`, password: '' })
    this.cancels.tell(staff_account_id)
  }
  isCancelled = (staff_account_id: number) => this.account(staff_account_id)?.mobile === ''
  /** Whether somebody who works in a company has begun there, and may use the client. */
  canAnswer = ({ opened, entry_date, staff_account_id }: Staff) =>
    opened > 0 && entry_date <= this.#clock.today() && !this.hasCancelled(staff_account_id)

  changeAccount(
    staff_account_id: number,
    change: Partial<Omit<Account, 'staff_account_id'>> & { password?: string },
  ) {
    const before = this.account(staff_account_id)
    this.#update('accounts', 'staff_account_id', staff_account_id, change)
    // A company that called him on the same number goes along.
    if (before && change.mobile && change.mobile !== before.mobile) {
      this.#db
        .prepare(
          "UPDATE staff SET company_mobile = '' WHERE staff_account_id = ? AND company_mobile IN (?, ?)",
        )
        .run(staff_account_id, before.mobile, change.mobile)
      if (!this.isCancelled(staff_account_id))
        this.numberChanges.tell(this.account(staff_account_id)!, before.mobile)
    }
    // His colleagues see no more of him than this.
    if (
      !(['real_name', 'mobile', 'avatar', 'activated'] as const).some(
        (name) => name in change && change[name] !== before?.[name],
      )
    )
      return
    for (const { customer_id } of this.companiesOf(staff_account_id))
      this.#news.changed(customer_id, PEOPLE, this.staffOf(staff_account_id, customer_id)!.staff_id)
  }

  changeStaff(staff_id: number, change: Partial<Work>) {
    const before = this.staff(staff_id)!
    const { staff_status, entry_date } = before
    // Who has left and comes back is new wherever he comes to.
    const isBack = staff_status === LEFT && (change.staff_status ?? LEFT) !== LEFT
    const from = isBack ? 0 : before.depart_id
    // The company's number may be a colleague's by now.
    const isPassedOn =
      isBack && this.colleagues(before.customer_id).some((one) => one.mobile === before.mobile)
    this.#update('staff', 'staff_id', staff_id, { ...change, ...(isPassedOn && { company_mobile: '' }) })
    const staff = this.staff(staff_id)!
    this.#news.changed(staff.customer_id, PEOPLE, staff_id)
    if (change.role) this.#news.changed(staff.customer_id, RIGHTS, staff_id)
    if (isBack) this.#worksIn(staff)
    this.changes.tell(staff, before)
    if (!isBack && staff.entry_date !== entry_date) this.firstDayChanged.tell(staff, entry_date)
    if (staff.depart_id === from && !isBack) return
    // Until there is a new head, the next leader up decides about those who stay.
    if (this.department(from)?.head_staff_id === staff_id) this.setHead(from, 0, staff_id)
    if (staff.staff_status === LEFT) return
    const here = this.department(staff.depart_id)
    if (here?.led_until_moved === staff_id && !here.head_staff_id) this.setHead(here.depart_id, staff_id)
    this.moves.tell(staff, from, from ? undefined : change.entry_date)
  }

  /** He has left the company; if he was working in it, he goes on in another of his, if there is one. */
  leave(staff_id: number) {
    const staff = this.staff(staff_id)!
    if (staff.staff_status !== LEFT) this.leaving.tell(staff)
    this.changeStaff(staff_id, { staff_status: LEFT })
    const { staff_account_id, customer_id } = staff
    if (this.account(staff_account_id)!.customer_id === customer_id)
      this.changeAccount(staff_account_id, {
        customer_id: this.openFor(staff_account_id)[0]?.customer_id ?? 0,
      })
  }

  /** The hash that `isPassword` compares with; empty when he never set one. */
  passwordOf = (staff_account_id: number) =>
    this.#db
      .prepare<[number], { password: string }>('SELECT password FROM accounts WHERE staff_account_id = ?')
      .get(staff_account_id)?.password ?? ''

  // The names of tables and columns below come from the callers' types above, never from outside.

  #insert(table: 'companies' | 'accounts' | 'departments' | 'staff', row: object): number {
    const names = Object.keys(row)
    const { lastInsertRowid } = this.#db
      .prepare(
        `INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map((name) => `@${name}`).join(', ')})`,
      )
      .run(row)
    return Number(lastInsertRowid)
  }

  #update(
    table: 'companies' | 'accounts' | 'departments' | 'staff',
    key: string,
    id: number,
    change: object,
  ) {
    const columns = Object.keys(change).map((name) => `${name} = @${name}`)
    this.#db
      .prepare(`UPDATE ${table} SET ${columns.join(', ')} WHERE ${key} = @key`)
      .run({ ...change, key: id })
  }

  /** Whether he works in his company, and has the right there. */
  may(staff_id: number, right?: Right): boolean {
    const staff = this.staff(staff_id)
    return (
      staff !== undefined &&
      staff.staff_status !== LEFT &&
      (right === undefined || roleMay(staff.role, right))
    )
  }
}

function inTreeOrder(all: Department[]): Department[] {
  const below = new Map<number, Department[]>()
  for (const one of all) below.set(one.parent_id, [...(below.get(one.parent_id) ?? []), one])
  const ordered: Department[] = []
  const add = (parent: number) =>
    below.get(parent)?.forEach((one) => {
      ordered.push(one)
      add(one.depart_id)
    })
  add(0)
  return ordered
}
