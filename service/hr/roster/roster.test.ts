/*
 * Drives the staff roster through its routes in a test house filled with sample people, and looks
 * into the house directly where a reply would not show the effect. `open` signs somebody in and
 * wraps the calls, and most tests begin with it. Each test opens a house of its own; only the one
 * on unfinished changes opens two in turn over the same data directory.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { openTestHouse } from '../../testing.ts'

interface Row {
  staff_id: number
  real_name: string
  [more: string]: unknown
}
interface Roster {
  list: { data: Row[]; total: number }
  employee_type_list: { total_count: number; list: { count: number }[] }
  employee_status_list: { list: { count: number }[] }
  expiration_reminder_list: { list: { count: number; days: number }[] }
  customer_header: { field: string }[]
}

/**
 * `ending` picks who asks, by the end of the sample mobile number: 3 is 陈思雨 with 13800000003. The
 * default, 5, may use the roster. A refused call is thrown with its message, so that tests can
 * expect it with `rejects`.
 */
function open(ending = 5) {
  const house = openTestHouse()
  const person = house.as(ending)
  const call = async (name: string, body: object = {}) => {
    const reply = await person.post(`desktop/hr.Staff/${name}`, body)
    if (reply.code !== 200) throw new Error(reply.msg)
    return reply.data
  }
  // A page of 100 holds the whole sample company, so `named` and the counts need no paging; a
  // query can still override it.
  const list = (query: object = {}) => call('list', { page_size: 100, ...query }) as Promise<Roster>
  const names = async (query: object) => (await list(query)).list.data.map(({ real_name }) => real_name)
  const named = async (real_name: string) =>
    (await list()).list.data.find((row) => row.real_name === real_name)!
  return { house, person, call, list, names, named }
}
/**
 * Has no department on purpose, so that the first attempt to add him is refused. The card number
 * carries more than it seems: 20000101 is the birthday, and the odd 001 after it means a man.
 */
const newcomer = {
  real_name: '叶知秋',
  mobile: '13900000001',
  id_card: '320599200001010017',
  entry_time: '2026-03-02',
  probation_type: 72,
  to_formal_time: '2026-04-01',
  employee_type: 45,
  employee_status: 52,
}

it('lists everybody of the company, narrowed by what his file says', async () => {
  const { list, names } = open()
  const all = await list()
  expect([all.list.total, all.employee_type_list.total_count]).toEqual([29, 29])
  expect(all.list.data.find(({ real_name }) => real_name === '陈思雨')).toMatchObject({
    employee_type: '全职',
    depart_id: '研发中心',
    si_ling: 6,
    education: '硕士研究生',
  })
  // A city that is its own province.
  expect(all.list.data.find(({ code }) => code === 'ST0012')).toMatchObject({
    native_place: '上海市',
    census_register_area: '上海市浦东新区',
  })
  // Part of a name, a trailing blank and a number written with gaps must all find the same person.
  for (const search_value of ['陈思', '陈思雨 ', '138 0000 0003'])
    expect(await names({ search_value })).toEqual(['陈思雨'])
  expect(await names({ search_value: String(all.list.data[0]!.code) })).toEqual([all.list.data[0]!.real_name])
  // Sorted on both sides, because only who is found matters here and not the order.
  expect((await names({ expire_birth_days: 30 })).toSorted()).toEqual(
    ['刘浩然', '梁雨桐', '董晓燕'].toSorted(),
  )
  // The third reminder is the one on birthdays. Asking with its own number of days must give as
  // many people as it announces.
  const [, , birthdays] = all.expiration_reminder_list.list
  expect((await names({ expire_birth_days: birthdays!.days })).length).toBe(birthdays!.count)
  expect(await names({ to_formal_start_time: '2023-06-01', to_formal_end_time: '2023-06-30' })).toEqual([
    '唐语嫣',
  ])
})

it('takes in a new colleague, moves him, and lets him go', async () => {
  const { house, call, list, names, named } = open()
  const { depart_id } = house.people.staff(house.as(3).staff_id)!
  await expect(call('add', newcomer)).rejects.toThrow('请选择部门')
  // The blank after the card number is deliberate; the search below uses the number without it and
  // must still find him.
  await call('add', { ...newcomer, id_card: `${newcomer.id_card} `, depart_id, is_register: 1 })
  await expect(call('add', { ...newcomer, depart_id })).rejects.toThrow('已在花名册中')
  // The same card under another mobile number is refused with a different reason than the plain
  // repetition above.
  await expect(call('add', { ...newcomer, depart_id, mobile: '13800000007' })).rejects.toThrow('其他人')
  const { staff_id } = await named('叶知秋')
  expect(await names({ id_card: newcomer.id_card })).toEqual(['叶知秋'])
  const { data } = await house.as(5).get('desktop/hr.Staff/recentlyList', { search_value: '叶知秋' })
  expect(data).toMatchObject({ list: { data: [{ staff_id, registerStatus: { title: '已发送' } }] } })
  // Whoever has been here for years is found by his name alone.
  const old = await house.as(5).get('desktop/hr.Staff/recentlyList', { search_value: '陈思雨' })
  expect(old.data).toMatchObject({ list: { total: 1 } })
  const before = await list()
  // Neither birthday nor sex was sent; both have to come from the card number.
  expect(before.list.data[0]).toMatchObject({ birth: '2000-01-01', sex: 1, code: 'ST0033' })
  expect(before.employee_type_list.list[2]!.count).toBe(1)
  expect(before.expiration_reminder_list.list[0]!.count).toBe(1)

  // The whole form is fetched and sent back with two fields changed, as `edit` is given all of a
  // person and not just the difference.
  const { info } = (await house.as(5).get('desktop/hr.Staff/edit', { staff_id })).data as { info: Row }
  const post_id = house.people.posts(1001)[0]!.post_id
  await call('edit', { ...info, post_id, mobile: '13900000002' })
  expect(await named('叶知秋')).toMatchObject({ post_id: '总经理', mobile: '13900000002' })
  // His account follows the new number here, unlike that of 陈思雨 in the test on signing in.
  expect(house.people.accountByMobile('13900000002')).toMatchObject({ real_name: '叶知秋' })

  await call('delete', { staff_id: [staff_id] })
  expect(await names({ search_value: '叶知秋' })).toEqual([])
  // Deleting takes him off the list, yet the house still knows who he was.
  expect(house.people.staff(staff_id)).toMatchObject({ real_name: '叶知秋' })
  await expect(call('delete', { staff_id: [house.as(1).staff_id] })).rejects.toThrow('超级管理员')
})

