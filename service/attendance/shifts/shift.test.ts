/*
 * Turns short strings into shift times, passing the stretches through the `segments` schema, and
 * holds `checkTimes`, `workOf` and `lengthOf` to two tables. One has times that must be let
 * through, with the minutes of work left after the rest; the other has times that must be refused,
 * with the exact message.
 */
import { parse } from 'valibot'
import { expect, it } from 'vitest'
import { checkTimes, lengthOf, segments, type ShiftTimes, workOf } from './shift.ts'

/** "22:00-06:00+" ends on the next day, "00:00+-…" begins on it. */
function shift(times: string, rest = ''): ShiftTimes {
  const values = times.split(' ').map((one) => {
    const [start, end] = one.split('-') as [string, string]
    const day = (time: string) => (time.endsWith('+') ? 2 : 1)
    return {
      work_type: day(start),
      work_time: start.replace('+', ''),
      closing_type: day(end),
      closing_time: end.replace('+', ''),
    }
  })
  // Without a rest the split gives one empty string, so both times are empty and `open_rest_time`
  // is 0.
  const [rest_start_time = '', rest_end_time = ''] = rest.split('-')
  return {
    values: parse(segments, values),
    open_rest_time: Number(Boolean(rest)),
    rest_start_time,
    rest_end_time,
  }
}

it.each([
  ['09:00-18:00', '', 540],
  ['09:00-18:00', '12:00-13:00', 480],
  ['22:00-06:00+', '', 480],
  ['22:00-06:00+', '01:00-02:00', 420],
  // It lies outside, or only in part within the stretch.
  ['13:00-18:00', '12:00-13:00', 300],
  ['12:30-18:00', '12:00-13:00', 330],
  ['09:00-12:00 13:00-18:00', '', 480],
  ['20:00-23:00 00:00+-05:00+', '', 480],
  ['09:00-09:00+', '', 1440],
])('counts the minutes of %s with a rest at "%s"', (times, rest, minutes) => {
  const one = shift(times, rest)
  // Rows must also pass the check. With 22:00-06:00+ and a rest at 01:00-02:00, the rest moves to
  // 1500-1560, leaving 180 + 240 = 420.
  checkTimes(one)
  expect(lengthOf(workOf(one))).toBe(minutes)
})

// 09:00-09:01+ makes 1441 minutes, one too many. Rest times are compared as text, so one across
// midnight is refused even in a night shift.
it.each([
  ['09:00-09:01+', '', '第1段工作时间不能超过24小时'],
  ['09:00-09:00', '', '请检查第1段打卡时间设置'],
  ['09:00-12:00 12:00-18:00', '', '请检查第2段打卡时间设置'],
  ['09:00-18:00 13:00-', '', '第2段上下班时间不能为空'],
  ['09:00-18:00', '13:00-13:00', '休息结束时间要大于休息开始时间'],
  ['22:00-06:00+', '23:30-00:30', '休息结束时间要大于休息开始时间'],
])('refuses %s with a rest at "%s"', (times, rest, reason) =>
  expect(() => checkTimes(shift(times, rest))).toThrow(expect.objectContaining({ msg: reason })),
)
