/*
 * Follows people through the ways in which their company changes: switching, being let go, being
 * hired by two companies, joining freely and joining by application. Each test signs several
 * people in to one fresh house and checks both the answer to whoever acts and what the others find
 * afterwards. A client whose company changed behind its back gets the code 1001 with new token
 * data at its next request; that code has nothing to do with the company numbered 1001.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'

/**
 * The other company of person 6, who starts out in 1001.
 */
const SECOND = 1002

it('changes company here with a new token, and elsewhere with word of it and a renewal', async () => {
  const house = openTestHouse()
  const desktop = house.as(6)
  // The same person a second time, on another device. The desktop makes the switch, and the phone
  // has to learn of it.
  const phone = house.signIn(6, 'phone')
  const change = (customer_id: number) =>
    desktop.post('desktop/staff.Company/SwitchCompany', { customer_id, request_id: 'velq_x_1' })

  // Neither is a switch: 1003 isn't one of his companies, and 1001 is the one he is in already.
  // The empty `pushed` below shows that a refused attempt tells nobody.
  expect((await change(1003)).code).toBe(422)
  expect((await change(1001)).code).toBe(422)
  expect(desktop.pushed).toEqual([])
  expect(await change(SECOND)).toMatchObject({
    code: 200,
    data: { staff: { customer_id: SECOND, post_name: '创意总监' }, customer: { customer_id: SECOND } },
  })
  // Both devices hear of the switch, the one that asked for it included, and the push carries the
  // `request_id` of the request.
  for (const one of [desktop, phone])
    expect(one.pushed).toMatchObject([
      { action: 'message_notice', notice_data: { type: 99, request_id: 'velq_x_1' } },
    ])

  // The desktop took its new token from the answer and goes on with 200. The phone still comes
  // with the old one, so its next request brings the renewal instead of the data.
  expect((await desktop.get('desktop/staff.Company/PhoneBook')).code).toBe(200)
  const renewal = await phone.get('desktop/staff.Company/GetMyCompany')
  expect(renewal).toMatchObject({
    code: 1001,
    data: { new_token_data: { customer: { customer_id: SECOND }, staff: { customer_id: SECOND } } },
  })
})

it('says which company has let somebody go, and goes on with him in his other one', async () => {
  const house = openTestHouse()
  const [boss, person] = [house.as(1), house.as(6)]
  const { staff_id } = person
  // The very next request expects him to have left, so this has to be a day that the house's clock
  // has already reached.
  const today = '2026-03-11'
  const resignation = {
    staff_id,
    expect_dimission_date: today,
    salary_settlement_date: today,
    dimission_reason: 241,
  }
  expect((await boss.post('desktop/hr.StaffDimission/handleDimission', resignation)).code).toBe(200)
  const { data, code } = await person.get('desktop/staff.Company/PhoneBook')
  // The company he leaves is 1001. Its name has to come back in `left` and in the title of the
  // notice.
  const { customer_name: left } = house.people.company(1001)!
  const work = { customer: { customer_id: SECOND } }
  expect([code, data]).toMatchObject([1001, { left, new_token_data: work }])
  // Notices are kept per account and company. He no longer works in 1001, so the word of his
  // leaving is looked for under the company that he goes on with.
  const told = house.notices.page({ ...person, customer_id: SECOND }, 1, { page: 1, page_size: 1, limit: 1 })
  expect(told.data).toMatchObject([{ title: `您已不在“${left}”` }])
})

