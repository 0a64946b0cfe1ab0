/*
 * Supplies what a list of contract records is narrowed and drawn by: the row type, an empty query,
 * the filter fields and the columns. It is laid over signed.ts: the query starts from allSigned,
 * the people filters are spread in first, and most columns are copies of signedColumns found by
 * key. The lists of the reply pass through hrOptions into the choices, and each field is tied to a
 * key of the query.
 */
import type { Id } from '@bridge'
import { asPlace } from '@/core/utils.ts'
import { choice, dates, dayOf, type Field, text } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { ContractStatus } from '../file/contract.ts'
import type { RecordsReply } from './api.ts'
import { allSigned, peopleFilters, signedColumns, type SignedContract, type SignedQuery } from './signed.ts'

/** A contract that was signed at some time. */
export interface ContractRecord extends SignedContract {
  /** 0 while nobody has dealt with one that ran out. */
  is_processed: Id
  contract_sign_id: Id
  server_user_id: Id
  server_name: string
  template_name: string
  contract_dimission_date: string
  entry_time: string
  work_province_cn: string
  work_city_cn: string
  work_area_cn: string
}
/**
 * Compared through Number because an Id need not be a number: allRecords assigns '' to one.
 * Number('') is 0, so an empty is_processed counts as open too, while undefined becomes NaN and
 * does not.
 */
export const isOpen = ({ is_processed, contract_status }: ContractRecord) =>
  Number(is_processed) === 0 && Number(contract_status) === ContractStatus.expired

export interface RecordsQuery extends SignedQuery {
  contract_status: Id
  is_processed: Id
  template_id: string
}
/**
 * is_processed starts as '' and not as 0, since 0 is a choice of its own in recordFilters.
 */
export const allRecords = (): RecordsQuery => ({
  ...allSigned(),
  contract_status: '',
  is_processed: '',
  template_id: '',
})
export const recordSearch: Field<RecordsQuery>[] = [text('search_value', '姓名/手机号/证件号')]
export function recordFilters(lists: RecordsReply | undefined): Field<RecordsQuery>[] {
  const options = hrOptions(lists)
  // The defaults step in for undefined, so without a reply there are simply no senders or
  // templates to choose from.
  const { admin_user_list: senders = [], contract_template_list: templates = [] } = lists ?? {}
  return [
    ...peopleFilters<RecordsQuery>(options),
    text('contract_no', '合同编号'),
    choice('contract_type', '合同类型', options.dictionary('合同类型')),
    choice('contract_status', '合同状态', options.dictionary('合同状态')),
    dates('start_date_from', '合同开始日期', { until: 'start_date_to' }),
    dates('end_date_from', '合同结束日期', { until: 'end_date_to' }),
    dates('sign_date_start', '签订日期', { until: 'sign_date_end' }),
    choice(
      'admin_user_id',
      '发起人',
      senders.map(({ admin_user_id: value, name: label }) => ({ value, label })),
    ),
    choice('is_processed', '处理状态', [
      { value: 1, label: '已处理' },
      { value: 0, label: '未处理' },
    ]),
    choice(
      'template_id',
      '合同模板名称',
      templates.map(({ template_id: value, template_name: label }) => ({ value, label })),
    ),
  ]
}

const known = new Map(signedColumns.map((column) => [column.key, column]))
/**
 * Copies the column, so a new label leaves signedColumns as it is: like('id_card', '证件号') replaces
 * 身份证 here alone. Without a label nothing is spread and the old one stays. The key must exist in
 * signedColumns, because spreading undefined raises no error and would give a column without a
 * key.
 */
const like = (key: keyof SignedContract & string, label?: string) =>
  ({ ...known.get(key)!, ...(label && { label }) }) as Column<ContractRecord>
export const recordColumns: Column<ContractRecord>[] = [
  like('real_name'),
  like('mobile'),
  like('id_card', '证件号'),
  like('department'),
  { key: 'template_name', label: '合同模板名称' },
  like('admin_name'),
  { key: 'server_name', label: '负责人' },
  like('employeeStatus'),
  like('contract_no'),
  like('contractType'),
  like('contract_create_type'),
  like('contractStatus'),
  like('start_date'),
  like('end_date'),
  like('contract_signing_date'),
  {
    key: 'contract_dimission_date',
    label: '合同解除日期',
    text: (row) => dayOf(row.contract_dimission_date),
  },
  like('customerContractCompany', '合同签约公司'),
  { key: 'entry_time', label: '入职日期', text: (row) => dayOf(row.entry_time) },
  { key: 'work_province_cn', label: '工作城市', text: cityOf },
]

/** Where somebody works. */
export function cityOf(row: Pick<ContractRecord, 'work_province_cn' | 'work_city_cn' | 'work_area_cn'>) {
  const { work_province_cn, work_city_cn, work_area_cn } = row
  // Without a province its own empty value is returned, and city and area are not looked at.
  return work_province_cn && asPlace([work_province_cn, work_city_cn, work_area_cn])
}
