/*
 * Turns an employee's record into the cells of a list or workbook row, and a cell's text back into
 * changes to that record. Each column pairs a title with a function that shows a value and, unless
 * the value is worked out from others, one that reads it. Most pairs are derived from the field
 * descriptions, whose form decides how a cell is shown and whose schema checks what was read; the
 * rest are written by hand. Titled fields that no column accounts for are appended at the end, so
 * a newly described field gets a column without a change here.
 */
import { parse } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { personName } from '../../ground/person-name.ts'
import { asPlace, regionNames, regionsIn } from '../../ground/regions.ts'
import { choiceMeant, refuseChoice, writtenDay, writtenMobile } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { orNum } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { yearsBetween } from '../../ground/days.ts'
import {
  choicesOf,
  codeTitle,
  dateField,
  type EmployeeField,
  employeeFields,
  type FieldDescription,
} from './employee-fields.ts'
import type { Employee, EmployeeChanges } from './employees.ts'

export type Value = string | number

/** What a row of a workbook says of somebody. Places, posts and companies come by name, for they may be new. */
export type ToldEmployee = EmployeeChanges & {
  [name in 'depart_name' | 'post_name' | 'job_name' | 'company_name' | 'contract_company_name']?: string
}

/**
 * A column before it has its key; employeeColumns adds that from the property name under which the
 * column stands.
 */
interface Column {
  title: string
  value(employee: Employee): Value
  /** What a cell tells; missing where that follows from others, as his age does. */
  read?(text: string): ToldEmployee
  /** The field of his file that it shows. */
  of?: EmployeeField
}
export interface EmployeeColumn extends Column {
  /** The name that clients know it by. */
  field: string
  /** Clients don't know it by themselves. */
  isFurther: boolean
}

/** One field in one cell, as people read and write it. */
function cell(
  name: EmployeeField | 'employee_type' | 'employee_status' | 'entry_time',
  field: FieldDescription,
): Column {
  const { title, form, schema } = field
  const choices = choicesOf(form)
  const isPlace = form === 'city' || form === 'region'
  // Called just for text that isn't empty and whose form is neither text nor date, so where it
  // isn't a place there is a list of choices, and the assertions hold.
  function codeIn(text: string) {
    if (isPlace) return regionsIn(text) ?? refuse(`${title}“${text}”不存在`)
    const names = choices!.map(([, name]) => name)
    // It must be ?? and not ||, since 0 is a valid code: “否” stands at index 1 of YES_NO and gives
    // 0. An index with no choice behind it ends in the refusal.
    return choices![choiceMeant(text, names)]?.[0] ?? refuseChoice(title, text, names)
  }
  return {
    title,
    value(one) {
      if (isPlace) return asPlace(regionNames((one[name as 'city_ids'] ?? []).map(Number)))
      const value = one[name] as Value
      // An unset day is shown as an empty cell, not as zeros.
      return choices ? codeTitle(form, value) : String(value ?? '').replace('0000-00-00', '')
    },
    // An empty cell reaches the schema as undefined, so the schema's own default decides what is
    // stored and no choice is refused for being blank.
    read: (text) => ({
      [name]: parse(
        schema,
        !text ? undefined : form === 'date' ? writtenDay(text, title) : form === 'text' ? text : codeIn(text),
      ),
    }),
  }
}
/**
 * Setting `of` marks the field as shown; without it the field would appear a second time among the
 * further columns.
 */
export const fieldCell = (name: EmployeeField): Column => ({ ...cell(name, employeeFields[name]), of: name })
const columns = (...names: EmployeeField[]) =>
  Object.fromEntries(names.map((name) => [name, fieldCell(name)])) as Record<string, Column>

const code = (title: string, form: FieldDescription['form']): FieldDescription => ({
  title,
  form,
  schema: orNum(),
})
/** Known by its name, as departments and posts are. */
const named = (
  title: string,
  name: keyof ToldEmployee,
  value: Column['value'],
  of?: EmployeeField,
): Column => ({
  title,
  value,
  // The name is passed on as written, without a schema or a lookup, so whoever takes the row has
  // to find the matching id.
  read: (text) => ({ [name]: text }),
  of,
})

/**
 * Everything that lists show and workbooks hold of an employee, in the order in which workbooks have it and under the
 * names that clients know it by. What goes out can come back.
 */
