/*
 * Defines the report tabs as data: each ReportKind says how to load a report, where its page of
 * rows lies in the answer, which columns it shows and how it is exported. Where columns come from
 * headers in the answer, position ties them to the rows: header number `at` reads entry `at` of an
 * array in the row. Before the first answer those headers default to empty lists, which leaves
 * whatever columns are fixed. The list at the end collects the kinds, and its cast drops their own
 * row types.
 */
import type { PageOf } from '../api.ts'
import * as api from './api.ts'
import type { ReportColumn, ReportKind, ReportRow } from './report.ts'

interface Person extends ReportRow {
  real_name: string
  mobile: string
  code: string
  employee_status_cn: string
  post_name: string
}
/** They are called by other names here and there. */
const personColumns = (depart: string, group?: string): ReportColumn<ReportRow>[] => [
  { key: 'real_name', label: '姓名', fixed: 'left' },
  { key: 'mobile', label: '手机号' },
  { key: 'code', label: '工号' },
  { key: 'employee_status_cn', label: '状态' },
  { key: depart, label: '部门' },
  { key: 'post_name', label: '岗位' },
  ...(group ? [{ key: group, label: '考勤组' }] : []),
]

export interface MonthlyReport {
  list: PageOf<MonthlyReportRow>
  header_vacation: string[]
  header_calendar: string[]
}
interface MonthlyReportRow extends Person {
  attendance_data: Record<string, number | string | undefined>
  vacation_data: (number | string)[]
  calendar_data: { attendance_results: string[]; normal: number | string; tag: string }[]
}
/**
 * A column read from `attendance_data` under its own key. `more` is spread last, so a `text` in it
 * replaces the usual one, as `overtime_pay` does.
 */
const counted = (
  key: string,
  label: string,
  more: Partial<ReportColumn<MonthlyReportRow>> = {},
): ReportColumn<MonthlyReportRow> => ({
  key,
  label,
  // `||` and not `??`: a count of 0 isn't shown as 0 but falls back like a missing one, which
  // keeps a row of mostly zeros readable.
  text: ({ attendance_data }) => attendance_data[key] || '',
  ...more,
})
/**
 * The order of `keys` is fixed: working day, rest day, holiday. `work_rest`, `rest_rest` and
 * `holiday_rest` thus land under 工作日, 休息日 and 节假日.
 */
const byKindOfDay = (keys: readonly [string, string, string]) =>
  ['工作日', '休息日', '节假日'].map((label, at) => counted(keys[at]!, label))

/**
 * `scope` is given here, so queryOf doesn't fall back to everybody as it does for the other kinds.
 * The days and the search words survive a reset through `keeps`.
 */
const months: ReportKind<MonthlyReport, MonthlyReportRow> = {
  label: '月度汇总',
  load: api.fetchMonthlyReport,
  rows: ({ list }) => list,
  columns: ({ header_vacation = [], header_calendar = [] }) => [
    ...personColumns('depart_cn', 'attendance_group_cn'),
    counted('attendance_actual', '考勤天数', {
      hint: '包含外出、出差、带薪假期和正常班次打卡；\n不包含休息日和不在考勤组打卡',
    }),
    counted('attendance', '出勤天数', { sought: true }),
    counted('rest', '休息天数'),
    counted('work_hours', '工作时长'),
    counted('staff_work_hours', '用工总时长'),
    counted('late', '迟到次数'),
    counted('late_hours', '迟到时长(分钟)'),
    counted('serious_late', '严重迟到次数'),
    counted('serious_late_hours', '严重迟到时长'),
    counted('absent_late', '旷工迟到次数'),
    counted('early_leave', '早退次数'),
    counted('early_leave_hours', '早退时长(分钟)'),
    counted('work_lack', '上班缺卡次数'),
    counted('close_lack', '下班缺卡次数'),
    counted('absent_day', '旷工天数'),
    counted('trip_hours', '出差时长(天)'),
    counted('out_hours', '外出时长(小时)'),
    {
      label: '请假',
      columns: header_vacation.map((label, at) => ({
        key: `vacation${at}`,
        label,
        // A leave of 0 is treated like a missing one, as with the counters; 1.5 shows as it is.
        text: ({ vacation_data }) => vacation_data[at] || '',
      })),
    },
    counted('overtime_rest', '转调休总时长(小时)'),
    { label: '加班总时长(转调休)', columns: byKindOfDay(['work_rest', 'rest_rest', 'holiday_rest']) },
    counted('overtime_pay', '转加班费总时长(小时)', {
      // This total stands on the row itself, not in `attendance_data`, hence its own `text`.
      text: ({ overtime_pay }) => String(overtime_pay || ''),
    }),
    {
      label: '加班总时长(转加班费)',
      columns: byKindOfDay(['work_overtime_pay', 'rest_overtime_pay', 'holiday_overtime_pay']),
    },
    {
      label: '考勤结果',
      columns: header_calendar.map((label, at): ReportColumn<MonthlyReportRow> => ({
        key: `day${at}`,
        label,
        // One line for each result of the day. A row with fewer days than the header doesn't fail;
        // its cell has no results to show.
        text: ({ calendar_data }) => calendar_data[at]?.attendance_results.join('\n') ?? '',
        // Compared as a number because `normal` may arrive as 2 or "2". A day that the row lacks
        // gives NaN, which is no warning.
        tone: ({ calendar_data }) => (Number(calendar_data[at]?.normal) === 2 ? 'warning' : ''),
        turn: ({ calendar_data }) => calendar_data[at]?.tag,
      })),
    },
  ],
  scope: '',
  keeps: ['start_date', 'end_date', 'search'],
  isExplained: true,
  save: api.exportMonthlyReport,
  between: { save: { groups: '、', people: '、' } },
  saveAll: { label: '一键导出月度汇报和打卡详情报表', busy: '正在导出其他数据，请稍后' },
}

