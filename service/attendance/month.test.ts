/*
 * Plays whole months of attendance through the calls of a test house and compares what the house
 * says about them. The first test runs the same events in two houses, one entered in time and
 * moved on day by day, the other shut down for a while with requests repeated and entered late,
 * and expects equal reports and balances. The second expects one month to read the same in both
 * reports, in the reminders and in the confirmation notice. The order of requests and clock moves
 * is part of each case.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { NoticeType } from '../notices/kinds.ts'
import { openTestHouse, type TestHouse } from '../testing.ts'
import { missesOn } from './results/results.ts'

/**
 * Both dates fall between 12 March, when the second house is shut, and 20 March, when its clock
 * moves on, so there they are entered after the fact.
 */
const BEGAN = '2026-03-16'
const LEFT = '2026-03-13'
const MARCH = { start_date: '20260301', end_date: '20260331', page_size: 100 }
const [BOSS, HEAD, TRAVELLER, LEAVER, PERSONNEL] = [1, 2, 3, 4, 5] as const
const request = (name: string) => `desktop/approval.StaffApproval/${name}`

/** What happens in a company until the end of the month. */
function deedsIn(house: TestHouse) {
  const { people, leaves } = house
  const leaver = house.as(LEAVER).staff_id
  async function personnel(call: string, form: object) {
    const { code, msg, data } = await house.as(PERSONNEL).post(`desktop/hr.${call}`, form)
    // msg is compared with itself so that a failure prints the message beside the wrong code.
    expect([code, msg]).toEqual([200, msg])
    return data as object
  }
  /** Asks for something, which is granted at once; false if it can't be asked for. */
  async function granted(call: string, from: string, to: string, more: object) {
    const form = { start_time: `2026-03-${from}`, end_time: `2026-03-${to}`, remarks: '有事', ...more }
    const { data } = await house.as(TRAVELLER).post(request(call), form)
    // No data means the request was refused, as happens when the same overtime is asked for twice.
    if (!data) return false
    for (const decider of [HEAD, BOSS])
      await house.as(decider).post(request('approvalAction'), { ...(data as object), type: 1 })
    return true
  }
  return {
    // 14 March 2026 is a Saturday. The 8 hours from 09:00 to 17:00 are asked for as time off, and
    // come back as overtime_rest and as a balance of 8.
    overtime: () => granted('senWorkovertimeApproval', '14 09:00', '14 17:00', { calculate: 1 }),
    trip: (from: number, to: number) =>
      granted('senEvectionApproval', `${from} 09:00`, `${to} 18:00`, { out_addrs: '苏州', tool: '高铁' }),
    leave() {
      // The kind is looked up by its name, as its id belongs to the house. From action 1 to action
      // 2 on one date is a whole day, which takes 8 from the balance.
      const { vacation_setting_id: type } = leaves.kinds(1001).find((kind) => kind.vacation_name === '年假')!
      return granted('senAskForLeaveApproval', '24', '24', { type, start_action: '1', end_action: '2' })
    },
    async begins() {
      const { depart_id } = people.staff(house.as(TRAVELLER).staff_id)!
      const offer = { real_name: '江晚晴', mobile: '13911112222', expect_entry_date: BEGAN }
      const candidate = await personnel('StaffEmployee/add', offer)
      await personnel('StaffEmployee/induction', { ...candidate, entry_time: BEGAN, depart_id })
    },
    leaves: () =>
      personnel('StaffDimission/handleDimission', {
        ...{ staff_id: leaver, expect_dimission_date: LEFT, dimission_reason: 241 },
        ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
      }),
    comesBack(entry_time: string) {
      const { real_name, depart_id, post_id } = people.staff(leaver)!
      const place = { depart_id, post_id, employee_status1: 52, employee_type: 43, entry_time }
      const who = { staff_id: leaver, real_name, mobile: '13800000004' }
      return personnel('StaffDimission/backToJob', { ...who, ...place })
    },
  }
}

/** The month as the report has it, and what is left of somebody's leave. */
async function reported(house: TestHouse) {
  const call = 'desktop/customer.CustomerAttendanceStatistics/monthlyReport'
  const { data } = await house.as(BOSS).get(call, MARCH)
  const staff = house.people.staff(house.as(TRAVELLER).staff_id)!
  // left holds one number for each kind with a balance, in the order of withBalance; the test
  // counts on annual leave coming first and the time off from overtime second.
  return {
    rows: (data as { list: { data: Record<string, unknown>[] } }).list.data.map(
      // Who comes back is on probation again.
      ({ employee_status_cn: _, ...row }) => row,
    ),
    left: house.leaves.withBalance(1001).map((kind) => house.leaves.balances.left(staff, kind, '2026-03-31')),
  }
}

