/*
 * Defines the lists of people who leave: the shape of a row, the query with its empty state, and
 * the search fields, filters and columns for three kinds of list. The keys of `searches` set these
 * kinds, and both `resignedFilters` and `resignedColumns` go by them. Columns are put together
 * from small groups further down, so that the lists can order them differently without repeating
 * them.
 */
import type { Id } from '@bridge'
import { ApprovalStatus } from '@/approval/open.ts'
import { choice, dates, dayOf, type Field, text, tree } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { besideDay, besideMarked, inSight, personColumn } from '../columns.ts'
import { anywhere, placeFilters, type PlaceQuery } from '../places.ts'

/** Somebody who leaves, has left, or was to. */
export interface Resigned {
  /**
   * Names the resignation, not the person; the dialogs in `questions.ts` go by `staff_id` instead.
   */
  staff_dimission_id: number
  staff_id: number
  real_name: string
  avatar: string
  mobile: string
  id_card: string
  depart_name: string
  post?: { post_name: string } | null
  job?: { job_name: string } | null
  employeeType?: { title: string } | null
  employeeStatus?: { title: string } | null
  entry_time: string
  si_ling: string
  dimission_time: string
  /** 1: he is gone by himself on that day. */
  is_auto: Id
  dimission_is_probation: Id
  /** 1: he isn't to come back. */
  is_black: Id
  dimission_reason_type_name: string
  dimission_reason_name: string
  remarks: string
  /** 1 once consent has been asked for. */
  approval_status: Id
  staff_approval_id: number
  approval_status_type: Id
  approval_status_name: string
  effective_status_name: string
  dimission_from: string
  social_security_end_date: string
  provident_fund_end_date: string
}

/**
 * Goes by `approval_status_type`, not by `approval_status`, which only says that consent was asked
 * for and would stay true after an answer.
 */
export const awaitsConsent = ({ approval_status_type }: Resigned) =>
  Number(approval_status_type) === ApprovalStatus.running

export interface DimissionListQuery extends PlaceQuery {
  search_value: string
  employee_type: Id
  entry_start_time: string
  entry_end_time: string
  dimission_start_time: string
  dimission_end_time: string
  dimission_reason: Id
  dimission_is_probation: string
  is_black: string
}
/**
 * Builds a new object on each call, so a list can change its query without touching the starting
 * state of another.
 */
export const allResigned = (): DimissionListQuery => ({
  ...anywhere(),
  search_value: '',
  employee_type: '',
  entry_start_time: '',
  entry_end_time: '',
  dimission_start_time: '',
  dimission_end_time: '',
  dimission_reason: '',
  dimission_is_probation: '',
  is_black: '',
})

/**
 * The values are text because `is_black` and `dimission_is_probation` are strings in the query,
 * while the rows hold them as ids.
 */
const YES_NO = [
  { value: '1', label: '是' },
  { value: '0', label: '否' },
]
const name = text<DimissionListQuery>('search_value', '姓名/手机号')
/** Whether somebody isn't to come back interests only of those who left. */
export const searches = {
  waiting: [name],
  departed: [name, choice<DimissionListQuery>('is_black', '是否离职黑名单', YES_NO)],
  records: [name],
}
/**
 * Taken from the keys above, so a further kind won't pass the type check until `resignedColumns`
 * has an entry for it.
 */
export type ResignedKind = keyof typeof searches

export function resignedFilters(options: HrOptions, kind: ResignedKind): Field<DimissionListQuery>[] {
  // Only the label differs: for those who left it is the day they went, otherwise the expected
  // one. Both fill the same `dimission_start_time` and `dimission_end_time`.
  const expected = kind === 'departed' ? '离职日期' : '预计离职日期'
  return [
    ...placeFilters<DimissionListQuery>(options),
    choice('employee_type', '员工性质', options.dictionary('员工类型')),
    dates('entry_start_time', '入职日期', { until: 'entry_end_time' }),
    dates('dimission_start_time', expected, { until: 'dimission_end_time' }),
    tree('dimission_reason', '离职原因', options.reasons('离职原因')),
    ...(kind === 'departed'
      ? [choice<DimissionListQuery>('dimission_is_probation', '是否试用期离职', YES_NO)]
      : []),
  ]
}

const person: Column<Resigned>[] = [
  { ...personColumn('姓名'), extra: besideMarked },
  { key: 'mobile', label: '手机号' },
]
/**
 * Post, job, type and status may be null or absent in a row, so the columns that read them fall
 * back to an empty cell.
 */
const place: Column<Resigned>[] = [
  { key: 'depart_name', label: '部门' },
  { key: 'post', label: '岗位', text: ({ post }) => post?.post_name ?? '' },
]
const job: Column<Resigned> = { key: 'job', label: '职务', text: (row) => row.job?.job_name ?? '' }
const type: Column<Resigned>[] = [
  { key: 'employeeType', label: '员工类型', text: (row) => row.employeeType?.title ?? '' },
  { key: 'employeeStatus', label: '员工状态', text: (row) => row.employeeStatus?.title ?? '' },
]
const entry: Column<Resigned> = { key: 'entry_time', label: '入职日期' }
const length: Column<Resigned> = { key: 'si_ling', label: '司龄' }
const reason: Column<Resigned>[] = [
  { key: 'dimission_reason_type_name', label: '离职类型' },
  { key: 'dimission_reason_name', label: '离职原因' },
]
/**
 * The lists word the social security column differently, so its label is passed in; the housing
 * fund column reads the same in both.
 */
const ends = (social: string): Column<Resigned>[] => [
  {
    key: 'social_security_end_date',
    label: social,
    text: (row) => dayOf(row.social_security_end_date),
  },
  {
    key: 'provident_fund_end_date',
    label: '公积金停办时间',
    text: (row) => dayOf(row.provident_fund_end_date),
  },
]

/**
 * Serves `waiting` and `records` as one and the same array, so a change here shows in both, and
 * neither may alter it in place.
 */
const ofResignations: Column<Resigned>[] = [
  ...person,
  ...place,
  entry,
  { key: 'dimission_time', label: '离职日期', extra: besideDay, ...inSight },
  { key: 'approval_status', label: '离职审批', width: 130 },
  { key: 'approval_status_name', label: '审批状态', width: 100 },
  ...reason,
  length,
  job,
  ...type,
  { key: 'remarks', label: '离职备注', width: 200 },
  { key: 'effective_status_name', label: '生效状态' },
  { key: 'dimission_from', label: '离职来源' },
  ...ends('社保停办日期'),
]
/**
 * Those who left get an order of their own, with the id number and whether they went during
 * probation, but without the approval, effect and source columns.
 */
export const resignedColumns: Record<ResignedKind, Column<Resigned>[]> = {
  waiting: ofResignations,
  departed: [
    ...person,
    { key: 'id_card', label: '身份证号' },
    ...place,
    job,
    ...type,
    entry,
    length,
    { key: 'dimission_time', label: '离职日期', ...inSight },
    {
      key: 'dimission_is_probation',
      label: '是否试用期离职',
      // Whatever isn't 1 reads as no, also a value that is missing.
      text: (row) => (Number(row.dimission_is_probation) === 1 ? '是' : '否'),
    },
    ...reason,
    { key: 'remarks', label: '离职备注', width: 200 },
    ...ends('社保停办时间'),
  ],
  records: ofResignations,
}
