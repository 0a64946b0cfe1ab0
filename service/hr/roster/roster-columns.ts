/*
 * Builds the columns of the roster, each with its field, its title and a function that makes the
 * cell out of an employee. The small makers at the top give such functions for choices, for yes or
 * no, and for places; a column without one shows the employee's field of the same name. Today, the
 * jobs and the companies are looked up once per call and shared by the columns, so a result
 * belongs to one company and one day.
 */
import { choiceTitle, type DictionaryTitle } from '../../ground/dictionaries.ts'
import type { House } from '../../house.ts'
import type { Member } from '../../frame.ts'
import { yearsBetween } from '../dates.ts'
import type { Employee } from '../employees/employees.ts'

/**
 * Numbers stay numbers, as with the years of service, and aren't turned into text here.
 */
export type Value = string | number
type Show = (employee: Employee) => Value

/**
 * Fields may hold the number of a choice as text, so it is converted before its title is looked
 * up. `keyof Employee` has the compiler reject a misspelled key.
 */
const coded =
  (title: DictionaryTitle, key: keyof Employee): Show =>
  (employee) =>
    choiceTitle(title, Number(employee[key]))
/**
 * Goes by truth: 0, an empty text and a missing value all give 否.
 */
const yesNo =
  (key: keyof Employee): Show =>
  (employee) =>
    employee[key] ? '是' : '否'
/**
 * The parts stand in a list from large to small and are joined without anything between them, as
 * 江苏省 and 苏州市 become 江苏省苏州市.
 */
const place =
  (key: 'work_city_cns' | 'city_cns' | 'native_city_cns'): Show =>
  (employee) =>
    employee[key].join('')

/**
 * Everything that the roster shows and exports of an employee, in the order in which workbooks have it, under the
 * names that clients know it by.
 */
export function rosterColumns({ service, options }: House, me: Pick<Member, 'staff_id' | 'customer_id'>) {
  // Taken once, so that all ages and years of one export are reckoned to the same day, even if
  // midnight passes meanwhile.
  const today = service.clock.today()
  const jobs = new Map(options.jobs.all(me).map(({ job_id, job_name }) => [job_id, job_name]))
  const companies = new Map(
    options.contractCompanies
      .all(me)
      .map(({ customer_contract_company_id: id, company_name }) => [id, company_name]),
  )
  const company: Show = ({ customer_contract_company_id: id }) => companies.get(id) ?? ''
  // Without a contract number there is no signing company to show. With one, a company that isn't
  // in the list gives way to the employee's own.
  const signedBy: Show = (one) =>
    one.contract_no ? (companies.get(one.contract_company_id) ?? company(one)) : ''

  // The order of the keys is the order of the columns. Keys such as `depart_ame` and
  // `c_company_ame` are spelled as clients ask for them, so correcting them would break those
  // requests. An age of 0 is shown as blank, while years of service aren't treated so.
  const columns: Record<string, readonly [title: string, show?: Show]> = {
    code: ['工号'],
    real_name: ['姓名'],
    name_used_before: ['曾用名'],
    english_name: ['英文名'],
    depart_ame: ['部门', ({ depart_name }) => depart_name],
    job_name: ['职务', ({ job_id }) => jobs.get(job_id) ?? ''],
    post_name: ['岗位'],
    mobile: ['手机号码'],
    id_card: ['证件号码'],
    work_area: ['工作城市', place('work_city_cns')],
    work_location: ['工作地点'],
    customer_contract_company_id: ['合同公司', company],
    employee_type: ['工作性质', ({ employee_type_cn }) => employee_type_cn],
    employee_status: ['员工状态', ({ employee_status_cn }) => employee_status_cn],
    entry_time: ['入职日期'],
    si_ling: ['司龄', (one) => yearsBetween(one.company_age_start_time || one.entry_time, today)],
    probation_type: ['试用期', coded('试用时间', 'probation_type')],
    to_formal_time: ['转正日期'],
    dimission_time: ['离职日期'],
    id_card_validity: [
      '证件有效日期',
      ({ is_long, id_card_validity }) => (is_long ? '长期' : id_card_validity),
    ],
    sex: ['性别', ({ sex }) => ['', '男', '女'][sex] ?? ''],
    age: ['年龄', ({ birth }) => yearsBetween(birth, today) || ''],
    birth: ['出生日期'],
    birth_lunar: ['是否农历生日', yesNo('birth_lunar')],
    marriage: ['是否已婚', coded('婚姻状况', 'marriage')],
    bred: ['是否已育', coded('生育状况', 'bred')],
    nation: ['民族', coded('民族', 'nation')],
    face: ['政治面貌', coded('政治面貌', 'face')],
    native_place: ['籍贯', place('native_city_cns')],
    census_register_area: ['户籍城市', place('city_cns')],
    census_register: ['户口性质', coded('户口性质', 'census_register')],
    permanent_address: ['户籍地址'],
    first_working_time: ['参加工作时间'],
    qq: ['QQ号'],
    wechat_number: ['微信号'],
    mailbox: ['个人邮箱'],
    work_phone: ['工作电话'],
    work_mailbox: ['工作邮箱'],
    current_address: ['现居住地'],
    bank_card_no: ['工资卡卡号'],
    bank_name: ['银行名称'],
    bank_card_deposit_bank: ['工资卡开户行'],
    bank_card_opening_city: ['工资卡开户城市'],
    personal_social_security_account: ['个人社保账号'],
    personal_provident_fund_account: ['个人公积金账号'],
    urgent_contact: ['紧急联系人姓名'],
    urgent_contact_number: ['紧急联系人电话'],
    education: ['最高学历', coded('学历', 'education')],
    school: ['毕业院校'],
    c_company_ame: ['合同签约公司', signedBy],
    contract_no: ['现合同编号'],
    contract_type: ['现合同类型', coded('合同类型', 'contract_type')],
    start_date: ['现合同开始日期', ({ contract_start_time }) => contract_start_time],
    end_date: ['现合同结束日期', ({ contract_end_time }) => contract_end_time],
    contract_period: ['现合同期限', coded('合同期限', 'contract_period')],
    contract_signing_date: ['现合同签订日期'],
    remarks_job: ['备注'],
    education_type: ['学历情况', coded('学历情况', 'education_type')],
    education_full_time: ['是否全日制', yesNo('education_full_time')],
    education_major: ['专业'],
    working_years: ['工龄', ({ first_working_time }) => yearsBetween(first_working_time, today)],
  }

  return Object.entries(columns).map(([field, [title, show]]) => ({
    field,
    title,
    // Without a `show`, a missing value becomes an empty text, and so does the date `0000-00-00`.
    // The cast hides a key that no employee has: its column would come out empty without a
    // complaint from the compiler.
    value: (employee: Employee): Value =>
      show ? show(employee) : String(employee[field as keyof Employee] ?? '').replace('0000-00-00', ''),
  }))
}
