/*
 * Drives the attendance reports from end to end through a test house: people punch and have
 * requests approved by calls, then pages, workbooks and exports are compared with what those days
 * must come to. A new house is opened before each test and closed after it, so nothing carries
 * over from one to the next. Where a case needs it, a test reaches past the calls and changes the
 * clock, the people, the punches or the file store of the house itself. Most questions are about
 * the first ten days of March 2026, which begin with a Sunday.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { refuse } from '../../frame.ts'
import { readLines } from '../../ground/workbooks.ts'
import { openTestHouse, type TestPerson, type TestHouse } from '../../testing.ts'

const statistics = (name: string) => `desktop/customer.CustomerAttendanceStatistics/${name}`
const excel = (name: string) => `desktop/excel.CustomerExcel/${name}`
const approval = (name: string) => `desktop/approval.StaffApproval/${name}`
/**
 * The page has to hold the whole company, since some tests set the rows of a page against all
 * lines of a workbook.
 */
const MARCH = { start_date: '20260301', end_date: '20260310', page_size: 100 }

/**
 * One shape for the rows of several reports, so a row has just some of these fields:
 * `attendance_data` is read from the monthly report, `calendar` from the daily one, `calendarData`
 * from `lineData` and `status_cn` from the list of punches. The casts check nothing at run time.
 */
interface Row {
  real_name: string
  attendance_group_name: string
  attendance_data: Record<string, number>
  vacation_data: number[]
  calendar_data: { attendance_results: string[]; tag: string }[]
  calendar: { abnormal_type: number; staff_status: number | '' }[]
  calendarData: { work_hours: number | ''; staff_work_hours: number | '' }[]
  status_cn: string
}
interface Reply {
  header_vacation: string[]
  list: { data: Row[]; total: number }
}

let house: TestHouse
let boss: TestPerson
let employee: TestPerson
beforeEach(() => {
  house = openTestHouse({ control: true })
  ;[boss, employee] = [house.as(1), house.as(3)]
})
afterEach(() => house.close())

/**
 * What a test passes wins over `MARCH`, because it is spread last.
 */
const report = async (name: string, query: object = {}) =>
  (await boss.get(statistics(name), { ...MARCH, ...query })).data as Reply
/**
 * Sets the employee's punches of one day, separated by commas. An empty text leaves a workday
 * without any, which then counts as absence.
 */
const punched = (day: string, times: string) =>
  employee.post('control/punches', { date: `2026-03-${day}`, times })
/**
 * Asks as the employee and lets both deciders agree, one after the other. A refused request throws
 * its message here, as the test would otherwise fail much later over numbers that don't add up.
 */
async function approved(call: string, from: string, to: string, more: object) {
  const form = { start_time: `2026-03-${from}`, end_time: `2026-03-${to}`, remarks: '有事', ...more }
  const { data, msg } = await employee.post(approval(call), form)
  if (!data) throw new Error(msg)
  const { staff_approval_id } = data as { staff_approval_id: number }
  // What takes long needs both.
  for (const decider of [house.as(2), boss])
    await decider.post(approval('approvalAction'), { staff_approval_id, type: 1 })
}

