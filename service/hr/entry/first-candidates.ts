/*
 * Fills the first company of the house with five expected people at different points on the way to
 * their entry. All five are added first, and their ids come back in the order of PEOPLE. By
 * position one is then invited, one gets a finished registration with background rows, and one is
 * given up; the other two stay as added. Nothing is written without a company, or if even one of
 * the five numbers already has an account.
 */
import type { House } from '../../house.ts'
import { type Brought, RegistrationState } from './candidate-fields.ts'
import type { Candidate, Candidates } from './candidates.ts'
import { addDays } from '../../ground/days.ts'

/** Name, mobile, sex, department, post, and in how many days they begin. */
const PEOPLE: [string, string, 1 | 2, string, string, number][] = [
  ['沈若溪', '13700000001', 2, '软件开发部', '前端工程师', 14],
  ['顾清扬', '13700000002', 1, '测试部', '测试工程师', 10],
  ['陆子谦', '13700000003', 1, '华东大区', '客户经理', 3],
  ['叶知秋', '13700000004', 2, '财务行政部', '会计', 21],
  ['白景行', '13700000005', 1, '产品设计部', '产品经理', 5],
]

/**
 * These answers are for the third row of PEOPLE and agree with BROUGHT: 2018-07-02 is also where
 * the first job there starts, and the urgent contact is the one in staffFamily. Ids and names of
 * places run in parallel, so 330106 goes with 西湖区.
 */
const REGISTERED = {
  nation: 501,
  face: 21,
  id_card: '320599199604121239',
  id_card_effect: '2022-06-01',
  id_card_validity: '2042-06-01',
  birth: '1996-04-12',
  marriage: 5,
  bred: 11,
  first_working_time: '2018-07-02',
  native_city_ids: [330000, 330100],
  native_city_cns: ['浙江省', '杭州市'],
  census_register: 31,
  city_ids: [330000, 330100, 330106],
  city_cns: ['浙江省', '杭州市', '西湖区'],
  permanent_address: '浙江省杭州市西湖区文三路218号',
  education: 405,
  domicile_address: '杭州市',
  height: '178',
  weight: '70',
  bank_card_no: '6222020200112233445',
  bank_name: '中国工商银行',
  bank_card_deposit_bank: '杭州文三路支行',
  personal_social_security_account: '3301061996',
  is_local_first_payment: '0',
  wechat_number: 'luziqian96',
  mailbox: 'luziqian@example.com',
  urgent_contact: '陆建民',
  urgent_contact_number: '13700000099',
  current_address: '杭州市西湖区文三路218号3幢502室',
}
const BROUGHT: Record<Brought, object[]> = {
  staffEducation: [
    {
      school: '江南理工大学',
      major: '市场营销',
      education: 405,
      scholar: 412,
      start_date: '2014-09-01',
      end_date: '2018-06-30',
    },
  ],
  staffWork: [
    {
      work_unit: '远山商贸有限公司',
      job: '客户专员',
      start_date: '2018-07-02',
      end_date: '2021-03-31',
      witness: '吴海涛',
      witness_phone: '13700000098',
      quit_reason: '个人发展',
    },
    {
      work_unit: '晨曦咨询有限公司',
      job: '客户经理',
      start_date: '2021-04-06',
      end_date: '2025-12-31',
      witness: '蒋文静',
      witness_phone: '13700000097',
      quit_reason: '寻求更大的平台',
    },
  ],
  staffFamily: [
    { full_name: '陆建民', self_relation: '父亲', telephone: '13700000099', work_unit: '已退休' },
  ],
  staffTraining: [
    {
      training_name: '商务谈判',
      training_unit: '晨曦咨询有限公司',
      start_date: '2022-05-09',
      end_date: '2022-05-13',
      training_hours: '24',
    },
  ],
}

/** Who is expected in the company that people sign in to first. */
export function firstCandidates({ service, people, options }: House, candidates: Candidates) {
  const [company] = people.companies()
  // A company that has been at work for a while may know somebody by these numbers.
  if (!company || PEOPLE.some(([, mobile]) => people.accountByMobile(mobile))) return
  const { customer_id } = company
  const me = { customer_id, staff_id: 0 }
  const [contract] = options.contractCompanies.all(me)
  const departments = people.departments(customer_id)
  // Ids are picked by position, so moving a row of PEOPLE gives its state to somebody else. With
  // today at 2026-03-11, the 3 days of the third row make 2026-03-14. A department not found by
  // its name becomes 0.
  const [, sent, registered, , givenUp] = PEOPLE.map(([real_name, mobile, sex, department, post, days]) =>
    candidates.add(me, {
      real_name,
      mobile,
      sex,
      depart_id: departments.find((one) => one.depart_name === department)?.depart_id ?? 0,
      post_id: people.post(customer_id, post),
      expect_entry_date: addDays(service.clock.today(), days),
      employee_type: 43,
      salary_type: 1,
      customer_contract_company_id: contract?.customer_contract_company_id ?? 0,
      work_location: '杭州',
      added_by: '赵雅婷',
    }),
  ) as [number, number, number, number, number]
  candidates.invite(me, [sent])
  // With filledIn he counts as signed in told.ts, so these answers go into his file when he is
  // hired. The keys after the spread win over any of the same name.
  candidates.store.change(me, {
    ...(REGISTERED as Partial<Candidate>),
    staff_employee_id: registered,
    is_register: 1,
    register_status: RegistrationState.filledIn,
  })
  for (const [part, rows] of Object.entries(BROUGHT))
    for (const row of rows)
      candidates.brought.write(me, candidates.store.one(me, registered), part as Brought, row)
  candidates.giveUp(me, [givenUp], 432, '期望薪资高于岗位预算')
}
