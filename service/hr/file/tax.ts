/*
 * Works out what is reported to the tax office for an employee by laying a stored report over what
 * his file says. The store holds the values that were sent, and its list own names those that
 * differ from the file; only these are read back. So a later change in the file shows in the
 * report unless that field was written here. Saving makes the list anew, and coming back to the
 * company takes the fields about the former time out of it.
 */
import { array, optional, pipe, string, transform } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { titlesOf } from '../../ground/dictionaries.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import { mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { must, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { sumIn } from '../pay/items.ts'
import type { Employee, Employees } from '../employees/employees.ts'
import { IdDocument } from '../employees/id-documents.ts'
import { asSent, fileChange } from './file-change.ts'

/** Choices of the tax office: lists are chosen from by position, the others by code. */
const EDUCATION = ['研究生', '大学本科', '大学本科以下']
/**
 * The position is sent as text, so '0', which the file stands for by default, is 雇员.
 */
const EMPLOYMENT = ['雇员', '保险营销员', '证券经纪人', '实习学生（全日制学历教育）', '其他']
const JOBS = ['普通', '高层']
const DOCUMENTS = titlesOf('证件类型')
/**
 * Keyed by the numeric country codes of ISO 3166-1. Objects list such keys in ascending order
 * whatever the order here, so 法国 (250) is sent before 中国香港 (344).
 */
const NATIONALITIES = {
  156: '中国',
  158: '中国台湾',
  344: '中国香港',
  446: '中国澳门',
  250: '法国',
  276: '德国',
  356: '印度',
  392: '日本',
  410: '韩国',
  458: '马来西亚',
  643: '俄罗斯',
  702: '新加坡',
  826: '英国',
  840: '美国',
}
const REGIONS = { 0: '境内', 1: '境外' }
/** What is said of one time in the company. */
const OF_HIS_TIME = ['employment_date', 'dimission_date', 'personnel_status']

/**
 * Only the two ids are needed, so the step further down can read a company's reports without a
 * real member.
 */
