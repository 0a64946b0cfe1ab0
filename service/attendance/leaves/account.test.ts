/*
 * Plays leave and overtime through a whole test house, from request and approval to balance and
 * monthly report, and checks that the numbers agree wherever they can be read. Requests go through
 * `ask`, are approved by `granted` or `decide`, and are then read back by `balance` and
 * `reported`. The house and its clock are shared by these helpers and made anew for each test, so
 * within a test the order of steps counts: the same call gives another result after `goTo`. Most
 * expected values are sums of yearly grants, such as 11 days for 2026 and 12 for 2027.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { readLines, writeLines } from '../../ground/workbooks.ts'
import { openTestHouse, type TestHouse, type TestPerson } from '../../testing.ts'
import { DayType, scheduledDay, UNPLANNED } from '../groups/groups-plans.ts'

/** What requests, balance and reports say of the same leave and overtime, whatever comes between. */
const request = (name: string) => `desktop/approval.StaffApproval/${name}`
/**
 * From the morning of the first day to the afternoon of the last, so a leave that starts and ends
 * on the same date is one whole day and not a half.
 */
const WHOLE = { start_action: '1', end_action: '2' }

let house: TestHouse
let employee: TestPerson
let head: TestPerson
let personnel: TestPerson
beforeEach(() => {
  house = openTestHouse({ control: true })
  ;[employee, head, personnel] = [house.as(3), house.as(2), house.as(5)]
})
afterEach(() => house.close())

/** Nothing that is due meanwhile matters. */
const goTo = (time: string) => house.service.clock.set(new Date(time).getTime())
/**
 * Kinds are found by name because their ids are given out by the database. The `!` makes a
 * misspelt name fail at its first use.
 */
const kindOf = (name: string) => house.leaves.kinds(1001).find((one) => one.vacation_name === name)!
/**
 * Reads the record anew each time, so a changed entry date or a return to the company is seen.
 */
const staffOf = ({ staff_id }: TestPerson) => house.people.staff(staff_id)!

/**
 * A refused request has no data; its id is then 0 and `msg` holds the reason. Callers therefore
 * look at `msg` or the id before they go on. `form` is spread last and may replace the usual
 * remarks.
 */
async function ask(call: string, form: object, by = employee) {
  const { data, msg } = await by.post(request(call), { remarks: '有事', ...form })
  return { id: (data as { staff_approval_id: number } | null)?.staff_approval_id ?? 0, msg }
}
/**
 * Takes plain dates for kinds counted in days and dates with a time for those counted in hours.
 * Without an end it is a leave of one day.
 */
const askLeave = (name: string, start_time: string, end_time = start_time, by = employee) => {
  const { vacation_setting_id: type } = kindOf(name)
  return ask('senAskForLeaveApproval', { type, start_time, end_time, ...WHOLE }, by)
}
/**
 * Start and end are a day of March 2026 with its time: "14 09:00" becomes "2026-03-14 09:00".
 */
const askOvertime = (start: string, end: string, calculate = 1) =>
  ask('senWorkovertimeApproval', { start_time: `2026-03-${start}`, end_time: `2026-03-${end}`, calculate })
/**
 * Type 1 approves and 2 refuses. The answers aren't checked, so it does no harm when the first
 * decision has already settled a short request and nothing is left for the second person.
 */
async function decide(staff_approval_id: number, type: 1 | 2 = 1) {
  // What takes long needs both.
  for (const one of [head, house.as(1)])
    await one.post(request('approvalAction'), { staff_approval_id, type, approval_opinion: '已阅' })
}
/**
 * Takes the promise of `ask` itself, so that a request can be written inside the call. It checks
 * that the request was accepted before deciding, as otherwise id 0 would be decided and the test
 * would fail much later. The id is returned for those who revoke it.
 */
async function granted(asked: Promise<{ id: number; msg: string }>) {
  const { id, msg } = await asked
  expect(msg).toBe('success')
  await decide(id)
  return id
}

