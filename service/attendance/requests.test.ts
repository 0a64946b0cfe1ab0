/*
 * Checks by the approval calls how requests for missed punches and changes of shifts are judged,
 * carried out and taken back, and how long a leave is reckoned. A request is sent, `idOf` reads
 * its id, and it takes effect once those who have to approve it `agree`. Taking back a request
 * that was granted runs the same way: `revoke` first, then `agree` with the same id. The effect is
 * read from the roster, the list of missing punches or the messages that were pushed. `exchanging`
 * sets up the same starting point for the tests about two colleagues.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
const idOf = ({ data }: { data: unknown }) => (data as { staff_approval_id: number }).staff_approval_id
/**
 * Serves for a request and for its withdrawal alike; which of the two is agreed to depends on
 * whether `revoke` came before.
 */
const agree = (person: TestPerson, staff_approval_id: number) =>
  person.post(call('approvalAction'), { staff_approval_id, type: 1 })

it('repairs missing punches, each once and three a month', async () => {
  const house = openTestHouse({ control: true })
  const [head, applicant] = [house.as(2), house.as(3)] as [TestPerson, TestPerson]
  const punched = (date: string, times: string) => applicant.post('control/punches', { date, times })
  // The first four days lack their morning punch, one more than the rule lets anybody repair in a
  // month. The other days are complete, so they add nothing to the list.
  for (const day of ['02', '03', '04', '05', '06', '09', '10'])
    await punched(`2026-03-${day}`, day < '06' ? '18:00' : '09:00,18:00')
  const times = ['02', '03', '04', '05'].map((day) => `2026-03-${day} 09:00:00`)
  // Leaves out what the house already has as missing from February; times in this form compare as
  // text.
  const missing = async () =>
    ((await applicant.get(call('getLackOfCardsList'))).data as string[]).filter((time) => time >= '2026-03')
  const repair = (repair_time?: string) =>
    applicant.post(call('senRepairApproval'), { repair_time, remarks: '忘记打卡' })
  const anomalies = () => house.leaves.anomalies(applicant.staff_id, '2026-03')

  expect(await missing()).toEqual(times.toReversed())
  const id = idOf(await repair(times[0]))
  expect((await repair(times[0])).msg).toBe('该时间没有缺卡记录，请重新选择')
  // The request alone takes the punch off the list but leaves the day faulty. It drops out of the
  // count only when the approval has added the clocking.
  expect(anomalies()).toBe(4)
  await agree(head, id)
  expect(anomalies()).toBe(3)
  await repair(times[1])
  await repair(times[2])
  expect((await repair(times[3])).msg).toBe('每月最多补卡3次')

  // The withdrawal deletes both the clocking and the row of the request, so the first time is
  // missing again. The second and third stay off the list, since their requests still run.
  await applicant.post(call('revoke'), { staff_approval_id: id, remarks: '当天请假' })
  await agree(head, id)
  expect(await missing()).toEqual([times[3], times[0]])

  // What is stricter from today on takes nothing from the days before.
  const { cards } = house.attendance
  const me = house.people.staff(applicant.staff_id)!
  const { card_replacement_rule_id } = house.attendance.cardRule(me)
  // The new rule holds from today, while each miss is judged by the rule of its own day, so the
  // list stays as it was.
  cards.change(me, { card_replacement_rule_id, allow_card_replacement: 0, card_replacement_time: 0 })
  expect(await missing()).toEqual([times[3], times[0]])
})

it('repairs what was missed at midnight, though the next day is free', async () => {
  const house = openTestHouse({ control: true })
  const { cards, turns } = house.attendance
  const works = ({ staff_id }: TestPerson) =>
    turns.on(house.people.staff(staff_id)!, '2026-03-06')?.shift_name
  // Picks whoever has the late shift on that day instead of relying on a fixed person.
  const late = [25, 26, 27].map(house.as).find((one) => works(one) === '晚班')!
  const me = house.people.staff(late.staff_id)!
  const [rule] = cards.all(me)
  cards.change(me, { ...rule!, card_replacement_limit: '2' })
  await late.post('control/punches', { date: '2026-03-06', times: '16:00' })
  // The time bears the date of the 7th, but the punch ends the shift of the 6th. `faultOf` asks
  // whether the day of the miss was free, and that is the 6th, a working day. Going by the date in
  // the time would find a free Saturday.
  const repair = { repair_time: '2026-03-07 00:00:00', remarks: '忘记打卡' }
  expect((await late.post(call('senRepairApproval'), repair)).msg).toBe('success')
})

