/*
 * Walks the invitation endpoints through a test house whose clock is moved by hand. The first test
 * takes one code from issue through renewal and SMS proof to expiry. The second flips the switch
 * for outside applicants while the code stays the same. Refusals show up as code 422 in the reply.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'

it('opens the client for employees who were invited, and renews invitations', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const invite = async (reset: number) =>
    (await personnel.post('desktop/hr.Staff/GetIdentifyingCode', { reset })).data as Record<string, string>
  const counts = async () => (await personnel.post('desktop/hr.Staff/GetOpeningStatistics')).data
  const first = await invite(0)
  expect(await invite(0)).toEqual(first)
  expect(first.expires_time).toMatch(/^2026-03-18/)

  const { staff_id, staff_account_id } = house.as(3)
  // Cleared before `before` is counted, so that the acceptance further down moves exactly one
  // person from not_open to is_open.
  house.people.changeStaff(staff_id, { opened: 0 })
  const before = (await counts()) as { is_open: number; not_open: number }
  const second = await invite(1)
  expect(second.customer_invitation_code).not.toBe(first.customer_invitation_code)
  const { mobile } = house.people.account(staff_account_id)!
  const phone = house.as(7)
  // What was handed out before still works, for its week.
  const accept = async (mobile: string, sms_code = '888888') => {
    const code = first.customer_invitation_code
    const sent = await phone.post('phone/staff.Invitation/sendSms', { code, mobile })
    return sent.code === 200 ? phone.post('phone/staff.Invitation/accept', { code, mobile, sms_code }) : sent
  }
  expect(await accept('13800000007')).toMatchObject({ code: 422 })
  expect(await accept(mobile, '111111')).toMatchObject({ code: 422, msg: '验证码错误' })
  // The failed try above already had a code sent to this number; the next try sends another, 61
  // seconds later.
  house.service.clock.advance(61_000)
  expect(await accept(mobile)).toMatchObject({ code: 200, data: { real_name: '陈思雨' } })
  expect(await counts()).toMatchObject({ is_open: before.is_open + 1, not_open: before.not_open - 1 })
  // Eight days outlast the week of both codes, so the first is refused, and a request without
  // reset has to replace the second.
  house.service.clock.advance(8 * 86_400_000)
  expect(await accept(mobile)).toMatchObject({ code: 422, msg: expect.stringContaining('失效') as string })
  expect((await invite(0)).customer_invitation_code).not.toBe(second.customer_invitation_code)
})

it('lets nobody from outside apply where the company does not want it', async () => {
  const house = openTestHouse()
  const [personnel, outsider] = [house.as(5), house.as(7)]
  const { customer_invitation_code: code } = (await personnel.post('desktop/hr.Staff/GetIdentifyingCode'))
    .data as Record<string, string>
  const find = () => outsider.post('desktop/staff.Company/JoinCompanyByCode', { type: 1, code })
  // Closed comes first, so the 200 shows that the same code finds the company again once applying
  // is allowed.
  for (const [is_apt_white_list_reg, answer] of [
    [2, 422],
    [1, 200],
  ]) {
    await personnel.post('desktop/hr.Staff/EditIsSptWhiteListReg', { is_apt_white_list_reg })
    expect(await find()).toMatchObject({ code: answer })
  }
  expect((await house.as(3).post('desktop/hr.Staff/GetIdentifyingCode')).code).toBe(422)
})
