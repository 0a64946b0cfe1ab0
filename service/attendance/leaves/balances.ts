import dayjs from 'dayjs'
import { type Member, refuse, type Service } from '../../frame.ts'
import { PEOPLE } from '../../ground/news.ts'
import { paged, type Paging } from '../../ground/pages.ts'
import type { People, Staff } from '../../people/directory.ts'
import { rounded } from '../calendar.ts'
import { hoursInWords, type LeaveKind } from './kinds.ts'
import { type Grant, type Payment, settle, type Take } from './paying.ts'
import { ownerOf, yearlyGrants, yearOf } from './years.ts'

export const BalanceType = { addition: 1, deduction: 2 } as const
export const BALANCE_TYPES = { 1: '增加', 2: '减少' }

/** Nobody is given more at once; a slip of the keyboard is caught here. */
export const MOST = 10_000
/** More than anybody ever has. */
const PLENTY = 1_000_000

/** The last day of what can be used for ever. */
const NEVER = '9999-12-31'
const dayOrNever = (date: string) => date || NEVER

/** Time that was granted to somebody or deducted, in working hours. */
interface Entry {
  vacation_balance_id: number
  staff_id: number
  vacation_setting_id: number
  /** The overtime that it comes from, or 0. */
  staff_approval_id: number
  balance_type: number
  hours: number
  reason: string
  /** Who did it, by his `staff_id`; 0 where the rules did. */
  issued_by: number
  issuing_time: string
  start_date: string
  end_date: string
  /** What its overtime comes to by now, where more than that is taken. */
  brings?: number | null
}
/** The same with what has become of it. */
interface SettledEntry extends Entry {
  /** Hours of a grant that are taken, that nobody has used in time, and that are left. */
  used: number
  expired: number
  left: number
  /** 0 for what has ended, also of what was deducted, and for what only overtime decides. */
  can_edit: number
}
interface Given {
  hours: number
  reason: string
  end_date: string
}
/** Time off for overtime: how much the overtime of a day brings, and by which request, or 0. */
export interface TimeOff {
  date: string
  staff_approval_id: number
  hours: number
}
/** A part of a grant that can be used for longer than the rest. */
interface Kept {
  vacation_balance_id: number
  hours: number
  until: string
}
interface Account {
  grants: Grant[]
  takes: Take[]
  /** What the years in the company bring; it is among the grants as well. */
  years: Entry[]
}
type Hours = Omit<Take, 'taken_by'>

/**
 * Since when a grant can be used. What somebody gives by hand counts for earlier days as well, and time off for overtime from
 * the day on which he worked, or was allowed to.
 */
const START = `CASE WHEN substr(issuing_time, 1, 10) >= start_date THEN iif(issued_by, '', start_date)
  ELSE iif(issued_by, start_date, substr(issuing_time, 1, 10)) END AS start_date`

/** What belongs to somebody's leave of a kind, in the order in which it is used. Lists read thousands of them. */
function readers(db: Service['db']) {
  const of = <T>(rows: string, order: string) =>
    db.prepare<[staff_id: number, vacation_setting_id: number], T>(
      `SELECT ${rows} AND staff_id = ? AND vacation_setting_id = ? ORDER BY ${order}`,
    )
  const inOrder = 'end_date, vacation_balance_id'
  return {
    grants: of<Grant>(
      `vacation_balance_id, hours, end_date, ${START} FROM vacation_balances
       WHERE balance_type = ${BalanceType.addition} AND vacation_balance_id > 0`,
      inOrder,
    ),
    entries: of<Entry>('* FROM vacation_balances WHERE vacation_balance_id > 0', inOrder),
    changedYears: of<Entry>('* FROM vacation_balances WHERE vacation_balance_id < 0', inOrder),
    takes: of<Take>('taken_by, date, hours, undoes FROM vacation_takes WHERE true', 'date'),
    kept: of<Kept>('vacation_balance_id, hours, until FROM vacation_kept WHERE hours > 0', 'until'),
  }
}

const isAddition = ({ balance_type }: Pick<Entry, 'balance_type'>) => balance_type === BalanceType.addition
const isFromOvertime = ({ issued_by, vacation_balance_id: id }: Entry) => !issued_by && id > 0
const sumOf = (all: readonly { hours: number }[]) => rounded(all.reduce((sum, { hours }) => sum + hours, 0))

