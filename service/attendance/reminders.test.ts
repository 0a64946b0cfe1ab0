import { expect, it } from 'vitest'
import { openTestHouse, type Person } from '../testing.ts'

it('tells people in the morning what they missed, and the heads of their group how the day went', async () => {
  const house = openTestHouse({ control: true })
  const { service, attendance, jobs } = house
  const [personnel, employee] = [house.as(5), house.as(3)]
  const me = house.people.staff(employee.staff_id)!
  const { attendance_group_id, ...group } = attendance.groups.plans(me).group(me.staff_id, '2026-03-11')!
  attendance.groups.save(
    me,
    { ...group, lack_clock_remind: 1 },
    { staff: [], leftOut: [] },
    '2026-03-11',
    attendance_group_id,
  )
  const to = (time: string) => {
    service.clock.set(new Date(time).getTime())
    jobs.catchUp()
  }
  const newest = async (person: Person) =>
    ((await person.get('desktop/platform.MessageReminder/notifyList')).data as { list: { data: object[] } })
      .list.data[0]

  to('2026-03-11T20:00:00')
  await employee.post('control/punches', { date: '2026-03-11', times: '09:00' })
  to('2026-03-12T09:00:00')
  expect(await newest(employee)).not.toMatchObject({ day: '20260311' })
  to('2026-03-12T10:00:00')
  expect(await newest(employee)).toMatchObject({ day: '20260311', attendance_time: '18:00' })
  expect(await newest(personnel)).toMatchObject({
    title: '考勤结果',
    processing_status: 2,
    content: expect.stringMatching(/^2026-03-11 总部考勤组应出勤\d+人.*缺卡\d人（.*陈思雨/) as string,
  })
})