it('changes shifts: for another, with a colleague and back, and between two own days', async () => {
  const house = openTestHouse()
  const [head, dong, xiao] = [25, 26, 27].map(house.as) as [TestPerson, TestPerson, TestPerson]
  type Lookup = { apply_list: { shift_name?: string }; change_list: { shift_name?: string } }
  const on = async (date: string) => {
    const who = { apply_staff_id: dong.staff_id, change_staff_id: xiao.staff_id }
    const { data } = await dong.get(call('getChangeShiftInfo'), { ...who, date })
    const { apply_list, change_list } = data as Lookup
    return [apply_list.shift_name, change_list.shift_name]
  }
  const send = (form: object) =>
    dong.post(call('sendChangeShift'), { applicant: dong.staff_id, change_reason: '有事', ...form })
  const [first, second] = await on('2026-03-16')
  // With equal shifts an exchange would change nothing, and the expectations below would prove
  // nothing.
  expect(first).not.toBe(second)
  expect(await on('2026-03-14')).toEqual([undefined, undefined])

  // Each form breaks one rule, and none of them may leave a trace, as the exchanges below start
  // from the same roster.
  for (const [form, msg] of [
    [{ change_type: 1, change_date: '2026-03-16' }, '请选择新班次'],
    [{ change_type: 2, change_date: '2026-03-16' }, '请选择替换人'],
    [
      { change_type: 2, change_date: '2026-03-16', change_staff_id: house.as(3).staff_id },
      '非排班制不允许调换班',
    ],
    [{ change_type: 3, change_date: '2026-03-16', target_date: '2026-03-16' }, '两个日期不能相同'],
    [{ change_type: 3, change_date: '2026-03-10', target_date: '2026-03-16' }, '只能选择今天及以后的日期'],
  ] as const)
    expect((await send(form)).msg).toBe(msg)

  const exchange = { change_type: 2, change_staff_id: xiao.staff_id, change_date: '2026-03-16' }
  const id = idOf(await send({ ...exchange, back_date: '2026-03-17' }))
  // Whose shifts change with it hears of it, and again when it is so.
  const heard = () => (xiao.pushed.at(-1)!.notice_data as { content: string }).content
  expect(heard()).toBe('董晓燕的调换班申请抄送给您')
  await agree(head, id)
  expect(heard()).toBe('与您有关的调换班已审批通过')
  expect(await on('2026-03-16')).toEqual([second, first])
  expect(await on('2026-03-17')).toEqual([second, first])

  // A working day for a free one.
  await agree(
    head,
    idOf(await send({ change_type: 3, change_date: '2026-03-14', target_date: '2026-03-18' })),
  )
  // Only his own two days trade places: the 14th takes the shift of the 18th, which becomes free,
  // and the colleague's 14th stays as it was.
  expect(await on('2026-03-14')).toEqual([first, undefined])
  expect((await on('2026-03-18'))[0]).toBeUndefined()

  // The first exchange can still be undone, because the later one touched other days.
  await dong.post(call('revoke'), { staff_approval_id: id, remarks: '不用了' })
  await agree(head, id)
  expect(heard()).toBe('与您有关的调换班已撤销')
  expect(await on('2026-03-16')).toEqual([first, second])

  // Nobody exchanges a day on which the other one won't be there any more.
  const { depart_id } = house.people.staff(house.as(3).staff_id)!
  const moves = { from: '2026-03-17', change: { depart_id } }
  // The colleague moves to another department on the 17th. He is still there for the exchange on
  // the 16th, but not for the day on which it is given back, and that is enough to refuse the
  // whole request.
  house.standings.write(house.people.staff(xiao.staff_id)!, moves, {})
  expect((await send({ ...exchange, back_date: '2026-03-17' })).msg).toBe(
    '萧逸辰在3月17日不属于排班制考勤组，无法调换班',
  )
})

