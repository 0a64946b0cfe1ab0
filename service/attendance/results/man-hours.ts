/*
 * Adds up, for each person over a span of dates, the planned, attended and overtime hours of
 * workdays, rest days and holidays, and gives planned and attended hours day by day. `manHours`
 * sets up the readers of days and overtime once, then returns the heads, a function that makes
 * rows for the people it is given, and columns that read those rows. Day cells are found by
 * position, so a person's days have to stand in the order of the span's dates.
 */
import type { Member } from '../../frame.ts'
import type { SheetColumn } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { minutesSince, rounded } from '../calendar.ts'
import { OvertimeMode } from '../overtime-rules.ts'
import { modeOn } from '../overtime.ts'
import { overtimeByDay } from './overtime.ts'
import { daysOf, hours, type Span, sum } from './report.ts'
import type { ResultDay } from './results.ts'
import { pairsIn } from './slots.ts'
import { personColumns } from './whom.ts'
import { headOf } from './words.ts'

/** How long somebody was there, in minutes. */
const present = ({ date, planned, worked, slots }: ResultDay) =>
  planned.minutes
    ? worked
    : sum(pairsIn(slots), ([from, to]) => minutesSince(date, to) - minutesSince(date, from))

/** What was planned for people's days, and how long they were there, by kind of day. */
export function manHours(house: House, me: Member, span: Span) {
  const days = daysOf(house, me, span)
  const overtime = overtimeByDay(house, me)
  const header_calendar = span.dates.map((date) => Object.values(headOf(date)).join(' '))
  const rows = (people: readonly Staff[]) =>
    days(people).map(({ staff, person, days }) => {
      // Gets all the days, also those with a `why` that are dropped next, so overtime isn't cut by
      // that filter.
      const his = overtime(staff, days)
      const attended = days.filter(({ why }) => !why)
      function on(mode: number) {
        // `modeOn` asks a function for the plan; this one hands back the plan that the day already
        // carries.
        const those = attended.filter((day) => modeOn(() => day.planned, day.date) === mode)
        return {
          planned: hours(sum(those, (day) => day.planned.minutes)),
          present: hours(sum(those, present)),
          overtime: rounded(sum(his, (one) => (one.mode === mode ? one.hours : 0))),
        }
      }
      // Overtime goes by its own `mode`, not by that of its day. Without planned minutes,
      // attendance comes from pairs of slots: 09:00–12:00 and 13:00–17:00 make 180 + 240 = 420
      // minutes.
      const [work, rest, holiday] = [
        on(OvertimeMode.workday),
        on(OvertimeMode.restDay),
        on(OvertimeMode.holiday),
      ]
      // `calendarData` keeps days with a `why` as blank cells; leaving them out would shift later
      // days under wrong dates.
      return {
        ...person,
        departCn: person.depart_name,
        workHours: work.planned,
        staffWorkHours: work.present,
        restHours: rest.planned,
        staffRestHours: rest.present,
        holidayHours: holiday.planned,
        staffHolidayHours: holiday.present,
        overTimeHours: work.overtime,
        overRestHours: rest.overtime,
        overHolidayHours: holiday.overtime,
        calendarData: days.map((day) => ({
          work_hours: day.why ? '' : hours(day.planned.minutes),
          staff_work_hours: day.why ? '' : hours(present(day)),
        })),
      }
    })
  type Row = ReturnType<typeof rows>[number]
  const columns: SheetColumn<Row>[] = [
    ...personColumns,
    { title: '工作日排班工时', value: (row) => row.workHours },
    { title: '工作日出勤工时', value: (row) => row.staffWorkHours },
    { title: '休息日排班工时', value: (row) => row.restHours },
    { title: '休息日出勤工时', value: (row) => row.staffRestHours },
    { title: '节假日排班工时', value: (row) => row.holidayHours },
    { title: '节假日出勤工时', value: (row) => row.staffHolidayHours },
    { title: '工作日加班工时', value: (row) => row.overTimeHours },
    { title: '休息日加班工时', value: (row) => row.overRestHours },
    { title: '节假日加班工时', value: (row) => row.overHolidayHours },
    ...header_calendar.flatMap((title, index): SheetColumn<Row>[] => [
      { title: `${title} 排班`, value: ({ calendarData }) => calendarData[index]!.work_hours },
      { title: `${title} 出勤`, value: ({ calendarData }) => calendarData[index]!.staff_work_hours },
    ]),
  ]
  return { heads: { header_calendar }, rows, columns }
}
