import { refuse, type Service } from '../../frame.ts'
import { dayBefore } from '../../ground/days.ts'
import { countFrom } from '../../numbers.ts'
import type { People, Staff } from '../../people/directory.ts'
import type { Attendance } from '../attendance.ts'
import {
  type DatedDuration,
  type Duration,
  type Half,
  halvesByDay,
  halvesOn,
  HOURS_A_DAY,
  momentAt,
  totalOf,
  workedByDay,
} from '../calendar.ts'
import { Balances } from './balances.ts'
import { storeTakes } from './takes-step.ts'
import { inUnit, isInHours, type LeaveKind, LeaveUnit, UNIT_NAMES, unitName, USUAL_KINDS } from './kinds.ts'

/** How the form calls the other half of a day. */
export const AFTERNOON = '2'

/** When a leave begins and ends, as the form sends it. */
export interface LeavePeriod {
  start_time: string
  end_time: string
  /** "2" is the afternoon, anything else the morning; of half days only. */
  start_action: string
  end_action: string
}

/** Kinds of leave, how long a leave is, and what it takes from the balance. */
export class Leaves {
  readonly #service: Service
  readonly #people: People
  readonly #attendance: Attendance
  readonly balances: Balances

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
      // People can grant and deduct as well. A deduction uses up grants like a request, and their numbers never meet.
      `ALTER TABLE vacation_balances ADD COLUMN balance_type INTEGER NOT NULL DEFAULT 1;
      ALTER TABLE vacation_balances ADD COLUMN issued_by INTEGER NOT NULL DEFAULT 0;
      ALTER TABLE vacation_uses RENAME COLUMN staff_approval_id TO used_by`,
      `ALTER TABLE vacation_settings ADD COLUMN paid INTEGER NOT NULL DEFAULT 1;
      UPDATE vacation_settings SET paid = 0 WHERE vacation_name = '事假'`,
      () => storeTakes(service),
      // What its overtime comes to, where more than that had been taken when it became less.
      'ALTER TABLE vacation_balances ADD COLUMN brings REAL',
      // What was given by mistake is taken back itself.
      `ALTER TABLE vacation_takes ADD COLUMN undoes INTEGER NOT NULL DEFAULT 0;
      DROP INDEX vacation_takes_of;
      CREATE INDEX vacation_takes_of ON vacation_takes (staff_id, vacation_setting_id, date, hours, undoes)`,
    ])
    countFrom(service.db, 'vacation_settings', 'vacation_settings')
    countFrom(service.db, 'vacation_balances', 'vacation_balances')
    this.balances = new Balances(service, people)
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
         natural_days, paid, sex, vacation_balance_rules_cn)
       VALUES (@customer_id, @vacation_name, @vacation_unit, @set_leave_balance, @yearly, @from_overtime, @natural_days, @paid,
         @sex, @vacation_balance_rules_cn)`,
    )
    USUAL_KINDS.forEach((one) => add.run({ ...one, customer_id }))
    return all.all(customer_id)
  }

  kind = (customer_id: number, vacation_setting_id: number) =>
    this.kinds(customer_id).find((one) => one.vacation_setting_id === vacation_setting_id)

  /** Those of which people have only so much. */
  withBalance = (customer_id: number) => this.kinds(customer_id).filter((kind) => kind.set_leave_balance)

  kindsFor(staff: Staff): LeaveKind[] {
    const sex = this.#people.sexOf(staff)
    return this.kinds(staff.customer_id).filter((kind) => !kind.sex || !sex || kind.sex === sex)
  }

  /** Every kind that the person may take, with what is left of it today. */
  offered(staff: Staff) {
    return this.kindsFor(staff).map((kind) => ({
      vacation_setting_id: kind.vacation_setting_id,
      vacation_name: kind.vacation_name,
      vacation_unit: kind.vacation_unit,
      vacation_unit_cn: UNIT_NAMES[kind.vacation_unit],
      set_leave_balance: kind.set_leave_balance,
      surplus: kind.set_leave_balance ? inUnit(kind, this.balances.left(staff, kind)) : 0,
      surplus_cn: unitName(kind),
      vacation_balance_rules_cn: kind.vacation_balance_rules_cn,
    }))
  }

  /** How long a leave of this kind is; refuses one that ends before it begins or falls on free days only. */
  measure(staff: Staff, kind: LeaveKind, period: LeavePeriod): Duration {
    const [start, end] = edgesOf(kind, period)
    const mark = ({ date, half }: Edge) => date + (half === 'afternoon' ? 'b' : 'a')
    if (mark(end) < mark(start)) refuse('结束时间不能早于开始时间')
    const duration = this.lengthOf(staff, kind, period)
    if (!duration.hour) refuse('所选时间内没有工作时间，无需请假')
    return duration
  }
  /** The same for one that was asked for, whatever has been planned since. */
  lengthOf = (staff: Staff, kind: LeaveKind, period: LeavePeriod) => totalOf(this.#days(staff, kind, period))

  /** By what the person would have to do. */
  #days(staff: Staff, kind: LeaveKind, period: LeavePeriod): DatedDuration[] {
    const days = this.#attendance.expectedDays(staff)
    if (isInHours(kind)) return [...workedByDay(days, period.start_time, period.end_time)]
    const [start, end] = edgesOf(kind, period)
    return [...halvesByDay(days, start, end, { natural: kind.natural_days === 1 })]
  }
  #hours = (staff: Staff, kind: LeaveKind, period: LeavePeriod) =>
    this.#days(staff, kind, period).map(({ date, hour, day }) => ({
      date,
      hours: isInHours(kind) ? hour : day * HOURS_A_DAY,
    }))

  /** From when to when he is away: a day, or half of it, begins and ends with the work, and a free one at midnight. */
  times(staff: Staff, kind: LeaveKind, period: LeavePeriod) {
    if (isInHours(kind)) return { start_time: period.start_time, end_time: period.end_time }
    const days = this.#attendance.expectedDays(staff)
    const [start, end] = edgesOf(kind, period)
    const at = ({ date, half }: Edge, otherwise: Half, side: 0 | 1) =>
      momentAt(date, halvesOn(days(date))[half ?? otherwise][side])
    const [begins, end_time] = [at(start, 'morning', 0), at(end, 'afternoon', 1)]
    // Who has worked through the night before is there until its end.
    const before = dayBefore(start.date)
    const { work } = days(before)
    const night = work.length ? momentAt(before, work.at(-1)![1]) : ''
    return { start_time: night > begins && night < end_time ? night : begins, end_time }
  }

  /** A request uses up its time as soon as it is made; refuses when the balance is too small. */
  take(staff_approval_id: number, staff: Staff, kind: LeaveKind, period: LeavePeriod) {
    if (kind.set_leave_balance)
      this.balances.take(staff_approval_id, staff, kind, this.#hours(staff, kind, period))
  }

  /** His days have been planned otherwise since. What he has to work now was free before, so there may be too little left. */
  takeAnew(staff_approval_id: number, staff: Staff, kind: LeaveKind, period: LeavePeriod) {
    if (kind.set_leave_balance)
      this.balances.takeAnew(staff_approval_id, staff, kind, this.#hours(staff, kind, period))
  }

  /** How many hours of what an overtime has brought are in use. */
  takenFor(staff_approval_id: number, staff: Staff) {
    const kind = this.kinds(staff.customer_id).find((one) => one.from_overtime)
    return kind ? this.balances.takenFor(staff_approval_id, staff, kind) : 0
  }

  /** It doesn't come to pass. */
  release(staff_approval_id: number, staff: Staff) {
    const kind = this.kind(staff.customer_id, this.balances.kindTaken(staff_approval_id) ?? 0)
    if (kind) this.balances.release(staff_approval_id, staff, kind)
  }
}

interface Edge {
  date: string
  /** Of half days only. */
  half?: Half
}
function edgesOf({ vacation_unit }: LeaveKind, period: LeavePeriod): [start: Edge, end: Edge] {
  const edge = (time: string, action: string): Edge => {
    if (vacation_unit === LeaveUnit.hour) return { date: time.slice(0, 16) }
    const date = time.slice(0, 10)
    return vacation_unit === LeaveUnit.day
      ? { date }
      : { date, half: action === AFTERNOON ? 'afternoon' : 'morning' }
  }
  return [edge(period.start_time, period.start_action), edge(period.end_time, period.end_action)]
}
