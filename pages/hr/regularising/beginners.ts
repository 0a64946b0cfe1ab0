/*
 * Describes the list of people on probation: its rows, the query that narrows it, the fields that
 * fill in this query and the columns that show a row. Search and filter fields are keyed by the
 * properties of BeginnerQuery, so a renamed property has to change in both. Whether somebody is
 * settled is read from the wording of the status, not from a code.
 */
import type { Id } from '@bridge'
import { choice, dates, dayOf, type Field, text } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { besideDay, inSight, personColumn } from '../columns.ts'
import type { EmployeeKnown } from '../EmployeeHead.vue'
import { anywhere, placeFilters, type PlaceQuery } from '../places.ts'

/** Somebody on probation, and how far it is that he becomes a regular employee. */
export interface Beginner extends EmployeeKnown {
  staff_id: number
  avatar: string
  code: string
  /**
   * This, the post and the job may be null or missing, which the columns show as an empty cell.
   */
  department?: { depart_name: string } | null
  post?: { post_name: string } | null
  job?: { job_name: string } | null
  depart_id: Id
  post_id: Id
  job_id: Id
  employee_type_cn: string
  entry_time: string
  probation_type_cn: string
  /** The planned day, and the one that has been settled. */
  expect_to_formal_time: string
  to_formal_time: string
  regular_salary: string
  remarks: string
  /** 1: it comes by itself on its day. */
  is_auto: Id
  /** There once it has been dealt with. */
  staffFormal?: { approval_status: Id; effective_status_cn: string } | null
  staffApproval?: { staff_approval_id: number } | null
  si_ling: string
}
/** It has been dealt with, but hasn't come yet. */
export const isSettled = ({ staffFormal }: Beginner) => staffFormal?.effective_status_cn === '未生效'

/**
 * Each range of days takes two properties, one for its first day and one for its last.
 */
export interface BeginnerQuery extends PlaceQuery {
  search_value: string
  employee_type: Id
  probation_type: Id
  start_date: string
  end_date: string
  expect_to_formal_start_date: string
  expect_to_formal_end_date: string
}
/**
 * Makes a new object at each call, so that a form may change its query without touching the
 * starting values of another.
 */
export const allBeginners = (): BeginnerQuery => ({
  ...anywhere(),
  search_value: '',
  employee_type: '',
  probation_type: '',
  start_date: '',
  end_date: '',
  expect_to_formal_start_date: '',
  expect_to_formal_end_date: '',
})
export const beginnerSearch: Field<BeginnerQuery>[] = [text('search_value', '姓名/手机号')]
/**
 * A range field is keyed by its first day and names the property of its last day in `until`:
 * start_date goes with end_date.
 */
export const beginnerFilters = (options: HrOptions): Field<BeginnerQuery>[] => [
  ...placeFilters<BeginnerQuery>(options),
  choice('employee_type', '员工类型', options.dictionary('员工类型')),
  choice('probation_type', '试用期', options.dictionary('试用时间')),
  dates('start_date', '转正日期', { until: 'end_date' }),
  dates('expect_to_formal_start_date', '预计转正日期', { until: 'expect_to_formal_end_date' }),
]

/**
 * A column needs `text` where its value lies inside a nested record or has to be cut down to the
 * day; the others go by their key alone.
 */
export const beginnerColumns: Column<Beginner>[] = [
  personColumn('员工姓名'),
  { key: 'code', label: '工号' },
  { key: 'department', label: '部门', text: (row) => row.department?.depart_name ?? '' },
  { key: 'post', label: '岗位', text: (row) => row.post?.post_name ?? '' },
  { key: 'job', label: '职务', text: (row) => row.job?.job_name ?? '' },
  { key: 'employee_type_cn', label: '员工类型' },
  { key: 'entry_time', label: '入职日期', text: ({ entry_time }) => dayOf(entry_time) },
  { key: 'probation_type_cn', label: '试用期' },
  {
    key: 'expect_to_formal_time',
    label: '计划转正日期',
    ...inSight,
    text: (row) => dayOf(row.expect_to_formal_time),
  },
  { key: 'to_formal_time', label: '转正日期', extra: besideDay },
  { key: 'staffApproval', label: '转正审批状态', width: 130 },
  {
    key: 'staffFormal',
    label: '生效状态',
    // Empty until somebody has been dealt with, since staffFormal isn't there before.
    text: (row) => row.staffFormal?.effective_status_cn ?? '',
  },
  { key: 'si_ling', label: '司龄' },
]
