import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { AttendanceType } from '../groups/time/plans.ts'

/** How a day is put right. Everything here works without a screen. */

/** What a day is taken for; the numbers are on the wire. */
export const Handling = { attendance: 1, rest: 2, absent: 3, undo: 4, leaveRest: 5 } as const
export const HANDLINGS = [
  { value: Handling.attendance, label: '出勤' },
  { value: Handling.rest, label: '休息' },
  { value: Handling.absent, label: '旷工' },
  { value: Handling.leaveRest, label: '假休' },
]
export const PunchStatus = { normal: 1, late: 2, missing: 5, early: 6 } as const
export const Clocking = { coming: 1, leaving: 2 } as const

interface Segment {
  work_type: number | string
  work_time: string
  closing_type: number | string
  closing_time: string
}
export interface AdjustShift {
  shift_setting_id: Id
  shift_name: string
  values: Segment[]
}
interface ClockEntry {
  part: number | string
  clocking_type: number | string
  clocking_time: string
  attendance_time: string
  clock_status: number | string
  /** `YYYY-MM-DD HH:mm`, where it was put right. */
  clock_time?: string
  adjust_remark?: string
}
/** All that is known of somebody's day. Entries come with the newest first. */
export interface DayAdjustInfo {
  clocking?: ClockEntry[]
  original_clocking?: { id: Id; clocking_time: string }[]
  approval?: { id: Id; name: string; time: string }[]
  rest_info?: { minus?: number; left?: number }
  today?: {
    attendance_type?: number | string
    attendance_value?: { shift_line?: number | string }
    shift_setting_list?: AdjustShift[]
    working_hours_open?: number | string
    working_hours?: number | string
    working_hours_half_open?: number | string
    working_hours_half?: number | string
    working_day_start?: number | string
  }
  intraday?: {
    attendance_type?: number | string
    attendance_value?: { shift_setting_id: Id } | null
    shift_setting_list?: AdjustShift[]
  }
  /** How it was put right before. */
  day_type?: number
}

/** A punch as it is to be. */
export interface AdjustRow {
  key: number
  part: number
  type: number
  day: string
  time: string
  /** Nothing until it is chosen. */
  status: number | ''
  /** Day and time together, once they were stored. */
  clock_time: string
  /** When he really punched. */
  clocking_time: string
  attendance_day: string
  attendance_time: string
  work_type?: number
  closing_type?: number
  cdzt: ''
}
/** What is being written about a day. */
export interface DayCorrection {
  /** Changes as a whole: times mean nothing without their shift. */
  day: { day_type: number; shift_setting_id: Id; rows: AdjustRow[] }
  remark: string
}

const nextDay = (date: string) => dayjs(date).add(1, 'day').format('YYYY-MM-DD')
const entriesOf = ({ clocking = [] }: DayAdjustInfo) => clocking.toReversed()

export const hasFreeHours = ({ today }: DayAdjustInfo) =>
  Number(today?.attendance_type) === AttendanceType.free
/** Whose days are planned one by one can have another shift. */
export const choosesShift = ({ today }: DayAdjustInfo) =>
  Number(today?.attendance_type) === AttendanceType.shifts
const isPainted = ({ today }: DayAdjustInfo) => Number(today?.attendance_value?.shift_line) === 1
export const choosesHandling = (info: DayAdjustInfo) =>
  Number(info.intraday?.attendance_type) === AttendanceType.shifts && !isPainted(info)

/** When a day begins where people come and go as they like: as a time, an hour, or minutes since midnight. */
export function normalizeDayStart(value: number | string | null | undefined): string {
  const two = (part: number) => String(part).padStart(2, '0')
  if (typeof value === 'string' && value.includes(':')) {
    const [hour, minute] = value.split(':').map((part) => parseInt(part, 10) || 0)
    return `${two(hour!)}:${two(minute!)}`
  }
  const number = value === '' || value == null ? 0 : Number(value)
  if (!Number.isInteger(number) || number < 0) return '00:00'
  if (number < 24) return `${two(number)}:00`
  return typeof value === 'number' && number < 1440
    ? `${two(Math.floor(number / 60))}:${two(number % 60)}`
    : '00:00'
}
const startOf = (info: DayAdjustInfo) =>
  hasFreeHours(info) ? normalizeDayStart(info.today?.working_day_start) : '00:00'

