import { type Member, refuse, type Tell } from '../../frame.ts'
import { monthDay } from '../../ground/days.ts'
import {
  begunWith,
  comingBack,
  differing,
  readBack,
  sentSheets,
  type SheetTexts,
} from '../../ground/edited-sheets.ts'
import { readAll, refuseRows, type SheetColumn, writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { num } from '../../input.ts'
import { DayType, type ScheduledDay, scheduledDay, UNPLANNED } from '../groups/groups-plans.ts'
import { refuseElsewhere, seenStateOf } from './roster-edits.ts'
import { datesOf, LEAVE_REST, month, type PlannedMonth, type Planner, REST, type Rosters } from './roster.ts'

interface Line {
  /** Where it stands in its workbook. */
  row: number
  me: Planner
  attendance_group_id: number
  staff_id: number
  /** Short, for there are many. */
  days: [date: string, seen: string, ...day: Parameters<typeof scheduledDay>][]
}

/** Under which name a sheet keeps what a shift was called when it was made. */
const called = ({ shift_setting_id }: { shift_setting_id: number }) => `班次${shift_setting_id}`

/** A month of a group as a workbook, which comes back changed. */
export function rosterSheets(house: House, roster: Rosters) {
  const { files, jobs } = house
  const { get, post } = house.service.for('attendance_schedule')
  const sheet = { attendance_group_id: num, month }
  const plan = jobs.many('import roster', ({ me, attendance_group_id, staff_id, days }: Line) =>
    roster.save(
      me,
      attendance_group_id,
      days.map(([date, seen, ...day]) => ({ staff_id, date, seen, day: scheduledDay(...day) })),
    ),
  )
  /**
   * A month with a column for each day, as it goes out and as it is when it comes back: then with the names that the shifts
   * had when it was `made`.
   */
  function sheetOf(me: Member, attendance_group_id: number, month: string) {
    const { everybody, nameOf } = roster.monthOf(me, attendance_group_id, month)
    const dates = datesOf(month)
    const days = (made: SheetTexts = {}) =>
      dates.map((date): SheetColumn<PlannedMonth> => {
        const value = ({ days }: PlannedMonth) => {
          const known = days.find((one) => one.date === date)
          return known && (made[called(known.day)] ?? nameOf(known))
        }
        return { title: date, width: 12, value }
      })
    return { dates, days, everybody }
  }
  get('desktop/excel.Excel/exportCustomerShiftRecord', sheet, (me, { attendance_group_id, month }) => {
    const { group, pool } = roster.planned(me, attendance_group_id)
    const { days, everybody } = sheetOf(me, attendance_group_id, month)
    const names = pool.map((shift) => ({ title: called(shift), value: () => shift.shift_name }))
    const columns = comingBack(days(), ({ staff }) => staff, names)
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
          const { before, now } = begunWith(columns(made), { staff_id, made, written }, known, earlier)
          // He may have written the new name of a shift himself.
          const isAsBefore = (date: string) =>
            !differing([date], before, now).length ||
            !differing([date], before, begunWith(columns(), { staff_id, made, written }, known, earlier).now)
              .length
          const edited = differing(differing(dates, written, before), written, now)
          const days = edited.map((date): Line['days'][number] => {
            if (!known) return refuse('该员工不属于该考勤组')
            const { real_name } = known.staff
            const { day } = known.days.find((one) => one.date === date) ?? refuseElsewhere(real_name, date)
            if (!isAsBefore(date))
              refuse(
                `${real_name}${monthDay(date)}的排班在导出后已改为“${now[date] || '未排班'}”，请重新导出后再修改`,
              )
            const { shift_setting_id, shift_type_by_day, work_day } = named(written[date]!, made)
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
      function named(name: string, made: SheetTexts = {}): ScheduledDay {
        if (!name) return UNPLANNED
        if (name === REST || name === LEAVE_REST)
          return scheduledDay(0, DayType.rest, Number(name === LEAVE_REST))
        const shift =
          pool.find((one) => made[called(one)] === name) ??
          pool.find((one) => one.shift_name === name) ??
          refuse(`考勤组中没有班次“${name}”`)
        return scheduledDay(shift.shift_setting_id)
      }
    },
  )
}
