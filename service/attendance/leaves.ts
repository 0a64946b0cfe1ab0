import { refuse, type Service } from '../frame.ts'
import { countFrom } from '../numbers.ts'
import type { People, Staff } from '../people/directory.ts'
import type { Attendance } from './attendance.ts'
import { daysBetween, type Duration, type Half, HOURS_A_DAY, workedBetween } from './calendar.ts'

export const LeaveUnit = { day: 1, hour: 2, halfDay: 3 } as const
export type LeaveUnit = (typeof LeaveUnit)[keyof typeof LeaveUnit]
const UNIT_NAMES: Record<LeaveUnit, string> = { 1: '按天', 2: '按小时', 3: '按半天' }

/** A kind of leave that a company grants. */
export interface LeaveKind {
  vacation_setting_id: number
  customer_id: number
  vacation_name: string
  vacation_unit: LeaveUnit
  /** 1: people have a balance, and can't take more than it holds. */
  set_leave_balance: number
  /** 1: the balance grows with every year in the company. */
  yearly: number
  /** 1: the balance grows with overtime. */
  from_overtime: number
  /** 1: weekends and holidays count as well. */
  natural_days: number
  /** 1 and 2 are open to men and women only. */
  sex: number
  vacation_balance_rules_cn: string
}

/** When a leave begins and ends, as the form sends it. */
export interface Stretch {
  start_time: string
  end_time: string
  /** "2" is the afternoon, anything else the morning; of half days only. */
  start_action: string
  end_action: string
}

type Seed = Omit<LeaveKind, 'vacation_setting_id' | 'customer_id'>
const leave = (
  vacation_name: string,
  vacation_unit: LeaveUnit,
  vacation_balance_rules_cn: string,
  more: Partial<Seed> = {},
): Seed => ({
  vacation_name,
  vacation_unit,
  vacation_balance_rules_cn,
  set_leave_balance: 0,
  yearly: 0,
  from_overtime: 0,
  natural_days: 0,
  sex: 0,
  ...more,
})

/** What a company grants until it decides otherwise. */
const USUAL: Seed[] = [
  leave('年假', LeaveUnit.halfDay, '每年发放，次年3月底前有效', { set_leave_balance: 1, yearly: 1 }),
  leave('调休', LeaveUnit.hour, '由加班时长折算', { set_leave_balance: 1, from_overtime: 1 }),
  leave('事假', LeaveUnit.hour, '不限余额'),
  leave('病假', LeaveUnit.halfDay, '不限余额，需附证明'),
  leave('婚假', LeaveUnit.day, '按自然日计算', { natural_days: 1 }),
  leave('产假', LeaveUnit.day, '按自然日计算', { natural_days: 1, sex: 2 }),
  leave('陪产假', LeaveUnit.day, '按自然日计算', { natural_days: 1, sex: 1 }),
  leave('丧假', LeaveUnit.day, '不限余额'),
]

interface Grant {
  vacation_balance_id: number
  /** Hours that are left of it. */
  left: number
}

/**
 * Kinds of leave and what people have left of them.
 *
 * A balance is a list of grants, in working hours, each with the days on which it can be used. A leave uses
 * up those that end first, and gives back to the same ones when it does not take place.
 */
export class Leaves {
  readonly #service: Service
  readonly #people: People
  readonly #attendance: Attendance

  constructor(service: Service, people: People, attendance: Attendance) {
    this.#service = service
    this.#people = people
    this.#attendance = attendance
    service.steps('leaves', [
      `CREATE TABLE IF NOT EXISTS vacation_settings (
        vacation_setting_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies,
        vacation_name TEXT NOT NULL, vacation_unit INTEGER NOT NULL, set_leave_balance INTEGER NOT NULL,
        yearly INTEGER NOT NULL, from_overtime INTEGER NOT NULL, natural_days INTEGER NOT NULL, sex INTEGER NOT NULL,
        vacation_balance_rules_cn TEXT NOT NULL);
      CREATE INDEX IF NOT EXISTS vacation_settings_of ON vacation_settings (customer_id);
      CREATE TABLE IF NOT EXISTS vacation_balances (
        vacation_balance_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL REFERENCES staff,
        vacation_setting_id INTEGER NOT NULL REFERENCES vacation_settings,
        staff_approval_id INTEGER NOT NULL DEFAULT 0, hours REAL NOT NULL, reason TEXT NOT NULL, issuing_time TEXT NOT NULL, start_date TEXT NOT NULL, end_date TEXT NOT NULL);
      CREATE INDEX IF NOT EXISTS vacation_balances_of ON vacation_balances (staff_id, vacation_setting_id);
      CREATE INDEX IF NOT EXISTS vacation_balances_by ON vacation_balances (staff_approval_id)
        WHERE staff_approval_id > 0;
      CREATE TABLE IF NOT EXISTS vacation_uses (
        staff_approval_id INTEGER NOT NULL, vacation_balance_id INTEGER NOT NULL REFERENCES vacation_balances,
        hours REAL NOT NULL, PRIMARY KEY (staff_approval_id, vacation_balance_id)) WITHOUT ROWID;
      CREATE INDEX IF NOT EXISTS vacation_uses_of ON vacation_uses (vacation_balance_id);`,
    ])
    countFrom(service.db, 'vacation_settings', 'vacation_settings')
    countFrom(service.db, 'vacation_balances', 'vacation_balances')
  }

