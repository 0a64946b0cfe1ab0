/*
 * Answers the desktop's calls about attendance groups: the list, the forms, who belongs where, and
 * adding, changing and deleting. Groups, shifts, rules and places come in as arguments; the code
 * here turns requests into calls on them and shapes the answers for the pages, where most lists
 * travel as text. Membership is read anew from the groups at each request. Two helpers, scopeRows
 * and whereabouts, work behind several calls and are also returned, along with three of the calls,
 * for use outside.
 */
import { unknown } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { endOfNextMonth } from '../../ground/days.ts'
import { paged, paging } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import type { House } from '../../house.ts'
import { ids, json, num, orNum, orText } from '../../input.ts'
import type { CardRules } from '../card-rules.ts'
import type { AttendanceGroups } from './groups.ts'
import { groupFields, planOf } from './groups-records.ts'
import { placesIn, throughDepartment } from './groups-scope.ts'
import type { ClockPlaces } from './groups-places.ts'
import { AttendanceType } from './groups-plans.ts'
import { workingTimeLines } from './groups-texts.ts'
import type { OvertimeRules } from '../overtime-rules.ts'
import type { ShiftSettings } from '../shifts/shift-settings.ts'

const DAY = 86_400_000
export const TYPES: Record<number, string> = { 1: '固定班制', 2: '排班制', 3: '自由工时' }
/** When a change begins to count. */
const Effect = { atOnce: 1, tomorrow: 2 } as const

/** Lists travel as their numbers joined by commas. */
const joined = (record: object) =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [name, Array.isArray(value) ? value.join() : value]),
  )

