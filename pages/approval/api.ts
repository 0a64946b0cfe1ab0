import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import type { ApprovalKindGroup } from './kinds.ts'
import type {
  ApprovalDraft,
  ApprovalFormSettings,
  ApprovalListQuery,
  ApprovalRow,
  ApproverEntry,
} from './types.ts'

const base = 'desktop/approval.StaffApproval'

/** Kinds of request. */

export const fetchApprovalPublicSettingList = (query: { is_new?: 1 } = {}) =>
  httpGet<ApprovalKindGroup[]>('desktop/approval.ApprovalPublicSetting/list', query)
export const fetchAllApprovalType = () =>
  httpGet<{ approval_type: Id; template_id: Id; approval_name: string }[]>(
    '/desktop/approval.ApprovalPublicSetting/getAllApprovalType',
  )

/** Lists. */

type Listed = Partial<ApprovalListQuery> & { page?: number; page_size?: number; time?: number }
interface Rows {
  data: ApprovalRow[]
  total: number
}
/** `type` 1 waits for the person, 2 was decided by him. */
export const fetchMyApproval = (query: Listed = {}) => httpGet<Rows>(`${base}/myApproval`, query)
export const fetchMyInitiateApproval = (query: Listed) => httpGet<Rows>(`${base}/myInitiateApproval`, query)
/** `type` 1 for all copies, 2 for those that he has not read. */
export const fetchMyCcApproval = (query: Listed) => httpGet<{ list: Rows }>(`${base}/myCcApproval`, query)
export const myCcApprovalBatchRead = () => httpPost(`/${base}/myCcApprovalBatchRead`)

/** What a person asked for in a month. */
export interface MonthCount {
  type_name: string
  times: Id
  data?: { vacation_name: string; hour: Id }[]
}
export interface MonthRows extends Rows {
  count_data?: MonthCount
}
export const fetchMyMonthCountApproval = (query: {
  page: number
  page_size: number
  approval_type: Id
  month: string
}) => httpGet<MonthRows>(`${base}/myMonthCountApproval`, query)

/** Filling in a form. */

export const fetchInitiateApprovalForm = (query: { type: Id }) =>
  httpGet<ApprovalFormSettings>(`${base}/initiateApproval`, query)
/** Who approves under a condition, which is JSON text. */
export const fetchApprovalFlow = (query: { approval_type: Id; condition: string }) =>
  httpGet<Pick<ApprovalFormSettings, 'default_approver' | 'default_cc'>>(`${base}/getApprovalFlow`, query)
/** Who approves for a person or department, where the company has no flow of its own. */
export const fetchApprovalHeaderList = (query: { approval_type: Id; staff_id?: Id; depart_id?: Id }) =>
  httpGet<ApproverEntry[]>(`${base}/getApprovalHeaderList`, query)

/** The same for forms of the personnel department, which may be about somebody who is still to come. */
export interface ConsentQuery {
  type: Id
  staff_id: Id
  depart_id?: Id
}
export const fetchHrInitiateApprovalForm = (query: ConsentQuery) =>
  httpGet<
    Pick<ApprovalFormSettings, 'icon_path' | 'approval_describe'> & { approval_method_describe: string }
  >('/desktop/hr.StaffApproval/initiateApproval', query)
export const queryStaffApprovalHeaderList = ({ type: approval_type, ...about }: ConsentQuery) =>
  httpPost<Pick<ApprovalFormSettings, 'default_approver' | 'default_cc'>>(
    '/desktop/hr.Staff/getApprovalHeaderList',
    { approval_type, ...about },
  )

export interface DurationQuery {
  type: Id
  start_time: string
  end_time: string
  ask_type?: Id
  calculate?: Id
  overtime_duration_unit?: Id
  start_action?: string
  end_action?: string
}
export const calculateDuration = (body: DurationQuery) =>
  httpPost<{ hour: number; day: number }>(`${base}/CalculateDuration`, body)

type OfKind = { type: Id; template_id?: Id }
export const fetchApprovalDraftList = (query: OfKind) =>
  httpGet<ApprovalDraft[]>(`${base}/getDraftList`, query)
/** The latest one; an empty record when there is none. */
export const fetchApprovalDraft = (query: OfKind) =>
  httpGet<Partial<ApprovalDraft>>(`${base}/getDraft`, query)
/** `content` is JSON text; without a `draft_id` a new one is made. */
export const saveApprovalDraft = (body: OfKind & { content: string; draft_id: Id }) =>
  httpPost<Partial<ApprovalDraft> | null>(`${base}/saveDraft`, body)
export const deleteApprovalDraftById = (body: { draft_id: Id }) => httpPost(`${base}/delDraft`, body)

/** What was sent earlier, to be sent again. */
export const fetchNewApproval = (query: { staff_approval_id: Id }) =>
  httpGet<{ update_time?: string; init_post?: Record<string, unknown> | null }>(
    `${base}/getNewApproval`,
    query,
  )

/** Sending a form. What was attached follows in a call of its own. */

export type SentApproval = { staff_approval_id: Id }
export const annexSave = ({
  file,
  file_img,
  ...of
}: {
  staff_approval_id: Id
  staff_id: Id
  file: readonly StoredFile[]
  file_img: readonly StoredFile[]
}) => httpPost(`${base}/annexSave`, { ...of, file: JSON.stringify(file), file_img: JSON.stringify(file_img) })

