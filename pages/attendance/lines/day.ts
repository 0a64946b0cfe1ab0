import type { Id } from '@bridge'
import { type EditOutcome, keepEdits, type PlanEdits, writeDays } from '../plan/edits.ts'

/** A day of a group, painted in half hours: what strokes change, and what they may not. It needs no screen. */

/** What the hours of a group are paid by. */
export const Wage = { work: 1, post: 2 } as const
export const DayPart = { whole: 1, morning: 2, afternoon: 3 } as const
const RowType = { work: 1, rest: 2 } as const

export interface LineSlot {
  /** When the half hour begins, `YYYYMMDDHHMM`. */
  key: string
  value: number
  color: string
  customer_hour_salary_work_id: Id | ''
  /** 1 where it can't be painted. */
  disable: number
}
/** What edits write into somebody's day. */
export interface WrittenLine {
  day_type: number
  middle_line: string | null
  shift_line_type_by_day: number
  rest_day: number
  /** 1 where somebody rests for a day that he has worked. */
  work_day: number
  data_value: LineSlot[]
}
export interface LineRow extends WrittenLine {
  staff_id: Id
  real_name: string
  post_cn: string
  mobile: string
  type_cn: string
  /** In days of the month; without it there is no limit. */
  rest?: { setting: number; minus: number; un_plan_num: number } | null
  seen?: string
}
export interface LineWorkType {
  customer_hour_salary_work_id: Id
  work_name: string
  salary: number | string
  color: string
}

/** A page of a day as the service has it. */
export interface LineDay {
  /** `YYYY-MM-DD`. */
  date: string
  wage: number
  rows: readonly LineRow[]
  /** Every row by its key. */
  cells: ReadonlyMap<string, LineRow>
}
export type LineEdits = PlanEdits<WrittenLine>
export type LineOutcome = EditOutcome<WrittenLine>

/** Nobody's hours are ever taken for those of another day. */
const keyOf = ({ date }: Pick<LineDay, 'date'>, { staff_id, mobile }: LineRow) =>
  `${date} ${staff_id ?? mobile}`
export const readDay = (date: string, rows: readonly LineRow[], wage: number): LineDay => ({
  date,
  wage,
  rows,
  cells: new Map(rows.map((row) => [keyOf({ date }, row), row])),
})
/** Somebody's row with what was changed. */
export function rowIn(day: LineDay, edits: LineEdits, row: LineRow): LineRow {
  const written = edits.get(keyOf(day, row))
  return written ? { ...row, ...written, seen: row.seen } : row
}

/** What strokes write. Without a work type, `work` paints only where hours are paid by the post. */
export type LineBrush = { kind: 'work'; work?: LineWorkType } | { kind: 'rest' | 'leaveRest' | 'clear' }

/** Tells brushes apart; the one that paints nothing is none of them. */
export const lineBrushKey = (brush: LineBrush) =>
  brush.kind === 'work' ? String(brush.work?.customer_hour_salary_work_id ?? '') : brush.kind

/** From where a stroke began to where it is: rows by their place on the page, half hours by their keys. */
export interface Stroke {
  rows: readonly [from: number, to: number]
  keys: readonly [from: string, to: string]
}
export const isRest = (row: WrittenLine) => Number(row.shift_line_type_by_day) === RowType.rest
const isHalf = ({ day_type }: LineRow) =>
  [DayPart.morning, DayPart.afternoon].some((part) => part === Number(day_type))
const isWorked = ({ value }: LineSlot) => Number(value) === 1
const isLocked = ({ disable }: LineSlot) => Number(disable) === 1

/** How much of somebody's rest a day takes. */
const restIn = (row: LineRow) => (isRest(row) ? 1 : isHalf(row) && row.data_value.some(isWorked) ? 0.5 : 0)
/** Whether he can rest that much on this day; what it takes already is his. */
const mayRest = (loaded: LineRow, wanted: number) =>
  !loaded.rest || Number(loaded.rest.un_plan_num) + restIn(loaded) >= wanted

const TOO_LITTLE = '剩余休息时间不足无法'
const NO_HALF = `${TOO_LITTLE}排半天班`
const POST_COLOUR = '#d5dbe4'

const rested = (row: LineRow, work_day: number): LineRow => ({
  ...row,
  shift_line_type_by_day: RowType.rest,
  rest_day: 1,
  work_day,
  day_type: DayPart.whole,
  data_value: row.data_value.map((slot) => ({
    ...slot,
    color: '#fff',
    customer_hour_salary_work_id: '',
    value: 0,
  })),
})

function painted(row: LineRow, [from, to]: Stroke['keys'], brush: LineBrush, wage: number): LineRow {
  const work = brush.kind === 'work' ? brush.work : undefined
  const next =
    brush.kind === 'clear'
      ? { customer_hour_salary_work_id: '' as const, color: '', value: 0 }
      : {
          customer_hour_salary_work_id: work?.customer_hour_salary_work_id ?? ('' as const),
          color: wage === Wage.work ? work!.color : POST_COLOUR,
          value: 1,
        }
  return {
    ...row,
    shift_line_type_by_day: RowType.work,
    data_value: row.data_value.map((slot) =>
      slot.key >= from && slot.key <= to && !isLocked(slot) ? { ...slot, ...next } : slot,
    ),
  }
}

