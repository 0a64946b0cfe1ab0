import { refuse } from '../../frame.ts'
import { datesBetween, dayAfter, endOfNextMonth, monthDay } from '../../ground/days.ts'
import type { House } from '../../house.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import type { AttendanceGroups } from '../groups/groups.ts'
import { AttendanceType, DayType, ROSTERS, type ScheduledDay, scheduledDay } from '../groups/groups-plans.ts'
import type { PaintedDay } from '../lines/lines-day.ts'

/** A day that people agree to change: as it is planned when they ask for it, and as it is to be. */
export interface AgreedDay {
  staff_id: number
  date: string
  was: ScheduledDay
  becomes: ScheduledDay
}
interface DayOfRoster {
  staff_id: number
  date: string
  day: ScheduledDay
}
/** One free day is like another. */
const isSame = (one: ScheduledDay, other: ScheduledDay) =>
  one.shift_setting_id === other.shift_setting_id &&
  JSON.stringify(one.painted) === JSON.stringify(other.painted)

/** Who works which shift on a day, where a company plans them. */
export function openShifts({ service, people }: Pick<House, 'service' | 'people'>, groups: AttendanceGroups) {
  const { db, news } = service
  service.steps('shifts', [
    `CREATE TABLE scheduled_staff (staff_id INTEGER PRIMARY KEY);
     CREATE TABLE changed_shifts (
       changed_shift_id INTEGER PRIMARY KEY, staff_approval_id INTEGER NOT NULL, staff_id INTEGER NOT NULL,
       date TEXT NOT NULL, shift_setting_id INTEGER NOT NULL);
     CREATE INDEX changed_shifts_on ON changed_shifts (staff_id, date)`,
    // Those who answer customers work in turns.
    () => {
      const add = db.prepare('INSERT INTO scheduled_staff VALUES (?)')
      for (const staff of people.everybody()) if (staff.depart_name === '客户服务部') add.run(staff.staff_id)
    },
    // Their group says so now.
    'DROP TABLE scheduled_staff',
    // Rosters say more of a free day; what they have belongs to no request.
    `ALTER TABLE changed_shifts ADD COLUMN shift_type_by_day INTEGER NOT NULL DEFAULT ${DayType.rest};
     ALTER TABLE changed_shifts ADD COLUMN work_day INTEGER NOT NULL DEFAULT 0;
     UPDATE changed_shifts SET shift_type_by_day = ${DayType.shift} WHERE shift_setting_id > 0`,
    'ALTER TABLE changed_shifts ADD COLUMN painted TEXT',
    // They belong to the plan of the group in which he attended then.
    `ALTER TABLE changed_shifts ADD COLUMN attendance_group_id INTEGER NOT NULL DEFAULT 0;
     UPDATE changed_shifts SET attendance_group_id = ifnull((SELECT attendance_group_id FROM attendance_members m
       WHERE m.staff_id = changed_shifts.staff_id AND from_date <= date ORDER BY from_date DESC LIMIT 1), 0)`,
    `CREATE INDEX changed_shifts_by ON changed_shifts (staff_approval_id) WHERE staff_approval_id <> 0;
     CREATE INDEX changed_shifts_to ON changed_shifts (shift_setting_id, date)`,
  ])

  type ChangedDay = Omit<ScheduledDay, 'painted'> & {
    staff_approval_id: number
    staff_id: number
    date: string
    attendance_group_id: number
    painted: string | null
  }
  const dayOf = ({ shift_setting_id, shift_type_by_day, work_day, painted }: ChangedDay): ScheduledDay => ({
    ...{ shift_setting_id, shift_type_by_day, work_day },
    ...(painted && { painted: JSON.parse(painted) as PaintedDay }),
  })
  /** The last word counts, be it the roster's or an approved request's. */
  const lastChange = (staff_id: number, date: string, attendance_group_id: number) =>
    db
      .prepare<[number, string, number], ChangedDay>(
        `SELECT * FROM changed_shifts WHERE staff_id = ? AND date = ? AND attendance_group_id = ?
         ORDER BY changed_shift_id DESC LIMIT 1`,
      )
      .get(staff_id, date, attendance_group_id)
  groups.changedDays = (staff_id, month) => {
    const changes = db
      .prepare<[number, string, string], ChangedDay & { attendance_group_id: number }>(
        `SELECT * FROM changed_shifts WHERE staff_id = ? AND date BETWEEN ? AND ? ORDER BY changed_shift_id`,
      )
      .all(staff_id, `${month}-01`, `${month}-31`)
    return new Map(changes.map((one) => [`${one.date} ${one.attendance_group_id}`, dayOf(one)]))
  }
  const planned = (staff: Staff, date: string) => groups.plans(staff).scheduled(staff.staff_id, date)

  const agreed = (staff: Staff, date: string, becomes: ScheduledDay): AgreedDay => ({
    staff_id: staff.staff_id,
    ...{ date, was: planned(staff, date), becomes },
  })

  /** All at once: a roster has a hundred thousand days, and who has asked for leave on them is looked up each time. */
  function changed(days: readonly { staff_id: number; date: string }[]) {
    const [one] = days
    if (!one) return
    news.changed(people.staff(one.staff_id)!.customer_id, ROSTERS)
    const dates = days.map(({ date }) => date).toSorted()
    groups.replanned.tell([...new Set(days.map(({ staff_id }) => staff_id))], dates[0]!, dates.at(-1))
  }
  /** What was agreed on, or taken back, late: who has a shift then comes and leaves by the one that he has now. */
  function workedAnew(days: readonly { staff_id: number; date: string }[]) {
    for (const { staff_id, date } of days)
      if (date < service.clock.today() && groups.plans(people.staff(staff_id)!).on(staff_id, date).minutes)
        groups.changedSince.tell(staff_id, date, dayAfter(date))
  }
  /** Sets days in the groups in which people attend then: by the roster, which has one word for each, or by a request. */
  function write(staff_approval_id: number, days: readonly DayOfRoster[]) {
    const [one] = days
    if (!one) return
    const plans = groups.plans(people.staff(one.staff_id)!)
    const replace = db.prepare(
      `DELETE FROM changed_shifts WHERE staff_approval_id = 0 AND staff_id = @staff_id AND date = @date
         AND attendance_group_id = @attendance_group_id`,
    )
    const add = db.prepare(
      `INSERT INTO changed_shifts (staff_approval_id, staff_id, date, attendance_group_id, shift_setting_id,
         shift_type_by_day, work_day, painted)
       VALUES (@staff_approval_id, @staff_id, @date, @attendance_group_id, @shift_setting_id,
         @shift_type_by_day, @work_day, @painted)`,
    )
    for (const { staff_id, date, day } of days) {
      const { attendance_group_id = 0 } = plans.group(staff_id, date) ?? {}
      const where = { staff_id, date, attendance_group_id }
      if (!staff_approval_id) replace.run(where)
      const painted = day.painted ? JSON.stringify(day.painted) : null
      add.run({ ...day, ...where, painted, staff_approval_id })
    }
    changed(days)
  }
  /** Sets days of the roster. */
  const planAll = (days: readonly DayOfRoster[]) => write(0, days)

  const isScheduled = (staff: Staff, date = service.clock.today()) =>
    groups.plans(staff).group(staff.staff_id, date)?.attendance_type === AttendanceType.shifts
  /** Refuses days on which somebody attends elsewhere, or has left: nothing would come of them. */
  function checkScheduled(days: readonly AgreedDay[]) {
    for (const { staff_id, date } of days) {
      const staff = people.staff(staff_id)!
      if (!isScheduled(staff, date))
        refuse(`${staff.real_name}在${monthDay(date)}不属于排班制考勤组，无法调换班`)
    }
  }

  return {
    isScheduled,
    checkScheduled,
    /** Nothing on a free day. */
    on: (staff: Staff, date: string) => groups.plans(staff).on(staff.staff_id, date).shift,
    /** Who is to work a shift from today on, the first day first. */
    plannedWith(me: Pick<Staff, 'staff_id' | 'customer_id'>, shift_setting_id: number) {
      const plans = groups.plans(me)
      const today = service.clock.today()
      const coming = [...datesBetween(today, endOfNextMonth(today))]
      const single = db
        .prepare<[number, string], { staff_id: number; date: string }>(
          'SELECT DISTINCT staff_id, date FROM changed_shifts WHERE shift_setting_id = ? AND date >= ?',
        )
        .all(shift_setting_id, today)
      const filled = groups
        .formerlyFilledWith(shift_setting_id)
        .flatMap((staff_id) => coming.map((date) => ({ staff_id, date })))
      return [...single, ...filled]
        .filter(({ staff_id, date }) => plans.scheduled(staff_id, date).shift_setting_id === shift_setting_id)
        .toSorted((one, other) => one.date.localeCompare(other.date))
    },
    /** Somebody works this shift on that day. */
    toShift: (staff: Staff, date: string, shift_setting_id: number): AgreedDay[] => [
      agreed(staff, date, scheduledDay(shift_setting_id)),
    ],
    /** Each gets the day that the other has. */
    exchanged: (one: [Staff, string], other: [Staff, string]): AgreedDay[] => [
      agreed(...one, planned(...other)),
      agreed(...other, planned(...one)),
    ],
    /** What was agreed on comes, and nothing else: refused if any of the days is another one by now. */
    carryOut(staff_approval_id: number, days: readonly AgreedDay[]) {
      for (const { staff_id, date, was, becomes } of days) {
        const staff = people.staff(staff_id)!
        if (staff.staff_status === LEFT) refuse(`${staff.real_name}已离职，无法调换班次`)
        const now = planned(staff, date)
        if (isSame(now, was)) continue
        if (!isSame(now, becomes)) refuse(`${staff.real_name}${date}的班次在申请后已调整，不能再按申请调换`)
        // Somebody has put it into the roster; from now on it is there by the request, and goes with it.
        const { attendance_group_id = 0 } = groups.plans(staff).group(staff_id, date) ?? {}
        if (lastChange(staff_id, date, attendance_group_id)?.staff_approval_id === 0)
          planAll([{ staff_id, date, day: was }])
      }
      checkScheduled(days)
      write(
        staff_approval_id,
        days.map(({ becomes, ...day }) => ({ ...day, day: becomes })),
      )
      workedAnew(days)
    },
    /** Refuses to take back what somebody has changed since. */
    checkLast(staff_approval_id: number) {
      const days = db
        .prepare<[number], ChangedDay>(
          'SELECT * FROM changed_shifts WHERE staff_approval_id = ? AND staff_approval_id <> 0',
        )
        .all(staff_approval_id)
      for (const day of days) {
        const { staff_id, date } = day
        const staff = people.staff(staff_id)!
        const last = lastChange(staff_id, date, day.attendance_group_id)!
        if (staff.staff_status !== LEFT && !isSame(dayOf(last), dayOf(day)))
          refuse(`${staff.real_name}${date}的班次之后又有调整，无法撤销`)
      }
    },
    /** What has put a day right counts until that is undone. */
    correct: (staff_approval_id: number, staff_id: number, date: string, day: ScheduledDay) =>
      write(staff_approval_id, [{ staff_id, date, day }]),
    changeBack(staff_approval_id: number) {
      const days = db
        .prepare<[number], { staff_id: number; date: string }>(
          'DELETE FROM changed_shifts WHERE staff_approval_id = ? AND staff_approval_id <> 0 RETURNING staff_id, date',
        )
        .all(staff_approval_id)
      changed(days)
      if (staff_approval_id > 0) workedAnew(days)
    },
    planAll,
    plan: (staff_id: number, date: string, day: ScheduledDay) => planAll([{ staff_id, date, day }]),
    /** From a date on a group's roster has nothing of its own any more: neither empty days nor, with `all`, any others. */
    clear: (staff_id: number, attendance_group_id: number, from_date: string, all: boolean) =>
      void db
        .prepare(
          `DELETE FROM changed_shifts WHERE staff_approval_id = 0 AND staff_id = ? AND attendance_group_id = ?
             AND date >= ? AND (? OR shift_type_by_day = ${DayType.nothing})`,
        )
        .run(staff_id, attendance_group_id, from_date, Number(all)),
  }
}
export type Shifts = ReturnType<typeof openShifts>
