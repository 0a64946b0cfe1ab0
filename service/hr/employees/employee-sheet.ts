import { pipe, transform } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { meantBy } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { orText } from '../../input.ts'
import { type EmployeeColumn, employeeColumns, type ToldEmployee } from './employee-columns.ts'
import type { EmployeeChanges } from './employees.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>
type Cell = readonly [title: string, schema: ReturnType<typeof cellSchema>, may?: 'may be missing']

/** Nobody comes without these. */
const NEEDED = ['real_name', 'mobile', 'depart_ame']

const cellSchema = ({ field, title, read }: Pick<EmployeeColumn, 'field' | 'title' | 'read'>) =>
  pipe(
    orText(),
    transform((text): ToldEmployee => {
      // Some write a dash where there is nothing to say.
      if (!/^[-–—/\s]*$/.test(text)) return read!(text.trim())
      // What is empty says nothing: somebody who comes back keeps what was known of him.
      return NEEDED.includes(field) ? refuse(`请填写${title}`) : {}
    }),
  )

/**
 * Employees in a workbook, under the titles of an exported roster:
 *
 *     const { rows } = await readSheet(file, employeeCells(house, me))
 *     for (const row of rows) employees.add(me, placesOf(house, me, toldIn(row)))
 */
export function employeeCells(house: House, me: Reader, only?: readonly string[]): Record<string, Cell> {
  const columns = employeeColumns(house, me).filter(
    ({ field, read }) => read && (!only || only.includes(field) || NEEDED.includes(field)),
  )
  return Object.fromEntries(
    columns.map((column): [string, Cell] => {
      const schema = cellSchema(column)
      return [
        column.field,
        NEEDED.includes(column.field) ? [column.title, schema] : [column.title, schema, 'may be missing'],
      ]
    }),
  )
}

/** All that the cells of a row say of somebody. */
export const toldIn = ({ row: _, ...cells }: object & { row?: number }) =>
  Object.assign({}, ...Object.values(cells)) as ToldEmployee & { real_name: string; mobile: string }

/** What is named, by its number. What nobody has heard of is refused, unless `add` is there to hear that it is new. */
export function placesOf<T extends ToldEmployee>(
  { people, options }: House,
  me: Reader,
  told: T,
  add?: (what: string, name: string) => void,
): Omit<T, 'depart_name' | 'post_name' | 'job_name' | 'company_name' | 'contract_company_name'> {
  const { depart_name, post_name, job_name, company_name, contract_company_name, ...rest } = told
  const { customer_id } = me
  const { jobs, contractCompanies } = options

  function numberOf(
    what: string,
    name: string | undefined,
    find: (name: string) => number | undefined,
    create: (name: string) => number,
  ) {
    if (!name) return undefined
    const known = find(name)
    if (known) return known
    if (!add) refuse(`${what}“${name}”不存在`)
    add(what, name)
    return create(name)
  }
  const department = (name?: string) =>
    numberOf(
      '部门',
      name,
      (name) =>
        (
          people.departmentNamed(customer_id, name) ??
          meantBy(people.departments(customer_id), 'depart_name', name)
        )?.depart_id,
      (depart_name) =>
        people.addDepartment({
          customer_id,
          parent_id: people.root(customer_id)!.depart_id,
          depart_name,
        }),
    )
  const post = (name?: string) =>
    numberOf(
      '岗位',
      name,
      (name) => meantBy(people.posts(customer_id), 'post_name', name)?.post_id,
      (name) => people.post(customer_id, name),
    )
  const job = (name?: string) =>
    numberOf(
      '职务',
      name,
      (name) => meantBy(jobs.all(me), 'job_name', name)?.job_id,
      (job_name) => jobs.add(me, { job_name }).job_id,
    )
  const company = (name?: string) =>
    numberOf(
      '合同公司',
      name,
      (name) => meantBy(contractCompanies.all(me), 'company_name', name)?.customer_contract_company_id,
      (company_name) => contractCompanies.add(me, { company_name }).customer_contract_company_id,
    )
  const places: EmployeeChanges = {
    depart_id: department(depart_name),
    post_id: post(post_name),
    job_id: job(job_name),
    customer_contract_company_id: company(company_name),
    contract_company_id: company(contract_company_name),
  }
  // Of what isn't named, nothing is known.
  return { ...rest, ...Object.fromEntries(Object.entries(places).filter(([, id]) => id)) }
}