it('reports the same month when the service was off, requests overlap, much is entered late and somebody comes back', async () => {
  const plain = openTestHouse()
  const planned = deedsIn(plain)
  // Read before anything is asked for, so the later check holds for whatever balance the house
  // starts with.
  const [annual] = (await reported(plain)).left
  await planned.overtime()
  await planned.trip(17, 19)
  await planned.leave()
  await planned.leaves()
  await planned.begins()
  // One day at a time, unlike the other house, which jumps. Starting at 12 keeps the day at two
  // digits, as the date needs.
  for (let day = 12; day <= 31; day++) plain.to(`2026-03-${day}`)
  plain.to('2026-04-02')
  const expected = await reported(plain)
  expect(expected.left).toEqual([annual! - 8, 8])
  expect(expected.rows.find((row) => row.staff_id === plain.as(TRAVELLER).staff_id)).toMatchObject({
    attendance_data: { trip_hours: 3, overtime_rest: 8 },
  })
  plain.close()

  const data = mkdtempSync(join(tmpdir(), 'velqa-month-'))
  // The directory is what carries the requests over from this house to the one opened after it is
  // closed.
  const before = openTestHouse({ data })
  const { overtime, trip, leave } = deedsIn(before)
  expect([await overtime(), await overtime()]).toEqual([true, false])
  // The second trip lies within the first and is still accepted. The report has to show 3 days for
  // 17 to 19 March all the same, and not 3 + 2 = 5.
  expect([await trip(17, 19), await trip(18, 19)]).toEqual([true, true])
  expect([await leave(), await leave()]).toEqual([true, false])
  before.to('2026-03-12')
  before.close()
  const house = openTestHouse({ data })
  const late = deedsIn(house)
  house.to('2026-03-20')
  // The new colleague counts from 16 March and the departure from 13 March, so days already past
  // on 20 March have to come out as if both had been known.
  await late.begins()
  await late.leaves()
  house.to('2026-04-01')
  // The first house has no such return: coming back on 1 April must leave March as it was.
  await late.comesBack('2026-04-01')
  house.to('2026-04-02')
  expect(await reported(house)).toEqual(expected)
  house.close()
  rmSync(data, { recursive: true })
})

