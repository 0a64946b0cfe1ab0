/*
 * Checks the work history that employees start with, then takes a record through adding, editing
 * and deleting. After the deletion the list has to be what it was before, so nothing may be left
 * behind by the steps between.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'

it('keeps the work history of every employee', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const call = (name: string) => `desktop/hr.StaffJobWork/${name}`
  const list = async (staff_id: number) =>
    ((await personnel.get(call('workList'), { staff_id })).data as { list: Record<string, unknown>[] }).list
  // The first record must be the present post. The others are compared with themselves, so their
  // content isn't tested here.
  for (const { staff_id, post_name } of house.people.colleagues(1001))
    expect(await list(staff_id)).toMatchObject([
      { post: post_name, is_long: 1 },
      ...(await list(staff_id)).slice(1),
    ])

  const { staff_id } = house.as(3)
  const before = await list(staff_id)
  // Ends a year before it starts, which is refused. The same record with an empty end passes.
  const record = { staff_id, start_date: '2026-01-01', end_date: '2025-01-01', duty: '带新人' }
  expect(await personnel.post(call('add'), record)).toMatchObject({
    code: 422,
    msg: '开始时间不能大于结束时间',
  })
  expect(await personnel.post(call('add'), { ...record, end_date: '' })).toMatchObject({ code: 200 })
  // The new record is expected at the top of the list.
  const [newest] = await list(staff_id)
  expect(newest).toMatchObject({ duty: '带新人' })
  // The whole record is sent back with one field added, and the duty has to survive that.
  await personnel.post(call('edit'), { ...newest, honor: '优秀导师' })
  expect((await list(staff_id))[0]).toMatchObject({ duty: '带新人', honor: '优秀导师' })
  await personnel.post(call('delete'), { job_work_id: newest!.job_work_id })
  expect(await list(staff_id)).toEqual(before)
  // The employee himself may not read this list, not even his own.
  expect(await house.as(3).get(call('workList'), { staff_id })).toMatchObject({ code: 422 })
})
