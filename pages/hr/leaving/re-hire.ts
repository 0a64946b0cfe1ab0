/*
 * Describes the form for somebody who is taken on again: the shape of its values and the fields to
 * fill them in. `hireAgain` calls `reHireFields` with the lists that it has loaded, and most
 * choices are drawn from these, while sex and marriage have fixed ones. Entry date, probation and
 * the date of becoming regular depend on each other through the steps from `formal-date.ts`.
 */
import type { Id } from '@bridge'
import { choice, date, type Field, text, tree, yesNo } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import { mobile } from '../mobile.ts'
import { SEXES } from '../roster/employee.ts'
import { formalDateSteps, hasProbation } from '../roster/formal-date.ts'

/** Somebody who comes back, as the form holds him. */
export interface BackToJobForm {
  real_name: string
  id_card: string
  sex: Id
  marriage: Id
  mobile: string
  mailbox: string
  entry_time: string
  probation_type: number | ''
  to_formal_time: string
  company_age_start_time: string
  /** What he was; nobody changes it. */
  employee_status: Id
  /** What he begins as. */
  employee_status1: Id
  employee_type: Id
  customer_contract_company_id: Id
  job_id: Id
  depart_id: Id
  post_id: Id
  is_register: Id
}

/**
 * 0 is a real answer here, so the value mustn't be tested for truth to see whether something was
 * chosen.
 */
const MARRIAGES = [
  { value: 1, label: '已婚' },
  { value: 0, label: '未婚' },
]

export function reHireFields(options: HrOptions): Field<BackToJobForm>[] {
  const probations = options.dictionary('试用时间')
  // Both steps are built from the same probation list that the field offers, so they know each
  // choice. `propose` runs when the entry date changes and `probationChanged` when the probation
  // does; `hasProbation` decides whether the regular date is locked.
  const { propose, probationChanged } = formalDateSteps(probations)
  return [
    text('real_name', '姓名', {
      heading: '个人信息',
      required: '请输入姓名',
      placeholder: '请输入员工姓名',
    }),
    text('id_card', '身份证号'),
    choice('sex', '性别', SEXES),
    choice('marriage', '婚姻状况', MARRIAGES),
    mobile(),
    text('mailbox', '个人邮箱', { placeholder: '请输入邮箱' }),
    date<BackToJobForm>('entry_time', '入职日期', {
      heading: '入职信息',
      required: '请选择入职日期',
      changed: propose,
    }),
    choice<BackToJobForm>('probation_type', '试用期', probations, { changed: probationChanged }),
    date<BackToJobForm>('to_formal_time', '转正日期', { disabled: hasProbation }),
    date('company_age_start_time', '司龄开始日期'),
    choice('employee_status1', '员工状态', options.dictionary('员工状态'), { required: '请选择员工状态' }),
    choice('employee_type', '员工类型', options.dictionary('员工类型'), { required: '请选择员工类型' }),
    choice('customer_contract_company_id', '合同公司', options.companies, { required: '请选择合同公司' }),
    choice('job_id', '职务', options.jobs),
    tree('depart_id', '部门', options.departments),
    choice('post_id', '岗位', options.posts),
    yesNo('is_register', '发送入职登记', {
      wide: true,
      hint: () => '通过短信和邮件给员工发送入职登记邀请（邀请待入职人员填写入职登记，提高入职）',
    }),
  ]
}