export function employeeColumns(
  { service, options }: House,
  me: Pick<Member, 'staff_id' | 'customer_id'>,
): EmployeeColumn[] {
  // Taken once, so that ages and years of service in all rows are reckoned to the same day;
  // columns kept overnight would go on using the old one.
  const today = service.clock.today()
  const jobs = new Map(options.jobs.all(me).map(({ job_id, job_name }) => [job_id, job_name]))
  const companies = new Map(
    options.contractCompanies
      .all(me)
      .map(({ customer_contract_company_id: id, company_name }) => [id, company_name]),
  )
  const company = ({ customer_contract_company_id: id }: Employee) => companies.get(id) ?? ''
  // Blank without a contract number. With one, a signing company that isn't in the list gives way
  // to the employee's own contract company.
  const signedBy = (one: Employee) =>
    one.contract_no ? (companies.get(one.contract_company_id) ?? company(one)) : ''

  const known: Record<string, Column> = {
    ...columns('code'),
    real_name: {
      ...named('姓名', 'real_name', ({ real_name }) => real_name),
      read: (text) => ({ real_name: personName(text) }),
    },
    ...columns('name_used_before', 'english_name'),
    depart_ame: named('部门', 'depart_name', ({ depart_name }) => depart_name),
    job_name: named('职务', 'job_name', ({ job_id }) => jobs.get(job_id) ?? '', 'job_id'),
    post_name: named('岗位', 'post_name', ({ post_name }) => post_name),
    mobile: {
      title: '手机号码',
      value: ({ mobile }) => mobile,
      read: (text) => ({ mobile: writtenMobile(text) }),
    },
    ...columns('id_card'),
    work_area: fieldCell('work_city_ids'),
    ...columns('work_location'),
    customer_contract_company_id: named('合同公司', 'company_name', company, 'customer_contract_company_id'),
    employee_type: cell('employee_type', code('工作性质', '员工类型')),
    employee_status: cell('employee_status', code('员工状态', '员工状态')),
    entry_time: cell('entry_time', dateField('入职日期')),
    si_ling: {
      title: '司龄',
      // For somebody who has left, the count stops at his last day if it is known: with a start on
      // 2020-03-10 and a leaving day of 2023-05-01, today plays no part.
      value: (one) =>
        yearsBetween(
          one.company_age_start_time || one.entry_time,
          (one.employee_status === LEFT && one.dimission_time) || today,
        ),
    },
    ...columns('probation_type', 'to_formal_time', 'dimission_time'),
    id_card_validity: {
      ...fieldCell('id_card_validity'),
      value: (one) => (one.is_long ? '长期' : one.id_card_validity),
      // “长期” leaves the stored date alone, while other text, even an empty cell, clears the flag
      // along with setting the date.
      read: (text) =>
        text === '长期' ? { is_long: 1 } : { is_long: 0, ...fieldCell('id_card_validity').read!(text) },
    },
    ...columns('sex'),
    age: { title: '年龄', value: ({ birth }) => yearsBetween(birth, today) || '' },
    ...columns('birth', 'birth_lunar', 'marriage', 'bred', 'nation', 'face'),
    native_place: fieldCell('native_city_ids'),
    census_register_area: fieldCell('city_ids'),
    ...columns('census_register', 'permanent_address', 'first_working_time', 'qq', 'wechat_number'),
    ...columns('mailbox', 'work_phone', 'work_mailbox', 'current_address'),
    ...columns('bank_card_no', 'bank_name', 'bank_card_deposit_bank', 'bank_card_opening_city'),
    ...columns('personal_social_security_account', 'personal_provident_fund_account'),
    ...columns('urgent_contact', 'urgent_contact_number', 'education', 'school'),
    c_company_ame: named('合同签约公司', 'contract_company_name', signedBy, 'contract_company_id'),
    ...columns('contract_no', 'contract_type'),
    start_date: fieldCell('contract_start_time'),
    end_date: fieldCell('contract_end_time'),
    ...columns('contract_period', 'contract_signing_date', 'remarks_job'),
    ...columns('education_type', 'education_full_time', 'education_major'),
    working_years: {
      title: '工龄',
      value: ({ first_working_time }) => yearsBetween(first_working_time, today),
    },
  }
  // is_long is added by hand because the validity column shows it. Columns without `of` merely put
  // undefined in the set, which matches no field.
  const shown = new Set(['is_long', ...Object.values(known).map(({ of }) => of)])
  const others = Object.keys(employeeFields) as EmployeeField[]
  // Fields with an empty title, such as is_black or custom, stay out of lists and workbooks;
  // specialty has a title and no column above, so it comes in here.
  const further = columns(...others.filter((name) => employeeFields[name].title && !shown.has(name)))
  return Object.entries({ ...known, ...further }).map(([field, column]) => ({
    ...column,
    field,
    isFurther: field in further,
  }))
}
