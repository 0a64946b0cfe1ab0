/*
 * Tests the rules for planning a month: who may still rest, which days take an edit, how a cycle
 * fills a row and which edits outlive a reload. `open` builds a small February and keeps the
 * current edits in a closure; `edit` and `fill` replace them with what `applyEdit` and
 * `fillFromCycle` return and hand back the refusals. Steps within a test therefore build on each
 * other, and their order matters. Names and counts are read through the same edits.
 */
import { expect, it } from 'vitest'
import type { ShiftCycle } from '../groups/time/plans.ts'
import {
  applyEdit,
  cellAt,
  type Chosen,
  fillFromCycle,
  meantInMonth,
  readMonth,
  restCounts,
  type RosterEdits,
  type RosterRow,
  type ScheduleBrush,
  type ScheduleCell,
  sentCells,
} from './month.ts'

const TODAY = '2026-02-10'
/**
 * `shift_hours` decides how much rest a shift takes: 1 takes none, while 0.5 leaves a `rest_day`
 * of 0.5.
 */
const shift = (shift_setting_id: number, shift_name: string, shift_hours = 1) => ({
  shift_setting_id,
  shift_name,
  shift_hours,
  shift_color: '#00ced1',
  attendance_describe: `${shift_name}: 08:00-16:00`,
  attendance_time: '08:00-16:00',
  shift_type_by_day: 1,
})
const [EARLY, LATE, HALF] = [shift(1, '早班'), shift(2, '晚班'), shift(3, '半天班', 0.5)] as const
const put = (shift: typeof EARLY): ScheduleBrush => ({ kind: 'shift', shift })
const [REST, LEAVE_REST, CLEAR] = [{ kind: 'rest' }, { kind: 'leaveRest' }, { kind: 'clear' }] as const

/** February 2026 begins on a Sunday; the 14th is a Saturday that is worked for the holidays from the 15th to the 23rd. */
const days = Array.from({ length: 28 }, (_, index) => {
  const date = `2026-02-${String(index + 1).padStart(2, '0')}`
  // The 1st gives 0 and so becomes 7, a Sunday; the 14th gives 13 % 7 = 6, a Saturday.
  const week = index % 7 || 7
  return {
    date,
    date_cn: `${index + 1}日`,
    week_cn: '',
    holiday_today_cn: '',
    week,
    holiday_recess: Number(index >= 14 && index <= 22),
    weekend: Number(week > 5),
    workday: index === 13 ? 2 : 1,
    work_date: index === 13 ? '2026-02-13' : '',
  }
})
const on = (day: number) => days[day - 1]!.date
/**
 * A day as loaded with nothing planned. Dates compare as text, so the 10th to the 28th can be
 * changed and earlier ones can't.
 */
const empty = (staff_id: number, date: string): ScheduleCell => ({
  staff_id,
  date,
  allow_change: Number(date >= TODAY),
  shift_color: '',
  attendance_describe: '',
  attendance_time: '',
  shift_name: '',
  shift_setting_id: 0,
  shift_type_by_day: 0,
  work_day: 0,
  rest_day: 0,
  is_shift_line: 0,
  is_approval: 0,
  tag_type: 0,
})
/**
 * `restCounts` takes `rest_unplan` as it stands while a row has no edits, so it has to match
 * `rest_all` over an empty month.
 */
const row = (staff_id: number, rest_all: number): RosterRow => ({
  staff_id,
  real_name: ['', '董小米', '肖一'][staff_id]!,
  rest_all,
  rest_used: 0,
  rest_unplan: rest_all,
  is_setting: 1,
  cycle_name: '',
  shift_cycle_id: 0,
  shift_list: days.map(({ date }) => empty(staff_id, date)),
})

/**
 * One person per limit, numbered from 1. `change` alters the rows before the month is read, as if
 * the service had sent them that way.
 */
