/*
 * Holds the requests about people who are to join: listing them, adding, editing, giving up and
 * taking them on. Several paths serve two requests, where httpGet fetches what a form needs and
 * httpPost or httpCreate sends the result to the same path. Somebody who is awaited goes by
 * staff_employee_id, while the last two requests go by staff_id. The types of rows and queries
 * come from hires.ts and entry.ts, so a change there changes what is sent and expected here.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { PageQuery } from '@/kit/list/list.ts'
import type { Rules } from '../roster/formal-date.ts'
import type { Induction } from './entry.ts'
import type { Hire, HireListQuery, NewHire, RecentHire } from './hires.ts'

const base = '/desktop/hr.StaffEmployee'
/**
 * Rows lie two levels down, at list.data, beside the total.
 */
type Hires<Row> = { list: { data: Row[]; total: number } }
type Asked = HireListQuery & PageQuery
interface One {
  staff_employee_id: Id
}
/**
 * Uses the key of One for an array, so a single person is sent as [5]. modifyEmployeeStatus takes
 * either form.
 */
interface Some {
  staff_employee_id: readonly Id[]
}

export const fetchStaffEmployeeList = (query: Asked) => httpGet<Hires<Hire>>(`${base}/list`, query)
/**
 * Goes to hr.Staff and not to base; its rows carry a code and entry_time but no staff_employee_id.
 */
export const fetchStaffRecentlyList = (query: Asked) =>
  httpGet<Hires<RecentHire>>('/desktop/hr.Staff/recentlyList', query)
export const fetchEmployeeGiveUpList = (query: Asked) => httpGet<Hires<Hire>>(`${base}/giveUpList`, query)

/** What forms and filters choose from. */
export const fetchStaffEmployeeAddForm = () => httpGet<HrLists>(`${base}/add`)
/** One more of the companies that come with it. */
export const addContractCompany = (body: { customer_id?: number; company_name: string }) =>
  httpCreate('/desktop/customer.CustomerContractCompany/add', body)
export const addStaffEmployee = (hire: NewHire) => httpCreate(`${base}/add`, hire)
export const fetchStaffEmployeeEditForm = (query: One) => httpGet<{ info: NewHire }>(`${base}/edit`, query)
/**
 * Takes the whole NewHire together with the id, not just the fields that changed.
 */
export const editStaffEmployee = (hire: NewHire & One & { began?: object }) => httpPost(`${base}/edit`, hire)

export const giveUpStaffEmployee = (body: Some & { reason: Id; remarks: string }) =>
  httpPost(`${base}/giveUp`, body)
/** Those who were given up are waited for again. */
export const modifyEmployeeStatus = (body: One | Some) => httpPost(`${base}/modifyStatus`, body)
export const deleteStaffEmployee = (body: One) => httpPost(`${base}/delete`, body)
export const importStaffEmployee = (body: FormData) =>
  httpCreate('/desktop/excel.Excel/importStaffEmployee', body)

/**
 * Brings the choice lists along with the person, so one request supplies both.
 */
export interface InductionForm extends HrLists {
  info: Induction & { real_name: string; approval_status?: Id }
  /**
   * May be absent; inductionFields falls back to rule 2 when it is given undefined.
   */
  personnel_rules_setting?: Rules
  approval_switch?: { approval_in_require?: Id }
}
export const fetchInductionForm = (query: One) => httpGet<InductionForm>(`${base}/induction`, query)
export const submitInduction = (entry: object) => httpCreate(`${base}/induction`, entry)
/** They begin on the days that are planned. */
export const batchInduction = (body: Some) => httpCreate(`${base}/batchInduction`, body)

/**
 * Fetches the chosen people as rows like those of the other lists; the POST below does the
 * sending.
 */
export const fetchSendInductionRegistrationForm = (query: Some) =>
  httpGet<Hires<Hire>>(`${base}/sendInductionRegistration`, query)
export const sendInductionRegistration = (body: Some) => httpPost(`${base}/sendInductionRegistration`, body)

/** What is left to do for somebody who has begun; each is 1 when it is done. */
export interface Matters {
  real_name: string
  employee_type_cn: string
  employee_status_cn: string
  contract_status?: Id
  is_salary?: Id
  is_open_client?: Id
}
export const fetchInductionMatters = (query: { staff_id: Id }) =>
  httpGet<{ info: Matters }>('/desktop/hr.Staff/inductionMatters', query)
export const openStaff = (body: { staff_id: Id }) => httpPost('/desktop/hr.Staff/openStaff', body)
