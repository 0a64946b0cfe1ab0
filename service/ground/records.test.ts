/*
 * Tries out `records` with small made-up kinds, pens, notes and cars, partly through calls as a
 * client sends them and partly through the methods themselves. Calls bring texts that the fields
 * turn into values and need the right they were opened for; the methods take values that are
 * ready. Within a test the steps build on each other, so a record added or removed early changes
 * the counts further down.
 */
import { expect, it } from 'vitest'
import { refuse } from '../frame.ts'
import { ids, must, num, orNum, orText } from '../input.ts'
import { openTestHouse } from '../testing.ts'
import type { PagedRows } from './pages.ts'
import { records } from './records.ts'

const fields = { staff_id: num, name: must('请填写名称'), price: orNum(), tags: ids, day: orText() }

/**
 * Each test that calls this gets a house and a table of its own. The calls are opened for
 * `staff_roster`, which decides who gets through.
 */
function openShop() {
  const house = openTestHouse()
  const pens = records(house, 'pens', {
    id: 'pen_id',
    fields,
    by: ['staff_id', 'day'],
    search: ['name'],
    order: 'day',
    // `check` gets the whole record, on a change also the fields that were not sent.
    check: ({ price }) => void (price < 0 && refuse('价格不能小于0')),
    show: ({ price }) => ({ price_cn: `${price}元` }),
  })
  const { get, post } = house.service.for('staff_roster')
  get('pens/list', pens.query, (me, query) => ({ list: pens.list(me, query) }))
  post('pens/add', pens.fields, pens.add)
  post('pens/edit', pens.changes, pens.change)
  post('pens/delete', pens.chosen, pens.remove)
  return { house, pens }
}

it('answers the calls of a record kind from its description', async () => {
  const { house } = openShop()
  const [personnel, other] = [house.as(5), house.as(3)]
  const list = async (query = {}) =>
    ((await personnel.get('pens/list', query)).data as { list: PagedRows<object> }).list
  const pen = (name: string, day: string, staff_id = other.staff_id) => ({
    staff_id: String(staff_id),
    name,
    day,
  })

  const { data } = await personnel.post('pens/add', { ...pen('Red', '2026-03-02'), tags: '1,2', unknown: 1 })
  const { pen_id } = data as { pen_id: number }
  await personnel.post('pens/add', pen('blue', '2026-03-01', personnel.staff_id))
  await personnel.post('pens/add', pen('dark red', '2026-03-03'))
  // Sorted by `day`, so blue comes first although it was added second.
  expect(await list()).toMatchObject({
    total: 3,
    data: [{ name: 'blue' }, { name: 'Red' }, { name: 'dark red' }],
  })

  // Numbers arrive as text; empty filters mean all.
  const found = await list({
    staff_id: String(other.staff_id),
    search_value: 'RED',
    day: '',
    page: '2',
    limit: '1',
  })
  // The filters leave Red and dark red. `limit` goes before `page_size`, so page 2 skips (2 - 1) *
  // 1 = 1 row, and the last page is 2 / 1 = 2. No price was sent, so it is 0.
  expect(found).toMatchObject({
    total: 2,
    current_page: 2,
    last_page: 2,
    data: [{ name: 'dark red', price_cn: '0元' }],
  })
  expect(await list({ staff_id: [other.staff_id, 1], day: '2026-03-02' })).toMatchObject({ total: 1 })

  // The database knows no small letters but those of English.
  const other_pen = await personnel.post('pens/add', pen('Ⅱ标 Φ20 Pen', '2026-03-04'))
  // SQLite's `lower` turns both sides into "Ⅱ标 Φ20 pen". Were the search text made small in
  // JavaScript, Φ would become φ and nothing would be found.
  expect(await list({ search_value: 'Ⅱ标 Φ20 PEN' })).toMatchObject({ total: 1 })
  // The counts further down expect only the first three pens.
  await personnel.post('pens/delete', other_pen.data as object)

  // Only what is sent changes.
  expect((await personnel.post('pens/edit', { pen_id, price: '12.5' })).code).toBe(200)
  // `toEqual` allows no further field, so this also shows that `unknown` was not kept. The name
  // and tags are still there although only the price was sent.
  expect((await list({ day: '2026-03-02' })).data).toEqual([
    {
      pen_id,
      staff_id: other.staff_id,
      name: 'Red',
      price: 12.5,
      price_cn: '12.5元',
      tags: [1, 2],
      day: '2026-03-02',
      create_time: house.service.clock.stamp(),
      update_time: house.service.clock.stamp(),
    },
  ])
  // In this order the refusals come from the field itself, from `check`, from the look-up of the
  // employee, and from the search for the record.
  for (const [input, msg] of [
    [{ pen_id, name: ' ' }, '请填写名称'],
    [{ pen_id, price: -1 }, '价格不能小于0'],
    [{ pen_id, staff_id: 1 }, '员工不存在'],
    [{ pen_id: pen_id + 100 }, '记录不存在或已被删除'],
  ] as const)
    expect(await personnel.post('pens/edit', input)).toMatchObject({ code: 422, msg })

  expect(await other.post('pens/delete', { pen_id })).toMatchObject({ code: 422, msg: '您没有该操作的权限' })
  // The pens were added one after the other, so the next number is blue's, and dark red remains.
  await personnel.post('pens/delete', { pen_id: `${pen_id},${pen_id + 1}` })
  expect(await list()).toMatchObject({ total: 1, data: [{ name: 'dark red' }] })
  // Numbers that are gone are passed over as long as one is found; here none is.
  expect(await personnel.post('pens/delete', { pen_id })).toMatchObject({ code: 422 })
})

