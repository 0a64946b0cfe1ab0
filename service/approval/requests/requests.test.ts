/*
 * Sends requests through the same calls as the client and checks what applicants, deciders and
 * those concerned get to see. Each test opens a house of its own, so balances, rosters and
 * messages don't carry over. The helpers at the top send, agree and read; the expected numbers
 * follow from the shifts and rules set up within each test.
 */
import { expect, it } from 'vitest'
import { scheduledDay } from '../../attendance/groups/groups-plans.ts'
import { openTestHouse, type TestPerson } from '../../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
const idOf = ({ data }: { data: unknown }) => (data as { staff_approval_id: number }).staff_approval_id
/**
 * Type 1 of this action is consent. The answer is returned unchecked, so a test that depends on
 * the code has to look at it.
 */
const agree = (person: TestPerson, staff_approval_id: number) =>
  person.post(call('approvalAction'), { staff_approval_id, type: 1 })
/**
 * Reads the details as this person gets them; the data is null for somebody who may not see the
 * request yet.
 */
const see = async (person: TestPerson, staff_approval_id: number) =>
  (await person.get(call('details'), { staff_approval_id })).data

it('adds spending up itself, and lets the deciders read what belongs to it', async () => {
  const house = openTestHouse()
  const [head, mate, applicant] = [25, 26, 27].map(house.as) as [TestPerson, TestPerson, TestPerson]
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  const earlier = idOf(
    await applicant.post(call('senEvectionApproval'), { ...trip, out_addrs: '苏州', tool: '高铁' }),
  )
  const item = {
    reimburse_type: '交通费',
    reimburse_attr: '客户服务部',
    reimburse_code: 'KF',
    reimburse_info: '',
  }
  // Makes one item for each amount, so a call without amounts sends an empty list. It relates the
  // earlier trip each time, whoever is claiming.
  const claim = (by: TestPerson, ...amounts: string[]) =>
    by.post(call('sendReimburse'), {
      items: JSON.stringify(
        amounts.map((reimburse_money) => ({ ...item, reimburse_user: '萧逸辰', reimburse_money })),
      ),
      relation_approval: String(earlier),
      remarks: '',
      approved_by: String(mate.staff_id),
    })

  // An empty list is refused for lack of items.
  expect((await claim(applicant)).msg).toBe('请填写明细')
  // Nobody relates what he may not read.
  expect((await claim(mate, '1')).msg).toBe('暂无权限访问或已被删除')
  // The client sends no total: 700.10 and 300.20 have to come back as 1000.30, with both cents
  // kept.
  const id = idOf(await claim(applicant, '700.10', '300.20'))
  expect(await see(applicant, id)).toMatchObject({
    amount: '1000.30',
    approve_attr: { length: 2 },
    node_List: [
      { list: [{ real_name: '冯建国' }] },
      { list: [{ real_name: '周明远' }] },
      { list: [{ real_name: '董晓燕' }] },
    ],
    join_approval: { list: [{ staff_approval_id: earlier, approval_title: '萧逸辰的出差申请' }] },
  })
  const asked = { approval_type: 366, month: '2026-03' }
  expect((await applicant.get(call('myMonthCountApproval'), asked)).data).toMatchObject({
    data: [{ approve_attr: [{ 1: ['报销金额(元)', 700.1] }, { 1: ['报销金额(元)', 300.2] }] }],
  })
  // The colleague was refused this same trip above; being named to decide on the claim that
  // relates it now lets him read it.
  expect(await see(mate, earlier)).toMatchObject({ approval_status: 329 })
  // The amount chooses the approvers: 999 goes through two steps, where 1000.30 went through
  // three.
  expect(await see(head, idOf(await claim(applicant, '999')))).toMatchObject({ node_List: { length: 2 } })
})

