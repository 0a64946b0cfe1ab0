/*
 * Describes an employee's present contract as a list row and gives that list its query, filters
 * and columns, along with opening and downloading the document. The people part of the query and
 * its filters is generic and kept apart, so that records.ts and unsigned.ts can extend it with
 * keys of their own. Queries are built in layers, allPeople inside allSigned, and the filter
 * fields name the keys of those queries. The columns serve twice, since records.ts looks them up
 * by key.
 */
import type { Id } from '@bridge'
import { openChildWindow } from '@/core/windows.ts'
import { saveFileAs } from '@/kit/files/files.ts'
import { choice, city, dates, dayOf, type Field, text, trees, YES_NO } from '@/kit/form/fields.ts'
import { type HrOptions, hrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { inSight, personColumn } from '../columns.ts'
import type { Hire } from '../entry/hires.ts'
import type { Contract } from '../file/contract.ts'
import type { SignedReply } from './api.ts'

/** The contract that an employee has now, as lists show it. */
export interface SignedContract
  extends Omit<Contract, 'contract_annex'>, Pick<Hire, 'approval_status' | 'staffApproval'> {
  staff_id: number
  real_name: string
  avatar: string
  mobile: string
  id_card: string
  /**
   * These title objects may be null or absent, which is why the columns read them with ?. and fall
   * back to ''.
   */
  department?: { depart_name: string } | null
  employeeType?: { title: string } | null
  employeeStatus?: { title: string } | null
  admin_name: string
  /** 1 signed online, which leaves a document. */
  contract_create_type: Id
  /** How often he has signed. */
  num: number
  viewpdf_url?: string
  download_url?: string
}
/** What every list of contracts, and of who has none, shows or needs to know of a row. */
export type Listed = Pick<
  SignedContract,
  'staff_id' | 'real_name' | 'avatar' | 'approval_status' | 'staffApproval'
> &
  Partial<Pick<SignedContract, 'contract_status' | 'contractStatus'>>
/**
 * Asks for one field alone, so that anything with a contract_create_type can be tested; Number
 * makes 1 and '1' equal.
 */
export const isOnline = ({ contract_create_type }: Pick<SignedContract, 'contract_create_type'>) =>
  Number(contract_create_type) === 1

/** Each document has a window of its own. */
export const showSignedContract = ({ viewpdf_url: url }: SignedContract) =>
  openChildWindow({ type: 'ext-web', url, w: 920, h: 700, winId: `chat_file_${url}` })
/**
 * The name is picked with || and not ??, so an empty contract_no also gives way to one made from
 * the current milliseconds; contract_no 'A7' is saved as A7.pdf.
 */
export const downloadContract = ({ download_url = '', contract_no }: SignedContract) =>
  saveFileAs(download_url, `${contract_no || `vqz_file_${Date.now()}`}.pdf`)

/** What both lists are narrowed to. */
export interface PeopleQuery {
  search_value: string
  customer_contract_company_id: Id
  city_id: number[]
  depart_id: number[]
  post_id: Id
  employee_type: Id
  employee_status: Id
  /**
   * Both ends of one stretch of days: a single dates field in peopleFilters is keyed by the start
   * and names the end in until.
   */
  entry_start_time: string
  entry_end_time: string
}
/**
 * A function and not a constant, so each query gets city_id and depart_id arrays of its own and a
 * change to one cannot reach another.
 */
export const allPeople = (): PeopleQuery => ({
  search_value: '',
  customer_contract_company_id: '',
  city_id: [],
  depart_id: [],
  post_id: '',
  employee_type: '',
  employee_status: '',
  entry_start_time: '',
  entry_end_time: '',
})
export const contractSearch = <Q extends PeopleQuery>(): Field<Q>[] => [
  text<Q>('search_value', '姓名/手机号码'),
]
/**
 * Q is the wider query of the calling list, which lets these fields be spread among its own
 * without a cast. 员工性质 is just a label; its choices are found under the dictionary name 员工类型.
 */
export const peopleFilters = <Q extends PeopleQuery>(options: HrOptions): Field<Q>[] => [
  choice<Q>('customer_contract_company_id', '合同公司', options.companies),
  city<Q>('city_id', '工作城市', { placeholder: '请选择省市' }),
  trees<Q>('depart_id', '部门', options.departments),
  choice<Q>('post_id', '岗位', options.posts),
  choice<Q>('employee_type', '员工性质', options.dictionary('员工类型')),
  choice<Q>('employee_status', '员工状态', options.dictionary('员工状态')),
  dates<Q>('entry_start_time', '入职日期', { until: 'entry_end_time' }),
]

export interface SignedQuery extends PeopleQuery {
  contract_no: string
  contract_type: Id
  /**
   * A string, as a plain text field fills it.
   */
  contract_sign_times: string
  is_expiration_reminder: Id
  admin_user_id: Id
  start_date_from: string
  start_date_to: string
  end_date_from: string
  end_date_to: string
  sign_date_start: string
  sign_date_end: string
}
export const allSigned = (): SignedQuery => ({
  ...allPeople(),
  contract_no: '',
  contract_type: '',
  contract_sign_times: '',
  is_expiration_reminder: '',
  admin_user_id: '',
  start_date_from: '',
  start_date_to: '',
  end_date_from: '',
  end_date_to: '',
  sign_date_start: '',
  sign_date_end: '',
})
/**
 * lists may be undefined; there are then no senders to choose from.
 */
export function signedFilters(lists: SignedReply | undefined): Field<SignedQuery>[] {
  const options = hrOptions(lists)
  const senders = lists?.admin_user_list ?? []
  return [
    ...peopleFilters<SignedQuery>(options),
    text('contract_no', '合同编号'),
    choice('contract_type', '合同类型', options.dictionary('合同类型')),
    dates('start_date_from', '合同开始日期', { until: 'start_date_to' }),
    dates('end_date_from', '合同结束日期', { until: 'end_date_to' }),
    text('contract_sign_times', '合同续订次数'),
    choice('is_expiration_reminder', '是否到期提醒', YES_NO),
    dates('sign_date_start', '续订日期', { until: 'sign_date_end' }),
    choice(
      'admin_user_id',
      '发起人',
      senders.map(({ admin_user_id: value, name: label }) => ({ value, label })),
    ),
  ]
}

type Row = SignedContract
/**
 * records.ts asks for these by key through like, so renaming or dropping a key that it uses would
 * leave a column there without one.
 */
export const signedColumns: Column<Row>[] = [
  personColumn('姓名'),
  { key: 'mobile', label: '手机号' },
  { key: 'id_card', label: '身份证' },
  { key: 'department', label: '部门', text: (row) => row.department?.depart_name ?? '' },
  { key: 'admin_name', label: '发起人' },
  { key: 'employeeType', label: '员工性质', text: (row) => row.employeeType?.title ?? '' },
  { key: 'employeeStatus', label: '员工状态', text: (row) => row.employeeStatus?.title ?? '' },
  { key: 'contract_no', label: '合同编号' },
  { key: 'contractType', label: '合同类型', text: (row) => row.contractType?.title ?? '' },
  { key: 'contractStatus', label: '合同状态', width: 90 },
  {
    key: 'contract_create_type',
    label: '合同签订类型',
    // Whatever is not 1, an empty value included, reads as 普通合同.
    text: (row) => (isOnline(row) ? '电子合同' : '普通合同'),
  },
  { key: 'contractPeriod', label: '合同期限', text: (row) => row.contractPeriod?.title ?? '' },
  { key: 'start_date', label: '合同开始日期', text: (row) => dayOf(row.start_date) },
  {
    key: 'end_date',
    label: '合同结束日期',
    ...inSight,
    // Stands after the spread of inSight, so this text holds whatever inSight brings.
    text: (row) => dayOf(row.end_date),
  },
  {
    key: 'customerContractCompany',
    label: '合同公司',
    text: (row) => row.customerContractCompany?.company_name ?? '',
  },
  {
    key: 'contract_signing_date',
    label: '合同签订日期',
    text: (row) => dayOf(row.contract_signing_date),
  },
  { key: 'num', label: '合同签订次数' },
]
