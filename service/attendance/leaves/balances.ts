import { type Member, refuse, type Service } from '../../frame.ts'
import { type Paging, selectPage } from '../../ground/pages.ts'
import type { Staff } from '../../people/directory.ts'
import { HOURS_A_DAY, rounded } from '../calendar.ts'
import { hoursInWords, type LeaveKind } from './kinds.ts'

export const BalanceType = { addition: 1, deduction: 2 } as const
export const BALANCE_TYPES = { 1: '增加', 2: '减少' }

/** Nobody is given more at once; a slip of the keyboard is caught here. */
export const MOST = 10_000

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
  /** Empty without an end. */
  end_date: string
  /** Hours of a grant that are gone. */
  used: number
  /** 0 for what has ended, also of what was deducted, and for what only a request decides. */
  can_edit: number
}
const ENTRY = `vacation_balance_id, staff_id, vacation_setting_id, staff_approval_id, balance_type, hours, reason, issued_by,
  issuing_time, start_date, iif(end_date = '${NEVER}', '', end_date) AS end_date,
  (SELECT round(IFNULL(sum(u.hours), 0), 2) FROM vacation_uses u
     WHERE u.vacation_balance_id = b.vacation_balance_id) AS used,
  staff_approval_id = 0 AND @today <= iif(balance_type = ${BalanceType.addition}, end_date,
    (SELECT min(g.end_date) FROM vacation_uses u JOIN vacation_balances g USING (vacation_balance_id)
       WHERE u.used_by = b.vacation_balance_id)) AS can_edit`

interface Grant {
  vacation_balance_id: number
  /** Hours that are left of it. */
  left: number
}
interface Given {
  hours: number
  reason: string
  end_date: string
}

/**
 * What people have left of their leave.
 *
 * A balance is a list of grants, in working hours, each with the days on which it can be used. Requests and deductions use
 * up those that end first, and give back to the same ones when they don't come to pass.
 */
export class Balances {
  readonly #service: Service

  constructor(service: Service) {
    this.#service = service
  }

