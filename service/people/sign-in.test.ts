/*
 * Sends sign-in calls through `handleCall` as a client would, and looks at the reply codes and at
 * the frames pushed to open connections. Each test opens a house of its own, so wrong tries, sent
 * codes and sessions don't carry over from one test to the next. Within a test they do, and the
 * steps build on each other. Limits of minutes are reached by `clock.advance`, without waiting.
 */
import { describe, expect, it } from 'vitest'
import type { Frame } from '../frame.ts'
import { handleCall, type Reply } from '../reply.ts'
import { openTestHouse, type TestHouse } from '../testing.ts'

const MINUTE = 60_000
const MOBILE = '13800000003'

const posts = (house: TestHouse) => async (path: string, input: object) =>
  (await handleCall(house, { method: 'POST', path, input }))!
const tokenOf = (reply: Reply) => (reply.data as { 'X-Token': string })['X-Token']

describe('signing in', () => {
  it('takes the right password only, and after many wrong ones an SMS code', async () => {
    const house = openTestHouse()
    const post = posts(house)
    const signIn = (password: string, mobile = MOBILE) =>
      post('desktop/staff.Auth/passwordLogin', { mobile, password })

    const unknown = await signIn('velqa-demo', '13900000000')
    const wrong = await signIn('velqa')
    expect([unknown.code, wrong.code]).toEqual([422, 422])
    // Nobody learns from the answer which numbers have an account.
    expect(unknown.msg).toBe(wrong.msg)
    // This success also clears the count of the wrong try above, so the five guesses below start
    // from zero.
    expect((await signIn('velqa-demo')).data).toMatchObject({
      Myinfo: { staff: { real_name: '陈思雨' }, customer: { customer_id: 1001 }, is_attendance_group: 1 },
    })

    // The limit is looked at before the password, so after five guesses even the right one gets
    // 402. Sixteen minutes later the count no longer holds it back.
    for (let i = 0; i < 5; i++) await signIn('guess')
    expect((await signIn('velqa-demo')).code).toBe(402)
    house.service.clock.advance(16 * MINUTE)
    expect((await signIn('velqa-demo')).code).toBe(200)
  })

  it('takes a code that was sent, once, in time', async () => {
    const house = openTestHouse()
    const { clock } = house.service
    const post = posts(house)
    const send = async () => (await post('desktop/staff.Auth/SenSms', { mobile: MOBILE })).code
    const signIn = async (code = '888888') =>
      (await post('desktop/staff.Auth/mobileCodeLogin', { mobile: MOBILE, code })).code

    expect(await signIn()).toBe(422)
    expect(await send()).toBe(200)
    expect(await send()).toBe(422)
    // A wrong try is counted but leaves the code in place, so the right one works on the next line
    // and is used up there.
    expect(await signIn('000000')).toBe(422)
    expect(await signIn()).toBe(200)
    expect(await signIn()).toBe(422)

    clock.advance(MINUTE)
    expect(await send()).toBe(200)
    clock.advance(6 * MINUTE)
    expect(await signIn()).toBe(422)

    expect(await send()).toBe(200)
    // Five wrong tries use up the code: `tries` reaches 5 and the right one is refused although it
    // is fresh.
    for (let i = 0; i < 5; i++) await signIn('000000')
    expect(await signIn()).toBe(422)
    expect((await post('desktop/staff.Auth/SenSms', { mobile: '1390000' })).code).toBe(422)
  })

  it('says how long there is no other code, and takes the first one again from who was kept out', async () => {
    const house = openTestHouse()
    const post = posts(house)
    const { staff_id } = house.as(3)
    // He stays in his company but may not use the app, so `begin` refuses after the code was found
    // right. `sms.check` then doesn't delete the code, which is why it works at the end.
    house.people.changeStaff(staff_id, { opened: 0 })
    await post('desktop/staff.Auth/SenSms', { mobile: MOBILE })
    const signIn = () => post('desktop/staff.Auth/mobileCodeLogin', { mobile: MOBILE, code: '888888' })
    expect((await signIn()).msg).toBe('您的员工端尚未开通，请联系人事部门')
    // Of the 60 seconds between two codes 18 are over, which leaves the 42 in the message.
    house.service.clock.advance(18_000)
    expect((await post('desktop/staff.Auth/SenSms', { mobile: MOBILE })).msg).toBe(
      '验证码发送过于频繁，请42秒后再试',
    )
    house.people.changeStaff(staff_id, { opened: 1 })
    expect((await signIn()).code).toBe(200)
  })

  it('answers 201 to who is in no company, with a token that lets him join one', async () => {
    const house = openTestHouse()
    const reply = await posts(house)('desktop/staff.Auth/passwordLogin', {
      mobile: '13800000007',
      password: 'velqa-demo',
    })
    // Without a company `begin` still starts a session: 201 comes with a token, unlike a refusal.
    expect(reply.code).toBe(201)
    const call = (path: string) => handleCall(house, { method: 'GET', path, token: tokenOf(reply) })
    expect((await call('desktop/staff.Company/GetJoinCompany'))!.data).toHaveLength(2)
    expect((await call('desktop/staff.Company/PhoneBook'))!.code).toBe(201)
  })
})

