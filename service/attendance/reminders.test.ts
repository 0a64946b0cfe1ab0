/*
 * Checks, mostly by the messages that people get, when a missed punch leads to a reminder, what
 * its card says later, and what the heads of a group hear. Each test opens its own house and moves
 * the clock with `to`, which sets off what has fallen due by then. Punches go missing in two ways:
 * the control call reminds at once of what already counts as missing, while a row deleted from
 * `clockings` tells nobody and is left for the next morning to find.
 */
import { expect, it } from 'vitest'
import { NoticeType } from '../notices/kinds.ts'
import { openTestHouse, type TestPerson } from '../testing.ts'

interface Reminder {
  day?: string
  processing_status_cn?: string
}
/** The newest first; with a day, only those of it. */
async function remindersOf(person: TestPerson, day?: string) {
  const { data } = await person.get('desktop/platform.MessageReminder/notifyList')
  const all = (data as { list: { data: Reminder[] } }).list.data
  // The messages to heads carry no `day`, so asking for a day leaves only those about single
  // punches.
  return day ? all.filter((one) => one.day === day) : all
}
const newest = async (person: TestPerson) => (await remindersOf(person))[0]

it('tells people in the morning what they missed, and the heads of their group how the day went', async () => {
  const house = openTestHouse({ control: true })
  const { attendance } = house
  const [personnel, employee] = [house.as(5), house.as(3)]
  const me = house.people.staff(employee.staff_id)!
  // The id is taken out because `save` wants it apart from the values. Without `lack_clock_remind`
  // `settleDays` skips the group and its heads hear nothing.
  const { attendance_group_id, ...group } = attendance.groups.plans(me).group(me.staff_id, '2026-03-11')!
  attendance.groups.save(
    me,
    { ...group, lack_clock_remind: 1 },
    { staff: [], leftOut: [] },
    '2026-03-11',
    attendance_group_id,
  )

  house.to('2026-03-11', '20:00')
  await employee.post('control/punches', { date: '2026-03-11', times: '09:00' })
  // From tomorrow on people work at night.
  const { shift_setting_id, values } = attendance.shifts.all(me).find((one) => one.is_default)!
  const night = { work_time: '22:00', closing_type: 2, closing_time: '06:00' } as const
  attendance.shifts.change(me, { shift_setting_id, values: values.map((one) => ({ ...one, ...night })) })
  // At 20:00 the lack of 18:00 didn't count yet, or the control call would have told of it there
  // and then. So the message is due with the morning round, which hasn't come by nine and has by
  // ten.
  house.to('2026-03-12', '09:00')
  expect(await newest(employee)).not.toMatchObject({ day: '20260311' })
  house.to('2026-03-12', '10:00')
  expect(await newest(employee)).toMatchObject({ day: '20260311', attendance_time: '18:00' })
  expect(await newest(personnel)).toMatchObject({
    title: '考勤结果',
    processing_status: 2,
    content: expect.stringMatching(/^2026年3月11日，总部考勤组应出勤\d+人.*缺卡\d人（.*陈思雨/) as string,
  })

  // Whoever works at night may still punch then.
  await employee.post('control/punches', { date: '2026-03-12', times: '22:00' })
  // The night shift of the 12th runs until 06:00 on the 13th and its day closes later still, so at
  // ten the newest message is the old one.
  house.to('2026-03-13', '10:00')
  expect(await newest(employee)).toMatchObject({ day: '20260311' })
  house.to('2026-03-14', '10:00')
  // The card shows the date of the punch itself, the 13th, though the shift began on the 12th.
  expect(await newest(employee)).toMatchObject({ day: '20260313', attendance_time: '06:00' })
})

it('reminds nobody of a punch for which he has already asked', async () => {
  const house = openTestHouse({ control: true })
  const employee = house.as(3)
  house.to('2026-03-11', '20:00')
  await employee.post('control/punches', { date: '2026-03-11', times: '18:00' })
  await employee.post('desktop/approval.StaffApproval/senRepairApproval', {
    repair_time: '2026-03-11 09:00:00',
    remarks: '忘记打卡',
  })
  // The one card is that which the control call sent in the evening. The morning adds no second,
  // as `askedBy` finds the request, and the card reads 处理中 for the same reason.
  house.to('2026-03-12', '10:00')
  expect(await remindersOf(employee, '20260311')).toMatchObject([{ processing_status_cn: '处理中' }])
})