it('counts the years of service of who has left until then', async () => {
  const { house, list } = open()
  const { people, service } = house
  people.leave(house.as(3).staff_id)
  // Moved to 2028 after she left: the years must stay at the 6 of the first test instead of
  // growing with the clock.
  service.clock.set(Date.parse('2028-03-11T10:00:00'))
  const { data } = (await list({ employee_status: [55] })).list
  expect(data.find(({ real_name }) => real_name === '陈思雨')).toMatchObject({ si_ling: 6 })
})

it('leaves the number with which somebody signs in to him', async () => {
  const { house, call, named } = open()
  const { staff_id } = house.as(3)
  const { info } = (await house.as(5).get('desktop/hr.Staff/edit', { staff_id })).data as { info: Row }
  await expect(call('edit', { ...info, mobile: '13800000004' })).rejects.toThrow('该手机号已被使用')
  await call('edit', { ...info, mobile: '13900000009' })
  // Whoever looks for her finds this one everywhere, and only she sees the other.
  expect(await named('陈思雨')).toMatchObject({ mobile: '13900000009' })
  // The roster's number and the one for signing in part ways: the first changes, her own page
  // keeps the second, and no account appears under the new one.
  expect(house.people.staff(staff_id)!.mobile).toBe('13900000009')
  const own = await house.as(3).get('desktop/staff.MyInfo/GetMyinfo')
  expect(own.data).toMatchObject({ staff: { mobile: '13800000003' } })
  expect(house.people.accountByMobile('13900000009')).toBeUndefined()

  // With the other one he is nobody new: he hears of it where he tries to come in.
  const { depart_id } = house.people.staff(staff_id)!
  await expect(call('add', { ...newcomer, mobile: '13900000009', depart_id })).rejects.toThrow('已在花名册中')
  const invited = { code: 'ST2016', mobile: '13900000009' }
  const { msg } = await house.as(3).post('phone/staff.Invitation/sendSms', invited)
  expect(msg).toContain('请用原来的手机号登录')
})

it('ends what an earlier version had begun for those that were ticked', async () => {
  // On disk, because the second house has to find what the first one left.
  const data = mkdtempSync(join(tmpdir(), 'velqa-roster-'))
  // Registered at once, so that the directory goes even if an expectation fails.
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = openTestHouse({ data })
  const [me, moved, deleted] = [5, 3, 4].map((ending) => before.as(ending).staff_id) as [
    number,
    number,
    number,
  ]
  const { depart_id } = before.people.staff(me)!
  const begun = before.service.db.prepare('INSERT INTO begun_changes (name, about) VALUES (?, ?)')
  const by = { me: { staff_id: me, customer_id: 1001, real_name: '赵雅婷' } }
  // Both changes are written as begun but not carried out: one person is to move into the
  // department of `me`, the other to be deleted.
  begun.run('move employees', JSON.stringify({ ...by, staff_id: moved, place: { depart_id } }))
  begun.run('delete employees', JSON.stringify({ ...by, staff_id: deleted }))
  // Forgetting the steps of this module makes the next opening go through them again, with the
  // begun changes in place.
  before.service.db.exec("DELETE FROM schema_steps WHERE module = 'roster changes'")
  before.close()

  const { jobs, people, close } = openTestHouse({ data })
  jobs.start()
  // The work goes on in jobs after `start`, so its effect has to be waited for.
  await vi.waitUntil(() => people.staff(deleted)!.staff_status === 55, 10_000)
  expect(people.staff(moved)).toMatchObject({ depart_id })
  close()
})

it('keeps the columns that the company chose, and who came by himself', async () => {
  const { house, call, list, names } = open()
  await call('saveHeader', { header_key: 'age,si_ling' })
  expect((await list()).customer_header.map(({ field }) => field)).toEqual(['age', 'si_ling'])
  // Joins through `people` and not through the roster's `add`; the list must show him all the
  // same.
  house.people.join(house.people.accountByMobile('13800000007')!.staff_account_id, 1001, '2026-03-10')
  expect(await names({ employee_status: [52] })).toEqual(['顾南星'])
})

// The same call that succeeds for 5 is refused for 3, an ordinary colleague.
it('is for the personnel department alone', async () => {
  const { list } = open(3)
  await expect(list()).rejects.toThrow('权限')
})
