/*
 * Describes what counts as overtime on each kind of day, and builds the form for one such day. A
 * rule holds a list of modes, and `newMode` gives the values that one starts with. `modeFields`
 * returns the same fields for any kind of day; their `when` conditions read the mode at hand and
 * decide which of them are asked. Values are numbered from 1 in the order of the labels, so types,
 * defaults and fields have to agree on those numbers.
 */
import type { Id } from '@bridge'
import { choice, type Field, type Option, own, radio, yesNo } from '@/kit/form/fields.ts'
import DayLengthInput from './DayLengthInput.vue'
import RestPeriods from './RestPeriods.vue'
import SentenceInput from './SentenceInput.vue'

/**
 * A number instead of a boolean, which is why the conditions compare with 1.
 */
type Flag = 0 | 1
export interface RestPeriod {
  start_time: string
  end_time: string
}

/** What counts as overtime on one kind of day, and what it is worth. */
export interface OvertimeModeRule {
  /**
   * The `name` of an entry in `OVERTIME_MODES`, but as a number.
   */
  overtime_mode: number
  is_allow_overtime: Flag
  /** 1 before and after the shift, 2 only before, 3 only after it. */
  overtime_type: number
  /**
   * 1 counts the approved time, 3 the punched time without approval. The form offers no 2.
   */
  calculation_method: number
  /** Minutes, of which the first three only matter around a shift. */
  start_time_of_overtime?: number
  /**
   * Overtime before the shift that is shorter than this doesn't count; `after_less` does the same
   * behind it and `total_less` for the sum.
   */
  before_less?: number
  after_less?: number
  total_less: number
  is_deduct_rest_time: Flag
  rest_time_range: RestPeriod[]
  is_open: Flag
  /** 1 time off, 2 pay, 3 the employee chooses. */
  overtime_change: number
  /**
   * Time off for one hour of overtime, as the second part of 1:….
   */
  overtime_change_value: number
  /**
   * Money for an hour of overtime.
   */
  overtime_change_value_fee: number
  more_settings: Flag
  /**
   * 1 hours, 2 days.
   */
  overtime_duration_unit: number
  /**
   * 1 keeps two decimals, 2 rounds down, 3 rounds up, 4 rounds to the nearest.
   */
  overtime_duration_method: number
  /**
   * Together with `minute` the length that is worth one day; a single field edits both.
   */
  hour: number
  minute: number
  is_clock_in_required: Flag
}

export interface OvertimeRule {
  overtime_name: string
  /** Which groups follow it, as the service keeps it and in words. */
  suit_range: string
  suit_range_cn?: string[]
  modes: OvertimeModeRule[]
}
export interface OvertimeRuleRow {
  overtime_rule_id: Id
  overtime_name: string
  /** The rule in words, a line each. */
  rule_content: string[]
}

/** The kinds of day. */
export const OVERTIME_MODES = [
  { name: '1', label: '工作日' },
  { name: '2', label: '休息日' },
  { name: '3', label: '节假日' },
] as const
const WORKDAY = 1
export const HOLIDAY = 3

/**
 * Spreading `false` adds nothing, so on other days than workdays the three limits around a shift
 * are missing altogether rather than undefined.
 */
export const newMode = (overtime_mode: number): OvertimeModeRule => ({
  overtime_mode,
  is_allow_overtime: 1,
  overtime_type: 1,
  calculation_method: 1,
  ...(overtime_mode === WORKDAY && { start_time_of_overtime: 30, before_less: 30, after_less: 30 }),
  total_less: 30,
  is_deduct_rest_time: 1,
  rest_time_range: [{ start_time: '12:00', end_time: '13:00' }],
  is_open: 1,
  overtime_change: 1,
  overtime_change_value: 1,
  overtime_change_value_fee: 10,
  more_settings: 1,
  overtime_duration_unit: 1,
  overtime_duration_method: 1,
  hour: 8,
  minute: 0,
  is_clock_in_required: 1,
})

/** What can count as a day: from an hour and a minute to a whole one. */
export const dayLengths = (): Option[] =>
  Array.from({ length: 24 }, (_, index) => index + 1).map((hour) => {
    const every5 = Array.from({ length: 12 }, (_, index) => index * 5)
    // The first hour starts at one minute, because 1:00 isn't offered, and 24 goes with 0 alone,
    // so that no length exceeds a day. The hours between have 12 steps from 0 to 55.
    const minutes = hour === 1 ? [1, 5, 10, 20, 30, 40, 50] : hour === 24 ? [0] : every5
    return {
      value: hour,
      label: `${hour}小时`,
      children: minutes.map((minute) => ({ value: minute, label: `${minute}分钟` })),
    }
  })

