/*
 * Asks for the approval of a new employee. The settings provide the posts, the companies, the
 * dictionaries and the months of each probation type. Entry date and probation type together work
 * out the date of becoming regular, which stays open to editing. Flow and leaders depend on the
 * department alone.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { choice, date, department, radio, text } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { sendEmployeeApproval } from '../api.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

/** Somebody who is to begin; he isn't an employee yet. */
interface Onboarding {
  applicant_name: string
  mobile: string
  sex: string
  depart_id: Id
  post_id: Id
  employee_type: Id
  entry_date: string
  probation_type: Id
  expect_to_formal_time: string
  customer_contract_company_id: Id
  post_duty: string
}

const SEXES = [
  { value: '1', label: '男' },
  { value: '2', label: '女' },
]
/**
 * Serves both as the most that can be typed and as the exact length that the check wants.
 */
const MOBILE_LENGTH = 11
const must = { required: true }

/** So many months later; a day that the month lacks falls into the next one. */
export function computeRegularDate(entry: string, months: number) {
  // The parts are read and written in UTC, so the local time zone can't move the day. Overflowing
  // months and days carry over: 2027-11-15 and 3 months give 2028-02-15, while 2027-01-31 and 1
  // month give 2027-03-03.
  const [year = 0, month = 0, day = 0] = entry.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1 + months, day)).toISOString().slice(0, 10)
}

export const onboarding = requestForm<Onboarding>({
  type: ApprovalType.onboarding,
  name: '入职',
  defaults: () => ({
    applicant_name: '',
    mobile: '',
    sex: '',
    depart_id: '',
    post_id: '',
    employee_type: '',
    entry_date: '',
    probation_type: '',
    expect_to_formal_time: '',
    customer_contract_company_id: '',
    post_duty: '',
  }),
  fields({ settings, label }) {
    // The probation months are kept for the date, and the companies are handed to `hrOptions`
    // under the name `contract_company_list`.
    const { probation_type_list, customer_contract_company_list, ...lists } = settings
    const options = hrOptions({
      ...lists,
      contract_company_list: customer_contract_company_list,
    } as HrLists)
    // An empty dictionary hides its field below, so a required employee type can't block a form
    // that has none to offer.
    const [types, probations] = [options.dictionary('员工类型'), options.dictionary('试用时间')]
    const months = (probation_type_list ?? {}) as Record<string, Id>
    // Hangs on both the entry date and the probation type, so either may be filled first. Until
    // both are known the date stays as it is. A length of 0 counts, and gives the entry date
    // itself.
    function changed(record: Onboarding) {
      const length = months[String(record.probation_type)]
      if (record.entry_date && length !== undefined)
        record.expect_to_formal_time = computeRegularDate(record.entry_date, Number(length))
    }
    return [
      text('applicant_name', '申请人（员工姓名）', must),
      text('mobile', '手机号', {
        ...must,
        max: MOBILE_LENGTH,
        // Only the number of characters is tested; the message uses the company's own name for the
        // field where `label` has one.
        check: (mobile) =>
          String(mobile).length === MOBILE_LENGTH ? undefined : `请输入正确的${label('mobile', '手机号')}`,
      }),
      radio('sex', '性别', SEXES, must),
      department('depart_id', '入职部门'),
      choice('post_id', '入职岗位', options.posts),
      choice('employee_type', '员工类型', types, { ...must, when: () => types.length > 0 }),
      date('entry_date', '入职日期', { ...must, changed }),
      choice('probation_type', '试用期', probations, { changed, when: () => probations.length > 0 }),
      date('expect_to_formal_time', '转正日期'),
      choice('customer_contract_company_id', '合同公司', options.companies),
      text('post_duty', '岗位职责', { wide: true }),
    ]
  },
  // The radio options have text values, so a stored 1 becomes '1', and 0 or nothing becomes ''.
  // `void` keeps the assigned value from being returned.
  restore: ({ record }) => void (record.sex = String(record.sex || '')),
  // Without a department there is nothing to choose by, so undefined is given and not a blank id.
  flow: ({ record: { depart_id } }) => (depart_id ? { depart_id } : undefined),
  leaders: ({ record: { depart_id } }) => (depart_id ? { depart_id } : undefined),
  send: sendEmployeeApproval,
})
