import type { InferOutput, ObjectSchema } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { paging } from '../../ground/pages.ts'
import type { SheetColumn } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { isDate, orNum, orText } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { datesBetween } from '../../ground/days.ts'
import { rounded } from '../calendar.ts'
import { describePeople, scopeQuery } from './whom.ts'

/** What every report is asked with. Days are `YYYYMMDD`. */
export const reportQuery = {
  ...paging,
  ...scopeQuery,
  start_date: orText(),
  end_date: orText(),
  /** How people punched; all ways without it. */
  clock_way: orNum(),
  /** 1: about what was punched, not about what became of it. */
  is_origin: orNum(),
  /** Whom it is about, in words. */
  personnel_range: orText(),
}
export type ReportQuery = InferOutput<ObjectSchema<typeof reportQuery, undefined>>

/** The days of a report. */
export interface Span {
  first: string
  last: string
  dates: readonly string[]
}

const MOST_DAYS = 366

/** Without a beginning it is the running month. */
export function spanOf({ start_date, end_date }: ReportQuery, today: string): Span {
  const day = (value: string) => value.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
  const [first, last] = [day(start_date) || `${today.slice(0, 7)}-01`, day(end_date) || today]
  if (![first, last].every(isDate)) refuse('请选择日期范围')
  if (last < first) refuse('结束日期不能早于开始日期')
  const dates = [...datesBetween(first, last)]
  if (dates.length > MOST_DAYS) refuse('日期范围不能超过一年，请缩小后重试')
  return { first, last, dates }
}

/** What a page shows of a report stands in its workbook as well: both come from the same rows. */
interface Report<R, H> {
  /** What a page gets beside the rows, such as the titles of their days. */
  heads: H
  rows(people: readonly Staff[]): R[]
  /** How many rows somebody has, unless it is one. */
  count?(staff: Staff): number
  columns: readonly SheetColumn<R>[]
}
export type MakeReport<R, H = object> = (
  house: House,
  me: Member,
  span: Span,
  query: ReportQuery,
) => Report<R, H>

/** People with what their days came to. */
export function daysOf(house: House, me: Member, { first, last }: Span) {
  const of = house.results.of(me)
  return (people: readonly Staff[]) => {
    const described = describePeople(house, me, people, last, first)
    return people.map((staff, index) => ({
      staff,
      person: described[index]!,
      days: of(staff).between(first, last),
    }))
  }
}

/** How many days of people an export works out before others get their turn. */
const AT_ONCE = 200

/** Everybody's rows, a few people at a time; `tell` hears how many they were. */
export function* inParts<R>(
  people: readonly Staff[],
  { dates }: Pick<Span, 'dates'>,
  rows: (people: readonly Staff[]) => R[],
  tell: (some: number) => void,
) {
  const length = Math.ceil(AT_ONCE / dates.length)
  for (let start = 0; start < people.length; start += length) {
    const some = people.slice(start, start + length)
    yield rows(some)
    tell(some.length)
  }
}

export const sum = <T>(all: readonly T[], of: (one: T) => number) =>
  all.reduce((total, one) => total + of(one), 0)
/** Minutes as hours. */
export const hours = (minutes: number) => rounded(minutes / 60)
