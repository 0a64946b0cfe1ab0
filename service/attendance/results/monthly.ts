/*
 * Turns each person's days, overtime and leave in a span into a row of counters, leave taken by
 * kind and a cell for each day, along with the columns that show them. `monthly` prepares what all
 * people share, such as leave kinds and headings; for each person `rows` then builds one `month`,
 * which the counters and `taken` only read. The key of a counter names its field in the row and is
 * also what its column reads, so an entry added to either table of counters shows up in both.
 */
import type { Member } from '../../frame.ts'
import type { SheetColumn } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { minutesSince, minutesWithin, rounded } from '../calendar.ts'
import { once } from '../../ground/once.ts'
import { type LeaveKind, LeaveUnit, unitName } from '../leaves/kinds.ts'
import { OvertimeChange, OvertimeMode } from '../overtime-rules.ts'
import { DAY } from '../shifts/shift.ts'
import type { AwayTime } from './away.ts'
import { countedSlots, DayKind, isFault } from './day.ts'
import { type Overtime, overtimeByDay } from './overtime.ts'
import { daysOf, hours, type Span, sum } from './report.ts'
import type { ResultDay } from './results.ts'
import { Clocking, Lateness, PunchStatus, type Slot } from './slots.ts'
import { personColumns } from './whom.ts'
import { cellOf, headOf, TURN_NAMES, wordsOf } from './words.ts'

/** Everything that a month's counters are counted from. */
interface Month {
  days: readonly ResultDay[]
  overtime: readonly Overtime[]
  kindOf(leave: AwayTime): LeaveKind | undefined
}
type Counters = Record<string, readonly [title: string, count: (month: Month) => number]>

/**
 * `of` picks the unit, as the counters need both. For `staff_work_hours`, 480 minutes worked and
 * 60 out make 9 hours, and overtime of 3 hours with 1 `atWork` adds the other 2: 11.
 */
const away = (days: readonly ResultDay[], kind: AwayTime['kind'], of: 'minutes' | 'days') =>
  sum(days, (day) => sum(day.away, (one) => (one.kind === kind ? one[of] : 0)))

const slotsLike = ({ days }: Month, isLike: (slot: Slot) => boolean) =>
  days.flatMap((day) => countedSlots(day).filter(isLike))
/**
 * A slot has a single `lateness`, so the three kinds never overlap: a serious one isn't in `late`
 * as well.
 */
const late = (how: Lateness) => (month: Month) => slotsLike(month, ({ lateness }) => lateness === how)
const early = (month: Month) => slotsLike(month, ({ status }) => status === PunchStatus.early)
const lacks = (type: Clocking) => (month: Month) =>
  slotsLike(month, (slot) => slot.status === PunchStatus.missing && slot.clocking_type === type).length
const minutes = (slots: readonly Slot[]) => sum(slots, (slot) => slot.minutes)

/**
 * Without a `mode` it takes overtime of every mode. `!mode` holds for 0 too, so a mode passed here
 * has to be another number.
 */
const overtime =
  (worth: number, mode?: number) =>
  ({ overtime }: Month) =>
    rounded(sum(overtime, (one) => (one.worth === worth && (!mode || one.mode === mode) ? one.hours : 0)))
const { timeOff, pay } = OvertimeChange
const { workday, restDay, holiday } = OvertimeMode

/** What is counted of a month, in the order of its columns. */
const COUNTERS = {
  attendance_actual: [
    '考勤天数',
    ({ days, kindOf }) =>
      rounded(
        sum(days, (day) => day.attended + sum(day.away, (one) => (kindOf(one)?.paid === 0 ? 0 : one.days))),
      ),
  ],
  attendance: ['出勤天数', ({ days }) => rounded(sum(days, (day) => day.attended))],
  rest: ['休息天数', ({ days }) => rounded(sum(days, (day) => day.rested))],
  work_hours: ['工作时长(小时)', ({ days }) => hours(sum(days, (day) => day.worked))],
  staff_work_hours: [
    '用工总时长(小时)',
    ({ days, overtime }) =>
      rounded(
        (sum(days, (day) => day.worked) + away(days, 'out', 'minutes') + away(days, 'trip', 'minutes')) / 60 +
          sum(overtime, (one) => one.hours - one.atWork),
      ),
  ],
  late: ['迟到次数', (month) => late(Lateness.late)(month).length],
  late_hours: ['迟到时长(分钟)', (month) => minutes(late(Lateness.late)(month))],
  serious_late: ['严重迟到次数', (month) => late(Lateness.serious)(month).length],
  serious_late_hours: ['严重迟到时长(分钟)', (month) => minutes(late(Lateness.serious)(month))],
  absent_late: ['旷工迟到次数', (month) => late(Lateness.absent)(month).length],
  early_leave: ['早退次数', (month) => early(month).length],
  early_leave_hours: ['早退时长(分钟)', (month) => minutes(early(month))],
  work_lack: ['上班缺卡次数', lacks(Clocking.coming)],
  close_lack: ['下班缺卡次数', lacks(Clocking.leaving)],
  absent_day: [
    '旷工天数',
    ({ days }) =>
      rounded(
        sum(days, (day) =>
          // Who keeps the records can call a free day one as well.
          day.kind === DayKind.absent ? (day.planned.days || 1) - sum(day.away, (one) => one.days) : 0,
        ),
      ),
  ],
  trip_hours: ['出差时长(天)', ({ days }) => rounded(away(days, 'trip', 'days'))],
  out_hours: ['外出时长(小时)', ({ days }) => hours(away(days, 'out', 'minutes'))],
} satisfies Counters
/**
 * Kept apart from `COUNTERS` so that the leave columns can stand between them. Both end up in one
 * `attendance_data`, where a key used in both tables would overwrite the earlier count.
 */
