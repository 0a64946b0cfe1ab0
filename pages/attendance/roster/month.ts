import type { Id } from '@bridge'
import type { ShiftCycle } from '../groups/time/plans.ts'
import { type EditOutcome, keepEdits, type PlanEdits, writeDays } from '../plan/edits.ts'

/** What a day in a roster is. */
export const DayType = { nothing: 0, shift: 1, rest: 2 } as const

/** A shift of the group, as it is written into days. */
export interface RosterShift {
  shift_setting_id: Id
  shift_name: string
  shift_color: string
  attendance_describe: string
  attendance_time: string
  shift_type_by_day: number
  /** How many days of attendance it counts for: 1 or 0.5. */
  shift_hours: number
}
/** A column of the roster. */
export interface RosterDay {
  date: string
  date_cn: string
  week_cn: string
  holiday_today_cn: string
  /** 1 is Monday. */
  week: number
  /** 1 on a day that is free with a public holiday. */
  holiday_recess: number
  /** 1 with `workday` 2 is a day of a weekend that is worked, as the one on `work_date` is. */
  weekend: number
  workday: number
  work_date: string
}
/** What an edit writes into a day. */
export interface WrittenShift {
  shift_color: string
  attendance_describe: string
  attendance_time: string
  shift_name: string
  shift_setting_id: Id
  shift_type_by_day: number
  /** 1 where somebody rests for a day that he has worked. */
  work_day: number
  rest_day: number
  is_shift_line: number
}
export interface ScheduleCell extends WrittenShift {
  staff_id: Id
  date: string
  allow_change: number
  is_approval: number
  approval_detail?: { name: string; value: string }[]
  /** 1 on somebody's first day in the company, 2 on his last. */
  tag_type: number
  seen?: string
}
export interface RosterRow {
  staff_id: Id
  real_name: string
  /** How many days he may rest; 0 is any number. */
  rest_all: number
  rest_used: number
  rest_unplan: number
  is_setting: number
  cycle_name: string
  shift_cycle_id: Id
  /** Days on which he doesn't belong here are missing. */
  shift_list: ScheduleCell[]
}

/** A page of a month as the service has it. */
export interface RosterMonth {
  today: string
  days: readonly RosterDay[]
  rows: readonly RosterRow[]
  shifts: readonly RosterShift[]
  /** Every cell by its key. */
  cells: ReadonlyMap<string, ScheduleCell>
}
export type RosterEdits = PlanEdits<WrittenShift>
export type RosterOutcome = EditOutcome<WrittenShift>

export const cellKey = ({ staff_id }: { staff_id: Id }, date: string) => `${staff_id}_${date}`

export function readMonth(
  today: string,
  days: readonly RosterDay[],
  rows: readonly RosterRow[],
  shifts: readonly RosterShift[],
): RosterMonth {
  const cells = new Map(
    rows.flatMap((row) => row.shift_list.map((cell) => [cellKey(row, cell.date), cell] as const)),
  )
  return { today, days, rows, shifts, cells }
}

/** Somebody's day with what was changed; nothing where he has none. */
export function cellAt(
  { cells }: RosterMonth,
  edits: RosterEdits,
  row: RosterRow,
  date: string,
): ScheduleCell | undefined {
  const key = cellKey(row, date)
  const cell = cells.get(key)
  const written = cell && edits.get(key)
  return written ? { ...cell, ...written, seen: cell.seen } : cell
}
export const isEditable = (cell: ScheduleCell | undefined) => Number(cell?.allow_change) === 1

/** How much rest a day takes; one without a shift is always a whole one. */
export const restIn = ({
  rest_day,
  shift_type_by_day,
}: Pick<WrittenShift, 'rest_day' | 'shift_type_by_day'>) =>
  Math.max(Number(rest_day) || 0, Number(shift_type_by_day) === DayType.rest ? 1 : 0)

export const isLimited = ({ rest_all }: RosterRow) => (Number(rest_all) || 0) !== 0