/**
 * What people have left of their leave.
 *
 * Stored is what was granted and what was taken, in working hours and by the day. Which grant pays for what is worked
 * out each time, see `settle`: so requests can be taken back, and grants come late, without a thought of the others.
 */
export class Balances {
  readonly #service: Service
  readonly #people: People
  readonly #read: ReturnType<typeof readers>

  constructor(service: Service, people: People) {
    this.#service = service
    this.#people = people
    this.#read = readers(service.db)
    people.returns(({ staff_id }) => this.forget(staff_id))
  }

  /** Hours that the person has left on a day, of all that has begun by then: as much as his grants say together. */
  left(staff: Staff, kind: LeaveKind, date = this.#today) {
    return this.#payable(staff, kind, [{ date, hours: PLENTY }], (grant) => grant.start_date <= date)
  }

  /** Grants and deductions, the newest first. */
  entries(staff: Staff, kind: LeaveKind, paging: Paging) {
    const { settled } = this.#settled(staff, kind)
    const newest = (one: Entry, other: Entry) =>
      other.issuing_time.localeCompare(one.issuing_time) ||
      other.vacation_balance_id - one.vacation_balance_id
    return paged(settled.toSorted(newest), paging)
  }
  entry(vacation_balance_id: number, kinds: (staff: Staff) => LeaveKind[]): SettledEntry | undefined {
    const staff_id =
      vacation_balance_id < 0
        ? ownerOf(vacation_balance_id).staff_id
        : this.#service.db
            .prepare<[number], number>('SELECT staff_id FROM vacation_balances WHERE vacation_balance_id = ?')
            .pluck()
            .get(vacation_balance_id)
    const staff = this.#people.staff(staff_id ?? 0)
    if (!staff) return undefined
    return kinds(staff)
      .flatMap((kind) => this.#settled(staff, kind).settled)
      .find((one) => one.vacation_balance_id === vacation_balance_id)
  }

  /** What somebody grants or deducts. What he has given by mistake is what he takes back at once. */
  add(
    { staff_id: issued_by }: Pick<Member, 'staff_id'>,
    staff: Staff,
    kind: LeaveKind,
    { balance_type, ...given }: Given & { balance_type: number; start_date?: string },
    undoes = this.#givenToday(staff, kind, given.hours),
  ) {
    if (!kind.set_leave_balance) refuse(`${kind.vacation_name}未设置余额规则`)
    const end_date = isAddition({ balance_type }) ? this.#checkEnd(given.end_date) : ''
    const start_date = given.start_date || this.#today
    const id = this.#insert(staff, kind, { ...given, start_date, end_date, balance_type, issued_by })
    if (!isAddition({ balance_type })) {
      const day = { date: this.#today, hours: given.hours }
      // Others may need it by now.
      const isLeft = this.#payable(staff, kind, [{ ...day, undoes }]) === day.hours
      this.take(id, staff, kind, [isLeft ? { ...day, undoes } : day])
    }
    this.#tell(staff)
  }
  /** So many hours that somebody has given today, and that nobody has taken back. */
  #givenToday({ staff_id }: Staff, { vacation_setting_id }: LeaveKind, hours: number) {
    const whose = [staff_id, vacation_setting_id] as const
    const undone = this.#read.takes.all(...whose).map(({ undoes }) => undoes)
    const given = this.#read.entries
      .all(...whose)
      .filter((one) => isAddition(one) && one.issued_by && one.hours === hours)
      .filter((one) => one.issuing_time.startsWith(this.#today))
      .map((one) => one.vacation_balance_id)
    return Math.max(0, ...given.filter((id) => !undone.includes(id)))
  }

  change(entry: SettledEntry, staff: Staff, kind: LeaveKind, { hours, reason, end_date }: Given) {
    const { vacation_balance_id: id, used } = entry
    if (!entry.can_edit) refuse('该记录不能调整')
    const changed = { ...entry, hours, reason, end_date: dayOrNever('') }
    if (isAddition(entry)) {
      changed.end_date = dayOrNever(this.#checkEnd(end_date))
      const { grants, takes } = this.#accountOf(staff, kind)
      const others = grants.filter((one) => one.vacation_balance_id !== id)
      const unpaid = (grant: Pick<Grant, 'hours' | 'end_date'>) =>
        settle([...others, { ...grants.find((one) => !others.includes(one))!, ...grant }], takes).unpaid
      const before = settle(grants, takes).unpaid
      if (unpaid({ hours, end_date: NEVER }) > before)
        refuse(`已使用${hoursInWords(kind, used)}，不能少于已使用的数量`)
      if (unpaid(changed) > before) refuse('过期日期之后已有请假使用该余额，请选择更晚的日期')
    } else {
      const [taken] = this.giveBack(id, staff) as [Take]
      this.take(id, staff, kind, [{ ...taken, hours }])
    }
    this.#save(changed, staff, kind)
    // All of it ends on the same day now.
    this.#service.db.prepare('DELETE FROM vacation_kept WHERE vacation_balance_id = ?').run(id)
    this.#tell(staff)
  }

  /** Grants or deducts what is missing to that many hours; false when there is nothing to do. */
  bringTo(me: Pick<Member, 'staff_id'>, staff: Staff, kind: LeaveKind, { hours, ...given }: Given): boolean {
    const missing = rounded(hours - this.left(staff, kind))
    if (!missing) return false
    const balance_type = missing > 0 ? BalanceType.addition : BalanceType.deduction
    this.add(me, staff, kind, { ...given, balance_type, hours: Math.abs(missing) }, 0)
    return true
  }

  /** What he has left by now that ends before a day, or of that only what ends on an earlier one. */
  endingBefore(staff: Staff, kind: LeaveKind, day: string, on?: string) {
    return this.#settled(staff, kind).settled.filter(
      ({ left, start_date, end_date }) =>
        left && start_date <= this.#today && end_date && end_date < day && (!on || end_date === on),
    )
  }
  /** That can be used until then. What has ended of it already doesn't come back. */
  lengthen(staff: Staff, kind: LeaveKind, end_date: string, from?: string) {
    for (const entry of this.endingBefore(staff, kind, end_date, from))
      this.change(entry, staff, kind, { ...entry, hours: rounded(entry.hours - entry.expired), end_date })
  }

  /** A request or deduction takes time; refuses when there is too little for it. */
  take(taken_by: number, staff: Staff, kind: LeaveKind, days: readonly Hours[]) {
    const payable = this.#payable(staff, kind, days)
    if (payable < sumOf(days)) refuse(`${kind.vacation_name}余额不足，剩余${hoursInWords(kind, payable)}`)
    this.#write(taken_by, staff, kind, days)
  }
  /** What it takes has changed by itself. Nobody is asked, so there may be nothing left to pay for it. */
  takeAnew(taken_by: number, staff: Staff, kind: LeaveKind, days: readonly Hours[]) {
    const before = this.#service.db
      .prepare<[number], Hours>('SELECT date, hours FROM vacation_takes WHERE taken_by = ? ORDER BY date')
      .all(taken_by)
    // Most of those who are asked about when a group changes take what they took.
    if (JSON.stringify(before) === JSON.stringify(days)) return
    this.giveBack(taken_by, staff)
    this.#write(taken_by, staff, kind, days)
    this.#bringAllDown(staff, kind)
  }
  #write(taken_by: number, staff: Staff, kind: LeaveKind, days: readonly Hours[]) {
    const add = this.#service.db.prepare('INSERT INTO vacation_takes VALUES (?, ?, ?, ?, ?, ?)')
    for (const { date, hours, undoes = 0 } of days)
      add.run(taken_by, staff.staff_id, kind.vacation_setting_id, date, hours, undoes)
    this.#tell(staff)
  }

  /** Of which kind of leave it takes; nothing where that has no balance. */
  kindTaken = (taken_by: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT vacation_setting_id FROM vacation_takes WHERE taken_by = ?')
      .pluck()
      .get(taken_by)

  giveBack(taken_by: number, staff: Staff): Take[] {
    this.#tell(staff)
    return this.#service.db
      .prepare<[number], Take>(
        'DELETE FROM vacation_takes WHERE taken_by = ? RETURNING taken_by, date, hours, undoes',
      )
      .all(taken_by)
  }
  /** A request doesn't come to pass. What has ended while it was held for it can be used for another month. */
  release(taken_by: number, staff: Staff, kind: LeaveKind) {
    const held = this.#settled(staff, kind).payments.filter(
      ({ grant, taken_by: by }) => by === taken_by && grant.end_date < this.#today,
    )
    this.giveBack(taken_by, staff)
    const until = dayjs(this.#today).add(1, 'month').format('YYYY-MM-DD')
    const keep = this.#service.db.prepare(
      `INSERT INTO vacation_kept VALUES (?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET hours = hours + excluded.hours`,
    )
    for (const { grant, hours } of held) {
      // Something else may be paid with it now.
      const { payments } = this.#settled(staff, kind)
      const used = sumOf(payments.filter((one) => isSame(one.grant, grant)))
      const free = Math.min(hours, rounded(grant.hours - used))
      if (free <= 0) continue
      const { staff_id } = staff
      const whose = [grant.vacation_balance_id, staff_id, kind.vacation_setting_id] as const
      keep.run(...whose, until, free)
      this.#service.db
        .prepare('UPDATE vacation_kept SET hours = hours - ? WHERE vacation_balance_id = ? AND until = ?')
        .run(free, grant.vacation_balance_id, grant.end_date)
    }
    this.#bringAllDown(staff, kind)
  }

  /** How many hours of what an overtime has brought people have asked to be free, so that nothing else pays for them. */
  takenFor(staff_approval_id: number, staff: Staff, kind: LeaveKind) {
    const account = this.#accountOf(staff, kind)
    const { grants, takes } = account
    const entries = this.#entriesOf(staff, kind, account)
    const deductions = new Set(
      entries.filter((one) => !isAddition(one)).map((one) => one.vacation_balance_id),
    )
    const asked = takes.filter(({ taken_by }) => !deductions.has(taken_by))
    const own = entries.filter((one) => one.staff_approval_id === staff_approval_id)
    const others = grants.filter(
      (grant) => !own.some((one) => one.vacation_balance_id === grant.vacation_balance_id),
    )
    return rounded(settle(others, asked).unpaid - settle(grants, asked).unpaid)
  }

  /**
   * What the overtime of some days has come to. It may be less than it was, or nothing any more; what has been taken of it
   * stays.
   */
  setTimeOff(
    staff: Staff,
    kind: LeaveKind,
    [first, last]: readonly [string, string],
    brought: readonly TimeOff[],
  ) {
    const isOf = (one: TimeOff) => (entry: Entry) =>
      entry.start_date === one.date && entry.staff_approval_id === one.staff_approval_id
    const known = this.#read.entries
      .all(staff.staff_id, kind.vacation_setting_id)
      .filter((one) => isFromOvertime(one) && one.start_date >= first && one.start_date <= last)
    const gone = known.filter((entry) => !brought.some((one) => isOf(one)(entry)))
    const wanted = [
      ...brought.map((one) => ({ ...one, entry: known.find(isOf(one)) })),
      ...gone.map((entry) => ({ ...entry, date: entry.start_date, hours: 0, entry })),
    ]
    for (const { date, staff_approval_id, hours, entry } of wanted) {
      if (rounded(hours) === (entry?.brings ?? entry?.hours ?? 0)) continue
      if (entry) this.#bringDown(entry, staff, kind, rounded(hours))
      else
        this.#insert(staff, kind, {
          ...{ staff_approval_id, hours: rounded(hours), reason: '加班折算调休', start_date: date },
          // It can be taken within half a year.
          end_date: dayjs(date > this.#today ? date : this.#today)
            .add(6, 'month')
            .format('YYYY-MM-DD'),
          balance_type: BalanceType.addition,
          issued_by: 0,
        })
      this.#tell(staff)
    }
  }
  #bringDown(entry: Entry, staff: Staff, kind: LeaveKind, wanted: number) {
    const { grants, takes } = this.#accountOf(staff, kind)
    const { vacation_balance_id: id } = entry
    const after = grants.map((one) => (one.vacation_balance_id === id ? { ...one, hours: wanted } : one))
    const taken = Math.max(0, settle(after, takes).unpaid - settle(grants, takes).unpaid)
    const hours = rounded(wanted + taken)
    const { db } = this.#service
    if (hours)
      db.prepare('UPDATE vacation_balances SET hours = ?, brings = ? WHERE vacation_balance_id = ?').run(
        ...[hours, taken ? wanted : null, id],
      )
    else db.prepare('DELETE FROM vacation_balances WHERE vacation_balance_id = ?').run(id)
  }
  /** What had been taken of an overtime that came to less later may have been given back. */
  #bringAllDown(staff: Staff, kind: LeaveKind) {
    for (const entry of this.#read.entries.all(staff.staff_id, kind.vacation_setting_id))
      if (typeof entry.brings === 'number') this.#bringDown(entry, staff, kind, entry.brings)
  }

