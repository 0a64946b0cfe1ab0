/*
 * Binds the service's statistics endpoints to functions that reports.ts plugs into its report
 * kinds as loaders and exporters. Loads answer with a page of rows, often beside headers that name
 * further columns. Exports come in two shapes: a StartedReport holds just the id of a job whose
 * progress is asked for separately, while a MadeReport holds the address of the finished file, so
 * those calls are given a long timeout.
 */
import type { Id } from '@bridge'
import { callsOf, httpGet } from '@/core/http.ts'
import type { ExportState } from '@/kit/files/export-job.ts'
import type { PageOf } from '../api.ts'
import type { ReportDownloadRecord } from '../results/exports.ts'
import type { ClockRecordRow, ClockTimeReport, DailyReport, HoursReport, MonthlyReport } from './reports.ts'

/** What reports ask of the service. */

const reports = callsOf('/desktop/customer.CustomerAttendanceStatistics')
export const fetchMonthlyReport = reports.get<MonthlyReport>('monthlyReport')
export const fetchDayStatistics = reports.get<DailyReport>('dayStatistics')
export const fetchClockInTimeStatistics = reports.get<ClockTimeReport>('clockInTime')
export const fetchClockDetailList = reports.get<PageOf<ClockRecordRow>>('clockDetailList')
export const fetchClockDetailOriginList = reports.get<PageOf<ClockRecordRow>>('clockDetailOriginList')
export const fetchStatisticsLineData = reports.get<HoursReport>('lineData')

/** Exports that take long: the answer names the one that was begun. */
export interface StartedReport {
  statistical_report_download_records_id: Id
}
export const exportDayStatistics = reports.get<StartedReport>('dayStatisticsExport')
export const fetchStatisticsExportProgress = reports.get<ExportState>('getExportProgress')

export const exportAllReport = callsOf('/desktop/excel.CustomerExcel').get<StartedReport>('exportAllReport')
/** The answer waits for the file. */
export interface MadeReport {
  download: string
}
/** One of thousands of people takes its time. */
const timeout = 10 * 60_000
/**
 * Goes through httpGet rather than callsOf to pass the timeout of 600,000 ms, ten minutes. The
 * query is handed over as it is, so each maker fits `save` of a ReportKind.
 */
const make = (call: string) => (query: object) =>
  httpGet<MadeReport>(`/desktop/excel.CustomerExcel/${call}`, query, { timeout })
export const exportMonthlyReport = make('exportMonthlyReport')
export const exportTimeReport = make('exportTimeReport')
export const exportClockRecord = make('exportClockRecord')
export const exportShiftLineDate = make('exportShiftLineDate')

const records = callsOf('/desktop/statistics.StatisticalReportDownloadRecords')
export const fetchReportDownloadRecords = records.get<PageOf<ReportDownloadRecord>>('list')