const date = '2026-03-16'
/** Two colleagues with different shifts on one day, who exchange them. */
async function exchanging() {
  const house = openTestHouse()
  const [head, dong, xiao] = [25, 26, 27].map(house.as) as [TestPerson, TestPerson, TestPerson]
  const staff = (one: TestPerson) => house.people.staff(one.staff_id)!
  const { turns, shifts } = house.attendance
  const on = () => [dong, xiao].map((one) => turns.on(staff(one), date)?.shift_name)
  const ask = async (by: TestPerson, other: TestPerson) => {
    const form = {
      change_type: 2,
      change_date: date,
      change_staff_id: other.staff_id,
      change_reason: '有事',
    }
    return idOf(await by.post(call('sendChangeShift'), { applicant: by.staff_id, ...form }))
  }
  const plan = (one: TestPerson, shift_name: string) => {
    const { shift_setting_id } = shifts.all(staff(one)).find((shift) => shift.shift_name === shift_name)!
    const day = { shift_setting_id, shift_type_by_day: 1, work_day: 0 }
    house.service.transact(() => turns.plan(one.staff_id, date, day))
  }
  // Gives the message of `revoke` if that is refused already, otherwise that of the approval, so a
  // test sees the refusal wherever it comes.
  const takeBack = async (by: TestPerson, id: number) => {
    const { msg } = await by.post(call('revoke'), { staff_approval_id: id, remarks: '不用了' })
    return msg === 'success' ? (await agree(head, id)).msg : msg
  }
  // Sets both shifts by hand, so that the tests know them whatever the roster had before.
  plan(dong, '晚班')
  plan(xiao, '中班')
  return { house, head, dong, xiao, on, ask, plan, takeBack }
}

it('brings the exchange that was asked for, whatever else has happened to the roster', async () => {
  const [before, exchanged] = [
    ['晚班', '中班'],
    ['中班', '晚班'],
  ]

  const both = await exchanging()
  // Both ask for the same exchange, each from his own side. The second approval must not swap the
  // shifts back, which is what a plain swap of the present roster would do.
  const ids = [await both.ask(both.dong, both.xiao), await both.ask(both.xiao, both.dong)] as const
  for (const id of ids) expect((await agree(both.head, id)).msg).toBe('success')
  expect(both.on()).toEqual(exchanged)
  // It lasts as long as one of them stands.
  expect([await both.takeBack(both.dong, ids[0]), both.on()]).toEqual(['success', exchanged])
  expect([await both.takeBack(both.xiao, ids[1]), both.on()]).toEqual(['success', before])

  const planned = await exchanging()
  const id = await planned.ask(planned.dong, planned.xiao)
  // The roster already shows what was asked for when the approval comes, so nothing is left to
  // change. Taking it back still restores the shifts from the time of the request.
  planned.plan(planned.dong, '中班')
  planned.plan(planned.xiao, '晚班')
  expect([(await agree(planned.head, id)).msg, planned.on()]).toEqual(['success', exchanged])
  expect([await planned.takeBack(planned.dong, id), planned.on()]).toEqual(['success', before])
})

it('refuses a change of shifts when something else has come in between', async () => {
  const other = await exchanging()
  // Two equal requests, one for each refusal. The first meets a roster that is neither as it was
  // when asked nor as it was meant to become, and must leave it alone. The second is granted after
  // the old shift is back, and can't be undone once another shift was planned over it.
  const [late, granted] = [await other.ask(other.dong, other.xiao), await other.ask(other.dong, other.xiao)]
  other.plan(other.xiao, '早班')
  expect((await agree(other.head, late)).msg).toBe('萧逸辰2026-03-16的班次在申请后已调整，不能再按申请调换')
  expect(other.on()).toEqual(['晚班', '早班'])
  other.plan(other.xiao, '中班')
  await agree(other.head, granted)
  other.plan(other.dong, '早班')
  expect(await other.takeBack(other.dong, granted)).toBe('董晓燕2026-03-16的班次之后又有调整，无法撤销')

  const { house, head, dong } = await exchanging()
  const me = house.people.staff(dong.staff_id)!
  const { shift_setting_id } = house.attendance.shifts.all(me).find((shift) => shift.is_default)!
  const toShift = {
    applicant: dong.staff_id,
    change_type: 1,
    change_date: date,
    new_shift_id: shift_setting_id,
  }
  const vain = idOf(await dong.post(call('sendChangeShift'), { ...toShift, change_reason: '有事' }))
  house.service.transact(() => house.attendance.shifts.remove(me, { shift_setting_id: [shift_setting_id] }))
  expect((await agree(head, vain)).msg).toBe('新班次已删除，不能再按申请调换')
})

it('brings exchanges that were sent before their days were kept as the roster has them', async () => {
  const former = await exchanging()
  const sent = await former.ask(former.dong, former.xiao)
  // Takes the kept days out of the stored request. With nothing to compare, the approval swaps
  // what the roster holds at that moment: 早班 and 中班 become 中班 and 早班, where a request with its
  // days would be refused.
  former.house.service.db
    .prepare(`UPDATE approvals SET content = json_remove(content, '$.days') WHERE staff_approval_id = ?`)
    .run(sent)
  former.plan(former.dong, '早班')
  expect([(await agree(former.head, sent)).msg, former.on()]).toEqual(['success', ['中班', '早班']])
})

