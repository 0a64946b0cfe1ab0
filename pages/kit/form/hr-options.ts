import type { DictionaryEntry, HrLists } from '@/core/api/records.ts'
import { filter_dict } from '@/core/utils.ts'
import type { Option } from './fields.ts'
import { departmentTree } from './sources.ts'

/** Some replies carry a dictionary as a list of its own. */
const OWN_LISTS = {
  员工类型: 'employee_type_list',
  员工状态: 'employee_status_list',
  试用时间: 'probation_type_list',
  离职原因: 'dimission_reason_list',
  合同类型: 'contract_type_list',
  合同期限: 'contract_period_list',
  合同状态: 'contract_status_list',
} as const

/** Those of the dictionary 员工状态. */
export const StaffStatus = { probation: 52, regular: 53, leaving: 54, left: 55 } as const

const byId =
  <K extends string, N extends string>(id: K, name: N) =>
  (list: readonly (Record<K, number> & Record<N, string>)[] = []): Option[] =>
    list.map((entry) => ({ value: entry[id], label: entry[name] }))

/**
 * What personnel forms and filters choose from, whichever reply brought it.
 *
 *     const options = hrOptions(reply.data)
 *     tree('depart_id', '部门', options.departments)
 *     choice('employee_type', '员工类型', options.dictionary('员工类型'))
 *     tree('dimission_reason', '离职原因', options.reasons('离职原因'))
 */
export type HrOptions = ReturnType<typeof hrOptions>
export function hrOptions(lists: HrLists | undefined = {}) {
  const entriesOf = (title: string): DictionaryEntry[] =>
    lists[OWN_LISTS[title as keyof typeof OWN_LISTS]] ?? filter_dict(lists.dictionary_list, title)
  const choices = byId('dictionary_id', 'title')
  return {
    departments: departmentTree(lists.depart_list),
    posts: byId('post_id', 'post_name')(lists.post_list),
    jobs: byId('job_id', 'job_name')(lists.job_list),
    companies: byId(
      'customer_contract_company_id',
      'company_name',
    )(lists.contract_company_list ?? lists.contract_list),
    /** `place` is where it stands among the dictionaries, for replies that call it otherwise. */
    dictionary(title: string, place = -1) {
      const entries = entriesOf(title)
      const found = entries.length ? entries : (lists.dictionary_list?.[place]?.dictionary ?? [])
      return choices(found.filter((entry) => !entry.parent_id))
    },
    /** A dictionary with what newcomers are not offered, too. */
    whole: (title: string) => choices(filter_dict(lists.dictionary_list, title)),
    /** Reasons below what they are for, which can't be chosen itself. */
    reasons(title: string): Option[] {
      const entries = entriesOf(title)
      return entries
        .filter((entry) => !entry.parent_id)
        .map(({ dictionary_id: value, title: label, dictionary: within }) => ({
          value,
          label,
          disabled: true,
          children: choices(within ?? entries.filter((entry) => entry.parent_id === value)),
        }))
    },
  }
}