type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** How each employee is reported to the tax office. */
export function taxes(house: House, employees: Employees) {
  const { service, people, options } = house
  // Serves three times: as fields of the store, as what may be sent, and as the names that are
  // compared with the file. A field added here takes part in all three.
  const reported = {
    staff_id: num,
    real_name: mustName('请输入真实姓名'),
    mobile: must('请输入手机号码'),
    education: orText(),
    depart_id: orNum(),
    is_physical_disability: orNum(),
    physical_disability_number: orText(),
    is_martyrs_families: orNum(),
    martyrs_families_number: orText(),
    is_lonely_elderly: orNum(),
    card_type: orNum(),
    id_card: must('请输入证件号码'),
    birth: orDate,
    /** 1 male, 0 female. */
    sex: orText(),
    nationality: orNum(),
    personnel_type: orNum(),
    taxpayer_identification_number: orText(),
    customer_pay_withholding_agent_id: orNum(),
    employment_type: orText(),
    employment_date: mustDate('请选择任职受雇从业日期'),
    dimission_date: orDate,
    /** 1 normal. */
    personnel_status: orNum(1),
    job: orText(),
    personal_investment_amount: pipe(
      orText('0'),
      transform((text) =>
        Number(text) >= 0 ? String(sumIn(text)) : refuse('个人投资总额应为不小于0的金额'),
      ),
    ),
    /** 0 where the usual amount stays free of tax. */
    is_deduction_expenses: orText(),
    remarks: orText(),
  }
  const store = records(house, 'tax_reports', {
    id: 'staff_personal_tax_id',
    fields: {
      ...reported,
      /** Names of what was written here; all else is as the file has it. */
      own: optional(array(string()), []),
    },
    by: ['staff_id'],
    // Choices by number count as missing when they are 0. The type of employment is compared with
    // the empty text instead, as '0' is one of its choices. Whoever isn't in normal status needs a
    // day of leaving.
    check(report) {
      if (!report.depart_id) refuse('请选择部门')
      if (!report.card_type) refuse('请选择证件类型')
      if (!report.nationality) refuse('请选择国籍')
      if (!report.customer_pay_withholding_agent_id) refuse('请选择企业/税局')
      if (report.employment_type === '') refuse('请选择就业类型')
      if (report.personnel_status !== 1 && !report.dimission_date) refuse('请选择离职日期')
    },
  })
  employees.keeps(store)
  // Whoever comes back is no longer reported as gone.
  people.returns((staff) => {
    const [report] = store.all(staff, { staff_id: staff.staff_id })
    if (!report) return
    // Taking the names out is enough, as values not named in own aren't read: ['job',
    // 'personnel_status', 'dimission_date'] becomes ['job']. The day of employment and the status
    // then come from the file again, while the job stays as written.
    const own = report.own.filter((name) => !OF_HIS_TIME.includes(name))
    store.change(staff, { staff_personal_tax_id: report.staff_personal_tax_id, own })
  })

  // One for each contract company of the reader's company; the tax office is the same for all.
  const agents = (me: Reader) =>
    options.contractCompanies.all(me).map(({ customer_contract_company_id: id, company_name }) => ({
      customer_pay_withholding_agent_id: id,
      customer_name: company_name,
      tax_authority_name: '国家税务总局上海市浦东新区税务局',
    }))

  const { get, post } = service.for('staff_roster')
  const call = (name: string) => `desktop/customer.CustomerPaySubmittingPersonnel/${name}`
  const choices = get(call('dropDown'), {}, (me) => {
    const withholding_agent = agents(me)
    // Departments are shown with the names of the first agent. Without any contract company both
    // names are empty.
    const { customer_name = '', tax_authority_name = '' } = withholding_agent[0] ?? {}
    return {
      withholding_agent,
      depart_list: people
        .departments(me.customer_id)
        .map(({ depart_id, depart_name }) => ({ depart_id, depart_name, customer_name, tax_authority_name })),
      education: EDUCATION,
      employment_type: EMPLOYMENT,
      card_type: DOCUMENTS,
      nationality: NATIONALITIES,
      personnel_type: REGIONS,
      job: JOBS,
    }
  })
  const save = fileChange(reported, (me, staff_id, given) => {
    // A field that is sent with the same value as in the file isn't named in own, and so goes back
    // to following the file.
    const report = { ...given, own: ownIn(me, given) }
    // An employee has one report: the first saving adds it, later ones change it.
    const [known] = store.all(me, { staff_id })
    if (known) store.change(me, { ...report, staff_personal_tax_id: known.staff_personal_tax_id })
    else store.add(me, report)
    employees.log.note(me, staff_id, '更新了个税信息')
  })
  // Hands over the report as it stands now, file and own values together, next to what was given.
  post(call('setStaffPersonalTax'), { ...asSent(save), staff_id: num }, (me, given, files) =>
    save.run(me, given.staff_id, given, files, of(me, employees.one(me, given.staff_id))),
  )

  /** What his file says. */
  const usual = (me: Reader, employee: Employee) => ({
    staff_id: employee.staff_id,
    real_name: employee.real_name,
    mobile: employee.mobile,
    // 0 is an answer here.
    education: employee.education
      ? String(employee.education >= 406 ? 0 : employee.education === 405 ? 1 : 2)
      : '',
    depart_id: employee.depart_id,
    is_physical_disability: 0,
    is_martyrs_families: 0,
    is_lonely_elderly: 0,
    card_type: employee.id_card_type,
    id_card: employee.id_card,
    birth: employee.birth,
    sex: employee.sex ? Number(employee.sex === 1) : '',
    nationality: 156,
    personnel_type: 0,
    taxpayer_identification_number: employee.id_card_type === IdDocument.resident ? employee.id_card : '',
    customer_pay_withholding_agent_id:
      employee.customer_contract_company_id || agents(me)[0]?.customer_pay_withholding_agent_id,
    employment_type: '0',
    employment_date: employee.entry_time,
    personnel_status: 1,
    job: '0',
    personal_investment_amount: '0',
    is_deduction_expenses: '0',
  })
  /** What a report says otherwise than the file. */
  const ownIn = (me: Reader, report: { staff_id: number }) =>
    changedIn(only(report, Object.keys(reported)), usual(me, employees.one(me, report.staff_id)))
  // Earlier ones kept all of it. What was the same as in the file follows it from now on.
  service.steps('tax reports', [
    () => {
      // Without json(?) SQLite would store the list as one piece of text instead of an array. The
      // rest of the data stays as it was.
      const set = service.db.prepare(
        "UPDATE tax_reports SET data = json_set(data, '$.own', json(?)) WHERE id = ?",
      )
      // Reports are read by company, so each company takes its turn.
      for (const { customer_id } of people.companies()) {
        // Stands for no employee; the company is what counts for reading. Reports whose employee
        // isn't found are left alone, as there is no file to compare them with.
        const me = { customer_id, staff_id: 0 }
        for (const report of store.all(me))
          if (employees.find(me, report.staff_id))
            set.run(JSON.stringify(ownIn(me, report)), report.staff_personal_tax_id)
      }
    },
  ])

  // A function declaration, so that the call for saving above can already use it.
  function of(me: Reader, employee: Employee) {
    const [report] = store.all(me, { staff_id: employee.staff_id })
    // The later spread wins: with own ['job'] and job '1' stored, the job is '1' and the rest
    // comes from the file. Without a report it is the file alone. Fields that usual doesn't give,
    // such as remarks, appear only when own names them.
    return { ...usual(me, employee), ...(report && only(report, report.own)) }
  }

  return { of, choices }
}
export type Taxes = ReturnType<typeof taxes>
