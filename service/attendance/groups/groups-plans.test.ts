/*
 * Checks how a plan turns into a day's hours, a cycle into a day's shift and a plan into short
 * lines of text. The cases share three shifts and a lookup built on the real public holidays, so
 * their dates are tied to the 2026 calendar. Plans go through readPlan and shift times through the
 * segments schema, so the reading of raw input is exercised as well.
 */
import { expect, it } from 'vitest'
import {
  type AttendancePlan,
  dayBy,
  type PlannedShift,
  readPlan,
  shiftInCycle,
  USUAL_PLAN,
} from './groups-plans.ts'
import { workingTimeLines } from './groups-texts.ts'
import { publicHolidays } from '../holidays.ts'
import { segments } from '../shifts/shift.ts'
import { parse } from 'valibot'

/**
 * Times are zero-padded, so comparing them as text orders them. A closing time before the start
 * gets closing_type 2, the next day: 22:00 to 06:00 does, 09:00 to 18:00 doesn't. The rest from
 * 12:00 stays switched off unless a case opens it.
 */
const shift = (
  shift_setting_id: number,
  work_time: string,
  closing_time: string,
  more = {},
): PlannedShift => ({
  shift_setting_id,
  shift_name: `${shift_setting_id}`,
  shift_hours: 1,
  values: parse(segments, [{ work_time, closing_time, closing_type: closing_time < work_time ? 2 : 1 }]),
  open_rest_time: 0,
  rest_start_time: '12:00',
  rest_end_time: '13:00',
  ...more,
})
const [DAY, NIGHT, HALF] = [1, 2, 3]
/**
 * The three differ in length so that a result shows which shift was used: 9 hours less 1 of rest
 * are 8, 8 less 1 are 7, and the half day keeps its 4 because its rest is off.
 */
const shifts = [
  shift(DAY, '09:00', '18:00', { open_rest_time: 1 }),
  shift(NIGHT, '22:00', '06:00', { open_rest_time: 1, rest_start_time: '01:00', rest_end_time: '02:00' }),
  shift(HALF, '09:00', '13:00', { shift_hours: 0.5 }),
]
/**
 * An id that isn't among the shifts, such as 9, yields undefined, which makes the plan fall back
 * on the times it has kept.
 */
const means = {
  shift: (id: number) => shifts.find((one) => one.shift_setting_id === id),
  holidays: publicHolidays,
}
/** The shifts of a week from Monday on; 0 is a free day. */
const week = (...days: number[]) =>
  days.map((id, index) => ({
    weekday: index + 1,
    weekday_cn: `周${'一二三四五六日'[index]}`,
    check: id ? 1 : 0,
    shift_setting_id: id,
    date: ['休息'],
  }))
const fixed = (days: number[], more = {}) => readPlan(1, { weekday: week(...days), ...more })
/**
 * Friday has the night shift so that a worked Saturday that follows Friday gives 7 hours and can't
 * be mistaken for Monday's 8.
 */
const OFFICE = [DAY, DAY, DAY, DAY, NIGHT, 0, 0]

// Each row gives a name, plan, date, expected hours and expected days; the last value, if there is
// one, is the shift scheduled for that date. Where one date is listed both as a must and as a day
// off, the must wins.
it.each<[string, AttendancePlan, string, number, number, number?]>([
  ['a working day', fixed(OFFICE), '2026-03-11', 8, 1],
  ['a night without its rest', fixed(OFFICE), '2026-03-13', 7, 1],
  ['half a day', fixed([HALF, 0, 0, 0, 0, 0, 0]), '2026-03-09', 4, 0.5],
  ['a weekend', fixed(OFFICE), '2026-03-14', 0, 0],
  ['a holiday', fixed(OFFICE), '2026-02-17', 0, 0],
  ['a holiday that is worked', fixed(OFFICE, { legal_holidays_auto_rest: '0' }), '2026-02-17', 8, 1],
  ['a Saturday for a holiday, as the Friday before it', fixed(OFFICE), '2026-02-14', 7, 1],
  ['a Sunday for a holiday, as the Monday after it', fixed(OFFICE), '2026-01-04', 8, 1],
  [
    'a weekend on which people must come',
    fixed(OFFICE, {
      must_punch_date: [{ date: '2026-03-14', shift_setting_id: HALF }],
      no_must_punch_date: [{ date: '2026-03-14' }],
    }),
    '2026-03-14',
    4,
    0.5,
  ],
  [
    'a day on which nobody has to',
    fixed(OFFICE, { no_must_punch_date: [{ date: '2026-03-11' }] }),
    '2026-03-11',
    0,
    0,
  ],
  [
    'a shift that is gone, by the times that the plan has kept',
    readPlan(1, {
      weekday: [
        {
          weekday: '3',
          check: '1',
          shift_setting_id: 9,
          date: [{ work_time: '10:00', closing_time: '16:00' }],
        },
      ],
    }),
    '2026-03-11',
    6,
    1,
  ],
  ['who is in no group', USUAL_PLAN, '2026-03-11', 8, 1],
  ['free hours', readPlan(3, { weekday: week(...OFFICE), working_hours: '7.5' }), '2026-03-11', 7.5, 1],
  ['free hours on a free day', readPlan(3, { weekday: week(...OFFICE) }), '2026-03-15', 0, 0],
  ['a planned shift, also on a Sunday', readPlan(2, {}), '2026-03-15', 7, 1, NIGHT],
  ['a day without a plan', readPlan(2, {}), '2026-03-11', 0, 0],
])('knows %s', (_, plan, date, hours, days, scheduled?: number) => {
  const day = dayBy(plan, date, means, scheduled)
  expect([day.minutes / 60, day.days]).toEqual([hours, days])
})