const OVERTIME = {
  overtime_rest: ['转调休总时长(小时)', overtime(timeOff)],
  work_rest: ['加班转调休-工作日', overtime(timeOff, workday)],
  rest_rest: ['加班转调休-休息日', overtime(timeOff, restDay)],
  holiday_rest: ['加班转调休-节假日', overtime(timeOff, holiday)],
  overtime_pay: ['转加班费总时长(小时)', overtime(pay)],
  work_overtime_pay: ['加班转加班费-工作日', overtime(pay, workday)],
  rest_overtime_pay: ['加班转加班费-休息日', overtime(pay, restDay)],
  holiday_overtime_pay: ['加班转加班费-节假日', overtime(pay, holiday)],
} satisfies Counters

/** What was taken of a kind of leave, in its own unit. */
const taken = ({ days, kindOf }: Month, kind: LeaveKind) => {
  // Each piece of leave keeps its day, since the plan of that day decides below how much the piece
  // weighs.
  const those = days.flatMap((day) =>
    day.away
      .filter((one) => kindOf(one)?.vacation_setting_id === kind.vacation_setting_id)
      .map((one) => ({ ...one, day })),
  )
  // Kinds counted in hours go by minutes alone; `natural_days` has no effect on them.
  if (kind.vacation_unit === LeaveUnit.hour) return hours(sum(those, (one) => one.minutes))
  return rounded(
    sum(those, ({ day: { date, planned }, ...one }) => {
      if (!kind.natural_days) return one.days
      // Every day is a whole one, however long he would have worked.
      const [from, to] = [minutesSince(date, one.start_time), minutesSince(date, one.end_time)]
      // The share of that day's plan: 240 minutes of 480 are half a day, and all 600 of a long
      // shift are one day, not more. Without a plan, and with no `days` noted, the part between
      // the two midnights is rounded up to half days: 08:00 to 12:00 is 240 / 1440, which gives
      // 0.5, and anything over twelve hours gives 1.
      if (planned.minutes) return one.minutes / planned.minutes
      // A day that nobody has planned is like a usual one, and a free one may begin as a night shift ends.
      return one.days || Math.ceil((minutesWithin([[0, DAY]], from, to) / DAY) * 2) / 2
    }),
  )
}

/** What everybody's days came to, counted. */
export function monthly(house: House, me: Member, span: Span) {
  const days = daysOf(house, me, span)
  const overtime = overtimeByDay(house, me)
  const kinds = house.leaves.kinds(me.customer_id)
  const type = house.service.db
    .prepare<[number], number>("SELECT content ->> 'type' FROM approvals WHERE staff_approval_id = ?")
    .pluck()
  // The same request is asked about again for each kind of leave and by `attendance_actual`, hence
  // `once` around the query.
  const kindOfRequest = once((staff_approval_id: number) => {
    // A request that isn't found gives NaN, which equals no id, so its leave has no kind: it
    // appears in no leave column, but `attendance_actual` still counts its days, as only `paid ===
    // 0` leaves them out.
    const id = Number(type.get(staff_approval_id))
    return kinds.find((kind) => kind.vacation_setting_id === id)
  })
  // Trips and time out have no kind, so they count as attended in `attendance_actual`. Half a day
  // worked with half a day of unpaid leave gives 0.5 there; with paid leave it gives 1.
  const kindOf = ({ kind, staff_approval_id }: AwayTime) =>
    kind === 'leave' ? kindOfRequest(staff_approval_id) : undefined
  const counters: [string, Counters[string]][] = [...Object.entries(COUNTERS), ...Object.entries(OVERTIME)]
  const heads = {
    header_vacation: kinds.map((kind) => `${kind.vacation_name}(${unitName(kind)})`),
    header_calendar: span.dates.map((date) => Object.values(headOf(date)).join(' ')),
  }

  const rows = (people: readonly Staff[]) =>
    days(people).map(({ staff, person, days }) => {
      const month = { days, overtime: overtime(staff, days), kindOf }
      const attendance_data = Object.fromEntries(counters.map(([name, [, count]]) => [name, count(month)]))
      return {
        ...person,
        attendance_data,
        overtime_pay: attendance_data.overtime_pay!,
        vacation_data: kinds.map((kind) => taken(month, kind)),
        calendar_data: days.map((day) => ({
          attendance_results: wordsOf(day),
          normal: isFault(day.kind) ? 2 : 1,
          tag: TURN_NAMES[day.turn],
        })),
      }
    })
  type Row = ReturnType<typeof rows>[number]
  const columnsOf = (some: Counters): SheetColumn<Row>[] =>
    Object.entries(some).map(([name, [title]]) => ({ title, value: (row) => row.attendance_data[name] }))
  return {
    heads,
    rows,
    columns: [
      ...personColumns,
      ...columnsOf(COUNTERS),
      ...heads.header_vacation.map((title, index) => ({
        title: `请假-${title}`,
        // `vacation_data` and `header_vacation` are both mapped from `kinds`, so one index fits
        // both.
        value: (row: Row) => row.vacation_data[index],
      })),
      ...columnsOf(OVERTIME),
      ...heads.header_calendar.map((title, index) => ({
        title,
        value({ calendar_data }: Row) {
          const { tag, attendance_results } = calendar_data[index]!
          return cellOf(tag, attendance_results)
        },
      })),
    ],
  }
}
