/*
 * Describes the list of employees who have no valid contract: the row, the query with its filters,
 * and the columns. One code, contract_sign_situation, runs through it: the filter offers 1 and 2,
 * and hasSigned turns the code of a row into the label shown. The people filters come from
 * signed.ts and the work place from cityOf in records.ts. Number, type, term and company of the
 * previous contract are read from lastContract, its dates from the row itself.
 */
import type { Id } from '@bridge'
import { choice, dayOf, type Field } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { inSight, personColumn } from '../columns.ts'
import { cityOf } from './records.ts'
import { allPeople, peopleFilters, type PeopleQuery, type SignedContract } from './signed.ts'

/** An employee without a contract that holds, and the last one that he had, if any. */
export interface Unsigned extends Pick<
  SignedContract,
  | 'staff_id'
  | 'real_name'
  | 'avatar'
  | 'department'
  | 'employeeType'
  | 'employeeStatus'
  | 'approval_status'
  | 'staffApproval'
> {
  code: string
  post?: { post_name: string } | null
  job?: { job_name: string } | null
  entry_time: string
  work_province_cn: string
  work_city_cn: string
  work_area_cn: string
  contract_sign_situation: Id
  /**
   * null where there is no earlier contract; the columns that read it then show ''.
   */
  lastContract: Pick<
    SignedContract,
    'contract_no' | 'contractType' | 'contractPeriod' | 'customerContractCompany'
  > | null
  start_date: string
  end_date: string
  contract_signing_date: string
}
/**
 * 2 is the code that unsignedFilters offers as 未续签, so the two must change together; Number lets
 * '2' count as well.
 */
export const hasSigned = ({ contract_sign_situation }: Unsigned) => Number(contract_sign_situation) === 2

export interface UnsignedContractQuery extends PeopleQuery {
  contract_sign_situation: Id
}
export const allUnsigned = (): UnsignedContractQuery => ({ ...allPeople(), contract_sign_situation: '' })
export const unsignedFilters = (options: HrOptions): Field<UnsignedContractQuery>[] => [
  ...peopleFilters<UnsignedContractQuery>(options),
  choice('contract_sign_situation', '合同签订情况', [
    { value: 1, label: '从未签订' },
    { value: 2, label: '未续签' },
  ]),
]

/**
 * Each ?. covers a gap of its own, such as no last contract or one without a company; they end in
 * ''.
 */
const company = ({ lastContract }: Unsigned) => lastContract?.customerContractCompany?.company_name ?? ''
/**
 * Four columns share the key lastContract and differ in label and text, so a key does not identify
 * a column here: a Map by key, as records.ts makes of signedColumns, would keep the last of them
 * alone.
 */
export const unsignedColumns: Column<Unsigned>[] = [
  personColumn('姓名'),
  { key: 'code', label: '工号' },
  { key: 'department', label: '部门', text: (row) => row.department?.depart_name ?? '' },
  { key: 'post', label: '岗位', text: (row) => row.post?.post_name ?? '' },
  { key: 'job', label: '职务', text: (row) => row.job?.job_name ?? '' },
  { key: 'employeeType', label: '员工性质', text: (row) => row.employeeType?.title ?? '' },
  { key: 'employeeStatus', label: '员工状态', text: (row) => row.employeeStatus?.title ?? '' },
  { key: 'entry_time', label: '入职日期', text: (row) => dayOf(row.entry_time) },
  {
    key: 'work_province_cn',
    label: '工作城市',
    text: cityOf,
  },
  {
    key: 'contract_sign_situation',
    label: '合同签订情况',
    ...inSight,
    // A code other than 2 reads as 从未签订, even an empty one.
    text: (row) => (hasSigned(row) ? '未续签' : '从未签订'),
  },
  {
    key: 'lastContract',
    label: '上份合同编号',
    text: ({ lastContract }) => lastContract?.contract_no ?? '',
  },
  {
    key: 'lastContract',
    label: '上份合同类型',
    text: ({ lastContract }) => lastContract?.contractType?.title ?? '',
  },
  {
    key: 'lastContract',
    label: '上份合同期限',
    text: ({ lastContract }) => lastContract?.contractPeriod?.title ?? '',
  },
  { key: 'start_date', label: '上份合同开始日期', text: (row) => dayOf(row.start_date) },
  { key: 'end_date', label: '上份合同结束日期', text: (row) => dayOf(row.end_date) },
  {
    key: 'contract_signing_date',
    label: '上份合同签订日期',
    text: (row) => dayOf(row.contract_signing_date),
  },
  { key: 'lastContract', label: '上份合同签约公司', text: company },
]