  /** Hours that the person has left for a leave on that day. */
  left(staff: Staff, kind: LeaveKind, date = this.#today) {
    this.#service.news.read(staff.customer_id, 'vacation_balances', staff.staff_id)
    return sumOf(this.#usable(staff, kind, date))
  }

  /** Grants and deductions, the newest first. */
  entries({ staff_id }: Staff, { vacation_setting_id }: LeaveKind, paging: Paging) {
    return selectPage<Entry>(
      this.#service.db,
      {
        rows: ENTRY,
        from: 'vacation_balances b WHERE staff_id = @staff_id AND vacation_setting_id = @vacation_setting_id',
        order: 'issuing_time DESC, vacation_balance_id DESC',
      },
      { staff_id, vacation_setting_id, today: this.#today },
      paging,
    )
  }
  entry = (vacation_balance_id: number) =>
    this.#service.db
      .prepare<[object], Entry>(`SELECT ${ENTRY} FROM vacation_balances b WHERE vacation_balance_id = @id`)
      .get({ id: vacation_balance_id, today: this.#today })

  /** What the rules give. */
  grant(staff: Staff, kind: LeaveKind, grant: Given & { start_date: string; staff_approval_id?: number }) {
    this.#insert(staff, kind, { ...grant, balance_type: BalanceType.addition, issued_by: 0 })
    this.#tell(staff)
  }

  /** What somebody grants or deducts. */
  add(
    { staff_id: issued_by }: Pick<Member, 'staff_id'>,
    staff: Staff,
    kind: LeaveKind,
    { balance_type, ...given }: Given & { balance_type: number; start_date?: string },
  ) {
    if (!kind.set_leave_balance) refuse(`${kind.vacation_name}未设置余额规则`)
    const isAddition = balance_type === BalanceType.addition
    const end_date = isAddition ? this.#checkEnd(given.end_date) : ''
    const start_date = given.start_date || this.#today
    const id = this.#insert(staff, kind, { ...given, start_date, end_date, balance_type, issued_by })
    if (!isAddition) this.use(id, staff, kind, given.hours)
    this.#tell(staff)
  }

  change(entry: Entry, staff: Staff, kind: LeaveKind, { hours, reason, end_date }: Given) {
    const { vacation_balance_id: id, balance_type, used } = entry
    if (!entry.can_edit) refuse('该记录不能调整')
    if (balance_type === BalanceType.deduction) {
      this.giveBack(id, staff)
      this.use(id, staff, kind, hours)
    } else if (hours < used) refuse(`已使用${hoursInWords(kind, used)}，不能少于已使用的数量`)
    this.#service.db
      .prepare(
        'UPDATE vacation_balances SET hours = ?, reason = ?, end_date = ? WHERE vacation_balance_id = ?',
      )
      .run(
        hours,
        reason,
        dayOrNever(balance_type === BalanceType.addition ? this.#checkEnd(end_date) : ''),
        id,
      )
    this.#tell(staff)
  }

  /** Grants or deducts what is missing to that many hours; false when there is nothing to do. */
  bringTo(me: Pick<Member, 'staff_id'>, staff: Staff, kind: LeaveKind, { hours, ...given }: Given): boolean {
    const missing = rounded(hours - this.left(staff, kind))
    if (!missing) return false
    const balance_type = missing > 0 ? BalanceType.addition : BalanceType.deduction
    this.add(me, staff, kind, { ...given, balance_type, hours: Math.abs(missing) })
    return true
  }

  /** A request or deduction uses up time that is there on that day; refuses when it is too little. */
  use(used_by: number, staff: Staff, kind: LeaveKind, hours: number, date = this.#today) {
    const usable = this.#usable(staff, kind, date)
    const left = sumOf(usable)
    if (left < hours) refuse(`${kind.vacation_name}余额不足，剩余${hoursInWords(kind, left)}`)
    const use = this.#service.db.prepare('INSERT INTO vacation_uses VALUES (?, ?, ?)')
    let open = hours
    for (const grant of usable) {
      if (open <= 0) break
      const taken = Math.min(open, grant.left)
      use.run(used_by, grant.vacation_balance_id, taken)
      open = rounded(open - taken)
    }
    this.#tell(staff)
  }

  /** How many hours a request has used up. */
  usedBy = (used_by: number) =>
    this.#service.db
      .prepare<[number], number>(
        'SELECT round(IFNULL(sum(hours), 0), 2) FROM vacation_uses WHERE used_by = ?',
      )
      .pluck()
      .get(used_by)!

  /** It does not come to pass. */
  giveBack(used_by: number, staff: Staff) {
    this.#service.db.prepare('DELETE FROM vacation_uses WHERE used_by = ?').run(used_by)
    this.#tell(staff)
  }

  /** How many hours of what was granted for overtime people have asked to be free. */
  takenFor = (staff_approval_id: number) =>
    this.#service.db
      .prepare<[number], number>(
        `SELECT round(IFNULL(sum(u.hours), 0), 2) FROM vacation_balances b
           JOIN vacation_uses u USING (vacation_balance_id) JOIN approvals a ON a.staff_approval_id = used_by
         WHERE b.staff_approval_id = ?`,
      )
      .pluck()
      .get(staff_approval_id)!

  /** The overtime for which it was granted didn't take place. What somebody has deducted of it stays so; the rest is gone. */
  takeBack(staff_approval_id: number, staff: Staff) {
    this.#service.db
      .prepare(
        `UPDATE vacation_balances SET hours = (SELECT IFNULL(sum(hours), 0) FROM vacation_uses u
           WHERE u.vacation_balance_id = vacation_balances.vacation_balance_id)
         WHERE staff_approval_id = ?`,
      )
      .run(staff_approval_id)
    this.#tell(staff)
  }

  get #today() {
    return this.#service.clock.today()
  }
  #tell = ({ customer_id, staff_id }: Staff) =>
    this.#service.news.changed(customer_id, 'vacation_balances', staff_id)
  #checkEnd = (date: string) => (date && date < this.#today ? refuse('过期日期不能早于今天') : date)

  #usable(staff: Staff, kind: LeaveKind, date: string): Grant[] {
    if (kind.yearly) this.#grantYears(staff, kind)
    return this.#service.db
      .prepare<[number, number, string], Grant>(
        `SELECT vacation_balance_id, round(hours - (SELECT IFNULL(sum(hours), 0) FROM vacation_uses u
             WHERE u.vacation_balance_id = b.vacation_balance_id), 2) AS left
         FROM vacation_balances b
         WHERE staff_id = ? AND vacation_setting_id = ? AND ? BETWEEN start_date AND end_date
           AND balance_type = ${BalanceType.addition} AND left > 0
         ORDER BY end_date, vacation_balance_id`,
      )
      .all(staff.staff_id, kind.vacation_setting_id, date)
  }

  /**
   * Five days after the first year in the company, one more for each further year, fifteen at most. Nobody has to
   * look at his balance for that: until it ends, last year's leave is granted as well, unless somebody was entered
   * since. Then nobody knows what he had taken of it.
   */
  #grantYears(staff: Staff, kind: LeaveKind) {
    const today = this.#today
    const given = this.#service.db.prepare(
      `SELECT 1 FROM vacation_balances
       WHERE staff_id = ? AND vacation_setting_id = ? AND start_date = ? AND issued_by = 0`,
    )
    for (const year of [Number(today.slice(0, 4)) - 1, Number(today.slice(0, 4))]) {
      const years = year - Number(staff.entry_date.slice(0, 4))
      const start_date = `${year}-01-01`
      const end_date = `${year + 1}-03-31`
      const isKnown = Number(staff.entered.slice(0, 4)) <= year
      if (!isKnown || years < 1 || years > 100 || end_date < today) continue
      if (given.get(staff.staff_id, kind.vacation_setting_id, start_date)) continue
      this.#insert(staff, kind, {
        hours: Math.min(15, 4 + years) * HOURS_A_DAY,
        reason: `${year}年度${kind.vacation_name}`,
        issuing_time: `${start_date} 00:00:00`,
        start_date,
        end_date,
        balance_type: BalanceType.addition,
        issued_by: 0,
      })
    }
  }

  #insert(
    { staff_id }: Staff,
    { vacation_setting_id }: LeaveKind,
    entry: Pick<Entry, 'hours' | 'reason' | 'start_date' | 'end_date' | 'balance_type' | 'issued_by'> & {
      staff_approval_id?: number
      issuing_time?: string
    },
  ): number {
    const { lastInsertRowid } = this.#service.db
      .prepare(
        `INSERT INTO vacation_balances (staff_id, vacation_setting_id, staff_approval_id, balance_type, hours, reason,
           issued_by, issuing_time, start_date, end_date)
         VALUES (@staff_id, @vacation_setting_id, @staff_approval_id, @balance_type, @hours, @reason, @issued_by,
           @issuing_time, @start_date, @end_date)`,
      )
      .run({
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

const sumOf = (grants: Grant[]) => rounded(grants.reduce((sum, { left }) => sum + left, 0))
