/*
 * Fills in a complete personnel file for somebody from his account, his place in the company and a
 * running number. The number picks from the short lists by remainder, so the same number gives the
 * same home, school and bank card each time. Age and contract are worked out from today by the
 * clock of the service, so they change as time goes on. The two numbers in ENDS get contracts that
 * are placed around today instead of following from the day of entry.
 */
import type { House } from '../../house.ts'
import { asPlace } from '../../ground/regions.ts'
import type { Staff } from '../../people/directory.ts'
import { addDays, addMonths, yearsBetween } from '../../ground/days.ts'
import { checkCharacter } from '../employees/resident-id.ts'

/**
 * The three ids and the three names go level by level, province, city and district, and have to
 * stay in step: the file takes the first two of both as the native place.
 */
const HOMES: [ids: number[], names: string[], road: string][] = [
  [[320000, 320500, 320506], ['江苏省', '苏州市', '吴中区'], '东吴北路'],
  [[330000, 330100, 330106], ['浙江省', '杭州市', '西湖区'], '文三路'],
  [[310000, 310100, 310115], ['上海市', '上海市', '浦东新区'], '张杨路'],
  [[340000, 340100, 340104], ['安徽省', '合肥市', '蜀山区'], '潜山路'],
  [[370000, 370100, 370102], ['山东省', '济南市', '历下区'], '泺源大街'],
]
const SCHOOLS = ['东湖大学', '江南理工大学', '滨海师范大学', '云岭财经大学', '北原科技大学']
const MAJORS = ['计算机科学与技术', '工商管理', '信息管理', '市场营销', '会计学']
/** Whom to call when something happens: the wife or the husband, or else the father. */
const SPOUSES: Record<number, string[]> = {
  1: ['李晓燕', '陈丽萍', '周文静', '许婷', '孙雅琴'],
  2: ['王志远', '张伟明', '刘建军', '何俊峰', '朱文涛'],
}
const FATHERS = ['建国', '志强', '国庆', '卫东', '文斌']
/**
 * The first part found in the post wins, so longer titles have to come before those they contain:
 * 总经理助理 before 总经理, and that before 经理. Otherwise an assistant would become a general manager.
 */
const JOBS: [part: string, job: string][] = [
  ['总经理助理', '专员'],
  ['总经理', '总经理'],
  ['创始人', '总经理'],
  ['总监', '总监'],
  ['经理', '经理'],
  ['主管', '主管'],
]

/** Not all contracts are in order: one has run out, another soon will, so many days from now. */
const ENDS: Record<number, number> = { 31: 12, 32: -40 }

/** Well-formed, of a district that doesn't exist: nobody has it. */
function idNumber(birth: string, sex: number, number: number) {
  // Odd for men and even for women, as resident ids have it: number 31 gives 063 for sex 1 and 062
  // for sex 2. The remainder keeps it at 997 or less, so that three digits are enough.
  const order = String((number % 499) * 2 + (sex === 1 ? 1 : 0)).padStart(3, '0')
  const digits = `320599${birth.replaceAll('-', '')}${order}`
  // The check character is counted from 17 digits: six of the district, eight of the birthday and
  // three of the order.
  return digits + checkCharacter(digits)
}