/** As the form of the employee says. */
async function offered(name: string, by = employee) {
  const { data } = await by.get(request('getAskForLeaveApprovalType'))
  return (data as { vacation_name: string; surplus: number }[]).find((one) => one.vacation_name === name)!
    .surplus
}
/** As personnel reads it, in the list and above the grants; both agree with the form. */
async function balance(name: string, by = employee) {
  // The list is searched by name, but the row is picked by `staff_id` further down, so somebody
  // else with a similar name can't be taken for the person.
  const { real_name, staff_id } = staffOf(by)
  const { header, list } = (await personnel.get('desktop/hr.staff_vacation_balance/list', { real_name }))
    .data as { header: string[]; list: { data: { staff_id: number; values: string[] }[] } }
  const { vacation_setting_id } = kindOf(name)
  const details = await personnel.get('desktop/hr.staff_vacation_balance/details', {
    staff_id,
    vacation_setting_id,
  })
  const grants = (details.data as { list: { data: { surplus_cn: string; status_cn: string }[] } }).list.data
  const left = await offered(name, by)
  // Grants that have ended or not begun are listed too, but count for nothing today. Of the valid
  // ones `parseFloat` reads the number before the unit, so "10天" adds 10.
  const valid = grants.filter(({ status_cn }) => status_cn === '有效')
  expect(valid.reduce((sum, { surplus_cn }) => sum + parseFloat(surplus_cn), 0)).toBeCloseTo(left)
  // Titles begin with the name of the kind and have more after it, hence no exact match. The
  // values of a row stand in the same order as the header.
  const column = header.findIndex((title) => title.startsWith(name))
  expect(list.data.find((row) => row.staff_id === staff_id)!.values[column]).toBe(String(left))
  // The `\\D` wants the number to end there; without it a balance of 1 would also match "11天".
  expect((details.data as { info: { surplus: string } }).info.surplus).toMatch(new RegExp(`^${left}\\D`))
  return left
}
/**
 * The monthly report as person 1 sees it, for March 2026 unless `query` says otherwise. The page
 * is large so that the person's row is on the first one.
 */
async function reported(person = employee, query: object = {}) {
  const month = { start_date: '20260301', end_date: '20260331', page_size: 100, ...query }
  const { data } = await house.as(1).get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', month)
  const { header_vacation, list } = data as {
    header_vacation: string[]
    list: { data: { staff_id: number; attendance_data: Record<string, number>; vacation_data: number[] }[] }
  }
  const row = list.data.find(({ staff_id }) => staff_id === person.staff_id)!
  return {
    ...row.attendance_data,
    // Days or hours of a kind are found by their place in `header_vacation`, which runs parallel
    // to `vacation_data`. A name that isn't there gives index -1 and so `undefined`, which fails
    // any comparison with a number.
    taken: (name: string) => row.vacation_data[header_vacation.findIndex((one) => one.startsWith(name))],
  } as Record<string, number> & { taken(name: string): number }
}
/**
 * Type 1 adds to a balance and type 2 takes from it. The quantity is in hours for 调休 but in half
 * days for 年假, so 10 means five days there. It starts today unless `given` says otherwise; the
 * answer is left to the caller to check.
 */
const give = (name: string, given: object) =>
  personnel.post('desktop/hr.StaffVacationBalance/add', {
    ...{ staff_id: employee.staff_id, vacation_setting_id: kindOf(name).vacation_setting_id },
    ...{ balance_type: 1, reason: '补录', start_date: house.service.clock.today(), ...given },
  })

// The ten working days in January first use up ten of the 11 days of 2026, which end on 31 March,
// so the four days in March take one of these and three of 2027. Once January is given back, March
// has to move onto the days of 2026 entirely.
it('uses first what ends first, in whatever order leave is granted and taken back', async () => {
  goTo('2027-01-11T10:00')
  const january = await granted(askLeave('年假', '2027-01-18', '2027-01-29'))
  await granted(askLeave('年假', '2027-03-01', '2027-03-04'))
  // Revoking an approved leave is a request of its own; the days come back when it has been
  // decided, too.
  await employee.post(request('revoke'), { staff_approval_id: january, remarks: '不去了' })
  await decide(january)
  expect(await balance('年假')).toBe(11 + 12 - 4)
  // Three days of it are in March, and the first of April isn't.
  await granted(askLeave('年假', '2027-03-29', '2027-04-01'))
  goTo('2027-04-01T10:00')
  // The rest of 2026 has ended, and of 2027 only the first of April was used. Had three days of
  // early March stayed on 2027, this would be 8.
  expect(await balance('年假')).toBe(12 - 1)
  // In January he was there.
  const then = { start_date: '20270101', end_date: '20270131' }
  expect((await reported(employee, then)).taken('年假')).toBe(0)
})