it('says the same of a month in its reports, in the reminders and where it is confirmed', async () => {
  const house = openTestHouse({ control: true })
  const { people, notices, results, service } = house
  const to = (time: string) => {
    // The text has no time zone, so it is read as local time: '04-07T10:00' becomes 10:00 on 7
    // April 2026. The jobs follow, so that they run with the new time.
    service.clock.set(Date.parse(`2026-${time}:00`))
    house.jobs.catchUp()
  }
  const grant = async (request: object) => {
    for (const decider of [HEAD, BOSS])
      await house.as(decider).post(call('approvalAction'), { ...request, type: 1 })
  }
  // grant uses this too, which works because it isn't called before this line has run.
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  async function ask(ending: number, name: string, form: object) {
    const { data, msg } = await house.as(ending).post(call(name), { remarks: '有事', ...form })
    expect([name, msg]).toEqual([name, 'success'])
    await grant(data as object)
    return data as object
  }
  const away = (day: string, from: string, until: string) => ({
    ...{ start_time: `2026-04-${day} ${from}`, end_time: `2026-04-${day} ${until}` },
  })
  const personnel = (name: string, staff_id: number, form: object) =>
    house.as(PERSONNEL).post(`desktop/hr.${name}`, { staff_id, ...form })

  // He forgets to punch twice: one is made up for, and half of the other day becomes leave.
  for (const date of ['2026-04-02', '2026-04-03'])
    await house.as(TRAVELLER).post('control/punches', { date, times: '08:55' })
  to('04-07T10:00')
  await ask(TRAVELLER, 'senRepairApproval', { repair_time: '2026-04-02 18:00:00' })
  const sick = house.leaves.kinds(1001).find((kind) => kind.vacation_name === '病假')!.vacation_setting_id
  // Action 2 at both ends takes the second half of 3 April, the half whose closing punch is
  // missing.
  const half = { start_time: '2026-04-03', end_time: '2026-04-03', start_action: '2', end_action: '2' }
  await ask(TRAVELLER, 'senAskForLeaveApproval', { ...half, type: sick })
  // A colleague goes out, which is entered late; another time he doesn't go after all.
  to('04-08T15:40')
  await ask(LEAVER, 'sendOutApproval', away('08', '15:00', '18:00'))
  const trip = await ask(LEAVER, 'senEvectionApproval', {
    ...away('09', '09:00', '18:00'),
    out_addrs: '苏州',
    tool: '高铁',
  })
  to('04-10T10:00')
  // The trip was on 9 April and is over by now. Its revocation needs granting too, hence the
  // second grant for the same request.
  await house.as(LEAVER).post(call('revoke'), { ...trip, remarks: '行程取消' })
  await grant(trip)
  // One is let go by mistake, and one lent to another department for some days.
  const [mistaken, lent] = [house.as(11).staff_id, house.as(12).staff_id]
  // Entered on 20 April for a departure on 13 April and cancelled on 22 April, so days that were
  // taken away have to come back.
  const day = {
    expect_dimission_date: '2026-04-13',
    apply_date: '2026-04-20',
    salary_settlement_date: '2026-04-30',
  }
  const { depart_id } = people.staff(house.as(22).staff_id)!
  to('04-20T10:00')
  await personnel('StaffDimission/handleDimission', mistaken, { ...day, dimission_reason: 241 })
  const loan = { abnormal_type: 385, date: '2026-04-21', end_date: '2026-04-23' }
  await personnel('StaffAbnormalRecord/handleAbnormal', lent, { ...loan, change_department: depart_id })
  to('04-22T10:00')
  await personnel('StaffDimission/cancelDimission', mistaken, { employee_status: 53 })
  to('05-02T10:00')

  const april = { start_date: '20260401', end_date: '20260430', page_size: 100 }
  interface Row {
    staff_id: number
    calendar: { abnormal_type_cn_details: string }[]
    calendar_data: { attendance_results: string[] }[]
    attendance_data: Record<string, number>
  }
  const report = async (name: string) => {
    const { data } = await house.as(BOSS).get(`desktop/customer.CustomerAttendanceStatistics/${name}`, april)
    return (data as { list: { data: Row[] } }).list.data
  }
  const [daily, monthly] = [await report('dayStatistics'), await report('monthlyReport')]
  const told = (staff: { staff_account_id: number; customer_id: number }, type: NoticeType) =>
    notices.page(staff, type, { page: 1, page_size: 50, limit: 50 }).data as Record<string, unknown>[]
  for (const [index, row] of monthly.entries()) {
    const staff = people.staff(row.staff_id)!
    const days = results.of(staff)(staff).between('2026-04-01', '2026-04-30')
    // Brings times to the form of the reminders below: 2026-04-02 18:00:00 becomes 20260402 18:00.
    const missing = days.flatMap(missesOn).map(({ time }) => time.slice(0, 16).replaceAll('-', ''))
    // Only what is still pending counts; a reminder settled by a request must not appear here.
    const reminders = told(staff, NoticeType.attendanceException)
      .filter((one) => String(one.day) >= '20260401' && one.processing_status_cn === '待处理')
      .map((one) => `${String(one.day)} ${String(one.attendance_time)}`)
    const asked = told(staff, NoticeType.attendanceConfirmation)[0]!
    const { attendance, trip_hours, work_lack, close_lack } = row.attendance_data
    // Reports round each figure of their own.
    const tenths = (value: number) => Math.round(value * 10) / 10
    // Time out on business is added by hand, because the confirmation counts it along with
    // attendance and trips.
    const out = days
      .flatMap((one) => one.away)
      .reduce((sum, { kind, days }) => sum + (kind === 'out' ? days : 0), 0)
    expect({
      name: staff.real_name,
      words: row.calendar_data.map((one) => one.attendance_results.join('；')),
      without: days.filter(({ why }) => why).length,
      reminders: reminders.toSorted(),
      lacks: work_lack! + close_lack!,
      asked: [asked.title, tenths(Number(asked.attendance_day))],
    }).toEqual({
      name: staff.real_name,
      words: daily[index]!.calendar.map((one) => one.abnormal_type_cn_details),
      without: 0,
      reminders: missing.toSorted(),
      lacks: missing.length,
      asked: ['2026年4月考勤确认', tenths(attendance! + trip_hours! + out)],
    })
  }
  house.close()
})