/** Paints a stroke, row by row from where it began, as far as people have rest left. */
export function paint(
  day: LineDay,
  edits: LineEdits,
  { rows: [first, last], keys }: Stroke,
  brush: LineBrush,
): LineOutcome {
  if (brush.kind === 'work' && !brush.work && day.wage === Wage.work)
    return { edits, refusals: ['请先选择用自有用工或公共用工再排班'] }
  const span = [...keys].sort() as [string, string]
  const step = first <= last ? 1 : -1
  const changed: LineRow[] = []
  const refusals: string[] = []
  for (let at = first; at !== last + step && !refusals.length; at += step) {
    const loaded = day.rows[at]
    if (!loaded) continue
    const row = rowIn(day, edits, loaded)
    if (brush.kind === 'rest' || brush.kind === 'leaveRest') {
      if (mayRest(loaded, 1)) changed.push(rested(row, Number(brush.kind === 'leaveRest')))
      else refusals.push(`${TOO_LITTLE}${brush.kind === 'rest' ? '排休' : '排假休'}`)
    } else if (brush.kind === 'work' && isHalf(row) && !mayRest(loaded, 0.5)) refusals.push(NO_HALF)
    else changed.push(painted(row, span, brush, day.wage))
  }
  return { edits: withRows(day, edits, changed), refusals }
}

/** Another part of the day; work on half of one needs rest for the other. */
export function setPart(day: LineDay, edits: LineEdits, loaded: LineRow, day_type: number): LineOutcome {
  const wanted = { ...rowIn(day, edits, loaded), day_type }
  const isRefused = restIn(wanted) === 0.5 && !mayRest(loaded, 0.5)
  if (isRefused) wanted.day_type = DayPart.whole
  return { edits: withRows(day, edits, [wanted]), refusals: isRefused ? [NO_HALF] : [] }
}
export const setMiddle = (
  day: LineDay,
  edits: LineEdits,
  loaded: LineRow,
  middle_line: string,
): LineOutcome => ({
  edits: withRows(day, edits, [{ ...rowIn(day, edits, loaded), middle_line }]),
  refusals: [],
})

/** What a row says, without how it is coloured. */
const textOf = (row: WrittenLine) =>
  JSON.stringify([
    Number(row.day_type),
    row.middle_line || '',
    isRest(row) && Number(row.work_day),
    isRest(row),
    row.data_value.map((slot) => isWorked(slot) && String(slot.customer_hour_salary_work_id || '')),
  ])
const isSame = (one: WrittenLine, other: WrittenLine) => textOf(one) === textOf(other)

const writtenIn = (row: LineRow): WrittenLine => {
  const { day_type, middle_line, shift_line_type_by_day, rest_day, work_day, data_value } = row
  return { day_type, middle_line, shift_line_type_by_day, rest_day, work_day, data_value }
}
const withRows = (day: LineDay, edits: LineEdits, changed: readonly LineRow[]) =>
  writeDays(
    day.cells,
    edits,
    changed.map((row) => [keyOf(day, row), writtenIn(row)]),
    isSame,
  )

/** The edits that still mean something after the day was loaded anew. */
export const meantOnDay = ({ cells }: LineDay, edits: LineEdits) =>
  keepEdits(cells, edits, (edit, loaded) => !isSame(edit, loaded))

/** What is saved: every row of the page, changed or not. */
export const sentLines = (day: LineDay, edits: LineEdits) => day.rows.map((row) => rowIn(day, edits, row))

export const hoursOf = ({ data_value }: LineRow) => data_value.filter(isWorked).length * 0.5

const minutesIn = (key: string) => Number(key.slice(8, 10)) * 60 + Number(key.slice(10, 12))
const clock = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')
/** "09:00 - 12:00" for each run of work; one to the end of the day ends at 24:00. */
export function timesOf({ data_value }: LineRow): string[] {
  const runs: [number, number][] = []
  let isRunning = false
  for (const slot of data_value) {
    if (isWorked(slot)) {
      const from = minutesIn(slot.key)
      if (isRunning) runs.at(-1)![1] = from + 30
      else runs.push([from, from + 30])
    }
    isRunning = isWorked(slot)
  }
  return runs.map(([from, to]) => `${clock(from)} - ${clock(to)}`)
}
export const restText = ({ rest }: LineRow) =>
  rest ? [rest.setting, rest.minus, rest.un_plan_num].join('/') : ''

const HOURS = Array.from({ length: 24 }, (_, hour) => String(hour).padStart(2, '0'))
/** When a line can begin: "00:00" to "23:00". */
export const STARTS = HOURS.map((hour) => `${hour}:00`)
/** The hours that are shown; all where nobody has said when they begin. */
export const hoursFrom = (start: string) => HOURS.slice(Math.max(0, STARTS.indexOf(start)))
export const halfHourKeys = (date: string, hours: readonly string[]) =>
  hours.flatMap((hour) => ['00', '30'].map((minutes) => date.replaceAll('-', '') + hour + minutes))

/** What a half hour looks like. `place` is where its row stands on the page. */
export function colourOf(slot: LineSlot | undefined, wage: number, place: number) {
  if (!slot) return '#ffffff'
  if (wage === Wage.work) return slot.color || '#ffffff'
  if (!isWorked(slot)) return '#ffffff'
  return place % 2 ? '#41C590' : '#EE734A'
}
