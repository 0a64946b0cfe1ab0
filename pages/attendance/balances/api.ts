import type { Id } from '@bridge'
import type { DictionaryEntry } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { PageQuery } from '@/kit/list/list.ts'
import type { PageOf } from '../api.ts'

/** What the pages of leave balances ask of the service. */

const lists = '/desktop/hr.staff_vacation_balance'
const single = '/desktop/hr.StaffVacationBalance'
const settings = '/desktop/customer.CustomerVacationSetting'
const excel = '/desktop/excel.Excel'

export interface BalanceQuery {
  depart_id: Id
  employee_status: Id
  real_name: string
}
export interface BalanceRow {
  staff_id: Id
  /** In the order of the header. */
  values: string[]
}
export interface BalancePage {
  header: string[]
  employee_status_list: DictionaryEntry[]
  list: PageOf<BalanceRow>
}
export const fetchStaffVacationBalanceList = (query: BalanceQuery & PageQuery) =>
  httpGet<BalancePage>(`${lists}/list`, { ...query, is_export: 0 })
export const exportStaffVacationBalanceList = (query: BalanceQuery) =>
  httpGet<MadeFile>(`${lists}/list`, { ...query, page: 1, is_export: 1 })

/** Kinds of leave that keep a balance. */
export const fetchOpenBalanceVacationList = () =>
  httpGet<{ vacation_setting_id: Id; vacation_name: string }[]>(`${settings}/openBalanceVacationList`)
export const exportStaffVacationBalanceTypeData = (query: { vacation_setting_id: Id[] }) =>
  httpGet<MadeFile>(`${excel}/exportStaffVacationBalanceTypeData`, query)
export const batchModifyBalance = (form: FormData) => httpCreate(`${excel}/batchModifyBalance`, form)

/** All kinds of leave, by their ids. */
export const fetchCustomerVacationSetting = () =>
  httpGet<Record<string, string>>(`${settings}/customerVacationSetting`)

export const BalanceType = { addition: 1, deduction: 2 } as const
export interface BalanceEntry {
  vacation_balance_id: Id
  issuing_time: string
  issued_by_cn: string
  issued_quantity_cn: string
  balance_type: number
  /** These two are known of additions only. */
  expired: string
  reduce: string
  surplus_cn: string
  /** Empty without an end. */
  end_date: string
  status: number
  status_cn: string
  reason: string
  can_edit: number
}
export interface BalanceDetail {
  info: { real_name: string; customer_cn: string; entry_time: string; surplus: string }
  /** 0: the kind of leave has no rule for a balance. */
  set_leave_balance: number
  rule: string
  /** In what quantities are typed: 1 days, 2 hours, 3 half days. */
  vacation_unit: 1 | 2 | 3
  /** Hours of a working day. */
  workingHours: number
  list: PageOf<BalanceEntry>
}
export interface DetailQuery {
  staff_id: Id
  vacation_setting_id: Id
}
export const fetchStaffVacationBalanceDetails = (query: DetailQuery & PageQuery) =>
  httpGet<BalanceDetail>(`${lists}/details`, { ...query, is_export: 0 })
export const exportStaffVacationBalanceDetails = (query: DetailQuery) =>
  httpGet<MadeFile>(`${lists}/details`, { ...query, page: 1, is_export: 1 })

export interface SentGrant {
  balance_type: string
  issued_quantity: number
  reason: string
  end_date: string
}
export const fetchStaffVacationBalanceAddForm = () =>
  httpGet<{ balance_type: Record<string, string> }>(`${single}/add`)
export const addStaffVacationBalance = (grant: DetailQuery & SentGrant & { start_date: string }) =>
  httpCreate(`${single}/add`, grant)
/** Its quantity comes in hours. */
export const fetchStaffVacationBalanceEditForm = (query: { vacation_balance_id: Id }) =>
  httpGet<Omit<SentGrant, 'balance_type'> & { balance_type: number }>(`${single}/edit`, query)
export const editStaffVacationBalance = (grant: DetailQuery & SentGrant & { vacation_balance_id: Id }) =>
  httpPost(`${single}/edit`, grant)