it('lets a company correct its own number of somebody, but not how she signs in while she works elsewhere, too', async () => {
  const house = openTestHouse()
  const [ours, theirs] = [house.as(5), house.as(41)]
  const someone = { real_name: '白露', mobile: '13911113333', id_card: '11010119900307002X' }
  // Both companies hire with the same name, mobile and identity number, which gives one account
  // with a staff record in each. The first department of the hiring company will do for the job.
  const hire = (by: typeof ours) => {
    const { customer_id } = house.people.staff(by.staff_id)!
    const { depart_id } = house.people.departments(customer_id)[0]!
    const job = { depart_id, employee_type: 43, employee_status: 52, entry_time: '2026-03-11' }
    return by.post('desktop/hr.Staff/add', { ...someone, ...job })
  }
  // One after the other, so that the second company comes upon the account that the first hiring
  // made.
  for (const by of [ours, theirs]) expect(await hire(by)).toMatchObject({ code: 200 })
  const { staff_account_id } = house.people.accountByMobile(someone.mobile)!
  // Reads the staff record anew at each call, so the comparison after the correction sees what is
  // stored then.
  const at = (customer_id: number) => house.people.staffOf(staff_account_id, customer_id)!
  const correct = (by: typeof ours, { staff_id, depart_id }: ReturnType<typeof at>, mobile: string) =>
    by.post('desktop/hr.Staff/edit', { ...someone, depart_id, staff_id, mobile })
  expect(await correct(theirs, at(SECOND), '13911114444')).toMatchObject({ code: 200 })
  // The correction stays in the company that made it: 1001 keeps the old number, and 1002 shows
  // the new one.
  expect([at(1001), at(SECOND)]).toMatchObject([{ mobile: someone.mobile }, { mobile: '13911114444' }])
  // Sign-in goes by the account, which is still found under the old number. Under the new one
  // there is nobody.
  expect(house.people.accountByMobile(someone.mobile)).toMatchObject({ staff_account_id })
  expect(house.people.accountByMobile('13911114444')).toBeUndefined()
})

it('lets people join what is open to them and nothing else', async () => {
  const house = openTestHouse()
  const gu = house.as(7)
  // The numbers are sent as text, because several companies can be joined at once, separated by
  // commas.
  const join = (customer_id: string) =>
    gu.post('desktop/staff.Company/JoinCompany', { customer_id, request_id: 'velq_x_2' })
  const byCode = (code: string) => gu.post('desktop/staff.Company/JoinCompanyByCode', { type: 1, code })

  expect((await join('1001')).code).toBe(422)
  // One closed company among the chosen: he joins none.
  expect((await join('1003,1001')).code).toBe(422)
  // Had the mixed request joined 1003 before it came to 1001, that company would turn up here.
  expect((await gu.get('desktop/staff.Company/GetMyCompany')).data).toEqual([])

  expect((await byCode('nonsense')).code).toBe(422)
  // The code is found in spite of the spaces and the small letters; further down it is written
  // `BY2022`.
  const found = (await byCode(' by2022 ')).data as { customer_id: number; is_pop_up?: number }
  expect(found).toMatchObject({ customer_name: '北屿设计事务所' })
  // Without `is_pop_up` he can join right away. A company that wants an application first answers
  // with 1, as `ST2016` does in the next test.
  expect(found.is_pop_up).toBeUndefined()
  // He joins both companies, and the session goes on in the one named first.
  expect(await join(`${found.customer_id},1003`)).toMatchObject({
    code: 200,
    data: { staff: { customer_id: found.customer_id }, customer: { customer_name: '北屿设计事务所' } },
  })
  expect((await gu.get('desktop/staff.Company/GetMyCompany')).data).toHaveLength(2)
  // The same code worked a moment ago. Now that he is a member, it is refused.
  expect((await byCode('BY2022')).code).toBe(422)
})

