import { array, object, pipe, regex, transform } from 'valibot'
import { type Member, refuse, type Tell } from '../../frame.ts'
import { bitByBit } from '../../ground/bit-by-bit.ts'
import { monthDay } from '../../ground/days.ts'
import { begunWith, comingBack, differing, readBack, sentSheets } from '../../ground/edited-sheets.ts'
import { paged, paging } from '../../ground/pages.ts'
import { readAll, refuseRows, type SheetColumn, writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { ids, json, mustDate, num, orDate, orNum, orText, text } from '../../input.ts'
import type { Department, Staff } from '../../people/directory.ts'
import { DayType, type ScheduledDay, scheduledDay, UNPLANNED } from '../groups/groups-plans.ts'
import { refuseElsewhere, seenStateOf } from './roster-edits.ts'
import { datesOf, type PlannedMonth, type Planner, rosters, shiftRecord } from './roster.ts'

const month = pipe(text, regex(/^\d{4}(0[1-9]|1[0-2])$/))
const REST = '休'
const LEAVE_REST = '假休'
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
  const { service, people, files, attendance, jobs } = house
  const { groups } = attendance
  const roster = rosters(house)
  const { get, post } = service.for('attendance_schedule')
  const base = 'desktop/customer.CustomerShiftRecord'
  const own = { attendance_group_id: num }

  /** Departments that have somebody here, within those above them. */
  function byDepartment(departments: readonly Department[], present: readonly PlannedMonth[]) {
    const staff = new Map<number, Branch['staff_list']>(departments.map(({ depart_id }) => [depart_id, []]))
    for (const { staff: one, cycle } of present) {
      const { depart_id, staff_id, real_name, avatar } = one
      const cycle_name = cycle?.cycle_name ?? ''
      staff.get(depart_id)?.push({ depart_id, staff_id, real_name, avatar, cycle_name })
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
      const name = real_name.trim().toLowerCase()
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

  const sheet = { ...own, month }
  interface Line {
    /** Where it stands in its workbook. */
    row: number
    me: Planner
    attendance_group_id: number
    staff_id: number
    /** Short, for there are many. */
    days: [date: string, seen: string, ...day: Parameters<typeof scheduledDay>][]
  }
  const plan = jobs.many('import roster', ({ me, attendance_group_id, staff_id, days }: Line) =>
    roster.save(
      me,
      attendance_group_id,
      days.map(([date, seen, ...day]) => ({ staff_id, date, seen, day: scheduledDay(...day) })),
    ),
  )
  /** A month with a column for each day, as it goes out and as it is when it comes back. */
  function sheetOf(me: Member, attendance_group_id: number, month: string) {
    const { everybody, nameOf } = roster.monthOf(me, attendance_group_id, month)
    const dates = datesOf(month)
    const days = dates.map((date): SheetColumn<PlannedMonth> => {
      const value = ({ days }: PlannedMonth) => {
        const known = days.find((one) => one.date === date)
        return known && nameOf(known)
      }
      return { title: date, width: 12, value }
    })
    return { dates, days, everybody }
  }
  get('desktop/excel.Excel/exportCustomerShiftRecord', sheet, (me, { attendance_group_id, month }) => {
    const { group } = roster.planned(me, attendance_group_id)
    const { days, everybody } = sheetOf(me, attendance_group_id, month)
    const columns = comingBack(days, ({ staff }) => staff)
    return files.made(me, async () =>
      writeSheet(`${group.attendance_group_name}排班表${month}`, columns, await everybody()),
    )
  })

  const sheets = sentSheets(house)
  post(
    'desktop/excel.Excel/importCustomerShiftRecord',
    sheet,
    (me, { attendance_group_id, month }, [file]) => {
      const { pool } = roster.planned(me, attendance_group_id)
      const { staff_id: planner, customer_id } = me
      return async (tell: Tell) => {
        const { dates, days: columns, everybody } = sheetOf(me, attendance_group_id, month)
        const read = await readBack(file, dates)
        const sent = { by: planner, about: `roster ${attendance_group_id} ${month}`, file: file!.name }
        const earlier = sheets.earlier(sent)
        const present = new Map((await everybody()).map((one) => [one.staff.staff_id, one]))
        const taken = await readAll(read, ({ row, staff_id, made, written }) => {
          const known = present.get(staff_id)
          const { before, now } = begunWith(columns, { staff_id, made, written }, known, earlier)
          const edited = differing(differing(dates, written, before), written, now)
          const days = edited.map((date): Line['days'][number] => {
            if (!known) return refuse('该员工不属于该考勤组')
            const { real_name } = known.staff
            const { day } = known.days.find((one) => one.date === date) ?? refuseElsewhere(real_name, date)
            if (differing([date], before, now).length)
              refuse(
                `${real_name}${monthDay(date)}的排班在导出后已改为“${now[date] || '未排班'}”，请重新导出后再修改`,
              )
            const { shift_setting_id, shift_type_by_day, work_day } = named(written[date]!)
            return [date, seenStateOf(day), shift_setting_id, shift_type_by_day, work_day]
          })
          return { row, me: { staff_id: planner, customer_id }, attendance_group_id, staff_id, days }
        })
        await plan(
          taken.filter(({ days }) => days.length),
          tell,
          refuseRows,
        )
        sheets.keep(sent, read.rows)
      }
      function named(name: string): ScheduledDay {
        if (!name) return UNPLANNED
        if (name === REST || name === LEAVE_REST)
          return scheduledDay(0, DayType.rest, Number(name === LEAVE_REST))
        const shift = pool.find((one) => one.shift_name === name) ?? refuse(`考勤组中没有班次“${name}”`)
        return scheduledDay(shift.shift_setting_id)
      }
    },
  )

  return { edit }
}
