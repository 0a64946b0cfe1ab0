import { httpGet } from '@/core/http.ts'
import type { ListData } from '@/kit/list/list.ts'

/** One entry of a notification session; what else it carries depends on its kind. */
export interface NoticeItem {
  id: number
  title: string
  content?: string | { field: string; value: string }[]
  is_read?: number
  /** The approval that it is about, and who asked for it. */
  approval_id?: number
  approval_staff_id?: number
  /** The company notice or institution that it is about. */
  relation_id?: number
  create_time?: string | number
  send_time?: string
  apply_time?: string
  [more: string]: unknown
}

/** Where the notices of each type come from. */
const sources: Readonly<Record<number, readonly [path: string, remind_type?: number]>> = {
  0: ['desktop/staff.Message/systemUpdateList'],
  1: ['desktop/mit.chat/getApproveNoticeList'],
  2: ['desktop/staff.Message/systemRemindListSlip'],
  3: ['desktop/platform.MessageReminder/notifyList'],
  4: ['desktop/staff.Message/attendanceConfirmList'],
  5: ['desktop/staff.Message/certificateList'],
  6: ['desktop/staff.Message/systemRemindListNew', 1],
  7: ['desktop/staff.Message/systemRemindListNew', 2],
  8: ['desktop/staff.Message/ApproveWeekStatList'],
  9: ['desktop/staff.Message/archivesList'],
  10: ['desktop/staff.Message/systemRemindListNew', 5],
  11: ['desktop/staff.Message/journalHelper'],
}
export const hasList = (type: number | undefined) => type !== undefined && type in sources

export const APPROVALS = 1

/** A page of notices, the newest first. `deal_type` 1 leaves only the approvals that wait for the person. */
export const fetchNotices = (type: number, { page, deal_type }: { page: number; deal_type: 0 | 1 }) => {
  const [path, remind_type] = sources[type]!
  return httpGet<ListData<NoticeItem>>(path, {
    page,
    remind_type,
    deal_type: type === APPROVALS ? deal_type : undefined,
  })
}

export const timeOf = ({ create_time, send_time, apply_time }: NoticeItem) =>
  create_time ?? send_time ?? apply_time

/** What it says; some kinds say it in rows. */
export const textOf = ({ content = '' }: NoticeItem) =>
  typeof content === 'string' ? content : content.map(({ field, value }) => `${field}：${value}`).join('\n')
