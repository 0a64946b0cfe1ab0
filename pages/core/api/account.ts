import { httpCreate, httpGet, httpPost } from '../http.ts'
import type { Company, HrLists, SignInReply, StaffRecord } from './records.ts'

/** Signing in, the person, his companies and what the whole client needs of the service. */

export const passwordLogin = (body: { mobile: string; password: string }) =>
  httpPost<SignInReply>('desktop/staff.Auth/passwordLogin', body)
export const mobileCodeLogin = (body: { mobile: string; code: string }) =>
  httpPost<SignInReply>('desktop/staff.Auth/mobileCodeLogin', body)
/** `method` says what the code is for; without it, for signing in. */
export const sendLoginSms = (body: { mobile: string; method?: number }) =>
  httpPost('desktop/staff.Auth/SenSms', body)
export const fetchAuthQrcode = (query: { socket_id: string }) =>
  httpGet<{ qrcode: string }>('desktop/staff.Auth/getQrcode', query)
export const authLogin = (body: { auth_key: string }) =>
  httpPost<SignInReply>('desktop/staff.Auth/authLogin', body)
export const bindClient = (body: { client_type: number; client_id: string; uid: string | number }) =>
  httpPost<{ client_id: string }>('desktop/staff.Auth/bindClient', body)
export const noLoginRequired = (body: { staff_id: number; customer_id: number; timestamp: number }) =>
  httpPost<{ token: string }>('/desktop/staff.Auth/noLoginRequired', body)

export const GetMyinfo = () =>
  httpGet<{ staff: StaffRecord; customer: Company; is_attendance_group: number }>(
    '/desktop/staff.MyInfo/GetMyinfo',
  )
export const my_get_info = () =>
  httpGet<{ online_state_name: string; online_states: OnlineState[]; customer: string }>(
    'desktop/staff.MyInfo/my_get_info',
  )
export const set_online_state = (body: { state: number }) =>
  httpPost('desktop/staff.MyInfo/set_online_state', body)
export const SetAvatar = (body: { avatar: string }) => httpPost('desktop/staff.MyInfo/SetAvatar', body)
export const fetchNoticeNum = (query: { time: number }) =>
  httpGet<{ message_num: number; approval_num: number; book_num: number }>(
    'desktop/staff.MyInfo/noticeNum',
    query,
  )

export const SensSmsForEditPasword = (body: { mobile: string }) =>
  httpPost('desktop/staff.MyInfo/SensSmsForEditPasword', body)
export const EditPasword = (body: { password: string; code: string }) =>
  httpPost('desktop/staff.MyInfo/EditPasword', body)
export const SenSmsForEditMobile = (body: { mobile: string }) =>
  httpPost('desktop/staff.MyInfo/SenSmsForEditMobile', body)
export const EditMobile = (body: { mobile: string; code: string }) =>
  httpPost('desktop/staff.MyInfo/EditMobile', body)
export const SenSmsForUnAccount = (body: { mobile: string }) =>
  httpPost('desktop/staff.MyInfo/SenSmsForUnAccount', body)
export const UnAccount = (body: { code: string }) => httpPost('desktop/staff.MyInfo/UnAccount', body)

/** A join or a switch answers with a whole new session. */
export interface SessionReply {
  'X-Token': string
  staff: StaffRecord
  customer: Company
  is_attendance_group?: number
}
export const GetMyCompany = () => httpGet<Company[]>('desktop/staff.Company/GetMyCompany')
export const GetJoinCompany = () => httpGet<Company[]>('desktop/staff.Company/GetJoinCompany')
export const SwitchCompany = (body: { customer_id: number | string; request_id: string }) =>
  httpPost<SessionReply>('desktop/staff.Company/SwitchCompany', body)
export const JoinCompany = (body: { customer_id: string; request_id: string }) =>
  httpPost<SessionReply>('desktop/staff.Company/JoinCompany', body)
export const JoinCompanyByCode = (body: { type: 1; code: string }) =>
  httpPost<Company & { is_pop_up?: number; mobile?: string; real_name?: string }>(
    'desktop/staff.Company/JoinCompanyByCode',
    body,
  )
export const nonStaffApplyJoin = (body: { customer_id: number; real_name: string; apply_reason: string }) =>
  httpCreate('desktop/staff.Company/nonStaffApplyJoin', body)

/** A code that signs the person in once, on another page. */
export const QuickLogin = (body: { customer_id: number; mobile: string }) =>
  httpPost<{ token: string }>('/desktop/registration.Index/QuickLogin', body)

export const getPhoneBook = (query: { get_user_type?: string } = {}) =>
  httpGet<PhoneBook>('/desktop/staff.Company/PhoneBook', query)
export const fetchStaffDropDown = (query: { method: number; type?: number }) =>
  httpGet<HrLists>('/desktop/hr.Staff/dropDown', query)
/** The applications of the company by category, and the keys of those that the person uses every day. */
export interface AppCatalogue {
  all_list: Record<string, AppEntry[]>
  used_list: string
}
export const fetchIconSettingList = (query: { staff_id?: number; is_new?: number } = {}) =>
  httpGet<AppCatalogue>('desktop/staff.IconSetting/List', query)

/** The short-lived permission to post files to the object storage at `host`. */
export interface UploadPolicy {
  host: string
  dir: string
  policy: string
  signature: string
  'x-oss-date'?: string
  'x-oss-credential'?: string
  'x-oss-signature-version'?: string
  security_token?: string
}
export const getStsToken = (query: { time: number; upload_action: string; number: string }) =>
  httpGet<UploadPolicy>('desktop/staff.Upload/getStsToken', query)

export interface OnlineState {
  state: number
  name: string
}
export interface AppEntry {
  field: string
  field_name: string
  /** How it is opened. */
  type?: number
  icon?: string
  icon_path?: string
  /** Of kinds of request; 0 is a form of the company's own. */
  approval_type?: number
  template_id?: number
  redirct_url?: string
  [more: string]: unknown
}
export interface PhoneBookEntry {
  staff_id: number
  staff_account_id: number
  real_name: string
  mobile?: string
  avatar?: string
  post_name?: string
  depart_name?: string
  parent_name?: string
  approval_type_cn?: string
  approval_type_time?: string
  [more: string]: unknown
}
export interface PhoneBookDepartment {
  depart_id: number
  depart_name: string
  parent_id: number
  parent_name?: string
  statistics: number
  child: PhoneBookDepartment[]
  PhoneBook: PhoneBookEntry[]
}
export interface PhoneBook {
  department: PhoneBookDepartment[]
  /** The people outside any department; the service spells it so. */
  not_in_department_staff_phone_nook: PhoneBookEntry[]
}

/** What the person may do, by module; `subs` has a 0 for each page that he may not see. */
export interface Powers {
  open: number
  subs: Record<string, number | string>
}
export const fetchUserPermissions = () =>
  httpGet<{ powers: Record<string, Powers> }>('desktop/home.power/getUserPermissions')
