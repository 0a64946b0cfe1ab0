/*
 * Puts the settings of an attendance group into short lines of text, one array for each part of
 * them, and tells which roster page a group belongs to. The functions keep no state and change
 * nothing they are given. Boxes and switches go through `isOn`, so 1 and "1" read alike. The
 * tables of choices also supply the words of the lines, so a label changed there changes the
 * summary too. `timeLines` needs the list of shifts beside the group, because the group holds only
 * their numbers.
 */
import type { AttendanceGroupRow } from './api.ts'
import type { AttendanceGroup, ScopeName } from './group.ts'
import { AttendanceType, isOn, type PlanShift, poolOf, unplannedRules } from './time/plans.ts'

/** What the rules of a group come to, in a few lines each. */

export const UNSET = '未设置'
/**
 * Keeps the order of the lists and of the names in them. Without names it gives an empty string,
 * which is what lets callers fall back with `|| UNSET`.
 */
export const joinedNames = (...lists: (readonly ScopeName[])[]) =>
  lists
    .flat()
    .map((one) => one.name)
    .join('、')

/** By what people are paid whose hours are drawn on a line. */
export const WAGES: Readonly<Record<number, string>> = { 1: '用工时薪', 2: '岗位时薪' }

type Row = Pick<AttendanceGroupRow, 'attendance_type' | 'shift_line' | 'attendance_group_id'>
export const isPlanned = ({ attendance_type }: Pick<Row, 'attendance_type'>) =>
  Number(attendance_type) === AttendanceType.shifts
/**
 * Both are needed: a group with fixed weeks has no line roster, even if its `shift_line` is 1.
 */
export const hasLine = (row: Pick<Row, 'attendance_type' | 'shift_line'>) =>
  isPlanned(row) && isOn(row.shift_line)
/** Where the days of its people are planned. */
export const rosterOf = (row: Row) => ({
  path: `/home/workAttendance/${hasLine(row) ? 'lineScheduling' : 'schedulingDetail'}`,
  query: { attendance_group_id: row.attendance_group_id },
})

export const scopeLines = ({ departs, staff, exempt }: AttendanceGroup) => [
  `参与考勤人员：${joinedNames(departs, staff) || UNSET}`,
  `无需考勤人员：${joinedNames(exempt) || UNSET}`,
]
export const headLines = ({ heads }: AttendanceGroup) => [
  heads.length ? `主负责人：${joinedNames(heads)}` : UNSET,
]

/**
 * `attendance_type` has to be a number here: it is compared without conversion, and whatever is
 * neither free nor shifts gets the lines of a fixed week.
 */
export function timeLines(
  { attendance_type, week, shifts, hours }: AttendanceGroup,
  all: readonly PlanShift[],
): string[] {
  const working = ({ weekday }: { weekday: readonly { check: string; weekday_cn: string }[] }) =>
    weekday
      .filter((day) => isOn(day.check))
      .map((day) => day.weekday_cn)
      .join('  ')
  if (attendance_type === AttendanceType.free) return ['自由工时（不设置班次，随时打卡）', working(hours)]
  if (attendance_type !== AttendanceType.shifts) return ['考勤类型：固定班制 (固定时间上下班)', working(week)]
  const isLine = isOn(shifts.shift_line)
  // Rule "1" is left out for line rosters, where no shifts are listed to choose from. With "1,2"
  // stored, a line roster shows only the line for "2", another roster both.
  const rules = unplannedRules(shifts)
  return [
    '排班制 (自定义设置考勤时间)',
    isLine
      ? `划线排班：${WAGES[shifts.shift_line_work_type] ?? ''}`
      : `考勤班次：${poolOf(shifts, all)
          .map((one) => one.shift_name)
          .join('、')}`,
    ...(!isLine && rules.includes('1') ? ['未排班时，员工可选择班次打卡'] : []),
    ...(rules.includes('2') ? ['未排班时，员工不可打卡'] : []),
  ]
}

export const placeLines = ({ clock_in_mode_open, places }: AttendanceGroup) => [
  `考勤方式：${isOn(clock_in_mode_open) ? '开启地点打卡' : '关闭地点打卡'}`,
  `地点：${places.map((place) => place.clock_in_name).join('、') || UNSET}`,
]

export const ruleLines = ({ name, rule_content }: AttendanceGroup['overtime']) => [
  `规则名称：${name}`,
  ...rule_content,
]

/** What clocking in elsewhere asks for, or brings about. */
export const OUTDOOR = [
  { code: '2', label: '外勤打卡需填写备注', not: '外勤打卡不需填写备注' },
  { code: '3', label: '外勤打卡需拍照', not: '外勤打卡不需拍照' },
  { code: '4', label: '允许外勤打卡更新内勤卡', not: '不允许外勤打卡更新内勤卡' },
] as const

/**
 * The first switch decides alone: when it is off, nothing else that is stored about clocking in
 * elsewhere is shown. Otherwise each entry of `OUTDOOR` gives a line either way: with only "2" in
 * `group.outdoor`, that one shows its `label`, and "3" and "4" their `not`.
 */
export function outdoorLines(group: AttendanceGroup): string[] {
  if (!isOn(group.allow_clock_in)) return ['不允许外勤打卡']
  const within = (what: string, allowed: number) =>
    `${what}审批时间范围内${isOn(allowed) ? '' : '不'}允许外勤打卡`
  return [
    '允许外勤打卡',
    ...OUTDOOR.map(({ code, label, not }) => (group.outdoor.includes(code) ? label : not)),
    ...(isOn(group.allow_clock_in_approval)
      ? [
          '无审批禁止外勤打卡',
          within('外出', group.allow_clock_in_out_approval),
          within('出差', group.allow_clock_in_evection_approval),
        ]
      : ['无审批可以外勤打卡']),
    '无审批允许外勤卡人员：',
    joinedNames(group.freeDeparts, group.freeStaff) || UNSET,
  ].filter(Boolean)
}

/** How people clock in where nobody says when they have to come. */
export const CLOCK_MODES = [
  { value: 1, label: '标准打卡模式', detail: '第1次打卡是上班，第2次打卡是下班，后续更新下班打卡' },
  { value: 2, label: '严格打卡模式', detail: '1次上班，1次下班交替打卡' },
]
/**
 * 3 is a choice for rest days only, so it is added here and kept out of `CLOCK_MODES`. A `type`
 * that isn't listed gives an empty second line.
 */
export const REST_DAYS = [...CLOCK_MODES, { value: 3, label: '不允许休息日打卡', detail: '休息日将无法打卡' }]
export const restDayLines = ({ start_time, type }: AttendanceGroup) => [
  `${start_time}之后记为当天考勤`,
  REST_DAYS.find((one) => one.value === type)?.label ?? '',
]
