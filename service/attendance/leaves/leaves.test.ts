/*
 * Follows leave from the request to what comes of it: what it takes from the balance, which kinds
 * somebody is offered, and from when he counts as away. Each test opens a house of its own, acts
 * through `desktop/` calls as numbered people, and then reads the services or the monthly report.
 * Plans change before a request in some tests and after it in others, because the length of a
 * leave follows the plan and isn't fixed once asked for. The dates lie in March 2026, where the
 * 16th is a Monday.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import {
  AttendanceType,
  DayType,
  type ScheduledDay,
  scheduledDay,
  UNPLANNED,
} from '../groups/groups-plans.ts'

// One request is granted and one left waiting, then the plan under both changes step by step. Each
// expectation counts from `before`, so the steps build on each other and can't be reordered.
it('takes from a balance what somebody would have worked by the plan that counts', async () => {
  const house = openTestHouse()
  const { attendance, leaves, whereabouts, people } = house
  const [head, applicant] = [house.as(25), house.as(27)]
  const me = people.staff(applicant.staff_id)!
  const annual = leaves.kinds(me.customer_id).find((kind) => kind.vacation_name === '年假')!
  // Balances are held in hours; divided by 8 they read as days below.
  const left = () => leaves.balances.left(me, annual) / 8
  const before = left()
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  async function ask(start_time: string, end_time: string, granted: boolean) {
    // From the morning of the first day to the afternoon of the last: the 16th to the 17th is two
    // whole days, the 19th alone is one.
    const period = { start_time, end_time, start_action: '1', end_action: '2' }
    const form = { ...period, type: annual.vacation_setting_id, remarks: '休息' }
    const { data } = await applicant.post(call('senAskForLeaveApproval'), form)
    const { staff_approval_id } = data as { staff_approval_id: number }
    if (granted) await head.post(call('approvalAction'), { staff_approval_id, type: 1 })
    return staff_approval_id
  }
  await ask('2026-03-16', '2026-03-17', true)
  const waiting = await ask('2026-03-19', '2026-03-19', false)
  // Two granted days and one that still waits: a request uses up its time when it is made, not
  // when it is granted.
  expect(left()).toBe(before - 3)

  const plan = (day: string, planned: ScheduledDay) =>
    attendance.turns.plan(me.staff_id, `2026-03-${day}`, planned)
  plan('16', scheduledDay())
  plan('19', scheduledDay(0, DayType.rest, 1))
  // Neither the 16th nor the 19th has any work now, so both come back, from the granted request as
  // well as from the waiting one. Only the 17th is still taken.
  expect(left()).toBe(before - 1)
  await applicant.post(call('revoke'), { staff_approval_id: waiting, remarks: '' })
  // The waiting request had already lost its only day to the rest day, so revoking it must not
  // give that day back a second time.
  expect(left()).toBe(before - 1)

  // He is away for the whole of a shift that he didn't have when he asked.
  const early = attendance.shifts.all(me).find((shift) => shift.shift_name === '早班')!
  for (const day of ['16', '17']) plan(day, scheduledDay(early.shift_setting_id))
  expect(left()).toBe(before - 2)
  // The times follow the new shift as well, in one stretch from the start of the first day to the
  // end of the last, with the night between included.
  expect(whereabouts.between(me.staff_id, '2026-03-16', '2026-03-17')).toMatchObject([
    { start_time: '2026-03-16 08:00', end_time: '2026-03-17 16:00' },
  ])
  // Until somebody plans it again, it is a day like any other.
  plan('16', UNPLANNED)
  // `UNPLANNED` takes the plan away and leaves the day to the group, which has work on it. An
  // empty `scheduledDay()` is a plan of its own and says that there is none, hence the difference
  // of a day between these two steps.
  expect(left()).toBe(before - 2)
  plan('16', scheduledDay())
  expect(left()).toBe(before - 1)

  // His group has no working days any more.
  const { groups } = attendance
  // The id is split off because `save` gets it as an argument of its own; the rest of the group
  // goes back as it was, apart from what `free` replaces.
  const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-16')!
  const free = { attendance_type: AttendanceType.fixed, attendance_value: { weekday: [] } }
  groups.save(me, { ...group, ...free }, { staff: [], leftOut: [] }, '2026-03-16', attendance_group_id)
  // The 17th still has the early shift planned, but in a group of fixed weekdays that is expected
  // not to count, so the last day comes back too.
  expect(left()).toBe(before)
  house.close()
})

// `kindsFor` leaves a kind out only when the kind and the roster both name a sex and the two
// differ.
it('offers the leave of mothers or fathers by what the roster says of somebody, and both while it says nothing', async () => {
  const { as, people, leaves } = openTestHouse()
  const personnel = as(5)
  const { depart_id } = people.staff(as(3).staff_id)!
  const { data } = await personnel.post('desktop/hr.Staff/add', {
    ...{ real_name: '许知远', mobile: '13900000005', id_card_type: 4, depart_id, entry_time: '2026-03-11' },
  })
  const { staff_id } = data as { staff_id: number }
  // Kinds open to everybody have 0 as `sex` and are dropped here, so only the two in question are
  // compared.
  const offered = () =>
    leaves.kindsFor(people.staff(staff_id)!).flatMap(({ sex, vacation_name }) => (sex ? vacation_name : []))
  expect(offered()).toEqual(['产假', '陪产假'])
  const info = (
    (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as { info: object }
  ).info
  await personnel.post('desktop/hr.Staff/modify', { ...info, method: 4, staff_id, sex: 2 })
  expect(offered()).toEqual(['产假'])
})

// The free 17th would begin at midnight, while the shift of the 16th runs until 06:00. `times`
// moves the beginning to 06:00, or the leave would cover six hours that were worked.
it('begins leave on a free day once the night shift before it has ended', async () => {
  const house = openTestHouse()
  const { attendance, leaves, results } = house
  const [head, applicant, boss] = [house.as(25), house.as(27), house.as(1)]
  const me = house.people.staff(applicant.staff_id)!
  const { shift_setting_id, values } = attendance.shifts.all(me).find((one) => one.shift_name === '晚班')!
  const night = { work_time: '22:00', closing_type: 2, closing_time: '06:00' } as const
  attendance.shifts.change(me, { shift_setting_id, values: values.map((one) => ({ ...one, ...night })) })
  attendance.turns.plan(me.staff_id, '2026-03-16', scheduledDay(shift_setting_id))
  attendance.turns.plan(me.staff_id, '2026-03-17', scheduledDay())

  const kinds = leaves.kinds(me.customer_id)
  // The position serves twice: for the kind in the request, and for its column in the report,
  // which has the same order.
  const wedding = kinds.findIndex((kind) => kind.vacation_name === '婚假')
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  const { data } = await applicant.post(call('senAskForLeaveApproval'), {
    ...{ start_time: '2026-03-17', end_time: '2026-03-17', start_action: '1', end_action: '2' },
    ...{ type: kinds[wedding]!.vacation_setting_id, remarks: '结婚' },
  })
  for (const one of [head, boss]) await one.post(call('approvalAction'), { ...(data as object), type: 1 })
  house.to('2026-03-18', '10:00')
  const [day] = results.of(me)(me).between('2026-03-16', '2026-03-16')
  // The leave must take no minute from the night shift, which still counts as a full day attended.
  expect(day).toMatchObject({ attended: 1, away: [{ minutes: 0 }] })
  const month = { start_date: '20260301', end_date: '20260331', search: me.real_name }
  const report = await boss.get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', month)
  const { list } = report.data as { list: { data: { vacation_data: number[] }[] } }
  // This kind counts natural days, so the free 17th makes one day. For a kind that counts work
  // only, `measure` would have refused the request.
  expect(list.data[0]!.vacation_data[wedding]).toBe(1)
  house.close()
})

it('begins leave on a Saturday once the Friday has ended, where a day does so in the night', async () => {
  const house = openTestHouse()
  const { groups } = house.attendance
  const [employee, head, boss] = [house.as(3), house.as(2), house.as(1)]
  const me = house.people.staff(employee.staff_id)!
  const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-11')!
  // Saturday and Sunday are missing from the list and so are free days.
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: String(day), check: '1' }))
  const free = {
    attendance_type: AttendanceType.free,
    attendance_value: { weekday, working_day_start: '05:00' },
  }
  groups.save(me, { ...group, ...free }, { staff: [], leftOut: [] }, '2026-03-11', attendance_group_id)
  const kinds = house.leaves.kinds(me.customer_id)
  const annual = kinds.findIndex((kind) => kind.vacation_name === '年假')
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  const { data } = await employee.post(call('senAskForLeaveApproval'), {
    ...{ start_time: '2026-03-14', end_time: '2026-03-16', start_action: '1', end_action: '2' },
    ...{ type: kinds[annual]!.vacation_setting_id, remarks: '休息' },
  })
  for (const one of [head, boss]) await one.post(call('approvalAction'), { ...(data as object), type: 1 })
  // Friday lasts until 05:00 on Saturday here, so the leave begins then and not at midnight.
  expect(house.whereabouts.between(me.staff_id, '2026-03-14', '2026-03-14')).toMatchObject([
    { start_time: '2026-03-14 05:00', end_time: '2026-03-16 16:00' },
  ])
  house.to('2026-03-18')
  const month = { start_date: '20260313', end_date: '20260316', search: me.real_name }
  const report = await boss.get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', month)
  const { list } = report.data as {
    list: { data: { vacation_data: number[]; attendance_data: { attendance: number } }[] }
  }
  expect(list.data[0]).toMatchObject({ attendance_data: { attendance: 1 } })
  // Of the three days from Saturday to Monday only Monday has work, and annual leave doesn't count
  // natural days.
  expect(list.data[0]!.vacation_data[annual]).toBe(1)
  house.close()
})
