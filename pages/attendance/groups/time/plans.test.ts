/*
 * Checks the plans for fixed weeks, cycles and free hours without a screen or a service. Three
 * shifts and a cycle without faults are the common ground, and each test changes only what it is
 * about.
 */
import { expect, it } from 'vitest'
import { newSegment } from '../../shift/shift.ts'
import {
  cycleText,
  faultInCycle,
  FREE_DAY,
  newShiftGroup,
  type PlanShift,
  poolOf,
  readFreeHours,
  resized,
  rests,
  type ShiftCycle,
  shiftsInCycle,
  usualWeek,
} from './plans.ts'

/**
 * The numbers are 1 to 3 in the order of the names; 9 is used below for a shift that no longer
 * exists.
 */
const shifts = ['早班', '中班', '晚班'].map((shift_name, index): PlanShift => ({
  shift_setting_id: index + 1,
  shift_name,
  shift_color: '',
  values: [newSegment('09:00', '18:00')],
  values_cn: [],
}))
/**
 * Has no fault by itself, so a fault found in the table comes from the fields in `more`.
 */
const cycle = (more: Partial<ShiftCycle> = {}): ShiftCycle => ({
  cycle_name: '三班倒',
  cycle_type: 1,
  cycle_days: 2,
  set_shift: resized([], 2, shifts[1]),
  legal_holidays_auto_rest: '1',
  is_overwrite: 0,
  is_auto_monthly: 0,
  ...more,
})

const free = { day: 2, shift_setting_id: FREE_DAY, shift_setting_cn: '休息' }
// A day without a shift holds an empty string, a free day holds `FREE_DAY`. One free day beside a
// shift is fine, but a cycle of nothing but free days gets the same fault as one with unset days.
it.each<[Partial<ShiftCycle>, string | undefined]>([
  [{}, undefined],
  [{ cycle_name: '' }, '请输入周期名称'],
  [{ cycle_days: 0, set_shift: [] }, '周期天数不能少于2天'],
  [{ set_shift: resized([], 2) }, '请为每一天设置班次'],
  [{ set_shift: [...resized([], 1, shifts[0]), free] }, undefined],
  [{ set_shift: [free, free] }, '请为每一天设置班次'],
  [{ cycle_type: 2, set_shift: usualWeek(shifts[0]) }, undefined],
  [{ cycle_type: 2, set_shift: usualWeek(shifts[0]).map(rests) }, '按周循环至少需要选择一个工作日'],
])('says what a cycle lacks: %o', (more, fault) => expect(faultInCycle(cycle(more))).toBe(fault))

it('names the shifts of a cycle, also those that are gone', () => {
  const week = usualWeek(shifts[0])
  week[1]!.shift_setting_id = 9
  week[1]!.shift_setting_cn = '旧班'
  expect(cycleText(cycle({ cycle_type: 2, set_shift: week }), shifts)).toBe(
    '周一（早班）-周二（旧班）-周三（早班）-周四（早班）-周五（早班）-周六（休息）-周日（休息）',
  )
  expect(cycleText(cycle(), shifts)).toBe('中班-中班')
  // The four other working days share shift 1, which is listed once, and the "0" of the weekend is
  // dropped.
  expect(shiftsInCycle(cycle({ set_shift: week }))).toEqual(['1', '9'])
})

it('makes a cycle longer with the usual shift and shorter from its end', () => {
  const days = resized(resized([], 2, shifts[2]), 4, shifts[0])
  expect(days.map((day) => [day.day, day.shift_setting_cn])).toEqual([
    [1, '晚班'],
    [2, '晚班'],
    [3, '早班'],
    [4, '早班'],
  ])
  expect(resized(days, 1)).toEqual([days[0]])
})

it('reads what was stored over what is usual', () => {
  // The stored order wins over that of `shifts`, the blank before 1 is trimmed, and 9 is skipped
  // as unknown.
  expect(
    poolOf({ ...newShiftGroup(), shift_setting_ids: '3, 1,9' }, shifts).map((one) => one.shift_name),
  ).toEqual(['晚班', '早班'])
  expect(readFreeHours({ working_hours: 7, legal_holidays_auto_rest: 1 as never })).toMatchObject({
    working_hours: 7,
    legal_holidays_auto_rest: '1',
    working_hours_open: 1,
    working_hours_half: 4,
    working_day_start: '00:00',
    working_clock_type: 1,
  })
})
