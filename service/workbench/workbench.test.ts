/*
 * Exercises the to-do calls and the choice of applications directly against a test house, with no
 * browser in between. Each test opens a house of its own, so nothing carries over from one to the
 * next. Staff 3 and 4 act as two separate people, and a second session signed in for 3 shows what
 * reaches a person's other windows.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'

const todo = (name: string) => `desktop/hr.AgencyMatters/${name}`
interface Todos {
  agency_matters_list: { data: { agency_matters_id: number; content: string }[]; total: number }
}
/**
 * Asks for open to-dos in ascending order by default. The query is spread last, so `{ order: 2 }`
 * or `{ is_complete: 1 }` replaces a default instead of adding to it.
 */
const todosOf = async (person: TestPerson, query: object = {}) => {
  const { data } = await person.get(todo('list'), { is_complete: 0, order: 1, ...query })
  return (data as Todos).agency_matters_list
}
const contents = async (person: TestPerson, query?: object) =>
  (await todosOf(person, query)).data.map(({ content }) => content)

it('keeps what everybody has to do, and tells his other windows', async () => {
  const house = openTestHouse()
  const [chen, lin] = [house.as(3), house.as(4)]
  const phone = house.signIn(3, 'phone')
  const add = (content: string, date: string) => chen.post(todo('add'), { content, date })
  await add('Q1总结', '2026-03-20 09:00:00')
  await add('回电话', '2026-03-12 09:00:00')
  await add('订会议室', '2026-03-15 09:00:00')
  // Each add pushes once to the account, so three adds give three entries. A push names only the
  // action, so a window has to fetch the list again to see what changed.
  expect(phone.pushed.map(({ action }) => action)).toEqual(Array(3).fill('agency_matters'))

  // Due dates decide the order, not the order of adding: 12, 15, then 20 March. With order 2 the
  // whole list is reversed before the page is cut, so a page of two holds the 20th and the 15th.
  expect(await contents(chen)).toEqual(['回电话', '订会议室', 'Q1总结'])
  expect(await contents(chen, { order: 2, page_size: 2 })).toEqual(['Q1总结', '订会议室'])
  expect(await todosOf(chen, { content: 'q1' })).toMatchObject({ total: 1 })
  expect(await contents(lin)).toEqual([])

  const [first, second, third] = (await todosOf(chen)).data.map((one) => one.agency_matters_id)
  // The ids are looked up among the caller's own to-dos. Lin finds none of hers there, so nothing
  // is left to complete and the call is refused.
  expect(await lin.post(todo('complete'), { agency_matters_id: first })).toMatchObject({ code: 422 })
  await phone.post(todo('delete'), { agency_matters_id: second })
  // One of several is gone already: the others are finished all the same.
  await chen.post(todo('complete'), { agency_matters_id: `${first},${second}` })
  expect(await contents(chen)).toEqual(['Q1总结'])
  expect(await contents(chen, { is_complete: 1 })).toEqual(['回电话'])
  expect(await chen.post(todo('delete'), { agency_matters_id: second })).toMatchObject({ code: 422 })
  await chen.post(todo('delete'), { agency_matters_id: `${third}` })
  expect(await contents(chen)).toEqual([])
})

// A blank counts as no content. 'tomorrow' has 8 characters where a moment needs 19, so it fails
// on length alone.
it.each([
  [{ content: ' ', date: '2026-03-12 09:00:00' }, '请输入内容'],
  [{ content: '回电话' }, '请选择日期'],
  [{ content: '回电话', date: 'tomorrow' }, '日期格式不正确'],
])('takes no to-do like %j', async (input, msg) => {
  expect(await openTestHouse().as(3).post(todo('add'), input)).toMatchObject({ code: 422, msg })
})

it('offers whatever can be asked for as an application, and keeps the choice of each person', async () => {
  const house = openTestHouse()
  const [chen, lin] = [house.as(3), house.as(4)]
  const phone = house.signIn(3, 'phone')
  const path = 'desktop/staff.IconSetting/List'
  const { all_list, used_list } = (await chen.get(path)).data as {
    all_list: Record<string, { field: string; field_name: string; type: number }[]>
    used_list: string
  }
  const keys = Object.values(all_list).flatMap((entries) => entries.map(({ field }) => field))
  expect(all_list.approval).toContainEqual(
    expect.objectContaining({ field: 'approval_343', field_name: '请假', type: 2, approval_type: 343 }),
  )
  // Whatever is used by default must also be on offer. Comparing the strays with an empty list
  // makes a failure name them.
  expect(used_list.split(',').filter((field) => !keys.includes(field))).toEqual([])

  await phone.post('desktop/staff.IconSetting/Edit', { used_list: 'shifts,attendance' })
  expect(chen.pushed).toEqual([{ action: 'icon_setting' }])
  expect((await chen.get(path)).data).toMatchObject({ used_list: 'shifts,attendance' })
  // Lin still gets the default read at the start, so the edit by the other person has not leaked
  // into hers.
  expect((await lin.get(path)).data).toMatchObject({ used_list })
})