it("ends an exchange that can't come any more when somebody leaves", async () => {
  // Whoever leaves doesn't stay for an exchange that nobody else has to agree to, and that can't come any more.
  const stuck = await exchanging()
  const last = stuck.house.as(28)
  const form = {
    applicant: stuck.dong.staff_id,
    change_type: 3,
    change_date: date,
    target_date: '2026-03-17',
  }
  const asked = { ...form, change_reason: '有事', approved_by: String(last.staff_id) }
  const own = idOf(await stuck.dong.post(call('sendChangeShift'), asked))
  // The order matters: after this only the last approver is still to agree. When she leaves,
  // nobody remains to be asked, and as the shift has changed meanwhile, the request is withdrawn
  // instead of being carried out.
  await agree(stuck.head, own)
  stuck.plan(stuck.dong, '早班')
  stuck.house.people.leave(last.staff_id)
  expect(stuck.dong.pushed.at(-1)).toMatchObject({
    notice_data: {
      content: '董晓燕2026-03-16的班次在申请后已调整，不能再按申请调换，您的调换班申请已自动撤销',
    },
  })

  const gone = await exchanging()
  const useless = await gone.ask(gone.dong, gone.xiao)
  // Here it is the partner of the exchange who leaves, so the request ends by itself and the
  // applicant keeps his shift.
  gone.house.people.leave(gone.xiao.staff_id)
  expect(gone.house.approvals.store.get(useless)).toMatchObject({ approval_status: 332 })
  expect(gone.dong.pushed.at(-1)).toMatchObject({
    notice_data: { content: '萧逸辰已离职，您的调换班申请已自动撤销' },
  })
  const dong = gone.house.people.staff(gone.dong.staff_id)!
  expect(gone.house.attendance.turns.on(dong, date)?.shift_name).toBe('晚班')
})

it('measures a leave by what the group of the applicant has to do', async () => {
  const house = openTestHouse()
  const [sales, shifts] = [house.as(22), house.as(26)] as [TestPerson, TestPerson]
  // Over the national holiday; the tenth is worked for it.
  const leave = { type: 343, start_time: '2026-09-30', end_time: '2026-10-10', ask_type: 0 }
  const measure = async (person: TestPerson) => {
    const kinds = (await person.get(call('getAskForLeaveApprovalType'))).data as {
      vacation_name: string
      vacation_setting_id: number
    }[]
    const ask_type = kinds.find((kind) => kind.vacation_name === '丧假')!.vacation_setting_id
    return (await person.post(call('CalculateDuration'), { ...leave, ask_type })).data
  }
  // Of the eleven days only 30 September and 8, 9 and 10 October are worked: 4 days of 8 hours
  // make 32.
  expect([await measure(sales), await measure(shifts)]).toEqual([
    { hour: 32, day: 4 },
    { hour: 32, day: 4 },
  ])

  // From now on sales people are there from Monday to Saturday, also on holidays, for seven hours.
  const { groups, shifts: settings } = house.attendance
  const me = house.people.staff(sales.staff_id)!
  const group = groups.all(me).find((one) => one.attendance_group_name === '销售考勤组')!
  const { shift_setting_id } = settings.all(me).find((shift) => shift.is_default)!
  // This changes the default shift, which the new plan below uses for each of its days; the group
  // that works in shifts isn't affected.
  settings.change(me, {
    shift_setting_id,
    open_rest_time: 1,
    rest_start_time: '12:00',
    rest_end_time: '14:00',
  })
  const weekday = [1, 2, 3, 4, 5, 6].map((day) => ({ weekday: String(day), check: '1', shift_setting_id }))
  const plan = { weekday, legal_holidays_auto_rest: '0' }
  const { attendance_group_id } = group
  groups.save(
    me,
    { ...group, attendance_value: plan },
    { staff: [], leftOut: [] },
    '2026-03-11',
    attendance_group_id,
  )
  // From 30 September to 10 October only Sunday the 4th is free now: 10 days of 7 hours make 70.
  expect(await measure(sales)).toEqual({ hour: 70, day: 10 })
  expect(await measure(shifts)).toEqual({ hour: 32, day: 4 })
})
