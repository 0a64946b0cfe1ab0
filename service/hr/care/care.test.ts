/*
 * Tests the lists of coming birthdays and anniversaries and the greetings sent for them, through
 * the same calls that a client makes. The helpers fetch a template and send with it, read the
 * personnel lists, and read the cards that a greeted person finds among his messages. Scheduled
 * greetings are tested by moving the clock of the house forward and then looking at cards, pushes
 * and the log. Dates are reckoned from 2026-03-11, where a new house stands.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson, type TestHouse } from '../../testing.ts'
import { nextYearly } from '../../ground/days.ts'

type Row = Record<string, unknown>
const staff = (house: TestHouse, ...endings: number[]) => endings.map((one) => house.as(one).staff_id)
const rows = async (me: TestPerson, call: string, query: object = {}) =>
  ((await me.get(`desktop/hr.StaffCare/${call}`, query)).data as { list: { data: Row[] } }).list.data
/** With the company's first template for it, unless that is told. */
async function send(me: TestPerson, staff_ids: number[], more: object = {}) {
  const greeting = { staff_ids, care_type: 1, send_type: 1, release_type: 1, ...more }
  const { care_type, send_type } = greeting
  // The two calls number the kinds the other way round: a page is `send_type` 1 but `is_msg` 2.
  const templates = { care_type, is_msg: send_type === 1 ? 2 : 1 }
  const { data } = await me.get('desktop/hr.StaffCare/getTemplateContent', templates)
  // With no template left the id is undefined, and the send still goes out, so that a test can see
  // it refused.
  const { template_id } = (data as Row[])[0] ?? {}
  // `greeting` comes last, so a `template_id` given in `more` replaces the one looked up.
  return me.post('desktop/hr.StaffCare/sendCareMsg', { template_id, ...greeting })
}
const cards = async (person: TestPerson) => {
  const { data } = await person.get('desktop/staff.Message/systemRemindListNew', { remind_type: 5 })
  return (data as { list: { data: Row[] } }).list.data
}

it.each([
  ['1990-03-14', '2026-03-11', '2026-03-14'],
  ['1990-03-11', '2026-03-11', '2026-03-11'],
  ['1990-01-02', '2026-12-31', '2027-01-02'],
  ['2000-02-29', '2026-02-01', '2026-02-28'],
  ['2000-02-29', '2028-02-01', '2028-02-29'],
  // Nobody has an anniversary on his first day, or before it.
  ['2026-03-11', '2026-03-11', '2027-03-11'],
  ['2027-04-01', '2026-03-11', '2028-04-01'],
])('%s comes round after %s on %s', (day, from, next) => expect(nextYearly(day, from)).toBe(next))

it('lists whose day comes next, and counts those of a week and a month', async () => {
  const house = openTestHouse()
  const me = house.as(5)
  // 14 March: 刘浩然; 29 March: 梁雨桐.
  const birthdays = (query: object) => rows(me, 'birthList', query)
  expect((await birthdays({})).slice(0, 2)).toMatchObject([
    { real_name: '刘浩然', left_days: 3, birth: '1988-03-14' },
    { real_name: '梁雨桐', left_days: 18 },
  ])
  const names = async (query: object) => (await birthdays(query)).map(({ real_name }) => real_name)
  // The week runs from Monday 9 to Sunday 15 March, so 14 March is in it and 29 March is not.
  expect(await names({ expire_days: 'week' })).toEqual(['刘浩然'])
  // The last day counts: 18 days from 11 March is 29 March itself, while 17 days end on the 28th.
  expect(await names({ expire_days: '18' })).toEqual(['刘浩然', '梁雨桐'])
  expect(await names({ expire_days: '17' })).toEqual(['刘浩然'])
  expect(await names({ birth_month: '4' })).toEqual(['董晓燕', '陈思雨'])
  // The conditions narrow each other: the name fits 陈思雨, but her birthday is in April.
  expect(await names({ search_value: '思雨', expire_days: 'week' })).toEqual([])
  expect((await me.get('desktop/hr.StaffCare/birthList', { expire_days: '很快' })).code).toBe(422)
  const count = async (call: string) => (await me.get(`desktop/hr.StaffCare/${call}`)).data
  expect(await count('birthStatis')).toMatchObject({
    ...{ today: 0, cur_week: 1, cur_month: 2, last_month: 2, next_month: 2 },
  })
  // The day is 15 March, four days off, so the fifth year is not yet full and the length still
  // reads 4 years and 11 months.
  expect((await rows(me, 'entryList'))[0]).toMatchObject({
    ...{ real_name: '王子轩', left_days: '4天', company_age_start_time_name: '4年11个月' },
  })
  house.service.clock.set(Date.parse('2026-03-15T10:00'))
  expect((await rows(me, 'entryList'))[0]).toMatchObject({ real_name: '王子轩', left_days: '今天' })
  // Person 3 lacks the right to employee care, so the list is closed to him.
  expect((await house.as(3).get('desktop/hr.StaffCare/birthList')).code).not.toBe(200)
})