export function attendanceGroupCalls(
  { service, people, options }: House,
  groups: AttendanceGroups,
  rules: { shifts: ShiftSettings; overtime: OvertimeRules; cards: CardRules; places: ClockPlaces },
) {
  const { get, post } = service.for('attendance_group')
  const base = 'desktop/customer.CustomerAttendanceGroup'

  // Rosters and reports choose groups, too.
  const list = service
    .for('attendance_open')
    .get(
      `${base}/list`,
      { ...paging, attendance_group_name: orText(), type: orNum(), only_shift: orNum() },
      (me, { attendance_group_name, type, only_shift, ...page }) => {
        // Shifts and members are fetched once for the request and shared by all rows.
        const shifts = rules.shifts.all(me)
        const members = [...groups.members(me).values()]
        const membersOf = ({ attendance_group_id: id }: { attendance_group_id: number }) =>
          members.filter((one) => one.attendance_group_id === id)
        // The search finds a group by its own name or by the name of one of its members. An empty
        // search passes every group, since each name contains the empty text.
        const name = attendance_group_name.trim().toLowerCase()
        const called = personName(name)
        const isNamed = ({ staff_id }: { staff_id: number }) =>
          people.staff(staff_id)!.real_name.toLowerCase().includes(called)
        const rows = groups
          .all(me)
          .filter((group) => !only_shift || group.attendance_type === AttendanceType.shifts)
          .filter(
            (group) =>
              group.attendance_group_name.toLowerCase().includes(name) || membersOf(group).some(isNamed),
          )
        const row = (group: (typeof rows)[number]) => {
          // Only a group that works in shifts has the two shift settings; the others show 0, so
          // that all rows have the same fields.
          const { attendance_type, attendance_value: plan } = planOf(group)
          const { attendance_group_id, attendance_group_name, depart_id } = group
          return {
            attendance_group_id,
            attendance_group_name,
            depart_id,
            customer_attendance_group_personnel_count: membersOf(group).length,
            attendance_type,
            attendance_type_cn: TYPES[attendance_type],
            shift_line: attendance_type === AttendanceType.shifts ? plan.shift_line : 0,
            shift_line_work_type: attendance_type === AttendanceType.shifts ? plan.shift_line_work_type : 0,
            attendance_time: workingTimeLines(planOf(group), shifts),
          }
        }
        // Any `type` other than 0 asks for everything on one page; it does not filter by kind of
        // group. The `|| 1` keeps the page size above zero when no group is found.
        const list = paged(rows, type ? { page: 1, page_size: rows.length || 1 } : page)
        // Rows are built after paging, so members are counted and working times worded only for
        // the groups that are shown.
        return { ...list, data: list.data.map(row), depart: options.dropDown(me, 'depart_list').depart_list }
      },
    )

  /** Whom the chosen departments bring into a group, each through the nearest, and whom not. */
  function scopeRows(me: Member, attendance_group_id: number, chosen: readonly number[]) {
    const all = groups.all(me)
    // There is none while a new group is being put together, and then no department counts as
    // stored.
    const group = all.find((one) => one.attendance_group_id === attendance_group_id)
    const members = groups.members(me)
    const names = new Map(people.departments(me.customer_id).map((one) => [one.depart_id, one.depart_name]))
    const everybody = placesIn(people, me.customer_id)
    // Departments that the company does not have are dropped; the others keep the order in which
    // they were chosen.
    return chosen
      .filter((depart_id) => names.has(depart_id))
      .map((depart_id) => {
        const isStored = group?.join_attendance_depart.includes(depart_id)
        // Membership decides first: a member of this group is in, a member of another is out.
        // Somebody in no group comes in with a department that is newly chosen. Through a stored
        // department he does so only if the group's no_join_attendance_personnel names him.
        const attends = (staff_id: number) => {
          const there = members.get(staff_id)?.attendance_group_id
          if (there) return there === attendance_group_id
          return !isStored || group!.no_join_attendance_personnel.includes(staff_id)
        }
        // The whole choice matters for each row: if a department is chosen along with one below
        // it, people of the lower one are listed there and no longer under the upper one.
        const here = everybody
          .filter((place) => throughDepartment(place, chosen) === depart_id)
          .map(({ staff_id }) => staff_id)
        // A stored department shows its own setting. For a new one the switch starts on only if no
        // group takes that department's newcomers yet.
        const takesNewcomers = isStored
          ? group!.auto_join_depart_ids.includes(depart_id)
          : !all.some((one) => one.auto_join_depart_ids.includes(depart_id))
        return {
          depart_id,
          depart_cn: names.get(depart_id)!,
          in_child: here.filter(attends),
          not_in_child: here.filter((staff_id) => !attends(staff_id)),
          auto_join_state: Number(takesNewcomers),
        }
      })
  }
  get(
    `${base}/staffNotAttendList`,
    { attendance_group_id: orNum(), join_attendance_depart: ids },
    (me, { attendance_group_id, join_attendance_depart }) =>
      scopeRows(me, attendance_group_id, join_attendance_depart),
  )

  /** People with the groups in which they attend. */
  function whereabouts(me: Member, staff_ids: readonly number[]) {
    // Members and names are read once, however many people are asked about.
    const members = groups.members(me)
    const names = new Map(groups.all(me).map((one) => [one.attendance_group_id, one.attendance_group_name]))
    return staff_ids.flatMap((staff_id) => {
      const staff = people.staff(staff_id)
      // Numbers that belong to nobody, or to people of another company, drop out silently, so the
      // answer can be shorter than the request.
      if (staff?.customer_id !== me.customer_id) return []
      // Somebody without a group gets 0 and an empty name; otherAttendanceGroups relies on that 0
      // to leave him out.
      const { attendance_group_id = 0 } = members.get(staff_id) ?? {}
      const attendance_group_name = names.get(attendance_group_id) ?? ''
      return [{ staff_id, real_name: staff.real_name, attendance_group_id, attendance_group_name }]
    })
  }
  get(`${base}/staffNotAttendDetails`, { staff_id: ids }, (me, { staff_id }) => ({
    list: whereabouts(me, staff_id),
  }))
  // Tells which of the chosen departments and people another group already has. For a new group no
  // number matches its own, so every group counts as another.
  get(
    `${base}/otherAttendanceGroups`,
    { attendance_group_id: orNum(), depart_id: ids, staff_id: ids },
    (me, { attendance_group_id: own, depart_id, staff_id }) => ({
      depart_list: options
        .dropDown(me, 'depart_list')
        .depart_list.filter((one) => depart_id.includes(one.depart_id))
        .filter((one) =>
          groups
            .all(me)
            .some(
              (group) =>
                group.attendance_group_id !== own && group.join_attendance_depart.includes(one.depart_id),
            ),
        ),
      staff_list: whereabouts(me, staff_id).filter(
        ({ attendance_group_id }) => attendance_group_id && attendance_group_id !== own,
      ),
    }),
  )

  /** Who is planned by some cycles of a group, and until when he still is once it has them no more. */
  const followers = get(
    `${base}/cycleStaffList`,
    { attendance_group_id: num, shift_cycle_id: ids },
    (me, { attendance_group_id, shift_cycle_id }) => {
      const plans = groups.plans(me)
      // On 2026-03-09 this is 2026-04-30.
      const until = endOfNextMonth(service.clock.today())
      const isHere = (group: { attendance_group_id: number }) =>
        group.attendance_group_id === attendance_group_id
      // Two conditions have to hold: his cycle in this group is one of those asked about, and he
      // is still in the group on or after that last day. Somebody who leaves it earlier is not
      // listed. '9999' serves as an open end, as it sorts behind the dates in use.
      const staff = people
        .colleagues(me.customer_id)
        .filter(({ staff_id }) => shift_cycle_id.includes(plans.cycle(staff_id, attendance_group_id)))
        .filter(({ staff_id }) => plans.groupsBetween(staff_id, until, '9999').some(isHere))
      return { until, staff: staff.map(({ real_name }) => ({ real_name })) }
    },
  )

  const edit = get(`${base}/edit`, { attendance_group_id: num }, (me, { attendance_group_id }) => {
    // attendance_value is taken out so that `joined` can't turn a list in it into text; it goes
    // back into the answer as it is. The departments that take newcomers are left out of the
    // answer.
    const { auto_join_depart_ids: _, attendance_value, ...group } = groups.one(me, attendance_group_id)
    // Neither rule has to be found: the answer then has an empty name and no lines in its place.
    const overtime = rules.overtime.find(me, group.overtime_rule_id)
    const cards = rules.cards.find(me, group.card_replacement_rule_id)
    // Here all departments are stored ones, so the rows show the group as it stands and not as a
    // new choice would make it.
    const rows = scopeRows(me, attendance_group_id, group.join_attendance_depart)
    // The people under join_personnel are the members without a depart_id, those whom no
    // department has brought into the group.
    return {
      info: {
        ...joined(group),
        attendance_value,
        not_in_child: rows.flatMap((row) => row.not_in_child).join(),
      },
      join_depart: group.join_attendance_depart,
      join_personnel: [...groups.members(me).values()]
        .filter((one) => one.attendance_group_id === attendance_group_id && !one.depart_id)
        .map((one) => one.staff_id),
      no_join_personnel: group.no_join_attendance_personnel,
      head: group.attendance_head,
      clock_in_mode_list: rules.places
        .all(me)
        .filter((place) => group.clock_in_mode_setting_id.includes(place.clock_in_mode_setting_id)),
      overtime_name: overtime?.overtime_name ?? '',
      overtime_rule: overtime?.rule_content ?? [],
      card_replacement_name: cards?.card_replacement_name ?? '',
      card_replacement_rule: cards?.rule_content ?? [],
    }
  })

  // Both forms share these fields. attendance_value is only parsed as JSON here, whatever its
  // shape, and replaces a field of that name in groupFields.
  const saved = {
    ...groupFields,
    attendance_value: json(unknown()),
    join_attendance_personnel: ids,
    not_in_child: ids,
  }
  // Neither a day nor a number is passed, which sets a new group apart from a change to an
  // existing one.
  post(`${base}/add`, saved, (me, { join_attendance_personnel: staff, not_in_child: leftOut, ...group }) =>
    groups.save(me, group, { staff, leftOut }),
  )
  post(
    `${base}/edit`,
    { ...saved, attendance_group_id: num, effect_type: orNum() },
    (me, { attendance_group_id, effect_type, join_attendance_personnel: staff, not_in_child, ...group }) => {
      // Every other number is refused, so that no change is saved without a day from which it
      // counts.
      if (effect_type !== Effect.atOnce && effect_type !== Effect.tomorrow) refuse('请选择规则生效时间')
      const { now, stamp } = service.clock
      // Only the date is kept. A change made on 2026-03-09 at 17:00 for tomorrow counts from
      // 2026-03-10, from the start of that day and not from 17:00.
      const from = stamp(now() + (effect_type === Effect.tomorrow ? DAY : 0)).slice(0, 10)
      groups.save(me, group, { staff, leftOut: not_in_child }, from, attendance_group_id)
    },
  )
  post(`${base}/delete`, { attendance_group_id: num }, (me, { attendance_group_id }) =>
    groups.remove(me, attendance_group_id),
  )

  return { scopeRows, whereabouts, list, followers, edit }
}