/** How much somebody has rested until today, and how much is still to plan. Rows without edits have it from the service. */
export function restCounts(month: RosterMonth, edits: RosterEdits, row: RosterRow) {
  if (!row.shift_list.some(({ date }) => edits.has(cellKey(row, date))))
    return { used: Number(row.rest_used) || 0, left: Number(row.rest_unplan) || 0 }
  let [used, all] = [0, 0]
  for (const cell of row.shift_list) {
    const rest = restIn(edits.get(cellKey(row, cell.date)) ?? cell)
    all += rest
    if (cell.date <= month.today) used += rest
  }
  return { used, left: isLimited(row) ? Math.max(0, row.rest_all - all) : 0 }
}

const textOf = (written: WrittenShift) =>
  [
    written.shift_color || '',
    written.attendance_describe || '',
    written.attendance_time || '',
    written.shift_name || '',
    written.shift_setting_id || 0,
    written.shift_type_by_day || 0,
    written.work_day || 0,
    restIn(written),
    written.is_shift_line || 0,
  ].join('\n')
export const isSame = (one: WrittenShift, other: WrittenShift) => textOf(one) === textOf(other)

const written = (more: Partial<WrittenShift>): WrittenShift => ({
  shift_color: '',
  attendance_describe: '',
  attendance_time: '',
  shift_name: '',
  shift_setting_id: 0,
  shift_type_by_day: DayType.nothing,
  work_day: 0,
  rest_day: 0,
  is_shift_line: 0,
  ...more,
})
const REST = written({
  attendance_describe: '休息',
  shift_name: '休',
  shift_type_by_day: DayType.rest,
  rest_day: 1,
})
const LEAVE_REST: WrittenShift = { ...REST, shift_name: '假休', work_day: 1 }

/** What can be put into a day. */
export type ScheduleBrush = { kind: 'shift'; shift: RosterShift } | { kind: 'rest' | 'leaveRest' | 'clear' }

function writtenBy(brush: ScheduleBrush): WrittenShift {
  if (brush.kind === 'shift') {
    const { shift } = brush
    return written({
      shift_color: shift.shift_color || '#fff',
      attendance_describe: shift.attendance_describe,
      attendance_time: shift.attendance_time,
      shift_name: shift.shift_name,
      shift_setting_id: shift.shift_setting_id,
      shift_type_by_day: shift.shift_type_by_day,
      rest_day: 1 - Math.min(1, Number(shift.shift_hours)),
    })
  }
  return { rest: REST, leaveRest: LEAVE_REST, clear: written({}) }[brush.kind]
}

/** Tells brushes apart. */
export const scheduleBrushKey = (brush: ScheduleBrush) =>
  brush.kind === 'shift' ? String(brush.shift.shift_setting_id) : brush.kind

/** Days that are changed together, by the way in which they were chosen: some of them, a column, or a row. */
export interface Chosen {
  by: 'cells' | 'column' | 'row'
  cells: readonly { row: RosterRow; date: string }[]
}

const TOO_MUCH = {
  shift: '，超过休息设置的限制，无法排半天班',
  rest: '，超过休息设置的限制，无法排休',
  leaveRest: '，超过休息设置的限制，无法假休',
  clear: '',
}
function refusalOf({ by }: Chosen, { kind }: ScheduleBrush, { real_name }: RosterRow) {
  if (by === 'cells') return `${real_name}${TOO_MUCH[kind]}`
  return kind === 'shift' ? '超过休息设置的限制，无法排半天班' : '有员工休息时间不足，无法排休'
}

/** Writes something into all of these days that can be changed, as far as people have rest left. */
export function applyEdit(
  month: RosterMonth,
  edits: RosterEdits,
  chosen: Chosen,
  brush: ScheduleBrush,
): RosterOutcome {
  const cells = chosen.cells.flatMap(({ row, date }) => {
    const cell = cellAt(month, edits, row, date)
    return cell && isEditable(cell) ? [{ row, cell }] : []
  })
  const next = writtenBy(brush)
  const rest = restIn(next)
  const left = new Map<RosterRow, number>()
  for (const { row } of cells) if (!left.has(row)) left.set(row, restCounts(month, edits, row).left)

  const [first] = cells
  if (
    chosen.by === 'row' &&
    first &&
    isLimited(first.row) &&
    rest &&
    left.get(first.row)! < cells.length * rest
  )
    return { edits, refusals: ['剩余休息时间不足，无法排半天班'] }

  const changed: [string, WrittenShift][] = []
  const refusals = new Set<string>()
  for (const { row, cell } of cells) {
    const before = restIn(cell)
    const has = left.get(row)!
    // In a column, a day's own rest can't be had back.
    const available = chosen.by === 'column' ? has : has + before
    if (chosen.by !== 'row' && rest && isLimited(row) && available < rest) {
      refusals.add(refusalOf(chosen, brush, row))
      continue
    }
    left.set(row, has + before - rest)
    changed.push([cellKey(row, cell.date), next])
  }
  return { edits: writeDays(month.cells, edits, changed, isSame), refusals: [...refusals] }
}

