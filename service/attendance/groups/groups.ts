import { type InferOutput, type ObjectSchema, unknown } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { event } from '../../ground/events.ts'
import { PEOPLE } from '../../ground/news.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { ids, orNum, orText } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { dayAfter, endOfNextMonth } from '../calendar.ts'
import { publicHolidays } from '../holidays.ts'
import { attendants, type GroupScope, type MemberPlace, newcomerAt } from './groups-members.ts'
import {
  type AttendancePlan,
  AttendanceType,
  cyclesOf,
  dayBy,
  type PlanMeans,
  type PlannedDay,
  readPlan,
  type ScheduledDay,
  scheduledDay,
  type ShiftCycle,
  type ShiftGroupPlan,
  shiftInCycle,
  UNPLANNED,
  USUAL_PLAN,
} from './groups-plans.ts'
import { paintedDay } from '../lines/lines-day.ts'
import type { ShiftSettings } from '../shifts/shift-settings.ts'
import { timeOfDay } from '../shifts/shift.ts'

/** The kind of record that rosters are to open windows. */
export const ROSTERS = 'rosters'

type Company = Pick<Member, 'staff_id' | 'customer_id'>

/** Since when somebody attends in a group, and through which of its departments; 0 stands for none. */
interface Membership {
  staff_id: number
  from_date: string
  /** `HH:mm`, if he attended nowhere until then on that day. */
  from_time: string
  attendance_group_id: number
  depart_id: number
}

export const groupFields = {
  attendance_group_name: orText(),
  depart_id: orNum(),
  join_attendance_depart: ids,
  auto_join_depart_ids: ids,
  no_join_attendance_personnel: ids,
  attendance_head: ids,
  lack_clock_remind: orNum(),
  clock_in_mode_setting_id: ids,
  clock_in_mode_open: orNum(),
  clock_in_out_open: orNum(),
  overtime_rule_id: orNum(),
  card_replacement_rule_id: orNum(),
  /** On free days: when a new one begins, and how people clock in. */
  start_time: timeOfDay('05:00'),
  type: orNum(1),
  need_approval: orText('0'),
  approval_method: orText('1'),
  allow_clock_in: orNum(1),
  allow_clock_in_type: ids,
  allow_clock_in_approval: orNum(),
  allow_clock_in_out_approval: orNum(),
  allow_clock_in_evection_approval: orNum(),
  allow_clock_in_no_approval_depart: ids,
  allow_clock_in_no_approval_personnel: ids,
  take_picture: orNum(),
  take_remarks: orNum(),
  face_check_open: orNum(),
  attendance_type: orNum(AttendanceType.fixed),
  /** The plan of its type. */
  attendance_value: unknown(),
}

export type GroupRecord = InferOutput<ObjectSchema<typeof groupFields, undefined>>

export const planOf = ({ attendance_type, attendance_value }: GroupRecord) =>
  readPlan(attendance_type, attendance_value)

const first = <T extends { from_date: string }>(newestFirst: readonly T[], date: string) =>
  newestFirst.find((one) => one.from_date <= date)

/** Keeps what is asked for again and again. */
export function once<K, V>(find: (key: K) => V) {
  const found = new Map<K, V>()
  return (key: K): V => {
    if (!found.has(key)) found.set(key, find(key))
    return found.get(key)!
  }
}

/**
 * Who attends together, and by which rules. A person attends in one group at most. Every change counts from a date
 * on, and the days before it keep what was true on them.
 */