/** On which days its punches can lie. */
export function daysFor(info: DayAdjustInfo, date: string): string[] {
  return hasFreeHours(info) && startOf(info) < '01:00' ? [date] : [date, nextDay(date)]
}

/** Until when people may punch on the day after, where the next one begins during it. */
export function latestOn(info: DayAdjustInfo, date: string, row: Pick<AdjustRow, 'day'>): string | undefined {
  const days = daysFor(info, date)
  if (!hasFreeHours(info) || days.length < 2 || row.day !== days[1]) return undefined
  return dayjs(`${date} ${startOf(info)}`)
    .subtract(1, 'minute')
    .format('HH:mm')
}

/** Brings back a time that lies beyond that, and gives the words for it. */
export function clampNextDayTime(info: DayAdjustInfo, date: string, row: AdjustRow): string | undefined {
  const latest = latestOn(info, date, row)
  if (!latest || row.time <= latest) return undefined
  row.time = latest
  return `调整日期为${row.day}时，时间不能晚于${startOf(info)}，已自动调整为${latest}`
}

export function shiftsFor({ today, intraday }: DayAdjustInfo): AdjustShift[] {
  const all = today?.shift_setting_list ?? []
  const own = intraday?.shift_setting_list ?? []
  const isKnown = (shift: AdjustShift) =>
    all.some((one) => sameId(one.shift_setting_id, shift.shift_setting_id))
  return [...all, ...own.filter((shift) => !isKnown(shift))]
}
const sameId = (one: Id, other: Id) => String(one) === String(other)

const blank = {
  clock_time: '',
  clocking_time: '',
  attendance_day: '',
  attendance_time: '',
  cdzt: '' as const,
}
/** What was put right before stands as it was written then. */
const corrected = ({ clock_time, clock_status }: ClockEntry) =>
  clock_time
    ? {
        clock_time,
        day: clock_time.slice(0, 10),
        time: clock_time.slice(11, 16),
        status: Number(clock_status),
      }
    : {}

/** The punches that belong to a shift, each on time until somebody says otherwise. */
export function rowsOfShift(info: DayAdjustInfo, date: string, shift_setting_id: Id): AdjustRow[] {
  const shift = shiftsFor(info).find((one) => sameId(one.shift_setting_id, shift_setting_id))
  const isOwn = sameId(info.intraday?.attendance_value?.shift_setting_id ?? '', shift_setting_id)
  const entries = entriesOf(info)
  function punch(part: number, type: number, on: number | string, time: string) {
    const day = { 1: date, 2: nextDay(date) }[Number(on)] ?? ''
    const entry = entries.find((one) => Number(one.part) === part && Number(one.clocking_type) === type)
    return {
      ...blank,
      part,
      type,
      day,
      time,
      attendance_day: day,
      attendance_time: time,
      status: PunchStatus.normal as number,
      clocking_time: entry?.clocking_time ?? '',
      ...(entry && isOwn && corrected(entry)),
    }
  }
  return (shift?.values ?? [])
    .flatMap(({ work_type, work_time, closing_type, closing_time }, index) => [
      { ...punch(index + 1, Clocking.coming, work_type, work_time), work_type: Number(work_type) },
      {
        ...punch(index + 1, Clocking.leaving, closing_type, closing_time),
        closing_type: Number(closing_type),
      },
    ])
    .map((row, key) => ({ ...row, key }))
}

