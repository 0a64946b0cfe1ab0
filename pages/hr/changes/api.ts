/*
 * Carries the requests about changes of somebody's workplace: listing them, opening and sending
 * the form, revoking and deleting. The form is fetched from and sent to one address, and its reply
 * brings the choice lists together with the person's present and dated workplaces, from which the
 * form in `change.ts` works out the old place.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { EmployeeKnown } from '../EmployeeHead.vue'
import type { AbnormalListQuery, ChangeRow } from './changes.ts'

const base = '/desktop/hr.StaffAbnormalRecord'

export const fetchAbnormalRecordList = (query: AbnormalListQuery) =>
  httpGet<{ data: ChangeRow[]; total: number }>(`${base}/list`, query)

/** Where somebody works, as far as it is known. */
export interface Workplace {
  /**
   * Each part can be null by itself, so whoever reads a workplace has to allow for a department
   * without a post or a job.
   */
  department: { depart_id: number; depart_name: string } | null
  post: { post_id: number; post_name: string } | null
  job: { job_id: number; job_name: string } | null
  customerContractCompany: { customer_contract_company_id: number; company_name: string } | null
}
/** Where he works now, and from each day on which that has changed or is to. */
export type Workplaces = Workplace & { places?: ({ from: string } & Workplace)[] }
export type ChangeFormReply = HrLists & {
  info: EmployeeKnown & Workplaces & { staffAbnormalRecord?: { abnormal_details: string } | null }
  approval_switch?: { approval_move_require: number }
}
export const fetchHandleAbnormalForm = (query: { staff_id: Id }) =>
  httpGet<ChangeFormReply>(`${base}/handleAbnormal`, { ...query, is_manage_ransfer: 1 })
export const handleAbnormal = (form: object) => httpCreate(`${base}/handleAbnormal`, form)

export const revokeAbnormalRecord = (body: { staff_abnormal_record_id: Id }) =>
  httpPost(`${base}/revoke`, body)
/**
 * Takes a list of ids, where `revokeAbnormalRecord` takes a single one.
 */
export const deleteAbnormalRecord = (body: { staff_abnormal_record_id: Id[] }) =>
  httpPost(`${base}/delete`, body)