// Each workday gets its own case: late on the 2nd, gone early on the 3rd, no closing punch on the
// 4th, absent on the 5th, leave on the 6th, out on the 9th, a trip on the 10th. The 1st, 7th and
// 8th are a weekend, hence three days of rest.
it('counts a month from its days, as its workbook does', async () => {
  await punched('02', '09:20,18:00')
  await punched('03', '09:00,17:30')
  await punched('04', '09:00')
  await punched('05', '')
  await punched('06', '')
  await punched('09', '09:00,18:00')
  await punched('10', '13:00,18:00')
  const [personal] = house.leaves.kinds(1001).filter((kind) => kind.vacation_name === '事假')
  await approved('senAskForLeaveApproval', '06 09:00', '06 18:00', { type: personal!.vacation_setting_id })
  await approved('sendOutApproval', '09 14:00', '09 16:00', {})
  await approved('senEvectionApproval', '10 09:00', '10 12:00', { out_addrs: '苏州', tool: '高铁' })
  // `calculate` 1 turns up below as 2 hours of time off, 2 as 3 hours of pay. The 7th is a
  // Saturday, so those 3 hours are also overtime of a day of rest.
  await approved('senWorkovertimeApproval', '02 19:00', '02 21:00', { calculate: 1 })
  await approved('senWorkovertimeApproval', '07 10:00', '07 13:00', { calculate: 2 })

  const { list, header_vacation } = await report('monthlyReport')
  const his = list.data.find(({ real_name }) => real_name === '陈思雨')!
  // Late, gone early, without a punch, and absent: the report colours all of them.
  const { data: days } = (await report('dayStatistics')).list
  // The calendar starts with the 1st, so this slice is the 2nd to the 5th.
  const { calendar } = days.find(({ real_name }) => real_name === '陈思雨')!
  expect(calendar.slice(1, 5).map((day) => day.abnormal_type)).toEqual([6, 6, 6, 7])
  // A full day is 8 hours. The 2nd lacks 20 minutes (7.67), the 3rd lacks 30 (7.5), the 9th lacks
  // the 2 hours he was out (6), and the 10th runs from 13:00 to 18:00 (5).
  expect(his.attendance_data).toMatchObject({
    attendance: 4.25,
    attendance_actual: 5,
    rest: 3,
    work_hours: 7.67 + 7.5 + 6 + 5,
    staff_work_hours: 7.67 + 7.5 + 6 + 5 + 2 + 3 + 5,
    late: 1,
    late_hours: 20,
    early_leave: 1,
    early_leave_hours: 30,
    work_lack: 0,
    close_lack: 1,
    absent_day: 1,
    out_hours: 2,
    trip_hours: 0.5,
    overtime_rest: 2,
    work_rest: 2,
    overtime_pay: 3,
    rest_overtime_pay: 3,
  })
  // Values stand in the order of their titles, so the title gives the place. From 09:00 to 18:00
  // are 9 hours, of which 8 count.
  expect(his.vacation_data[header_vacation.indexOf('事假(小时)')]).toBe(8)
  expect(his.calendar_data.map((day) => day.attendance_results[0])).toEqual([
    '休息',
    '上班迟到20分钟',
    '下班早退30分钟',
    '下班缺卡（18:00）',
    '旷工',
    '请假：09:00 至 18:00',
    '休息',
    '休息',
    '外出：14:00 至 16:00',
    '出差：09:00 至 12:00',
  ])

  const hours = (await report('lineData')).list.data
  // Both reports must list people in the same order, as rows are paired by index. Blank days
  // become 0, and a difference below 0.05 is let through, which leaves room for rounding.
  list.data.forEach(({ attendance_data }, index) =>
    expect(attendance_data.work_hours).toBeCloseTo(
      hours[index]!.calendarData.reduce((sum, day) => sum + Number(day.staff_work_hours), 0),
      1,
    ),
  )

  const { download } = (await boss.get(excel('exportMonthlyReport'), MARCH)).data as { download: string }
  const { key, name, type } = house.files.find(download)!
  const [titles, ...lines] = await readLines({ name, type, bytes: await house.files.read(key) })
  // The workbook holds everybody, however the page was cut.
  expect(lines).toHaveLength(list.total)
  for (const [title, field] of [
    ['工作时长(小时)', 'work_hours'],
    ['迟到时长(分钟)', 'late_hours'],
    ['旷工天数', 'absent_day'],
    ['转加班费总时长(小时)', 'overtime_pay'],
  ] as const)
    expect([title, ...lines.map((line) => Number(line[titles!.indexOf(title)]))]).toEqual([
      title,
      ...list.data.map((row) => row.attendance_data[field]),
    ])
})

it('counts a leave in its own way: a wedding has weekends, and the attendance of a month has none', async () => {
  const [wedding] = house.leaves.kinds(1001).filter((kind) => kind.vacation_name === '婚假')
  // Has to be read before the leave is approved, as the later report is measured against it.
  const before = (await report('monthlyReport', { search: '陈思雨' })).list.data[0]!
  // From Friday the 6th to Monday the 9th are 4 days of leave, but only 2 workdays, so attendance
  // falls by 2.
  await approved('senAskForLeaveApproval', '06', '09', { type: wedding!.vacation_setting_id })
  const { list, header_vacation } = await report('monthlyReport', { search: '陈思雨' })
  expect(list.data[0]!.vacation_data[header_vacation.indexOf('婚假(天)')]).toBe(4)
  const { attendance, attendance_actual } = list.data[0]!.attendance_data
  expect([attendance, attendance_actual]).toEqual([
    before.attendance_data.attendance! - 2,
    before.attendance_data.attendance_actual,
  ])
})

