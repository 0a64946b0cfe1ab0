/*
 * Holds the requests of the roster and the shapes of their replies: the list with its counts, the
 * forms for adding and editing, deletion, and the exchange of files. Counts and reminders come
 * without names, so whoever reads them relies on their order.
 */
import type { HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { ImportState } from '@/kit/files/imports.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { Rules } from './formal-date.ts'
import type { StaffListQuery } from './query.ts'

/** An employee in the list. Codes come in words; further columns are under the names that the service gives them. */
export interface StaffRow {
  staff_id: number
  real_name: string
  avatar: string
  code: string
  id_card: string
  sex: number
  mobile: string
  entry_time: string
  employee_type: string
  employee_status: string
  depart_id: string
  post_id: string
  transfer_status?: number
  transfer_depart_name?: string
  transfer_start?: string
  transfer_end?: string
  /**
   * Any other column can be read by its name, but comes as unknown and has to be narrowed or
   * converted first.
   */
  [more: string]: unknown
}
export interface FieldTitle {
  field: string
  title: string
}
/**
 * Counts those for whom something is due within so many days; the two dates are handed to the page
 * that lists them.
 */
export interface Reminder {
  count: number
  days: number
  start_date: string
  end_date: string
}
export interface RosterReply extends MadeFile {
  list: { data: StaffRow[]; total: number }
  /** The company's own fields. */
  custom_search: FieldTitle[]
  /** Columns that the company chose, and the others. */
  customer_header: FieldTitle[]
  add_header: FieldTitle[]
  /**
   * The counts carry no label. cardsOf takes them in the order of its own TYPES, the first being
   * 全职.
   */
  employee_type_list: { total_count: number; list: { count: number }[] }
  /**
   * Read by place: 0 is 待入职, 1 试用期, 3 待离职 and 4 已离职.
   */
  employee_status_list: { list: { count: number }[] }
  retire_count: number
  /**
   * Read by place too: 0 转正, 1 离职, 2 生日, 3 合同, 4 退休. A place that isn't filled gives no card.
   */
  expiration_reminder_list: { list: Reminder[] }
}
/**
 * The list and its export share one request, with is_export set for the latter; hence the reply
 * can also describe a file.
 */
export const queryStaffList = (body: StaffListQuery & { is_export?: 1; field?: string }) =>
  httpPost<RosterReply>('/desktop/hr.Staff/list', body)
export const saveStaffHeader = (body: { header_key: string }) =>
  httpPost('/desktop/hr.Staff/saveHeader', body)

export interface NamedOption {
  id: number
  name: string
}
export type StaffFormOptions = HrLists & { id_card_types: NamedOption[]; personnel_rules_setting?: Rules }
export const fetchStaffAddForm = () => httpGet<StaffFormOptions>('/desktop/hr.Staff/add')
export const fetchStaffDictionary = () =>
  httpGet<{ marriage_list: NamedOption[]; bred_list: NamedOption[] }>('/desktop/hr.Staff/getDictionary')

export const addStaff = (body: object) => httpCreate('/desktop/hr.Staff/add', body)
/**
 * The caller says what `info` is; nothing checks it when the reply comes.
 */
export const fetchStaffEditForm = <T>(query: { staff_id: number }) =>
  httpGet<{ info: T }>('/desktop/hr.Staff/edit', query)
export const editStaff = (body: object) => httpPost('/desktop/hr.Staff/edit', body)
/** Asked before anybody is deleted. */
export const REMOVAL =
  '确定要删除员工吗？一般情况下员工离职也应该保留员工信息，请仅在必要时使用删除功能。若该员工已有薪酬、社保、福利等数据，这些数据中的员工姓名将一并删除。'
/**
 * Takes a list of ids, also for a single person.
 */
export const deleteStaff = (body: { staff_id: number[]; call_number?: string }) =>
  httpPost('/desktop/hr.Staff/delete', body)
export const batchUpdateDepart = (body: object) => httpPost('/desktop/hr.Staff/batchUpdateDepart', body)

export const createStaffImportTemplate = () =>
  httpGet<MadeFile>('/desktop/excel.Excel/createStaffImportTemplate')
export const importStaffInfo = (body: FormData) => httpCreate('/desktop/excel.Excel/importStaffInfo', body)
/**
 * The time makes each request differ from the last, so that repeated asking isn't answered from a
 * cache.
 */
export const checkImportStaffInfo = () =>
  httpGet<ImportState>('/desktop/excel.Excel/checkImportStaffInfo', { time: Date.now() })
export const batchExcelDimission = (body: FormData) =>
  httpPost('/desktop/excel.Excel/batchExcelDimission', body)
export const downAnnex = (body: object) => httpPost<MadeFile>('/desktop/hr.Staff/DownAnnex', body)
