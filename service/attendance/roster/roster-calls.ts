import { array, object, pipe, transform } from 'valibot'
import { refuse, type Tell } from '../../frame.ts'
import { bitByBit } from '../../ground/bit-by-bit.ts'
import { paged, paging } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import type { House } from '../../house.ts'
import { ids, json, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import type { Department, Staff } from '../../people/directory.ts'
import { DayType, type ScheduledDay, scheduledDay, UNPLANNED } from '../groups/groups-plans.ts'
import { rosterSheets } from './roster-sheets.ts'
import { month, type PlannedMonth, type Planner, REST, rosters, shiftRecord } from './roster.ts'

/** So many people begin to follow a cycle at once. */
const TOGETHER = 10

/** Days of a page as they come back; those that nobody could change are left out. */
const sentCells = json(
  pipe(
    array(
      object({
        staff_id: num,
        date: orDate,
        allow_change: orNum(),
        shift_setting_id: orNum(),
        shift_type_by_day: orNum(),
        work_day: orNum(),
        seen: orText(),
      }),
    ),
    transform((cells) => cells.filter((cell) => cell.date && cell.allow_change === 1)),
  ),
)
/** What a cell means, whatever else came with it. */
function dayIn({ shift_setting_id, shift_type_by_day, work_day }: ScheduledDay): ScheduledDay {
  if (shift_setting_id) return scheduledDay(shift_setting_id)
  return shift_type_by_day === DayType.rest
    ? scheduledDay(0, DayType.rest, Number(work_day === 1))
    : UNPLANNED
}

/** A department with those who are planned in it, and with the departments below. */
interface Branch {
  depart_id: number
  depart_name: string
  staff_list: (Pick<Staff, 'depart_id' | 'staff_id' | 'real_name' | 'avatar'> & { cycle_name: string })[]
  children: Branch[]
}

export function rosterCalls(house: House) {
  const { service, people, attendance, jobs } = house
  const { groups } = attendance
  const roster = rosters(house)
  const { get, post } = service.for('attendance_schedule')
  const base = 'desktop/customer.CustomerShiftRecord'
  const own = { attendance_group_id: num }

  /** Departments that have somebody here, within those above them. */
  function byDepartment(departments: readonly Department[], present: readonly PlannedMonth[]) {
    /** To which who is in no department yet belongs. */
    const company = departments.find(({ parent_id }) => !parent_id)?.depart_id ?? 0
    const staff = new Map<number, Branch['staff_list']>(departments.map(({ depart_id }) => [depart_id, []]))
    for (const { staff: one, cycle } of present) {
      const { depart_id, staff_id, real_name, avatar } = one
      const cycle_name = cycle?.cycle_name ?? ''
      staff.get(depart_id || company)?.push({ depart_id, staff_id, real_name, avatar, cycle_name })
    }
    const below = (parent_id: number): Branch[] =>
      departments
        .filter((one) => one.parent_id === parent_id)
        .map(({ depart_id, depart_name }) => ({
          depart_id,
          depart_name,
          staff_list: staff.get(depart_id)!,
          children: below(depart_id),
        }))
    return below(0)
  }

  const edit = get(
    `${base}/edit`,
    { ...own, ...paging, month, real_name: orText() },
    (me, { attendance_group_id, month, real_name, ...page }) => {
      const { group, plan, pool } = roster.planned(me, attendance_group_id)
      const { everybody, row } = roster.monthOf(me, attendance_group_id, month)
      const days = roster.header(month)
      const shifts = attendance.shifts.all(me)
      const departments = people.departments(me.customer_id)
      const name = personName(real_name).toLowerCase()
      return async () => {
        const planned = await everybody()
        const counts = new Map<string, number>()
        // Days may still have a shift that the group doesn't offer any more.
        const worked = new Set(pool.map(({ shift_setting_id }) => shift_setting_id))
        await bitByBit(planned, (one) => {
          for (const { date, day } of one.days) {
            const key = `${date} ${day.shift_setting_id || (day.shift_type_by_day === DayType.rest ? REST : '')}`
            counts.set(key, (counts.get(key) ?? 0) + 1)
            worked.add(day.shift_setting_id)
          }
        })
        const count = (what: number | string) => days.map(({ date }) => counts.get(`${date} ${what}`) ?? 0)
        const { data, total } = paged(
          planned.filter(({ staff }) => staff.real_name.toLowerCase().includes(name)),
          page,
        )
        const present = planned.filter(({ isPresent }) => isPresent)
        return {
          header: days,
          shift_list: { data: await bitByBit(data, row), total },
          info: {
            attendance_group_name: group.attendance_group_name,
            attendance_describe: pool.map(shiftRecord),
            attendance_value: plan,
          },
          shift_statistics: [
            ...shifts
              .filter((shift) => worked.has(shift.shift_setting_id))
              .map((shift) => ({ ...shiftRecord(shift), shift_statistics: count(shift.shift_setting_id) })),
            {
              shift_setting_id: 0,
              shift_name: REST,
              shift_type_by_day: DayType.rest,
              shift_statistics: count(REST),
            },
          ],
          staff_list_by_department: byDepartment(departments, present),
          rank_auto_list: plan.shift_cycle.filter((cycle) => cycle.is_auto_monthly),
          customer_staff_infos: present.map(({ staff: { staff_id, real_name } }) => ({
            staff_id,
            real_name,
          })),
        }
      }
    },
  )

  post(`${base}/edit`, { ...own, shift_list: sentCells }, (me, { attendance_group_id, shift_list }) =>
    roster.save(
      me,
      attendance_group_id,
      shift_list.map((cell) => ({ ...cell, day: dayIn(cell) })),
    ),
  )
  post(
    `${base}/modifyUnShiftsStatus`,
    { ...own, attendance_value: json(object({ no_rostering_clock_in_rules: orText() })) },
    (me, { attendance_group_id, attendance_value }) => {
      roster.planned(me, attendance_group_id)
      groups.setUnplannedRule(me, attendance_group_id, attendance_value.no_rostering_clock_in_rules)
    },
  )
  interface Followers {
    me: Planner
    attendance_group_id: number
    staff_ids: number[]
    shift_cycle_id: number
    start_date: string
  }
  const follow = jobs.many('follow cycle', (all: Followers) =>
    roster.begin(all.me, all.attendance_group_id, all.staff_ids, all.shift_cycle_id, all.start_date),
  )
  post(
    `${base}/batchSetStaffCycleAutoShift`,
    { ...own, staff_ids: ids, shift_cycle_id: num, start_date: mustDate('请选择排班开始日期') },
    ({ staff_id, customer_id }, { staff_ids, ...cycle }) => {
      if (!staff_ids.length) refuse('请选择排班人员')
      const some = Array.from({ length: Math.ceil(staff_ids.length / TOGETHER) }, (_, at) => ({
        ...cycle,
        me: { staff_id, customer_id },
        staff_ids: staff_ids.slice(at * TOGETHER, (at + 1) * TOGETHER),
      }))
      return (tell: Tell) => follow(some, tell)
    },
  )
  post(
    'desktop/customer.customerShiftRecord/delStaffCycleAutoShift',
    { ...own, staff_id: num, shift_cycle_id: num },
    (me, { attendance_group_id, staff_id, shift_cycle_id }) =>
      roster.end(me, attendance_group_id, staff_id, shift_cycle_id),
  )

  rosterSheets(house, roster)
  return { edit }
}
