import { array, object, pipe, regex, transform } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import { paged, paging } from '../ground/pages.ts'
import { type SheetColumn, readSheet, SYSTEM_NUMBER, takeAll, writeSheet } from '../ground/workbooks.ts'
import type { House } from '../house.ts'
import { ids, json, mustDate, num, orDate, orNum, orText, text } from '../input.ts'
import { DayType, type ScheduledDay, scheduledDay, UNPLANNED } from './groups-plans.ts'
import { datesOf, rosters, shiftRecord } from './roster.ts'

const month = pipe(text, regex(/^\d{4}(0[1-9]|1[0-2])$/))
const REST = '休'
const LEAVE_REST = '假休'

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

export function rosterCalls(house: House) {
  const { service, people, files, attendance } = house
  const { groups } = attendance
  const roster = rosters(house)
  const { get, post } = service.for('attendance_schedule')
  const base = 'desktop/customer.CustomerShiftRecord'
  const own = { attendance_group_id: num }

  /** Departments that have somebody here, within those above them. */
  function byDepartment(me: Member, rows: ReturnType<typeof roster.rows>) {
    const departments = people.departments(me.customer_id)
    const staff = rows.map(({ staff_id, real_name, cycle_name }) => {
      const { depart_id, avatar } = people.staff(staff_id)!
      return { depart_id, staff_id, real_name, avatar, cycle_name }
    })
    const below = (parent_id: number): object[] =>
      departments
        .filter((one) => one.parent_id === parent_id)
        .map(({ depart_id, depart_name }) => ({
          depart_id,
          depart_name,
          staff_list: staff.filter((one) => one.depart_id === depart_id),
          children: below(depart_id),
        }))
    return below(0)
  }

  get(
    `${base}/edit`,
    { ...own, ...paging, month, real_name: orText() },
    (me, { attendance_group_id, month, real_name, ...page }) => {
      const { group, plan, pool } = roster.planned(me, attendance_group_id)
      const rows = roster.rows(me, attendance_group_id, month)
      const days = roster.header(month)
      const name = real_name.trim().toLowerCase()
      const count = (isMeant: (day: ScheduledDay) => boolean) => {
        const counts = new Map<string, number>()
        for (const { shift_list } of rows)
          for (const cell of shift_list)
            if (isMeant(cell)) counts.set(cell.date, (counts.get(cell.date) ?? 0) + 1)
        return days.map(({ date }) => counts.get(date) ?? 0)
      }
      // Days may still have one that the group doesn't offer any more.
      const worked = new Set(rows.flatMap((row) => row.shift_list.map((cell) => cell.shift_setting_id)))
      for (const { shift_setting_id } of pool) worked.add(shift_setting_id)
      const { data, total } = paged(
        rows.filter((row) => row.real_name.toLowerCase().includes(name)),
        page,
      )
      const members = groups.members(me)
      const present = rows.filter(({ staff_id }) => members.has(staff_id))
      return {
        header: days,
        shift_list: { data, total },
        info: {
          attendance_group_name: group.attendance_group_name,
          attendance_describe: pool.map(shiftRecord),
          attendance_value: plan,
        },
        shift_statistics: [
          ...attendance.shifts
            .all(me)
            .filter((shift) => worked.has(shift.shift_setting_id))
            .map((shift) => ({
              ...shiftRecord(shift),
              shift_statistics: count((day) => day.shift_setting_id === shift.shift_setting_id),
            })),
          {
            shift_setting_id: 0,
            shift_name: REST,
            shift_type_by_day: DayType.rest,
            shift_statistics: count((day) => day.shift_type_by_day === DayType.rest),
          },
        ],
        staff_list_by_department: byDepartment(me, present),
        rank_auto_list: plan.shift_cycle.filter((cycle) => cycle.is_auto_monthly),
        customer_staff_infos: present.map(({ staff_id, real_name }) => ({ staff_id, real_name })),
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
  post(
    `${base}/batchSetStaffCycleAutoShift`,
    { ...own, staff_ids: ids, shift_cycle_id: num, start_date: mustDate('请选择排班开始日期') },
    (me, { attendance_group_id, staff_ids, shift_cycle_id, start_date }) => {
      if (!staff_ids.length) refuse('请选择排班人员')
      roster.begin(me, attendance_group_id, staff_ids, shift_cycle_id, start_date)
    },
  )
  post(
    'desktop/customer.customerShiftRecord/delStaffCycleAutoShift',
    { ...own, staff_id: num, shift_cycle_id: num },
    (me, { attendance_group_id, staff_id, shift_cycle_id }) =>
      roster.end(me, attendance_group_id, staff_id, shift_cycle_id),
  )

  const sheet = { ...own, month }
  get('desktop/excel.Excel/exportCustomerShiftRecord', sheet, (me, { attendance_group_id, month }) => {
    const { group } = roster.planned(me, attendance_group_id)
    const rows = roster.rows(me, attendance_group_id, month)
    type Row = (typeof rows)[number]
    const columns: SheetColumn<Row>[] = [
      { title: SYSTEM_NUMBER, value: (row) => row.staff_id },
      { title: '姓名', value: (row) => row.real_name },
      ...datesOf(month).map((date) => ({
        title: date,
        width: 12,
        value: (row: Row) => row.shift_list.find((cell) => cell.date === date)?.shift_name,
      })),
    ]
    return files.made(me, () => writeSheet(`${group.attendance_group_name}排班表${month}`, columns, rows))
  })

  post(
    'desktop/excel.Excel/importCustomerShiftRecord',
    sheet,
    (me, { attendance_group_id, month }, [file]) => {
      const { pool } = roster.planned(me, attendance_group_id)
      return async () => {
        const dates = datesOf(month)
        const read = await readSheet(file, {
          staff_id: [SYSTEM_NUMBER, num],
          ...Object.fromEntries(dates.map((date) => [date, [date, orText()] as const])),
        })
        service.transact(() => {
          const before = new Map(
            roster.rows(me, attendance_group_id, month).map((row) => [row.staff_id, row.shift_list]),
          )
          takeAll(read, (line) => {
            const { staff_id } = line
            const cells = before.get(staff_id) ?? refuse('该员工不属于该考勤组')
            // What reads as before stays, also a shift that the group doesn't have any more.
            const changed = cells.filter(({ date, shift_name }) => textOn(line, date) !== shift_name)
            const days = changed.map(({ date }) => ({ staff_id, date, day: named(textOn(line, date)) }))
            roster.save(me, attendance_group_id, days)
          })
        })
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
}
const textOn = (line: object, date: string) => String((line as Record<string, unknown>)[date] ?? '').trim()