  /** How often something is wrong with the person's records of a month; set by the module that keeps them. */
  anomalies: (staff_id: number, month: string) => number = () => 0

  kinds(customer_id: number): LeaveKind[] {
    const { db } = this.#service
    const all = db.prepare<[number], LeaveKind>(
      'SELECT * FROM vacation_settings WHERE customer_id = ? ORDER BY vacation_setting_id',
    )
    const found = all.all(customer_id)
    if (found.length) return found
    const add = db.prepare(
      `INSERT INTO vacation_settings (customer_id, vacation_name, vacation_unit, set_leave_balance, yearly, from_overtime,
         natural_days, sex, vacation_balance_rules_cn)
       VALUES (@customer_id, @vacation_name, @vacation_unit, @set_leave_balance, @yearly, @from_overtime, @natural_days, @sex,
         @vacation_balance_rules_cn)`,
    )
    USUAL.forEach((one) => add.run({ ...one, customer_id }))
    return all.all(customer_id)
  }

  kindsFor(staff: Staff): LeaveKind[] {
    const { sex } = this.#people.account(staff.staff_account_id)!
    return this.kinds(staff.customer_id).filter((kind) => !kind.sex || kind.sex === sex)
  }

  /** Every kind that the person may take, with what is left of it today. */
  offered(staff: Staff) {
    return this.kindsFor(staff).map((kind) => {
      const inHours = kind.vacation_unit === LeaveUnit.hour
      return {
        vacation_setting_id: kind.vacation_setting_id,
        vacation_name: kind.vacation_name,
        vacation_unit: kind.vacation_unit,
        vacation_unit_cn: UNIT_NAMES[kind.vacation_unit],
        set_leave_balance: kind.set_leave_balance,
        surplus: kind.set_leave_balance ? this.inUnit(kind, this.left(staff, kind)) : 0,
        surplus_cn: inHours ? '小时' : '天',
        vacation_balance_rules_cn: kind.vacation_balance_rules_cn,
      }
    })
  }

  inUnit(kind: LeaveKind, hours: number) {
    const value = kind.vacation_unit === LeaveUnit.hour ? hours : hours / HOURS_A_DAY
    return Math.round(value * 100) / 100
  }

  /**
   * How long a leave of this kind is by what the person would have to do; refuses one that ends before it begins or falls
   * on free days only.
   */
  measure(
    staff: Staff,
    kind: LeaveKind,
    { start_time, end_time, start_action, end_action }: Stretch,
  ): Duration {
    const days = this.#attendance.days(staff)
    const inHours = kind.vacation_unit === LeaveUnit.hour
    const side = (time: string, action: string) => {
      const half: Half | undefined =
        kind.vacation_unit !== LeaveUnit.halfDay ? undefined : action === '2' ? 'afternoon' : 'morning'
      return { date: time, half, mark: time.slice(0, inHours ? 16 : 10) + (half === 'afternoon' ? 'b' : 'a') }
    }
    const start = side(start_time, start_action)
    const end = side(end_time, end_action)
    if (end.mark < start.mark) refuse('结束时间不能早于开始时间')
    const duration = inHours
      ? workedBetween(days, start_time, end_time)
      : daysBetween(days, start, end, { natural: kind.natural_days === 1 })
    if (!duration.hour) refuse('所选时间内没有工作时间，无需请假')
    return duration
  }

  grant(
    staff_id: number,
    { vacation_setting_id }: LeaveKind,
    grant: {
      hours: number
      reason: string
      start_date: string
      end_date: string
      /** The overtime that it comes from. */
      staff_approval_id?: number
    },
  ) {
    this.#service.db
      .prepare(
        `INSERT INTO vacation_balances (staff_id, vacation_setting_id, staff_approval_id, hours, reason, issuing_time,
           start_date, end_date)
         VALUES (@staff_id, @vacation_setting_id, @staff_approval_id, @hours, @reason, @issuing_time, @start_date,
           @end_date)`,
      )
      .run({
        staff_approval_id: 0,
        ...grant,
        staff_id,
        vacation_setting_id,
        issuing_time: this.#service.clock.stamp(),
      })
  }

