/*
 * Plays out how pay is set, raised, hidden, taken back and tied to templates by sending the forms
 * that people would send and reading the answers as different people. Each test opens a house of
 * its own, so nothing agreed on in one reaches another. Within a test the steps build on each
 * other: pay is read, a form is sent, somebody decides on it or it counts at once, and pay is read
 * again. Who reads matters as much as who writes, since a colleague without the right gets empty
 * amounts from the same call that shows them to others.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
/**
 * value1 is what is earned on probation and value2 what is earned after it. An amount that is
 * hidden, unset or zero comes as an empty string, in spite of the number type here.
 */
interface Pay {
  info: { employee_status: number; pay_confirm_template_id: number }
  template_list: {
    pay_confirm_template_id: number
    template_item: { field_id: number; name: string; value1: number; value2: number }[]
  }[]
}
/**
 * Sends no day, so the answer holds what is earned today by the clock of the house.
 */
const payOf = async (by: TestPerson, { staff_id }: TestPerson) =>
  (await by.post(call('GetStaffChangeSalaryInfo'), { staff_id })).data as Pay
/**
 * The amount after probation of the first item in the first template; that one figure is enough to
 * see whether a change counts.
 */
const basic = ({ template_list }: Pay) => template_list[0]!.template_item[0]!.value2
/**
 * Takes the whole answer to a sent request, because its data carries the staff_approval_id to
 * decide on. Type 1 consents; type 2, used further down, turns a request down.
 */
const agree = (by: TestPerson, { data }: { data: unknown }) =>
  by.post(call('approvalAction'), { ...(data as { staff_approval_id: number }), type: 1 })