it('offers to put a punch right for as long as that can be asked for', async () => {
  const house = openTestHouse({ control: true })
  const employee = house.as(3)
  house.to('2026-03-11', '20:00')
  await employee.post('control/punches', { date: '2026-03-11', times: '18:00' })
  const stands = async () => (await remindersOf(employee, '20260311'))[0]
  // Nothing is sent between the two looks; the state is worked out whenever the list is read. On
  // 11 April the punch of 11 March is still within reach, a day later it isn't.
  house.to('2026-04-11', '10:00')
  expect(await stands()).toMatchObject({ processing_status: 1, processing_status_cn: '待处理' })
  house.to('2026-04-12', '10:00')
  expect(await stands()).toMatchObject({ processing_status: 3, processing_status_cn: '已过期' })
})

it('asks nobody to settle what his rule lets nobody make up for', async () => {
  const house = openTestHouse({ control: true })
  const employee = house.as(3)
  const me = house.people.staff(employee.staff_id)!
  const { cards, cardRule } = house.attendance
  cards.change(me, { ...cardRule(me), card_replacement_type: '1' })
  house.to('2026-03-12', '20:00')
  // Deleted in the evening, before the clock passes the next morning, when the round looks at this
  // day. With the changed rule a missed arrival can still be made up for, a missed leaving can't.
  house.service.db.exec("DELETE FROM clockings WHERE time LIKE '2026-03-12 0%'")
  house.to('2026-03-13', '20:00')
  house.service.db.exec("DELETE FROM clockings WHERE time LIKE '2026-03-13 18%'")
  house.to('2026-03-14', '10:00')
  expect(await remindersOf(employee, '20260312')).toMatchObject([{ processing_status_cn: '待处理' }])
  expect(await remindersOf(employee, '20260313')).toEqual([])
  // An earlier version did so.
  await employee.post('control/punches', { date: '2026-03-13', times: '08:55' })
  // The control call sends without asking `faultOf`, so here a message exists for a punch that the
  // rule excludes, and its card has to say so.
  expect(await remindersOf(employee, '20260313')).toMatchObject([{ processing_status_cn: '已过期' }])
  house.close()
})

it('reminds of a punch after all when what was asked for it is taken back', async () => {
  const house = openTestHouse()
  const employee = house.as(3)
  const reminders = () => remindersOf(employee, '20260311')
  house.to('2026-03-11', '20:00')
  house.service.db.exec("DELETE FROM clockings WHERE time LIKE '2026-03-11 0%'")
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  const form = { repair_time: '2026-03-11 09:00:00', remarks: '忘记打卡' }
  const { data } = await employee.post(call('senRepairApproval'), form)
  // Unlike after a control call, no message went out in the evening, so the list stays empty as
  // long as the request stands.
  house.to('2026-03-12', '10:00')
  expect(await reminders()).toEqual([])
  // The request is still open, so `revoke` takes effect without anybody's agreement. `giveBack`
  // drops its row, the punch counts as missing again, and as the morning has passed the reminder
  // goes out at once.
  expect((await employee.post(call('revoke'), { ...(data as object), remarks: '写错了' })).code).toBe(200)
  expect(await reminders()).toMatchObject([{ attendance_time: '09:00', processing_status_cn: '待处理' }])

  // So is what was called absent in the morning, and isn't by now.
  const correct = (day_type: number) =>
    house.as(1).post('desktop/customer.CustomerAttendanceAbnormal/adjust', {
      ...{ staff_id: house.as(26).staff_id, date: '2026-03-12', day_type, data: '[]' },
    })
  expect((await correct(3)).code).toBe(200)
  house.to('2026-03-13', '10:00')
  const told = () => remindersOf(house.as(26), '20260312')
  expect(await told()).toEqual([])
  // While the day counts as absent, the morning names no single punch. The correction turns it
  // into a day that lacks both, and each gets a message of its own.
  expect((await correct(4)).code).toBe(200)
  expect(await told()).toHaveLength(2)
  house.close()
})

