import type { InferOutput, ObjectSchema } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { paging } from '../../ground/pages.ts'
import type { Column } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { orText } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { datesBetween, rounded } from '../calendar.ts'
import { scopeQuery } from './whom.ts'

/** What every report is asked with. Days are `YYYYMMDD`. */
export const reportQuery = {
  ...paging,
  ...scopeQuery,
  start_date: orText(),
  end_date: orText(),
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
  if (![first, last].every((date) => /^\d{4}-\d\d-\d\d$/.test(date) && Date.parse(date)))
    refuse('请选择日期范围')
  if (last < first) refuse('结束日期不能早于开始日期')
  const dates = [...datesBetween(first, last)]
  if (dates.length > MOST_DAYS) refuse('日期范围不能超过一年，请缩小后重试')
  return { first, last, dates }
}

/**
 * A report has one row for each person, and what a page shows stands in its workbook: both come from the same rows.
 */
export interface Report<R> {
  /** What a page gets beside the rows, such as the titles of their days. */
  heads: object
  rows(people: readonly Staff[]): R[]
  columns: readonly Column<R>[]
}
export type MakeReport<R> = (house: House, me: Member, span: Span) => Report<R>

export const sum = <T>(all: readonly T[], of: (one: T) => number) =>
  all.reduce((total, one) => total + of(one), 0)
/** Minutes as hours. */
export const hours = (minutes: number) => rounded(minutes / 60)
