import dayjs from 'dayjs'
import type { ServiceReply } from '@/core/http.ts'
import type { Column, ColumnGroup } from '@/kit/list/columns.ts'
import type { PageOf } from '../api.ts'
import { buildPersonnelRange, type ResultScope, scopeOf, sentScope, Whom } from '../results/scope.ts'
import type { MadeReport, StartedReport } from './api.ts'

/** What reports are asked for by. */
export interface ReportQuery extends ResultScope {
  start_date: string
  end_date: string
  /** Name or mobile number. */
  search: string
  employee_status: string | number
  /** How people clocked in. */
  clock_way: string
}

/** A row of any report: what stands in a column is its own field, or found by `text`. */
export interface ReportRow {
  [column: string]: unknown
}
export interface ReportColumn<R> extends Column<R> {
  /** How its text stands out in a row. */
  tone?(row: R): 'warning' | 'danger' | ''
  /** That he came or left on that day. */
  turn?(row: R): string | number | undefined
}
type ReportColumns<R> = readonly (ReportColumn<R> | ColumnGroup<R>)[]

/** A report, and how it differs from the others. */
export interface ReportKind<Data = object, R extends ReportRow = ReportRow> {
  label: string
  load(query: object): Promise<ServiceReply<Data>>
  rows(data: Data): PageOf<R>
  /** Some come with the rows; before the first, there are only the others. */
  columns(data: Partial<Data>): ReportColumns<R>
  /** Whom it is about at first, unless everybody. */
  scope?: ResultScope['code']
  /** What a reset leaves as it is. */
  keeps: readonly (keyof ReportQuery)[]
  /** Sent with every call. */
  always?: object
  searchHint?: string
  /** Asks how people clocked in. */
  hasSources?: boolean
  /** Its counters need to be explained. */
  isExplained?: boolean
  /** Makes a workbook of it: one that its answer waits for, or one that goes on by itself. */
  save?(query: object): Promise<ServiceReply<MadeReport>>
  saveLong?(query: object): Promise<ServiceReply<StartedReport>>
  /** Makes workbooks of this and others; `busy` is said while the table loads. */
  saveAll?: { label: string; busy: string }
  /** How names are joined in the list of exports, where it isn't the usual way. */
  between?: {
    save?: Parameters<typeof buildPersonnelRange>[1]
    all?: Parameters<typeof buildPersonnelRange>[1]
  }
}

/** This month until today. */
export const monthSoFar = (now = new Date()) => ({
  start_date: dayjs(now).startOf('month').format('YYYYMMDD'),
  end_date: dayjs(now).format('YYYYMMDD'),
})

/** What a report begins with, and returns to; `before` is what stood there. */
export const queryOf = (
  { scope = Whom.everybody, keeps }: ReportKind,
  before?: ReportQuery,
): ReportQuery => ({
  ...scopeOf(scope),
  ...monthSoFar(),
  search: '',
  employee_status: '',
  clock_way: '',
  ...(before && Object.fromEntries(keeps.map((key) => [key, before[key]]))),
})

/** A query as the service reads it. */
export const sentQuery = ({ always }: ReportKind, query: ReportQuery, personnel_range = '') => ({
  ...sentScope(query),
  depart_id: '',
  resignations_within_90_days: '0',
  personnel_range,
  ...always,
})