/** The punches of somebody who comes and goes as he likes; each coming has its leaving. */
function rowsOfFreeHours(info: DayAdjustInfo, date: string): AdjustRow[] {
  const start = startOf(info)
  const known = entriesOf(info).map((entry) => ({
    ...blank,
    part: Number(entry.part),
    type: Number(entry.clocking_type),
    // What lies before the day begins belongs to the night after it.
    day: entry.attendance_time < start ? nextDay(date) : date,
    time: entry.attendance_time,
    status: Number(entry.clock_status),
    clocking_time: entry.clocking_time,
    ...corrected(entry),
  }))
  const empty = (part: number, type: number, day: string, status: number | '') => ({
    ...blank,
    part,
    type,
    day,
    time: '',
    status,
  })
  const last = known.at(-1)
  const missing = !last
    ? [empty(1, Clocking.coming, date, ''), empty(1, Clocking.leaving, date, '')]
    : known.length % 2
      ? [empty(last.part, Clocking.leaving, last.day, PunchStatus.missing)]
      : []
  return [...known, ...missing].map((row, key) => ({ ...row, key }))
}

/** What a dialog begins with. */
export function correctionOf(info: DayAdjustInfo, date: string): DayCorrection {
  const shift_setting_id = info.intraday?.attendance_value?.shift_setting_id ?? ''
  return {
    day: {
      day_type: info.day_type ?? Handling.attendance,
      shift_setting_id,
      rows: hasFreeHours(info) ? rowsOfFreeHours(info, date) : rowsOfShift(info, date, shift_setting_id),
    },
    remark: entriesOf(info)[0]?.adjust_remark ?? '',
  }
}

const momentOf = ({ day, time }: Pick<AdjustRow, 'day' | 'time'>) => `${day} ${time}`
const dueOf = ({ attendance_day, attendance_time }: AdjustRow) => `${attendance_day} ${attendance_time}`

/** What a new time makes of a punch. Both are written alike, so that they can be compared as texts. */
export function recomputeRowStatus(row: AdjustRow, free: boolean): number {
  if (!row.time) return PunchStatus.missing
  if (free) return PunchStatus.normal
  if (row.type === Clocking.coming) return momentOf(row) > dueOf(row) ? PunchStatus.late : PunchStatus.normal
  return momentOf(row) < dueOf(row) ? PunchStatus.early : PunchStatus.normal
}
export const statusesOf = ({ type }: AdjustRow) => [
  { value: PunchStatus.normal, label: '正常' },
  type === Clocking.coming
    ? { value: PunchStatus.late, label: '迟到' }
    : { value: PunchStatus.early, label: '早退' },
  { value: PunchStatus.missing, label: '缺卡' },
]

/** By how many minutes somebody came too late, or left too early. */
export function formatLateEarly(row: AdjustRow): string {
  const [name, sign] = row.type === Clocking.coming ? ['迟到', 1] : ['早退', -1]
  const minutes = row.time ? dayjs(momentOf(row)).diff(dueOf(row), 'minute') * sign : 0
  return `${name}: ${Math.max(0, minutes) || 0}`
}

/** What is still missing, or nothing. */
export function faultInCorrection(info: DayAdjustInfo, { day }: DayCorrection): string | undefined {
  const { day_type, shift_setting_id, rows } = day
  if (hasFreeHours(info)) return rows.some((row) => !row.time) ? '调整时间不能为空' : undefined
  if (day_type !== Handling.attendance) return undefined
  if (!rows.length && !choosesShift(info)) return '当天没有排班，没有可调整的打卡'
  const faults = rows.flatMap((row) =>
    !row.day || !row.time ? '请编辑调整时间' : row.status === '' ? '请调整状态' : [],
  )
  if (faults.length) return faults.at(-1)
  return isPainted(info) || shift_setting_id ? undefined : '请选择班次'
}

/** The punches as the service takes them. */
export function sentPunches(info: DayAdjustInfo, { day: { day_type, rows } }: DayCorrection) {
  if (hasFreeHours(info))
    return rows.map(({ part, type, day, time, status }, index) => ({
      part,
      type,
      clock_time: `${day} ${time}`,
      day,
      time,
      status,
      attendance_day: day,
      attendance_time: time,
      cdzt: '',
      key: type - 1,
      [index % 2 ? 'closing_type' : 'work_type']: type,
    }))
  return day_type === Handling.attendance ? rows.map((row) => ({ ...row, clock_time: momentOf(row) })) : rows
}
