/*
 * Gives each request of the line rosters a typed function, so that paths and field names stand in
 * one place. Reads go through `httpGet` with a query, writes through `httpPost` with a body.
 * Nearly all carry the number of the attendance group, and those about a single date add `day`.
 * Nothing is checked or converted here: callers join their lists and write the JSON text
 * beforehand.
 */
import type { Id } from '@bridge'
import { httpGet, httpPost } from '@/core/http.ts'
import type { ListData, PageQuery } from '@/kit/list/list.ts'
import type { ClockSetting, SentClockSetting } from './clock.ts'
import type { LineRow, LineWorkType } from './day.ts'

/** What line rosters ask of the service. */

const lines = '/desktop/customer.CustomerShiftLine'
const sheets = '/desktop/excel.Excel'
interface Group {
  attendance_group_id: Id
}
interface OnDay extends Group {
  day: string
}

export interface LineGroup {
  post_list: { id: Id; post_id: Id; post_name: string }[]
  work_type_list: LineWorkType[]
  parent_work_type_list: LineWorkType[]
  shift_line_work_type: number
  group_detail: { attendance_group_name: string; start_time: string }
}
/** Lists of choices are joined by commas. */
export interface LineStaffQuery extends OnDay {
  post_id: string
  depart_ids: string
  employee_type: string
  salary_type: string
  search: string
}
/** People without a post, and posts whose hours have no wage. */
export interface Unpaid {
  staff_list: { id: Id; real_name: string }[]
  post_list: { id: Id; post_name: string }[]
}

export const fetchShiftLineList = (query: Group) => httpGet<LineGroup>(`${lines}/getShiftLineList`, query)
/**
 * The filters travel together with the paging, so a page number only means something for the
 * filters it was asked with.
 */
export const fetchShiftLineStaffList = (query: LineStaffQuery & PageQuery) =>
  httpGet<ListData<LineRow>>(`${lines}/getShiftLineStaffList`, query)
export const lineStart = (body: Group & { line_start: string }) => httpPost(`${lines}/lineStart`, body)
export const checkShiftLine = (query: Group) => httpGet<Unpaid>(`${lines}/shiftLineCheck`, query)
/** `line_data` is the JSON text of whole rows. */
export const saveShiftLine = (body: OnDay & { line_data: string }) => httpPost(`${lines}/saveShiftLine`, body)
export const copyShiftLine = (body: Group & { staff_ids: string; copy_day: string; value_day: string }) =>
  httpPost(`${lines}/copyShiftLine`, body)

/**
 * The reply may be null; `readClock` accepts that and fills in the usual times.
 */
export const fetchShiftLineClockInTimeSetting = (query: Group) =>
  httpGet<ClockSetting | null>(`${lines}/getShiftLineClockInTimeSetting`, query)
/**
 * The path is the same as for reading, in spite of its `get`: the POST is what makes it a write.
 */
export const submitShiftLineClockInTimeSetting = (body: SentClockSetting) =>
  httpPost(`${lines}/getShiftLineClockInTimeSetting`, body)

/**
 * `staff_id` may be absent from a member, so it has to be checked before it is used as a person.
 */
export const fetchHrDepartmentAddForm = (query: { group_id: Id }) =>
  httpGet<{ member_list: { type: string; staff_id?: Id }[] }>('/desktop/hr.HrDepartment/add', query)

/** The workbooks come as they are. */
export const exportCustomerShiftLineRecord = (query: OnDay) =>
  httpGet(`${sheets}/exportCustomerShiftLineRecord`, query, { isBlob: true })
/**
 * Takes a first and a last day, whereas the export above covers a single one.
 */
export const exportLineData = (query: Group & { start_day: string; end_day: string }) =>
  httpGet(`${sheets}/exportLineData`, query, { isBlob: true })
export const importLineData = (form: FormData) => httpPost(`${sheets}/importLineData`, form)
