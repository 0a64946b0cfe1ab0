/*
 * Binds the calls for the month of anomalies to one service path and types their replies. The
 * month arrives as people with their days, while a single day is fetched apart as DayAdjustInfo,
 * from which adjust.ts builds the rows to be put right. An export runs through a job whose state
 * is read by a call of its own.
 */
import type { Id } from '@bridge'
import { callsOf } from '@/core/http.ts'
import type { ExportState } from '@/kit/files/export-job.ts'
import type { ReportDownloadRecord } from '../results/exports.ts'
import type { DayAdjustInfo } from './adjust.ts'

/** What the month of anomalies asks of the service. */

/** What somebody's day came to. */
export interface AnomalyDay {
  /** `YYYY-MM-DD` */
  day: string
  /**
   * May be a number or text, so a strict comparison with a number needs Number() first.
   */
  abnormal_type: number | string
  abnormal_type_cn: string
  abnormal_type_cn_simple: string
  abnormal?: string[]
  /** 1: it was put right. */
  is_adjust: number | string
  /** 1: he came to the company on it, 2: he left. */
  staff_status: number | string
}
export interface AnomalyRow {
  staff_id: Id
  real_name: string
  code: string
  depart_cn: string
  post_name: string
  mobile: string
  attendance_group_cn: string
  /**
   * Each day carries its date, as the header's do, so both can be matched by it.
   */
  calendar: AnomalyDay[]
}
export interface AnomalyPage {
  header_calendar: { day: string; week: string }[]
  list: { data: AnomalyRow[]; total: number }
}
interface AnomalyJob {
  customer_attendance_abnormal_export_records_id: Id
}

const { get, post } = callsOf('/desktop/customer.CustomerAttendanceAbnormal')
export const fetchAttendanceAbnormalList = get<AnomalyPage>('list')
export const exportAttendanceAbnormal = get<AnomalyJob>('export')
export const fetchAbnormalExportProgress = get<ExportState>('getExportProgress')
export const exportAbnormalRecord = get<{ data: ReportDownloadRecord[] }>('exportRecord')
export const fetchStaffAttendanceGroupClasses = get<DayAdjustInfo>('getStaffAttendanceGroupClasses')
export const adjustAttendanceAbnormal = post('adjust')
