/*
 * Drives the pay slip endpoints over a test house, as the staff who sign in to it. Nearly every
 * case runs the same way: a notice gives the slip id, the password gives a token, and id and token
 * together open or confirm the slip. Months reach the staff by seeding, by a control call or by
 * moving the clock past a month's end. Each test opens its own house, so spent guesses, new
 * passwords and issued months don't carry over.
 */
import { expect, it } from 'vitest'
import { NoticeType } from '../../notices/kinds.ts'
import { openTestHouse, type TestPerson } from '../../testing.ts'

const call = (name: string) => `desktop/payslip.StaffPaySlip/${name}`
const SIGN = 'data:image/png;base64,iVBORw0KGgo='
/**
 * Figures arrive as strings or numbers, so the tests pass them through `Number` before reckoning.
 * `header_list` names the columns whose values stand in `serialize_field`, position by position.
 */
interface Slip {
  info: Record<string, string | number> & { serialize_field: string[] }
  header_list: string[]
}
interface Notice {
  encry_relation_id: string
  remind_type: number
  is_read: number
  remind_status_cn: string
}
/**
 * Asks for both kinds because confirming a slip turns its card from `remind_type` 3 into 4; with 3
 * alone a confirmed slip would drop out. The latest notice sent comes first, whatever month it is
 * about.
 */
const notices = async (by: TestPerson) =>
  (
    (await by.get('desktop/staff.Message/systemRemindListSlip', { remind_type: '3,4' })).data as {
      list: { data: Notice[] }
    }
  ).list.data
/**
 * A refused password gives '' instead of throwing, so a test can compare failure and success in
 * the same way.
 */
async function unlock(by: TestPerson, staff_pay_slip_id: string, password: string) {
  const { data } = await by.post(call('inputPassword'), { staff_pay_slip_id, password })
  return (data as { token: string } | null)?.token ?? ''
}
const open = (by: TestPerson, staff_pay_slip_id: string, token: string) =>
  by.get(call('payslipDetails'), { staff_pay_slip_id, token })

it('shows people what they were paid behind a password of their own, and nobody else', async () => {
  const house = openTestHouse({ control: true })
  const [me, mate] = [house.as(3), house.as(4)]
  const [{ encry_relation_id: id }] = (await notices(me)) as [Notice]
  expect((await open(me, id, 'guessed')).code).toBe(422)
  expect((await mate.get(call('inputPassword'), { staff_pay_slip_id: id })).code).toBe(422)
  // A token that really holds for the mate parts the two refusals: with it he still can't find a
  // slip that isn't his, and in my hands the token itself is turned down.
  const theirs = await unlock(mate, (await notices(mate))[0]!.encry_relation_id, '000004')
  expect((await open(mate, id, theirs)).code).toBe(422)
  expect((await open(me, id, theirs)).code).toBe(422)

  const token = await unlock(me, id, '000003')
  const { info, header_list } = (await open(me, id, token)).data as Slip
  expect(info).toMatchObject({ month: '2026-02', is_hide: 0, is_see: 1, receive_status: 0 })
  // Whole cents keep the sums exact: '15560.00' becomes 1556000, and rounding removes what
  // floating point adds in the multiplication.
  const values = info.serialize_field.map((value) => Math.round(Number(value) * 100))
  expect(header_list).toHaveLength(values.length)
  // The last three columns are deductions and all before them is earned, so a column added at the
  // end of the list would shift this split.
  const [earned, deducted] = [values.slice(0, -3), values.slice(-3)]
  const sum = (cents: number[]) => cents.reduce((all, one) => all + one, 0)
  expect(sum(earned)).toBe(Math.round(Number(info.salary_payable) * 100))
  expect(sum(earned) - sum(deducted)).toBe(Math.round(Number(info.paid_salary) * 100))

  // Some minutes later it takes the password again.
  house.service.clock.advance(5 * 60_000)
  // Five minutes are the 300 seconds of a usual sheet, so 300 - 300 leaves 0. The old token is
  // still answered, but with blanks in place of the amounts.
  expect((await open(me, id, token)).data).toMatchObject({
    info: { is_hide: 1, hide_time_left: 0, paid_salary: '', serialize_field: [] },
  })
  // The time counts from the unlocking, so a new token opens the same slip for another full span.
  const again = await unlock(me, id, '000003')
  expect((await open(me, id, again)).data).toMatchObject({ info: { paid_salary: info.paid_salary } })
})

it('lets nobody guess the password, and an SMS set a new one', async () => {
  const house = openTestHouse()
  const me = house.as(3)
  const [{ encry_relation_id: id }] = (await notices(me)) as [Notice]
  // Tries 000004 to 000008. After these five even the right password is refused, which the next
  // line shows.
  for (let guess = 0; guess < 5; guess++) expect(await unlock(me, id, `00000${guess + 4}`)).toBe('')
  expect(await unlock(me, id, '000003')).toBe('')

  const reset = {
    mobile: '13800000003',
    sms: '888888',
    password: 'long enough',
    confirm_password: 'long enough',
  }
  const send = (mobile: string) => me.post('desktop/staff.Auth/SenSms', { mobile, method: 3 })
  // Number and passwords fit here, so what is refused is the code: none has been sent yet.
  expect((await me.post(call('forgetPassword'), reset)).code).toBe(422)
  // A code sent to another number doesn't help, since the number is compared with the account's
  // before the code is looked at.
  await send('13800000004')
  expect((await me.post(call('forgetPassword'), { ...reset, mobile: '13800000004' })).msg).toBe(
    '请输入您登录使用的手机号',
  )
  await send('13800000003')
  expect((await me.post(call('forgetPassword'), reset)).code).toBe(200)
  // The reset replaces the first password and also ends the lock that the five guesses brought.
  expect(await unlock(me, id, '000003')).toBe('')
  expect(await unlock(me, id, 'long enough')).not.toBe('')
  const kept = house.service.db.prepare('SELECT password FROM query_passwords').pluck().get()
  expect(kept).not.toContain('long enough')
})