function open(limits = [2, 3], change: (rows: RosterRow[]) => void = () => {}) {
  const rows = limits.map((limit, index) => row(index + 1, limit))
  change(rows)
  const month = readMonth(TODAY, days, rows, [EARLY, LATE, HALF])
  let edits: RosterEdits = new Map()
  // Days and people both count from 1, and `to` is included. One person's days come before the
  // next one's, which decides who uses up his rest on which day.
  const cells = (from: number, to: number, ...who: number[]): Chosen => ({
    by: 'cells',
    cells: who.flatMap((index) =>
      days.slice(from - 1, to).map(({ date }) => ({ row: rows[index - 1]!, date })),
    ),
  })
  return {
    month,
    rows,
    cells,
    // Read through the object, this is the current map; taken out by destructuring, it stays the
    // map of that moment.
    get edits() {
      return edits
    },
    edit(chosen: Chosen, brush: ScheduleBrush) {
      const outcome = applyEdit(month, edits, chosen, brush)
      edits = outcome.edits
      return outcome.refusals
    },
    // Fills the first person's row. Unless told otherwise, the cycle goes by days, ignores
    // holidays and overwrites.
    fill(cycle: Partial<ShiftCycle>) {
      const whole = { cycle_type: 1, legal_holidays_auto_rest: '0', is_overwrite: 1, ...cycle } as ShiftCycle
      const outcome = fillFromCycle(month, edits, rows[0]!, whole)
      edits = outcome.edits
      return outcome.refusals
    },
    counts: (who: number) => restCounts(month, edits, rows[who - 1]!),
    names: (from = 1, to = 28, who = 1) =>
      days
        .slice(from - 1, to)
        .map(({ date }) => cellAt(month, edits, rows[who - 1]!, date)?.shift_name || '-')
        .join(' '),
  }
}
const column = (rows: readonly RosterRow[], date: string): Chosen => ({
  by: 'column',
  cells: rows.map((row) => ({ row, date })),
})
const whole = (row: RosterRow): Chosen => ({ by: 'row', cells: days.map(({ date }) => ({ row, date })) })

it('gives rest to two people until one of them has none left, and leaves past days alone', () => {
  const { edit, cells, names, counts, edits: before } = open()
  // Only the 10th to the 12th can be changed. With 2 days, the first person rests on two of them
  // and is refused the third; the second has 3 and gets them all.
  expect(edit(cells(8, 12, 1, 2), REST)).toEqual(['董小米，超过休息设置的限制，无法排休'])
  expect([names(8, 13), names(8, 13, 2)]).toEqual(['- - 休 休 - -', '- - 休 休 休 -'])
  expect([counts(1), counts(2)]).toEqual([
    { used: 1, left: 0 },
    { used: 1, left: 0 },
  ])
  // Taken before the first edit, this map must still be empty: edits give a new map and never
  // write into the old one.
  expect(before.size).toBe(0)
  // A day that rests already can rest otherwise, or half of it be worked.
  expect(edit(cells(10, 10, 1), LEAVE_REST)).toEqual([])
  // The 11th gives back its whole day and takes half: 0 + 1 - 0.5 leaves the 0.5 counted next.
  expect(edit(cells(11, 11, 1), put(HALF))).toEqual([])
  expect(counts(1)).toEqual({ used: 1, left: 0.5 })
  expect(edit(cells(12, 12, 1), LEAVE_REST)).toEqual(['董小米，超过休息设置的限制，无法假休'])
  // The half day left goes to the 12th, so the 13th is refused.
  expect(edit(cells(12, 13, 1), put(HALF))).toEqual(['董小米，超过休息设置的限制，无法排半天班'])
})

it('takes any rest where there is no limit', () => {
  const { edit, cells, counts, rows } = open([0])
  expect([edit(cells(1, 28, 1), REST), edit(column(rows, on(12)), put(HALF))]).toEqual([[], []])
  // `left` is 0 for somebody without a limit, too, so it can't tell by itself that his rest is
  // used up.
  expect(counts(1)).toEqual({ used: 1, left: 0 })
})

it('changes a column or a month only where days can be changed, and counts only those', () => {
  const { edit, rows, names, cells } = open([1, 3])
  edit(cells(11, 11, 1), REST)
  // The first person already rests on the 11th, but a column doesn't count that day back in: he
  // has 0 and needs 0.5. The second still gets his half shift.
  expect(edit(column(rows, on(11)), put(HALF))).toEqual(['超过休息设置的限制，无法排半天班'])
  expect(edit(column(rows, on(12)), REST)).toEqual(['有员工休息时间不足，无法排休'])
  expect([names(11, 12), names(11, 12, 2)]).toEqual(['休 -', '半天班 休'])
  expect(edit(column(rows, on(9)), put(EARLY))).toEqual([])
  // A row is written whole or not at all. After half a day and a whole one, 1.5 of 3 are left,
  // less than 19 × 0.5 = 9.5.
  expect(edit(whole(rows[1]!), put(HALF))).toEqual(['剩余休息时间不足，无法排半天班'])
  expect(edit(whole(rows[1]!), put(LATE))).toEqual([])
  expect(names(8, 28, 2)).toBe(['-', '-', ...Array<string>(19).fill('晚班')].join(' '))
  // 19 days can be changed, so half shifts on them need 9.5 days and not 14.
  const other = open([10])
  expect(other.edit(whole(other.rows[0]!), put(HALF))).toEqual([])
})