// The days of 2027 can't be used in December, but the January leave can move to them.
it('lets next year’s days pay for next year when this year’s are wanted after all', async () => {
  goTo('2026-12-14T10:00')
  const before = await balance('年假')
  await granted(askLeave('年假', '2027-01-11', '2027-01-12'))
  expect(await balance('年假')).toBe(before - 2)
  // From 15 to 29 December there are 11 working days, as many as 2026 grants. Nine are left, so
  // this succeeds only if the two days in January are moved to the grant of 2027.
  await granted(askLeave('年假', '2026-12-15', '2026-12-29'))
  expect([before, await balance('年假')]).toEqual([11, 0])
})

it('refuses what ended before, and takes next year’s leave from next year’s days', async () => {
  await give('调休', { issued_quantity: 8, end_date: '2026-03-20' })
  // The eight hours are still valid today, but end on the 20th. What counts is the day of the
  // leave, so none are left for the 23rd.
  expect((await askLeave('调休', '2026-03-23 09:00', '2026-03-23 18:00')).msg).toBe('调休余额不足，剩余0小时')

  goTo('2026-12-14T10:00')
  const { vacation_setting_id } = kindOf('年假')
  const whose = { staff_id: employee.staff_id, vacation_setting_id }
  // Takes away the whole balance; it is doubled because the quantity is in half days.
  await give('年假', { balance_type: 2, issued_quantity: 2 * (await balance('年假')) })
  expect((await askLeave('年假', '2026-12-21')).msg).toBe('年假余额不足，剩余0天')
  // Accepted although the balance of today is 0, since the grant of 2027 is valid on the days of
  // the leave. For the same reason the balance stays 0 afterwards.
  expect((await askLeave('年假', '2027-01-11', '2027-01-12')).msg).toBe('success')
  expect(await balance('年假')).toBe(0)
  const { data } = await personnel.get('desktop/hr.staff_vacation_balance/details', whose)
  // The newest grant comes first in the list: 12 days for 2027 less the two taken leave 10, and it
  // isn't in force yet in December.
  expect((data as { list: { data: object[] } }).list.data[0]).toMatchObject({
    ...{ reason: '2027年度年假', reduce: '2天', surplus_cn: '10天', status_cn: '未生效' },
  })
})

// Taking away first undoes an equal grant that is still unused, and goes by the end date when
// there is none.
it('takes back what was given by mistake, and otherwise what ends first', async () => {
  const change = async (balance_type: number, issued_quantity: number, name = '年假', end_date = '') =>
    expect((await give(name, { balance_type, issued_quantity, end_date })).code).toBe(200)
  const before = await balance('年假')
  // Ten half days, so five days are added and then removed again.
  await change(1, 10)
  await change(2, 10)
  expect(await balance('年假')).toBe(before)
  // It is taken back once.
  await change(2, 10)
  // Somebody needs what was given since.
  await change(1, 8, '调休', '2026-03-20')
  // The leave on the 23rd can use this grant alone, as the other ends on the 20th. Taking eight
  // hours away must then fall on the earlier grant, or the approved leave would lose its cover.
  await change(1, 8, '调休')
  await granted(askLeave('调休', '2026-03-23 09:00', '2026-03-23 18:00'))
  await change(2, 8, '调休')
  expect([await balance('年假'), await balance('调休')]).toEqual([before - 5, 0])
  goTo('2026-04-01T10:00')
  // All 11 days of 2026 are still there, so the five days came out of the grant of 2025, which
  // ended on 31 March.
  expect([await balance('年假'), await balance('调休')]).toEqual([11, 0])
})