/** What the personnel department has written down of somebody whom the company starts with. */
export function firstFile({ people, options, service }: House, staff: Staff, number: number) {
  // Whoever is passed in must have an account; without one this throws.
  const { sex, birthday: birth } = people.account(staff.staff_account_id)!
  const { entry_date: entry, post_name, real_name, staff_id, mobile } = staff
  const today = service.clock.today()
  const [city_ids, city_cns, road] = HOMES[number % HOMES.length]!
  // Decides marriage, children and whom to call together, so that nobody has a spouse to call
  // while being unmarried.
  const grown = yearsBetween(birth, today) > 28
  const company = options.contractCompanies.all(staff)[0]?.customer_contract_company_id ?? 0
  // A post that matches no part counts as 专员. If the company has no job of the name found, job_id
  // becomes 0.
  const job = JOBS.find(([part]) => post_name.includes(part))?.[1] ?? '专员'
  const home = `${asPlace(city_cns)}${road}${number * 7 + 3}号`
  // Three years, three more, and then for good.
  const term = Math.floor(yearsBetween(entry, today) / 3)
  // Undefined for all numbers but the two in ENDS. On 2026-03-01, number 31 ends on 2026-03-13 and
  // number 32 ended on 2026-01-20.
  const end = ENDS[number] && addDays(today, ENDS[number])
  // With a fixed end it is a contract of one year: an end on 2026-03-13 gives a start on
  // 2025-03-14. Otherwise the start moves on by three years per finished term, twice at most:
  // entry on 2021-05-01, seen in March 2026, is term 1 and starts on 2024-05-01. From term 2 on
  // the contract has no end.
  const begin = end ? addMonths(end, -12, 1) : addMonths(entry, 36 * Math.min(term, 2))
  // Those above are the only ones to see to: whose three years are almost over has got five.
  const years = addMonths(begin, 36) > addDays(today, 90) ? 3 : 5
  // Homes, schools, majors and names to call are five each, so numbers that are five apart share
  // them all: 2 and 7 both live in 上海市 and went to 滨海师范大学.
  return {
    staff_id,
    code: `ST${String(number).padStart(4, '0')}`,
    sex,
    birth,
    id_card: idNumber(birth, sex, number),
    id_card_effect: `${Number(birth.slice(0, 4)) + 26}-06-01`,
    id_card_validity: `${Number(birth.slice(0, 4)) + 66}-06-01`,
    marriage: grown ? 6 : 5,
    bred: grown && number % 3 ? 12 : 11,
    nation: 501,
    face: number % 4 ? 21 : 24,
    city_ids,
    city_cns,
    native_city_ids: city_ids.slice(0, 2),
    native_city_cns: city_cns.slice(0, 2),
    census_register: number % 3 ? 31 : 33,
    permanent_address: home,
    current_address: home,
    first_working_time: entry,
    customer_contract_company_id: company,
    contract_company_id: company,
    job_id: options.jobs.all(staff).find(({ job_name }) => job_name === job)?.job_id ?? 0,
    work_city_ids: HOMES[0]![0],
    work_city_cns: HOMES[0]![1],
    work_location: '松涛大厦',
    salary_type: 1,
    probation_type: 72,
    to_formal_time: addMonths(entry, 3),
    company_age_start_time: entry,
    mailbox: `${mobile}@example.com`,
    work_mailbox: `staff${number}@example.com`,
    urgent_contact: grown ? SPOUSES[sex]![number % 5]! : real_name.slice(0, 1) + FATHERS[number % 5]!,
    urgent_relation: grown ? '配偶' : '父亲',
    urgent_contact_number: `139${mobile.slice(3)}`,
    bank_card_no: `99000008${String(number).padStart(11, '0')}`,
    bank_name: '江南银行',
    bank_card_deposit_bank: `${city_cns[1]}分行营业部`,
    bank_card_opening_city: city_cns[1]!,
    personal_social_security_account: `SB${String(number).padStart(8, '0')}`,
    is_local_first_payment: '0',
    personal_provident_fund_account: `GJJ${String(number).padStart(8, '0')}`,
    is_local_first_payment_of_provident_fund: '0',
    education: /总监|架构师|算法/.test(post_name) ? 406 : number % 5 ? 405 : 404,
    school: SCHOOLS[number % SCHOOLS.length]!,
    education_major: MAJORS[number % MAJORS.length]!,
    education_type: 37,
    education_full_time: 1,
    contract_no: `HT${begin.slice(0, 4)}${String(number).padStart(4, '0')}`,
    contract_type: term < 2 ? 101 : 102,
    contract_period: end ? 112 : term < 2 ? (years === 3 ? 114 : 115) : 0,
    contract_start_time: begin,
    contract_end_time: end || (term < 2 ? addMonths(begin, 12 * years, -1) : ''),
    contract_signing_date: begin,
  }
}