it('writes all that a day says, and counts only what is different', () => {
  const room = open()
  const { edit, cells, month, rows } = room
  const day = () => cellAt(month, room.edits, rows[0]!, on(12))
  edit(cells(12, 12, 1), LEAVE_REST)
  edit(cells(12, 12, 1), put(EARLY))
  // Each write replaces the whole day, so the `work_day` of the rest before must not linger.
  expect(day()).toMatchObject({ shift_setting_id: 1, attendance_time: '08:00-16:00', work_day: 0 })
  edit(cells(12, 12, 1), REST)
  expect(day()).toMatchObject({ shift_name: '休', attendance_time: '', rest_day: 1 })
  expect(room.edits.size).toBe(1)
  const sent = sentCells(month, room.edits)
  // Two people with 28 days each: days with nothing on them are sent as well.
  expect(sent.length).toBe(56)
  expect(sent.filter((cell) => cell.shift_type_by_day === 2)).toEqual([day()])
  edit(cells(12, 12, 1), CLEAR)
  expect(room.edits.size).toBe(0)
  const before = room.edits
  edit(cells(12, 12, 1), CLEAR)
  // The same map has to come back when nothing changes, because the plan's `write` compares by
  // identity before it adds a step to undo.
  expect(room.edits).toBe(before)
})

it('repeats a cycle by days from the first of the month on', () => {
  const { fill, names } = open([7])
  expect(fill({ set_shift: [1, 2, 0].map((id) => ({ shift_setting_id: id })) as never })).toEqual([])
  // Entries go by the day's index in the month: the 10th has index 9, and 9 % 3 = 0 gives the
  // first entry.
  expect(names(9, 15)).toBe('- 早班 晚班 休 早班 晚班 休')
})

const week = (...ids: number[]) =>
  ids.map((shift_setting_id, index) => ({ shift_setting_id, weekday: String(index + 1) })) as never
it('repeats a week, with holidays and the days that are worked for them', () => {
  const set_shift = week(1, 1, 1, 1, 2, 0, 0)
  const plain = open([8])
  expect(plain.fill({ cycle_type: 2, set_shift })).toEqual([])
  expect(plain.names(12, 17)).toBe('早班 晚班 休 休 早班 早班')
  const { fill, names, counts } = open([10])
  // The 14th takes the entry of the day in its `work_date`, Friday the 13th, and so gets the late
  // shift. The ten rests just fit, since only more than the limit is refused.
  expect(fill({ cycle_type: 2, set_shift, legal_holidays_auto_rest: '1' })).toEqual([])
  expect(names(12, 17)).toBe('早班 晚班 晚班 休 休 休')
  // Nine days of holidays and the last Saturday.
  expect(counts(1)).toEqual({ used: 0, left: 0 })
})

it('fills nothing when a cycle rests too much or has a shift that is gone', () => {
  const { fill, names } = open([2])
  const untouched = names()
  expect(fill({ set_shift: [{ shift_setting_id: 0 }] as never })).toEqual([
    '董小米本月周期排班后休息 19 天，超过总休息天数 2 天，已取消本次周期排班',
  ])
  // Shift 9 isn't among the group's shifts. The 10th already asks for it, as 9 % 2 = 1, and the
  // whole fill is given up.
  expect(fill({ set_shift: [1, 9].map((id) => ({ shift_setting_id: id })) as never })).toEqual([
    '班次在考勤组中发生变动，请重新设置排班周期',
  ])
  expect(names()).toBe(untouched)
})

it('keeps what was planned before a cycle that does not overwrite, but no edit made since', () => {
  const { edit, cells, fill, names } = open([5], ([first]) =>
    Object.assign(first!.shift_list[11]!, { ...LATE, rest_day: 0 }),
  )
  edit(cells(11, 12, 1), REST)
  fill({ set_shift: [{ shift_setting_id: 1 }] as never, is_overwrite: 0 })
  // Whether a day is filled is judged by what was loaded: the 12th keeps its late shift, while the
  // rest edited into the 11th gives way to the cycle.
  expect(names(10, 13)).toBe('早班 早班 晚班 早班')
})

it('keeps edits over a month that others have changed, as far as they still mean something', () => {
  const room = open()
  room.edit(room.cells(11, 13, 1), put(LATE))
  const { month } = open([2, 3], ([first]) => {
    Object.assign(first!.shift_list[10]!, { ...LATE, rest_day: 0 })
    first!.shift_list[11]!.allow_change = 0
  })
  // The 11th now holds the same shift already and the 12th can't be changed any more, so only the
  // edit on the 13th remains.
  expect([...meantInMonth(month, room.edits).keys()]).toEqual([`1_${on(13)}`])
})
