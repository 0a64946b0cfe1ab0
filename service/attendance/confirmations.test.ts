/*
 * Drives whole test houses through their calls and checks what people then find in their notices:
 * the figures of a month to confirm, their pay slips, and reminders of missed punches. The first
 * test and the last two set punches through control calls, for which the house is opened with
 * `control: true`; the other two move the clock with house.to and look at what the months have
 * brought. Each test opens a house of its own. Within a test the order matters, because each
 * expectation describes the state that the steps before it have left.
 */
import { expect, it } from 'vitest'
import { NoticeType } from '../notices/kinds.ts'
import { openTestHouse, type TestPerson } from '../testing.ts'

type Card = Record<string, unknown>
/** The newest entry of a list of notices. */
const newest = async (person: TestPerson, path: string) =>
  ((await person.get(path)).data as { list: { data: Card[] } }).list.data[0]!
const call = (name: string) => `desktop/attendance.AttendanceConfirm/${name}`
const approval = (name: string) => `desktop/approval.StaffApproval/${name}`

// Follows one confirmation from the count through a question and a correction to the confirmation,
// and then changes the records once more to show that the confirmed figures stay.
it('counts a month for everybody, who each confirm their own, once and for all', async () => {
  const house = openTestHouse({ control: true })
  const [dong, other] = [house.as(3), house.as(27)]
  const { staff_id } = dong
  // Absences that the house already holds could change the number of days on leave or present that
  // is expected below.
  house.service.db.exec('DELETE FROM absences')
  // The leave runs beyond the end of the month on purpose. Only 27 and 28 February lie in the
  // stretch that is counted, hence the 2 days of leave in the figures.
  const leave = {
    staff_id,
    kind: 'leave',
    start_time: '2026-02-27 09:00',
    end_time: '2026-03-02 18:00',
  } as const
  house.whereabouts.add(1, 1001, leave)
  // A trip is an absence too, but it counts as attended, so this day must not lower the days
  // present.
  const trip = {
    staff_id,
    kind: 'trip',
    start_time: '2026-02-10 09:00',
    end_time: '2026-02-10 18:00',
  } as const
  house.whereabouts.add(2, 1001, trip)
  // The 5th has only its evening punch and so misses one; the 10th has none because of the trip.
  // The `??` matters: with `||` the empty string of the 10th would be replaced by the usual two
  // punches.
  for (let day = 1; day <= 28; day++)
    await dong.post('control/punches', {
      date: `2026-02-${String(day).padStart(2, '0')}`,
      times: { 5: '18:00', 10: '' }[day] ?? '09:00,18:00',
    })
  const summary = { title: '2月考勤确认', start: '2026-02-01', end: '2026-02-28', notice_content: '请核对' }
  await dong.post('control/attendance_summary', summary)

  const card = await newest(dong, 'desktop/staff.Message/attendanceConfirmList')
  const { confirm_send_id, attendance_due } = card as { confirm_send_id: number; attendance_due: number }
  expect(card).toMatchObject({ title: '2月考勤确认', confirm_status: 0, is_read: 0 })
  const detail = async (person = dong) => await person.get(call('getSendInfo'), { confirm_send_id })
  // The last day of February is a Saturday that makes up for the holidays.
  const figures = { due: attendance_due, leave: 2, present: attendance_due - 2, missing: 1 }
  expect((await detail()).data).toMatchObject({
    confirm_info: { notice_content: '请核对', is_set_feedback: 1 },
    send_info: { confirm_status: 0, confirm_content: { real_name: '陈思雨', ...figures } },
  })
  // A confirmation belongs to the person it was sent to; somebody else can neither read nor
  // confirm it.
  expect((await detail(other)).code).toBe(422)
  expect((await other.post(call('doConfirm'), { confirm_send_id })).code).toBe(422)

  // A blank is no question, so this one is refused and reaches nobody.
  expect((await dong.post(call('feedback'), { confirm_send_id, content: ' ' })).msg).toBe('请输入反馈内容')
  expect((await dong.post(call('feedback'), { confirm_send_id, content: '5日已打卡' })).code).toBe(200)
  // Personnel looks after the attendance of his group.
  expect(await newest(house.as(5), 'desktop/platform.MessageReminder/notifyList')).toMatchObject({
    title: '考勤反馈',
    content: '陈思雨对“2月考勤确认”有疑问：5日已打卡',
  })

  // He was right, so it is put right; what he has confirmed then is changed by nothing.
  const punches = (times: string) => dong.post('control/punches', { date: '2026-02-05', times })
  await punches('09:00,18:00')
  // The object itself is changed, so that the same figures serve for the count now and for the
  // confirmed state at the end.
  figures.missing = 0
  // Nobody was asked again: an open confirmation is counted anew at each look, so the correction
  // shows at once.
  expect((await detail()).data).toMatchObject({ send_info: { confirm_content: figures } })
  await dong.post(call('doConfirm'), { confirm_send_id })
  // A new count would now come out differently for the 5th. The notice and the detail below must
  // both keep what was confirmed.
  await punches('')
  // It is read because getSendInfo was called, and the days present reach the notice through its
  // view.
  expect(await newest(dong, 'desktop/staff.Message/attendanceConfirmList')).toMatchObject({
    confirm_status: 1,
    is_read: 1,
    attendance_day: figures.present,
  })
  expect((await detail()).data).toMatchObject({ send_info: { confirm_status: 1, confirm_content: figures } })
})