it('keeps companies apart, and people where each has his own', () => {
  const { house, pens } = openShop()
  const [boss, stranger] = [
    house.people.staff(house.as(1).staff_id)!,
    house.people.staff(house.as(41).staff_id)!,
  ]
  const { pen_id } = pens.add(boss, { staff_id: boss.staff_id, name: 'red', price: 0, tags: [], day: '' })
  expect(pens.all(stranger)).toEqual([])
  // The first three find no such pen within the stranger's company. The last fails because
  // `staff_id` names somebody of another one.
  for (const work of [
    () => pens.one(stranger, pen_id),
    () => pens.change(stranger, { pen_id, name: 'mine' }),
    () => pens.remove(stranger, { pen_id: [pen_id] }),
    () => pens.add(stranger, { staff_id: boss.staff_id, name: 'red', price: 0, tags: [], day: '' }),
  ])
    expect(work).toThrow()

  // With `own`, the `staff_id` is taken from whoever writes, so the fields need not have one.
  const notes = records(house, 'notes', { id: 'note_id', fields: { text: orText() }, own: true })
  const colleague = house.people.staff(house.as(2).staff_id)!
  const { note_id } = notes.add(boss, { text: 'secret' })
  expect(notes.all(boss)).toMatchObject([{ text: 'secret' }])
  expect(notes.all(colleague)).toEqual([])
  expect(() => notes.change(colleague, { note_id, text: '' })).toThrow()
  // Another kind of record counts in another range.
  expect(Math.floor(note_id / 1_000_000)).not.toBe(Math.floor(pen_id / 1_000_000))
})

