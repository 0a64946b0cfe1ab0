/*
 * Supplies what narrows employees to where they work: options derived from one reply, an empty
 * query, and a filter field for each of its keys.
 */
import type { Id } from '@bridge'
import { computed } from 'vue'
import { fetchStaffDropDown } from '@/core/api/account.ts'
import { choice, type Field, trees } from '@/kit/form/fields.ts'
import { type HrOptions, hrOptions } from '@/kit/form/hr-options.ts'
import { useRecord } from '@/kit/form/record.ts'

/** What the lists and forms of the department choose from. */
export function usePlaces() {
  const lists = useRecord('all', () => fetchStaffDropDown({ method: 1 }))
  // Being computed, the options follow the data when a reload replaces it.
  return { options: computed(() => hrOptions(lists.data)), reload: lists.reload }
}

/** How lists of employees are narrowed to where people work. */
export interface PlaceQuery {
  customer_contract_company_id: Id
  depart_id: number[]
  post_id: Id
  job_id: Id
}
/**
 * A function, so that each caller gets a `depart_id` array of its own instead of sharing one.
 */
export const anywhere = (): PlaceQuery => ({
  customer_contract_company_id: '',
  depart_id: [],
  post_id: '',
  job_id: '',
})
export const placeFilters = <Q extends PlaceQuery>(options: HrOptions): Field<Q>[] => [
  choice<Q>('customer_contract_company_id', '合同公司', options.companies),
  trees<Q>('depart_id', '部门', options.departments),
  choice<Q>('post_id', '岗位', options.posts),
  choice<Q>('job_id', '职务', options.jobs),
]
