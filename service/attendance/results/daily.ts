import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import type { Span } from './report.ts'
import { describePeople, personColumns } from './whom.ts'
import { cellOf, headOf, TURN_NAMES, wordsOf } from './words.ts'

/** What each day of everybody came to. */
export function daily(house: House, me: Member, { first, last, dates }: Span) {
  const of = house.results.of(me)
  const header_calendar = dates.map(headOf)
  const rows = (people: readonly Staff[]) => {
    const described = describePeople(house, me, people, last, first)
    return people.map((staff, index) => ({
      ...described[index]!,
      calendar: of(staff)
        .between(first, last)
        .map((day) => ({
          abnormal_type: day.kind,
          abnormal_type_cn_details: wordsOf(day).join('；'),
          staff_status: day.turn || ('' as const),
        })),
    }))
  }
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
