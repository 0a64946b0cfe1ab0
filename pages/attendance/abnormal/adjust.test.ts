/*
 * Checks the rules for correcting a day's punches without mounting a page. The helpers at the top
 * build a DayAdjustInfo for a day with a shift or one of free hours; correctionOf turns it into
 * rows that can be edited, and other functions judge, limit or send those rows. told reduces the
 * rows to type, day, time and status, so that expectations read as small tables.
 */
import { describe, expect, it } from 'vitest'
import {
  clampNextDayTime,
  correctionOf,
  type DayAdjustInfo,
  daysFor,
  faultInCorrection,
  formatLateEarly,
  latestOn,
  normalizeDayStart,
  recomputeRowStatus,
  rowsOfShift,
  sentPunches,
} from './adjust.ts'

const DATE = '2026-03-09'
const NEXT = '2026-03-10'
const entry = (clocking_type: number, time: string, more = {}) => ({
  part: 1,
  clocking_type,
  clocking_time: time,
  attendance_time: time,
  clock_status: 1,
  ...more,
})
/**
 * A closing_type of 2 puts the closing time on the next day.
 */
const segment = (work_time: string, closing_time: string, closing_type = 1) => ({
  work_type: 1,
  work_time,
  closing_type,
  closing_time,
})
const shift = (shift_setting_id: number, ...values: object[]) => ({
  shift_setting_id,
  shift_name: `班次${shift_setting_id}`,
  values: values as ReturnType<typeof segment>[],
})
const DAY = shift(1, segment('09:00', '18:00'))
const info = (more: Partial<DayAdjustInfo> = {}): DayAdjustInfo => ({
  today: { attendance_type: 2, attendance_value: { shift_line: 0 }, shift_setting_list: [DAY] },
  intraday: { attendance_type: 2, attendance_value: { shift_setting_id: 1 }, shift_setting_list: [DAY] },
  ...more,
})
/**
 * Tests list the punches in the order of the day; they are handed over newest first.
 */
const free = (
  working_day_start: string | number,
  ...clocking: ReturnType<typeof entry>[]
): DayAdjustInfo => ({
  today: { attendance_type: 3, working_day_start },
  clocking: clocking.toReversed(),
})
const told = ({ day }: ReturnType<typeof correctionOf>) =>
  day.rows.map((row) => [row.type, row.day, row.time, row.status])

// Numbers are read in two ways: 5 as hours, 330 as minutes (5 × 60 + 30), and 1440 as a whole day
// that comes round to 00:00. An hour that can't be read counts as 0.
it.each([
  ['', '00:00'],
  [undefined, '00:00'],
  [5, '05:00'],
  [330, '05:30'],
  [1440, '00:00'],
  ['6:5', '06:05'],
  ['x:30', '00:30'],
  ['7', '07:00'],
  ['24', '00:00'],
])('reads %s as the beginning of a day', (value, time) => expect(normalizeDayStart(value)).toBe(time))

