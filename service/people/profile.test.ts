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

  expect((await edit('SensSmsForEditPasword', { mobile: '13800000004' })).code).toBe(422)
  expect((await edit('SensSmsForEditPasword', { mobile: '13800000003' })).code).toBe(200)
  expect((await edit('UnAccount', { code: '888888' })).code).toBe(422)
  expect((await edit('EditPasword', { password: '123', code: '888888' })).code).toBe(422)
  expect((await edit('EditPasword', { password: 'new-secret', code: '888888' })).code).toBe(200)
  expect(await signIn('13800000003', 'velqa-demo')).toBe(422)

  expect((await edit('SenSmsForEditMobile', { mobile: '13800000004' })).code).toBe(422)
  expect((await edit('SenSmsForEditMobile', { mobile: '13911112222' })).code).toBe(200)
  expect((await edit('EditMobile', { mobile: '13911113333', code: '888888' })).code).toBe(422)
  expect((await edit('EditMobile', { mobile: '13911112222', code: '888888' })).code).toBe(200)
  expect(await signIn('13911112222', 'new-secret')).toBe(200)
})

it('cancels an account everywhere, but never leaves a company without its owner', async () => {
  const house = openTestHouse()
  const [owner, both] = [house.as(1), house.as(6)]
  expect((await owner.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(422)

  await both.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile: '13800000006' })
  expect((await both.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(200)
  // Not the answer for "signed in elsewhere": the client says goodbye by itself.
  expect(await both.get('desktop/staff.Company/GetMyCompany')).toMatchObject({ code: -1, mode_type: '2' })
  expect(house.people.companiesOf(both.staff_account_id)).toEqual([])
  expect(house.people.accountByMobile('13800000006')).toBeUndefined()
  expect(house.people.account(both.staff_account_id)!.real_name).toBe('孙博文')
  const { data } = await house
    .as(5)
    .post('desktop/hr.Staff/list', { employee_status: [55], search_value: '孙博文' })
  expect(data).toMatchObject({ list: { data: [{ mobile: '', dimission_time: '2026-03-11' }] } })
  expect(both.pushed.at(-1)).toMatchObject({ action: 'message_notice', notice_data: { type: 101 } })
})

it('takes an uploaded picture for an avatar, and nothing from elsewhere', async () => {
  const house = openTestHouse()
  const chen = house.as(3)
  const upload = (type: string) =>
    chen.post('api/registration.Info/UpPhoto', {}, [{ name: '我.png', type, bytes: Buffer.from('png') }])
  const set = async (avatar: string) => (await chen.post('desktop/staff.MyInfo/SetAvatar', { avatar })).code

  expect((await upload('text/html')).code).toBe(422)
  const { path } = (await upload('image/png')).data as { path: string }
  expect(await set('https://elsewhere.example/me.png')).toBe(422)
  expect(await set(`storage/${path}`)).toBe(200)
  expect((await chen.get('desktop/staff.MyInfo/GetMyinfo')).data).toMatchObject({
    staff: { avatar: `storage/${path}` },
  })
  house.close()
})