it('keeps one session for each kind of device, and tells the one that ends', async () => {
  const house = openTestHouse()
  const first = house.signIn(3)
  const phone = house.signIn(3, 'phone')
  // Same kind of device as `first`, so this ends `first` and leaves the phone's session alone.
  const second = house.signIn(3)

  expect(first.pushed).toEqual([
    { action: 'message_notice', notice_data: { type: 100, request_client_id: '' } },
  ])
  // `mode_type` tells two cases apart: '0' for a session that was ended, '1' below for a call
  // without a token.
  expect(await first.get('desktop/staff.MyInfo/GetMyinfo')).toMatchObject({ code: -1, mode_type: '0' })
  for (const one of [second, phone]) expect((await one.get('desktop/staff.MyInfo/GetMyinfo')).code).toBe(200)

  house.service.push(second.staff_account_id, { action: 'chat_msg' })
  // The 1 of `first` is the notice from before; the other two got the chat message.
  expect([first, second, phone].map((one) => one.pushed.length)).toEqual([1, 1, 1])
  expect(await handleCall(house, { method: 'GET', path: 'desktop/staff.MyInfo/GetMyinfo' })).toMatchObject({
    code: -1,
    mode_type: '1',
  })
})

it('binds a window to the account of its own session only', async () => {
  const house = openTestHouse()
  const [chen, wang] = [house.as(3), house.as(4)]
  const heard: Frame[] = []
  const client_id = house.channel.open((frame) => heard.push(frame))
  // The session is that of `wang` each time; what differs is the `uid` it claims.
  const bind = (uid: number) => wang.post('desktop/staff.Auth/bindClient', { client_type: 3, client_id, uid })

  expect((await bind(chen.staff_account_id)).code).toBe(422)
  house.service.push(chen.staff_account_id, { action: 'chat_msg' })
  expect(heard).toEqual([{ action: 'connect', client_id }])
  expect(await bind(wang.staff_account_id)).toMatchObject({ code: 200, data: { client_id } })
  house.service.push(wang.staff_account_id, { action: 'chat_msg' })
  expect(heard.at(-1)).toEqual({ action: 'chat_msg' })
  house.channel.close(client_id)
  expect((await bind(wang.staff_account_id)).code).toBe(422)
})

describe('the QR code', () => {
  // Plays the sign-in page of the desktop: it opens a connection and asks for a code tied to it.
  // `heard` goes on filling while the test runs, so later frames are read from it.
  async function showCode(house: TestHouse) {
    const heard: Frame[] = []
    const socket_id = house.channel.open((frame) => heard.push(frame))
    const input = { socket_id }
    const reply = await handleCall(house, { method: 'GET', path: 'desktop/staff.Auth/getQrcode', input })
    return { heard, qrcode_content: (reply!.data as { qrcode: string }).qrcode }
  }

  it('lets the desktop in when the phone agrees, once', async () => {
    const house = openTestHouse()
    const phone = house.signIn(3, 'phone')
    const { heard, qrcode_content } = await showCode(house)
    expect((await phone.post('phone/staff.Auth/readQrcode')).data).toEqual({ qrcode_content })
    await phone.post('phone/staff.Auth/scanQrcode', { qrcode_content })
    await phone.post('phone/staff.Auth/acceptLogin', { qrcode_content })
    // The key is random, so it is taken from the last frame; `slice(1)` skips the `connect` frame.
    const auth_key = heard.at(-1)!.auth_key
    expect(heard.slice(1)).toEqual([{ action: 'code_scaned' }, { action: 'accept_login', auth_key }])

    const enter = () => posts(house)('desktop/staff.Auth/authLogin', { auth_key: String(auth_key) })
    expect((await enter()).data).toMatchObject({ Myinfo: { staff: { real_name: '陈思雨' } } })
    // Redeeming the key removes the code, so neither the key nor the code works again.
    expect((await enter()).code).toBe(422)
    // A code that was used opens nothing for somebody else either.
    expect(
      (await house.signIn(4, 'phone').post('phone/staff.Auth/acceptLogin', { qrcode_content })).code,
    ).toBe(422)
  })

  it('is worth nothing once it is cancelled or old', async () => {
    const house = openTestHouse()
    const phone = house.signIn(3, 'phone')
    const cancelled = await showCode(house)
    await phone.post('phone/staff.Auth/cancelLogin', { qrcode_content: cancelled.qrcode_content })
    expect(cancelled.heard.at(-1)).toEqual({ action: 'cancel_login' })
    const old = await showCode(house)
    // Four minutes is past the three for which a code can be accepted.
    house.service.clock.advance(4 * MINUTE)
    for (const { qrcode_content } of [cancelled, old])
      expect((await phone.post('phone/staff.Auth/acceptLogin', { qrcode_content })).code).toBe(422)
  })
})

it('opens a page of the staff site with a code that works once, for its owner and for a minute', async () => {
  const house = openTestHouse()
  const [chen, wang] = [house.as(3), house.as(4)]
  const self = { staff_id: chen.staff_id, customer_id: 1001 }
  const codeFor = async () =>
    ((await chen.post('/desktop/staff.Auth/noLoginRequired', self)).data as { token: string }).token
  const open = (tempCode: string, staff_id = self.staff_id) =>
    posts(house)('site/staff.Auth/tempCodeLogin', { tempCode, staff_id, customer_id: 1001 })

  // The ids in the input are those of `chen`, and a code for them isn't given to another session.
  expect((await wang.post('/desktop/staff.Auth/noLoginRequired', self)).code).toBe(422)
  const code = await codeFor()
  expect(await open(code)).toMatchObject({ code: 200, data: { staff: { real_name: '陈思雨' } } })
  expect((await open(code)).code).toBe(422)
  // A fresh code, so the refusal comes from the other `staff_id` and not from the code being used.
  expect((await open(await codeFor(), wang.staff_id)).code).toBe(422)
  const late = await codeFor()
  house.service.clock.advance(2 * MINUTE)
  expect((await open(late)).code).toBe(422)
  // Opening the staff site didn't end the desktop session that asked for the code.
  expect((await chen.get('desktop/staff.MyInfo/GetMyinfo')).code).toBe(200)
})