it('is about those who were meant, on the days on which they worked there', async () => {
  const names = async (query: object) =>
    (await report('dayStatistics', query)).list.data.map(({ real_name }) => real_name)
  const everybody = await names({})
  const groups = house.attendance.groups.all({ customer_id: 1001, staff_id: 0 })
  const service = groups.find(({ attendance_group_name: name }) => !name.includes('总部'))!
  const sales = house.people.departments(1001).find((one) => one.depart_name === '市场销售部')!

  // A group filter without groups means nobody, not everybody.
  expect(await names({ code: '2', ids: '' })).toEqual([])
  const inGroup = await names({ code: '2', ids: service.attendance_group_id })
  expect(everybody.length).toBeGreaterThan(inGroup.length)
  expect(inGroup).toContain('萧逸辰')
  // A department brings those of its own departments along.
  const inSales = { code: '3', depart_ids: sales.depart_id }
  // People named by `ids` join those of the departments. If `ids` narrowed the choice, nobody but
  // the employee could be left.
  expect(await names({ ...inSales, ids: employee.staff_id })).toEqual(
    expect.arrayContaining(['陈思雨', '宋志强', ...(await names(inSales))]),
  )
  // A search, on the other hand, narrows what the scope has found.
  expect(await names({ ...inSales, search: '宋' })).toEqual(['宋志强'])
  expect(await names({ search: '13800000003' })).toEqual(['陈思雨'])
  // Nobody has this status yet; once somebody has left, further down, it finds just that person.
  expect(await names({ employee_status: 55 })).toEqual([])
  // So does the company itself, with those who are in none yet.
  house.people.changeStaff(employee.staff_id, { depart_id: 0 })
  expect(await names({ code: '3', depart_ids: house.people.root(1001)!.depart_id })).toEqual(everybody)

  const staffOf = (name: string) =>
    house.people.colleagues(1001).find(({ real_name }) => real_name === name)!.staff_id
  // The end can be moved, since the change of department below lies on the 24th, beyond the usual
  // ten days.
  const of = async (search: string, end_date = MARCH.end_date) =>
    (await report('monthlyReport', { search, end_date })).list.data[0]!
  // Whoever is to move attends where he does until then.
  await house.as(5).post('desktop/hr.StaffAbnormalRecord/handleAbnormal', {
    staff_id: staffOf('董晓燕'),
    abnormal_type: 81,
    change_department: sales.depart_id,
    date: '2026-03-24',
  })
  expect((await of('董晓燕', '20260331')).attendance_group_name).toBe(service.attendance_group_name)

  house.people.changeStaff(staffOf('董晓燕'), { entry_date: '2026-03-03' })
  // Leaving counts from the day on the clock, so the clock stands on the 4th for it. The 3rd thus
  // becomes the last day, and the 4th is already one after it.
  house.to('2026-03-04')
  house.people.leave(staffOf('萧逸辰'))
  house.to('2026-03-11')
  expect(await names({ employee_status: 55 })).toEqual(['萧逸辰'])
  expect((await of('萧逸辰')).attendance_group_name).toBe(service.attendance_group_name)
  // Index 2 is the 3rd and index 3 the 4th.
  expect((await of('萧逸辰')).calendar_data.slice(2, 4)).toMatchObject([
    { tag: '离' },
    { attendance_results: ['已离职'] },
  ])
  // With an entry on the 3rd, the 2nd is still before it.
  expect((await of('董晓燕')).calendar_data.slice(1, 3)).toMatchObject([
    { attendance_results: ['未入职'] },
    { tag: '入' },
  ])
  // Nobody was absent before people punched at all, though somebody had one put in for then.
  const early = { staff_id: employee.staff_id, time: '2026-01-02 09:00:00', staff_approval_id: 2 }
  // This punch comes from an approval, so it doesn't mark the beginning of punching. The 5th of
  // January is a Monday, a day on which absence could have been counted.
  house.results.clockings.add(early)
  const [january] = (await report('monthlyReport', { start_date: '20260105', end_date: '20260105' })).list
    .data
  expect(january).toMatchObject({
    attendance_data: { absent_day: 0 },
    calendar_data: [{ attendance_results: ['尚无考勤记录'] }],
  })
  // Whoever left before a period begins, or enters after it has ended, isn't listed at all.
  expect(await names({ start_date: '20260305', search: '萧逸辰' })).toEqual([])
  expect(await names({ start_date: '20260301', end_date: '20260302', search: '董晓燕' })).toEqual([])
})