it('asks the personnel department about people from outside', async () => {
  const house = openTestHouse()
  const [gu, personnel, employee] = [house.as(7), house.as(5), house.as(3)]
  const found = await gu.post('desktop/staff.Company/JoinCompanyByCode', { type: 1, code: 'ST2016' })
  expect(found.data).toMatchObject({ is_pop_up: 1, customer_id: 1001, real_name: '顾南星' })

  const apply = () =>
    gu.post('desktop/staff.Company/nonStaffApplyJoin', {
      customer_id: 1001,
      real_name: '顾南星',
      apply_reason: '应聘设计师',
    })
  expect((await apply()).code).toBe(200)
  // The first application is still waiting, so a second one to the same company is turned down.
  expect((await apply()).code).toBe(422)

  const list = (who: typeof gu, query = {}) => who.get('desktop/hr.NonStaffApply/list', query)
  const { list: waiting } = (await list(personnel)).data as { list: { data: object[] } }
  // `waiting` was fetched once, before any answer. The new `apply_status` comes after the spread,
  // so it replaces the one from the list.
  const answer = (who: typeof gu, apply_status: number) =>
    who.post('desktop/hr.NonStaffApply/toExamine', { ...waiting.data[0], apply_status })
  expect((await list(employee)).code).toBe(422)
  expect((await answer(employee, 2)).code).toBe(422)
  // Person 41 works for another company, and the application went to 1001.
  expect((await answer(house.as(41), 2)).code).toBe(422)
  // All filters at once: the status comes as text, the name is only a part of the full one, and
  // the application was made within the week.
  expect(
    (await list(personnel, { apply_status: '1', expire_days: 'week', real_name: '南星' })).data,
  ).toMatchObject({
    list: { total: 1, data: [{ mobile: '13800000007', apply_status: '1', apply_reason: '应聘设计师' }] },
  })

  // This succeeds only while the application is still waiting, so it also shows that the refused
  // attempts changed nothing. The next answer comes too late and gets 422.
  expect((await answer(personnel, 2)).code).toBe(200)
  expect((await answer(personnel, 3)).code).toBe(422)
  // His client goes on as a member of the company, without a new sign-in.
  expect(await gu.get('desktop/staff.Company/GetMyCompany')).toMatchObject({
    code: 1001,
    data: { new_token_data: { customer: { customer_id: 1001 }, staff: { real_name: '顾南星' } } },
  })
  const book = await personnel.get('desktop/staff.Company/PhoneBook')
  // Who is in no department yet counts as well.
  expect(book.data).toMatchObject({
    department: [{ statistics: house.people.colleagues(1001).length }],
    not_in_department_staff_phone_nook: [{ real_name: '顾南星' }],
  })
})

it('lets in who has never been here, and takes him on under the name that he gives', async () => {
  const house = openTestHouse()
  const [anybody, personnel] = [house.as(3), house.as(5)]
  const mobile = '13800000999'
  await anybody.post('desktop/staff.Auth/SenSms', { mobile })
  const entered = await anybody.post('desktop/staff.Auth/mobileCodeLogin', { mobile, code: '888888' })
  expect(entered.code).toBe(201)

  // The account that the login by code has just let in: its mobile ends in 999, as that of person
  // 7 ends in 7.
  const newcomer = house.signIn(999)
  // `BY2022` took person 7 in without a pop-up; for somebody whose name isn't known yet it asks
  // first.
  const byCode = (code: string) => newcomer.post('desktop/staff.Company/JoinCompanyByCode', { type: 1, code })
  // Also a company that is open to everybody learns who it is.
  expect((await byCode('BY2022')).data).toMatchObject({ is_pop_up: 1, mobile, real_name: '' })
  expect((await byCode('ST2016')).data).toMatchObject({ is_pop_up: 1 })
  const apply = { customer_id: 1001, real_name: '顾小北', apply_reason: '新同事' }
  expect((await newcomer.post('desktop/staff.Company/nonStaffApplyJoin', apply)).code).toBe(200)
  const { data } = await personnel.get('desktop/hr.NonStaffApply/list')
  // The list gives the latest application first, and this is the one just made.
  const [application] = (data as { list: { data: object[] } }).list.data
  expect(
    (await personnel.post('desktop/hr.NonStaffApply/toExamine', { ...application, apply_status: 2 })).code,
  ).toBe(200)
  const book = await personnel.get('desktop/staff.Company/PhoneBook')
  // The name comes from the application and the mobile from the account. The code that accepts him
  // passes on only account, company and day, so this checks that the name gets there as well.
  expect(book.data).toMatchObject({ not_in_department_staff_phone_nook: [{ real_name: '顾小北', mobile }] })
})
