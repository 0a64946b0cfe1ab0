import type { Id } from '@bridge'
import { watch } from 'vue'
import { ApprovalStatus } from '@/approval/open.ts'
import { choice, date, dates, type Field, text, tree } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { type PagedListOptions, usePagedList } from '@/kit/list/list.ts'
import { personColumn } from '../columns.ts'
import { contractCompany } from '../companies.ts'
import { mobile } from '../mobile.ts'
import { SALARY_TYPES, SEXES } from '../roster/employee.ts'

/** Somebody who is to come, or was. */
export interface Hire {
  staff_employee_id: Id
  staff_id: Id
  real_name: string
  avatar?: string
  mobile: string
  mailbox?: string
  expect_entry_date: string
  entry_date?: string
  /** 1: he becomes an employee by himself on his day. */
  is_auto?: Id
  department?: { depart_name: string } | null
  post?: { post_name: string } | null
  registerStatus?: { title: string } | null
  /** 1: he was asked to register by SMS. */
  is_register?: Id
  employeeType?: { title: string } | null
  employee_status_cn?: string
  /** 1 once consent has been asked for. */
  approval_status?: Id
  staffApproval?: { staff_approval_id: Id; approval_status: Id } | null
  approval_status_cn?: string
  adminUser?: { username: string } | null
  /** Why he was given up. */
  remarks?: string
}
/** Somebody who has begun not long ago. */
export type RecentHire = Pick<
  Hire,
  | 'staff_id'
  | 'real_name'
  | 'avatar'
  | 'mobile'
  | 'department'
  | 'post'
  | 'registerStatus'
  | 'employeeType'
  | 'employee_status_cn'
> & { code: string; entry_time: string }

const is = (value: Id | undefined, code: number) => value !== undefined && Number(value) === code
/** Nothing about him changes while others decide whether he comes. */
export const isBeingDecided = ({
  approval_status,
  staffApproval,
}: Pick<Hire, 'approval_status' | 'staffApproval'>) =>
  is(approval_status, 1) && is(staffApproval?.approval_status, ApprovalStatus.running)
export const isRefused = ({ staffApproval }: Hire) =>
  is(staffApproval?.approval_status, ApprovalStatus.refused)
export const isAsked = ({ approval_status }: Hire) => is(approval_status, 1)

/** Whether there is something of his own to be read; for whom the company waits, only until it has been checked. */
export const hasRegistered = ({ registerStatus }: Pick<Hire, 'registerStatus'>, kind: string) =>
  ['已发送', '已登记', ...(kind === 'wait' ? [] : ['已确认'])].includes(registerStatus?.title ?? '')

/** What lists of hires are narrowed to. */
export interface HireListQuery {
  search_value: string
  post_id: Id
  start_date: string
  end_date: string
  register_status: Id
  employee_type: Id
}
export const allHires = (): HireListQuery => ({
  search_value: '',
  post_id: '',
  start_date: '',
  end_date: '',
  register_status: '',
  employee_type: '',
})
/** One of the lists; who comes from elsewhere may have somebody, or a stretch of days, in mind. */
export function useHires<Row>(
  load: PagedListOptions<Row, HireListQuery>['load'],
  wanted: () => Partial<HireListQuery> | undefined = () => undefined,
) {
  const list = usePagedList<Row, HireListQuery>({ load, query: allHires(), size: 10, immediate: false })
  watch(wanted, (query) => list.searchFor({ ...allHires(), ...query }), { immediate: true })
  return list
}

export const hireSearch: Field<HireListQuery>[] = [text('search_value', '姓名/手机号码')]
export const hireFilters = (options: HrOptions): Field<HireListQuery>[] => [
  choice('post_id', '岗位', options.posts),
  choice('employee_type', '员工类型', options.dictionary('员工类型')),
  dates('start_date', '预计入职日期', { until: 'end_date' }),
  choice('register_status', '入职登记状态', options.dictionary('入职登记状态')),
]

type Row = Pick<Hire, 'real_name' | 'mobile' | 'department' | 'post' | 'registerStatus' | 'employeeType'>
/** What all lists show of them; the first column stays in sight. */
export const columnsOf = <R extends Row>() =>
  ({
    name: personColumn('员工姓名'),
    mobile: { key: 'mobile', label: '手机号码' },
    department: {
      key: 'department',
      label: '入职部门',
      text: ({ department }) => department?.depart_name ?? '',
    },
    post: { key: 'post', label: '入职岗位', text: ({ post }) => post?.post_name ?? '' },
    registration: { key: 'registerStatus', label: '入职登记', width: 120 },
    type: {
      key: 'employeeType',
      label: '员工类型',
      text: ({ employeeType }) => employeeType?.title ?? '',
    },
  }) satisfies Record<string, Column<R>>

/** What is written down of somebody who is to come. */
export interface NewHire {
  real_name: string
  mailbox: string
  sex: Id
  mobile: string
  expect_entry_date: string
  employee_type: Id
  depart_id: Id
  post_id: Id
  job_id: Id
  customer_contract_company_id: Id
  salary_type: Id
  work_location: string
  /** 1: he is asked to register at once. */
  is_register: Id
}
export const newHire = (): NewHire => ({
  real_name: '',
  mailbox: '',
  sex: 1,
  mobile: '',
  expect_entry_date: '',
  employee_type: '',
  depart_id: '',
  post_id: '',
  job_id: '',
  customer_contract_company_id: '',
  salary_type: '',
  work_location: '',
  is_register: 0,
})
export const hireInvitations = [
  {
    key: 'is_register',
    label: '发送入职登记',
    note: '通过短信和邮件给员工发送入职登记邀请(邀请待入职人员填写入职登记，提高入职效率)',
  },
] as const
export const hirePersonFields: Field<NewHire>[] = [
  text('real_name', '员工姓名', { required: '员工姓名不能为空', placeholder: '请输入员工姓名' }),
  text('mailbox', '个人邮箱'),
  choice('sex', '性别', SEXES),
  mobile({ required: '手机号码不能为空' }),
]
export const placeFields = (options: HrOptions): Field<NewHire>[] => [
  date('expect_entry_date', '预计入职日期', {
    required: '请选择预计入职日期',
    placeholder: '请选择入职日期',
  }),
  choice('employee_type', '员工类型', options.dictionary('员工类型')),
  tree('depart_id', '部门', options.departments),
  choice('post_id', '入职岗位', options.posts),
  choice('job_id', '职务', options.jobs),
  contractCompany(options, { required: '请选择合同公司' }),
  choice('salary_type', '计薪方式', SALARY_TYPES, { required: '请选择计薪方式' }),
  text('work_location', '工作地点'),
]