export function openAttendanceGroups(
  { service, people, departures }: Pick<House, 'service' | 'people' | 'departures'>,
  shifts: ShiftSettings,
) {
  const { db, clock, news } = service
  /** People's days are planned otherwise, from one to another. */
  const replanned = event<[staff_ids: readonly number[], first: string, last?: string]>()
  /** Somebody turns out to have begun or left on a day that is over, perhaps only for the days before another. */
  const changedSince = event<[staff_id: number, date: string, until?: string]>()
  /** As they will be once the last change counts. */
  const groups = records({ service, people }, 'attendance_groups', {
    id: 'attendance_group_id',
    fields: groupFields,
    check(group, { customer_id }) {
      if (!group.attendance_group_name) refuse('请填写考勤组名称')
      const departments = people.departments(customer_id)
      if (departments.length && !departments.some((one) => one.depart_id === group.depart_id))
        refuse('请选择所属组织')
      if (!group.attendance_head.length) refuse('请选择考勤负责人')
      if (group.clock_in_mode_open && !group.clock_in_mode_setting_id.length)
        refuse('开启地点打卡后必须选择打卡地点')
      if (!group.overtime_rule_id) refuse('请选择加班规则')
      if (!group.card_replacement_rule_id) refuse('请选择补卡规则')
      const { attendance_type, attendance_value: plan } = planOf(group)
      if (attendance_type === AttendanceType.shifts && !plan.shift_line && !plan.shift_setting_ids)
        refuse('考勤时间选择固定排班制时，考勤班次必选一项')
    },
  })
  service.steps('attendance_groups', [
    `CREATE TABLE attendance_rules (
       attendance_group_id INTEGER NOT NULL, from_date TEXT NOT NULL, data TEXT NOT NULL,
       PRIMARY KEY (attendance_group_id, from_date)) WITHOUT ROWID;
     CREATE TABLE attendance_members (
       staff_id INTEGER NOT NULL, from_date TEXT NOT NULL, attendance_group_id INTEGER NOT NULL,
       depart_id INTEGER NOT NULL, PRIMARY KEY (staff_id, from_date)) WITHOUT ROWID;
     CREATE TABLE shift_cycles (
       shift_cycle_id INTEGER PRIMARY KEY AUTOINCREMENT);
     CREATE TABLE running_cycles (
       staff_id INTEGER PRIMARY KEY, shift_cycle_id INTEGER NOT NULL, start_date TEXT NOT NULL)`,
    // Whoever follows another cycle, or none any more, keeps the days that the former one has brought.
    `CREATE TABLE followed_cycles (
       staff_id INTEGER NOT NULL, from_date TEXT NOT NULL, shift_cycle_id INTEGER NOT NULL,
       PRIMARY KEY (staff_id, from_date)) WITHOUT ROWID;
     INSERT INTO followed_cycles SELECT staff_id, start_date, shift_cycle_id FROM running_cycles;
     DROP TABLE running_cycles`,
    `ALTER TABLE attendance_members ADD COLUMN from_time TEXT NOT NULL DEFAULT ''`,
    // What a cycle was that its group doesn't have any more, for the months that it had filled.
    `CREATE TABLE former_cycles (
       shift_cycle_id INTEGER PRIMARY KEY, attendance_group_id INTEGER NOT NULL, data TEXT NOT NULL)`,
  ])

  /** A department with those above it. */
  function departsOf(customer_id: number) {
    const above = new Map(people.departments(customer_id).map((one) => [one.depart_id, one.parent_id]))
    const upFrom = once((depart_id: number): number[] =>
      above.has(depart_id) ? [depart_id, ...upFrom(above.get(depart_id)!)] : [],
    )
    return upFrom
  }
  function places(customer_id: number): MemberPlace[] {
    const departs = departsOf(customer_id)
    return people
      .colleagues(customer_id)
      .map(({ staff_id, depart_id }) => ({ staff_id, departs: departs(depart_id) }))
  }

  const memberships = (staff_id: number) =>
    db
      .prepare<[number], Membership>(
        'SELECT * FROM attendance_members WHERE staff_id = ? ORDER BY from_date DESC',
      )
      .all(staff_id)

  /** Who attends where once the last change counts. */
  function members({ customer_id }: Company) {
    news.read(customer_id, PEOPLE)
    const all = db
      .prepare<[number], Membership>(
        `SELECT m.* FROM staff s CROSS JOIN attendance_members m USING (staff_id)
         WHERE customer_id = ? AND staff_status <> ${LEFT} AND attendance_group_id > 0
           AND from_date = (SELECT max(from_date) FROM attendance_members WHERE staff_id = s.staff_id)
         ORDER BY staff_id`,
      )
      .all(customer_id)
    return new Map(all.map((one) => [one.staff_id, one]))
  }

  const join = (one: Membership) =>
    db
      .prepare(
        `INSERT OR REPLACE INTO attendance_members (staff_id, from_date, from_time, attendance_group_id, depart_id)
         VALUES (@staff_id, @from_date, @from_time, @attendance_group_id, @depart_id)`,
      )
      .run(one)

  /** From that date on he attends there, whatever was planned before. */
  function attend(staff_id: number, from_date: string, attendance_group_id: number, depart_id: number) {
    const begun = memberships(staff_id).find(
      (one) => one.from_date === from_date && one.attendance_group_id === attendance_group_id,
    )
    db.prepare('DELETE FROM attendance_members WHERE staff_id = ? AND from_date >= ?').run(
      staff_id,
      from_date,
    )
    const [before] = memberships(staff_id)
    if (before?.attendance_group_id === attendance_group_id && before.depart_id === depart_id) return
    const isNew = from_date === clock.today() && before?.attendance_group_id !== attendance_group_id
    const from_time = isNew ? (begun?.from_time ?? clock.stamp().slice(11, 16)) : ''
    join({ staff_id, from_date, from_time, attendance_group_id, depart_id })
  }
  /** From that date on he doesn't attend there; where he hasn't begun yet, he stays where he is. */
  function leave(staff_id: number, from_date: string, attendance_group_id: number) {
    db.prepare(
      'DELETE FROM attendance_members WHERE staff_id = ? AND from_date > ? AND attendance_group_id = ?',
    ).run(staff_id, clock.today(), attendance_group_id)
    if (memberships(staff_id)[0]?.attendance_group_id === attendance_group_id)
      join({ staff_id, from_date, from_time: '', attendance_group_id: 0, depart_id: 0 })
  }

  /** The plan of a group; its cycles get the numbers by which people follow them. */
  function numbered(group: GroupRecord): AttendancePlan {
    const plan = planOf(group)
    if (plan.attendance_type === AttendanceType.shifts)
      for (const cycle of plan.attendance_value.shift_cycle)
        cycle.shift_cycle_id ||= Number(
          db.prepare('INSERT INTO shift_cycles DEFAULT VALUES').run().lastInsertRowid,
        )
    return plan
  }

  /** Whoever follows it keeps the months that it has filled. */
  function dropCycle(cycle: ShiftCycle, attendance_group_id: number) {
    const { shift_cycle_id } = cycle
    db.prepare('INSERT OR REPLACE INTO former_cycles VALUES (?, ?, ?)').run(
      shift_cycle_id,
      attendance_group_id,
      JSON.stringify(cycle),
    )
    for (const staff_id of followersOf(shift_cycle_id))
      if (followed(staff_id)[0]?.shift_cycle_id === shift_cycle_id) unfollow(staff_id)
  }

  /** From that date on the group works by these rules. */
  function rule(group: GroupRecord & { attendance_group_id: number }, from_date: string) {
    const { attendance_group_id } = group
    db.prepare('DELETE FROM attendance_rules WHERE attendance_group_id = ? AND from_date >= ?').run(
      attendance_group_id,
      from_date,
    )
    db.prepare('INSERT INTO attendance_rules VALUES (?, ?, ?)').run(
      attendance_group_id,
      from_date,
      JSON.stringify(group),
    )
  }

  /** Newcomers of a department join one group at most: the last that wanted them. */
  function takeNewcomers(me: Company, attendance_group_id: number, departs: readonly number[]) {
    for (const other of groups.all(me)) {
      const left = other.auto_join_depart_ids.filter((one) => !departs.includes(one))
      if (
        other.attendance_group_id !== attendance_group_id &&
        left.length < other.auto_join_depart_ids.length
      )
        groups.change(me, { attendance_group_id: other.attendance_group_id, auto_join_depart_ids: left })
    }
  }

  /**
   * Adds a group, or changes one, from a date on. Who is meant leaves the group that he was in; whom the group doesn't
   * mean any more is in none.
   */
  function save(
    me: Company,
    changed: GroupRecord,
    scope: Pick<GroupScope, 'staff' | 'leftOut'>,
    from_date = clock.today(),
    known = 0,
  ) {
    const { join_attendance_depart: departs, no_join_attendance_personnel: exempt } = changed
    if (!departs.length && !scope.staff.length) refuse('请选择参与考勤人员')
    const before = members(me)
    const group = { ...changed, ...numbered(changed) }
    if (known) {
      const kept = new Set(cyclesOf(group).map((one) => one.shift_cycle_id))
      for (const cycle of cyclesOf(planOf(groups.one(me, known))))
        if (!kept.has(cycle.shift_cycle_id)) dropCycle(cycle, known)
      groups.change(me, { ...group, attendance_group_id: known })
    }
    const attendance_group_id = known || groups.add(me, group).attendance_group_id
    rule({ ...group, attendance_group_id }, from_date)
    takeNewcomers(me, attendance_group_id, group.auto_join_depart_ids)

    const meant = attendants({ departs, exempt, ...scope }, places(me.customer_id))
    for (const [staff_id, depart_id] of meant) attend(staff_id, from_date, attendance_group_id, depart_id)
    const gone = [...before].filter(
      ([staff_id, one]) => one.attendance_group_id === attendance_group_id && !meant.has(staff_id),
    )
    for (const [staff_id] of gone) leave(staff_id, from_date, attendance_group_id)
    replanned.tell(
      [...meant, ...gone].map(([staff_id]) => staff_id),
      from_date,
    )
    return { attendance_group_id }
  }

  /** Its people attend in no group from now on; the days before stay as they were. */
  function remove(me: Company, attendance_group_id: number) {
    groups.remove(me, { attendance_group_id: [attendance_group_id] })
    for (const [staff_id, { attendance_group_id: there }] of members(me))
      if (there === attendance_group_id) {
        leave(staff_id, clock.today(), there)
        replanned.tell([staff_id], clock.today())
      }
  }

  /** Who has a new place in the company attends where the people there do, unless he attends by himself. */
  people.moves(({ staff_id, customer_id, depart_id }, from_depart_id, began) => {
    const [last] = memberships(staff_id)
    if (last?.attendance_group_id && !last.depart_id) return
    const all = groups.all({ staff_id, customer_id })
    const departs = departsOf(customer_id)
    const here = newcomerAt({ departs: departs(depart_id) }, all)
    if (here.depart_id === newcomerAt({ departs: departs(from_depart_id) }, all).depart_id) return
    if (!here.attendance_group_id) {
      if (last?.attendance_group_id) leave(staff_id, clock.today(), last.attendance_group_id)
      return
    }
    // His first day may have been written down late. Who never really left has attended until now.
    const isLate = began && began < clock.today() && (last?.from_date ?? '') <= began
    attend(staff_id, isLate ? began : clock.today(), here.attendance_group_id, here.depart_id)
    replanned.tell([staff_id], clock.today())
    if (isLate) changedSince.tell(staff_id, began)
  })
  people.firstDayChanged(({ staff_id, entry_date }, before) => {
    const first = memberships(staff_id).find((one) => one.from_date <= before)
    // Where he attended on the day that was thought his first, he has attended since he began.
    if (first?.attendance_group_id && entry_date < first.from_date) {
      db.prepare('DELETE FROM attendance_members WHERE staff_id = ? AND from_date BETWEEN ? AND ?').run(
        staff_id,
        entry_date,
        first.from_date,
      )
      join({ ...first, from_date: entry_date, from_time: '' })
    }
    const [since, until] = [entry_date, before].toSorted() as [string, string]
    if (since < clock.today()) changedSince.tell(staff_id, since, until)
  })

  // Who leaves attends in no group any more, and somebody else leads those that were his.
  const ledBy = (staff: Company) =>
    groups.all(staff).filter(({ attendance_head }) => attendance_head.includes(staff.staff_id))
  const setHeads = (staff: Company, heir?: number) =>
    ledBy(staff).forEach(({ attendance_group_id, attendance_head: before }) => {
      const attendance_head = [...new Set(before.map((one) => (one === staff.staff_id ? heir : one)))].filter(
        (one) => one !== undefined,
      )
      // Without any heir the last one stays until somebody names another.
      if (attendance_head.length) groups.change(staff, { attendance_group_id, attendance_head })
    })
  departures.duty('attendance_group_head', {
    held: (staff) => ledBy(staff).map(({ attendance_group_name }) => attendance_group_name),
    pass: (from, to) => setHeads(from, to.staff_id),
  })
  departures.ends((staff, day) => {
    if (memberships(staff.staff_id)[0]?.attendance_group_id) attend(staff.staff_id, day, 0, 0)
    if (day < clock.today()) changedSince.tell(staff.staff_id, day)
    setHeads(staff)
  })

  /**
   * What the people of a company have to do, and in which group; ask it for one person and day, or for all of a year:
   *
   *     const plans = groups.plans(me)
   *     plans.on(staff_id, '2026-03-11').work // [[540, 720], [780, 1080]]
   *     plans.group(staff_id, '2026-03-11')?.overtime_rule_id
   */
  function plans(me: Company) {
    const all = new Map(shifts.all(me).map((shift) => [shift.shift_setting_id, shift]))
    const former = once(shifts.former)
    const means: PlanMeans = {
      shift: (id, date) => former(id).find((one) => date < one.until_date)?.shift ?? all.get(id),
      holidays: publicHolidays,
    }
    news.read(me.customer_id, 'attendance_groups')
    news.read(me.customer_id, ROSTERS)
    const rules = once((attendance_group_id: number) =>
      db
        .prepare<[number], { from_date: string; data: string }>(
          'SELECT from_date, data FROM attendance_rules WHERE attendance_group_id = ? ORDER BY from_date DESC',
        )
        .all(attendance_group_id)
        .map(({ from_date, data }) => ({
          from_date,
          rules: JSON.parse(data) as GroupRecord & AttendancePlan & { attendance_group_id: number },
        })),
    )
    const attended = once(memberships)
    const his = once(followed)
    const formerCycles = once(formerCyclesOf)

    /** The rules of his group on that day; nothing for who attends in none. */
    function group(staff_id: number, date: string) {
      const id = first(attended(staff_id), date)?.attendance_group_id
      return id ? first(rules(id), date)?.rules : undefined
    }
    /** The groups in which he attended on any day from one to another, the last one first. */
    const groupsBetween = (staff_id: number, start: string, end: string) =>
      attended(staff_id)
        .filter(({ from_date }, index, all) => from_date <= end && (all[index - 1]?.from_date ?? '9') > start)
        .flatMap(({ attendance_group_id: id }) => (id && first(rules(id), end)?.rules) || [])
    /** By the cycle that he follows, unless that day was planned or changed by itself. */
    function scheduled(
      staff_id: number,
      date: string,
      plan: AttendancePlan = group(staff_id, date) ?? USUAL_PLAN,
    ) {
      if (plan.attendance_type !== AttendanceType.shifts) return UNPLANNED
      const changed = opened.changedDay(staff_id, date)
      if (changed) return changed
      const { shift_cycle_id = 0, from_date = '' } = first(his(staff_id), date) ?? {}
      if (!shift_cycle_id) return UNPLANNED
      const isHis = (cycle: ShiftCycle) => cycle.shift_cycle_id === shift_cycle_id
      const { shift_cycle, shift_line } = plan.attendance_value
      // Days that are painted begin empty.
      const gone = shift_line ? [] : formerCycles(first(attended(staff_id), date)!.attendance_group_id)
      const cycle = shift_cycle.find(isHis) ?? gone.find(isHis)
      return cycle ? scheduledDay(shiftInCycle(cycle, from_date, date, means)) : UNPLANNED
    }
    function on(
      staff_id: number,
      date: string,
      plan: AttendancePlan = group(staff_id, date) ?? USUAL_PLAN,
    ): PlannedDay {
      const { painted, shift_setting_id } = scheduled(staff_id, date, plan)
      return painted ? paintedDay(painted) : dayBy(plan, date, means, shift_setting_id)
    }
    /** The cycle that brings his next months, if he follows one. */
    const cycle = (staff_id: number) => his(staff_id)[0]?.shift_cycle_id ?? 0
    /** Whether he attends anywhere once the last change counts. */
    const attends = (staff_id: number) => Boolean(attended(staff_id)[0]?.attendance_group_id)
    /** Since when he has attended there, if that was on this day, `HH:mm`, and what he had to do elsewhere until then. */
    function began(staff_id: number, date: string) {
      const [here, before] = attended(staff_id).filter(({ from_date }) => from_date <= date)
      if (here?.from_date !== date || !here.from_time) return undefined
      const elsewhere = before?.attendance_group_id && first(rules(before.attendance_group_id), date)?.rules
      return { at: here.from_time, until: elsewhere ? on(staff_id, date, elsewhere).work : [] }
    }
    return { group, groupsBetween, on, scheduled, cycle, attends, began }
  }

  people.attends = (staff) => plans(staff).group(staff.staff_id, clock.today()) !== undefined

  /** Which groups go by a rule, as its editor gets it. */
  function suited(me: Company, kind: 'overtime_rule_id' | 'card_replacement_rule_id', id: number) {
    const all = groups.all(me).filter((group) => group[kind] === id)
    return {
      suit_range: all.map((group) => group.attendance_group_id).join(),
      suit_range_cn: all.map((group) => group.attendance_group_name),
    }
  }

  /** The cycles that somebody has followed, the last one first. */
  const followed = (staff_id: number) =>
    db
      .prepare<[number], { shift_cycle_id: number; from_date: string }>(
        'SELECT shift_cycle_id, from_date FROM followed_cycles WHERE staff_id = ? ORDER BY from_date DESC',
      )
      .all(staff_id)
  /** Everybody who has ever followed one. */
  const followersOf = (shift_cycle_id: number) =>
    db
      .prepare<[number], number>('SELECT DISTINCT staff_id FROM followed_cycles WHERE shift_cycle_id = ?')
      .pluck()
      .all(shift_cycle_id)
  /** Those that a group had, or all. */
  const formerCyclesOf = (attendance_group_id = 0) =>
    db
      .prepare<[object], string>(
        'SELECT data FROM former_cycles WHERE @attendance_group_id IN (0, attendance_group_id)',
      )
      .pluck()
      .all({ attendance_group_id })
      .map((data) => JSON.parse(data) as ShiftCycle)
  /** Whose months may still be filled with a shift by a cycle that is gone. */
  const formerlyFilledWith = (shift_setting_id: number) =>
    formerCyclesOf()
      .filter(({ set_shift }) => set_shift.some((day) => Number(day.shift_setting_id) === shift_setting_id))
      .flatMap(({ shift_cycle_id }) => followersOf(shift_cycle_id))

  /** From a date on somebody's shifts follow a cycle of his group; 0 stands for none. */
  function follow(staff_id: number, shift_cycle_id: number, from_date: string) {
    db.prepare('DELETE FROM followed_cycles WHERE staff_id = ? AND from_date >= ?').run(staff_id, from_date)
    db.prepare('INSERT INTO followed_cycles VALUES (?, ?, ?)').run(staff_id, from_date, shift_cycle_id)
    news.changed(people.staff(staff_id)!.customer_id, ROSTERS)
    replanned.tell([staff_id], from_date)
  }

  /** He doesn't follow his cycle any more. What it has filled of this month and the next stays. */
  function unfollow(staff_id: number) {
    const began = followed(staff_id)[0]?.from_date ?? ''
    const after = dayAfter(endOfNextMonth(clock.today()))
    follow(staff_id, 0, began > after ? began : after)
  }

  /** Everybody who has ever attended there. */
  const everIn = (attendance_group_id: number) =>
    db
      .prepare<[number], number>(
        'SELECT DISTINCT staff_id FROM attendance_members WHERE attendance_group_id = ? ORDER BY staff_id',
      )
      .pluck()
      .all(attendance_group_id)

  /** What people may do who have no shift on a day, from today on; the rest of the group's rules stays. */
  function setUnplannedRule(me: Company, attendance_group_id: number, no_rostering_clock_in_rules: string) {
    const plan = groups.one(me, attendance_group_id).attendance_value as ShiftGroupPlan
    groups.change(me, {
      attendance_group_id,
      attendance_value: { ...plan, no_rostering_clock_in_rules },
    })
    db.prepare(
      `UPDATE attendance_rules SET data = json_set(data, '$.attendance_value.no_rostering_clock_in_rules', ?)
       WHERE attendance_group_id = ? AND from_date >= (
         SELECT MAX(from_date) FROM attendance_rules WHERE attendance_group_id = ? AND from_date <= ?)`,
    ).run(no_rostering_clock_in_rules, attendance_group_id, attendance_group_id, clock.today())
  }

  const opened = {
    one: groups.one,
    all: groups.all,
    members,
    places,
    save,
    remove,
    follow,
    unfollow,
    formerlyFilledWith,
    everIn,
    setUnplannedRule,
    plans,
    suited,
    /** What was planned or changed for somebody's day by itself; set by who keeps that. */
    changedDay: (_staff_id: number, _date: string): ScheduledDay | undefined => undefined,
    replanned,
    changedSince,
  }
  return opened
}
export type AttendanceGroups = ReturnType<typeof openAttendanceGroups>
