/*
 * Checks the painting rules of a day without a screen, through strokes like those somebody would
 * draw. Tests build rows with blank, hand them to open, and then paint through what it returns.
 * That holds the current edits and replaces them after each step, so the steps of a test build on
 * each other and their order matters. Most results are read through says, a short text for each
 * row, and refusals come back as the value of the step itself.
 */
import { expect, it } from 'vitest'
import { isContested } from '../plan/edits.ts'
import {
  colourOf,
  halfHourKeys,
  hoursFrom,
  hoursOf,
  type LineBrush,
  type LineEdits,
  type LineOutcome,
  type LineRow,
  meantOnDay,
  paint,
  readDay,
  rowIn,
  sentLines,
  setPart,
  timesOf,
  Wage,
} from './day.ts'

const DATE = '2026-03-12'
/**
 * Has to name the same day as DATE, in the form that halfHourKeys gives; paint compares these keys
 * as text.
 */
const key = (time: string) => `20260312${time}`
/**
 * An empty working day of 48 half hours. `left` is the rest that remains, out of 4 days: 0.5 gives
 * minus 3.5. Zero means none left, whereas leaving it out leaves out `rest` too, and then there is
 * no limit.
 */
const blank = (staff_id: number, left?: number, more: Partial<LineRow> = {}): LineRow => ({
  staff_id,
  real_name: '',
  post_cn: '',
  mobile: '',
  type_cn: '',
  day_type: 1,
  middle_line: '',
  shift_line_type_by_day: 1,
  rest_day: 0,
  work_day: 0,
  ...(left !== undefined && { rest: { setting: 4, minus: 4 - left, un_plan_num: left } }),
  data_value: halfHourKeys(DATE, hoursFrom('')).map((key) => ({
    key,
    value: 0,
    color: '',
    customer_hour_salary_work_id: '',
    disable: 0,
  })),
  ...more,
})
const WORK: LineBrush = {
  kind: 'work',
  work: { customer_hour_salary_work_id: 7, work_name: '接待', salary: 28, color: '#ffc27a' },
}
/**
 * NONE is work without a work type, which paints only where hours are paid by the post.
 */
const [NONE, REST, LEAVE_REST, CLEAR] = [
  { kind: 'work' },
  { kind: 'rest' },
  { kind: 'leaveRest' },
  { kind: 'clear' },
] as const satisfies LineBrush[]

/**
 * Plays the part of the screen: it keeps the edits between steps, while `day` stays as it was
 * loaded.
 */
function open(rows: LineRow[], wage: number = Wage.work) {
  const day = readDay(DATE, rows, wage)
  let edits: LineEdits = new Map()
  // Takes over the edits even when there is a refusal, since rows before the refused one were
  // still painted. Undefined means that nothing was refused.
  const settle = (outcome: LineOutcome) => {
    edits = outcome.edits
    return outcome.refusals[0]
  }
  return {
    day,
    // A getter, because each step puts another map in place of `edits`; a plain property would go
    // on showing the first one.
    get edits() {
      return edits
    },
    // Without `to`, a stroke covers a single half hour of a single row.
    stroke: (brush: LineBrush, from: [row: number, time: string], to = from) =>
      settle(paint(day, edits, { rows: [from[0], to[0]], keys: [key(from[1]), key(to[1])] }, brush)),
    part: (row: number, day_type: number) => settle(setPart(day, edits, rows[row]!, day_type)),
    row: (at: number) => rowIn(day, edits, rows[at]!),
    // A resting row says 休, or 假休 when work_day is 1; a working row gives its runs of hours, or
    // empty text if it has none.
    says: () =>
      sentLines(day, edits).map((row) =>
        row.shift_line_type_by_day === 2 ? ['休', '假休'][row.work_day] : timesOf(row).join(),
      ),
  }
}

