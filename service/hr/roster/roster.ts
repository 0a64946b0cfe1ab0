/*
 * Registers the `desktop/hr.Staff` endpoints with which personnel searches, exports, adds, edits,
 * moves and deletes employees. A list request goes through `where`, which turns the raw query into
 * one filter used both for the page on screen and for the exported sheet. On screen, `present`
 * turns stored codes into words, and `header` splits the available columns by what the company has
 * saved in its settings. Adding writes the employee first and then has him asked to register if
 * wanted, while deleting and moving run as jobs over those of the chosen ids that still exist.
 */
import { type InferOutput, object, type ObjectSchema, pick } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { pagesOf } from '../../ground/bit-by-bit.ts'
import { dictionary } from '../../ground/dictionaries.ts'
import { employeeQuery } from '../../ground/employees.ts'
import { paging } from '../../ground/pages.ts'
import { writeSheet } from '../../ground/workbooks.ts'
import { mobileNumber, mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, num, orDate, orNum, orText } from '../../input.ts'
import { FULL_TIME, ON_THE_JOB, PROBATION } from '../../people/directory.ts'
import type { Candidates } from '../entry/candidates.ts'
import { asSent, fileChange } from '../file/file-change.ts'
import type { JobChanges } from '../changes/job-changes.ts'
import type { CustomFields } from '../registration/custom-fields.ts'
import { employeeColumns, type Value } from '../employees/employee-columns.ts'
import { furtherFields, storedFields } from '../employees/employee-fields.ts'
import type { Employee, EmployeeChanges, Employees } from '../employees/employees.ts'
import { documentNumber, IdDocument } from '../employees/id-documents.ts'
import { staying } from '../leaving/resignations.ts'
import type { PersonnelSettings } from '../settings.ts'
import { rosterCounts } from './roster-counts.ts'

/** Columns beside those that every roster has, which a company can add. */
const FURTHER =
  'si_ling to_formal_time name_used_before english_name birth age marriage bred nation face census_register ' +
  'first_working_time working_years education school customer_contract_company_id contract_start_time ' +
  'contract_end_time contract_type dimission_time'
/**
 * Titles here win over that of the employee column with the same field. A field of `FURTHER`
 * without an entry, such as `nation`, takes the column's title, so `employeeColumns` must contain
 * it or `header` fails.
 */
const TITLES: Record<string, string> = {
  birth: '生日',
  customer_contract_company_id: '合同公司',
  contract_start_time: '现合同开始时间',
  contract_end_time: '现合同结束时间',
  contract_type: '合同类型',
  census_register: '户籍性质',
}

/**
 * The `_start_time` and `_end_time` pairs become `from` and `to` of a range in `where`. There
 * `expire_birth_days`, `expire_retire_days` and `is_retire` choose a card instead of being passed
 * on.
 */
const rosterQuery = {
  ...employeeQuery,
  customer_contract_company_id: orNum(),
  sex: orNum(),
  education: orNum(),
  id_card: orText(),
  to_formal_start_time: orDate,
  to_formal_end_time: orDate,
  dimission_start_time: orDate,
  dimission_end_time: orDate,
  retire_start_time: orDate,
  retire_end_time: orDate,
  expire_birth_days: orNum(),
  expire_retire_days: orNum(),
  is_retire: orNum(),
}
type Query = InferOutput<ObjectSchema<typeof rosterQuery, undefined>>

/**
 * Adding and editing both spread these fields, so a change here alters what either accepts. Those
 * named in `pick` keep the checks they have in `storedFields`.
 */
const job = {
  ...pick(object(storedFields), [
    'id_card_type',
    'id_card',
    'sex',
    'customer_contract_company_id',
    'job_id',
    'salary_type',
    'work_location',
  ]).entries,
  entry_time: orDate,
  depart_id: orNum(),
  post_id: orNum(),
}

/** The number of a document says nothing without its kind. */
const withDocument = (fields: string[]) =>
  fields.includes('id_card_type')
    ? fields
    : fields.flatMap((field) => (field === 'id_card' ? ['id_card_type', field] : field))

