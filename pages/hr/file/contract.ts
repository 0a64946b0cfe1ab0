import dayjs from 'dayjs'
import type { HrLists } from '@/core/api/records.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import { hold } from '@/kit/files/upload.ts'
import { choice, date, type Field, files, isEmpty, notes, shown, text, yesNo } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'

interface Titled {
  title: string
}
/** What an employee has signed with a company of his employer. */
export interface Contract {
  staff_contract_id: number
  contract_no: string
  contract_type: number | ''
  contractType?: Titled | null
  contract_period: number | ''
  contractPeriod?: Titled | null
  start_date: string
  end_date: string | null
  contract_status: number | ''
  contractStatus?: Titled | null
  customer_contract_company_id: number | ''
  customerContractCompany?: { company_name: string } | null
  contract_signing_date: string | null
  is_expiration_reminder: number | ''
  contract_remarks: string
  contract_annex: StoredFile[]
  /** 1 signed online. */
  contract_create_type?: number | string
  /** The day on which it was ended before its time. */
  contract_dimission_date?: string | null
}

export const ContractStatus = { running: 122, expired: 123, notBegun: 124 } as const
/** Contracts for good, or until some work is done, have neither a last day nor a term. */
export const isOpenEnded = ({ contract_type }: Pick<Contract, 'contract_type'>) =>
  [102, 103].includes(Number(contract_type))

/** How a contract stands, as far as its dates tell: on the last day it depends. */
export function contractStatusFromDates(
  { start_date, end_date }: Pick<Contract, 'start_date' | 'end_date'>,
  today = dayjs().format('YYYY-MM-DD'),
): number | undefined {
  if (isEmpty(start_date) || isEmpty(end_date) || end_date! <= start_date || end_date === today)
    return undefined
  if (end_date! < today) return ContractStatus.expired
  return start_date > today ? ContractStatus.notBegun : ContractStatus.running
}
const isEnded = ({ contract_dimission_date: ended }: Contract) => !isEmpty(ended)
function follow(contract: Contract) {
  if (isEnded(contract)) return
  contract.contract_status = contractStatusFromDates(contract) ?? contract.contract_status
}

/** What is wrong with its days, if anything. */
export const inOrder =
  (fault: string) =>
  (_: unknown, { start_date, end_date }: Contract) =>
    start_date && end_date && start_date >= end_date ? fault : undefined

/** What every form about contracts asks for. */
export function contractParts<C extends Contract = Contract>(lists: HrLists | undefined) {
  const { companies, dictionary } = hrOptions(lists)
  return {
    number: text<C>('contract_no', '合同编号', { required: true }),
    type: choice<C>('contract_type', '合同类型', dictionary('合同类型', 17), {
      required: true,
      changed: (contract) =>
        isOpenEnded(contract) && Object.assign(contract, { end_date: '', contract_period: '' }),
      show: ({ contractType }) => contractType?.title ?? '',
    }),
    begin: date<C>('start_date', '合同开始日期', { required: '请选择日期', changed: follow }),
    end: date<C>('end_date', '合同结束日期', {
      required: '请选择日期',
      when: (contract) => !isOpenEnded(contract),
      check: inOrder('合同开始时间要小于合同结束时间'),
      changed: follow,
    }),
    company: choice<C>('customer_contract_company_id', '合同签约公司', companies, {
      required: true,
      placeholder: '请选择签约公司',
      show: ({ customerContractCompany: company }) => company?.company_name ?? '',
    }),
    signed: date<C>('contract_signing_date', '合同签订日期'),
    state: choice<C>('contract_status', '合同状态', dictionary('合同状态', 19), {
      // One that was ended goes on when somebody says so, as long as its days last.
      disabled(contract) {
        const told = contractStatusFromDates(contract)
        return told !== undefined && !(isEnded(contract) && told === ContractStatus.running)
      },
      show: ({ contractStatus }) => contractStatus?.title ?? '',
    }),
    period: choice<C>('contract_period', '合同期限', dictionary('合同期限', 18), {
      disabled: isOpenEnded,
      show: ({ contractPeriod }) => contractPeriod?.title ?? '',
    }),
    reminder: yesNo<C>('is_expiration_reminder', '是否到期提醒'),
    remarks: notes<C>('contract_remarks', '合同备注', { placeholder: '' }),
    ended: unseen<C>('contract_dimission_date'),
  }
}
/** Not asked for, but what can be changed goes by it. */
const unseen = <C extends Contract>(key: keyof C & string) => shown<C>(key, '', { when: () => false })

/** What both sides have signed online stays. */
const AGREED = ['number', 'type', 'begin', 'end', 'company', 'signed', 'period']
const unlessAgreed = ([part, field]: [string, Field<Contract>]): Field<Contract> =>
  AGREED.includes(part)
    ? {
        ...field,
        disabled: (contract) =>
          Number(contract.contract_create_type) === 1 || Boolean(field.disabled?.(contract)),
      }
    : field
export const contractFields = (lists: HrLists | undefined, mostFiles?: number): Field<Contract>[] => [
  ...Object.entries(contractParts(lists)).map(unlessAgreed),
  unseen('contract_create_type'),
  files('contract_annex', '合同附件', {
    accept: 'image/*, .doc, .docx, .pdf',
    max: mostFiles,
    upload: hold,
  }),
]

/** Its files as the form shows them; the service knows them by where they lie. */
export const contractOf = ({
  contract_annex,
  ...contract
}: Omit<Contract, 'contract_annex'> & { contract_annex: string[] | null }): Contract => ({
  ...contract,
  contract_annex: (contract_annex ?? []).map((file_path, index) => ({
    file_name: `附件${index + 1}`,
    file_path,
  })),
})

/** What the service is told of it, beside its files. */
export const WRITTEN = [
  'contract_no',
  'contract_type',
  'contract_period',
  'start_date',
  'end_date',
  'customer_contract_company_id',
  'contract_status',
  'contract_signing_date',
  'contract_remarks',
  'is_expiration_reminder',
  'staff_contract_id',
] as const
