import { array, type InferOutput, length, object, optional, pipe } from 'valibot'
import { readInput, refuse } from '../frame.ts'
import { withPast } from '../ground/dated-records.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { json, must, num, orNum, orText } from '../input.ts'
import { timeOfDay } from './shifts/shift.ts'

/** The kinds of day, in the order in which a rule holds them. */
export const OvertimeMode = { workday: 1, restDay: 2, holiday: 3 } as const
export const OVERTIME_MODE_NAMES = ['工作日', '休息日', '节假日']

export const OvertimeChange = { timeOff: 1, pay: 2, chosen: 3 } as const

/** Whether overtime is what was approved, or what was punched without anybody asking. */
export const Calculation = { approved: 1, punched: 3 } as const

/** What counts as overtime on one kind of day, and what it is worth. Lengths are minutes. */
const mode = object({
  overtime_mode: orNum(OvertimeMode.workday),
  is_allow_overtime: orNum(1),
  /** 1 before and after the shift, 2 only before, 3 only after it. */
  overtime_type: orNum(1),
  calculation_method: orNum(Calculation.approved),
  start_time_of_overtime: optional(orNum()),
  before_less: optional(orNum()),
  after_less: optional(orNum()),
  total_less: orNum(),
  is_deduct_rest_time: orNum(),
  rest_time_range: optional(array(object({ start_time: timeOfDay(), end_time: timeOfDay() })), []),
  is_open: orNum(1),
  overtime_change: orNum(OvertimeChange.timeOff),
  /** Hours off for an hour of overtime, and yuan for it. */
  overtime_change_value: orNum(1),
  overtime_change_value_fee: orNum(10),
  more_settings: orNum(),
  /** 1 hours, 2 days. */
  overtime_duration_unit: orNum(1),
  /** 1 two decimals, 2 down, 3 up, 4 to the nearest whole one. */
  overtime_duration_method: orNum(1),
  /** What counts as a day. */
  hour: orNum(8),
  minute: orNum(),
  /** 1: approved overtime counts only as far as he was there by his punches. */
  is_clock_in_required: orNum(),
})
export type OvertimeDay = InferOutput<typeof mode>
export const overtimeValue = pipe(array(mode), length(3))

/** A rule in a few words, a line for each kind of day. */
const overtimeLines = (value: readonly OvertimeDay[]) =>
  value.map((one, index) => {
    if (!one.is_allow_overtime) return `${OVERTIME_MODE_NAMES[index]}：不允许加班`
    const timeOff = `按1:${one.overtime_change_value}计为调休`
    const pay = `按每小时${one.overtime_change_value_fee}元计为加班费（不计入工资条）`
    const worth = { 1: timeOff, 2: pay, 3: `${timeOff}或${pay}，员工自选` }[one.overtime_change]
    return [
      `${OVERTIME_MODE_NAMES[index]}：${one.calculation_method === Calculation.approved ? '按审批时长计算' : '无需审批，按打卡时长计算'}`,
      ...(one.is_open && worth ? [worth] : []),
    ].join('，')
  })

/** Every minute around the shift counts. */
const AT_ONCE = { start_time_of_overtime: 0, before_less: 0, after_less: 0 }

/** How a company counts overtime, and what it gives for it. */
export function openOvertimeRules(house: Pick<House, 'service' | 'people'>) {
  const kept = records(house, 'overtime_rules', {
    id: 'overtime_rule_id',
    fields: { overtime_name: must('请填写规则名称'), value: json(overtimeValue) },
    search: ['overtime_name'],
    order: 'create_time',
    check: ({ value }) => {
      for (const { overtime_change_value, overtime_change_value_fee } of value) {
        if (overtime_change_value < 0) refuse('调休比例不能小于0')
        if (overtime_change_value_fee < 0) refuse('加班费不能小于0')
      }
    },
    show: ({ value }) => ({ rule_content: overtimeLines(value) }),
  })
  const rules = withPast(house, 'overtime_rule_changes', 'overtime_rule_id', kept)
  house.service.steps('overtime_rules', [
    () => {
      const value = [1, 2, 3].map((overtime_mode) => ({
        overtime_mode,
        overtime_change: OvertimeChange.chosen,
        ...(overtime_mode === OvertimeMode.workday && AT_ONCE),
      }))
      for (const { customer_id } of house.people.companies())
        rules.add(
          { customer_id, staff_id: 0 },
          readInput(object(rules.fields), { overtime_name: '通用加班规则', value }),
        )
    },
  ])
  return rules
}
export type OvertimeRules = ReturnType<typeof openOvertimeRules>

export function overtimeRuleCalls({ service, attendance }: House) {
  const { overtime: rules, groups } = attendance
  const { get, post } = service.for('attendance_group')
  const base = 'desktop/customer.CustomerOvertimeRule'
  get(`${base}/list`, { ...rules.query, overtime_name: orText() }, (me, { overtime_name, ...query }) =>
    rules.list(me, { ...query, search_value: overtime_name }),
  )
  const edit = get(
    `${base}/edit`,
    { overtime_rule_id: num, overtime_mode: orNum(OvertimeMode.workday) },
    (me, { overtime_rule_id, overtime_mode }) => {
      const { overtime_name, value } = rules.one(me, overtime_rule_id)
      return {
        info: {
          ...value[overtime_mode - 1],
          overtime_name,
          ...groups.suited(me, 'overtime_rule_id', overtime_rule_id),
        },
      }
    },
  )
  post(`${base}/add`, rules.fields, rules.add)
  post(`${base}/edit`, rules.changes, rules.change)

  return { edit }
}
