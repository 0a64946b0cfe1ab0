import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { UNPLANNED } from '../groups-plans.ts'

it('punches for the day that runs, at a place of the group, unless the rules forbid it', async () => {
  const house = openTestHouse()
  const phone = house.signIn(3, 'phone')
  const clock = (time: string) => house.service.clock.set(new Date(time).getTime())
  const me = house.people.staff(phone.staff_id)!
  const today = async () => (await phone.post('site/clocking/today')).data as Record<string, unknown>
  const punch = (more = {}) => phone.post('site/clocking/punch', more)

  clock('2026-03-11T09:12:30')
  expect((await punch()).code).toBe(200)
  expect(await today()).toMatchObject({
    date: '2026-03-11',
    slots: [
      { name: '上班', due: '09:00', time: '09:12', status: '迟到' },
      { name: '下班', due: '18:00', time: '', status: '未打卡' },
    ],
  })
  // Whoever works until late leaves the day on which he came.
  clock('2026-03-12T01:05:00')
  await punch()
  expect(await today()).toMatchObject({ date: '2026-03-11', punches: ['09:12', '次日01:05'] })

  const { groups, places, shifts } = house.attendance
  const place = places.add(me, {
    clock_in_method: 1,
    clock_in_name: '总部大楼',
    depart_id: 0,
    clock_in_city: '上海',
    clock_in_range: 300,
    clock_in_address: '世纪大道1号',
    clock_in_value: '121.5,31.2',
  })
  const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-12')!
  const shift = shifts.all(me).find((one) => one.is_default)!
  const window = {
    start_work_before: '1:0',
    start_work_after: '2:0',
    start_closing_before: '1:0',
    start_closing_after: '4:0',
  }
  shifts.change(me, {
    shift_setting_id: shift.shift_setting_id,
    show_clock_in_period: 1,
    values: shift.values.map((one) => ({ ...one, ...window })),
  })
  groups.save(
    me,
    {
      ...group,
      type: 3,
      clock_in_mode_setting_id: [place.clock_in_mode_setting_id],
      attendance_value: { ...group.attendance_value, is_no_allow_clock_invalid: 1 },
    },
    { staff: [], leftOut: [] },
    '2026-03-12',
    attendance_group_id,
  )
  clock('2026-03-12T13:00:00')
  expect((await punch(place)).msg).toBe('不在打卡时间范围内，无法打卡')
  clock('2026-03-12T08:30:00')
  expect((await punch()).msg).toBe('请选择打卡地点')
  await punch(place)
  expect(house.results.of(me)(me).between('2026-03-12', '2026-03-12')[0]!.punches).toMatchObject([
    { time: '2026-03-12 08:30:00', machine_name: '总部大楼', clocking_address: '世纪大道1号' },
  ])

  clock('2026-03-14T10:00:00')
  expect((await punch(place)).msg).toBe('休息日不允许打卡')
})

it('lets who has no shift yet choose one, where his group allows it', async () => {
  const house = openTestHouse()
  const phone = house.signIn(26, 'phone')
  const me = house.people.staff(phone.staff_id)!
  house.service.clock.set(new Date('2026-03-11T11:55:00').getTime())
  const { groups, turns } = house.attendance
  const { attendance_group_id } = groups.plans(me).group(me.staff_id, '2026-03-11')!
  turns.plan(me.staff_id, '2026-03-11', UNPLANNED)
  const today = async () =>
    (await phone.post('site/clocking/today')).data as { shifts: object[]; slots: object[] }

  expect(await today()).toMatchObject({ shifts: [], slots: [] })
  groups.setUnplannedRule(me, attendance_group_id, '2')
  expect((await phone.post('site/clocking/punch')).msg).toBe('今日未排班，不可打卡')
  groups.setUnplannedRule(me, attendance_group_id, '1')
  const { shifts } = await today()
  const noon = shifts.find((one) => (one as { shift_name: string }).shift_name === '中班')!
  expect((await phone.post('site/clocking/punch', noon)).code).toBe(200)
  expect(await today()).toMatchObject({
    shifts: [],
    slots: [
      { due: '12:00', time: '11:55', status: '正常' },
      { due: '20:00', status: '未打卡' },
    ],
  })
})