it('paints the same rectangle whichever way a stroke goes, and leaves the loaded day as it was', () => {
  const corners = [
    [0, '0900'],
    [1, '1130'],
    [0, '1130'],
    [1, '0900'],
  ] as const
  // Both diagonals, each in both directions. The last key counts too, so 09:00 to 11:30 is six
  // half hours and ends at 12:00.
  for (const [from, to] of [
    [0, 1],
    [1, 0],
    [2, 3],
    [3, 2],
  ] as const) {
    const { stroke, says, row, day } = open([blank(1), blank(2), blank(3)])
    expect(stroke(WORK, [...corners[from]], [...corners[to]])).toBeUndefined()
    expect(says()).toEqual(['09:00 - 12:00', '09:00 - 12:00', ''])
    expect(hoursOf(row(0))).toBe(3)
    expect(day.rows.map(hoursOf)).toEqual([0, 0, 0])
  }
})

it('keeps nothing of a preview that was drawn back, and no edit that changes nothing', () => {
  // From here on `it` is the opened day and hides the one from vitest inside the test.
  const it = open([blank(1), blank(2)])
  // Calls paint directly and drops the result, as a preview does, so the next stroke starts from
  // no edits at all.
  const wide = paint(it.day, it.edits, { rows: [0, 1], keys: [key('0900'), key('1800')] }, WORK)
  expect(wide.edits.size).toBe(2)
  it.stroke(WORK, [0, '0900'])
  expect(it.says()).toEqual(['09:00 - 09:30', ''])
  // Clearing makes the first row equal to the loaded one again, which removes its edit; the second
  // row was blank anyway and gets none.
  it.stroke(CLEAR, [1, '0900'], [0, '0900'])
  expect(it.edits.size).toBe(0)
  expect(it.stroke(NONE, [0, '0900'], [1, '1000'])).toBe('请先选择用自有用工或公共用工再排班')
  expect(it.edits.size).toBe(0)
})

it('gives rest from where the stroke began until somebody has none left', () => {
  // The middle row has 0.5 left where a day of rest takes 1. Strokes from either end stop there,
  // so the row beyond it is never reached, although the third has enough.
  const it = open([blank(1, 1), blank(2, 0.5), blank(3, 2)])
  expect(it.stroke(REST, [0, '0900'], [2, '0900'])).toBe('剩余休息时间不足无法排休')
  expect(it.says()).toEqual(['休', '', ''])
  expect(it.stroke(LEAVE_REST, [2, '0900'], [0, '0900'])).toBe('剩余休息时间不足无法排假休')
  expect(it.says()).toEqual(['休', '', '假休'])
  // Work takes the rest away, but not that the day was one.
  it.stroke(WORK, [0, '0900'])
  expect(it.row(0)).toMatchObject({ shift_line_type_by_day: 1, rest_day: 1 })
  const unlimited = open([blank(1)])
  expect(unlimited.stroke(REST, [0, '0900'])).toBeUndefined()
})

it('lets half a day hold work only while there is half a day to rest', () => {
  const it = open([blank(1, 0), blank(2, 0.5)])
  // The order in the array counts: the part is set first. Half a day without work takes no rest
  // and is allowed with 0 left; the first work on it would take 0.5 and is refused.
  expect([it.part(0, 2), it.stroke(WORK, [0, '0900'])]).toEqual([undefined, '剩余休息时间不足无法排半天班'])
  expect([it.part(1, 3), it.stroke(WORK, [1, '0900'])]).toEqual([undefined, undefined])
  it.part(0, 1)
  it.stroke(WORK, [0, '0900'])
  // Asked the other way round, with work already there, the refusal puts the row back to a whole
  // day.
  expect([it.part(0, 2), it.row(0).day_type]).toEqual(['剩余休息时间不足无法排半天班', 1])
})