it('brings everybody his figures and his pay slip at the end of each month, in every company', async () => {
  const house = openTestHouse()
  house.to('2026-05-02')
  const titles = async (person: TestPerson, path: string) =>
    ((await person.get(path)).data as { list: { data: { title: string }[] } }).list.data.map(
      (one) => one.title,
    )
  for (const person of [house.as(27), house.as(41)]) {
    const asked = await titles(person, 'desktop/staff.Message/attendanceConfirmList')
    // The newest come first. Only two are compared, because an older one can be there from the
    // opening of the house.
    expect(asked.slice(0, 2)).toEqual(['2026年4月考勤确认', '2026年3月考勤确认'])
  }
  const paid = house.notices.page({ ...house.as(27), customer_id: 1001 }, NoticeType.paySlip, {
    page: 1,
    page_size: 9,
    limit: 9,
  })
  expect(paid.data.map((one) => one.title)).toEqual(['2026年4月工资条', '2026年3月工资条'])
})

// Two people show both edges of the rule: a colleague who leaves his group on 1 April, and a
// newcomer who starts that day.
it('asks only who attended in a month to confirm it, wherever he is by now', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const colleague = house.people.staff(house.as(4).staff_id)!
  const { depart_id } = colleague
  // The mobile ends in 99, by which `asked` finds the newcomer's account below.
  const offer = { real_name: '江晚晴', mobile: '13800000099', expect_entry_date: '2026-04-01' }
  const { data } = await personnel.post('desktop/hr.StaffEmployee/add', offer)
  const entry = { ...(data as object), entry_time: '2026-04-01', depart_id }
  expect((await personnel.post('desktop/hr.StaffEmployee/induction', entry)).code).toBe(200)
  const asked = (ending: number) => {
    // The ending is added to a common base, so 4 stands for the colleague and 99 for the newcomer.
    const { staff_account_id } = house.people.accountByMobile(String(13_800_000_000 + ending))!
    const paging = { page: 1, page_size: 9, limit: 9 }
    const reader = { staff_account_id, customer_id: 1001 }
    const { data } = house.notices.page(reader, NoticeType.attendanceConfirmation, paging)
    return data.map((one) => one.title)
  }

  house.to('2026-04-01')
  // The number is separated from the rest of the group because save takes it as an argument of its
  // own.
  const { attendance_group_id, ...group } = house.attendance.groups
    .plans(colleague)
    .group(colleague.staff_id, '2026-04-01')!
  // Leaving him out from 1 April keeps his March as it was, so he is still asked about March
  // although he is in the group no more.
  const scope = { staff: [], leftOut: [colleague.staff_id] }
  house.attendance.groups.save(colleague, group, scope, '2026-04-01', attendance_group_id)
  house.to('2026-04-02')
  expect(asked(4)[0]).toBe('2026年3月考勤确认')
  // The newcomer did not attend in March, so his list is empty and not merely without a newer
  // entry.
  expect(asked(99)).toEqual([])
  house.to('2026-05-02')
  // April brought the colleague nothing, so March is still his newest.
  expect(asked(4)[0]).toBe('2026年3月考勤确认')
  expect(asked(99)).toEqual(['2026年4月考勤确认'])
  house.close()
})