it('follows a description that changes, with what is there', () => {
  const { house, pens } = openShop()
  const boss = house.people.staff(house.as(1).staff_id)!
  const { pen_id } = pens.add(boss, { staff_id: boss.staff_id, name: 'red', price: 3, tags: [], day: '' })
  // Describes the same table a second time: `price` and `name` become columns read from `data`, so
  // the pen already there can be found by them. It has no `ink`, which is filled in with "blue"
  // when it is read.
  const later = records(house, 'pens', {
    id: 'pen_id',
    fields: { ...fields, ink: orText('blue') },
    by: ['price', 'name'],
  })
  expect(later.all(boss, { price: 3, name: ['red', 'green'] })).toMatchObject([{ pen_id, ink: 'blue' }])
  // An empty list given to the method matches nothing, whereas a call that sends one gets
  // everything.
  expect(later.all(boss, { name: [] })).toEqual([])

  for (const day of ['2026-03-01', '2026-03-02 09:00', '2026-03-03'])
    pens.add(boss, { staff_id: boss.staff_id, name: day, price: 0, tags: [], day })
  const days = (from: string, to: string) =>
    pens.all(boss, { day: { from, to } }).map((one) => one.day.slice(8, 10))
  // An end of ten characters is extended to "2026-03-02 23:59:59", so 09:00 on that day is still
  // in.
  expect(days('2026-03-01', '2026-03-02')).toEqual(['01', '02'])
  expect(days('2026-03-02', '')).toEqual(['02', '03'])
  // An open start becomes "0", which an empty text sorts before, so the red pen without a day
  // stays out.
  expect(days('', '2026-03-01')).toEqual(['01'])
  // With both ends open nothing is narrowed, and the pen without a day counts too.
  expect(days('', '')).toHaveLength(4)
  for (const unclear of [{ day: '' }, {}]) expect(() => pens.clear(boss, unclear)).toThrow()
  // A single text has to be equal, so one of the four goes.
  pens.clear(boss, { day: '2026-03-03' })
  expect(pens.all(boss)).toHaveLength(3)
})

it('narrows and shows records of employees by what these are', async () => {
  const house = openTestHouse()
  const { people, service } = house
  const cars = records(house, 'cars', {
    id: 'car_id',
    fields: { staff_id: num, plate: orText(), employee_type: orNum() },
    by: ['employee_type'],
    search: ['plate'],
    employees: true,
  })
  service.for('staff_roster').get('cars/list', cars.query, (me, query) => cars.list(me, query))
  const colleagues = people.colleagues(1001)
  for (const staff of colleagues)
    cars.add(staff, { staff_id: staff.staff_id, plate: `沪A${staff.mobile.slice(-2)}`, employee_type: 7 })
  // Without `order` the newest come first; turned round, the names stand in the order in which the
  // cars were added.
  const found = async (query: object) => {
    const { data } = (await house.as(5).get('cars/list', { page_size: 99, ...query })).data as PagedRows<{
      real_name: string
    }>
    return data.map((one) => one.real_name).toReversed()
  }
  const departs = people.departments(1001).filter((one) => ['测试部', '产品设计部'].includes(one.depart_name))
  const depart_id = departs.map((one) => String(one.depart_id))
  expect(await found({})).toHaveLength(colleagues.length)
  expect(await found({ depart_id: [], post_id: '', employee_status: '' })).toHaveLength(colleagues.length)
  expect(await found({ depart_id })).toEqual(['孙博文', '马文博', '郭欣怡', '高若曦', '罗一鸣', '梁雨桐'])
  expect(await found({ depart_id, entry_start_time: '2022-01-01', employee_status: '53' })).toEqual([
    '郭欣怡',
    '梁雨桐',
  ])
  expect(await found({ search_value: '郭' })).toEqual(['郭欣怡'])
  expect(await found({ search_value: '沪a16' })).toEqual(['郭欣怡'])
  // `employee_type` is a field of the cars too, and that goes before the employee's: all cars have
  // 7, so 43 finds none.
  expect(await found({ employee_type: '43' })).toEqual([])
  // The search looks into plates and into the names of employees. The row keeps its own 7, while
  // `employee_type_cn`, which it lacks, comes from the employee.
  const [first] = cars.all(colleagues[0]!, { search_value: '周明远' })
  expect(first).toMatchObject({
    department: { depart_name: '总经办' },
    employee_type: 7,
    employee_type_cn: '全职',
    employee_status_cn: '正式',
  })
})