// Before April there are 11 days of 2026 and 12 of 2027, 23 in all. The request holds three of
// 2026 while it waits.
it('leaves what a request held for a month when it was refused after its days had ended', async () => {
  goTo('2027-03-20T10:00')
  const before = await balance('年假')
  const { id } = await askLeave('年假', '2027-03-29', '2027-03-31')
  goTo('2027-04-01T10:00')
  // The grant of 2026 has ended, and the three days held are part of it: 23 - 11 = 12.
  expect(await balance('年假')).toBe(before - 11)
  await decide(id, 2)
  // The refusal brings back three days that could otherwise no longer be used, which makes 15.
  expect(await balance('年假')).toBe(before - 11 + 3)
  // Five working days: the three that came back are used first, as they end sooner, and two more
  // are taken from 2027.
  const again = (await askLeave('年假', '2027-04-26', '2027-04-30')).id
  expect(await balance('年假')).toBe(before - 11 - 2)
  goTo('2027-05-03T10:00')
  await decide(again, 2)
  // More than a month has passed since the first refusal, yet the three days are back: the second
  // one begins a new month, which is over on 4 June.
  expect(await balance('年假')).toBe(before - 11 + 3)
  goTo('2027-06-04T10:00')
  expect(await balance('年假')).toBe(before - 11)
})

// Of 2026 eight days lapsed unused and three were held by the request. A later end date may reach
// the three, but mustn't revive the eight.
it('brings nothing back that has ended when what a request held can be used for longer', async () => {
  goTo('2027-03-20T10:00')
  const before = await balance('年假')
  const { id } = await askLeave('年假', '2027-03-29', '2027-03-31')
  goTo('2027-04-01T10:00')
  await decide(id, 2)
  house.service.transact(() =>
    house.leaves.balances.lengthen(staffOf(employee), kindOf('年假'), '2027-06-30'),
  )
  // With 23 days before, this is 15 up to and including the new last day, and 12 on the day after
  // it.
  for (const [day, left] of [
    ['2027-04-01', before - 11 + 3],
    ['2027-06-30', before - 11 + 3],
    ['2027-07-01', before - 11],
  ] as const) {
    goTo(`${day}T10:00`)
    expect(await balance('年假')).toBe(left)
  }
})

it('lets what is entered late pay for earlier days', async () => {
  // The house opens on 11 March 2026, so this is the day before its today.
  const yesterday = ['2026-03-10 09:00', '2026-03-10 18:00'] as const
  expect((await askLeave('调休', ...yesterday)).id).toBe(0)
  // The grant starts today, and still pays for a leave of the day before.
  await give('调休', { issued_quantity: 8 })
  await granted(askLeave('调休', ...yesterday))
  expect(await balance('调休')).toBe(0)

  // On Wednesday he is granted the overtime of Saturday, and wants Tuesday for it.
  goTo('2026-03-18T10:00')
  await granted(askOvertime('14 09:00', '14 17:00'))
  expect(await balance('调休')).toBe(8)
  // The overtime was worked on the 14th, so it can't pay for the 13th. It does pay for the 17th,
  // although it was approved on the 18th: the day of the work is what counts.
  expect((await askLeave('调休', '2026-03-13 09:00', '2026-03-13 18:00')).msg).toBe('调休余额不足，剩余0小时')
  await granted(askLeave('调休', '2026-03-17 09:00', '2026-03-17 18:00'))
  expect(await balance('调休')).toBe(0)
})

