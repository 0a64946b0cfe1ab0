import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { LAST_DAY } from '@/approval/open.ts'
import {
  date,
  type Field,
  findOption,
  notes,
  type Option,
  person,
  text,
  tree,
  yesNo,
} from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'

/** What is written down when somebody is to leave. */
export interface HandleDimissionForm {
  expect_dimission_date: string
  apply_date: string
  salary_settlement_date: string
  social_security_end_date: string
  provident_fund_end_date: string
  dimission_reason: Id
  /** What the reason belongs to. */
  dimission_reason_type: Id
  dimission_remarks: string
  remarks: string
  is_black: Id
  inherit_staff_id: Id
  inherit_staff_name: string
}

const must = { required: '请选择日期' }
const BLACKLIST = '员工加入离职黑名单后，再次办理入职时，将不能办理入职，如需办理入职，需解除黑名单。'

/** The kind that a reason belongs to. */
export const reasonTypeOf = (reasons: readonly Option[], reason: Id): Id =>
  (reasons.find(({ children = [] }) => findOption(children, reason))?.value as Id | undefined) ?? ''

/** The fields by what they are about; each form has those that it needs. */
export function resignationFields<R extends HandleDimissionForm>(
  staff_id: Id,
  options: HrOptions,
  { hasBlacklist = false, inherited = '' }: { hasBlacklist?: boolean; inherited?: string } = {},
) {
  const reasons = options.reasons('离职原因')
  return {
    planned: date<R>('expect_dimission_date', '计划离职日期', { ...must, hint: () => LAST_DAY }),
    applied: date<R>('apply_date', '申请日期', { ...must, placeholder: '员工提出离职的日期' }),
    settled: date<R>('salary_settlement_date', '薪资结算日期', must),
    ends: [
      date<R>('social_security_end_date', '社保停办日期'),
      date<R>('provident_fund_end_date', '公积金停办日期'),
    ],
    reason: [
      tree<R>('dimission_reason', '离职原因', reasons, {
        required: '请选择离职原因',
        changed: (resignation) =>
          void (resignation.dimission_reason_type = reasonTypeOf(reasons, resignation.dimission_reason)),
      }),
      text<R>('dimission_remarks', '离职原因说明', { placeholder: '记录离职原因的补充说明' }),
    ],
    remarks: notes<R>('remarks', '备注', { placeholder: '记录离职相关的其它说明' }),
    black: yesNo<R>('is_black', '加入离职黑名单', {
      wide: true,
      when: () => hasBlacklist,
      hint: () => BLACKLIST,
    }),
    heir: person<R>('inherit_staff_id', '离职转让', {
      title: '选择转让人员',
      placeholder: '选择继承人',
      named: 'inherit_staff_name',
      hint: () => inherited,
      accept: ({ staff_id: picked }) =>
        String(picked) === String(staff_id) ? '交接人不能是离职人员本人' : undefined,
    }),
  } satisfies Record<string, Field<R> | Field<R>[]>
}
export const newResignation = (): Partial<HandleDimissionForm> => ({
  apply_date: dayjs().format('YYYY-MM-DD'),
})

/** A contract that ends with him, and on which day. */
export interface LeavingContract {
  staff_contract_id: number
  contractType?: { title: string } | null
  contractStatus?: { title: string } | null
  customerContractCompany?: { company_name: string } | null
  start_date: string
  end_date: string
  contract_signing_date: string
  contract_dimission_date: string
}
/** What is settled when he really goes. */
export interface Confirmation extends HandleDimissionForm {
  dimission_time: string
  /** `last_day` is the day of his with which one was to end, while its field is empty. */
  contracts: (LeavingContract & { last_day?: string })[]
}
