import type { Id } from '@bridge'
import { httpGet, httpPost } from '@/core/http.ts'
import type { PageQuery } from '@/kit/list/list.ts'

/** Somebody who is on no list of the company and wants to join it. */
export interface Applicant {
  non_staff_apply_id: Id
  staff_id: Id
  real_name: string
  avatar?: string
  mobile: string
  apply_reason: string
  apply_time: string
  /** "1" waits, "2" is let in, "3" isn't. */
  apply_status: Id
  examine_time?: string
  /** 1 for somebody who left and is not to come back. */
  is_black?: number
}
export interface ApplicantQuery {
  real_name: string
  apply_status: Id
  expire_days: string
}
interface Some {
  non_staff_apply_id: Id[]
}
const base = '/desktop/hr.NonStaffApply'
export const fetchNonStaffApplyList = (query: ApplicantQuery & PageQuery) =>
  httpGet<{ list: { data: Applicant[]; total: number } }>(`${base}/list`, query)
export const examineNonStaffApply = (body: Some & { apply_status: Id }) => httpPost(`${base}/toExamine`, body)
export const deleteNonStaffApply = (body: Some) => httpPost(`${base}/delete`, body)