it('says how long somebody is away by the plan that counts, and tells those who have granted it', async () => {
  const house = openTestHouse()
  const { turns, shifts } = house.attendance
  const [head, applicant] = [house.as(25), house.as(27)]
  const me = house.people.staff(applicant.staff_id)!
  const early = shifts.all(me).find((shift) => shift.shift_name === '早班')!
  // Without a shift the day is planned with 0, which takes its working hours away, as the shorter
  // lengths below show.
  const plan = (day: number, shift = 0) => turns.plan(me.staff_id, `2026-03-${day}`, scheduledDay(shift))
  for (const day of [17, 18, 19]) plan(day, early.shift_setting_id)
  const form = { start_time: '2026-03-18 08:00', end_time: '2026-03-19 16:00', remarks: '巡检' }
  const trip = idOf(
    await applicant.post(call('senEvectionApproval'), { ...form, out_addrs: '苏州', tool: '高铁' }),
  )
  // This one overlaps the trip and is accepted all the same; it stays undecided, so the test
  // covers an open and an approved request together.
  const out = idOf(await applicant.post(call('sendOutApproval'), { ...form, start_time: '2026-03-17 12:00' }))
  await agree(head, trip)
  const lengths = async () =>
    Promise.all(
      [trip, out].map(async (id) => {
        // Names and values are two parallel lists, so the position of the name finds the value.
        const { field_serialize, value_serialize } = (await see(applicant, id)) as Record<string, unknown[]>
        return value_serialize![field_serialize!.indexOf('时长(小时)')]
      }),
    )
  // Two early shifts of 8 hours make 16 for the trip. The outing begins on the 17th at noon and
  // adds the 4 hours left of that day, which makes 20.
  expect(await lengths()).toEqual([16, 20])
  // Taking the 19th out of the plan costs each request 8 hours, without anybody sending it again.
  plan(19)
  expect(await lengths()).toEqual([8, 12])
  // The leader had agreed to 16 hours, so he is told that it is 8 now.
  expect(JSON.stringify(head.pushed)).toContain('萧逸辰的出差申请的时长(小时)由16变为8')
  // With the shift back, both lengths return to what they were: the measuring starts from the
  // stored form, not from the last result.
  plan(19, early.shift_setting_id)
  expect(await lengths()).toEqual([16, 20])
  house.close()
})

it('turns overtime into time off, until it is revoked', async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(25), house.as(27)]
  const { overtime } = house.attendance
  const [rule] = overtime.all(house.people.staff(applicant.staff_id)!)
  // Each hour of overtime is now worth two of time off, so the balance below can't be mistaken for
  // the plain hours.
  overtime.change(house.people.staff(applicant.staff_id)!, {
    overtime_rule_id: rule!.overtime_rule_id,
    value: rule!.value.map((one) => ({ ...one, overtime_change_value: 2 })),
  })
  // His shift begins at 16:00.
  const morning = { start_time: '2026-03-11 10:00', end_time: '2026-03-11 13:30', remarks: '值守' }
  const ask = (form: object) => applicant.post(call('senWorkovertimeApproval'), { ...form, calculate: 1 })
  const atWork = { ...morning, start_time: '2026-03-11 19:00', end_time: '2026-03-11 22:30' }
  // From 19:00 to 22:30 he is on his shift anyway, so nothing counts as overtime and the form is
  // refused.
  expect((await ask(atWork)).msg).toBe('所选时间内没有可计的加班时长')
  const id = idOf(await ask(morning))
  const left = async () =>
    (
      (await applicant.get(call('getAskForLeaveApprovalType'))).data as {
        vacation_name: string
        surplus: number
      }[]
    ).find((kind) => kind.vacation_name === '调休')!.surplus
  // Unlike leave, which is taken on sending, overtime earns nothing until it is approved.
  expect(await left()).toBe(0)
  await agree(head, id)
  // From 10:00 to 13:30 is 3.5 hours, times 2 makes 7.
  expect(await left()).toBe(7)
  await applicant.post(call('revoke'), { staff_approval_id: id, remarks: '未加班' })
  // Revoking approved overtime has to be agreed to as well; after that the 7 hours are gone. None
  // had been used, or it would have been refused.
  await agree(head, id)
  expect(await left()).toBe(0)
})

