import type { Id } from '@bridge'
import { httpPost } from '@/core/http.ts'

export interface StatisticsQuery {
  type: number
  customer_id: ''
  start_date: string
  end_date: string
}
export interface StatisticsRow {
  staff_approval_id: Id
  approval_title: string
  approval_status: string
  /** In hours. */
  duration: Id
}
export interface ApprovalStats {
  total: Id
  wait: Id
  finish: Id
  /** In hours. */
  average_duration: Id
  ratio_cn: string
  /** Ends in "%". */
  ratio: string
  /** 1: it is getting worse. */
  ratio_type: Id
  /** 1: the person has decided on requests of others. */
  show_my_approve: Id
  start_time: string
  end_time: string
  list: Record<'all' | 'wait' | 'finish', StatisticsRow[]>
  /** How many there were by the end of each day: in the period, with its days, and in the one before. */
  chart: { current: { key: { key: string[] }; value: number[] }; last: { value: number[] } }
}
const base = 'desktop/approval.StaffApproval'
/** What the person has sent, and what was his to decide. */
export const mySenStats = (query: StatisticsQuery) => httpPost<ApprovalStats>(`${base}/MySenStats`, query)
export const myApprovalStats = (query: StatisticsQuery) =>
  httpPost<ApprovalStats>(`${base}/MyApprovalStats`, query)