it('grants for the years in the company what the file says now', async () => {
  const { staff_id } = employee
  // Sends the whole file back with the change laid over it, the way the form does it, so that the
  // other fields keep their values.
  async function correct(change: object) {
    const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
    const status = { ...(data as { info: object }).info, method: 2, staff_id, ...change }
    expect((await personnel.post('desktop/hr.Staff/modify', status)).code).toBe(200)
  }
  // From April on the grant of 2025 has ended, and the balance shows a single year.
  goTo('2026-04-01T10:00')
  expect(await balance('年假')).toBe(11)
  // Two years earlier at another company of the same owner.
  for (const [change, days] of [
    [{ entry_time: '2020-05-06', company_age_start_time: '', to_formal_time: '2020-08-06' }, 10],
    [{ company_age_start_time: '2018-05-06' }, 12],
  ] as const) {
    // The days are four plus the years since entry: 2026 - 2020 gives 10. A start of company age
    // in 2018 takes the place of the entry date and gives 4 + 8 = 12. The grant exists already, so
    // it has to be corrected in place.
    await correct(change)
    expect(await balance('年假')).toBe(days)
  }
  // What personnel has made of a year's days follows as well.
  const whose = { staff_id, vacation_setting_id: kindOf('年假').vacation_setting_id }
  const rows = async () =>
    (
      (await personnel.get('desktop/hr.staff_vacation_balance/details', whose)).data as {
        list: { data: { vacation_balance_id: number; reason: string; issued_quantity_cn: string }[] }
      }
    ).list.data
  const { vacation_balance_id } = (await rows())[0]!
  const entry = await personnel.get('desktop/hr.StaffVacationBalance/edit', { vacation_balance_id })
  // The entry is read in hours, 12 days of 8, but it is sent back in half days, so 2 * 14 below
  // makes it 14 days.
  expect(entry.data).toMatchObject({ issued_quantity: 12 * 8, end_date: '2027-03-31' })
  const more = { ...(entry.data as object), issued_quantity: 2 * 14, reason: '多两天' }
  expect((await personnel.post('desktop/hr.StaffVacationBalance/edit', more)).code).toBe(200)
  expect(await balance('年假')).toBe(14)
  // By the file it is now 4 + 7 = 11 days. The two that personnel added to the former 12 are kept
  // on top, and so is the reason.
  await correct({ company_age_start_time: '2019-05-06' })
  expect((await rows())[0]).toMatchObject({ reason: '多两天', issued_quantity_cn: '13天' })
})

// Of 16 hours eight are taken and eight are left over; neither may have an effect after the
// return.
it.each(['left', 'was deleted'])('lets who %s and comes back begin like anybody new', async (how) => {
  await give('调休', { issued_quantity: 16 })
  await granted(askLeave('调休', '2026-03-10 09:00', '2026-03-10 18:00'))
  const { staff_id } = employee
  const { real_name, mobile, depart_id, post_id } = staffOf(employee)
  const place = { real_name, mobile, depart_id, post_id, entry_time: '2026-03-20' }
  const done = async (call: string, form: object) =>
    expect(await personnel.post(`desktop/hr.${call}`, form)).toMatchObject({ code: 200 })
  if (how === 'left')
    await done('StaffDimission/handleDimission', {
      ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241 },
      ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
    })
  else await done('Staff/delete', { staff_id: [staff_id] })
  house.to('2026-03-20')
  if (how === 'left')
    await done('StaffDimission/backToJob', { ...place, staff_id, employee_status1: 52, employee_type: 43 })
  else await done('Staff/add', { ...place, id_card_type: 4 })
  // The old id is found again both ways, with the new entry date. For somebody deleted this shows
  // that adding the same person takes up the former record.
  const staff = house.people.staff(staff_id)!
  expect(staff.entry_date).toBe('2026-03-20')
  // In the order of the kinds, 年假 and then 调休. The first is 0 because nobody gets annual leave in
  // the year of entry.
  const left = () => house.leaves.withBalance(1001).map((kind) => house.leaves.balances.left(staff, kind))
  expect(left()).toEqual([0, 0])
  // What he gets now pays for nothing that he took then.
  await give('调休', { issued_quantity: 8 })
  // Has everything from 9 March counted anew, the leave of the 10th included. Without a limit at
  // the entry date that leave would now use up the new eight hours.
  house.attendance.groups.replanned.tell([staff_id], '2026-03-09')
  expect(left()).toEqual([0, 8])
})

// The leave has four working days, the 12th, 13th, 16th and 17th. With the 14th as last day, the
// two after the weekend drop out and are given back; staying charges them again.
it('takes nothing for days after somebody’s last one, unless he stays after all', async () => {
  const before = await offered('年假')
  const { staff_id } = employee
  // `balances.left` counts in hours, and the form in days of eight.
  const left = () => house.leaves.balances.left(house.people.staff(staff_id)!, kindOf('年假')) / 8
  await granted(askLeave('年假', '2026-03-12', '2026-03-17'))
  expect(left()).toBe(before - 4)
  const resignation = (name: string, form: object) =>
    personnel.post(`desktop/hr.StaffDimission/${name}`, { staff_id, ...form })
  const goes = (expect_dimission_date: string) =>
    resignation('handleDimission', {
      ...{ expect_dimission_date, dimission_reason: 241 },
      ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
    })
  expect((await goes('2026-03-14')).code).toBe(200)
  expect(left()).toBe(before - 2)
  await resignation('giveUpDimission', { employee_status: 53 })
  expect(left()).toBe(before - 4)
  // The same when it is written down late.
  house.to('2026-03-18')
  await goes('2026-03-14')
  expect(left()).toBe(before - 2)
  await resignation('cancelDimission', { employee_status: 53 })
  expect(left()).toBe(before - 4)
})