it('says to who decides which hours of each day several evenings or nights are', async () => {
  const house = openTestHouse()
  const applicant = house.as(3)
  async function lines(start_time: string, end_time: string) {
    const form = { start_time, end_time, remarks: '上线', calculate: 1 }
    const id = idOf(await applicant.post(call('senWorkovertimeApproval'), form))
    // Cuts off the start in front and the remarks at the end, which leaves the end, how it is
    // settled, and the length.
    return ((await see(house.as(2), id)) as { value_serialize: unknown[] }).value_serialize.slice(1, -1)
  }
  // Three evenings of 2 hours make 6; the nights and days between them don't count.
  expect(await lines('2026-03-16 19:00', '2026-03-18 21:00')).toEqual([
    '2026-03-18 21:00（每天19:00至21:00）',
    '计为调休',
    6,
  ])
  // Two nights of 4 hours make 8. Each ends on the day after it began, so the text has to say 次日
  // before the time.
  expect(await lines('2026-03-18 22:00', '2026-03-20 02:00')).toEqual([
    '2026-03-20 02:00（每天22:00至次日02:00）',
    '计为调休',
    8,
  ])
  // A single night gets no note on daily hours, even though it passes midnight.
  expect(await lines('2026-03-20 20:00', '2026-03-21 01:00')).toEqual(['2026-03-21 01:00', '计为调休', 5])
  // Dates without times stand for whole days: two of them count 8 hours each, and no times are
  // added.
  expect(await lines('2026-03-28', '2026-03-29')).toEqual(['2026-03-29', '计为调休', 16])
  house.close()
})

it('asks whom a reward is about to confirm it, once it is decided', async () => {
  const house = openTestHouse()
  const [personnel, leader, about] = [31, 25, 27].map(house.as) as [TestPerson, TestPerson, TestPerson]
  const form = {
    applicant: about.staff_id,
    category_type: '1',
    category_id: 1,
    mode_type: 1,
    time: '2026-03-11',
  }
  // The category has to belong to the type sent: 1 is accepted with type '1' below, but not with
  // type 2.
  expect((await personnel.post(call('sendRewardPunishment'), { ...form, category_type: 2 })).msg).toBe(
    '请选择奖惩类别',
  )
  const id = idOf(await personnel.post(call('sendRewardPunishment'), { ...form, money: '500' }))
  // Until it is decided, the person concerned can't open it.
  expect(await see(about, id)).toBeNull()

  // His own leader decides on it.
  expect((await agree(leader, id)).code).toBe(200)
  expect(about.pushed.at(-1)).toMatchObject({ notice_data: { content: '与您有关的奖惩已审批通过' } })
  expect(await see(about, id)).toMatchObject({ is_application: 1, staff_confirm_status: 1 })
  const confirm = (by: TestPerson) => by.post(call('confirmReward'), { staff_approval_id: id })
  // Even the one who sent it can't confirm in his place.
  expect((await confirm(personnel)).code).toBe(422)
  expect((await confirm(about)).code).toBe(200)
  await about.post('desktop/staff.Feedback/rpFeedback', { staff_approval_id: id, content: '谢谢！' })
  // `is_application` depends on who is looking: 1 for the person concerned above, 0 for personnel
  // here. The feedback reaches the sender.
  expect(await see(personnel, id)).toMatchObject({
    is_application: 0,
    rp_feedback: [{ real_name: '萧逸辰', content: '谢谢！' }],
  })
})

it('says 申请 once, also of a kind whose name ends with it', async () => {
  const house = openTestHouse()
  const [leader, applicant] = [25, 27].map(house.as) as [TestPerson, TestPerson]
  const kind = { type: 367, template_id: 0 }
  await applicant.post(call('saveDraft'), { ...kind, content: '{}' })
  const drafts = (await applicant.get(call('getDraftList'), kind)).data
  // The kind's name already ends with 申请, so the title must not add it a second time; drafts and
  // the messages below are checked alike.
  expect(drafts).toMatchObject([{ title: '萧逸辰的付款申请' }])

  const id = idOf(
    await applicant.post(call('sendPaying'), {
      reason: '尾款',
      expend: '客户服务部',
      code: 'KF',
      is_advance: 0,
      is_invoice: 1,
      all_money: 120,
      pay_time: '2026-03-16 09:00',
      pay_type: 1,
      pay_way: 3,
      account: '6222',
    }),
  )
  // Takes the latest message, so it has to be read right after the step that caused it.
  const heard = (person: TestPerson) => person.pushed.at(-1)
  expect(heard(leader)).toMatchObject({ notice_data: { content: '萧逸辰的付款申请待审批' } })
  await agree(leader, id)
  expect(heard(applicant)).toMatchObject({ notice_data: { content: '您的付款申请已通过' } })
})
