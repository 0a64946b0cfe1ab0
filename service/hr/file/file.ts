/*
 * Shows and changes the file of an employee through two calls. `info` picks a part by `type`: some
 * parts are laid over the whole employee, others are answered alone. `modify` picks a change by
 * `method`, from a table made up here and by the documents, the employment and the background.
 * Before a change runs, answers to the company's own fields are cut to the part it belongs to, and
 * the employee as he stands now is passed along, so that fields left untouched in the form keep
 * their present value.
 */
import { optional } from 'valibot'
import type { House } from '../../house.ts'
import { type Member, refuse } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { mustName } from '../../ground/written.ts'
import { ids, num, orMade, orNum } from '../../input.ts'
import { hasClient, LEFT } from '../../people/directory.ts'
import type { Background } from './background.ts'
import type { Contracts } from '../contracts/contracts.ts'
import { answersChanged, type CustomFields } from '../registration/custom-fields.ts'
import { lengthBetween, yearsBetween } from '../../ground/days.ts'
import type { Employee, Employees } from '../employees/employees.ts'
import { fileParts, schemasOf } from '../employees/employee-fields.ts'
import { furtherEntries, furtherIn, furtherOf } from '../employees/further-fields.ts'
import type { Documents } from './documents.ts'
import type { Employment } from './employment.ts'
import { changesByMethod, type FileChange, fileChange } from './file-change.ts'
import type { Growth } from './growth.ts'
import type { Salaries } from '../pay/salaries.ts'
import type { Taxes } from './tax.ts'

/** The parts in which a file is read, by the numbers that callers know them by. */
const Part = {
  overview: 0,
  job: 1,
  person: 2,
  contact: 3,
  pay: 4,
  contracts: 5,
  documents: 6,
  moves: 7,
  log: 8,
  tax: 9,
} as const

/** Changes of parts to which companies add fields of their own. */
const WITH_COMPANY_FIELDS = { 1: 'post', 4: 'base', 9: 'contact', 11: 'social' } as const
/**
 * Undefined for changes without company fields, such as 10.
 */
const companyPart = (method: number) => WITH_COMPANY_FIELDS[method as keyof typeof WITH_COMPANY_FIELDS]

/** People also write down that there is nothing. */
const isNone = (text: string) => ['', '0', '无', '没有'].includes(text.trim())

const namesOf = <F extends object>(part: F) => Object.keys(part) as (keyof F)[]
/**
 * `payPart` groups by these names, so a field added to one of the two schemas shows up there as
 * well.
 */
const CARD = namesOf(fileParts.card)
const SOCIAL = namesOf(fileParts.social)