// The template is downloaded at 16 hours and sent in at 8, so writing its 20 would silently undo
// the leave taken in between.
it('undoes nothing that was granted or taken since the template was made', async () => {
  await give('调休', { issued_quantity: 16 })
  const excel = 'desktop/excel.Excel'
  const { data } = await personnel.get(`${excel}/exportStaffVacationBalanceTypeData`, {
    vacation_setting_id: [kindOf('调休').vacation_setting_id],
  })
  const bytes = await house.files.read(house.files.find((data as { url: string }).url)!.key)
  const lines = await readLines({ name: 'a.xlsx', type: '', bytes })
  // The index begins at 0 and the message counts rows from 1, hence the `row + 1` below.
  const row = lines.findIndex(([id]) => id === String(employee.staff_id))
  lines[row]![lines[0]!.indexOf('调休改为（小时）')] = '20'
  // This has to come after the download and before the upload, or there would be no conflict to
  // find.
  await granted(askLeave('调休', '2026-03-12 09:00', '2026-03-12 18:00'))
  // `Array.from` also visits the holes of a line with empty cells, which `map` would skip, and
  // fills them with empty text.
  const cells = lines.map((line) => ({ cells: Array.from(line, (cell) => cell ?? '') }))
  const sent = await personnel.post(`${excel}/batchModifyBalance`, {}, [await writeLines('a', [], cells)])
  expect(sent.msg).toBe(`第${row + 1}行：陈思雨的调休余额已变为8小时，请重新下载模板`)
  expect(await balance('调休')).toBe(8)
})

it('counts days that nobody has planned as usual ones until somebody does, and tells of it', async () => {
  const [leader, applicant] = [house.as(25), house.as(27)]
  const { turns } = house.attendance
  const plan = (day: number, planned = scheduledDay()) =>
    turns.plan(applicant.staff_id, `2026-03-${day}`, planned)
  // The week from Monday 16 to Sunday 22 March. Without a plan its weekdays count as working days
  // and its weekend doesn't, so the leave takes five days.
  for (let day = 16; day <= 22; day++) plan(day, UNPLANNED)
  const before = await balance('年假', applicant)
  const { id, msg } = await askLeave('年假', '2026-03-16', '2026-03-22', applicant)
  expect(msg).toBe('success')
  await leader.post(request('approvalAction'), { staff_approval_id: id, type: 1 })
  await house.as(1).post(request('approvalAction'), { staff_approval_id: id, type: 1 })
  // Looked up anew on each call, because the duration shown in the approved request changes with
  // the plan.
  const length = () => house.approvals.store.get(id)!.lines[3]
  expect([await balance('年假', applicant), length()]).toEqual([before - 5, ['时长', '5天']])

  const shift = house.attendance.shifts.all(staffOf(applicant))[0]!.shift_setting_id
  // Monday to Saturday get a shift and Sunday stays unplanned. Saturday is now a working day, so
  // the approved leave grows from five days to six without a new request.
  for (const day of [16, 17, 18, 19, 20, 21]) plan(day, scheduledDay(shift, DayType.shift))
  expect([await balance('年假', applicant), length()]).toEqual([before - 6, ['时长', '6天']])
  for (const one of [leader, applicant]) {
    expect(one.pushed.map((frame) => JSON.stringify(frame)).join()).toContain('时长由5天变为6天')
    const { data } = await one.get('desktop/mit.chat/getApproveNoticeList')
    const { infos } = (data as { list: { infos: object[] }[] }).list[0]!
    expect(infos[0]).toEqual({ field: '排班有变', value: '时长由5天变为6天' })
  }
  goTo('2026-03-31T20:00')
  // Nobody has planned the 22nd, and it was a Sunday.
  expect((await reported(applicant)).taken('年假')).toBe(6)
  // The 20th is a Friday, which counts as a working day with or without a plan, so the report
  // stays at six.
  plan(20, UNPLANNED)
  expect((await reported(applicant)).taken('年假')).toBe(6)
  const march = { title: '3月考勤确认', start: '2026-03-01', end: '2026-03-31' }
  await applicant.post('control/attendance_summary', march)
  const { data } = await applicant.get('desktop/staff.Message/attendanceConfirmList')
  const { confirm_send_id } = (data as { list: { data: { confirm_send_id: number }[] } }).list.data[0]!
  // The confirmation sent to the person has to show the same six days as balance and report.
  expect(
    (await applicant.get('desktop/attendance.AttendanceConfirm/getSendInfo', { confirm_send_id })).data,
  ).toMatchObject({ send_info: { confirm_content: { leave: 6 } } })
})