export interface LeaveKind {
  vacation_setting_id: Id
  vacation_name: string
  /** 1 day, 2 hour, 3 half day. */
  vacation_unit: Id
  vacation_unit_cn?: string
  /** 1 when a balance is kept; `surplus` is what is left of it. */
  set_leave_balance?: Id
  surplus?: Id
  surplus_cn?: string
  vacation_balance_rules_cn?: string
}
/** The kinds of leave that the person may take. */
export const fetchAskForLeaveApprovalType = () => httpGet<LeaveKind[]>(`${base}/getAskForLeaveApprovalType`)

/** What is known of an employee, as far as a kind of request needs it. */
export interface StaffInfo {
  depart_cn?: string
  post_cn?: string
  job_cn?: string
  company_cn?: string
  entry_time?: string
  /** "0000-00-00" without one. */
  expect_to_formal_time?: string
  to_formal_time?: string
}
export const fetchApprovalStaffInfo = (query: { staff_id: Id; approval_type: Id; date?: string }) =>
  httpGet<StaffInfo>(`${base}/staffInfo`, query)
/** The punches that the person has missed. */
export const fetchLackOfCardsList = () => httpGet<string[]>(`${base}/getLackOfCardsList`)

/** 1 has fixed hours, 2 shifts, 3 free hours; nobody's group is 0 or empty. */
export const getAttendanceGroupId = (body: { staff_id: Id }) =>
  httpPost<{ attendance_group_id: Id; attendance_type: Id }>(`${base}/getAttendanceGroupId`, body)
export interface NamedShift {
  shift_setting_id: Id
  shift_name: string
}
export const fetchChangeShiftList = (query: { staff_id: Id }) =>
  httpGet<{ list: NamedShift[] }>(`${base}/getChangeShiftList`, query)
/** The shifts of a day; an empty list stands for none. */
export interface ShiftLookup {
  apply_list: NamedShift | []
  change_list: NamedShift | []
}
export const fetchChangeShiftInfo = (query: { apply_staff_id: Id; change_staff_id?: Id; date: string }) =>
  httpGet<ShiftLookup>(`${base}/getChangeShiftInfo`, query)

const sendBy = (call: string) => (payload: object) => httpCreate<SentApproval>(`${base}/${call}`, payload)
export const senAskForLeaveApproval = sendBy('senAskForLeaveApproval')
export const senRepairApproval = sendBy('senRepairApproval')
export const sendOutApproval = sendBy('sendOutApproval')
export const senEvectionApproval = sendBy('senEvectionApproval')
export const senWorkovertimeApproval = sendBy('senWorkovertimeApproval')
export const sendChangeShift = sendBy('sendChangeShift')
export const sendEmployeeApproval = sendBy('sendEmployeeApproval')
export const sendFormalApproval = sendBy('sendFormalApproval')
export const sendAbnormalApproval = sendBy('sendAbnormalApproval')
export const sendDimissionApproval = sendBy('sendDimissionApproval')
export const sendPurchase = sendBy('sendPurchase')
export const sendConsuming = sendBy('sendConsuming')
export const sendReimburse = sendBy('sendReimburse')
export const sendPaying = sendBy('sendPaying')
export const sendRewardPunishment = sendBy('sendRewardPunishment')
export const sendEmploymentNeeds = sendBy('sendEmploymentNeeds')
export const sendConfirmSalaryApprovalV2 = sendBy('sendConfirmSalaryApprovalV2')
export const sendChangeSalaryApprovalV2 = sendBy('sendChangeSalaryApprovalV2')

interface StaffSalaryTemplate {
  pay_confirm_template_id: Id
  template_name: string
  /**
   * With what the employee earns, also besides the template: `value1` on probation, `value2` after it; empty where
   * nothing is known.
   */
  template_item: { field_id: Id; name: string; value1: Id; value2: Id }[]
}
export interface SalaryInfo {
  /** `status_then` is what he is on the day that was asked about: 52 on probation, 53 regular. */
  info: { pay_confirm_template_id: Id; employee_status_cn: string; status_then: Id }
  template_list: StaffSalaryTemplate[]
}
/** What he earns today, or on the day from which a change is to count. */
export const getStaffChangeSalaryInfo = (body: { staff_id: Id; change_salary_date?: string }) =>
  httpPost<SalaryInfo>(`/${base}/GetStaffChangeSalaryInfo`, body)

/** Making a request again. */

/** A request as it was made, to be made again. */
export interface InitPost {
  staff_approval_id: Id
  init_post: Record<string, unknown>
  file?: unknown[]
  file_img?: unknown[]
  /** The kind of request; 0 for a company's own template. */
  pagesType: Id
  template_id?: Id
}
export const saveApprovalInitPost = (record: InitPost) =>
  httpPost('desktop/approval.StaffApproval/saveApprovalInitPost', record)
export const fetchOptionalApprovalList = (query: {
  page: number
  page_size: number
  search_value: string
  approval_type: Id
  approval_type_id: Id
  approval_type_id_type: Id
}) => httpGet<Rows>('/desktop/approval.SelfApproval/getOptionalApprovalList', query)
