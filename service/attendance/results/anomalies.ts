/*
 * Shows the attendance of a month as one calendar per person, exports it as a workbook and
 * corrects single days. The list and the export both go through `asked`, which turns the month and
 * the scope into a span, the people in it and a function that makes rows for some of them. A
 * correction starts at `employee`, passes `check` against the day and the plan as they stand, is
 * stored by `results.corrections` and ends with a second look at the recalculated day.
 */
import { array, pipe, regex, transform } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { paged, paging } from '../../ground/pages.ts'
import { sheetOf, writeBook } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { json, num, orNum, orText, realDate, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter } from '../../ground/days.ts'
import { type AttendancePlan, AttendanceType, isPainted, shiftsInPlan } from '../groups/groups-plans.ts'
import { datesOf } from '../roster/roster.ts'
import { GRANTED } from '../whereabouts.ts'
import { dayToCorrect, OVERTIME_SHIFT } from './anomalies-day.ts'
import { type CorrectedDay, type CorrectedRow, correctedRow } from './corrections.ts'
import { DayKind, Handling } from './day.ts'
import { reportExports } from './exports.ts'
import { overtimeOnFreeDay } from './overtime-day.ts'
import { daysOf, inParts, sum } from './report.ts'
import type { ResultDay } from './results.ts'
import { PunchStatus } from './slots.ts'
import { peopleIn, personColumns, scopeQuery, type ScopeQuery } from './whom.ts'
import { headOf, KIND_NAMES } from './words.ts'

/** What stands in a narrow cell: days like any other are quiet. */
const SHORT: Readonly<Record<DayKind, string>> = {
  ...KIND_NAMES,
  [DayKind.none]: '',
  [DayKind.rest]: '休',
  [DayKind.normal]: '',
}
/**
 * A free day with overtime goes out as `DayKind.normal`, while the names still follow `why` or its
 * real kind, so the texts can keep saying that it was free.
 */
function dayShown(day: ResultDay) {
  const { date, kind, why, texts, isCorrected, turn } = day
  return {
    day: date,
    // A free day can be put right like any other when he has worked on it.
    abnormal_type: kind === DayKind.rest && overtimeOnFreeDay(day).length ? DayKind.normal : kind,
    abnormal_type_cn: why || KIND_NAMES[kind],
    abnormal_type_cn_simple: SHORT[kind],
    abnormal: texts,
    is_adjust: Number(isCorrected),
    staff_status: turn || ('' as const),
  }
}

/**
 * `asked` cuts the dash out and hands `202603` on, so `2026-3` and `2026-13` have to fail here.
 */
