import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { Turn } from './results.ts'

it('says of somebody who is to leave that he has left on the days after, as it does later', async () => {
  const house = openTestHouse()
  const { staff_id } = house.as(4)
  const days = () => {
    const staff = house.people.staff(staff_id)!
    return house.results
      .of(staff)(staff)
      .between('2026-03-12', '2026-03-15')
      .map(({ why, turn }) => [why, turn])
  }
  const ahead = '未到考勤日期'
  expect(days()).toEqual([ahead, ahead, ahead, ahead].map((why) => [why, Turn.none]))
  const { code } = await house.as(5).post('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-14', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  expect(code).toBe(200)
  const gone = ['已离职', Turn.none]
  expect(days()).toEqual([[ahead, Turn.none], [ahead, Turn.left], gone, gone])
  house.to('2026-03-16')
  expect(days()).toEqual([['', Turn.none], ['', Turn.left], gone, gone])
  house.close()
})
