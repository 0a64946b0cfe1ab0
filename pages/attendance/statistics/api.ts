import type { Id } from '@bridge'
import { callsOf } from '@/core/http.ts'
import type { ExportState } from '@/kit/files/export-job.ts'
import type { PageOf } from '../api.ts'
import type { ExportRecord } from '../results/exports.ts'
import type { ClockRecord, ClockTimes, Days, Hours, Months } from './reports.ts'

/** What reports ask of the service. */

const reports = callsOf('/desktop/customer.CustomerAttendanceStatistics')
export const fetchMonthlyReport = reports.get<Months>('monthlyReport')
export const fetchDayStatistics = reports.get<Days>('dayStatistics')
export const fetchClockInTimeStatistics = reports.get<ClockTimes>('clockInTime')
export const fetchClockDetailList = reports.get<PageOf<ClockRecord>>('clockDetailList')
export const fetchClockDetailOriginList = reports.get<PageOf<ClockRecord>>('clockDetailOriginList')
export const fetchStatisticsLineData = reports.get<Hours>('lineData')

/** Exports that take long: the answer names the one that was begun. */
export interface Started {
  statistical_report_download_records_id: Id
}
export const exportDayStatistics = reports.get<Started>('dayStatisticsExport')
export const fetchStatisticsExportProgress = reports.get<ExportState>('getExportProgress')

const workbooks = callsOf('/desktop/excel.CustomerExcel')
export const exportAllReport = workbooks.get<Started>('exportAllReport')
/** Those that are there at once. */
export interface Made {
  download: string
}
export const exportMonthlyReport = workbooks.get<Made>('exportMonthlyReport')
export const exportTimeReport = workbooks.get<Made>('exportTimeReport')
export const exportClockRecord = workbooks.get<Made>('exportClockRecord')
export const exportShiftLineDate = workbooks.get<Made>('exportShiftLineDate')

const records = callsOf('/desktop/statistics.StatisticalReportDownloadRecords')
export const fetchReportDownloadRecords = records.get<PageOf<ExportRecord>>('list')
