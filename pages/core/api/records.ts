/** Records of the service that the whole client keeps. */

export interface StaffRecord {
  staff_id: number
  staff_account_id: number
  customer_id: number
  real_name: string
  avatar: string
  mobile: string
  [more: string]: unknown
}

export interface Company {
  customer_id: number
  customer_name: string
  logo: string
  depart_cn?: string
  depart_id?: number
  post_cn?: string
}

export interface SignInReply {
  'X-Token': string
  Myinfo: { staff: StaffRecord; customer: Company; is_attendance_group: number }
}

/** An entry of the departments that replies carry; people may stand among them. */
export interface DepartmentEntry {
  depart_id: number
  parent_id: number
  depart_name: string
  type?: string
}
/** A choice of a dictionary; reasons lie within what they are for, or name it as their parent. */
export interface DictionaryEntry {
  dictionary_id: number
  title: string
  parent_id?: number
  dictionary?: DictionaryEntry[]
}
/** What personnel forms and filters choose from. Each reply carries some of these lists. */
export interface HrLists {
  depart_list?: DepartmentEntry[]
  post_list?: { post_id: number; post_name: string }[]
  job_list?: { job_id: number; job_name: string }[]
  contract_company_list?: ContractCompany[]
  contract_list?: ContractCompany[]
  dictionary_list?: { title: string; dictionary: DictionaryEntry[] }[]
  employee_type_list?: DictionaryEntry[]
  employee_status_list?: DictionaryEntry[]
  probation_type_list?: DictionaryEntry[]
  dimission_reason_list?: DictionaryEntry[]
  contract_type_list?: DictionaryEntry[]
  contract_period_list?: DictionaryEntry[]
  contract_status_list?: DictionaryEntry[]
}
export interface ContractCompany {
  customer_contract_company_id: number
  company_name: string
}