export interface DailyReport {
  list: PageOf<DailyReportRow>
  header_calendar: { day: string; week: string }[]
}
interface DailyReportRow extends Person {
  calendar: {
    abnormal_type: number | string
    abnormal_type_cn_details: string
    staff_status: number | string
  }[]
}
/**
 * Keyed by `abnormal_type`. Object keys are text, so 6 and "6" find the same entry; a code that
 * isn't listed gets no tone.
 */
const TONES: Record<string, 'warning' | 'danger'> = { 6: 'warning', 7: 'danger', 13: 'danger' }

/** So far days are in view at once, beside whose they are. */
const thirdFrom = (first: number, all: readonly unknown[]) => Math.min(first + 2, all.length - 1)

/**
 * Exports through `saveLong`, so the answer names a job and not a file. `sought` falls on the
 * third day, or on the last if there are fewer: two days give min(0 + 2, 2 - 1) = 1, the second.
 */
const days: ReportKind<DailyReport, DailyReportRow> = {
  label: '日汇总',
  load: api.fetchDayStatistics,
  rows: ({ list }) => list,
  columns: ({ header_calendar = [] }) => [
    ...personColumns('depart_cn', 'attendance_group_cn'),
    ...header_calendar.map(({ day, week }, at): ReportColumn<DailyReportRow> => ({
      key: `day${at}`,
      label: `${day}\n${week}`,
      align: 'center',
      // The details of a day come as one text parted by full-width semicolons, and each part gets
      // its own line: "A；B" shows A above B.
      text: ({ calendar }) => calendar[at]?.abnormal_type_cn_details.replaceAll('；', '\n') ?? '',
      tone: ({ calendar }) => TONES[calendar[at]?.abnormal_type ?? ''] ?? '',
      turn: ({ calendar }) => calendar[at]?.staff_status,
      sought: at === thirdFrom(0, header_calendar),
    })),
  ],
  keeps: ['start_date', 'end_date', 'search'],
  isExplained: true,
  saveLong: api.exportDayStatistics,
  saveAll: { label: '一键导出日汇总报表', busy: '正在加载数据，请稍后...' },
}

/**
 * Shared by the clock time, clock detail and hours reports, which offer the same joint export.
 */
const ALL = '一键导出月度汇报、日汇报、打卡时间和打卡详情报表'

interface ClockTimeColumn {
  date: string
  num: string
  title: string
  workday: number | string
}
/**
 * `header` describes the whole table, those columns that say who it is included. A row therefore
 * needs nothing but its `list`, whose entry 0 belongs under header 0, entry 1 under header 1.
 */
export interface ClockTimeReport {
  header: ClockTimeColumn[]
  list: PageOf<ClockTimeRow>
}
interface ClockTimeRow extends ReportRow {
  /** By column: a text, or the punches of a day. */
  list: (string | { id: number; clocking_time: string }[])[]
}
/** Who somebody is stands before his days, under names of one line. */
const firstDay = (header: readonly ClockTimeColumn[]) => header.findIndex(({ num }) => num)
/**
 * There are no fixed columns, so until the first answer the table has none at all. firstDay skips
 * the leading columns without a `num`: with one of them and ten days, thirdFrom gives min(1 + 2,
 * 11 - 1) = 3, which is the third day.
 */
const clockTimes: ReportKind<ClockTimeReport, ClockTimeRow> = {
  label: '打卡时间',
  load: api.fetchClockInTimeStatistics,
  rows: ({ list }) => list,
  columns: ({ header = [] }) =>
    header.map(({ date, num, title, workday }, at) => ({
      key: String(date),
      label: `${num}\n${title}`.trim(),
      fixed: at === 0 ? 'left' : undefined,
      accent: Number(workday) === 2,
      sought: at === thirdFrom(firstDay(header), header),
      text({ list }) {
        const cell = list[at] ?? ''
        // The punches of a day are stacked in the order they come in, such as "08:59" above
        // "18:03"; a plain text is shown unchanged.
        return Array.isArray(cell) ? cell.map(({ clocking_time }) => clocking_time).join('\n') : cell
      },
    })),
  keeps: ['search'],
  always: { is_origin: 1 },
  save: api.exportTimeReport,
  saveAll: { label: ALL, busy: '正在导出其他数据，请稍后' },
}