it('greets people on their own day, with a page that only its code opens', async () => {
  const house = openTestHouse({ control: true })
  const [me, first, second] = [house.as(5), house.as(11), house.as(19)]
  const planned = { release_type: 2, release_time: '09:30' }
  expect((await send(me, staff(house, 11, 19), planned)).code).toBe(200)
  const log = (query = {}) => rows(me, 'sendList', { care_type: 1, ...query })
  // The latest release stands first, so 29 March comes before 14 March. One call has given each
  // person a time on his own birthday.
  expect(await log()).toMatchObject([
    { real_name: '梁雨桐', release_status: 1, release_time: '2026-03-29 09:30' },
    { real_name: '刘浩然', release_status: 1, release_time: '2026-03-14 09:30', template_name: '生日蛋糕' },
  ])
  house.to('2026-03-14')
  expect(await cards(first)).toEqual([])
  // The day alone is not enough: no card was there when it began, and the job falls due at 09:30.
  house.service.clock.set(Date.parse('2026-03-14T09:30'))
  // Pushes gathered so far are dropped, so that the next check sees only what the job sends.
  first.pushed.length = 0
  house.jobs.catchUp()
  expect(first.pushed).toMatchObject([{ action: 'message_notice', notice_data: { title: '生日祝福' } }])
  expect(await cards(second)).toEqual([])
  expect(await log({ release_time: ['2026-03-14', '2026-03-14'] })).toMatchObject([
    { real_name: '刘浩然', release_status: 2 },
  ])

  const [card] = await cards(first)
  // The code stands behind the '#', a part that browsers do not send to a server, so the page has
  // to post it.
  const code = String(card!.jump_url).split('#')[1]
  expect((await first.post('site/greeting', { code })).data).toMatchObject({
    person: { real_name: '刘浩然' },
  })
  for (const wrong of ['', 'x']) expect((await first.post('site/greeting', { code: wrong })).code).toBe(422)

  // An anniversary is counted; an SMS is no notice.
  await send(me, staff(house, 11), { care_type: 2 })
  // The SMS gets its row in the log as sent, but leaves no card and so no page to open.
  await send(me, staff(house, 19), { send_type: 2 })
  expect((await cards(first))[0]).toMatchObject({ title: '入职9周年祝福', bg_img_data: { year_num: 9 } })
  expect(await cards(second)).toEqual([])
  expect(await log({ send_type: 2 })).toMatchObject([{ real_name: '梁雨桐', release_status: 2 }])
  // Who is greeted two days late has had his anniversary, not the next one.
  house.to('2026-03-17')
  // He joined on 2021-03-15. From 17 March the next anniversary is the sixth, in 2027, but a
  // greeting sent at once goes to the nearer fifth.
  await send(me, staff(house, 4), { care_type: 2 })
  expect((await cards(house.as(4)))[0]).toMatchObject({ title: '入职5周年祝福' })
})

