/*
 * Registers the handlers that show contracts: people whose contract holds, people without one, a
 * log of every contract with its export to a workbook, and the counts for each department. The
 * first and the log share one query shape, which `where` turns into a filter for the store;
 * `records` adapts that filter for the log and the export, and `rows` adds what the employee files
 * and open requests say. The list of people without a contract and the counts go straight to SQL
 * instead, and both join staff to contracts through `WITH_PRESENT`. `HOLDS` decides throughout
 * which contracts count as being in force. `COLUMNS` at the end lays out the exported sheet.
 */
import type { InferOutput, ObjectSchema } from 'valibot'
import type { Member } from '../../frame.ts'
import { DAY, DEPARTMENTS, PEOPLE } from '../../ground/news.ts'
import { pagesOf } from '../../ground/bit-by-bit.ts'
import { madeOf } from '../../ground/edited-sheets.ts'
import { employeeQuery } from '../../ground/employees.ts'
import { type PagedRows, paging } from '../../ground/pages.ts'
import { sheetOf, SYSTEM_NUMBER, writeBook } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { ids, orDate, orNum } from '../../input.ts'
import { LEFT, ON_THE_JOB } from '../../people/directory.ts'
import type { JobChanges } from '../changes/job-changes.ts'
import { ContractState } from './contract-days.ts'
import { type Contracts, PRESENT, SHEET, TOLD } from './contracts.ts'
import { addDays } from '../../ground/days.ts'
import { documentNumber } from '../employees/id-documents.ts'
import type { Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'
import type { Resignations } from '../leaving/resignations.ts'
import { SOON } from '../roster/roster-counts.ts'

/**
 * A contract that is signed but has not begun counts as having one. The states are joined into SQL
 * text as they stand, and neither may be 0, because `without` uses 0 for somebody who has no
 * contract at all.
 */
const HOLDS = [ContractState.running, ContractState.notBegun]

/**
 * Everybody with the contract by which it is told whether he has one. Each `+` leaves SQLite no other way than to look
 * it up by its owner: among thousands of people anything else takes seconds.
 */
const WITH_PRESENT = `staff s LEFT JOIN contracts c
  ON c.customer_id = s.customer_id AND c.staff_id = +s.staff_id AND +c.is_present = 1`

/**
 * These names are used three times over: as column aliases in the SQL of `situation`, as the zeros
 * of an empty department, and as the keys added up the tree. A new count has to appear in all of
 * them.
 */
const COUNTS = ['employees_num', 'signed_num', 'unsigned_num', 'about_to_end_num'] as const

/** Who has a contract, who hasn't, and how many they are in each department. */
export function contractLists(
  house: House,
  {
    employees,
    contracts,
    jobChanges,
    resignations,
    known,
  }: {
    employees: Employees
    contracts: Contracts
    jobChanges: JobChanges
    resignations: Resignations
    known: PeopleKnown
  },
) {
  const { service, people, options, approvals, files } = house
  const { db, clock } = service
  const { get, post } = service.for('contract_manage')
  const call = (name: string) => `desktop/hr.StaffContract/${name}`

  /** Nothing is done to many at once while others decide on one of them. */
  function requests(me: Member, rows: readonly { staff_id: number }[]) {
    const staff_id = rows.map((row) => row.staff_id)
    // Resignations are narrowed to the open ones by the store, job changes only after they are
    // read.
    const asked = [
      ...resignations.store.all(me, { staff_id, state: 'asked' }),
      ...jobChanges.store.all(me, { staff_id }).filter(({ state }) => state === 'asked'),
    ]
    // A later entry replaces an earlier one with the same key, so if somebody has both an open
    // resignation and an open job change, the approval of the job change is the one shown.
    const of = new Map(asked.map((one) => [one.staff_id, approvals.store.get(one.staff_approval_id)]))
    return (staff_id: number) => {
      const request = of.get(staff_id)
      const { staff_approval_id, approval_status } = request ?? {}
      // The two statuses differ: the outer one is 1 or 0 for whether an approval was found, the
      // inner one is the state of that approval itself.
      return {
        approval_status: Number(request !== undefined),
        staffApproval: request ? { staff_approval_id, approval_status } : null,
      }
    }
  }
  // The choice comes as a path and only its last step is compared, so [11, 1101] finds everybody
  // who has 1101 among his work cities, whether stored as text or as a number. With no city chosen
  // the result is falsy instead of an array; a city where nobody works gives an empty array, which
  // is truthy. Callers tell "do not narrow" from "nobody" by this.
  const worksIn = (me: Member, city: number[]) =>
    city.length
      ? db
          .prepare<[number, number], number>(
            `SELECT staff_id FROM employee_files f WHERE customer_id = ?
               AND EXISTS (SELECT 1 FROM json_each(f.data, '$.work_city_ids') WHERE CAST(value AS INTEGER) = ?)`,
          )
          .pluck()
          .all(me.customer_id, city.at(-1)!)
      : ('' as const)
  const filters = (me: Member) =>
    options.dropDown(
      me,
      'depart_list',
      'post_list',
      'contract_company_list',
      'employee_type_list',
      'employee_status_list',
      'contract_type_list',
    )

  // The dates arrive as loose pairs of ends; `where` gathers each pair into one range under the
  // name of the contract's own field.
  const query = {
    ...contracts.store.query,
    city_id: ids,
    contract_sign_times: orNum(),
    start_date_from: orDate,
    start_date_to: orDate,
    end_date_from: orDate,
    end_date_to: orDate,
    sign_date_start: orDate,
    sign_date_end: orDate,
  }
  type Query = InferOutput<ObjectSchema<typeof query, undefined>>
  /** Whoever looks for a contract may type a part of its number. */
  const numbersLike = (me: Member, wanted: Query['contract_no']) =>
    wanted && typeof wanted === 'string'
      ? db
          .prepare<[number, string], string>(
            'SELECT DISTINCT contract_no FROM contracts WHERE customer_id = ? AND instr(lower(contract_no), lower(?))',
          )
          .pluck()
          .all(me.customer_id, wanted.trim())
      : wanted
  // What is worked out comes after the spread, so it replaces what was typed: a typed " ht-0 "
  // becomes the list of whole numbers containing "ht-0" in either case, such as HT-01 and HT-02.
  // The city and the number of signings are taken out first because they are passed on under other
  // names, and 0 signings is treated like none given.
  const where = (me: Member, { city_id, contract_sign_times, ...wanted }: Query) => ({
    ...wanted,
    contract_no: numbersLike(me, wanted.contract_no),
    staff_id: worksIn(me, city_id),
    num: contract_sign_times || ('' as const),
    start_date: { from: wanted.start_date_from, to: wanted.start_date_to },
    end_date: { from: wanted.end_date_from, to: wanted.end_date_to },
    contract_signing_date: { from: wanted.sign_date_start, to: wanted.sign_date_end },
  })
  type Contract = ReturnType<typeof contracts.store.one>
  /** With what the files of the employees say. */
  function rows(me: Member, found: Contract[]) {
    const named = contracts.named(me)
    const requestOf = requests(me, found)
    // The files are fetched once for all the contracts found and looked up by owner, instead of
    // one query for each row.
    const known = new Map(
      employees.files
        .all(me, { staff_id: found.map((one) => one.staff_id) })
        .map((one) => [one.staff_id, one]),
    )
    return found.map((contract) => {
      const file = known.get(contract.staff_id)
      // Somebody without a file still gets a row: the mobile number then comes from the contract
      // and the rest stays empty.
      const { id_card = '', mobile = contract.mobile, work_city_cns = [] } = file ?? {}
      // The names run from province to city to area, and a path that stops early leaves the later
      // ones empty.
      const [work_province_cn = '', work_city_cn = '', work_area_cn = ''] = work_city_cns
      // Order matters here: the mobile number of the file has to come after the named contract, or
      // the one written in the contract would win.
      return {
        ...named(contract),
        ...requestOf(contract.staff_id),
        ...{ id_card, mobile, work_province_cn, work_city_cn, work_area_cn },
      }
    })
  }
  const senders = (me: Member) =>
    db
      .prepare<[number], number>('SELECT DISTINCT admin_user_id FROM contracts WHERE customer_id = ?')
      .pluck()
      .all(me.customer_id)
      .flatMap((admin_user_id) => {
        const name = people.staff(admin_user_id)?.real_name
        // An id that no longer leads to a name is dropped from the choices, since `flatMap` adds
        // nothing for an empty array.
        return name ? { id: admin_user_id, admin_user_id, name } : []
      })

  const signed = post(call('list'), query, (me, { employee_status, ...wanted }) => {
    // The fixed conditions follow the filter, so a contract status sent by the caller cannot widen
    // this list. Unless statuses of employees are chosen, only those on the job are shown.
    const { data, ...page } = contracts.store.list(me, {
      ...where(me, { ...wanted, employee_status }),
      is_present: PRESENT,
      contract_status: HOLDS,
      employee_status: employee_status.length ? employee_status : ON_THE_JOB,
    })
    return { list: { ...page, data: rows(me, data) }, admin_user_list: senders(me), ...filters(me) }
  })

  // Narrows the states asked for to the expired one. With no state given it yields expired; with
  // only the running state given it yields an empty list. A single state and a list are handled
  // alike.
  const ended = (states: Query['contract_status']) =>
    [ContractState.expired].filter((state) => !states || [states].flat().includes(state))
  /** Every contract that was ever signed. A number of an identity card finds its owner as well. */
  function records(me: Member, wanted: Query) {
    const id_card = documentNumber(wanted.search_value)
    // If the text is no identity number, or nobody has that number, this stays empty and the
    // search goes on with the text as typed.
    const holders = id_card ? employees.files.all(me, { id_card }).map(({ staff_id }) => staff_id) : []
    // Spreading `false` or 0 adds nothing, so each condition below joins in only when it applies.
    // When an owner is found the search text is cleared, and the filter goes by his id instead.
    return {
      ...where(me, wanted),
      // Only what has ended can have been dealt with, or wait for it.
      ...(wanted.is_processed !== undefined && { contract_status: ended(wanted.contract_status) }),
      ...(holders.length && { search_value: '', staff_id: holders }),
    }
  }
  const signLog = get(call('contractSignLogList'), query, (me, wanted) => {
    // `records` must come second: it holds the matched contract numbers, which the raw text in
    // `wanted` would otherwise overwrite.
    const { data, ...page } = contracts.store.list(me, { ...wanted, ...records(me, wanted) })
    // Each template is offered once. If its contracts carry different names for it, `max` picks
    // the last in order: of "A" and "B" it gives "B".
    const templates = db
      .prepare<[number], { template_id: string; template_name: string }>(
        `SELECT template_id, max(data ->> 'template_name') AS template_name FROM contracts
         WHERE customer_id = ? AND template_id <> '' GROUP BY 1`,
      )
      .all(me.customer_id)
    return {
      list: { ...page, data: rows(me, data) },
      admin_user_list: senders(me),
      /** Who can mind the ends of contracts. */
      server_user_list: contracts
        .minders(me.customer_id)
        .map(({ staff_id: admin_user_id, real_name: name }) => ({ id: admin_user_id, admin_user_id, name })),
      contract_template_list: templates,
      ...options.dropDown(me, 'contract_status_list'),
      ...filters(me),
    }
  })
  get('desktop/excel.Excel/exportSignedContractData', query, (me, wanted) => {
    // The caller's paging is taken off because the export goes through all the pages, and
    // `pagesOf` supplies its own.
    const { page: _, page_size: __, limit: ___, ...all } = records(me, wanted)
    const name = '合同签订记录'
    async function* found() {
      // Each page is filled in by `rows` before the next is asked for, so the lookups of files and
      // requests stay the size of a page.
      for await (const some of pagesOf((page) => contracts.store.list(me, { ...all, ...page })))
        yield rows(me, some)
    }
    type Row = ReturnType<typeof rows>[number]
    // These columns are titled with the bare field names, unlike those of `COLUMNS`, and each name
    // must be a key of what `rows` returns.
    const fields = ([...TOLD, 'real_name', 'mobile'] as const).map((title) => ({
      title,
      value: (row: Row) => row[title],
    }))
    const id = { title: SYSTEM_NUMBER, value: (row: Row) => row.staff_contract_id }
    // The readable columns appear as they are and once more inside `madeOf`, which folds them with
    // the bare fields and the id into one further column. The fields and the id reach the sheet
    // only through that column.
    const columns = [...COLUMNS, madeOf([...COLUMNS, ...fields, id])]
    // A generator can be read only once, so `found()` is called inside the callback that writes
    // the book.
    return files.made(me, () => writeBook(name, [sheetOf({ name, columns, rows: found() })]))
  })

  /** Those who work here without a contract that holds; perhaps only those who once had one, or never. */
  function without({ customer_id }: Member, situation: number, company: number) {
    // Situation 1 keeps those with no present contract, 2 those whose present contract no longer
    // holds, and any other number keeps both. Asking for a company leaves out everybody without a
    // contract row, since his company is NULL.
    const last = [
      ...(situation === 1 ? ['c.id IS NULL'] : situation === 2 ? ['c.id IS NOT NULL'] : []),
      ...(company ? ['c.customer_contract_company_id = @company'] : []),
    ]
    // The `ifnull` is needed because NULL NOT IN (...) is itself NULL, which would drop exactly
    // the people who have no contract.
    return db
      .prepare<[object], number>(
        `SELECT s.staff_id FROM ${WITH_PRESENT}
         WHERE s.customer_id = @customer_id AND s.staff_status <> ${LEFT}
           AND ifnull(c.contract_status, 0) NOT IN (${HOLDS.join()})
           ${last.map((condition) => `AND ${condition}`).join(' ')}`,
      )
      .pluck()
      .all({ customer_id, company })
  }
  const unsigned = get(
    call('unsignedContractList'),
    {
      ...paging,
      ...employeeQuery,
      customer_contract_company_id: orNum(),
      city_id: ids,
      contract_sign_situation: orNum(),
    },
    (me, { customer_contract_company_id: company, city_id, contract_sign_situation, ...query }) => {
      employees.takeIn(me)
      const there = worksIn(me, city_id)
      const unsigned = without(me, contract_sign_situation, company)
      // The two sets of people are intersected before the store cuts its page, or pages would come
      // out short and the totals wrong. With [3, 5, 8] unsigned and [5, 9] in the city, only 5 is
      // listed.
      const { data, ...page } = employees.files.list(me, {
        ...query,
        staff_id: there ? unsigned.filter((one) => there.includes(one)) : unsigned,
      })
      const named = contracts.named(me)
      // Only the contracts of the people on this page are read. These are present contracts that
      // have stopped holding, as `without` has already left out the others.
      const last = new Map(
        contracts.store
          .all(me, { staff_id: data.map(({ staff_id }) => staff_id), is_present: 1 })
          .map((contract) => [contract.staff_id, named(contract)]),
      )
      const requestOf = requests(me, data)
      const row = (employee: (typeof data)[number]) => {
        const { staff_id, real_name, avatar, mobile, code, department, post, entry_time } = employee
        const { employeeType, employeeStatus, work_city_cns } = employee
        const [work_province_cn = '', work_city_cn = '', work_area_cn = ''] = work_city_cns
        const { job_id, job_name } = known.placeOf(me, employee)
        const lastContract = last.get(staff_id) ?? null
        const { start_date = '', end_date = '', contract_signing_date = '' } = lastContract ?? {}
        // The situation uses the same numbers as the filter: 2 for somebody who has a contract on
        // record, 1 for somebody with none.
        return {
          ...{ staff_id, real_name, avatar, mobile, code, department, post, entry_time },
          ...{ employeeType, employeeStatus, work_province_cn, work_city_cn, work_area_cn },
          job: { job_id, job_name },
          lastContract,
          contract_sign_situation: lastContract ? 2 : 1,
          ...{ start_date, end_date, contract_signing_date },
          ...requestOf(staff_id),
        }
      }
      return { list: { ...page, data: data.map(row) } satisfies PagedRows<unknown>, ...filters(me) }
    },
  )

  type Counted = Record<(typeof COUNTS)[number] | 'depart_id', number>
  const situation = post(call('contractGeneralSituation'), {}, ({ customer_id }) => {
    for (const kind of ['contracts', PEOPLE, DEPARTMENTS, DAY]) service.news.read(customer_id, kind)
    const end_date_start = clock.today()
    // Both ends belong to the window, as BETWEEN includes them: a contract ending today counts,
    // and so does one ending on the last day.
    const end_date_end = addDays(end_date_start, SOON)
    // Who is in no department belongs to the company itself, the uppermost.
    const [company] = people.departments(customer_id)
    // The status condition belongs to the join, not to WHERE. A person whose contract has expired
    // then keeps his row with an empty `c.id`, so he counts as an employee but not as signed: five
    // people, three with a contract that holds, give 5, 3 and 2. In WHERE it would remove him from
    // the count altogether.
    const counted = db
      .prepare<[object], Counted>(
        `SELECT iif(s.depart_id, s.depart_id, @company) AS depart_id, count(*) AS employees_num, count(c.id) AS signed_num,
           count(*) - count(c.id) AS unsigned_num,
           sum((SELECT count(*) FROM contracts e
                WHERE e.customer_id = s.customer_id AND e.staff_id = +s.staff_id AND +e.is_present > 0
                  AND +e.contract_status IN (${HOLDS.join()})
                  AND +e.end_date BETWEEN @end_date_start AND @end_date_end)) AS about_to_end_num
         FROM ${WITH_PRESENT} AND +c.contract_status IN (${HOLDS.join()})
         WHERE s.customer_id = @customer_id AND s.staff_status <> ${LEFT} GROUP BY 1`,
      )
      .all({ customer_id, end_date_start, end_date_end, company: company?.depart_id ?? 0 })
    // The zeros come before the spread, so a department in which nobody works directly still has
    // numbers to add to.
    const list = people.departments(customer_id).map(({ depart_id, parent_id, depart_name }) => ({
      ...{ depart_id, parent_id, depart_name },
      ...{ employees_num: 0, signed_num: 0, unsigned_num: 0, about_to_end_num: 0 },
      ...counted.find((one) => one.depart_id === depart_id),
    }))
    // Each counts those below it, which come after it.
    for (const one of list.toReversed()) {
      // Going backwards, a department is complete before it is added to the one above. With 2
      // people in A, 3 in B below it and 4 in C below B, B becomes 7 and then A 9. This relies on
      // parents standing before their children in the list. `toReversed` copies the array but not
      // its entries, so the sums show in `list`, which keeps its order.
      const above = list.find(({ depart_id }) => depart_id === one.parent_id)
      if (above) for (const name of COUNTS) above[name] += one[name]
    }
    return { end_date_start, end_date_end, list }
  })

  return { signed, signLog, unsigned, situation }
}

/**
 * A null here becomes an empty cell in the sheet.
 */
type Titled = { title: string } | null
/**
 * What a row must offer to be written with `COLUMNS`; the rows of the export have to fit it. Dates
 * are written as the text they already are, and any `contract_create_type` other than 0 reads as
 * 电子合同.
 */
interface Written {
  real_name: string
  mobile: string
  contract_no: string
  contractType: Titled
  contractPeriod: Titled
  contractStatus: Titled
  start_date: string
  end_date: string
  contract_signing_date: string
  customerContractCompany: { company_name: string }
  department: { depart_name: string }
  contract_dimission_date: string
  contract_create_type: number
  admin_name: string
  server_name: string
}
/** Those of `SHEET` can come back changed. */
export const COLUMNS: { title: string; value(row: Written): string; width?: number }[] = [
  { title: SHEET.real_name, value: (row) => row.real_name },
  { title: SHEET.mobile, value: (row) => row.mobile, width: 16 },
  { title: SHEET.contract_no, value: (row) => row.contract_no, width: 20 },
  { title: SHEET.contract_type, value: (row) => row.contractType?.title ?? '', width: 20 },
  { title: SHEET.contract_period, value: (row) => row.contractPeriod?.title ?? '' },
  { title: SHEET.start_date, value: (row) => row.start_date, width: 16 },
  { title: SHEET.end_date, value: (row) => row.end_date, width: 16 },
  { title: SHEET.contract_signing_date, value: (row) => row.contract_signing_date, width: 16 },
  { title: SHEET.company, value: (row) => row.customerContractCompany.company_name, width: 28 },
  { title: '合同状态', value: (row) => row.contractStatus?.title ?? '' },
  { title: SHEET.contract_dimission_date, value: (row) => row.contract_dimission_date, width: 16 },
  { title: '合同签订类型', value: (row) => (row.contract_create_type ? '电子合同' : '普通合同') },
  { title: '部门', value: (row) => row.department.depart_name, width: 18 },
  { title: '发起人', value: (row) => row.admin_name },
  { title: '负责人', value: (row) => row.server_name },
]