it('has a slip signed as its month asks for', async () => {
  const house = openTestHouse({ control: true })
  const me = house.as(3)
  const receive = (staff_pay_slip_id: string, token: string, sign = '') =>
    me.post(call('receive'), { staff_pay_slip_id, token, sign })
  await me.post('control/pay-slips', { month: '2025-12', is_sign: 1, is_sign_to_see: 1 })
  // A month can be issued once per company, even with other settings.
  expect((await me.post('control/pay-slips', { month: '2025-12' })).code).toBe(422)
  const [{ encry_relation_id: id }] = (await notices(me)) as [Notice]
  const token = await unlock(me, id, '000003')
  // `is_hide` stays 0 because no time ran out: the amounts are blank only until the slip is
  // confirmed.
  expect((await open(me, id, token)).data).toMatchObject({ info: { is_hide: 0, paid_salary: '' } })
  // Opening a slip that can't be read yet counts neither as seen nor as read.
  expect((await notices(me))[0]).toMatchObject({ remind_status: 1, is_read: 0 })
  expect((await receive(id, token)).msg).toBe('请先签名')
  // The token is checked before anything else, so a good signature can't make up for a missing
  // one.
  expect((await receive(id, '', SIGN)).code).toBe(422)
  // Who presses twice has signed once.
  for (const sign of [SIGN, '']) expect((await receive(id, token, sign)).code).toBe(200)
  // This is the first readable opening, yet the card must stay at status 3 and not fall back to 2,
  // which stands for seen but unconfirmed.
  const { info } = (await open(me, id, token)).data as Slip
  expect(info.receive_status).toBe(1)
  expect(Number(info.paid_salary)).toBeGreaterThan(0)
  expect((await notices(me))[0]).toMatchObject({
    remind_type: 4,
    remind_status: 3,
    remind_status_cn: '已查收',
    is_read: 1,
  })

  await me.post('control/pay-slips', { month: '2025-11', is_face_auth: 1 })
  const [face] = (await notices(me)) as [Notice]
  // The token from the December slip gets this far, as it belongs to the person and not to one
  // slip. A signature doesn't replace the face.
  expect((await receive(face.encry_relation_id, token, SIGN)).msg).toBe('请前往移动端进行人脸签收')

  const { data } = await me.get(call('staffPaySlipList'))
  const { list } = data as { list: { month: string }[] }
  // Sorted by month and not by time of issue: 2025-11 was issued last and still stands last.
  expect(list.map(({ month }) => month)).toEqual(['2026-02', '2026-01', '2025-12', '2025-11'])

  await me.post('desktop/staff.Feedback/feedback', { staff_pay_slip_id: id, content: '餐补少了' })
  // The question reaches person 5 as an approval notice, not as a pay slip notice.
  const heard = house.notices.page(house.people.staff(house.as(5).staff_id)!, NoticeType.approval, {
    page: 1,
    page_size: 1,
    limit: 1,
  })
  expect(heard.data).toMatchObject([
    { content: expect.stringMatching(/^陈思雨对“.+工资条”有疑问：餐补少了$/) },
  ])
  await me.post('control/pay-slip-answer', { back_content: '下月补发' })
  expect((await me.get(call('feedbackReply'), { staff_pay_slip_id: id })).data).toMatchObject({
    list: [{ content: '餐补少了', back_content: '下月补发' }],
  })
})

it('pays what was set on the last day of the month, less the tax on what insurance and fund leave', async () => {
  const house = openTestHouse()
  const [personnel, me] = [house.as(5), house.as(3)]
  const change = 'desktop/hr.StaffChangeSalary/handleChangeSalary'
  const { info } = (await personnel.get(change, { staff_id: me.staff_id })).data as { info: object }
  const raise = { staff_id: me.staff_id, change_salary_reason: 151, change_salary_date: '2026-03-20' }
  // Makes field ids 1 to 4 with 20000 in the first and 0 in the others, so the gross is exactly
  // 20000.
  const item = JSON.stringify([20_000, 0, 0, 0].map((salary, at) => ({ field_id: at + 1, salary })))
  // `raise` is spread after `info` to win over the present values. Both items are the same, so the
  // outcome doesn't hang on whether he is on probation.
  await personnel.post(change, { ...info, ...raise, probation_item: item, regular_item: item })
  house.to('2026-04-02')
  const [{ encry_relation_id: id }] = (await notices(me)) as [Notice]
  // The raise of 20 March counts for the whole month, with no share for the days before it.
  // Deductions come to 20000 - 15560 = 4440.
  expect((await open(me, id, await unlock(me, id, '000003'))).data).toMatchObject({
    info: { month: '2026-03', salary_payable: '20000.00', paid_salary: '15560.00' },
  })
})

it('has a slip for who left in the month, should he stay after all', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(27)
  const day = '2026-03-20'
  const leave = { staff_id, expect_dimission_date: day, salary_settlement_date: day, dimission_reason: 241 }
  await personnel.post('desktop/hr.StaffDimission/handleDimission', leave)
  // March is over and its slips are due before the leaving is called off, so he has to be paid as
  // someone who left on the 20th.
  house.to('2026-04-01', '11:00')
  const stay = { staff_id, employee_status: 53 }
  expect((await personnel.post('desktop/hr.StaffDimission/cancelDimission', stay)).code).toBe(200)
  const { data } = await house.signIn(27).get(call('staffPaySlipList'))
  expect((data as { list: { month: string }[] }).list[0]).toMatchObject({ month: '2026-03' })
})
