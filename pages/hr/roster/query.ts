/*
 * Describes what the roster can be filtered by: the empty query and the fields that fill it in. A
 * field writes to the query under its key, and a span of dates takes two keys, the first day under
 * the field's own and the last under until. mode, expire_birth_days, expire_retire_days and
 * is_retire belong to the query without having a field in these lists.
 */
import { choice, choices, dates, type Field, text, trees } from '@/kit/form/fields.ts'
import type { hrOptions } from '@/kit/form/hr-options.ts'

/** What the roster is narrowed to. */
export interface StaffListQuery {
  /** The kind of employees that a card stands for. */
  mode: string
  search_value: string
  customer_contract_company_id: number | ''
  /**
   * Several departments may be chosen, so the unset value is an empty list and not ''.
   */
  depart_id: number[]
  post_id: number | ''
  entry_start_time: string
  entry_end_time: string
  to_formal_start_time: string
  to_formal_end_time: string
  employee_type: number | ''
  employee_status: number[]
  sex: string
  education: number | ''
  id_card: string
  dimission_start_time: string
  dimission_end_time: string
  retire_start_time: string
  retire_end_time: string
  /** Whose birthday, or retirement, is within so many days. */
  expire_birth_days: number | ''
  expire_retire_days: number | ''
  is_retire: 1 | ''
}
/**
 * Makes a new object with new lists at each call, so that departments chosen in one query don't
 * turn up in another.
 */
export const everybody = (): StaffListQuery => ({
  mode: '',
  search_value: '',
  customer_contract_company_id: '',
  depart_id: [],
  post_id: '',
  entry_start_time: '',
  entry_end_time: '',
  to_formal_start_time: '',
  to_formal_end_time: '',
  employee_type: '',
  employee_status: [],
  sex: '',
  education: '',
  id_card: '',
  dimission_start_time: '',
  dimission_end_time: '',
  retire_start_time: '',
  retire_end_time: '',
  expire_birth_days: '',
  expire_retire_days: '',
  is_retire: '',
})

/**
 * The values are strings because sex is a string in the query.
 */
export const sexFilters = [
  { value: '1', label: '男' },
  { value: '2', label: '女' },
]

export const search: Field<StaffListQuery>[] = [text('search_value', '姓名/手机号/员工编号')]
export const furtherFilters = (options: ReturnType<typeof hrOptions>): Field<StaffListQuery>[] => [
  choice('customer_contract_company_id', '公司名称', options.companies),
  trees('depart_id', '部门', options.departments),
  choice('post_id', '岗位', options.posts),
  dates('entry_start_time', '入职时期', { until: 'entry_end_time' }),
  dates('to_formal_start_time', '转正时期', { until: 'to_formal_end_time' }),
  choice('employee_type', '员工类型', options.dictionary('员工类型')),
  choices('employee_status', '员工状态', options.whole('员工状态')),
  choice('sex', '性别', sexFilters),
  choice('education', '学历', options.dictionary('学历')),
  text('id_card', '身份证号'),
  dates('dimission_start_time', '离职日期', { until: 'dimission_end_time' }),
  dates('retire_start_time', '退休日期', { until: 'retire_end_time' }),
]
