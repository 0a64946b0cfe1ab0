/*
 * Wraps the service calls behind the notification sessions: loading a page of notices, marking as
 * read, and the details and answers of single kinds. The list call takes its address from
 * `noticeKinds`, while the others have fixed paths. Each function hands back the promise of its
 * http helper untouched, so a failure is the caller's to handle, as `useNoticeActions` does for
 * `readNotices`.
 */
import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import { NoticeType } from '@/core/socket-event.ts'
import type { ListData } from '@/kit/list/list.ts'
import type { NoticeItem } from './cards.ts'
import { noticeKinds } from './kinds.ts'

/** A page of notices, the newest first. `deal_type` 1 leaves only the approvals that wait for the person. */
export function loadNoticeList(type: number, { page, deal_type }: { page: number; deal_type: 0 | 1 }) {
  // `type` has to be a key of `noticeKinds`: the `!` is gone at run time, and taking a missing
  // entry apart throws before a request is made. A kind without `remind_type` sends 0.
  const { list, remind_type = 0 } = noticeKinds[type]!
  // For other kinds the caller's `deal_type` is dropped, and the request carries no such field.
  const more = type === NoticeType.approval ? { deal_type } : {}
  return httpGet<ListData<NoticeItem>>(list, { page, type: 0, remind_type, ...more })
}
export const readNotices = (chat_id: Id, ids: Id) =>
  httpPost('desktop/mit.chat/setAppNoticeRead', { chat_id, ids })

export const systemUpdateDetail = (content_id: Id) =>
  httpGet<{ info: { create_time: string; content: string } }>('desktop/staff.Message/systemUpdateDetail', {
    content_id,
  })

/** What a company asks its people to confirm of a stretch of attendance. */
export interface AttendanceSummary {
  confirm_info: { notice_content: string; is_set_feedback: number; is_staff_confirm: number }
  send_info?: { confirm_status: number; confirm_content: Record<string, string | number | null> }
  /** The figures to show, in their order. */
  header: { name: string; field: string }[]
}
const confirmation = 'desktop/attendance.AttendanceConfirm'
export const attendanceConfirmDetail = (confirm_send_id: Id) =>
  httpGet<AttendanceSummary>(`${confirmation}/getSendInfo`, { confirm_send_id })
export const attendanceConfirm = (confirm_send_id: Id) =>
  httpPost(`${confirmation}/doConfirm`, { confirm_send_id, customer_id: '' })
export const attendanceConfirmFeedback = (confirm_send_id: Id, content: string) =>
  httpCreate(`${confirmation}/feedback`, { confirm_send_id, content })

const certificate = '/desktop/staff.ApplyCertificate'
export const fetchApplyCertificateDetail = (staff_table_preview_id: Id) =>
  httpGet<{ info: { content: string } }>(`${certificate}/Detail`, { staff_table_preview_id })
export const downloadCertificatePdf = (staff_table_preview_id: Id) =>
  httpPost<{ url: string }>(`${certificate}/DownloadPdf`, { staff_table_preview_id })
