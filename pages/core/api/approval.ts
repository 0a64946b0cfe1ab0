import type { Id } from '@bridge'
import { httpGet, httpPost } from '../http.ts'

/** The calls on approvals that more than the approval module needs. */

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
export interface OptionalApproval {
  staff_approval_id: string
  [more: string]: unknown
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
}) =>
  httpGet<{ data: OptionalApproval[]; total: number }>(
    '/desktop/approval.SelfApproval/getOptionalApprovalList',
    query,
  )
