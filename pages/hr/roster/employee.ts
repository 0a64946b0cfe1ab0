/*
 * Holds the blank record of a new employee and builds the form fields for taking him on and for a
 * quick edit. The choices come from the HR options and from the staff form options; where the
 * latter are undefined, named() gives an empty list. In the full form, changes of the first day
 * and of the probation run through formalDateSteps, which writes the dates that depend on them,
 * and at times the status, back into the same record.
 */
import { choice, date, type Field, text, tree } from '@/kit/form/fields.ts'
import type { hrOptions } from '@/kit/form/hr-options.ts'
import { contractCompany } from '../companies.ts'
import { mobile } from '../mobile.ts'
import type { NamedOption, StaffFormOptions } from './api.ts'
import { formalDateSteps, hasProbation } from './formal-date.ts'

/** A new employee, as the form holds him. */
export interface NewEmployee {
  id_card_type: number
  real_name: string
  id_card: string
  sex: string
  marriage: number | ''
  mobile: string
  mailbox: string
  entry_time: string
  /**
   * Empty counts as no probation too: hasProbation reads '' as 0, and probationChanged then
   * empties to_formal_time.
   */
  probation_type: number | ''
  to_formal_time: string
  /**
   * Follows entry_time at each change of that date, so a day typed here lasts until the first day
   * is changed again.
   */
  company_age_start_time: string
  /**
   * May be switched when the probation changes: somebody on probation becomes regular with the
   * choice for none, and a regular one goes back to probation if the formal date is later than
   * today.
   */
  employee_status: number | ''
  employee_type: number | ''
  customer_contract_company_id: number | ''
  job_id: number | ''
  depart_id: number | ''
  post_id: number | ''
  salary_type: number | ''
  work_location: string
  is_open_invite: 0 | 1
  is_register: 0 | 1
  name: string
}
/**
 * Makes a new object at each call, because the steps for the formal date change the record in
 * place. Card type 1 makes isCard true, so the form starts with the required 身份证号.
 */
export const nobody = (): NewEmployee => ({
  id_card_type: 1,
  real_name: '',
  id_card: '',
  sex: '',
  marriage: '',
  mobile: '',
  mailbox: '',
  entry_time: '',
  probation_type: '',
  to_formal_time: '',
  company_age_start_time: '',
  employee_status: '',
  employee_type: '',
  customer_contract_company_id: '',
  job_id: '',
  depart_id: '',
  post_id: '',
  salary_type: '',
  work_location: '',
  is_open_invite: 0,
  is_register: 0,
  name: '',
})

/** An employee as he is changed in a hurry. */
export type QuickEdit = Pick<
  NewEmployee,
  | 'id_card_type'
  | 'real_name'
  | 'id_card'
  | 'sex'
  | 'mobile'
  | 'entry_time'
  | 'customer_contract_company_id'
  | 'depart_id'
  | 'post_id'
  | 'job_id'
  | 'salary_type'
  | 'work_location'
> & { staff_id: number; code: string }

export const SEXES = [
  { value: 1, label: '男' },
  { value: 2, label: '女' },
]
export const SALARY_TYPES = [
  { value: 1, label: '月薪' },
  { value: 2, label: '日薪' },
  { value: 3, label: '时薪' },
]
const named = (list: readonly NamedOption[] = []) => list.map(({ id, name }) => ({ value: id, label: name }))
/**
 * Number() lets '1' pass as well as 1. The two id_card fields use this test and its opposite, so
 * one of them applies at a time, and both write the same key.
 */
const isCard = ({ id_card_type }: { id_card_type: number }) => Number(id_card_type) === 1

type Options = ReturnType<typeof hrOptions>

export const employeeInvitations = [
  { key: 'is_open_invite', label: '邀请开通员工端', note: '通过短信和邮件邀请员工开通员工端' },
  {
    key: 'is_register',
    label: '发送入职登记',
    note: '通过短信和邮件给员工发送入职登记邀请（员工填写后您可在“入职管理” -> “近期入职”查询审核信息）',
  },
] as const

/** Who he is, and what he begins as. */
export function newEmployeeFields(
  options: Options,
  form: StaffFormOptions | undefined,
  marriages: readonly NamedOption[] = [],
) {
  const probations = options.dictionary('试用时间')
  const employment_rules = form?.personnel_rules_setting?.employment_rules
  // With rule 1, three months from 2024-03-15 propose 2024-06-14, and with rule 3 2024-06-16;
  // without a rule the shift is 0 and it is 2024-06-15. The steps find the chosen probation by
  // strict equality in this list, so it has to be the one that the field below offers.
  const { entryChanged, probationChanged } = formalDateSteps(probations, { employment_rules })

  const person: Field<NewEmployee>[] = [
    text('real_name', '姓名', { required: '请输入姓名', placeholder: '请输入员工姓名' }),
    choice('id_card_type', '证件类型', named(form?.id_card_types), { required: '请选择证件类型' }),
    text<NewEmployee>('id_card', '身份证号', { required: '请输入身份证号', when: isCard }),
    text('id_card', '证件号', { when: (employee) => !isCard(employee) }),
    choice('sex', '性别', SEXES, { required: '请选择性别' }),
    choice('marriage', '婚姻状况', named(marriages)),
    mobile(),
    text('mailbox', '个人邮箱', { placeholder: '请输入邮箱' }),
  ]
  const work: Field<NewEmployee>[] = [
    date<NewEmployee>('entry_time', '入职日期', {
      required: '请选择时间',
      placeholder: '选择日期',
      changed: entryChanged,
    }),
    choice<NewEmployee>('probation_type', '试用期', probations, { changed: probationChanged }),
    date<NewEmployee>('to_formal_time', '转正日期', { placeholder: '选择日期', disabled: hasProbation }),
    date('company_age_start_time', '司龄开始日期', { placeholder: '选择日期' }),
    choice('employee_status', '员工状态', options.dictionary('员工状态'), { required: '请选择员工状态' }),
    choice('employee_type', '员工类型', options.dictionary('员工类型'), { required: '请选择员工类型' }),
    contractCompany(options, { required: '请选择合同公司' }),
    choice('job_id', '职务', options.jobs),
    tree('depart_id', '部门', options.departments, { required: '请选择部门' }),
    choice('post_id', '岗位', options.posts),
    choice('salary_type', '计薪方式', SALARY_TYPES),
    text('work_location', '工作地点'),
  ]
  return [
    { title: '个人信息', fields: person },
    { title: '入职信息', fields: work },
  ]
}

/**
 * Here 身份证号 isn't required, and entry_time has no changed step: QuickEdit holds no formal date or
 * seniority date that would have to follow it.
 */
export const quickFields = (options: Options, form: StaffFormOptions | undefined): Field<QuickEdit>[] => [
  text('real_name', '姓名', { required: '请输入姓名' }),
  text('code', '工号'),
  choice('id_card_type', '证件类型', named(form?.id_card_types), { required: '请选择证件类型' }),
  text<QuickEdit>('id_card', '身份证号', { when: isCard }),
  text('id_card', '证件号', { when: (employee) => !isCard(employee) }),
  choice('sex', '性别', SEXES),
  mobile(),
  date('entry_time', '入职日期', { required: '请选择时间', placeholder: '选择日期' }),
  contractCompany(options),
  tree('depart_id', '部门', options.departments, { required: '请选择部门' }),
  choice('post_id', '岗位', options.posts),
  choice('job_id', '职务', options.jobs),
  choice('salary_type', '计薪方式', SALARY_TYPES),
  text('work_location', '工作地点'),
]
