/*
 * Builds the report in which each punch is a row, with the columns for it and a count per person.
 * Rows come from the worked-out days, where `judged` looks up what a punch was used for; the count
 * asks the database directly and works out no days. Both therefore carry the same filters, once in
 * `isMeant` and once in SQL.
 */
import type { Member } from '../../frame.ts'
import type { SheetColumn } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter } from '../../ground/days.ts'
import { TYPES } from '../groups/groups-calls.ts'
import { GRANTED } from '../whereabouts.ts'
import { type ClockRecord, ClockWay } from './clockings.ts'
import { slotText } from './day.ts'
import { isForOvertime } from './overtime-day.ts'
import { daysOf, type ReportQuery, type Span } from './report.ts'
import type { ResultDay } from './results.ts'
import { CLOCKING_NAMES, PUNCH_STATUS_NAMES } from './slots.ts'
import { personColumns } from './whom.ts'
import { wordsOf } from './words.ts'

/**
 * Stands in for the name of the machine where a punch has none.
 */
const WAYS: Record<number, string> = {
  [ClockWay.place]: '地点打卡',
  [ClockWay.machine]: '考勤机打卡',
  [ClockWay.face]: '人脸地点打卡',
}

/** What became of a punch. */
function judged(day: ResultDay, { clocking_id, time }: ClockRecord) {
  // A punch counts for attendance only if one of the day's slots holds it.
  const slot = day.slots.find(({ punch }) => punch?.clocking_id === clocking_id)
  if (slot)
    return {
      attendance_time: slot.due,
      status_cn: PUNCH_STATUS_NAMES[slot.status],
      describe: slotText(slot),
      clocking_type_name: CLOCKING_NAMES[slot.clocking_type],
    }
  // For the rest the reasons go in order: a corrected day, overtime, a day with slots, where the
  // punch is one too many, and last the words of the day itself. With 09:00, 12:30 and 18:00
  // punched and the outer two in slots, 12:30 is a 重复打卡.
  const words = wordsOf(day).join('；')
  const why = isForOvertime(day, time) ? GRANTED.overtime : day.slots.length ? '重复打卡' : words
  return {
    attendance_time: '',
    status_cn: '不计入考勤',
    describe: day.isCorrected ? `已更正：${words}` : why,
    clocking_type_name: '',
  }
}

/** Every punch by itself, with what became of it; when it was due is left out where only punches are asked for. */
export function clockRecords(house: House, me: Member, span: Span, { clock_way, is_origin }: ReportQuery) {
  const { service, results, attendance } = house
  const days = daysOf(house, me, span)
  const plans = attendance.groups.plans(me)
  // What was put in later for a punch that was forgotten wasn't taken then.
  const isMeant = (punch: ClockRecord) =>
    (!clock_way || punch.clock_way === clock_way) && !(is_origin && punch.staff_approval_id)

  // `shift_day` is the day for which a punch was taken, so one at 01:05 can carry the date before
  // that of `clock_time`.
  const rows = (people: readonly Staff[]) =>
    days(people).flatMap(({ staff, person, days }) =>
      days.flatMap((day) =>
        day.punches.filter(isMeant).map((punch) =>
          // With so many rows, spreading is what takes longest.
          Object.assign(
            {
              clocking_id: punch.clocking_id,
              shift_day: day.date,
              clock_time: punch.time.slice(0, 16),
              machine_name: punch.machine_name || WAYS[punch.clock_way]!,
              clock_method_name: TYPES[plans.group(staff.staff_id, day.date)?.attendance_type ?? 0] ?? '',
              clocking_address: punch.clocking_address,
              remarks: punch.remarks,
              take_picture: punch.take_picture,
            },
            judged(day, punch),
            person,
          ),
        ),
      ),
    )
  type Row = ReturnType<typeof rows>[number]
  const columns: SheetColumn<Row>[] = [
    ...personColumns,
    { title: '日期', value: (row) => row.shift_day },
    ...(is_origin ? [] : [{ title: '应打卡时间', value: (row: Row) => row.attendance_time, width: 18 }]),
    { title: '打卡时间', value: (row) => row.clock_time, width: 18 },
    { title: '打卡状态', value: (row) => row.status_cn },
    { title: '打卡说明', value: (row) => row.describe, width: 24 },
    { title: '打卡来源', value: (row) => row.machine_name, width: 16 },
    { title: '类型', value: (row) => row.clocking_type_name },
    { title: '班型', value: (row) => row.clock_method_name },
    { title: '打卡详细地址', value: (row) => row.clocking_address, width: 32 },
    { title: '备注', value: (row) => row.remarks, width: 24 },
  ]

  // Has to follow `isMeant` when that changes, or totals and rows part. 0 switches a filter off,
  // and `until` itself is outside the range.
  const count = service.db
    .prepare<[object], number>(
      `SELECT count(*) FROM clockings WHERE staff_id = @staff_id AND time >= @from AND time < @until
         AND (@clock_way = 0 OR clock_way = @clock_way) AND (@is_origin = 0 OR staff_approval_id = 0)`,
    )
    .pluck()
  const of = results.of(me)
  return {
    heads: {},
    rows,
    count(staff: Staff) {
      const { opens } = of(staff)
      // The bounds are the moments at which days open, not midnight: a punch at 01:05 after the
      // last day still counts if the next day hasn't opened by then.
      const [from, until] = [opens(span.first), opens(dayAfter(span.last))]
      return count.get({ staff_id: staff.staff_id, from, until, clock_way, is_origin })!
    },
    columns,
  }
}