export interface ClockRecordRow extends Person {
  take_picture: string
}
/** Single punches, as they were judged or as they were taken. */
const punches = (
  dueTime: readonly ReportColumn<ReportRow>[],
): Omit<ReportKind<PageOf<ClockRecordRow>, ClockRecordRow>, 'label' | 'load' | 'keeps'> => ({
  // Here the answer is itself the page. No headers come with it, so `columns` takes no argument
  // and is complete before the first load.
  rows: (page) => page,
  columns: () => [
    ...personColumns('depart_name', 'attendance_group_name'),
    { key: 'shift_day', label: '日期' },
    ...dueTime,
    { key: 'clock_time', label: '打卡时间' },
    { key: 'status_cn', label: '打卡状态', sought: true },
    { key: 'describe', label: '打卡说明' },
    { key: 'machine_name', label: '打卡来源' },
    { key: 'clocking_type_name', label: '类型' },
    { key: 'clock_method_name', label: '班型' },
    { key: 'clocking_address', label: '打卡详细地址' },
    { key: 'remarks', label: '备注' },
    {
      key: 'take_picture',
      label: '照片',
      width: 80,
      fixed: 'right',
      beside: 1000,
      text: ({ take_picture }) => (take_picture ? '查看照片' : '-'),
      // A row with a picture asks for the height of 2.5 lines, one with a dash for a single line.
      lines: ({ take_picture }) => (take_picture ? 2.5 : 1),
    },
  ],
  hasSources: true,
  save: api.exportClockRecord,
})
/**
 * Puts the due time between date and punch. A reset keeps the way of clocking in, but not the
 * search words or the days.
 */
const clockDetails: ReportKind<PageOf<ClockRecordRow>, ClockRecordRow> = {
  ...punches([{ key: 'attendance_time', label: '应打卡时间' }]),
  label: '打卡详情',
  load: api.fetchClockDetailList,
  keeps: ['clock_way'],
  saveAll: { label: ALL, busy: '正在导出其他数据，请稍后' },
}
/**
 * Shares its export call with clockDetails; `is_origin` in `always` is what this kind adds to its
 * queries. `keeps` and `searchHint` are its own, since `punches` leaves them open.
 */
const rawPunches: ReportKind<PageOf<ClockRecordRow>, ClockRecordRow> = {
  ...punches([]),
  label: '原始打卡时间',
  load: api.fetchClockDetailOriginList,
  keeps: ['search'],
  always: { is_origin: 1 },
  searchHint: '员工姓名/手机号/岗位',
}

export interface HoursReport {
  list: PageOf<HoursReportRow>
  header_calendar: string[]
}
interface HoursReportRow extends Person {
  calendarData: { work_hours?: number | string; staff_work_hours?: number | string }[]
}
/**
 * `??` keeps a 0, unlike the counters of the monthly report: 8 planned and 0 worked give "8 / 0".
 * With both missing, the slash still stands.
 */
const both = (planned: unknown, worked: unknown) => `${String(planned ?? '')} / ${String(worked ?? '')}`
/**
 * `planned` and `worked` are names of fields on the row, and `planned` doubles as the key of the
 * column.
 */
const hoursOf = (label: string, planned: string, worked: string): ReportColumn<HoursReportRow> => ({
  key: planned,
  label,
  text: (row) => both(row[planned], row[worked]),
})
/**
 * Names are joined by commas in both exports of the hours report, where the monthly one uses "、"
 * for its own.
 */
const COMMAS = { groups: ',', people: ',' }

/**
 * Its rows call the department `departCn`, and personColumns gets no group here, so the 考勤组 column
 * is left out.
 */
const hours: ReportKind<HoursReport, HoursReportRow> = {
  label: '工时汇总',
  load: api.fetchStatisticsLineData,
  rows: ({ list }) => list,
  columns: ({ header_calendar = [] }) => [
    ...personColumns('departCn'),
    hoursOf('工作日出勤工时', 'workHours', 'staffWorkHours'),
    hoursOf('休息日出勤工时', 'restHours', 'staffRestHours'),
    hoursOf('节假日出勤工时', 'holidayHours', 'staffHolidayHours'),
    { key: 'overTimeHours', label: '工作日加班工时' },
    { key: 'overRestHours', label: '休息日加班工时' },
    { key: 'overHolidayHours', label: '节假日加班工时' },
    {
      label: '排班工时/出勒工时',
      columns: header_calendar.map((label, at) => ({
        key: `day${at}`,
        label,
        align: 'center',
        // A day that the row lacks shows the bare slash instead of failing.
        text: ({ calendarData }) => both(calendarData[at]?.work_hours, calendarData[at]?.staff_work_hours),
      })),
    },
  ],
  keeps: ['search'],
  save: api.exportShiftLineDate,
  between: { save: COMMAS, all: COMMAS },
  saveAll: { label: ALL, busy: '正在加载数据，请稍后...' },
}

/** In the order of their tabs. */
export const reports = [
  months,
  days,
  clockTimes,
  clockDetails,
  hours,
  rawPunches,
] as unknown as readonly ReportKind[]