it('lists punches page by page, with what became of each', async () => {
  // The midday punch belongs to neither end of the shift, so it is listed but doesn't count.
  await punched('02', '09:20,12:00,18:00')
  await punched('10', '09:00,18:00')
  const list = async (query: object) =>
    (await boss.get(statistics('clockDetailList'), { ...MARCH, ...query })).data as Reply['list']
  const whole = await list({ page_size: 1_000 })
  expect(whole.data).toHaveLength(whole.total)
  // Somebody may have several rows, so a page can end in the middle of a person. Put together, the
  // pages must give every row once and in the same order.
  const pages = await Promise.all(
    Array.from({ length: Math.ceil(whole.total / 30) }, (_, page) => list({ page: page + 1, page_size: 30 })),
  )
  expect(pages.flatMap(({ data }) => data)).toEqual(whole.data)
  const his = await list({ search: '陈思雨', end_date: '20260302' })
  expect(his.data.map(({ status_cn }) => status_cn)).toEqual(['迟到', '不计入考勤', '正常'])
  expect((await list({ clock_way: 2 })).total).toBe(0)

  // A repair is judged like a punch, but nobody punched then.
  const repair = { staff_id: employee.staff_id, time: '2026-03-09 18:00:00', staff_approval_id: 1 }
  house.results.clockings.add(repair)
  // The judged list gains the repair, while the original list keeps its former total.
  expect((await list({})).total).toBe(whole.total + 1)
  const { data: raw } = await boss.get(statistics('clockDetailOriginList'), { ...MARCH, page_size: 1_000 })
  expect(raw).toMatchObject({ total: whole.total, data: { length: whole.total } })
})

it('lets exports go on without their window, and says why one has failed', async () => {
  const exported = async (range: string) => {
    const started = await boss.get(excel('exportAllReport'), { ...MARCH, personnel_range: range })
    const progress = () => boss.get(statistics('getExportProgress'), started.data as object)
    // The export runs on after its first reply, so progress is asked for again and again until the
    // code is no longer 0, for a minute at most.
    await vi.waitFor(async () => expect((await progress()).data).not.toMatchObject({ code: 0 }), 60_000)
    return progress()
  }
  expect(await exported('全公司')).toMatchObject({
    data: { code: 1, path: expect.stringMatching(/\.xlsx$/) },
  })
  // From here on no file can be kept, so a workbook fails when it is to be stored.
  house.files.keep = () => refuse('存储空间不足')
  expect(await exported('研发中心')).toMatchObject({ code: 422, msg: '存储空间不足' })
  const records = await house.as(5).get('desktop/statistics.StatisticalReportDownloadRecords/list')
  // The latest export comes first, and the failed one has no address.
  expect(records.data).toMatchObject({
    total: 2,
    data: [
      { personnel_range: '研发中心', status: 2, download_address: '' },
      { personnel_range: '全公司', status: 1, dateRange: '2026-03-01 至 2026-03-10' },
    ],
  })
  // This export is waited for, so its failure comes with the reply itself.
  expect(await boss.get(excel('exportMonthlyReport'), MARCH)).toMatchObject({
    code: 422,
    msg: '存储空间不足',
  })
  expect(await employee.get(excel('exportMonthlyReport'), MARCH)).toMatchObject({ code: 422 })
})

it('is told of what changes people’s days, not of every punch', async () => {
  const heard = async () => {
    // Messages are given 300 ms to arrive. Taking them out of the list makes each count start from
    // nothing.
    await new Promise((resolve) => setTimeout(resolve, 300))
    return boss.pushed.splice(0).filter(({ action }) => action === 'record_changes').length
  }
  // Drops whatever was pushed before the part that matters.
  await heard()
  await report('monthlyReport')
  house.results.clockings.add({ staff_id: employee.staff_id, time: '2026-03-11 08:58:00' })
  expect(await heard()).toBe(0)
  await approved('senWorkovertimeApproval', '07 10:00', '07 13:00', { calculate: 2 })
  // One message is expected, although two people had to decide.
  expect(await heard()).toBe(1)
})
