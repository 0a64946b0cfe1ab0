import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { DayKind } from './day.ts'
import { daysOf, type Span } from './report.ts'
import { personColumns } from './whom.ts'
import { cellOf, headOf, TURN_NAMES, wordsOf } from './words.ts'

/** The report shows by their colours what is wrong with a day: a lesser fault has that of an early leave. */
const kindIn = (kind: DayKind) => (kind === DayKind.late || kind === DayKind.missing ? DayKind.early : kind)

/** What each day of everybody came to. */
export function daily(house: House, me: Member, span: Span) {
  const days = daysOf(house, me, span)
  const header_calendar = span.dates.map(headOf)
  const rows = (people: readonly Staff[]) =>
    days(people).map(({ person, days }) => ({
      ...person,
      calendar: days.map((day) => ({
        abnormal_type: kindIn(day.kind),
        abnormal_type_cn_details: wordsOf(day).join('；'),
        staff_status: day.turn || ('' as const),
      })),
    }))
  type Row = ReturnType<typeof rows>[number]
  return {
    heads: { header_calendar },
    rows,
    columns: [
      ...personColumns,
      ...header_calendar.map(({ day, week }, index) => ({
        title: `${day} ${week}`,
        value({ calendar }: Row) {
          const { staff_status, abnormal_type_cn_details } = calendar[index]!
          return cellOf(TURN_NAMES[staff_status || 0], [abnormal_type_cn_details])
        },
      })),
    ],
  }
}