/**
 * The place of a label decides its value: the first is 1. Putting a new label anywhere but at the
 * end would change the meaning of rules already saved.
 */
const options = (...labels: string[]) => labels.map((label, index) => ({ value: index + 1, label }))
const sentence = own(SentenceInput)
const MOST = 9999
const minutes = { max: MOST, format: '0' }
const amount = { max: MOST, format: '0.00' }

/** All of a mode; each part shows only while what it belongs to is on. */
export function modeFields(): Field<OvertimeModeRule>[] {
  // Being before or after a shift makes sense on workdays only. The day has to be checked as well,
  // since `newMode` sets `overtime_type` to 1 on every kind of day.
  const type =
    (...types: number[]) =>
    ({ overtime_mode, overtime_type }: OvertimeModeRule) =>
      overtime_mode === WORKDAY && types.includes(overtime_type)
  // Needs the switch `is_open` too, as `overtime_change` keeps its value while that is off. With
  // 3, the employee's choice, both the ratio for time off and the hourly pay are asked.
  const change =
    (...changes: number[]) =>
    ({ is_open, overtime_change }: OvertimeModeRule) =>
      is_open === 1 && changes.includes(overtime_change)
  const more = { when: ({ more_settings }: OvertimeModeRule) => more_settings === 1 }
  const less = '分钟, 不计入加班'

  const settings: Field<OvertimeModeRule>[] = [
    radio('overtime_type', '', options('允许班前和班后加班', '仅允许班前加班', '仅允许班后加班'), {
      title: '允许加班的时段',
      when: type(1, 2, 3),
    }),
    radio('calculation_method', '计算方式', [
      { value: 1, label: '按审批时长计算' },
      { value: 3, label: '无需审批，按打卡时长计算' },
    ]),
    sentence('start_time_of_overtime', '加班起算时间', {
      ...minutes,
      placeholder: '下班…分钟后开始算加班',
      when: type(1, 3),
    }),
    sentence('total_less', '最小加班时间', { ...minutes, placeholder: `累计加班少于…${less}` }),
    sentence('before_less', '', { ...minutes, placeholder: `班前加班少于…${less}`, when: type(1, 2) }),
    sentence('after_less', '', { ...minutes, placeholder: `班后加班少于…${less}`, when: type(1, 3) }),
    yesNo('is_deduct_rest_time', '扣除休息时间'),
    own(RestPeriods)('rest_time_range', '休息时间', {
      when: ({ is_deduct_rest_time }) => is_deduct_rest_time === 1,
      // One period reads "12:00至13:00", and several are joined by "、".
      show: ({ rest_time_range }) =>
        rest_time_range.map(({ start_time, end_time }) => `${start_time}至${end_time}`).join('、'),
    }),
    yesNo('is_open', '加班时长计为调休或加班费'),
    radio('overtime_change', '', options('计为调休', '计为加班费', '员工自选'), {
      title: '加班时长计为',
      when: change(1, 2, 3),
    }),
    sentence('overtime_change_value', '', {
      ...amount,
      placeholder: '将按1:…的比例计为假期调休',
      when: change(1, 3),
    }),
    sentence('overtime_change_value_fee', '', {
      ...amount,
      placeholder: '将按每小时…元，计算加班费',
      when: change(2, 3),
    }),
    yesNo('more_settings', '更多设置'),
    choice('overtime_duration_unit', '加班时长单位', options('小时', '天'), more),
    choice(
      'overtime_duration_method',
      '加班时长计算方式',
      options('不取整（保留2位小数）', '向下取整', '向上取整', '四舍五入取整'),
      more,
    ),
    own(DayLengthInput)('hour', '日折算时长', {
      until: 'minute',
      show: ({ hour, minute }) => `${hour}小时${minute}分钟`,
      ...more,
    }),
    yesNo('is_clock_in_required', '加班开始，结束都需要打卡', more),
  ]
  // The switch stays outside the mapping: hidden by its own condition, it could never be turned on
  // again.
  return [
    yesNo('is_allow_overtime', '允许加班'),
    ...settings.map((field) => ({
      ...field,
      // `field.when` is still the field's own condition, because the new one goes into a copy. A
      // field without one depends on the switch alone.
      when: (mode: OvertimeModeRule) => mode.is_allow_overtime === 1 && (field.when?.(mode) ?? true),
    })),
  ]
}