const month = pipe(text, regex(/^\d{4}-(0[1-9]|1[0-2])$/))
/** As `YYYYMMDD` or `YYYY-MM-DD`. */
const day = pipe(
  text,
  transform((value) => value.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')),
  transform(realDate),
)
const query = { ...scopeQuery, month }
const MANY = { page: 1, page_size: 1_000 }

/** A month day by day, with all that went wrong in it, and how somebody's day is put right. */
export function anomalyCalls(house: House) {
  const { service, people, attendance, results } = house
  const { get, post } = service.for('abnormal_processing')
  const base = 'desktop/customer.CustomerAttendanceAbnormal'
  const exports = reportExports(house, 'anomaly_exports', 'customer_attendance_abnormal_export_records_id')

  function asked(me: Member, { month, ...scope }: ScopeQuery & { month: string }) {
    const dates = datesOf(month.replace('-', ''))
    const span = { first: dates[0]!, last: dates.at(-1)!, dates }
    const days = daysOf(house, me, span)
    return {
      span,
      staff: peopleIn(house, me, scope, span.first, span.last),
      // Works on a portion of the people, so the list pays for one page and the export can go on
      // in parts.
      rows: (staff: readonly Staff[]) =>
        days(staff).map(({ person, days }) => ({ ...person, calendar: days.map(dayShown) })),
    }
  }

  const list = get(`${base}/list`, { ...query, ...paging }, (me, { page, page_size, limit, ...wanted }) => {
    const { span, staff, rows } = asked(me, wanted)
    // Cuts the page before any day is worked out, as the days are the costly part.
    const { data, total } = paged(staff, { page, page_size, limit })
    return { header_calendar: span.dates.map(headOf), list: { data: rows(data), total } }
  })

  get(`${base}/export`, query, (me, wanted) =>
    exports.start(me, { title: '异常处理结果', dateRange: wanted.month }, (tell) => {
      const { span, staff, rows } = asked(me, wanted)
      type Row = ReturnType<typeof rows>[number]
      const name = `异常处理结果${wanted.month}`
      const columns = [
        ...personColumns,
        ...span.dates.map((title, index) => ({
          title,
          // Column and calendar are matched by position, so `daysOf` has to give a day for each
          // date of the span, in the same order. Texts win over the short mark: a free day without
          // any shows 休, an ordinary one stays empty.
          value: (row: Row) => {
            const { abnormal, abnormal_type_cn_simple } = row.calendar[index]!
            return abnormal.join('；') || abnormal_type_cn_simple
          },
        })),
      ]
      // Portions come in as sizes and go out as a running sum: 50 and then 30 are told as 50 and
      // 80 of all the people.
      let done = 0
      const count = (some: number) => tell((done += some), staff.length)
      return writeBook(name, [sheetOf({ name, columns, rows: inParts(staff, span, rows, count) })])
    }),
  )
  get(
    `${base}/getExportProgress`,
    { customer_attendance_abnormal_export_records_id: num },
    (me, { customer_attendance_abnormal_export_records_id: id }) => exports.progress(me, id),
  )
  get(`${base}/exportRecord`, {}, (me) => exports.list(me, MANY))

  // An unknown id and a person of another customer get the same refusal, since `undefined` doesn't
  // equal the caller's `customer_id`.
  function employee({ customer_id }: Member, staff_id: number) {
    const staff = people.staff(staff_id)
    return staff?.customer_id === customer_id ? staff : refuse('员工不存在')
  }
  get(`${base}/getStaffAttendanceGroupClasses`, { staff_id: num, date: day }, (me, { staff_id, date }) =>
    dayToCorrect(house, me, employee(me, staff_id), date),
  )

  post(
    `${base}/adjust`,
    {
      staff_id: num,
      date: day,
      shift_setting_id: orNum(),
      day_type: num,
      data: json(array(correctedRow)),
      remark: orText(),
    },
    (me, { staff_id, date, ...wanted }) => {
      const staff = employee(me, staff_id)
      // Taking a correction back needs neither plan nor punches, so it leaves before those are
      // looked at.
      if (wanted.day_type === Handling.undo) {
        if (!results.corrections.undo(staff_id, date)) refuse('当天的修改已被撤销')
        return
      }
      const [day] = results.of(me)(staff).between(date, date) as [ResultDay]
      const plan = attendance.groups.plans(me).group(staff_id, date)
      if (day.why || !plan) return refuse(day.why)
      // Gets the id as it was sent: `checkShift` compares it with `OVERTIME_SHIFT`, and raising it
      // to at least 0 comes after.
      check(day, plan, wanted)
      // Overtime leaves a free day free.
      const shift_setting_id = Math.max(0, wanted.shift_setting_id)
      results.corrections.correct(
        staff,
        date,
        { ...wanted, shift_setting_id },
        {
          isPlanned: plan.attendance_type === AttendanceType.shifts,
          by: me.staff_id,
          now: service.clock.stamp(),
        },
      )
      // Read again after the write, because planned minutes and time away have to be those of the
      // corrected day.
      const [corrected] = results.of(me)(staff).between(date, date)
      const allowed = wholeDayAway(corrected!)
      if (allowed) refuse(`当天已批准${allowed}，如需更正，请先撤销该申请`)
    },
  )

  return { list }
}

/** As what somebody was allowed to be away all day, if he was: no punch changes that. */
const wholeDayAway = ({ planned, away }: ResultDay) =>
  planned.minutes > 0 && sum(away, (one) => one.minutes) >= planned.minutes
    ? GRANTED[away.find((one) => one.minutes)!.kind]
    : ''

const isStatus = (status: number) => status > 0 && (Object.values(PunchStatus) as number[]).includes(status)

type Wanted = Pick<CorrectedDay, 'day_type' | 'shift_setting_id'> & { data: readonly CorrectedRow[] }

/** Refuses what a day can't be made of. */
function check(day: ResultDay, plan: AttendancePlan, { day_type, shift_setting_id, data }: Wanted) {
  // Corrected punches are open to groups of either sort; turning a day into rest, absence or
  // leave-rest is left to shift groups whose hours aren't painted. An unknown type is refused
  // before that, with a message of its own.
  const isPlanned = plan.attendance_type === AttendanceType.shifts
  if (day_type === Handling.attendance) {
    if (isPlanned && !isPainted(plan) && !shift_setting_id) refuse('请选择班次')
    checkShift(day, plan, shift_setting_id)
    checkPunches(day, data)
  } else if (![Handling.rest, Handling.absent, Handling.leaveRest].includes(day_type as never))
    refuse('请选择处理类型')
  else if (!isPlanned || isPainted(plan)) refuse('只有固定排班的排班制考勤组可以切换处理类型')
}

/** It has to be one that is offered for the day, which may have been planned otherwise meanwhile. */
function checkShift(day: ResultDay, plan: AttendancePlan, shift_setting_id: number) {
  const hasOvertime = overtimeOnFreeDay(day).length > 0
  // May hold `undefined` or `false`, which match nothing, as an id of 0 skips the comparison. With
  // 3 planned, 3 and 5 in the plan and no overtime, 5 passes and 7 is refused.
  const offered = [day.planned.shift?.shift_setting_id, ...shiftsInPlan(plan), hasOvertime && OVERTIME_SHIFT]
  if (shift_setting_id && !offered.includes(shift_setting_id)) refuse('班次在考勤组中发生变动，请刷新后重试')
  // Without a chosen shift the day needs planned minutes or overtime, or there is nothing to which
  // a punch could belong.
  if (!shift_setting_id && !day.planned.minutes && !hasOvertime) refuse('当天没有排班，没有可调整的打卡')
}

function checkPunches({ date }: ResultDay, data: readonly CorrectedRow[]) {
  if (!data.length || data.some((row) => !row.clock_time)) refuse('请编辑调整时间')
  // Times are compared as text, where `2026-03-11 00:00` comes after the bare `2026-03-11`. For
  // that date, times up to the end of 2026-03-12 pass and those of 2026-03-13 don't, so work past
  // midnight can be entered.
  if (data.some(({ clock_time }) => clock_time < date || clock_time.slice(0, 10) > dayAfter(date)))
    refuse('调整时间不属于该考勤日期')
  if (!data.every(({ status }) => isStatus(status))) refuse('请调整状态')
}