it('refuses what would reach nobody, and then greets none of them', async () => {
  const house = openTestHouse({ control: true })
  const me = house.as(5)
  // Half an hour after the planned 09:30 on 刘浩然's birthday, so a plan for that time would already
  // be late.
  house.service.clock.set(Date.parse('2026-03-14T10:00'))
  // In the fourth case 19 comes before 11 on purpose: the first could be planned, and the refusal
  // for the second must take that plan back as well.
  const reasons: [staff_ids: number[], more: object, reason: string][] = [
    [[], {}, '请先选择员工'],
    [staff(house, 11), { release_type: 2 }, '请选择定时时间'],
    [staff(house, 11), { template_id: 1 }, '该模板已停用，请重新选择'],
    [staff(house, 19, 11), { release_type: 2, release_time: '09:30' }, '今天是刘浩然的生日，09:30已过'],
    [[house.as(41).staff_id], {}, '员工不存在'],
  ]
  for (const [staff_ids, more, reason] of reasons)
    expect((await send(me, staff_ids, more)).msg).toContain(reason)

  // A new employee who has not signed in to the client yet, so that a page would not reach her and
  // an SMS is the only way.
  const added = await me.post('desktop/hr.Staff/add', {
    ...{
      real_name: '白露',
      mobile: '13900000077',
      id_card: '110101199503142325',
      depart_id: house.people.staff(me.staff_id)!.depart_id,
    },
    entry_time: '2026-03-01',
  })
  const { staff_id } = added.data as { staff_id: number }
  const reach = await me.post('desktop/hr.StaffCare/checkCanSendPlatform', { staff_ids: [staff_id] })
  expect(reach.msg).toContain('白露还没有登录过客户端')
  expect((await send(me, [staff_id])).code).toBe(422)
  expect((await send(me, [staff_id], { send_type: 2 })).code).toBe(200)
  // The one row is the SMS to 白露. Nothing remains for person 19, whose greeting was made before
  // the refusal of 11 stopped the same call.
  expect(await rows(me, 'sendList', { care_type: 1 })).toHaveLength(1)

  await me.post('control/drop_greeting_templates', { care_type: 1, send_type: 1 })
  const templates = { care_type: 1, is_msg: 2 }
  expect((await me.get('desktop/hr.StaffCare/getTemplateContent', templates)).data).toEqual([])
  expect((await send(me, staff(house, 19))).msg).toBe('该模板已停用，请重新选择')
})

it('follows a day that is put right, and tells a second colleague of the first', async () => {
  const house = openTestHouse()
  const [me, colleague, person] = [house.as(5), house.as(31), house.as(11)]
  const { staff_id } = person
  const planned = { release_type: 2, release_time: '09:30' }
  for (const care_type of [1, 2])
    expect((await send(me, [staff_id], { ...planned, care_type })).code).toBe(200)
  // The refusal names the greeted person, the colleague who planned it and the time to the minute.
  const told = '刘浩然（赵雅婷，2026-03-14 09:30）'
  // The colleague is stopped whatever he tries: the same plan, a page at once, or an SMS instead.
  for (const more of [planned, {}, { send_type: 2 }])
    expect((await send(colleague, [staff_id], more)).msg).toContain(told)
  // The planner himself is stopped too, as his own page of the same kind is still waiting.
  expect((await send(me, [staff_id], planned)).msg).toContain(told)

  const { info } = (await me.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as { info: object }
  const right = { ...info, method: 2, staff_id, entry_time: '2016-04-01' }
  expect((await me.post('desktop/hr.Staff/modify', right)).code).toBe(200)
  // `right` already holds the new entry date, so the second change moves the birthday without
  // putting the first one back.
  expect((await me.post('desktop/hr.Staff/modify', { ...right, method: 4, birth: '1988-03-20' })).code).toBe(
    200,
  )
  const log = async (care_type: number) => (await rows(me, 'sendList', { care_type }))[0]
  // Each plan moves to its own new day and keeps 09:30. The anniversary is counted anew: 2026 less
  // 2016 is 10.
  expect([await log(1), await log(2)]).toMatchObject([
    { release_time: '2026-03-20 09:30', release_status: 1 },
    { release_time: '2026-04-01 09:30', years: 10 },
  ])
  // The old day, 14 March, has gone by without a card, so the move has left nothing behind that
  // still sends on it.
  house.to('2026-03-15')
  expect(await cards(person)).toEqual([])
  house.to('2026-03-21')
  expect(await cards(person)).toMatchObject([{ title: '生日祝福' }])
})

it('greets on his next day who was thought to have left on this one', async () => {
  const house = openTestHouse()
  const me = house.as(5)
  const [staff_id] = staff(house, 11)
  await send(me, [staff_id!], { release_type: 2, release_time: '09:30' })
  const day = '2026-03-12'
  const leave = { staff_id, dimission_reason: 241, expect_dimission_date: day, salary_settlement_date: day }
  expect((await me.post('desktop/hr.StaffDimission/handleDimission', leave)).code).toBe(200)
  // His birthday on the 14th falls between the leaving date and the cancellation, so the greeting
  // came due while he counted as gone and was not sent.
  house.to('2026-03-16')
  await me.post('desktop/hr.StaffDimission/cancelDimission', { staff_id, employee_status: 53 })
  expect(await rows(me, 'sendList', { care_type: 1 })).toMatchObject([
    { release_time: '2027-03-14 09:30', release_status: 1 },
  ])
})