describe('a day with a shift', () => {
  it('has a row for each punch of each part, on time', () => {
    const night = shift(2, segment('09:00', '12:00'), segment('20:00', '02:00', 2))
    const own = info({
      intraday: { attendance_value: { shift_setting_id: 2 }, shift_setting_list: [night] },
      clocking: [entry(1, '09:30')],
    })
    // The rows take the shift's times, not the punched 09:30, which stays apart in clocking_time.
    expect(told(correctionOf(own, DATE))).toEqual([
      [1, DATE, '09:00', 1],
      [2, DATE, '12:00', 1],
      [1, DATE, '20:00', 1],
      [2, NEXT, '02:00', 1],
    ])
    expect(correctionOf(own, DATE).day.rows.map((row) => row.clocking_time)).toEqual(['09:30', '', '', ''])
    expect(rowsOfShift(own, DATE, 3)).toEqual([])
  })

  it('opens as it was put right before, until another shift is chosen', () => {
    const other = shift(3, segment('10:00', '19:00'))
    // These punches were corrected before, so the rows open with their clock_time and status,
    // 17:50 and 6, in place of the shift's 18:00.
    const before = info({
      today: { attendance_type: 2, shift_setting_list: [DAY, other] },
      clocking: [
        entry(2, '18:00', { clock_time: `${DATE} 17:50`, clock_status: 6, adjust_remark: '门禁故障' }),
        entry(1, '09:30', { clock_time: `${DATE} 09:00`, adjust_remark: '门禁故障' }),
      ],
    })
    const correction = correctionOf(before, DATE)
    expect([correction.remark, ...told(correction)]).toEqual([
      '门禁故障',
      [1, DATE, '09:00', 1],
      [2, DATE, '17:50', 6],
    ])
    expect(rowsOfShift(before, DATE, 3).map((row) => row.time)).toEqual(['10:00', '19:00'])
  })

  // Against 09:00 to 18:00, coming at 09:10 is late (2) and leaving at 17:50 is early (6), by 10
  // minutes each; a missing time gives 5 and counts no minutes.
  it.each([
    [0, '09:10', 2, '迟到: 10'],
    [0, '08:50', 1, '迟到: 0'],
    [1, '17:50', 6, '早退: 10'],
    [1, '18:00', 1, '早退: 0'],
    [1, '', 5, '早退: 0'],
  ])('judges punch %s at %s', (index, time, status, text) => {
    const row = { ...correctionOf(info(), DATE).day.rows[index]!, time }
    expect([recomputeRowStatus(row, false), formatLateEarly(row)]).toEqual([status, text])
  })

  it('says what is missing last, and lets a painted day go without a shift', () => {
    const correction = correctionOf(info(), DATE)
    const { day } = correction
    const [comes, leaves] = day.rows as [(typeof day.rows)[0], (typeof day.rows)[0]]
    const fault = (rows: typeof day.rows, shift_setting_id: number | '' = 1, of = info()) =>
      faultInCorrection(of, { ...correction, day: { ...day, rows, shift_setting_id } })
    expect(fault([comes, leaves])).toBeUndefined()
    // In this case and the next both rows have a fault, and the later row's is named, whatever its
    // sort.
    expect(
      fault([
        { ...comes, time: '' },
        { ...leaves, status: '' },
      ]),
    ).toBe('请调整状态')
    expect(
      fault([
        { ...comes, status: '' },
        { ...leaves, day: '' },
      ]),
    ).toBe('请编辑调整时间')
    expect(fault([], '')).toBe('请选择班次')
    // With shift_line 1 the same rows pass although no shift is chosen.
    const line = info({ today: { attendance_type: 2, attendance_value: { shift_line: 1 } } })
    expect(fault([comes, leaves], '', line)).toBeUndefined()
    expect(fault([], '', { today: { attendance_type: 1 } })).toBe('当天没有排班，没有可调整的打卡')
  })
})

describe('a day of free hours', () => {
  // A day that begins at 00:00 or 00:30 offers its own date alone; one from 06:00 reaches into the
  // next date, up to 05:59.
  it.each([
    ['00:00', [DATE], undefined],
    ['00:30', [DATE], undefined],
    ['06:00', [DATE, NEXT], '05:59'],
  ])('that begins at %s', (start, days, latest) => {
    expect(daysFor(free(start), DATE)).toEqual(days)
    expect(latestOn(free(start), DATE, { day: NEXT })).toBe(latest)
    expect(latestOn(free(start), DATE, { day: DATE })).toBeUndefined()
  })

  it('ends before the next one begins', () => {
    // A copy of the row, since clampNextDayTime writes the new time into what it is given; the
    // second call finds 05:59 and has nothing to say.
    const row = { ...correctionOf(free('06:00'), DATE).day.rows[0]!, day: NEXT, time: '07:15' }
    expect(clampNextDayTime(free('06:00'), DATE, row)).toBe(
      `调整日期为${NEXT}时，时间不能晚于06:00，已自动调整为05:59`,
    )
    expect([row.time, clampNextDayTime(free('06:00'), DATE, row)]).toEqual(['05:59', undefined])
  })

  it('dates what was punched after midnight on the next day, and asks for the leaving that is missing', () => {
    // 06:00 is the beginning itself and stays on the date, while 01:20 lies before it and goes to
    // the next. Part 2 lacks its leaving, hence an empty row with status 5.
    const late = free('06:00', entry(1, '06:00'), entry(2, '20:00'), entry(1, '01:20', { part: 2 }))
    const correction = correctionOf(late, DATE)
    expect(told(correction)).toEqual([
      [1, DATE, '06:00', 1],
      [2, DATE, '20:00', 1],
      [1, NEXT, '01:20', 1],
      [2, NEXT, '', 5],
    ])
    expect(faultInCorrection(late, correction)).toBe('调整时间不能为空')
    correction.day.rows[3]!.time = '03:00'
    expect(faultInCorrection(late, correction)).toBeUndefined()
    expect(sentPunches(late, correction)[2]).toEqual({
      part: 2,
      type: 1,
      clock_time: `${NEXT} 01:20`,
      day: NEXT,
      time: '01:20',
      status: 1,
      attendance_day: NEXT,
      attendance_time: '01:20',
      cdzt: '',
      key: 0,
      work_type: 1,
    })
    // Without any punches there is one pair of rows, whose status is empty instead of 5.
    expect(told(correctionOf(free('06:00'), DATE))).toEqual([
      [1, DATE, '', ''],
      [2, DATE, '', ''],
    ])
  })
})
