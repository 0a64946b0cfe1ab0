/*
 * Builds a table of punches over a span of dates, with one row for each person. The header, each
 * row's list and the columns keep one order, personal fields first and then the dates, so a cell
 * is found by its index alone. A cell is plain text for a personal field and an array of punches
 * for a day.
 */
import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { publicHolidays } from '../holidays.ts'
import { weekdayOf } from '../groups/groups-plans.ts'
import { daysOf, type Span } from './report.ts'
import { headOf, timeOn } from './words.ts'

/** Marks the days that are free for most. */
const FREE = 2
/**
 * An entry in publicHolidays overrules the weekday either way: true makes a Saturday a workday,
 * false frees a Monday. It has to be ??, since || would pass over that false.
 */
const isFree = (date: string) => !(publicHolidays.get(date) ?? weekdayOf(date) < 6)

/** Who it is, in the first columns; each has a name that no day has. */
const PERSON = {
  real_name: '姓名',
  mobile: '手机号',
  code: '工号',
  depart_name: '部门',
  post_name: '岗位',
} as const
const NAMES = Object.keys(PERSON) as (keyof typeof PERSON)[]

/** When people punched. */
export function clockTimes(house: House, me: Member, span: Span) {
  const days = daysOf(house, me, span)
  const header = [
    ...NAMES.map((date) => ({ date, num: '', title: PERSON[date], workday: 1 })),
    ...span.dates.map((date) => {
      const { day, week } = headOf(date)
      return { date, num: day, title: week, workday: isFree(date) ? FREE : 1 }
    }),
  ]
  const rows = (people: readonly Staff[]) =>
    days(people).map(({ person, days }) => ({
      staff_id: person.staff_id,
      list: [
        ...NAMES.map((name) => person[name]),
        ...days.map(({ date, punches }) =>
          punches.map(({ clocking_id, time }) => ({
            id: clocking_id,
            clocking_time: timeOn(date, time),
          })),
        ),
      ],
    }))
  type Row = ReturnType<typeof rows>[number]
  return {
    heads: { header },
    rows,
    columns: header.map(({ num, title }, index) => ({
      title: `${num} ${title}`.trim(),
      value({ list }: Row) {
        // This holds only while daysOf gives a day for each date of the span, in the same order.
        const cell = list[index]!
        return typeof cell === 'string' ? cell : cell.map((one) => one.clocking_time).join('\n')
      },
    })),
  }
}
