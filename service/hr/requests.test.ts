/*
 * Drives requests to take on, make regular, lend and let go through the calls that a client sends.
 * Each case opens a house of its own, sends a request, has the people who decide agree to it, and
 * then moves the calendar with `to` to see the change come on its day and not before. The days in
 * a case go forward, so its steps depend on their order.
 */
import { expect, it } from 'vitest'
import { PROBATION } from '../people/directory.ts'
import { openTestHouse, type TestPerson } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
const idOf = ({ data }: { data: unknown }) => (data as { staff_approval_id: number }).staff_approval_id
/**
 * A refusal comes back as an answer with its `code` and `msg` and not as a thrown error, so a case
 * can look at either or pass over it.
 */
const agree = (person: TestPerson, staff_approval_id: number) =>
  person.post(call('approvalAction'), { staff_approval_id, type: 1 })

function open() {
  const house = openTestHouse()
  const { to } = house
  // The cast turns the array that `map` gives into a tuple of four, so that each name has the type
  // of a person who is there.
  const [boss, head, xiao, personnel] = [1, 25, 27, 31].map(house.as) as [
    TestPerson,
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  // Looks the person up at the time of asking, so a check after `to` sees the state of that day.
  const about = (staff_id: number) => house.people.staff(staff_id)
  return { house, to, boss, head, xiao, personnel, about }
}

it('takes somebody on for the day on which he begins', async () => {
  const { house, to, head, personnel } = open()
  // The new man goes to the department of `head`, which is why `head` is the one to agree below.
  const { depart_id, customer_id } = house.people.staff(head.staff_id)!
  const hire = {
    applicant_name: '沈一舟',
    mobile: '13911112222',
    sex: 1,
    depart_id,
    entry_date: '2026-03-20',
  }
  // What a case passes stands last in the spread and replaces the valid value in `hire`, so one
  // thing is wrong at a time.
  const send = (form: object) => personnel.post(call('sendEmployeeApproval'), { ...hire, ...form })
  expect((await send({ mobile: '13800000027' })).msg).toBe('该手机号的员工已在花名册中')
  expect((await send({ mobile: '139' })).msg).toBe('请输入正确的手机号')

  // The head of the department where he is to work decides.
  const id = idOf(await send({ probation_type: 72, expect_to_formal_time: '2026-06-20' }))
  // Another may ask for him as well, but he comes to one of them only.
  const other = idOf(await send({ entry_date: '2026-03-25' }))
  // Both requests could be sent because neither was agreed to. The first agreement takes the
  // mobile, and from then on the second request can't be agreed to and a third can't be sent.
  await agree(head, id)
  expect(await agree(head, other)).toMatchObject({ msg: '沈一舟的入职已在办理中' })
  expect(await send({})).toMatchObject({ msg: '沈一舟的入职已在办理中' })
  const account = () => house.people.accountByMobile(hire.mobile)
  // The account comes with the first day, not with the agreement: there is none on the 19th, and
  // one on the 20th.
  to('2026-03-19')
  expect(account()).toBeUndefined()
  to('2026-03-20')
  expect(house.people.staffOf(account()!.staff_account_id, customer_id)).toMatchObject({
    depart_id,
    staff_status: PROBATION,
    entry_date: '2026-03-20',
  })
  // From then on he leaves by a resignation only.
  const back = await personnel.post(call('revoke'), { staff_approval_id: id, remarks: '填错了' })
  expect(back.msg).toBe('沈一舟已入职，不能撤销，请办理离职')
})

it('makes somebody regular on his day, and only who is on probation', async () => {
  const { house, to, head, xiao, about } = open()
  const form = { applicant: xiao.staff_id, to_formal_time: '2026-03-15' }
  const send = () => xiao.post(call('sendFormalApproval'), form)
  expect((await send()).msg).toBe('萧逸辰不在试用期，无需转正')
  // He starts as a regular employee, so the first try is refused. Putting him on probation
  // directly makes the same form acceptable.
  house.people.changeStaff(xiao.staff_id, { staff_status: PROBATION })
  await agree(head, idOf(await send()))
  to('2026-03-14')
  expect(about(xiao.staff_id)).toMatchObject({ staff_status: PROBATION })
  to('2026-03-15')
  expect(about(xiao.staff_id)).toMatchObject({ staff_status: 53 })

  // Who has left before his day doesn't come back by it.
  const applicant = house.as(26).staff_id
  house.people.changeStaff(applicant, { staff_status: PROBATION })
  const later = await xiao.post(call('sendFormalApproval'), { applicant, to_formal_time: '2026-03-20' })
  await agree(head, idOf(later))
  house.people.leave(applicant)
  to('2026-03-20')
  // The agreed change falls due on this very day, but he left before it, so 55 stays and doesn't
  // turn into the 53 seen above.
  expect(about(applicant)).toMatchObject({ staff_status: 55 })
})

it('lends somebody to another department and back, until the request is taken back', async () => {
  const { house, to, head, xiao, about } = open()
  const home = about(xiao.staff_id)!.depart_id
  const change_department = about(house.as(3).staff_id)!.depart_id
  const move = { applicant: xiao.staff_id, abnormal_type: 385, change_department, date: '2026-03-12' }
  const send = (end_date: string) => xiao.post(call('sendAbnormalApproval'), { ...move, end_date })
  expect((await send('')).msg).toBe('请选择借调结束日期')
  expect((await send('2026-03-11')).msg).toBe('借调截止日期必须大于等于生效日期')
  const id = idOf(await send('2026-03-20'))
  // His head lets him go before that of the new department takes him.
  expect((await agree(house.as(2), id)).code).toBe(422)
  await agree(head, id)
  await agree(house.as(2), id)
  expect(about(xiao.staff_id)!.depart_id).toBe(home)
  to('2026-03-12')
  expect(about(xiao.staff_id)!.depart_id).toBe(change_department)
  // The end date is still a day of the loan: lent until the 20th, he is home on the 21st.
  to('2026-03-21')
  expect(about(xiao.staff_id)!.depart_id).toBe(home)

  // The form still begins on 2026-03-12, which is past by now. The loan is looked for after the
  // next turn of the day.
  const second = idOf(await send('2026-04-20'))
  for (const leader of [head, house.as(2)]) await agree(leader, second)
  to('2026-03-22')
  expect(about(xiao.staff_id)!.depart_id).toBe(change_department)
  await xiao.post(call('revoke'), { staff_approval_id: second, remarks: '项目取消' })
  // Taking back what was agreed to needs the same two to agree again, under the same number. He is
  // then home at once, without another `to`.
  for (const leader of [head, house.as(2)]) await agree(leader, second)
  expect(about(xiao.staff_id)!.depart_id).toBe(home)
})

it('lets somebody go on his last day, and hands on his department and what he had to decide', async () => {
  const { house, to, boss, head, xiao, about } = open()
  const { staff_id, depart_id } = about(head.staff_id)!
  const form = { applicant: staff_id, expect_dimission_date: '2026-03-31', is_black: '2' }
  const send = (more: object) => head.post(call('sendDimissionApproval'), { ...form, ...more })
  // Nobody lets his own people go alone.
  const other = idOf(await send({ applicant: xiao.staff_id, dimission_reason: 241 }))
  expect(house.approvals.store.get(other)!.approval_status).toBe(329)
  await head.post(call('revoke'), { staff_approval_id: other })
  expect((await send({ dimission_reason: 7 })).msg).toBe('请选择离职原因')
  // The successor named here gets the department and the open decisions when the last day comes.
  const id = idOf(await send({ dimission_reason: 241, inherit_staff_id: xiao.staff_id }))
  await agree(boss, id)
  to('2026-03-12')
  expect(about(staff_id)).toMatchObject({ staff_status: 54 })
  const trip = { start_time: '2026-04-01 09:00', end_time: '2026-04-01 18:00', remarks: '巡检' }
  // Sent while the head is still there, so that it waits for him. Once he has left, the
  // successor's agreement to the same request is accepted.
  const waiting = idOf(await house.as(26).post(call('sendOutApproval'), trip))
  to('2026-03-31')
  expect(about(staff_id)).toMatchObject({ staff_status: 55 })
  expect(house.people.headOf(depart_id)?.staff_id).toBe(xiao.staff_id)
  expect((await agree(xiao, waiting)).code).toBe(200)
})
