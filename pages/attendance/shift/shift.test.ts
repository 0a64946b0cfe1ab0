/*
 * Checks how shifts are counted, refused, limited in their clock windows and turned into what the
 * service gets. Two helpers build the shifts from short texts such as "22:00-06:00+ ", so that a
 * table row can hold a whole case. The expected values fix the borders: exactly 24 hours, segments
 * that touch, rests around midnight and times not yet filled in.
 */
import { expect, it } from 'vitest'
import {
  faultInShift,
  lengthsUpTo,
  longestWindow,
  newSegment,
  newShift,
  readShift,
  sentShift,
  type ShiftSegment,
  type ShiftSetting,
  workingMinutes,
} from './shift.ts'

/** "22:00-06:00+" ends on the next day, "00:00+-…" begins on it. */
function segments(times: string): ShiftSegment[] {
  return times.split(' ').map((one) => {
    const [start, end] = one.split('-') as [string, string]
    // 1 is the day on which the shift begins, 2 the next one. A time left empty counts as day 1.
    const day = (time: string) => (time.endsWith('+') ? 2 : 1)
    return {
      ...newSegment(start.replace('+', ''), end.replace('+', '')),
      work_type: day(start),
      closing_type: day(end),
    }
  })
}
/**
 * A rest that is given also switches `open_rest_time` on; without one both times stay empty.
 */
function shift(times: string, rest = ''): ShiftSetting {
  const [rest_start_time = '', rest_end_time = ''] = rest.split('-')
  return {
    ...newShift(),
    values: segments(times),
    open_rest_time: rest ? 1 : 0,
    rest_start_time,
    rest_end_time,
  }
}

// 22:00 to 06:00 is 480 minutes, less 60 of rest: 420. A rest that begins before the work takes
// nothing off, even where they overlap: 12:30 to 18:00 stays at 330. A segment without an end adds
// nothing.
it.each([
  ['09:00-18:00', '', 540],
  ['09:00-18:00', '12:00-13:00', 480],
  ['22:00-06:00+', '01:00-02:00', 420],
  ['13:00-18:00', '12:00-13:00', 300],
  ['12:30-18:00', '12:00-13:00', 330],
  ['09:00-12:00 13:00-18:00', '', 480],
  // Not yet said to end on the next day, or not yet filled in.
  ['22:00-06:00', '01:00-02:00', 420],
  ['09:00-12:00 13:00-', '', 180],
])('counts the minutes of %s with a rest at "%s"', (times, rest, minutes) =>
  expect(workingMinutes(shift(times, rest))).toBe(minutes),
)

// Exactly 24 hours pass and one minute more doesn't. Overlapping segments get a message of their
// own, and ones that just touch at 12:00 another. A rest may lie after midnight but not run across
// it.
it.each([
  ['22:00-06:00+', '01:00-02:00', undefined],
  ['09:00-09:00+', '', undefined],
  ['09:00-18:00 13:00-', '', '第2段上下班时间不能为空'],
  ['18:00-09:00', '', '第1段下班时间不能小于上班时间'],
  ['09:00-12:00 11:59-18:00', '', '第2段上班时间不能小于第1段下班时间'],
  ['09:00-09:01+', '', '第1段工作时间不能超过24小时'],
  ['09:00-18:00', '13:00-13:00', '休息结束时间要大于休息开始时间'],
  ['09:00-18:00', '-13:00', '休息结束时间要大于休息开始时间'],
  ['22:00-06:00+', '23:30-00:30', '休息结束时间要大于休息开始时间'],
  ['09:00-09:00', '', '请检查第1段打卡时间设置'],
  ['09:00+-18:00', '', '请检查第1段打卡时间设置'],
  ['09:00-12:00 12:00-18:00', '', '请检查第2段打卡时间设置'],
])('finds what is wrong with %s and a rest at "%s"', (times, rest, fault) => {
  expect(faultInShift(shift(times, rest))).toBe(fault)
  // A shift without fault gets one as soon as clock periods are switched on without being chosen.
  if (!fault)
    expect(faultInShift({ ...shift(times, rest), show_clock_in_period: 1 })).toContain('打卡时段必选')
})

it('offers clock windows that reach no other time', () => {
  const day = segments('09:00-12:00 13:30-')
  const windows = [
    'start_work_before',
    'start_work_after',
    'start_closing_before',
    'start_closing_after',
  ] as const
  // One row for each segment, with its four windows in the order of the list above.
  const all = day.map((_, index) => windows.map((window) => longestWindow(day, index, window)))
  // 180 is the length of the first segment and 90 the break until 13:30, seen from either side.
  // The second segment has no end, so nothing fits inside it. The outer sides, with no neighbour,
  // get 480.
  expect(all).toEqual([
    [480, 180, 180, 90],
    [90, 0, 0, 480],
  ])
  const pairs = (most: number) => lengthsUpTo(most).map(({ value, children }) => [value, children!.length])
  // 0:00 is no length, so hour 0 has 59 minutes to choose from; hour 1 has those from 0 to 30.
  expect(pairs(90)).toEqual([
    [0, 59],
    [1, 31],
  ])
  expect(pairs(60)).toEqual([
    [0, 59],
    [1, 1],
  ])
  expect(pairs(0)).toEqual([])
})

it('gives back what it was loaded with', () => {
  // Taken out of the plain shift, so that the 5 can reach `readShift` through `relaxed_data`
  // alone.
  const { clock_relax_on_m, ...plain } = { ...shift('22:00-06:00+', '01:00-02:00'), clock_relax_on_m: 5 }
  const allowances = {
    clock_relax_once: 2,
    clock_relax_on_h: 0,
    clock_relax_on_m,
    clock_relax_off_h: 0,
  } as const
  // The allowances arrive nested and have to leave side by side with the rest, while the segments
  // become JSON and the two rest times one text.
  const loaded = readShift({ ...plain, relaxed_data: { ...allowances, clock_relax_off_m: 10 } })
  expect(sentShift(loaded)).toMatchObject({
    ...allowances,
    values: JSON.stringify(plain.values),
    rest_time_range: '01:00-02:00',
    clock_relax_off_m: 10,
  })
})