it('gives free time for overtime that is counted by punches', async () => {
  const house = openTestHouse({ control: true })
  const { attendance, leaves } = house
  const [boss, employee] = [house.as(1), house.as(3)]
  const me = house.people.staff(employee.staff_id)!
  const { overtime_rule_id, value } = attendance.overtimeRule(me)
  attendance.overtime.change(me, {
    overtime_rule_id,
    value: value.map((one) => ({
      ...one,
      calculation_method: 3,
      overtime_change: 1,
      overtime_change_value: 1.5,
    })),
  })
  house.to('2026-03-11', '23:00')
  await employee.post('control/punches', { date: '2026-03-11', times: '09:00,20:00' })
  const month = { start_date: '20260311', end_date: '20260311', search: '陈思雨' }
  const { data } = await boss.get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', month)
  const [row] = (data as { list: { data: { attendance_data: object }[] } }).list.data
  expect(row!.attendance_data).toMatchObject({ overtime_rest: 2, work_rest: 2, overtime_pay: 0 })

  const kind = leaves.kinds(me.customer_id).find((one) => one.from_overtime)!
  // Read before the morning, since `settleDays` adds the free time only when the day has ended.
  const before = leaves.balances.left(me, kind)
  house.to('2026-03-12', '10:00')
  // Staying from 18:00 to 20:00 makes 2 hours, which the report shows as they are; the balance
  // gets 2 × 1.5 = 3.
  expect(leaves.balances.left(me, kind)).toBe(before + 3)
})

it('tells of a group whoever leads it by now', async () => {
  const house = openTestHouse({ control: true })
  const [boss, personnel, heir, employee] = [house.as(1), house.as(5), house.as(30), house.as(3)]
  const me = house.people.staff(employee.staff_id)!
  const { groups } = house.attendance
  const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-11')!
  const scope = { staff: [], leftOut: [] }
  groups.save(me, { ...group, lack_clock_remind: 1 }, scope, '2026-03-11', attendance_group_id)
  const { data } = await employee.get('desktop/staff.Message/attendanceConfirmList')
  const [{ confirm_send_id }] = (data as { list: { data: [{ confirm_send_id: number }] } }).list.data
  const ask = (content: string) =>
    employee.post('desktop/attendance.AttendanceConfirm/feedback', { confirm_send_id, content })

  house.to('2026-03-12')
  const leave = {
    ...{ staff_id: personnel.staff_id, expect_dimission_date: '2026-03-12', dimission_reason: 241 },
    ...{ apply_date: '2026-03-12', salary_settlement_date: '2026-03-31', inherit_staff_id: heir.staff_id },
  }
  expect((await boss.post('desktop/hr.StaffDimission/handleDimission', leave)).code).toBe(200)
  await ask('5日已打卡')
  expect(await newest(heir)).toMatchObject({ title: '考勤反馈' })
  // The day before was still that of the former head.
  house.to('2026-03-12', '10:00')
  // `settleDays` looks up the heads when it settles the day, not as they were on that day, so the
  // heir gets it.
  expect(await newest(heir)).toMatchObject({
    title: '考勤结果',
    content: expect.stringMatching(/^2026年3月11日/) as string,
  })

  // Nobody has taken over from him.
  house.people.leave(heir.staff_id)
  await ask('6日也已打卡')
  expect(await newest(house.as(31))).toMatchObject({
    content: expect.stringContaining('6日也已打卡') as string,
  })
  house.close()
})

it('reminds of what somebody has missed on days of which nobody knew that he worked on them', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const colleagues = Array.from({ length: 9 }, (_, index) =>
    house.people.staff(house.as(11 + index).staff_id)!,
  )
  const call = (name: string) => `desktop/hr.StaffDimission/${name}`
  for (const { staff_id } of colleagues) {
    const form = { staff_id, expect_dimission_date: '2026-03-12', dimission_reason: 241 }
    const dates = { apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' }
    expect((await personnel.post(call('handleDimission'), { ...form, ...dates })).code).toBe(200)
  }
  house.to('2026-03-31')
  const reminded = colleagues.map((staff) => {
    const missed = () => house.results.of(staff)(staff).missing('2026-03-12', '2026-03-30')
    // The key has to be built just as `remind` builds `about`, person and time with a space
    // between, or nothing would be found.
    const hasHeard = ({ time }: { time: string }) =>
      house.notices.hasTold(staff, NoticeType.attendanceException, `${staff.staff_id} ${time}`)
    return { staff, missed, hasHeard }
  })
  for (const { staff, missed } of reminded) {
    // As long as they count as gone, no day in this stretch is theirs to miss, and the rounds up
    // to the 31st had nothing to tell.
    expect(missed()).toEqual([])
    await personnel.post(call('cancelDimission'), { staff_id: staff.staff_id, employee_status: 53 })
  }
  // Comparing with a set of `true` checks two things: no miss is without its message, and there is
  // at least one miss, for an empty list would give an empty set.
  const all = reminded.flatMap(({ missed, hasHeard }) => missed().map(hasHeard))
  expect(new Set(all)).toEqual(new Set([true]))
  house.close()
})
