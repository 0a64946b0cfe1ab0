/*
 * Holds the requests about a single approval: reading it, deciding on it, taking it back, handing
 * it on, and commenting with pictures and files. Nearly all of them share the path in `base`, and
 * most name the approval by its staff_approval_id. Nothing is kept here between calls, so the
 * callers hold the state.
 */
import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import { pickAndUploadFiles } from '@/kit/files/files.ts'
import { uploadTo } from '@/kit/files/upload.ts'
import type { ApprovalRecord } from './record.ts'

const base = 'desktop/approval.StaffApproval'

export const fetchApprovalDetails = (staff_approval_id: Id) =>
  httpGet<ApprovalRecord>(`${base}/details`, { staff_approval_id })

/**
 * `type` is 1 to agree and 2 to refuse; useDecision fills in a usual phrase when no opinion was
 * typed.
 */
export const approvalAction = (decision: {
  type: 1 | 2
  approval_opinion: string
  staff_approval_id: Id
  /** The notice from which it was decided. */
  message_id?: Id
}) => httpPost(`${base}/approvalAction`, decision)
export const revokeApproval = (staff_approval_id: Id, remarks?: string) =>
  httpPost(`${base}/revoke`, { staff_approval_id, remarks })
/**
 * The index is a whole number from 1 to 100: a random 0.42 gives 42 + 1 = 43.
 */
export const urgeApproval = (staff_approval_id: Id) =>
  httpGet(`${base}/urge`, { staff_approval_id, index: 1 + Math.floor(Math.random() * 100) })
/**
 * Names a part in the flow by staff_approval_cc_by_id, not the approval itself.
 */
export const transmitApprover = (transfer: {
  title: string
  change_remarks: string
  new_staff_id: Id
  staff_approval_cc_by_id: Id
}) => httpPost(`${base}/transmitApprover`, transfer)
export const downloadApproval = (staff_approval_id: Id) =>
  httpGet<{ url: string }>(`${base}/downLoadApproval`, { staff_approval_id })

export const discussApproval = (comment: {
  content: string
  staff_approval_id: Id
  /** JSON texts of names and paths. */
  filelist: string
  file_new_list: string
  addrs: string
  lon_lat: string
  is_promoter: 1 | ''
}) => httpCreate(`${base}/Discuss`, comment)
/**
 * Takes the id of the comment, not that of the approval.
 */
export const undiscussApproval = (staff_approval_discuss_id: Id) =>
  httpPost(`${base}/UnDiscuss`, { staff_approval_discuss_id })
export const uploadCommentPictures = (staff_approval_id: Id) =>
  pickAndUploadFiles<{ file: { name: string; path: string; file_name?: string }[] }>(
    'images',
    { staff_approval_id, index: '0' },
    `${base}/DiscussUpload`,
    'file[]',
  )
export const uploadCommentFile = uploadTo(`${base}/annexUpload`)

export const confirmReward = (staff_approval_id: Id) =>
  httpPost(`/${base}/confirmReward`, { staff_approval_id })
export const rpFeedback = (staff_approval_id: Id, content: string) =>
  httpCreate('/desktop/staff.Feedback/rpFeedback', { staff_approval_id, content })
