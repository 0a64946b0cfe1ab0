/*
 * Builds the form that is filled in when somebody starts work, and the values it opens with.
 * withUsual fills status, type and company where they are falsy, the company with the first one
 * offered or '' if there is none. inductionFields ties first day, probation and formal date
 * together through steps from formal-date.ts, which change the entry as its fields change. The
 * remarks are kept out of these and stand in dutyFields.
 */
import type { Id } from '@bridge'
import { choice, date, type Field, notes, number, text, tree } from '@/kit/form/fields.ts'
import { type HrOptions, StaffStatus } from '@/kit/form/hr-options.ts'
import { contractCompany } from '../companies.ts'
import { SALARY_TYPES } from '../roster/employee.ts'
import { formalDateSteps, hasProbation, type Rules } from '../roster/formal-date.ts'

/** What is settled when somebody begins. */
export interface Induction {
  entry_time: string
  /**
   * '' as long as no probation has been chosen, otherwise a dictionary id.
   */
  probation_type: number | ''
  expect_to_formal_time: string
  company_age_start_time: string
  employee_status: Id
  employee_type: Id
  customer_contract_company_id: Id
  job_id: Id
  depart_id: Id
  post_id: Id
  probation_salary: Id
  regular_salary: Id
  salary_type: Id
  work_location: string
  social_insurance_date: string
  accumulation_fund_date: string
  remarks: string
}

const FULL_TIME = 43
/** What is usual, where nothing has been settled yet. */
export const withUsual = (entry: Induction, { companies }: Pick<HrOptions, 'companies'>): Induction => ({
  ...entry,
  employee_status: entry.employee_status || StaffStatus.probation,
  employee_type: entry.employee_type || FULL_TIME,
  customer_contract_company_id:
    entry.customer_contract_company_id || ((companies[0]?.value ?? '') as number | ''),
})

/**
 * Keyed by employment_rules. The text for 2 has to stay, since the hint falls back on it for a
 * number not listed here.
 */
const RULES: Record<number, string> = {
  1: '试用期满前一天转正',
  2: '试用期满当天转正',
  3: '试用期满次日转正',
}

/**
 * The rules may be left out or lack employment_rules; both come to 2.
 */
export function inductionFields(
  options: HrOptions,
  { employment_rules = 2 }: Rules = {},
): Field<Induction>[] {
  // The same list feeds the choice and the steps, so both work with the same ids.
  const probations = options.dictionary('试用时间')
  const { entryChanged, propose, statusChanged } = formalDateSteps(
    probations,
    { employment_rules },
    'expect_to_formal_time',
  )
  return [
    date<Induction>('entry_time', '实际入职日期', { required: '请选择实际入职日期', changed: entryChanged }),
    choice('probation_type', '试用期', probations, {
      changed(entry) {
        // Without a probation no date is proposed, and the one already there stays, open to
        // editing.
        if (hasProbation(entry)) propose(entry)
        // Runs in either case, since the status follows both ways: in entry.test.ts 69 turns 52
        // into 53, and 72 turns it back.
        statusChanged(entry)
      },
    }),
    date<Induction>('expect_to_formal_time', '预计转正日期', {
      disabled: hasProbation,
      // Shown under the same condition that locks the field, so it tells why the date cannot be
      // typed.
      hint: (entry) => (hasProbation(entry) ? `转正规则：${RULES[employment_rules] ?? RULES[2]}` : ''),
    }),
    date('company_age_start_time', '司龄开始时间'),
    choice('employee_status', '员工状态', options.dictionary('员工状态'), { required: '请选择员工状态' }),
    choice('employee_type', '员工类型', options.dictionary('员工类型'), { required: '请选择员工类型' }),
    contractCompany(options, { required: '请选择合同公司' }),
    choice('job_id', '职务', options.jobs),
    tree('depart_id', '入职部门', options.departments, { required: '请选择入职部门' }),
    choice('post_id', '入职岗位', options.posts, { required: '请选择员工岗位' }),
    number('probation_salary', '试用期薪酬', { min: 0 }),
    number('regular_salary', '预计转正薪酬', { min: 0 }),
    choice('salary_type', '计薪方式', SALARY_TYPES),
    text('work_location', '工作地点'),
    date('social_insurance_date', '社保办理时间'),
    date('accumulation_fund_date', '公积金办理时间'),
  ]
}
/** Those who agree to it want to know what he will do. */
export const dutyFields: Field<Induction>[] = [notes('remarks', '岗位职责')]
