import { type Member, refuse } from '../../frame.ts'
import type { House } from '../../house.ts'
import { dayAfter, endOfNextMonth } from '../../ground/days.ts'
import type { ShiftSettings } from '../shifts/shift-settings.ts'
import { openCycles } from './groups-cycles.ts'
import { plansOf } from './groups-days.ts'
import { groupEvents } from './groups-events.ts'
import { passOnGroups } from './groups-heads.ts'
import { openMemberships } from './groups-memberships.ts'
import { followMoves } from './groups-moves.ts'
import { type ScheduledDay, type ShiftGroupPlan, shiftsInPlan } from './groups-plans.ts'
import { type GroupRecord, openGroupRecords, planOf } from './groups-records.ts'
import { openGroupRules } from './groups-rules.ts'
import { attendants, type GroupScope, nearestIn, placesIn } from './groups-scope.ts'

type Company = Pick<Member, 'staff_id' | 'customer_id'>

/**
 * Who attends together, and by which rules. A person attends in one group at most. Every change counts from a date
 * on, and the days before it keep what was true on them.
 */
export function openAttendanceGroups(
  house: Pick<House, 'service' | 'people' | 'standings' | 'departures'>,
  shifts: ShiftSettings,
) {
  const { service, people } = house
  const { clock } = service
  const events = groupEvents()
  const groups = openGroupRecords(house)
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
    // Whoever took a group over from somebody who left was its head in the list of groups only.
    `UPDATE attendance_rules AS r SET data = json_set(data, '$.attendance_head',
       (SELECT json(data -> '$.attendance_head') FROM attendance_groups WHERE id = attendance_group_id))
     WHERE attendance_group_id IN (SELECT id FROM attendance_groups) AND from_date =
       (SELECT max(from_date) FROM attendance_rules WHERE attendance_group_id = r.attendance_group_id)`,
    // Each group has its own plan for somebody: it was that of the group in which he attended when he began to follow.
    `CREATE TABLE cycles_followed (
       staff_id INTEGER NOT NULL, attendance_group_id INTEGER NOT NULL, from_date TEXT NOT NULL,
       shift_cycle_id INTEGER NOT NULL, first_date TEXT NOT NULL,
       PRIMARY KEY (staff_id, attendance_group_id, from_date)) WITHOUT ROWID;
     INSERT INTO cycles_followed
       SELECT staff_id, ifnull((SELECT attendance_group_id FROM attendance_members m
           WHERE m.staff_id = f.staff_id AND m.from_date <= f.begun ORDER BY m.from_date DESC LIMIT 1), 0),
         from_date, shift_cycle_id, from_date
       FROM (SELECT *, ifnull((SELECT max(from_date) FROM followed_cycles b
           WHERE b.staff_id = a.staff_id AND b.from_date <= a.from_date AND b.shift_cycle_id > 0), from_date) AS begun
         FROM followed_cycles a) f;
     DROP TABLE followed_cycles;
     ALTER TABLE cycles_followed RENAME TO followed_cycles`,
    // Months went on being filled where a cycle didn't go on by itself any more.
    () => {
      for (const table of ['attendance_groups', 'attendance_rules'])
        service.db
          .prepare(
            `UPDATE ${table} SET data = json_set(data, '$.attendance_value.shift_cycle', json((
               SELECT json_group_array(json(
                 iif(value ->> 'is_auto_monthly', value, json_set(value, '$.fills_until', ?))))
               FROM json_each(data, '$.attendance_value.shift_cycle'))))
             WHERE json_array_length(data, '$.attendance_value.shift_cycle') > 0`,
          )
          .run(endOfNextMonth(clock.today()))
    },
    `ALTER TABLE attendance_members ADD COLUMN came_on TEXT NOT NULL DEFAULT ''`,
  ])
  const rules = openGroupRules(house)
  const memberships = openMemberships(house, groups)
  const cycles = openCycles(house, events)
  const { place } = followMoves(house, memberships, (me) => opened.plans(me), events)
  service.steps('attendance_members', [
    // Who attends nowhere was left out where he works, though nobody had written down where that was.
    () => {
      const leftOut = service.db.prepare(
        `UPDATE attendance_members SET depart_id = @depart_id WHERE staff_id = @staff_id AND attendance_group_id = 0
           AND from_date = (SELECT max(from_date) FROM attendance_members WHERE staff_id = @staff_id)
           AND from_date >= (SELECT entry_date FROM staff WHERE staff_id = @staff_id)`,
      )
      for (const { customer_id } of people.companies()) {
        const all = groups.all({ customer_id, staff_id: 0 })
        const exempt = new Set(all.flatMap((group) => group.no_join_attendance_personnel))
        for (const { staff_id, departs } of placesIn(people, customer_id))
          if (!exempt.has(staff_id)) leftOut.run({ staff_id, depart_id: nearestIn({ departs }, all) })
      }
    },
    // Who came without a department attended nowhere, though nobody had wanted that.
    () => {
      for (const { customer_id } of people.companies())
        for (const staff of people.colleagues(customer_id)) {
          const [last] = memberships.decided(staff.staff_id)
          if (staff.depart_id || last?.attendance_group_id) continue
          const from = [clock.today(), staff.entry_date].toSorted()[1]!
          memberships.attend(staff.staff_id, from, memberships.comers(staff)(staff, 0, []))
        }
    },
  ])
  passOnGroups(house, groups, rules)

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
   * Who is meant leaves the group that he was in; whom it doesn't mean any more is where he was before, or in none. Who is
   * to come on a later day still does so then, unless nothing else `isChanged`.
   */
  function takeIn(
    me: Company,
    attendance_group_id: number,
    scope: GroupScope,
    from_date: string,
    isChanged: boolean,
  ) {
    const before = memberships.members(me)
    const everybody = placesIn(people, me.customer_id)
    const meant = attendants(scope, everybody)
    const come = [...meant].filter(([staff_id, depart_id]) => {
      const there = before.get(staff_id)
      return there?.attendance_group_id !== attendance_group_id || there.depart_id !== depart_id
    })
    const leftOut = new Set(scope.leftOut)
    const gone = everybody.filter(({ staff_id }) => {
      const there = before.get(staff_id)?.attendance_group_id
      return !meant.has(staff_id) && (there ? there === attendance_group_id : leftOut.has(staff_id))
    })
    const isSame = !isChanged && !come.length && !gone.some(({ staff_id }) => before.has(staff_id))
    for (const [staff_id, depart_id] of isSame ? meant : come)
      memberships.take(staff_id, from_date, { attendance_group_id, depart_id })
    const all = groups.all(me)
    const placeWithout = memberships.without(me, attendance_group_id)
    for (const place of gone) {
      const { staff_id } = place
      // Who needn't attend at all is in the list of his group.
      const isExempt = scope.exempt.includes(staff_id)
      const nowhere = { attendance_group_id: 0, depart_id: isExempt ? 0 : nearestIn(place, all) }
      const there = !isExempt && before.has(staff_id) ? placeWithout(staff_id) : undefined
      memberships.leave(staff_id, from_date, attendance_group_id, there ?? nowhere)
    }
    events.replanned.tell([...meant.keys(), ...gone.map(({ staff_id }) => staff_id)], from_date)
  }

  /** A day that is over was another one for those who attended there. */
  function tellOf(me: Company, attendance_group_id: number, date: string) {
    const plans = opened.plans(me)
    const there = memberships
      .candidates(me, attendance_group_id)
      .filter((staff_id) => plans.group(staff_id, date)?.attendance_group_id === attendance_group_id)
    events.replanned.tell(there, date, date)
    for (const staff_id of there) events.changedSince.tell(staff_id, date, dayAfter(date))
  }

  const opened = {
    one: groups.one,
    all: groups.all,
    members: memberships.members,
    candidates: memberships.candidates,
    keepFormer: memberships.keepFormer,
    /** Somebody attends where he works now, since he came there. */
    place,
    follow: cycles.follow,
    unfollow: cycles.unfollow,
    formerlyFilledWith: cycles.formerlyFilledWith,
    ...events,
    /** What was planned or changed for somebody's days of a month by itself, by date and group; set by who keeps that. */
    changedDays: (_staff_id: number, _month: string): ReadonlyMap<string, ScheduledDay> => new Map(),
    plans: (me: Company) =>
      plansOf(me, service, { shifts, memberships, rules, cycles, changedDays: opened.changedDays }),

    /** Adds a group, or changes one, from a date on. */
    save(
      me: Company,
      changed: GroupRecord,
      scope: Pick<GroupScope, 'staff' | 'leftOut'>,
      from_date = clock.today(),
      known = 0,
    ) {
      const { join_attendance_depart: departs, no_join_attendance_personnel: exempt } = changed
      if (!departs.length && !scope.staff.length) refuse('请选择参与考勤人员')
      const plan = planOf(changed)
      cycles.number(plan)
      const group = { ...changed, ...plan, attendance_group_id: known }
      let isChanged = true
      if (known) {
        const stored = groups.one(me, known)
        const before = { ...stored, ...planOf(stored) }
        cycles.replace(known, before, plan, from_date, rules.on(known, from_date)?.group)
        groups.change(me, group)
        isChanged = rules.change(before, group, from_date)
        if (from_date <= clock.today())
          rules.changePast(before, group).forEach((date) => tellOf(me, known, date))
      } else {
        Object.assign(group, groups.add(me, group))
        rules.set(group, from_date)
      }
      const { attendance_group_id } = group
      takeNewcomers(me, attendance_group_id, group.auto_join_depart_ids)
      takeIn(me, attendance_group_id, { departs, exempt, ...scope }, from_date, isChanged)
      return { attendance_group_id }
    },
    /** Its people attend where they did before they came to it, or in no group; the days before stay as they were. */
    remove(me: Company, attendance_group_id: number) {
      groups.remove(me, { attendance_group_id: [attendance_group_id] })
      const placeWithout = memberships.without(me, attendance_group_id)
      for (const [staff_id, { attendance_group_id: there }] of memberships.members(me))
        if (there === attendance_group_id) {
          memberships.leave(staff_id, clock.today(), there, placeWithout(staff_id))
          events.replanned.tell([staff_id], clock.today())
        }
    },
    /** The groups whose people work a shift by the plan of a day, or once the last change counts. */
    workingBy: (me: Company, shift_setting_id: number, date?: string) =>
      groups.all(me).filter(({ attendance_group_id }) => {
        const held = rules.on(attendance_group_id, date)
        return held && shiftsInPlan(held.group).includes(shift_setting_id)
      }),
    /** What people may do who have no shift on a day, from today on. */
    setUnplannedRule(me: Company, attendance_group_id: number, no_rostering_clock_in_rules: string) {
      const plan = groups.one(me, attendance_group_id).attendance_value as ShiftGroupPlan
      groups.change(me, {
        attendance_group_id,
        attendance_value: { ...plan, no_rostering_clock_in_rules },
      })
      rules.patch(attendance_group_id, { attendance_value: { no_rostering_clock_in_rules } })
    },
    /** Who looks after its people by now, whoever did it then; where nobody is left, the personnel department does. */
    heads({ customer_id }: Pick<Company, 'customer_id'>, attendance_group_id = 0) {
      const heads = rules.on(attendance_group_id, clock.today())?.group.attendance_head ?? []
      const present = heads.filter((staff_id) => people.may(staff_id))
      return present.length
        ? present
        : people
            .minders(customer_id)
            .slice(0, 1)
            .map(({ staff_id }) => staff_id)
    },
    /** Which groups go by a rule, as its editor gets it. */
    suited(me: Company, kind: 'overtime_rule_id' | 'card_replacement_rule_id', id: number) {
      const all = groups.all(me).filter((group) => group[kind] === id)
      return {
        suit_range: all.map((group) => group.attendance_group_id).join(),
        suit_range_cn: all.map((group) => group.attendance_group_name),
      }
    },
  }

  people.attends = (staff) => opened.plans(staff).group(staff.staff_id, clock.today()) !== undefined
  return opened
}
export type AttendanceGroups = ReturnType<typeof openAttendanceGroups>
