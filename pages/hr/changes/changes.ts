/*
 * Defines the list of workplace changes: its rows, its empty query, its filters and its columns.
 * Picking a kind of change in the filters narrows the reasons on offer through `reasonsFor`, which
 * the form in `change.ts` uses as well. `isOver` and `isWaiting` judge a row's state by different
 * fields, one by its number and the other by its title.
 */
import type { Id } from '@bridge'
import { choice, dates, type Field, text } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { besideDay, inSight, personColumn } from '../columns.ts'
import { anywhere, placeFilters, type PlaceQuery } from '../places.ts'

/** What has changed about somebody's place, or is to. */
export interface ChangeRow {
  /**
   * Identifies the change, whereas `staff_id` identifies the person, who can have several changes.
   */
  staff_abnormal_record_id: number
  staff_id: number
  real_name: string
  avatar: string
  depart_name: string
  /**
   * Like the other nested records here, it may be null or absent, so the columns read it with `?.`
   * and fall back to an empty text.
   */
  post?: { post_name: string } | null
  employeeStatus?: { title: string } | null
  abnormalType?: { title: string } | null
  abnormalReason?: { title: string } | null
  date: string
  /**
   * The last day of the change itself. The `end_date` of `AbnormalListQuery` is something else:
   * the end of the range in which `date` is searched.
   */
  end_date: string
  /** 1: it comes by itself on its day. */
  is_auto: Id
  original_depart_name: string
  change_depart_name: string
  originalPost?: { post_name: string } | null
  changePost?: { post_name: string } | null
  originalJob?: { job_name: string } | null
  changeJob?: { job_name: string } | null
  originalCustomerContractCompany?: { company_name: string } | null
  changeCustomerContractCompany?: { company_name: string } | null
  abnormal_remarks: string
  approval_status: Id
  staffApproval?: { staff_approval_id: number } | null
  abnormal_status: Id
  abnormalStatus?: { title: string } | null
}
/**
 * The values of `abnormal_status` that count as done with. `isOver` turns the status into a number
 * first, so "185" matches as well as 185.
 */
const OVER = [185, 342]
/** Only what is done with can be deleted. */
export const isOver = ({ abnormal_status }: ChangeRow) => OVER.includes(Number(abnormal_status))
/**
 * Goes by the exact wording of the title, so a reworded status would no longer be recognised. A
 * row without a status isn't waiting.
 */
export const isWaiting = ({ abnormalStatus }: ChangeRow) => abnormalStatus?.title === '待生效'

export interface AbnormalListQuery extends PlaceQuery {
  search_value: string
  employee_type: Id
  employee_status: Id
  abnormal_type: Id
  abnormal_reason: Id
  start_date: string
  end_date: string
}
/**
 * Makes a new object on every call, so a list can change its query without touching another's. An
 * empty string stands for a filter that isn't set.
 */
export const allChanges = (): AbnormalListQuery => ({
  ...anywhere(),
  search_value: '',
  employee_type: '',
  employee_status: '',
  abnormal_type: '',
  abnormal_reason: '',
  start_date: '',
  end_date: '',
})

export const changeSearch: Field<AbnormalListQuery>[] = [text('search_value', '姓名/手机号')]
/** The reasons that belong to a kind of change. */
export const reasonsFor = (options: HrOptions, abnormal_type: Id) =>
  options.reasons('异动类型').find(({ value }) => value === Number(abnormal_type))?.children ?? []
/**
 * While no kind is chosen, the whole dictionary of reasons is offered. `reasonsFor` couldn't do
 * that: it turns '' into 0, and gives an empty list when no kind has that value.
 */
export const changeFilters = (options: HrOptions): Field<AbnormalListQuery>[] => [
  ...placeFilters<AbnormalListQuery>(options),
  choice('employee_type', '员工类型', options.dictionary('员工类型')),
  choice('employee_status', '员工状态', options.dictionary('员工状态')),
  choice<AbnormalListQuery>('abnormal_type', '异动类型', options.dictionary('异动类型'), {
    // A reason left over from the former kind could be missing from the new choices and would
    // still narrow the list.
    changed: (query) => void (query.abnormal_reason = ''),
  }),
  choice<AbnormalListQuery>('abnormal_reason', '异动原因', ({ abnormal_type }) =>
    abnormal_type ? reasonsFor(options, abnormal_type) : options.dictionary('异动原因'),
  ),
  dates('start_date', '异动日期', { until: 'end_date' }),
]

/**
 * `besideDay` keeps room next to the date for a mark on changes that come by themselves: 4 * 12 +
 * 20 = 68 pixels when `is_auto` is 1, and none otherwise.
 */
export const changeColumns: Column<ChangeRow>[] = [
  personColumn('员工姓名'),
  { key: 'depart_name', label: '部门' },
  { key: 'post', label: '岗位', text: ({ post }) => post?.post_name ?? '' },
  {
    key: 'employeeStatus',
    label: '员工状态',
    text: ({ employeeStatus }) => employeeStatus?.title ?? '',
  },
  {
    key: 'abnormalType',
    label: '异动类型',
    fixed: 'right',
    text: ({ abnormalType }) => abnormalType?.title ?? '',
  },
  {
    key: 'abnormalReason',
    label: '异动原因',
    text: ({ abnormalReason }) => abnormalReason?.title ?? '',
  },
  { key: 'date', label: '异动日期', extra: besideDay, ...inSight },
  { key: 'end_date', label: '结束日期' },
  { key: 'original_depart_name', label: '原部门' },
  { key: 'change_depart_name', label: '异动后部门' },
  { key: 'originalPost', label: '原岗位', text: (row) => row.originalPost?.post_name ?? '' },
  { key: 'changePost', label: '异动后岗位', text: (row) => row.changePost?.post_name ?? '' },
  { key: 'originalJob', label: '原职务', text: (row) => row.originalJob?.job_name ?? '' },
  { key: 'changeJob', label: '异动后职务', text: (row) => row.changeJob?.job_name ?? '' },
  {
    key: 'originalCustomerContractCompany',
    label: '原合同公司',
    // The key names a nested record and not a text, so the cell needs this function to get at the
    // company's name.
    text: (row) => row.originalCustomerContractCompany?.company_name ?? '',
  },
  {
    key: 'changeCustomerContractCompany',
    label: '异动后合同公司',
    text: (row) => row.changeCustomerContractCompany?.company_name ?? '',
  },
  { key: 'abnormal_remarks', label: '异动备注', width: 200 },
  { key: 'approval_status', label: '异动审批', width: 130 },
  { key: 'abnormalStatus', label: '异动状态', text: ({ abnormalStatus }) => abnormalStatus?.title ?? '' },
]