const GONE = '班次在考勤组中发生变动，请重新设置排班周期'
const ByWeek = 2

/** What a cycle has for a day of the month; nothing where its shift is gone. */
function shiftsBy(cycle: ShiftCycle, { shifts }: RosterMonth) {
  const followsHolidays = Number(cycle.legal_holidays_auto_rest) === 1
  function entryOn(day: RosterDay, index: number) {
    if (Number(cycle.cycle_type) !== ByWeek) return cycle.set_shift[index % cycle.set_shift.length]
    const isWorked = followsHolidays && Number(day.weekend) === 1 && Number(day.workday) === 2
    const weekday = isWorked ? weekdayOf(day.work_date) : Number(day.week)
    return cycle.set_shift.find((one) => 'weekday' in one && Number(one.weekday) === weekday)
  }
  return (day: RosterDay, index: number): WrittenShift | undefined => {
    if (followsHolidays && Number(day.holiday_recess) === 1) return { ...REST, rest_day: 0 }
    const entry = entryOn(day, index)
    const id = Number(entry?.shift_setting_id)
    const shift = shifts.find((one) => Number(one.shift_setting_id) === id)
    if (shift) return writtenBy({ kind: 'shift', shift })
    return entry && !id ? REST : undefined
  }
}

/** Fills somebody's month from a cycle, or leaves it as it is. */
export function fillFromCycle(
  month: RosterMonth,
  edits: RosterEdits,
  row: RosterRow,
  cycle: ShiftCycle,
): RosterOutcome {
  const refuse = (why: string): RosterOutcome => ({ edits, refusals: [why] })
  const overwrites = Number(cycle.is_overwrite) === 1
  const shiftOn = shiftsBy(cycle, month)

  const changed: [string, WrittenShift][] = []
  let rest = 0
  for (const [index, day] of month.days.entries()) {
    const key = cellKey(row, day.date)
    const loaded = month.cells.get(key)
    if (!loaded || !isEditable(loaded)) continue
    const next = !overwrites && isFilled(loaded) ? writtenIn(loaded) : shiftOn(day, index)
    if (!next) return refuse(GONE)
    rest += restIn(next)
    changed.push([key, next])
  }
  if (isLimited(row) && rest > Number(row.rest_all))
    return refuse(
      `${row.real_name || ''}本月周期排班后休息 ${rest} 天，超过总休息天数 ${row.rest_all} 天，已取消本次周期排班`,
    )
  return { edits: writeDays(month.cells, edits, changed, isSame), refusals: [] }
}
const isFilled = ({ shift_setting_id, shift_type_by_day }: WrittenShift) =>
  Number(shift_setting_id) !== 0 || Number(shift_type_by_day) === DayType.rest
const writtenIn = (cell: WrittenShift): WrittenShift =>
  Object.fromEntries(
    Object.keys(REST).map((name) => [name, cell[name as keyof WrittenShift]]),
  ) as unknown as WrittenShift
/** 1 is Monday. */
const weekdayOf = (date: string) => new Date(`${date}T00:00:00Z`).getUTCDay() || 7

/** The edits that still mean something after the month was loaded anew. */
export const meantInMonth = ({ cells }: RosterMonth, edits: RosterEdits) =>
  keepEdits(cells, edits, (edit, cell) => isEditable(cell) && !isSame(edit, cell))

/** What is saved: whole days, changed or not, of everybody on the page. */
export const sentCells = (month: RosterMonth, edits: RosterEdits): ScheduleCell[] =>
  month.rows.flatMap((row) =>
    month.days.flatMap(({ date }) => {
      const cell = cellAt(month, edits, row, date)
      const isSent =
        cell && (Number(cell.shift_setting_id) > 0 || Number(cell.shift_type_by_day) !== DayType.shift)
      return isSent ? [cell] : []
    }),
  )