/** The file of an employee, in the parts in which it is shown and changed. */
export function staffFile(
  { service, options, people }: House,
  {
    employees,
    customFields,
    salaries,
    background,
    contracts,
    documents,
    employment,
    growth,
    taxes,
  }: {
    employees: Employees
    customFields: CustomFields
    salaries: Salaries
    background: Background
    contracts: Contracts
    documents: Documents
    employment: Employment
    growth: Growth
    taxes: Taxes
  },
) {
  const { get, post } = service.for('staff_roster')
  // Asked anew at each use, so a service that runs past midnight counts with the new day.
  const today = () => service.clock.today()

  /** In words; for who has left it is over. */
  const lengthOfService = (employee: Employee) =>
    lengthBetween(
      employee.company_age_start_time || employee.entry_time,
      (employee.employee_status === LEFT && employee.dimission_time) || today(),
    )

  function jobPart(me: Member, employee: Employee) {
    // Whoever has no place of work gets 0 for each level, while the names stay undefined.
    const [work_province = 0, work_city = 0, work_area = 0] = employee.work_city_ids.map(Number)
    const [work_province_cn, work_city_cn, work_area_cn] = employee.work_city_cns
    // The list of companies goes out under the shorter name `contract_list`, the others under
    // their own.
    const { contract_company_list: contract_list, ...lists } = options.dropDown(
      me,
      'depart_list',
      'post_list',
      'job_list',
      'contract_company_list',
    )
    return {
      info: {
        ...{ work_province, work_city, work_area, work_province_cn, work_city_cn, work_area_cn },
        probation_type_cn: choiceTitle('试用时间', employee.probation_type),
        si_ling: lengthOfService(employee),
      },
      contract_list,
      ...lists,
    }
  }
  function personPart(me: Member, employee: Employee) {
    const [native_province_cn, native_city_cn] = employee.native_city_cns
    // `city_cns` and `city_ids` are about the registered residence. The place of work has fields
    // of its own, `work_city_cns` and `work_city_ids`.
    const [census_register_province_cn, census_register_city_cn, census_register_area_cn] = employee.city_cns
    return {
      info: {
        ...{ native_province_cn, native_city_cn },
        ...{ census_register_province_cn, census_register_city_cn, census_register_area_cn },
        native_city_ids: employee.native_city_ids.map(Number),
        city_ids: employee.city_ids.map(Number),
        id_card_type_name: choiceTitle('证件类型', employee.id_card_type),
        marriage_cn: choiceTitle('婚姻状况', employee.marriage),
        bred_cn: choiceTitle('生育状况', employee.bred),
        nation_cn: choiceTitle('民族', employee.nation),
        face_cn: choiceTitle('政治面貌', employee.face),
        census_register_cn: choiceTitle('户籍性质', employee.census_register),
        age: yearsBetween(employee.birth, today()),
        working_years: yearsBetween(employee.first_working_time, today()),
        ...background.of(me, employee.staff_id),
      },
      ...options.dropDown(me, 'dictionary_list'),
    }
  }

  /** Who he is at a glance, and how he came that far. */
  function overview(me: Member, employee: Employee) {
    // Only `info` is taken over; the dictionaries that `personPart` adds for its form are left
    // behind.
    const { info } = personPart(me, employee)
    // If this is empty, `list_top` is empty too. Otherwise it becomes 已在公司工作2年1个月, for instance,
    // or begins with 曾 for who has left.
    const si_ling = lengthOfService(employee)
    return {
      info: {
        ...info,
        si_ling,
        education_cn: choiceTitle('学历', employee.education),
        dimission_reason_cn: choiceTitle('离职原因', employee.dimission_reason),
      },
      list_top: si_ling && `${employee.employee_status === LEFT ? '曾' : '已'}在公司工作${si_ling}`,
      list: growth.of(me, employee),
    }
  }

  /** What he hasn't got an account for is null. */
  function payPart(me: Member, employee: Employee) {
    // One filled field is enough to give them all, the empty ones included. Only when all are
    // empty is it null.
    const known = <K extends keyof Employee>(...names: K[]) =>
      names.some((name) => employee[name])
        ? Object.fromEntries(names.map((name) => [name, employee[name]]))
        : null
    return {
      info: {
        ...salaries.wages(me, employee.staff_id),
        staffBankCard: known(...CARD),
        staffSocialSecurityAccount: known(...SOCIAL),
      },
    }
  }

  // Each of these answers with an `info`, which is laid over the employee's record.
  const parts = {
    [Part.overview]: overview,
    [Part.job]: jobPart,
    [Part.person]: personPart,
    [Part.contact]: (_, { mobile }) => ({ info: { mobile } }),
    [Part.pay]: payPart,
  } satisfies Record<number, (me: Member, employee: Employee) => { info: object }>
  /** These come without the rest of him. */
  const apart = {
    [Part.contracts]: (me, { staff_id }) => ({ list: contracts.of(me, staff_id) }),
    [Part.documents]: (me, { staff_id }) => ({ info: documents.of(me, staff_id) }),
    [Part.moves]: (me, { staff_id }) => ({ list: growth.moves(me, staff_id) }),
    [Part.log]: (me, { staff_id }) => ({ data: employees.log.of(me, staff_id) }),
    [Part.tax]: (me, employee) => ({ info: taxes.of(me, employee) }),
  } satisfies Record<number, (me: Member, employee: Employee) => object>
  const info = get('desktop/hr.Staff/info', { type: orNum(), staff_id: num }, (me, { type, staff_id }) => {
    const employee = employees.one(me, staff_id)
    // Types 5 to 9 end here, with neither the employee's record nor the company's fields around
    // them.
    if (type in apart) return apart[type as keyof typeof apart](me, employee)
    // A type in neither table, such as 10, is refused.
    const part = (parts[type as keyof typeof parts] ?? refuse('暂不支持查看该信息'))(me, employee)
    const { code, custom, work_phone, work_qq, work_wechat_number, work_mailbox } = employee
    // An answer such as 无 or 0 for the social risk goes out as an empty text in `staffJob`.
    const { is_auth, social_risk_info } = employee
    const about = {
      ...employee,
      depart_cn: employee.depart_name,
      post_cn: employee.post_name,
      staffJob: {
        ...{ code, custom, work_phone, work_qq, work_wechat_number, work_mailbox },
        is_open_client: hasClient(people.staff(staff_id)!),
        is_auth,
        social_risk_info: isNone(social_risk_info) ? '' : social_risk_info,
      },
    }
    // `info` must follow the spread of `part`, or the part's own would replace the merged one.
    // Within it the part wins, so `city_ids` as numbers replace those of the record.
    return {
      ...part,
      info: { ...about, ...part.info },
      custom: customFields.byPart(me, furtherEntries(employee)),
    }
  })

  /** What a part is changed by. */
  const of = {
    job: schemasOf(fileParts.post),
    person: schemasOf(fileParts.base),
    contact: schemasOf(fileParts.contact),
    card: schemasOf(fileParts.card),
    social: schemasOf(fileParts.social),
  }
  const custom = optional(orMade)
  // The form sends the place of work as `city_ids`, so the stored name is taken out of what it may
  // send.
  const { work_city_ids: _, ...job } = of.job
  // The keys are the numbers sent as `method`. The tables spread in at the end would win over an
  // equal number here, so numbers must not repeat.
  const changes: Record<number, FileChange> = {
    1: fileChange(
      {
        ...job,
        ...furtherOf('post'),
        depart_id: orNum(),
        post_id: orNum(),
        /** Province, city and district. */
        city_ids: ids,
        custom,
      },
      (me, staff_id, { city_ids: work_city_ids, ...job }) => {
        // `orNum` lets an empty choice through, so that it can be refused here in words of its
        // own.
        if (!job.depart_id) refuse('请选择部门')
        // Here the place of work gets back the name under which it is stored.
        employees.change(me, staff_id, { ...job, work_city_ids })
      },
    ),
    4: fileChange(
      {
        ...{ ...of.person, ...furtherOf('base') },
        real_name: mustName('请输入姓名'),
        id_card_type: orNum(),
        native_city_ids: ids,
        city_ids: ids,
        custom,
      },
      (me, staff_id, person) => {
        if (!person.id_card_type) refuse('请选择证件类型')
        employees.change(me, staff_id, person)
      },
    ),
    9: fileChange({ ...of.contact, ...furtherOf('contact'), custom }, employees.change),
    10: fileChange(of.card, employees.change),
    11: fileChange({ ...of.social, ...furtherOf('social'), custom }, employees.change),
    13: documents.upload,
    ...employment.changes,
    ...background.changes,
  }
  // `fields` takes the input of all changes as sent; the chosen one then reads it by its own
  // schema.
  const { fields, run } = changesByMethod(changes)
  post('desktop/hr.Staff/modify', { ...fields, staff_id: num, custom }, (me, given, sent) => {
    const part = companyPart(given.method)
    // A form that sends no `custom` leaves the company's answers alone.
    if (part && given.custom !== undefined) {
      const answers = answersChanged(given.custom, given.began)
      // Answers that belong to fields of the employee join the given ones. This has to come before
      // `run`, whose schema for the part includes them through `furtherOf`.
      Object.assign(given, furtherIn(answers, part))
      given.custom = customFields.ofPart(answers, part)
    }
    const employee = employees.one(me, given.staff_id)
    // In the job form `city_ids` means the place of work, but on the employee it is the registered
    // residence. Without this swap, a place of work left untouched in the form would be
    // overwritten with the residence.
    const { work_city_ids: city_ids } = employee
    run(me, given.staff_id, given, sent, { ...employee, ...(part === 'post' && { city_ids }) })
  })

  return { info }
}