it('pays from its day on what was approved, and again what it was when that is taken back', async () => {
  const house = openTestHouse()
  const [personnel, head, about, mate] = [31, 25, 27, 26].map(house.as) as [
    TestPerson,
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  const { info, template_list } = await payOf(personnel, about)
  const before = basic({ info, template_list })
  expect(before).toBeGreaterThan(0)
  expect(basic(await payOf(about, about))).toBe(before)
  expect(basic(await payOf(head, about))).toBe(before)
  // The mate neither leads him nor belongs to personnel, so the call succeeds but the amount is
  // empty.
  expect(basic(await payOf(mate, about))).toBe('')

  const today = house.service.clock.today()
  const raise = {
    applicant: about.staff_id,
    pay_confirm_template_id: info.pay_confirm_template_id,
    // The form shows a regular employee only what he earns as such.
    probation_item: JSON.stringify([{ field_id: 1, salary: 0 }]),
    regular_item: JSON.stringify([{ field_id: 1, salary: 20_000.5 }]),
    change_salary_reason: 151,
    change_salary_date: today,
  }
  expect((await about.post(call('sendConfirmSalaryApprovalV2'), raise)).msg).toBe('萧逸辰已定薪，请发起调薪')
  const sent = await about.post(call('sendChangeSalaryApprovalV2'), raise)
  // A request that is only sent writes no change; pay moves when the head agrees.
  expect(basic(await payOf(about, about))).toBe(before)
  expect((await head.get(call('details'), sent.data as object)).data).toMatchObject({
    regular_after: expect.arrayContaining([expect.objectContaining({ salary: 20_000.5, was: before })]),
  })
  await agree(head, sent)
  const after = await payOf(about, about)
  // The zero in the probation list was no wish to pay nothing: for a regular employee the
  // differing regular amount is taken first, and only that state is written, so value1 stays.
  expect(after.template_list[0]!.template_item[0]).toMatchObject({
    value1: template_list[0]!.template_item[0]!.value1,
    value2: 20_000.5,
  })

  // Agreed to now, this change counts from its own day only, so what is read for today is still
  // the first raise.
  const later = { ...raise, change_salary_date: '2099-01-01' }
  await agree(head, await about.post(call('sendChangeSalaryApprovalV2'), later))
  expect(basic(await payOf(about, about))).toBe(20_000.5)

  // Taking back what was approved needs the head's consent as well. Then the change with that
  // approval as its cause is undone, and the pay set before it shows through again.
  await about.post(call('revoke'), { ...(sent.data as object), remarks: '金额有误' })
  await agree(head, sent)
  expect(basic(await payOf(about, about))).toBe(before)
})

it('keeps what the one who asks could not see, and goes by what somebody is on the day', async () => {
  const house = openTestHouse()
  const [personnel, head, about, mate] = [5, 25, 27, 26].map(house.as) as [
    TestPerson,
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  const { staff_id } = about
  // One pair for each item, probation first, read by personnel so that nothing is hidden.
  const earned = async () =>
    (await payOf(personnel, about)).template_list[0]!.template_item.map(({ value1, value2 }) => [
      value1,
      value2,
    ])
  const before = await earned()
  // Field ids follow the position: list(0, 9000, 0, 0) gives item 2 the 9000 and the others zero.
  const list = (...salaries: number[]) =>
    JSON.stringify(salaries.map((salary, at) => ({ field_id: at + 1, salary })))
  // The mate's form showed him empty amounts, so the zeros he sends equal what he saw and don't
  // count as written. Only the 9000 of item 2 does. The template is taken from the list, as info
  // gives him none.
  const raise = {
    applicant: staff_id,
    pay_confirm_template_id: (await payOf(mate, about)).template_list[0]!.pay_confirm_template_id,
    probation_item: list(0, 0, 0, 0),
    regular_item: list(0, 9000, 0, 0),
    change_salary_reason: 151,
    change_salary_date: '2026-03-11',
  }
  const sent = await mate.post(call('sendChangeSalaryApprovalV2'), raise)
  const { data } = await mate.get(call('details'), sent.data as object)
  // He may read his own request, so the details must not tell him what the other earns; items he
  // didn't write carry words in place of an amount.
  expect(JSON.stringify(data)).not.toContain(String(before[0]![1]))
  await agree(head, sent)
  const after = before.map(([trial, full], at) => [trial, at === 1 ? 9000 : full])
  expect(await earned()).toEqual(after)
  const log = async () =>
    (
      (await personnel.get('desktop/hr.Staff/info', { type: 8, staff_id })).data as {
        data: { content: string }[]
      }
    ).data[0]!.content
  expect(await log()).toMatch(/^董晓燕将转正后工资由“.+”改为“.+”，自2026-03-11起生效$/)

  // Asked for while he is on probation, from the day on which he isn't any more.
  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  // Puts him back on probation (52) until 2026-04-01, the first day on which he counts as regular
  // (53).
  const beginner = { ...info, method: 2, staff_id, employee_status: 52, to_formal_time: '2026-04-01' }
  expect((await personnel.post('desktop/hr.Staff/modify', beginner)).code).toBe(200)
  const window = 'desktop/hr.StaffChangeSalary/handleChangeSalary'
  // No change of pay is dated 2026-04-01; the day is planned because his status turns on it.
  expect((await personnel.get(window, { staff_id })).data).toMatchObject({
    info: { employee_status: 52, planned: [{ from: '2026-04-01', employee_status: 53 }] },
  })
  for (const [change_salary_date, status_then] of [
    ['2026-03-31', 52],
    ['2026-04-01', 53],
  ])
    expect(
      (await mate.post(call('GetStaffChangeSalaryInfo'), { staff_id, change_salary_date })).data,
    ).toMatchObject({ info: { status_then } })
  // Splits the pairs into a column for probation and one for the time after it, to send back just
  // what the form would show.
  const [trial, full] = [0, 1].map((at) => after.map((item) => item[at]!)) as [number[], number[]]
  // The 20,000 stands in the probation list, as that is what he is today. On 2026-04-01 he is
  // regular, so it is written as the regular amount of item 1, and his probation pay stays.
  await personnel.post(window, {
    ...{ ...raise, staff_id, change_salary_date: '2026-04-01' },
    ...{ probation_item: list(20_000, ...trial.slice(1)), regular_item: list(...full) },
  })
  expect(await earned()).toEqual(after)
  // Nothing is sent in between: moving the clock to the day is enough for the change to count.
  house.to('2026-04-01')
  expect(await earned()).toEqual([[trial[0], 20_000], ...after.slice(1)])
})

// Elsewhere here 25 decides on the pay of 27. When 25 is the one who asks, exactly one other
// person is named as approver.
it('lets the one above decide when a head asks for one of his people', async () => {
  const house = openTestHouse()
  const [head, about] = [house.as(25), house.as(27)]
  const approvers = await head.get(call('getApprovalHeaderList'), {
    approval_type: 327,
    staff_id: about.staff_id,
  })
  expect(approvers.data).toMatchObject([{ real_name: '周明远' }])
})

it('sets and changes salaries at once where no consent is wanted, and waits for it where it is', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  // The first steps of the house leave the newest employee without pay, which makes him the one
  // for whom it can still be set.
  const newest = house.people.everybody().find((staff) => !house.people.isPaid(staff))!
  const { staff_id, entry_date } = newest
  // Test people are opened by number, and the last two digits of the leader's mobile give his.
  const leader = house.as(Number(house.people.leadersOf(staff_id)[0]!.mobile.slice(-2)))
  const wages = async () =>
    (await personnel.get('desktop/hr.Staff/info', { type: 4, staff_id })).data as { info: object }
  const set = 'desktop/hr.Staff/confirmSalary'
  const change = 'desktop/hr.StaffChangeSalary/handleChangeSalary'
  expect((await house.as(3).get(set, { staff_id })).code).toBe(422)
  expect((await personnel.get(change, { staff_id })).msg).toBe(`${newest.real_name}还未定薪，请先定薪`)

  const { template_list } = (await personnel.get(set, { staff_id })).data as Pay
  const [{ pay_confirm_template_id }] = template_list as [Pay['template_list'][0]]
  // The odd cents test the adding up: 8000.1 and 0.2 are summed as 800010 and 20 cents, which
  // gives 8000.30.
  const first = {
    staff_id,
    pay_confirm_template_id,
    probation_item: JSON.stringify([
      { field_id: 1, salary: 8000.1 },
      { field_id: 2, salary: 0.2 },
    ]),
    regular_item: JSON.stringify([
      { field_id: 1, salary: 10_000 },
      { field_id: 2, salary: 0 },
    ]),
  }
  // What others are deciding on isn't set beside it.
  await personnel.post(set, { ...first, approval_status: '1', approved_by: leader.staff_id })
  const isAsked = `${newest.real_name}的定薪正在审批中`
  expect((await personnel.get(set, { staff_id })).msg).toBe(isAsked)
  expect((await personnel.post(set, first)).msg).toBe(isAsked)
  const [asked] = house.approvals.store.running(leader.staff_id)
  // Turned down, the request no longer runs and has set nothing, so the same form can go through
  // directly below.
  await leader.post(call('approvalAction'), { staff_approval_id: asked, type: 2 })

  expect((await personnel.post(set, first)).code).toBe(200)
  expect(await wages()).toMatchObject({ info: { probation_salary: '8000.30', regular_salary: '10000.00' } })
  expect((await personnel.post(set, first)).msg).toBe(`${newest.real_name}已定薪，请发起调薪`)
  // The form names no day, so pay is dated back to the day he came and not to today.
  expect(
    house.service.db.prepare('SELECT "from" FROM salary_changes ORDER BY change_id DESC').pluck().get(),
  ).toBe(entry_date)

  const state = newest.staff_status === 52 ? 'probation' : 'regular'
  // Only the list of what he is now gets replaced; the other repeats the amounts already set and
  // so changes nothing. With approval_status given, the window sends a request and doesn't write
  // at once.
  const raise = {
    ...first,
    [`${state}_item`]: JSON.stringify([{ field_id: 1, salary: 12_000 }]),
    change_salary_reason: 172,
    change_salary_date: house.service.clock.today(),
    approval_status: '1',
    approved_by: leader.staff_id,
  }
  expect((await personnel.post(change, raise)).code).toBe(200)
  expect(await wages()).toMatchObject({ info: { probation_salary: '8000.30', regular_salary: '10000.00' } })
  const { data } = await leader.get('desktop/mit.chat/getApproveNoticeList', { deal_type: 1 })
  const { list } = data as { list: { approval_id: number }[] }
  await agree(leader, { data: { staff_approval_id: list[0]!.approval_id } })
  expect(await wages()).toMatchObject({ info: { [`${state}_salary`]: '12000.00' } })
})

it('keeps templates of what is set together, the first of them for good', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const template = (name: string) => `desktop/customer.CustomerPayStaff/${name}`
  interface Template {
    pay_confirm_template_id: number
    template_name: string
    template_item: string
    default: number
    used: number
  }
  const all = async () =>
    ((await personnel.get(template('confirmTemplateList'))).data as { list: { data: Template[] } }).list.data
  const [first] = (await all()) as [Template]
  expect(first).toMatchObject({ default: 1, used: 1 })

  const { template_item_list } = (await personnel.get(template('addConfirmTemplate'))).data as {
    template_item_list: { field_id: number; check: number }[]
  }
  // Sends the whole list back as the form does, with check 1 for the chosen items and 0 for the
  // rest.
  const item = (chosen: number[]) =>
    JSON.stringify(
      template_item_list.map((one) => ({ ...one, check: Number(chosen.includes(one.field_id)) })),
    )
  const add = (chosen: number[]) =>
    personnel.post(template('addConfirmTemplate'), { template_name: '实习薪资', template_item: item(chosen) })
  expect((await add([])).msg).toBe('请选择定薪项')
  const added = (await add([1, 4])).data as { pay_confirm_template_id: number }
  await personnel.post(template('useConfirmTemplate'), added)
  // Choosing a template for use takes that from the one used before, so a single 1 is left among
  // the three.
  expect((await all()).map(({ used }) => used)).toEqual([0, 0, 1])
  expect(JSON.parse((await all()).at(-1)!.template_item)).toMatchObject([
    { name: '基本工资' },
    { name: '餐补' },
  ])

  expect((await personnel.post(template('deleteConfirmTemplate'), first)).msg).toBe('默认模板不能删除')
  // Whose pay was set by one that is gone is offered the usual one.
  const about = house.as(27)
  const raise = { staff_id: about.staff_id, change_salary_reason: 151, change_salary_date: '2026-03-11' }
  const regular_item = JSON.stringify([{ field_id: 1, salary: 9_000 }])
  // written names item 1 as the only one filled in, so the empty probation list isn't read as a
  // change. Personnel sees the pay, so the chosen template is kept with it.
  const form = { ...raise, ...added, regular_item, probation_item: '[]', written: '1' }
  expect((await personnel.post('desktop/hr.StaffChangeSalary/handleChangeSalary', form)).code).toBe(200)
  expect((await payOf(personnel, about)).info).toMatchObject(added)
  await personnel.post(template('deleteConfirmTemplate'), added)
  // With the used template gone, the first one is in use again.
  expect((await all()).map(({ used }) => used)).toEqual([1, 0])
  const { pay_confirm_template_id } = first
  expect((await payOf(personnel, about)).info).toMatchObject({ pay_confirm_template_id })
})
