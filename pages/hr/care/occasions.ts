import type { ServiceReply } from '@/core/http.ts'
import { choice, departments, type Field, text } from '@/kit/form/fields.ts'
import type { Column } from '@/kit/list/columns.ts'
import type { PageQuery } from '@/kit/list/list.ts'
import { inSight, personColumn } from '../columns.ts'
import {
  type CareStatistics,
  fetchBirthList,
  fetchBirthStatis,
  fetchEntryList,
  fetchEntryStatis,
} from './api.ts'

/** Somebody whose day comes. */
export interface CareListEntry {
  staff_id: number
  real_name: string
  avatar: string
  mobile: string
  depart_name: string
  post_name: string
  job_name: string
  birth: string
  entry_time: string
  company_age_start_time_name: string
  /** How many days are left, or how the service says it. */
  left_days: number | string
}

export interface CareListQuery {
  search_value: string
  /** "week", "month", or within how many days. */
  expire_days: string | number
  birth_month: string
  depart_id: number[]
}
export const allCareEntries = (): CareListQuery => ({
  search_value: '',
  expire_days: 0,
  birth_month: '',
  depart_id: [],
})
export const careSearch = [text<CareListQuery>('search_value', '姓名/手机号码')]

/** What people are greeted for. */
export interface Occasion {
  /** The service's number for it. */
  care_type: 1 | 2
  day: string
  greeting: string
  log: string
  empty: string
  load(
    query: CareListQuery & PageQuery,
  ): Promise<ServiceReply<{ list: { data: CareListEntry[]; total: number } }>>
  count(): Promise<ServiceReply<CareStatistics>>
  columns: readonly Column<CareListEntry>[]
  more: readonly Field<CareListQuery>[]
  /** Where the words begin on the picture of a template, by its place in the list. */
  places: readonly string[]
}

const further = (day: string) => [
  departments<CareListQuery>('depart_id', '部门'),
  choice<CareListQuery>(
    'expire_days',
    '选择天数',
    [
      { value: 'week', label: '本周' },
      { value: 'month', label: '本月' },
      ...[7, 15, 30, 60].map((days) => ({ value: String(days), label: `${days}天内${day}` })),
    ],
    { placeholder: '请选择天数', typed: true },
  ),
]
const MONTHS = Array.from({ length: 12 }, (_, at) => ({ value: String(at + 1), label: `${at + 1}月` }))

/** Whose day it is, and how far away, is in view in every window. */
const person: Column<CareListEntry>[] = [
  personColumn('员工姓名'),
  { key: 'mobile', label: '手机号' },
  { key: 'depart_name', label: '部门' },
  { key: 'post_name', label: '岗位' },
  { key: 'job_name', label: '职务' },
]

export const birthday: Occasion = {
  care_type: 1,
  day: '生日',
  greeting: '生日祝福',
  log: '生日发送记录',
  empty: '暂无员工登记生日',
  load: fetchBirthList,
  count: fetchBirthStatis,
  columns: [
    ...person,
    { key: 'birth', label: '生日', fixed: 'right' },
    { key: 'left_days', label: '距离生日还有', ...inSight },
  ],
  more: [...further('生日'), choice('birth_month', '选择月份', MONTHS, { placeholder: '请选择月份' })],
  places: ['56%', '16%', '36%'],
}
export const anniversary: Occasion = {
  care_type: 2,
  day: '周年',
  greeting: '入职周年祝福',
  log: '入职周年发送记录',
  empty: '暂无员工登记入职日期',
  load: fetchEntryList,
  count: fetchEntryStatis,
  columns: [
    ...person,
    { key: 'entry_time', label: '入职日期' },
    { key: 'company_age_start_time_name', label: '司龄', fixed: 'right' },
    { key: 'left_days', label: '距离还有多少天', ...inSight },
  ],
  more: further('周年'),
  places: ['56%', '16%', '40%'],
}
