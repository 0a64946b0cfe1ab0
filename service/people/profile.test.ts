/*
 * Drives what a person does to his own account, then asks other calls and the people directory
 * what became of it. Each test opens a house of its own, so the accounts it changes are fresh. The
 * number given to `house.as` is also the ending of a seeded mobile number: person 3 has
 * 13800000003. A code is asked for before it is used, and replies are compared by code, 200 when
 * taken and 422 when refused, or by message where the reason matters.
 */
import { expect, it } from 'vitest'
import { handleCall } from '../reply.ts'
import { openTestHouse } from '../testing.ts'

it('changes password and mobile number only with the code sent for it', async () => {
  const house = openTestHouse()
  const chen = house.as(3)
  const edit = (what: string, input: object) => chen.post(`desktop/staff.MyInfo/${what}`, input)
  const signIn = async (mobile: string, password: string) =>
    (await handleCall(house, {
      method: 'POST',
      path: 'phone/staff.Auth/passwordLogin',
      input: { mobile, password },
    }))!.code

  // This number is that of person 4, and a code for the password goes only to one's own.
  expect((await edit('SensSmsForEditPasword', { mobile: '13800000004' })).code).toBe(422)
  expect((await edit('SensSmsForEditPasword', { mobile: '13800000003' })).code).toBe(200)
  // The code was sent for the purpose `password`, so cancelling the account doesn't take it.
  expect((await edit('UnAccount', { code: '888888' })).code).toBe(422)
  // Three characters are fewer than the 6 needed. The length is looked at before the code, which
  // is why the same code still works in the next call.
  expect((await edit('EditPasword', { password: '123', code: '888888' })).code).toBe(422)
  expect((await edit('EditPasword', { password: 'new-secret', code: '888888' })).code).toBe(200)
  expect(await signIn('13800000003', 'velqa-demo')).toBe(422)

  // Person 4 has this number and a name, so it isn't free.
  expect((await edit('SenSmsForEditMobile', { mobile: '13800000004' })).code).toBe(422)
  expect((await edit('SenSmsForEditMobile', { mobile: '13911112222' })).code).toBe(200)
  // Both numbers are free, but the code went to the one ending in 2222 and counts for that one
  // alone.
  expect((await edit('EditMobile', { mobile: '13911113333', code: '888888' })).code).toBe(422)
  expect((await edit('EditMobile', { mobile: '13911112222', code: '888888' })).code).toBe(200)
  // The password set further up still holds after the number has changed.
  expect(await signIn('13911112222', 'new-secret')).toBe(200)
})

it('cancels an account, which its companies may open again, but never leaves one without its owner', async () => {
  const house = openTestHouse()
  const { people } = house
  // Person 6 works in two companies, person 5 does personnel work in the first of them, and person
  // 1 owns that one.
  const [owner, both, personnel] = [house.as(1), house.as(6), house.as(5)]
  const mobile = '13800000006'
  // Owning a company is checked before the code, so none has to be sent here.
  expect((await owner.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(422)

  const uid = both.staff_account_id
  // Reads his staff entry in each company anew at each call, so that the state before and after
  // can be compared.
  const works = () => people.companiesOf(uid).map(({ customer_id }) => people.staffOf(uid, customer_id)!)
  const before = works()
  // The chat is opened while he still has his account; the same group is then written to after he
  // has cancelled and after he is back.
  const { data: talk } = await personnel.get('desktop/mit.chat_user/get_colleague_group_id', { uid })
  const say = () =>
    personnel.post('desktop/mit.chat/send', { ...(talk as { group_id: number }), type: 1, content: '您好' })
  const find = () => personnel.get('desktop/mit.chat_user/search_account', { keyword: mobile })
  const onPhone = async (path: string, input: object) => {
    // Two minutes pass before each call, so no two codes for his number are sent at the same
    // moment.
    house.service.clock.advance(120_000)
    return (await handleCall(house, { method: 'POST', path: `phone/staff.${path}`, input }))!
  }
  // Gives the reply of the second call, as some checks need its message and others its data.
  const signIn = async () => {
    await onPhone('Auth/SenSms', { mobile })
    return onPhone('Auth/mobileCodeLogin', { mobile, code: '888888' })
  }

  await both.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile })
  expect((await both.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(200)
  // Not the answer for "signed in elsewhere": the client says goodbye by itself.
  expect(await both.get('desktop/staff.Company/GetMyCompany')).toMatchObject({ code: -1, mode_type: '2' })
  // 101 is `ClientNotice.cancelled`, the last thing pushed to his client.
  expect(both.pushed.at(-1)).toMatchObject({ action: 'message_notice', notice_data: { type: 101 } })
  // Both entries stay as they were except for two flags: `opened` is set on each entry,
  // `activated` on the account, and the entries show both.
  expect(works()).toEqual(before.map((staff) => ({ ...staff, activated: 0, opened: 0 })))
  // The code itself is accepted; he is turned away because no company has the client open for him.
  expect((await signIn()).msg).toBe('您的员工端尚未开通，请联系人事部门')
  expect((await say()).msg).toBe('对方账号已注销，无法接收消息')
  expect((await find()).msg).toBe('未搜索到该用户')

  // One of them invites him again.
  const { data: invitation } = await personnel.post('desktop/hr.Staff/GetIdentifyingCode')
  const { customer_invitation_code: code } = invitation as { customer_invitation_code: string }
  // Two codes are at work: `code` names the invitation, and the one sent here proves that he holds
  // the number.
  await onPhone('Invitation/sendSms', { code, mobile })
  expect((await onPhone('Invitation/accept', { code, mobile, sms_code: '888888' })).code).toBe(200)
  expect([(await say()).code, (await find()).code]).toEqual([200, 200])
  // Accepting opens the entry that he had before, with the same `staff_id`, and adds no second
  // one.
  expect((await signIn()).data).toMatchObject({ Myinfo: { staff: { staff_id: before[0]!.staff_id } } })
  // Only the company that invited him is open again; the other one stays closed.
  expect(people.openFor(uid)).toHaveLength(1)
})

it('frees the number of who has cancelled his account once he works nowhere any more', async () => {
  const house = openTestHouse()
  const { people, service } = house
  const [one, personnel] = [house.as(4), house.as(5)]
  const mobile = '13800000004'
  // Kept from before the cancelling, to compare with whoever has the number later.
  const { staff_id, staff_account_id } = one
  await one.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile })
  await one.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })
  const { depart_id } = people.staff(staff_id)!
  const newcomer = { real_name: '叶知秋', mobile, depart_id, id_card_type: 4 }
  // Called twice with the same form: the first is refused while he still works there, the second
  // is taken once he has left.
  const add = async () => (await personnel.post('desktop/hr.Staff/add', newcomer)).code
  expect(await add()).toBe(422)
  people.leave(staff_id)

  // Whoever has it now doesn't find the chats of the one before.
  service.clock.advance(120_000)
  const onPhone = (path: string, input: object) =>
    handleCall(house, { method: 'POST', path: `phone/staff.Auth/${path}`, input })
  await onPhone('SenSms', { mobile })
  await onPhone('mobileCodeLogin', { mobile, code: '888888' })
  // Signing in with a number that is nobody's makes an account without a name.
  expect(people.accountByMobile(mobile)).toMatchObject({ real_name: '' })
  expect(people.accountByMobile(mobile)!.staff_account_id).not.toBe(staff_account_id)
  // That nameless account doesn't stand in the way of adding somebody with its number.
  expect(await add()).toBe(200)
})

