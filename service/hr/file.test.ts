/*
 * Drives the info and modify calls for one employee's file in a test house: personnel moves him to
 * another post and work place and reads the result back, then three calls have to be refused.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'

it('keeps what an employee works as, and shows it by name', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(3)
  const info = async () =>
    (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as Record<string, never> & {
      info: Record<string, unknown>
      post_list: { post_id: number; post_name: string }[]
    }
  const { info: before, post_list } = await info()
  const change = (job: object) =>
    personnel.post('desktop/hr.Staff/modify', { ...before, method: 1, staff_id, ...job })
  // Any post but the present one, so that the post_name read back proves that the change was
  // taken.
  const post = post_list.find(({ post_id }) => post_id !== before.post_id)!
  const city_ids = [440000, 440300, 440305]
  expect(await change({ post_id: post.post_id, city_ids, code: 'VQ-003' })).toMatchObject({ code: 200 })
  expect((await info()).info).toMatchObject({
    code: 'VQ-003',
    post_name: post.post_name,
    work_area: 440305,
    work_city_cn: '深圳市',
    depart_id: before.depart_id,
  })

  // The rest of the form goes along as it was, so the emptied department alone brings this
  // message.
  expect(await change({ depart_id: '' })).toMatchObject({ code: 422, msg: '请选择部门' })
  expect(await change({ method: 2 })).toMatchObject({ code: 422 })
  expect(await house.as(3).get('desktop/hr.Staff/info', { type: 0, staff_id })).toMatchObject({ code: 422 })
})