  /** Who is deleted, or comes back after he had left, begins like anybody new. */
  forget(staff_id: number) {
    for (const table of ['vacation_kept', 'vacation_takes', 'vacation_balances'])
      this.#service.db.prepare(`DELETE FROM ${table} WHERE staff_id = ?`).run(staff_id)
    const staff = this.#people.staff(staff_id)
    if (staff) this.#tell(staff)
  }

  get #today() {
    return this.#service.clock.today()
  }
  #tell = ({ customer_id, staff_id }: Staff) =>
    this.#service.news.changed(customer_id, 'vacation_balances', staff_id)
  #checkEnd = (date: string) => (date && date < this.#today ? refuse('过期日期不能早于今天') : date)

  /** How much of some hours can be paid for beside all that was taken before. */
  #payable(staff: Staff, kind: LeaveKind, days: readonly Hours[], counts = (_: Grant) => true) {
    const dates = days.map(({ date }) => date)
    const { grants: all, takes } = this.#accountOf(staff, kind, dates)
    const grants = all.filter(counts)
    const more = days.map((one) => ({ ...one, taken_by: 0 }))
    return rounded(sumOf(days) - (settle(grants, [...takes, ...more]).unpaid - settle(grants, takes).unpaid))
  }

  /** All that was granted and taken; `dates` are days that are asked about as well. */
  #accountOf(staff: Staff, kind: LeaveKind, dates: readonly string[] = []): Account {
    const { staff_id, customer_id } = staff
    const whose = [staff_id, kind.vacation_setting_id] as const
    this.#service.news.read(customer_id, 'vacation_balances', staff_id)
    const takes = this.#read.takes.all(...whose)
    const kept = this.#read.kept.all(...whose)
    const grants = this.#read.grants.all(...whose)
    const years = kind.yearly ? this.#years(staff, kind, [...dates, ...takes.map(({ date }) => date)]) : []
    grants.push(...years)
    return { takes, years, grants: kept.length ? grants.flatMap((one) => partsOf(one, kept)) : grants }
  }
  #entriesOf = (staff: Staff, kind: LeaveKind, { years }: Account) => [
    ...this.#read.entries.all(staff.staff_id, kind.vacation_setting_id),
    ...years,
  ]

  /** What the years in the company bring, with what somebody has changed of it. */
  #years(staff: Staff, kind: LeaveKind, dates: readonly string[]): Entry[] {
    const { staff_id } = staff
    const { vacation_setting_id } = kind
    // They follow from his first day.
    this.#service.news.read(staff.customer_id, PEOPLE, staff_id)
    const changes = this.#read.changedYears.all(staff_id, vacation_setting_id)
    const present = yearOf(this.#today)
    const years = dates.map(yearOf)
    const [first, last] = [Math.min(present, ...years) - 1, Math.max(present, ...years)]
    return yearlyGrants(staff, this.#people.serviceSince(staff), first, last).map(({ year, ...grant }) => {
      const change = changes.find((one) => one.vacation_balance_id === grant.vacation_balance_id)
      return {
        ...{ staff_id, vacation_setting_id, staff_approval_id: 0, issued_by: 0 },
        ...{ balance_type: BalanceType.addition, issuing_time: `${grant.start_date} 00:00:00` },
        ...grant,
        reason: change?.reason ?? `${year}年度${kind.vacation_name}`,
        end_date: change?.end_date ?? grant.end_date,
        // Of a change only the difference is kept, so that both follow the file.
        hours: Math.max(0, grant.hours + (change?.hours ?? 0)),
      }
    })
  }

  #settled(staff: Staff, kind: LeaveKind): { settled: SettledEntry[]; payments: Payment[] } {
    const account = this.#accountOf(staff, kind)
    const { grants, takes } = account
    const { payments } = settle(grants, takes)
    const today = this.#today
    const settled = this.#entriesOf(staff, kind, account).map((entry) => {
      const { vacation_balance_id: id } = entry
      if (!isAddition(entry)) {
        const ends = payments.filter(({ taken_by }) => taken_by === id).map(({ grant }) => grant.end_date)
        const isOpen = ends.every((end_date) => end_date >= today)
        return { ...entry, end_date: '', used: 0, expired: 0, left: 0, can_edit: Number(isOpen) }
      }
      const parts = grants.filter((one) => one.vacation_balance_id === id)
      const leftOf = (some: readonly Grant[]) =>
        rounded(sumOf(some) - sumOf(payments.filter(({ grant }) => some.includes(grant))))
      const over = parts.filter(({ end_date }) => end_date < today)
      const end_date = parts
        .map((one) => one.end_date)
        .toSorted()
        .at(-1)!
      return {
        ...entry,
        start_date: parts[0]!.start_date || entry.start_date,
        end_date: end_date === NEVER ? '' : end_date,
        used: rounded(entry.hours - leftOf(parts)),
        expired: leftOf(over),
        left: leftOf(parts.filter((one) => !over.includes(one))),
        can_edit: Number(end_date >= today && !isFromOvertime(entry)),
      }
    })
    // Next year's leave is there for who asks for a day of it, and no news for anybody else.
    const isShown = (one: SettledEntry) => one.vacation_balance_id > 0 || one.start_date <= today || one.used
    return { settled: settled.filter(isShown), payments }
  }

  #save({ vacation_balance_id: id, hours, reason, end_date }: Entry, staff: Staff, kind: LeaveKind) {
    const { db } = this.#service
    if (id > 0)
      return void db
        .prepare(
          'UPDATE vacation_balances SET hours = ?, reason = ?, end_date = ? WHERE vacation_balance_id = ?',
        )
        .run(hours, reason, end_date, id)
    const { year } = ownerOf(id)
    const [rule] = yearlyGrants(staff, this.#people.serviceSince(staff), year, year)
    db.prepare('DELETE FROM vacation_balances WHERE vacation_balance_id = ?').run(id)
    const own = { balance_type: BalanceType.addition, issued_by: 0, start_date: rule!.start_date }
    this.#insert(staff, kind, { ...own, id, reason, end_date, hours: rounded(hours - rule!.hours) })
  }

  #insert(
    { staff_id }: Staff,
    { vacation_setting_id }: LeaveKind,
    entry: Pick<Entry, 'hours' | 'reason' | 'start_date' | 'end_date' | 'balance_type' | 'issued_by'> & {
      id?: number
      staff_approval_id?: number
    },
  ): number {
    const { lastInsertRowid } = this.#service.db
      .prepare(
        `INSERT INTO vacation_balances (vacation_balance_id, staff_id, vacation_setting_id, staff_approval_id, balance_type,
           hours, reason, issued_by, issuing_time, start_date, end_date)
         VALUES (@id, @staff_id, @vacation_setting_id, @staff_approval_id, @balance_type, @hours, @reason, @issued_by,
           @issuing_time, @start_date, @end_date)`,
      )
      .run({
        id: null,
        staff_approval_id: 0,
        issuing_time: this.#service.clock.stamp(),
        ...entry,
        end_date: dayOrNever(entry.end_date),
        staff_id,
        vacation_setting_id,
      })
    return Number(lastInsertRowid)
  }
}

/** A grant of which some hours can be used for longer. */
function partsOf(
  { vacation_balance_id, hours, start_date, end_date }: Grant,
  kept: readonly Kept[],
): Grant[] {
  const longer = kept.filter((one) => one.vacation_balance_id === vacation_balance_id)
  return [
    { vacation_balance_id, start_date, end_date, hours: Math.max(0, hours - sumOf(longer)) },
    ...longer.map((one) => ({ vacation_balance_id, start_date, end_date: one.until, hours: one.hours })),
  ]
}
const isSame = (one: Grant, other: Grant) =>
  one.vacation_balance_id === other.vacation_balance_id && one.end_date === other.end_date