// Both cases use the number of person 4. The second also repeats his name, 王子轩, which is how he is
// recognised as the one who left.
it.each([
  ['a newcomer', { real_name: '叶知秋', id_card_type: 1, id_card: '110101199003078048' }],
  ['himself, when he comes back', { real_name: '王子轩', id_card_type: 4 }],
])('leaves the number of who has cancelled his account and left to %s', async (_, told) => {
  const house = openTestHouse()
  const [one, personnel] = [house.as(4), house.as(5)]
  const mobile = '13800000004'
  const { depart_id } = house.people.staff(one.staff_id)!
  await one.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile })
  await one.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })
  house.people.leave(one.staff_id)
  // The day moves on after he has left, while the entry date asked for below lies before that.
  house.to('2026-03-16')
  // Who comes back doesn't begin before he had left, whoever asks for him.
  const asked = { applicant_name: told.real_name, mobile, sex: 1, depart_id, entry_date: '2026-03-02' }
  const { msg } = await house.as(2).post('desktop/approval.StaffApproval/sendEmployeeApproval', asked)
  // The message says that the entry date is earlier than the last leaving date. A newcomer has no
  // such date, so it must be absent for him.
  expect(msg.includes('入职日期早于上次的离职日期')).toBe(told.real_name === '王子轩')
  expect(await personnel.post('desktop/hr.Staff/add', { ...told, mobile, depart_id })).toMatchObject({
    code: 200,
  })
  const onPhone = (path: string, input: object) =>
    handleCall(house, { method: 'POST', path: `phone/staff.Auth/${path}`, input })
  // The number has to work for signing in too, whichever of the two has it now.
  await onPhone('SenSms', { mobile })
  expect(await onPhone('mobileCodeLogin', { mobile, code: '888888' })).toMatchObject({ code: 200 })
})

it('takes an uploaded picture for an avatar, and nothing from elsewhere', async () => {
  const house = openTestHouse()
  const chen = house.as(3)
  const upload = (type: string) =>
    chen.post('api/registration.Info/UpPhoto', {}, [{ name: '我.png', type, bytes: Buffer.from('png') }])
  const set = async (avatar: string) => (await chen.post('desktop/staff.MyInfo/SetAvatar', { avatar })).code

  expect((await upload('text/html')).code).toBe(422)
  const { path } = (await upload('image/png')).data as { path: string }
  // An address that the service keeps no file for is refused, whatever it points to.
  expect(await set('https://elsewhere.example/me.png')).toBe(422)
  // The upload gives the path without `storage/`; the avatar is set and read back with it.
  expect(await set(`storage/${path}`)).toBe(200)
  expect((await chen.get('desktop/staff.MyInfo/GetMyinfo')).data).toMatchObject({
    staff: { avatar: `storage/${path}` },
  })
  house.close()
})
