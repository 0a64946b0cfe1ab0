/*
 * Sets up two kinds of records, jobs and contract companies, gives companies a first stock of
 * both, and gathers the functions that make the lists to choose from. `dropDown` runs just those
 * asked for, with the person who asks, and puts their results under the same names. Jobs and
 * contract companies are read from their tables at each call, so one added meanwhile is in the
 * next reply.
 */
import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { must } from '../input.ts'
import { dictionaries, dictionary, withReasons } from './dictionaries.ts'
import { records } from './records.ts'

type Company = Pick<Member, 'staff_id' | 'customer_id'>

/**
 * The lists that forms and filters choose from, under the names that replies carry them by:
 *
 *     get('desktop/hr.StaffEmployee/add', {}, (me) => options.dropDown(me, 'depart_list', 'post_list', 'dictionary_list'))
 */
export function openOptions(house: Pick<House, 'service' | 'people'>) {
  const { service, people } = house
  const jobs = records(house, 'jobs', {
    id: 'job_id',
    fields: { job_name: must('请输入职务名称') },
    order: 'job_name',
  })
  /** The companies that sign contracts with the people; the first is the usual one. */
  const contractCompanies = records(house, 'contract_companies', {
    id: 'customer_contract_company_id',
    fields: { company_name: must('请输入合同公司名称') },
    search: ['company_name'],
    order: 'id',
  })
  service.steps('options', [
    () =>
      people.companies().forEach(({ customer_id, customer_name }) => {
        // No employee stands behind these records. The 0 passes because neither kind has a
        // `staff_id` field or `own`, so `add` looks nobody up.
        const company = { customer_id, staff_id: 0 }
        // Lists go by `id`, so what is added first for a company stays at the head of its list.
        contractCompanies.add(company, { company_name: customer_name })
        // The order here has no effect on lists, which go by `job_name`.
        for (const job_name of ['专员', '主管', '经理', '总监', '总经理']) jobs.add(company, { job_name })
      }),
  ])

  const lists = {
    depart_list: ({ customer_id }: Company) =>
      people.departments(customer_id).map(({ depart_id, parent_id, depart_name }) => ({
        depart_id,
        parent_id,
        depart_name,
        type: 'depart',
      })),
    post_list: ({ customer_id }: Company) => people.posts(customer_id),
    job_list: (me: Company) => jobs.all(me).map(({ job_id, job_name }) => ({ job_id, job_name })),
    contract_company_list: (me: Company) =>
      contractCompanies.all(me).map(({ customer_contract_company_id: id, company_name }) => ({
        id,
        customer_contract_company_id: id,
        company_name,
      })),
    dictionary_list: dictionaries,
    employee_type_list: () => dictionary('员工类型'),
    employee_status_list: () => dictionary('员工状态'),
    probation_type_list: () => dictionary('试用时间'),
    dimission_reason_list: () => withReasons('离职原因'),
    contract_type_list: () => dictionary('合同类型'),
    contract_period_list: () => dictionary('合同期限'),
    contract_status_list: () => dictionary('合同状态'),
  }
  type Lists = typeof lists

  // `dropDown(me, 'job_list')` gives `{ job_list: [...] }`. `Object.fromEntries` forgets which
  // names it was given, so the cast brings back the type of each list.
  const dropDown = <P extends keyof Lists>(me: Company, ...parts: P[]) =>
    Object.fromEntries(parts.map((part) => [part, lists[part](me)])) as {
      [part in P]: ReturnType<Lists[part]>
    }
  return {
    contractCompanies,
    jobs,
    dropDown,
    /** What forms about somebody's place choose from. */
    places: (me: Company) =>
      dropDown(me, 'depart_list', 'post_list', 'job_list', 'contract_company_list', 'dictionary_list'),
  }
}
export type Options = ReturnType<typeof openOptions>
