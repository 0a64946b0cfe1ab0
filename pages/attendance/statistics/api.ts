import type { Id } from '@bridge'
import { callsOf, httpGet } from '@/core/http.ts'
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

export const exportAllReport = callsOf('/desktop/excel.CustomerExcel').get<Started>('exportAllReport')
/** The answer waits for the file. */
export interface Made {
  download: string
}
/** One of thousands of people takes its time. */
const timeout = 10 * 60_000
const make = (call: string) => (query: object) =>
  httpGet<Made>(`/desktop/excel.CustomerExcel/${call}`, query, { timeout })
export const exportMonthlyReport = make('exportMonthlyReport')
export const exportTimeReport = make('exportTimeReport')
export const exportClockRecord = make('exportClockRecord')
export const exportShiftLineDate = make('exportShiftLineDate')

const records = callsOf('/desktop/statistics.StatisticalReportDownloadRecords')
export const fetchReportDownloadRecords = records.get<PageOf<ExportRecord>>('list')
