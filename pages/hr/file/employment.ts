/*
 * Describes the form fields for an employee's terms of employment, his length of service and his
 * retirement. `employmentFields` turns the option lists of the staff form into fields; the entry
 * date and the probation choice get their change handlers from one call of `formalDateSteps`,
 * built on the same probation list that the choice offers. Retirement has two field lists over one
 * record, one to edit and one to read, which share the policy dates.
 */
import { choice, date, type Field, isEmpty, shown, tree, yesNo } from '@/kit/form/fields.ts'
import { hrOptions, StaffStatus } from '@/kit/form/hr-options.ts'
import type { StaffFormOptions } from '../roster/api.ts'
import { formalDateSteps } from '../roster/formal-date.ts'

/** How somebody is employed, from his first to his last day. */
export interface Employment {
  employee_type: number
  employee_type_cn: string
  employee_status: number
  employee_status_cn: string
  dimission_reason: number
  dimission_time: string
  entry_time: string
  probation_type: number
  probation_type_cn: string
  to_formal_time: string
  company_age_start_time: string
  /** How long he has been here, in words. */
  si_ling: string
}
/**
 * Goes through `Number` because a status that arrives as text would fail the strict comparison.
 * Reason and date of leaving both depend on this test, so they appear and vanish together.
 */
const hasLeft = ({ employee_status }: Employment) => Number(employee_status) === StaffStatus.left

export function employmentFields(form: StaffFormOptions | undefined): Field<Employment>[] {
  const options = hrOptions(form)
  const probations = options.dictionary('试用时间')
  const { entryChanged, probationChanged } = formalDateSteps(probations, form?.personnel_rules_setting)
  return [
    choice('employee_type', '员工类型', options.dictionary('员工类型'), {
      required: true,
      // Takes the name stored beside the code, so the text doesn't depend on the option list still
      // holding that code.
      show: ({ employee_type_cn }) => employee_type_cn,
    }),
    choice('employee_status', '员工状态', options.whole('员工状态'), {
      required: true,
      show: ({ employee_status_cn }) => employee_status_cn,
    }),
    tree('dimission_reason', '离职原因', options.reasons('离职原因'), {
      required: true,
      placeholder: '请选择',
      when: hasLeft,
    }),
    date('dimission_time', '离职时间', { required: '请选择离职日期', when: hasLeft }),
    date<Employment>('entry_time', '入职日期', { required: '请选择日期', changed: entryChanged }),
    choice<Employment>('probation_type', '试用期', probations, {
      changed: probationChanged,
      show: ({ probation_type_cn }) => probation_type_cn,
    }),
    date('to_formal_time', '转正日期'),
    date('company_age_start_time', '司龄开始日期'),
  ]
}
export const lengthOfService = shown<Employment>('si_ling', '司龄')

/** Whether somebody has retired, and when the company pays less tax for him. */
export interface Retirement {
  is_retire: number
  retire_time: string
  policy_enjoy_date_start: string
  policy_enjoy_date_end: string
}
const policy: Field<Retirement>[] = [
  date('policy_enjoy_date_start', '政策享受开始日期'),
  date('policy_enjoy_date_end', '政策享受结束日期'),
]
export const retirementFields: Field<Retirement>[] = [
  ...policy,
  yesNo('is_retire', '是否已退休'),
  // It is often known before he retires.
  date('retire_time', '退休日期', { hint: () => '从这一天起计为已退休' }),
]
/**
 * `Number` matters for `is_retire`: the text '0' is truthy by itself and would read as 已退休. The
 * date of retirement is left out while it is empty.
 */
export const retirementView: Field<Retirement>[] = [
  ...policy,
  shown('is_retire', '是否已退休', { show: ({ is_retire }) => (Number(is_retire) ? '已退休' : '未退休') }),
  date('retire_time', '退休日期', { when: ({ retire_time }) => !isEmpty(retire_time) }),
]