it('repeats a cycle by days from its first one on, or by weeks, and rests on holidays if it says so', () => {
  // The check narrows the plan to the type that has cycles, and it fails loudly if readPlan
  // returns another.
  const cycle = (more: object) => {
    const plan = readPlan(2, { shift_cycle: [{ cycle_name: '三班倒', cycle_days: 3, ...more }] })
    if (plan.attendance_type !== 2) throw new Error('no cycle')
    return plan.attendance_value.shift_cycle[0]!
  }
  const inTurn = { set_shift: [DAY, NIGHT, HALF].map((shift_setting_id) => ({ shift_setting_id })) }
  const from = (one: ReturnType<typeof cycle>, ...dates: string[]) =>
    dates.map((date) => shiftInCycle(one, '2026-04-02', date, means))
  // Counted from 2 April as day 0, 7 April is day 5 and 1 May day 29; both leave 2 when divided by
  // 3, hence the third shift. 4 April and 1 May are holidays.
  const dates = ['2026-04-02', '2026-04-03', '2026-04-04', '2026-04-07', '2026-05-01']
  expect(from(cycle(inTurn), ...dates)).toEqual([DAY, NIGHT, 0, HALF, 0])
  // 7 April has the same shift in both runs: a holiday hides its turn in the cycle but doesn't
  // push the later ones back.
  expect(from(cycle({ ...inTurn, legal_holidays_auto_rest: '0' }), ...dates)).toEqual([
    DAY,
    NIGHT,
    HALF,
    HALF,
    HALF,
  ])
  // A weekly cycle goes by the weekday, not by the distance from its first day: 3 April is a
  // Friday and gets the night shift, although it is only the second day.
  const weekly = cycle({ cycle_type: 2, cycle_days: 7, set_shift: week(...OFFICE) })
  // The second last is a Saturday that is worked for a holiday.
  expect(from(weekly, '2026-04-02', '2026-04-03', '2026-04-04', '2026-05-09', '2026-05-10')).toEqual([
    DAY,
    NIGHT,
    0,
    NIGHT,
    0,
  ])
})

it('says in a few words when a group works', () => {
  // Neighbouring days with the same shift are joined to a range, separate ones are listed, as the
  // next case shows with Monday and Wednesday.
  expect(workingTimeLines(fixed(OFFICE), shifts)).toEqual(['周一至周四 09:00-18:00', '周五 22:00-次日06:00'])
  expect(workingTimeLines(fixed([DAY, HALF, DAY, 0, 0, 0, 0]), shifts)).toEqual([
    '周一、周三 09:00-18:00',
    '周二 09:00-13:00',
  ])
  // Without working_hours, free hours count as 8 a day, and the shifts' own times aren't shown.
  expect(workingTimeLines(readPlan(3, { weekday: week(...OFFICE) }), shifts)).toEqual([
    '周一至周五 每天8小时',
  ])
  // The second segment starts after midnight, so its start is marked as the next day and its end
  // isn't marked again.
  const values = parse(segments, [
    { work_time: '23:00', closing_type: 2, closing_time: '02:00' },
    { work_type: 2, work_time: '03:00', closing_type: 2, closing_time: '06:00' },
  ])
  expect(workingTimeLines(readPlan(2, { shift_setting_ids: NIGHT }), [{ ...shifts[1]!, values }])).toEqual([
    '2 23:00-次日02:00，次日03:00-06:00',
  ])
  // Only three shifts are spelled out; the closing line gives the total of 5, not the 2 left over.
  const many = [4, 5, 6, 7, 8].map((id) => shift(id, '09:00', '18:00'))
  expect(workingTimeLines(readPlan(2, { shift_setting_ids: '4,5,6,7,8' }), many)).toEqual([
    '4 09:00-18:00',
    '5 09:00-18:00',
    '6 09:00-18:00',
    '等5个班次',
  ])
})