  /** Hours that the person has left for a leave on that day. */
  left(staff: Staff, kind: LeaveKind, date = this.#service.clock.today()) {
    return this.#usable(staff, kind, date).reduce((sum, grant) => sum + grant.left, 0)
  }

  #usable(staff: Staff, kind: LeaveKind, date: string): Grant[] {
    if (kind.yearly) this.#grantYears(staff, kind)
    return this.#service.db
      .prepare<[number, number, string], Grant>(
        `SELECT vacation_balance_id, hours - (SELECT IFNULL(sum(hours), 0) FROM vacation_uses u
             WHERE u.vacation_balance_id = b.vacation_balance_id) AS left
         FROM vacation_balances b
         WHERE staff_id = ? AND vacation_setting_id = ? AND ? BETWEEN start_date AND end_date AND left > 0
         ORDER BY end_date, vacation_balance_id`,
      )
      .all(staff.staff_id, kind.vacation_setting_id, date)
  }

  /**
   * Five days after the first year in the company, one more for each further year, fifteen at most. Nobody has to
   * look at his balance for that: until it ends, last year's leave is granted as well.
   */
  #grantYears(staff: Staff, kind: LeaveKind) {
    const today = this.#service.clock.today()
    const given = this.#service.db.prepare(
      'SELECT 1 FROM vacation_balances WHERE staff_id = ? AND vacation_setting_id = ? AND start_date = ?',
    )
    for (const year of [Number(today.slice(0, 4)) - 1, Number(today.slice(0, 4))]) {
      const years = year - Number(staff.entry_date.slice(0, 4))
      const start_date = `${year}-01-01`
      const end_date = `${year + 1}-03-31`
      if (years < 1 || years > 100 || end_date < today) continue
      if (given.get(staff.staff_id, kind.vacation_setting_id, start_date)) continue
      this.grant(staff.staff_id, kind, {
        hours: Math.min(15, 4 + years) * HOURS_A_DAY,
        reason: `${year}年度${kind.vacation_name}`,
        start_date,
        end_date,
      })
    }
  }

  /** Overtime can be taken as time off within half a year. */
  grantForOvertime(staff_approval_id: number, staff: Staff, hours: number) {
    const kind = this.kinds(staff.customer_id).find((one) => one.from_overtime)
    if (!kind) return
    const today = this.#service.clock.today()
    const end = new Date(`${today}T00:00:00Z`)
    end.setUTCMonth(end.getUTCMonth() + 6)
    const reason = '加班折算调休'
    const end_date = end.toISOString().slice(0, 10)
    this.grant(staff.staff_id, kind, { hours, reason, start_date: today, end_date, staff_approval_id })
  }

  /** What has been taken of it stays taken; the rest is gone. */
  takeBackForOvertime = (staff_approval_id: number) =>
    void this.#service.db
      .prepare(
        `UPDATE vacation_balances SET hours = (SELECT IFNULL(sum(hours), 0) FROM vacation_uses u
           WHERE u.vacation_balance_id = vacation_balances.vacation_balance_id)
         WHERE staff_approval_id = ?`,
      )
      .run(staff_approval_id)

  /** A request uses up its time as soon as it is made; refuses when the balance is too small. */
  take(staff_approval_id: number, staff: Staff, kind: LeaveKind, { hour, day }: Duration, date: string) {
    if (!kind.set_leave_balance) return
    const hours = kind.vacation_unit === LeaveUnit.hour ? hour : day * HOURS_A_DAY
    const usable = this.#usable(staff, kind, date.slice(0, 10))
    const left = usable.reduce((sum, grant) => sum + grant.left, 0)
    if (left < hours) {
      const unit = kind.vacation_unit === LeaveUnit.hour ? '小时' : '天'
      refuse(`${kind.vacation_name}余额不足，剩余${this.inUnit(kind, left)}${unit}`)
    }
    const use = this.#service.db.prepare('INSERT INTO vacation_uses VALUES (?, ?, ?)')
    let open = hours
    for (const grant of usable) {
      if (open <= 0) break
      const taken = Math.min(open, grant.left)
      use.run(staff_approval_id, grant.vacation_balance_id, taken)
      open -= taken
    }
  }

  /** The leave does not take place. */
  giveBack = (staff_approval_id: number) =>
    void this.#service.db
      .prepare('DELETE FROM vacation_uses WHERE staff_approval_id = ?')
      .run(staff_approval_id)
}
