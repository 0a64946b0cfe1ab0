import type { HrLists } from '@/core/api/records.ts'
import { choice, type Field, region, text, tree } from '@/kit/form/fields.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { SALARY_TYPES } from '../roster/employee.ts'

/** What somebody works as. Numbers are 0 where there is none. */
export interface Job {
  staff_id: number
  code: string
  customer_contract_company_id: number
  depart_id: number
  post_id: number
  /** Codes of province, city and district. */
  city_ids: number[]
  /** Their names, once they have been chosen anew. */
  city_cns: string[]
  work_location: string
  salary_type: number
  job_id: number
}

export function jobFields(lists: HrLists): Field<Job>[] {
  const { companies, departments, posts, jobs } = hrOptions(lists)
  return [
    text('code', '工号'),
    choice('customer_contract_company_id', '合同公司', companies),
    tree('depart_id', '部门', departments, { required: true }),
    choice('post_id', '岗位', posts),
    region('city_ids', '工作城市', { named: 'city_cns', placeholder: '请选择省市' }),
    text('work_location', '工作地点', { placeholder: '请输入详细地址' }),
    choice('salary_type', '计薪方式', SALARY_TYPES),
    choice('job_id', '职务', jobs),
  ]
}

type Place = 'work_province' | 'work_city' | 'work_area'
/** The record as the form needs it. Some cities have no districts. */
export const jobOf = (
  info: Omit<Job, 'city_ids' | 'city_cns'> &
    Partial<Record<Place, number | string> & Record<`${Place}_cn`, string>>,
): Job => ({
  ...info,
  city_ids: [info.work_province, info.work_city, info.work_area].map(Number).filter(Boolean),
  city_cns: [info.work_province_cn, info.work_city_cn, info.work_area_cn].flatMap((name) => name || []),
})