it('counts what a saved day takes of the rest as its own', () => {
  // Nothing is left, but the saved rest takes 1 itself, and 0 + 1 is enough to rest again after
  // work was painted over it. The last stroke brings back what was loaded, so no edit remains; the
  // colour it writes doesn't count as a difference.
  const rests = blank(1, 0, { shift_line_type_by_day: 2, rest_day: 1 })
  const it = open([rests])
  it.stroke(WORK, [0, '0900'])
  expect([it.stroke(LEAVE_REST, [0, '0900']), it.says()]).toEqual([undefined, ['假休']])
  it.stroke(REST, [0, '0900'])
  expect(it.edits.size).toBe(0)
})

it('leaves locked half hours alone, unless the whole day becomes rest', () => {
  const row = blank(1)
  // Slot 18 begins at 09:00, two slots to the hour. It is locked before open, so it belongs to the
  // loaded day.
  Object.assign(row.data_value[18]!, {
    disable: 1,
    value: 1,
    color: '#123456',
    customer_hour_salary_work_id: 3,
  })
  const it = open([row])
  it.stroke(WORK, [0, '0900'], [0, '0930'])
  expect(it.row(0).data_value.slice(18, 20)).toMatchObject([
    { value: 1, color: '#123456', customer_hour_salary_work_id: 3 },
    { value: 1, color: '#ffc27a', customer_hour_salary_work_id: 7 },
  ])
  it.stroke(CLEAR, [0, '0900'], [0, '0930'])
  expect(timesOf(it.row(0))).toEqual(['09:00 - 09:30'])
  // Resting empties each slot without asking whether it is locked, unlike painting and clearing.
  it.stroke(REST, [0, '0900'])
  expect(hoursOf(it.row(0))).toBe(0)
})

it('tells neighbours apart where hours are paid by the post', () => {
  const it = open([blank(1), blank(2)], Wage.post)
  expect(it.stroke(NONE, [0, '2300'], [1, '2330'])).toBeUndefined()
  expect(it.says()).toEqual(['23:00 - 24:00', '23:00 - 24:00'])
  // By the post, the colour follows the row's place, even or odd, and not what the slot holds. The
  // last slot, 23:30, is the one looked at.
  const colours = [0, 1].map((at) => colourOf(it.row(at).data_value.at(-1), Wage.post, at))
  expect([...colours, colourOf(undefined, Wage.post, 0)]).toEqual(['#EE734A', '#41C590', '#ffffff'])
})

it('keeps what is painted when others save the same day, and knows when both have changed somebody', () => {
  const rows = [1, 2, 3].map((staff_id) => blank(staff_id, 2, { seen: 'before' }))
  const it = open(rows)
  it.stroke(WORK, [0, '0900'], [0, '0930'])
  const other = open(rows)
  other.stroke(REST, [1, '0900'], [2, '0900'])
  // What the service would give back after the other person saved: rows from `changed` on carry a
  // new `seen`. With 1 the painted row 0 is untouched by others; with 0 it has changed too, and
  // only then is the edit contested.
  const saved = (changed: number) =>
    sentLines(other.day, other.edits).map((row, at) => (at >= changed ? { ...row, seen: 'since' } : row))
  for (const [changed, contested] of [
    [1, false],
    [0, true],
  ] as const) {
    const now = readDay(DATE, saved(changed), Wage.work)
    const left = meantOnDay(now, it.edits)
    expect(sentLines(now, left).map((row) => timesOf(row).join())).toEqual(['09:00 - 10:00', '', ''])
    // The row that isn't painted here comes through as the other person saved it.
    expect(sentLines(now, left)[2]).toMatchObject({ shift_line_type_by_day: 2, seen: 'since' })
    expect(isContested(now.cells, left)).toBe(contested)
  }
  // Neither over what is the same by now, nor on another day.
  expect(meantOnDay(readDay(DATE, sentLines(it.day, it.edits), Wage.work), it.edits).size).toBe(0)
  // Keys begin with the date, so edits of one day find no row on the next and are dropped.
  expect(meantOnDay(readDay('2026-03-13', rows, Wage.work), it.edits).size).toBe(0)
})