// A wedding is counted in calendar days: from Friday 20 to Monday 23 March it is four, the weekend
// included, where working days would give two.
it.each([
  ['a single day', '18', '18', 1],
  ['three days', '17', '19', 3],
  ['a weekend between two days', '20', '23', 4],
])('counts a wedding as long as it lasts, though nobody has planned it: %s', async (_, first, last, days) => {
  const [leader, groom] = [house.as(25), house.as(27)]
  for (let day = 16; day <= 23; day++)
    house.attendance.turns.plan(groom.staff_id, `2026-03-${day}`, UNPLANNED)
  const { id } = await askLeave('婚假', `2026-03-${first}`, `2026-03-${last}`, groom)
  for (const one of [leader, house.as(1)])
    await one.post(request('approvalAction'), { staff_approval_id: id, type: 1 })
  goTo('2026-03-31T20:00')
  expect((await reported(groom)).taken('婚假')).toBe(days)
})

// Approval alone is not enough under this rule; the hours count once there are punches for them.
it('gives for overtime what the report counts, by the punches that the rule wants', async () => {
  const { attendance } = house
  const me = staffOf(employee)
  const { overtime_rule_id, value } = attendance.overtimeRule(me)
  // The rule consists of several parts, and the punches are demanded in each, so the test doesn't
  // depend on which one applies to a Saturday.
  attendance.overtime.change(me, {
    overtime_rule_id,
    value: value.map((one) => ({ ...one, more_settings: 1, is_clock_in_required: 1 })),
  })
  await granted(askOvertime('14 09:00', '14 17:00'))
  // It is approved before the day has come, so there are no punches yet and nothing is granted.
  expect([await balance('调休'), (await reported()).overtime_rest]).toEqual([0, 0])
  house.to('2026-03-16')
  goTo('2026-03-16T10:00')
  // Runs what has become due by now, which settles the past Saturday by its punches.
  house.jobs.catchUp()
  expect([await balance('调休'), (await reported()).overtime_rest]).toEqual([8, 8])

  // She wasn't there after all.
  await employee.post('control/punches', { date: '2026-03-14', times: '' })
  // Removing the punches takes the hours out of the balance as well as out of the report.
  expect([await balance('调休'), (await reported()).overtime_rest]).toEqual([0, 0])
  // What is granted late counts as well.
  await granted(askOvertime('15 09:00', '15 12:00'))
  // The jobs don't run again here: the 15th is already past, so the approval itself has to grant
  // the three hours. The 14th stays at nothing.
  expect([await balance('调休'), (await reported()).overtime_rest]).toEqual([3, 3])
})

it('gives for punches what the report counts, also on days on which she worked after all', async () => {
  const { attendance } = house
  const me = staffOf(employee)
  const { overtime_rule_id, value } = attendance.overtimeRule(me)
  const byPunches = value.map((one) => ({ ...one, calculation_method: 3 }))
  attendance.overtime.change(me, { overtime_rule_id, value: byPunches })
  // While the leave stands, punches on these days give no overtime. Sick leave has no balance of
  // its own, so it doesn't disturb the one that is measured.
  const staff_approval_id = await granted(askLeave('病假', '2026-03-12', '2026-03-16'))
  goTo('2026-03-18T10:00')
  house.jobs.catchUp()
  const before = await balance('调休')
  await employee.post(request('revoke'), { staff_approval_id, remarks: '没有休' })
  await decide(staff_approval_id)
  // The revoked days count as worked again, and their punches give time off after the job had
  // already settled them.
  expect(await balance('调休')).toBeGreaterThan(before)
  // One decimal is compared, as balance and report may differ slightly by rounding.
  expect(await balance('调休')).toBeCloseTo((await reported()).overtime_rest!, 1)
})