it('reminds of a missed punch, and shows there what became of the request for it', async () => {
  const house = openTestHouse({ control: true })
  const [head, applicant] = [house.as(2), house.as(3)]
  const time = '2026-03-09 18:00:00'
  await applicant.post('control/punches', { date: '2026-03-09', times: '09:00' })
  const reminder = () => newest(applicant, 'desktop/platform.MessageReminder/notifyList')
  // How the reminder looks while nobody has dealt with the punch. It is expected again each time
  // the punch turns out to be missing once more.
  const open = { processing_status: 1, processing_status_cn: '待处理', staff_approval_id: 0 }
  expect(await reminder()).toMatchObject({ ...open, day: '20260309', attendance_time: '18:00' })

  const sent = await applicant.post(approval('senRepairApproval'), { repair_time: time, remarks: '忘记打卡' })
  const { staff_approval_id } = sent.data as { staff_approval_id: number }
  expect(await reminder()).toMatchObject({
    processing_status: 2,
    processing_status_cn: '处理中',
    staff_approval_id,
  })
  await head.post(approval('approvalAction'), { staff_approval_id, type: 1 })
  expect(await reminder()).toMatchObject({ processing_status_cn: '已处理', staff_approval_id })
  // Taking back a request that was granted needs the head's consent as well. Once he gives it, the
  // punch is missing again and the reminder lets go of the request.
  await applicant.post(approval('revoke'), { staff_approval_id, remarks: '时间不对' })
  await head.post(approval('approvalAction'), { staff_approval_id, type: 1 })
  expect(await reminder()).toMatchObject(open)

  // Nothing is missing any more once personnel has put the day right, or he was on leave.
  const settled = { processing_status: 2, processing_status_cn: '已处理' }
  const day = { staff_id: applicant.staff_id, date: '20260309', remark: '' }
  const adjust = (more: object) =>
    house.as(5).post('desktop/customer.CustomerAttendanceAbnormal/adjust', { ...day, ...more })
  const row = { attendance_day: '2026-03-09', part: 1, status: 1 }
  const data = [
    { ...row, type: 1, clock_time: '2026-03-09 09:00', attendance_time: '09:00' },
    { ...row, type: 2, clock_time: time.slice(0, 16), attendance_time: '18:00' },
  ]
  await adjust({ day_type: 1, data: JSON.stringify(data) })
  expect(await reminder()).toMatchObject(settled)
  // This brings the missing punch back, so that the leave below starts from an open reminder and
  // not from one already settled.
  await adjust({ day_type: 4, data: '[]' })
  expect(await reminder()).toMatchObject(open)
  const personal = house.leaves.kinds(1001).find((kind) => kind.vacation_name === '事假')!
  const leave = await applicant.post(approval('senAskForLeaveApproval'), {
    ...{ type: personal.vacation_setting_id, remarks: '有事' },
    ...{ start_time: '2026-03-09 09:00', end_time: '2026-03-09 18:00' },
  })
  // A leave that is only requested changes nothing yet; it takes the head's approval to settle the
  // punch.
  expect(await reminder()).toMatchObject(open)
  await head.post(approval('approvalAction'), { ...(leave.data as object), type: 1 })
  expect(await reminder()).toMatchObject(settled)
})

it('reminds of a missed punch until the day is in order, also when another one is due in its place', async () => {
  const house = openTestHouse({ control: true })
  const [head, applicant] = [house.as(2), house.as(3)]
  await applicant.post('control/punches', { date: '2026-03-09', times: '09:00' })
  const reminder = () => newest(applicant, 'desktop/platform.MessageReminder/notifyList')
  // Files a request and has the head approve it at once. The form is spread last, so it may
  // replace the usual remark.
  const granted = async (call: string, form: object) => {
    const { data } = await applicant.post(approval(call), { remarks: '有事', ...form })
    await head.post(approval('approvalAction'), { ...(data as object), type: 1 })
  }
  const { vacation_setting_id: type } = house.leaves
    .kinds(1001)
    .find((kind) => kind.vacation_name === '年假')!
  // The leave covers the afternoon only, so the day now ends at 12:00 and not at 18:00. There is
  // no punch for noon either: the reminder has to move to the new time and must not count as
  // settled.
  const afternoon = { start_time: '2026-03-09', end_time: '2026-03-09', start_action: '2', end_action: '2' }
  await granted('senAskForLeaveApproval', { ...afternoon, type })
  // "处理异常" asks for that one.
  expect(await reminder()).toMatchObject({
    ...{ processing_status: 1, processing_status_cn: '待处理', day: '20260309', attendance_time: '12:00' },
    content: '您在2026年3月9日 12:00缺卡，请及时处理',
  })
  // The request names 12:00, the punch that is due by now; with it the day is in order.
  await granted('senRepairApproval', { repair_time: '2026-03-09 12:00:00' })
  expect(await reminder()).toMatchObject({ processing_status: 2, processing_status_cn: '已处理' })
  house.close()
})