/** The list of everybody, and what is done to people from there. */
export function roster(
  house: House,
  {
    employees,
    candidates,
    jobChanges,
    customFields,
    settings,
  }: {
    employees: Employees
    candidates: Candidates
    jobChanges: JobChanges
    customFields: CustomFields
    settings: PersonnelSettings
  },
) {
  const { service, options, files, jobs } = house
  const { get, post } = service.for('staff_roster')

  /** What the cards count among the employees of today. */
  const counts = rosterCounts(house)

  // Builds the filter for `employees.files.list`. If several cards are asked for at once, only the
  // first counts: birthdays, then those about to retire, then the retired. With
  // `expire_birth_days` 7 and `is_retire` 1, the filter holds the birthdays alone.
  function where(me: Member, query: Query) {
    const { employee_status, expire_birth_days, expire_retire_days, is_retire, ...wanted } = query
    // Whoever searches by leaving date looks for people who are gone, so either date lifts the
    // usual limit to `ON_THE_JOB`.
    const left = wanted.dimission_start_time || wanted.dimission_end_time
    // A `sex` of 1 stays 1, while 0 is passed on as an empty string.
    const or = (value: number) => value || ''
    const { customer_id } = me
    /** Whom a card counts. */
    const counted = expire_birth_days
      ? counts.birthdays(customer_id, expire_birth_days)
      : expire_retire_days
        ? counts.retiring(customer_id, expire_retire_days)
        : is_retire
          ? counts.retired(customer_id)
          : undefined
    // The named keys follow `...wanted` because they replace its raw values. `staff_id` is added
    // only when a card was asked for; otherwise the filter has no such key at all.
    return {
      ...wanted,
      employee_status: employee_status.length || left ? employee_status : ON_THE_JOB,
      id_card: documentNumber(wanted.id_card),
      sex: or(wanted.sex),
      education: or(wanted.education),
      customer_contract_company_id: or(wanted.customer_contract_company_id),
      to_formal_time: { from: wanted.to_formal_start_time, to: wanted.to_formal_end_time },
      dimission_time: { from: wanted.dimission_start_time, to: wanted.dimission_end_time },
      retire_time: { from: wanted.retire_start_time, to: wanted.retire_end_time },
      ...(counted && { staff_id: counted }),
    } as const
  }

  /** Clients learn of these together with the company's own. */
  const further = (me: Member) =>
    employeeColumns(house, me).flatMap((one) => (one.isFurther ? { ...one, type: 'input' } : []))

  // Gives the columns beyond the fixed ones in two parts: those the company has chosen and those
  // it can still add.
  function header(me: Member) {
    const columns = employeeColumns(house, me)
    const further = columns.filter(({ field, isFurther }) => isFurther || field in furtherFields)
    const entries = [...FURTHER.split(' '), ...further.map(({ field }) => field)].map((field) => ({
      field,
      title: TITLES[field] ?? columns.find((one) => one.field === field)!.title,
    }))
    const chosen = settings.get<string[]>(me.customer_id, 'roster header', [])
    // The first part follows the saved order, and a saved field that no longer exists drops out
    // silently. If `age` and an unknown field were saved, `customer_header` holds `age` alone and
    // `add_header` everything but `age`.
    return {
      customer_header: chosen.flatMap((field) => entries.find((entry) => entry.field === field) ?? []),
      add_header: entries.filter(({ field }) => !chosen.includes(field)),
    }
  }

  /** Codes in words, but for the two that clients look up themselves. */
  function present(me: Member) {
    // Columns and loans are fetched once here; the function returned below then runs for each
    // employee of the page without fetching them again.
    const columns = employeeColumns(house, me)
    const lent = jobChanges.lent(me)
    return (one: Employee) => {
      const shown = Object.fromEntries(columns.map(({ field, value }) => [field, value(one)])) as Partial<
        Record<keyof Employee, Value>
      >
      const { staff_id, avatar, sex, marriage, bred, contract_start_time, contract_end_time } = one
      // Later keys replace earlier ones, so the order matters: the stored codes and dates override
      // what `shown` has for them, and `depart_id` and `post_id` carry names instead of ids.
      // Whoever is not lent gets `transfer_status` 0.
      return {
        ...shown,
        staff_id,
        avatar,
        sex,
        marriage,
        bred,
        contract_start_time,
        contract_end_time,
        depart_id: one.depart_name,
        post_id: one.post_name,
        ...(lent.get(staff_id) ?? { transfer_status: 0 }),
      }
    }
  }

  // With `is_export` set, this answers with a sheet of all who match and ignores the requested
  // page; otherwise it gives one page and what the client needs to draw the table.
  const list = post(
    'desktop/hr.Staff/list',
    { ...paging, ...rosterQuery, is_export: orNum(), field: orText() },
    (me, { page, page_size, limit, is_export, field, ...query }) => {
      employees.takeIn(me)
      const wanted = where(me, query)
      if (is_export) {
        const known = [...employeeColumns(house, me), ...customFields.columns(me)]
        // Columns come in the order asked for, and unknown names are skipped. `real_name,id_card`
        // becomes `real_name`, `id_card_type`, `id_card`, since `withDocument` puts the kind
        // before the number unless it was asked for too.
        const columns = withDocument(field.split(',')).flatMap(
          (name) => known.find((one) => one.field === name) ?? [],
        )
        // Also reached with an empty `field`, which splits into a single empty name rather than
        // into nothing.
        if (!columns.length) refuse('请选择要导出的字段')
        return files.made(me, async () => {
          // Whoever comes or goes meanwhile moves others to the next page.
          const rows = new Map<number, Value[]>()
          for await (const some of pagesOf((page) => employees.files.list(me, { ...wanted, ...page })))
            for (const one of some) {
              const values = columns.map(({ value }) => value(one))
              // Setting a key again keeps its first place in the `Map` but replaces the values, so
              // somebody met on two pages fills one row, with what was read last.
              rows.set(one.staff_id, values)
            }
          // Cells are found by position: the third title reads `row[2]`. This holds because titles
          // and rows are both made from the same `columns`.
          const titles = columns.map(({ title }, at) => ({ title, value: (row: Value[]) => row[at] }))
          return writeSheet('花名册', titles, [...rows.values()])
        })
      }
      const found = employees.files.list(me, { ...wanted, page, page_size, limit })
      // `header` and `summary` are not given the filter, so a search changes the rows but neither
      // the columns nor the numbers on the cards.
      return {
        list: { ...found, data: found.data.map(present(me)) },
        custom_search: [...further(me), ...customFields.columns(me)].map(({ field, title, type }) => ({
          ...{ field, title, type },
        })),
        ...header(me),
        ...counts.summary(me.customer_id, candidates.waiting(me)),
      }
    },
  )

  post('desktop/hr.Staff/saveHeader', { header_key: orText() }, (me, { header_key }) =>
    settings.set(me.customer_id, 'roster header', header_key.split(',').filter(Boolean)),
  )

  // Other forms of the department offer the same choices.
  const choices = service.for('hr_open').get('desktop/hr.Staff/add', {}, (me) => ({
    ...options.places(me),
    id_card_types: dictionary('证件类型').map(({ id, title: name }) => ({ id, name })),
    employee_status_list: staying(),
    personnel_rules_setting: settings.get(me.customer_id, 'rules', { employment_rules: 2, day_status: 2 }),
  }))

  post(
    'desktop/hr.Staff/add',
    {
      ...job,
      real_name: mustName('请输入姓名'),
      mobile: mobileNumber('请输入手机号'),
      marriage: orNum(),
      mailbox: orText(),
      probation_type: orNum(),
      to_formal_time: orDate,
      company_age_start_time: orDate,
      employee_status: orNum(PROBATION),
      employee_type: orNum(FULL_TIME),
      is_open_invite: orNum(),
      is_register: orNum(),
    },
    (me, { is_open_invite, is_register, ...employee }) => {
      if (!employee.depart_id) refuse('请选择部门')
      // Only a resident card demands its number; with another kind the number may stay empty.
      if (employee.id_card_type === IdDocument.resident && !employee.id_card) refuse('请输入身份证号')
      const now = service.clock.stamp()
      // Spreading 0 adds nothing, so a time that was not asked for is missing rather than empty.
      // With `is_register` 1 and `is_open_invite` 0, only `register_time` is set.
      const asked = {
        ...(is_open_invite && { invite_time: now }),
        ...(is_register && { register_time: now }),
      }
      // The employee has to be added first, because asking him needs the `staff_id` that this
      // returns.
      const staff_id = employees.add(me, { ...employee, ...asked })
      if (is_register) candidates.askEmployee(me, staff_id, me.real_name)
      return { staff_id }
    },
  )

  get('desktop/hr.Staff/edit', { staff_id: num }, (me, { staff_id }) => ({
    info: employees.one(me, staff_id),
  }))
  const edit = fileChange(
    {
      ...job,
      real_name: mustName('请输入姓名'),
      mobile: mobileNumber('请输入手机号'),
      code: orText(),
    },
    (me, staff_id, changes) => {
      // Refuses before `employees.change` is reached, so an edit that leaves no department changes
      // nothing.
      if (!changes.depart_id) refuse('请选择部门')
      employees.change(me, staff_id, changes)
    },
  )
  post('desktop/hr.Staff/edit', { ...asSent(edit), staff_id: num }, (me, { staff_id, ...given }, files) =>
    edit.run(me, staff_id, given, files, employees.one(me, staff_id)),
  )

  const chosen = { staff_id: ids }
  /** Somebody else may have deleted one of them meanwhile; that is no reason to stop. */
  const there = (me: Member, staff: number[]) => staff.filter((staff_id) => employees.find(me, staff_id))
  // The names of these two jobs are also stored: the step below finds begun ones in
  // `begun_changes` by them. Under a new name, jobs begun earlier would still carry the old one.
  const remove = jobs.each('delete employees', '请选择员工', employees.remove)
  const move = jobs.each<EmployeeChanges>('move employees', '请选择员工', employees.change)
  // What was begun before is written down as it is now.
  service.steps('roster changes', [
    `UPDATE begun_changes SET about = json_object('me', about -> '$.me', 'id', about -> '$.staff_id',
       'wanted', ifnull(about -> '$.place', json('{}')))
     WHERE name IN ('delete employees', 'move employees')`,
  ])
  post('desktop/hr.Staff/delete', chosen, (me, { staff_id }) => remove(me, there(me, staff_id), {}))
  post(
    'desktop/hr.Staff/batchUpdateDepart',
    { ...chosen, depart_id: orNum(), post_id: orNum() },
    (me, { staff_id, depart_id, post_id }) => {
      if (!depart_id) refuse('请选择部门')
      // A `post_id` of 0 is left out, so the change does not mention the post: department 5
      // without a post gives just `{ depart_id: 5 }`.
      return move(me, there(me, staff_id), { depart_id, ...(post_id && { post_id }) })
    },
  )

  return { list, choices }
}