it('counts overtime by the rule that held on its day, and grants it whatever rule has come since', async () => {
  const { attendance } = house
  const me = staffOf(employee)
  // Asked for now and decided much later, so that two changes of the rule lie between request and
  // approval.
  const asked = await askOvertime('14 09:00', '14 17:00')
  await granted(askOvertime('07 09:00', '07 13:00'))
  goTo('2026-03-17T10:00')
  const { overtime_rule_id, value } = attendance.overtimeRule(me)
  const paid = value.map((one) => ({ ...one, overtime_change: 2, is_open: 0 }))
  attendance.overtime.change(me, { overtime_rule_id, value: paid })
  goTo('2026-03-18T10:00')
  attendance.overtime.change(me, {
    overtime_rule_id,
    value: paid.map((one) => ({ ...one, overtime_change_value: 2 })),
  })
  // Back to the 17th, so that at the approval a rule is already stored that begins a day later.
  // Neither change may touch the 14th.
  goTo('2026-03-17T10:00')
  await decide(asked.id)
  // Four hours of the 7th and eight of the 14th, both by the rule that held then.
  expect([await balance('调休'), (await reported()).overtime_rest]).toEqual([12, 12])
  // It can be used for half a year since it was granted.
  goTo('2026-09-17T10:00')
  // The four hours were granted on 11 March and have ended. The eight were granted on 17 March,
  // and today is their last day.
  expect(await balance('调休')).toBe(8)
})

// The 14th is first planned as free, so the nine hours from 09:00 to 18:00 are all overtime.
it('counts hours once that become a shift after they were granted as overtime', async () => {
  const [leader, worker] = [house.as(25), house.as(27)]
  const form = { start_time: '2026-03-14 09:00', end_time: '2026-03-14 18:00', calculate: 1 }
  const { turns, shifts } = house.attendance
  turns.plan(worker.staff_id, '2026-03-14', scheduledDay())
  const { id } = await ask('senWorkovertimeApproval', form, worker)
  await leader.post(request('approvalAction'), { staff_approval_id: id, type: 1 })
  await house.as(1).post(request('approvalAction'), { staff_approval_id: id, type: 1 })
  expect([await balance('调休', worker), (await reported(worker)).overtime_rest]).toEqual([9, 9])
  const early = shifts.all(staffOf(worker)).find((one) => one.shift_name === '早班')!
  const work = () => turns.plan(worker.staff_id, '2026-03-14', scheduledDay(early.shift_setting_id))
  work()
  // Seven of the nine hours now lie within the early shift and are ordinary work; two remain as
  // overtime.
  expect([await balance('调休', worker), (await reported(worker)).overtime_rest]).toEqual([2, 2])

  // What has been taken of them stays, until it is given back.
  turns.plan(worker.staff_id, '2026-03-14', scheduledDay())
  const { vacation_setting_id: type } = kindOf('调休')
  const free = { type, start_time: '2026-03-17 09:00', end_time: '2026-03-17 15:00' }
  turns.plan(worker.staff_id, '2026-03-17', scheduledDay(early.shift_setting_id))
  // Taken while the day is free again and nine hours are there. It is never approved, since a
  // waiting request already uses the balance.
  const { id: staff_approval_id } = await ask('senAskForLeaveApproval', free, worker)
  work()
  // More is taken than the two hours that the grant shrinks to. The balance stops at 0 and doesn't
  // become negative.
  expect(await balance('调休', worker)).toBe(0)
  expect((await worker.post(request('revoke'), { staff_approval_id, remarks: '不休了' })).code).toBe(200)
  // A waiting request is revoked at once, without a decision. What it held isn't returned in full:
  // the shift still stands, so two hours are left.
  expect(await balance('调休', worker)).toBe(2)
})
