/*
 * Checks in which group somebody attends on a day, and what the rosters hold for him there, when
 * he is hired, moved, lent out, let go or taken back. `open` lays the common ground: a house whose
 * today is 2026-03-11, where answering and sales plan in shifts and the office group by the week.
 * A test takes its helpers, changes something by request or directly, and compares `groupOn`,
 * `cells` or worked results. `house.to` moves the clock, which matters because days before today
 * are read from stored decisions, while later ones also follow who is to come, move or go. Two
 * tests close a house kept on disk, alter its tables and open it again.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import type { HouseOptions } from '../../house.ts'
import { openTestHouse } from '../../testing.ts'
import type { ScheduleCell } from '../roster/roster.ts'
import { AttendanceType, ShiftCycleType, type ShiftCycle, type ShiftGroupPlan } from './groups-plans.ts'

const [MARCH, APRIL, MAY] = ['202603', '202604', '202605']
const call = (name: string) => `desktop/customer.CustomerShiftRecord/${name}`

/**
 * Only what the tests read of one person's line in a roster; answers are cast to it without a
 * check.
 */
interface Row {
  staff_id: number
  cycle_name: string
  shift_list: ScheduleCell[]
}
/**
 * In `shift_statistics` each inner list has one count per day of the month, the first day at index
 * 0.
 */
interface Month {
  shift_list: { data: Row[] }
  shift_statistics: { shift_statistics: number[] }[]
  customer_staff_infos: { staff_id: number }[]
}

/** Two groups that plan in shifts: those who answer customers, and now also sales. */
function open(options: HouseOptions = {}) {
  const house = openTestHouse(options)
  const { people, service, attendance } = house
  const { groups } = attendance
  const personnel = house.as(5)
  const me = people.staff(personnel.staff_id)!
  const named = (name: string) => groups.all(me).find((one) => one.attendance_group_name === name)!
  // The order of the names decides which number lands in which constant. A name that the test data
  // doesn't have throws here at once, as `named` finds nothing to read a number from.
  const [answering, sales, office] = ['客服排班组', '销售考勤组', '总部考勤组'].map(
    (name) => named(name).attendance_group_id,
  ) as [number, number, number]
  // Code and message are compared together, so that a refused request shows its reason in the
  // failure and not only another code.
  async function done(path: string, form: object) {
    const { code, msg } = await personnel.post(path, form)
    expect([code, msg]).toEqual([200, expect.any(String)])
  }
  /** Saves a group with other fields, or for others. */
  const change = (id: number, fields: object, leftOut: number[] = [], from_date?: string) =>
    service.transact(() => {
      // The number is taken out of the fields and handed over separately, and what is in `fields`
      // wins over what the group had. Without `from_date` the change counts from today.
      const { attendance_group_id, ...group } = groups.one(me, id)
      return groups.save(me, { ...group, ...fields }, { staff: [], leftOut }, from_date, attendance_group_id)
    })
  const planIn = (id: number) => groups.one(me, id).attendance_value as ShiftGroupPlan
  const { shift_setting_ids, shift_cycle } = planIn(answering)
  // Sales gets the same shifts but cycles of its own: `number` in `openCycles` hands out a new
  // number only where it finds 0. With the old numbers both groups would share their cycles, and
  // `followersOf` would mix up their people. Until today sales still went by the week, which a
  // later test relies on.
  change(sales, {
    attendance_type: AttendanceType.shifts,
    attendance_value: {
      shift_setting_ids,
      shift_cycle: shift_cycle.map((one) => ({ ...one, shift_cycle_id: 0 })),
    },
  })

  // Only the first fifty rows are asked for, so `cells` finds nobody beyond them.
  const month = async (attendance_group_id: number, month: string) =>
    (await personnel.get(call('edit'), { attendance_group_id, month, page_size: 50 })).data as Month
  // Somebody without a row in that month gives an empty list, which is how the tests see that a
  // roster doesn't have him.
  const cells = async (group: number, staff_id: number, of: string) =>
    (await month(group, of)).shift_list.data.find((row) => row.staff_id === staff_id)?.shift_list ?? []
  return {
    house,
    personnel,
    answering,
    sales,
    office,
    change,
    planIn,
    done,
    month,
    cells,
    // Looked up anew at each call, so after a move `depart_id` may be the new department. Whoever
    // needs the one before has to keep it first.
    staff: (ending: number) => people.staff(house.as(ending).staff_id)!,
    // The plans are opened afresh each time, since `lives` notes today's date and remembers each
    // life that it has worked out. Kept over a move or a `house.to`, they would answer as before
    // it.
    groupOn: (staff_id: number, date: string) => groups.plans(me).group(staff_id, date)?.attendance_group_id,
    // With an end date he is only lent out, and that day is still spent there: from 2026-04-10 to
    // 2026-04-20 he is back on the 21st. Without one he moves for good. The two differ in
    // `abnormal_type` too.
    move: (staff_id: number, change_department: number, date: string, end_date = '') =>
      done('desktop/hr.StaffAbnormalRecord/handleAbnormal', {
        ...{ staff_id, abnormal_type: end_date ? 385 : 81, change_department, date, end_date },
        approval_status: 0,
      }),
    // The date is the first on which he is gone: with 2026-03-18 his roster ends on the 17th.
    letGo: (staff_id: number, expect_dimission_date: string) =>
      done('desktop/hr.StaffDimission/handleDimission', {
        ...{ staff_id, expect_dimission_date, dimission_reason: 241 },
        ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
      }),
    stay: (staff_id: number) =>
      done('desktop/hr.StaffDimission/cancelDimission', { staff_id, employee_status: 53 }),
    // Hands back the answer instead of expecting success, because a test also wants to see a
    // refusal.
    save: (attendance_group_id: number, ...edited: object[]) =>
      personnel.post(call('edit'), { attendance_group_id, shift_list: JSON.stringify(edited) }),
    // `at` is the place of the cycle in the group's plan as it is now, not its number, which
    // differs from group to group.
    follow: (attendance_group_id: number, staff_id: number, at: number, start_date: string) =>
      done(call('batchSetStaffCycleAutoShift'), {
        ...{ attendance_group_id, staff_ids: [staff_id], start_date },
        shift_cycle_id: planIn(attendance_group_id).shift_cycle[at]!.shift_cycle_id,
      }),
  }
}
type Opened = ReturnType<typeof open>
/**
 * An empty list gives two times undefined rather than an error.
 */
const datesOf = (cells: readonly ScheduleCell[]) => [cells[0]?.date, cells.at(-1)?.date]
/**
 * The tests find tag 1 on somebody's first day and tag 2 on his last.
 */
const tags = (cells: readonly ScheduleCell[], tag: number) =>
  cells.filter(({ tag_type }) => tag_type === tag).map(({ date }) => date)
const REST = { shift_setting_id: 0, shift_type_by_day: 2, work_day: 1 }

it('plans whoever is to come, move or go for the days on which he is there', async () => {
  const { house, answering, sales, staff, move, letGo, month, cells, save, follow, done } = open()
  const [leaver, mover] = [staff(25), staff(26)]
  // Adds up that day over the lines of the statistics, so one person less on the roster lowers the
  // sum by one, whatever shift he had.
  const counted = async (day: number) =>
    (await month(answering, MARCH)).shift_statistics.reduce(
      (sum, one) => sum + one.shift_statistics[day - 1]!,
      0,
    )
  const before = await counted(18)

  await letGo(leaver.staff_id, '2026-03-18')
  expect(datesOf(await cells(answering, leaver.staff_id, MARCH))).toEqual(['2026-03-01', '2026-03-17'])
  expect(tags(await cells(answering, leaver.staff_id, MARCH), 2)).toEqual(['2026-03-17'])
  expect([await counted(17), await counted(18)]).toEqual([before, before - 1])
  expect(await cells(answering, leaver.staff_id, APRIL)).toEqual([])
  await done('desktop/hr.StaffDimission/giveUpDimission', { staff_id: leaver.staff_id, employee_status: 53 })
  expect(await counted(18)).toBe(before)

  await move(mover.staff_id, staff(22).depart_id, '2026-04-10')
  expect(datesOf(await cells(answering, mover.staff_id, APRIL))).toEqual(['2026-04-01', '2026-04-09'])
  // His row in sales begins with the day on which he comes, so the first cell is the 10th and not
  // the 1st.
  const [first] = await cells(sales, mover.staff_id, APRIL)
  expect(first).toMatchObject({ date: '2026-04-10', allow_change: 1, tag_type: 0 })
  expect((await save(sales, { ...first, ...REST })).code).toBe(200)
  expect((await cells(sales, mover.staff_id, APRIL))[0]).toMatchObject({ shift_name: '假休' })
  // On the 10th he is in sales already, so the group that he has left may not plan that day for
  // him any more.
  expect((await save(answering, { ...first, ...REST, work_day: 0 })).msg).toContain('不属于该考勤组')
  // Everybody is planned from the first on, and he as soon as he is there.
  await follow(sales, mover.staff_id, 0, '2026-04-01')
  // The 10th keeps the rest saved above, as `scheduled` looks for a day changed by itself before
  // it asks the cycle. The 11th and 12th are a Saturday and a Sunday, and from Monday the 13th on
  // he has early shifts.
  expect((await cells(sales, mover.staff_id, APRIL)).slice(0, 5).map((cell) => cell.shift_name)).toEqual([
    '假休',
    '休',
    '休',
    '早班',
    '早班',
  ])
  const offered = (await month(sales, APRIL)).customer_staff_infos.map(({ staff_id }) => staff_id)
  expect(offered).toContain(mover.staff_id)

  await done('desktop/hr.Staff/add', {
    ...{ real_name: '叶知秋', mobile: '13900000001', id_card_type: 4 },
    ...{ depart_id: mover.depart_id, entry_time: '2026-03-20' },
  })
  // `done` returns nothing, so the newcomer is found as the last row of the roster.
  const { staff_id } = (await month(answering, MARCH)).shift_list.data.at(-1)!
  async function begins(entry_date: string) {
    const his = await cells(answering, staff_id, MARCH)
    expect([datesOf(his), tags(his, 1)]).toEqual([[entry_date, '2026-03-31'], [entry_date]])
  }
  await begins('2026-03-20')
  // Once earlier and once later than the 20th: the roster has to gain days in the first case and
  // lose them in the second.
  for (const entry_date of ['2026-03-18', '2026-03-23']) {
    house.people.changeStaff(staff_id, { entry_date })
    await begins(entry_date)
  }
  // Now his first day is over, so `placeOn` takes it from what was stored and no longer from who
  // is to come. The answer must stay the same.
  house.to('2026-03-24')
  await begins('2026-03-23')
})

it('keeps the plan of each group to itself, for who is lent out and comes back', async () => {
  const { house, answering, sales, staff, move, cells, save, follow, month } = open()
  const { staff_id } = staff(26)
  // Index 13 is the 14th of April, a day within those for which he will be lent out.
  const rest = { ...(await cells(answering, staff_id, APRIL))[13]!, ...REST }
  expect((await save(answering, rest)).code).toBe(200)
  // Another one was changed by a request, which can be taken back wherever he is then.
  const { turns } = house.attendance
  // The 7 ties the change to its request; `checkLast` below asks by the same number.
  house.service.transact(() => turns.carryOut(7, turns.toShift(staff(26), '2026-04-15', 0)))
  const home = (await Promise.all([APRIL, MAY].map((of) => cells(answering, staff_id, of)))).flat()

  await move(staff_id, staff(22).depart_id, '2026-04-10', '2026-04-20')
  await follow(sales, staff_id, 0, '2026-04-10')
  const there = await cells(sales, staff_id, APRIL)
  expect(datesOf(there)).toEqual(['2026-04-10', '2026-04-20'])
  // Days changed by themselves are kept by date and group, so the rest on the 14th at home doesn't
  // show in sales.
  expect(there.find(({ date }) => date === rest.date)!.shift_name).not.toBe('假休')
  const atHome = async () =>
    (await Promise.all([APRIL, MAY].map((of) => cells(answering, staff_id, of)))).flat()
  // The change by request is for the 15th, while he is lent out, and still has to count as one
  // that can be taken back.
  expect(() => turns.checkLast(7)).not.toThrow()
  const without = home.filter(({ date }) => date < '2026-04-10' || date > '2026-04-20')
  expect(await atHome()).toEqual(without)

  // It is the same on each of the days, and when he is back.
  for (const day of ['2026-04-10', '2026-04-15', '2026-04-21']) {
    house.to(day)
    const now = (all: readonly ScheduleCell[]) => all.map(({ date, shift_name }) => [date, shift_name])
    expect([now(await atHome()), now(await cells(sales, staff_id, APRIL))]).toEqual([
      now(without),
      now(there),
    ])
  }
  const { data } = (await month(answering, MAY)).shift_list
  // Following a cycle in sales replaces only what he followed in sales, so his row at home still
  // names the one he has there.
  expect(data.find((row) => row.staff_id === staff_id)!.cycle_name).not.toBe('')
})

it('knows where somebody was lent to, also when that is written down or taken back afterwards', async () => {
  const { house, personnel, office, sales, staff, move, groupOn } = open()
  const { staff_id } = staff(3)
  const groups = () => ['03', '04', '05', '06', '11'].map((day) => groupOn(staff_id, `2026-03-${day}`))
  // Both days lie before today, so this is written down afterwards; the groups of the 4th and 5th
  // change, those around them don't.
  await move(staff_id, staff(22).depart_id, '2026-03-04', '2026-03-05')
  expect(groups()).toEqual([office, sales, sales, office, office])
  const list = (await personnel.get('desktop/hr.StaffAbnormalRecord/list', {})).data as {
    data: { staff_abnormal_record_id: number }[]
  }
  // Takes the first record in the list for the move just made. Undone, the days that are over go
  // back to the office group too.
  house.standings.undo(staff(5), list.data[0]!.staff_abnormal_record_id)
  expect(groups()).toEqual([office, office, office, office, office])
})

it('leaves days that were worked as they were while the roster of a later place has nothing for them', async () => {
  const { house, office, answering, sales, staff, move, follow, groupOn, cells } = open()
  const { staff_id, depart_id: home } = staff(3)
  const [inTurns, byWeek] = [staff(26).depart_id, staff(22).depart_id]
  const days = ['03', '04', '06', '09', '10', '11', '12'].map((day) => `2026-03-${day}`)
  const groups = () => days.map((day) => groupOn(staff_id, day))
  // Ends with the 10th, the last day that is over at the start, so the results can't depend on
  // what is planned from today on.
  const worked = () =>
    house.results
      .of(staff(3))(staff(3))
      .between('2026-03-01', '2026-03-10')
      .map(({ date, worked, texts }) => [date, worked, texts])
  const before = worked()

  await move(staff_id, inTurns, '2026-03-04', '2026-03-06')
  // The roster of answering had nothing for him on the 4th to the 6th. Those days were worked by
  // the week and stay with the office group, or their results would change.
  expect([groups(), worked()]).toEqual([days.map(() => office), before])
  await move(staff_id, inTurns, '2026-03-04')
  // Moved for good, he still keeps the office group for the days that are over and attends in
  // answering only from the 11th on.
  const sinceToday = days.map((day) => (day < '2026-03-11' ? office : answering))
  expect([groups(), worked()]).toEqual([sinceToday, before])
  await follow(answering, staff_id, 0, '2026-03-11')
  expect(datesOf(await cells(answering, staff_id, MARCH))).toEqual(['2026-03-11', '2026-03-31'])
  expect([groups(), worked()]).toEqual([sinceToday, before])

  // He was elsewhere, where people attended by the week then, and is back by now.
  await move(staff_id, byWeek, '2026-03-06')
  // Unlike answering, sales takes over days that are past: its rules went by the week then, so it
  // had a plan for the 6th without any roster. The 4th stays with the office group, since
  // answering never had anything for it.
  expect(groups()).toEqual([office, office, sales, sales, sales, sales, sales])
  await move(staff_id, home, '2026-03-10')
  expect(groups()).toEqual([office, office, sales, sales, office, office, office])
  // The roster of those who answer customers has known him since he was to be there.
  await move(staff_id, inTurns, '2026-03-11')
  // On the 16th the days from the 11th to the 13th are over. He followed a cycle in answering from
  // the 11th, so its roster has something for the 13th, and that day counts there although the
  // move is written down late.
  house.to('2026-03-16')
  await move(staff_id, home, '2026-03-12')
  await move(staff_id, inTurns, '2026-03-13')
  expect(['11', '12', '13', '16'].map((day) => groupOn(staff_id, `2026-03-${day}`))).toEqual([
    answering,
    office,
    answering,
    answering,
  ])
})

it.each([
  ['in turns, by the week, in turns', 27, [3, 22], 'office'],
  ['in turns twice, by the week', 27, [22, 3], 'answering'],
  ['by the week, in turns, by the week', 4, [26, 3], 'office'],
] as const)(
  'has who was moved twice attend where he was between, whichever is written down first: %s',
  async (_, who, [first, second], between) => {
    // Thirteen days, 17 + 0 to 17 + 12, so from the 17th to the 29th: some before the first move
    // on the 21st, some between the two, and some from the second on the 27th up to yesterday.
    const days = Array.from({ length: 13 }, (_, index) => `2026-03-${index + 17}`)
    // Each order gets a house of its own, so nothing of the first run can show in the second.
    const lived = async (laterFirst: boolean) => {
      const opened = open()
      const { house, staff, move, groupOn } = opened
      const { staff_id } = staff(who)
      house.to('2026-03-30')
      // Kept as functions, so that no move is sent before their order is settled.
      const moves = [() => move(staff_id, staff(first).depart_id, '2026-03-21')]
      moves[laterFirst ? 'unshift' : 'push'](() => move(staff_id, staff(second).depart_id, '2026-03-27'))
      for (const one of moves) await one()
      // Comparing the two orders alone would also pass if both were wrong alike, so the group on
      // the 23rd is named. In the second case that is still answering, because sales, the place
      // between, plans in shifts and has nothing for him.
      expect(groupOn(staff_id, '2026-03-23')).toBe(opened[between])
      const results = house.results.of(staff(who))(staff(who)).between(days[0]!, days.at(-1)!)
      return results.map(({ date, worked, texts }) => [groupOn(staff_id, date), worked, texts])
    }
    expect(await lived(true)).toEqual(await lived(false))
  },
)

it('has who was moved away and back attend where he had stayed, once the first move is taken back', async () => {
  const { house, personnel, staff, move, groupOn, answering, office } = open()
  const { staff_id, depart_id } = staff(27)
  house.to('2026-03-30')
  await move(staff_id, staff(3).depart_id, '2026-03-21')
  await move(staff_id, depart_id, '2026-03-27')
  const groups = () => ['20', '23', '28'].map((day) => groupOn(staff_id, `2026-03-${day}`))
  expect(groups()).toEqual([answering, office, answering])
  const { data } = (await personnel.get('desktop/hr.StaffAbnormalRecord/list', {})).data as {
    data: { staff_abnormal_record_id: number; date: string }[]
  }
  // Two moves are in the list by now, so the first one is picked by its date.
  const away = data.find(({ date }) => date === '2026-03-21')!
  house.standings.undo(staff(5), away.staff_abnormal_record_id)
  // The 23rd falls back to answering, and the return on the 27th, now a move to where he already
  // is, must not break that.
  expect(groups()).toEqual([answering, answering, answering])
})

it('has who is entered some days late attend where he works since his first day, though nothing is planned', async () => {
  const { house, answering, staff, done, groupOn } = open()
  const { depart_id } = staff(26)
  const who = { real_name: '叶知秋', mobile: '13900000001', id_card_type: 4, entry_time: '2026-03-09' }
  await done('desktop/hr.Staff/add', { ...who, depart_id })
  const { staff_id } = house.people.everybody().find(({ mobile }) => mobile === who.mobile)!
  // A past day without a plan stays with the group before, but he has none before. So the 9th
  // counts for answering although its roster is empty for him.
  expect(['2026-03-09', '2026-03-11'].map((day) => groupOn(staff_id, day))).toEqual([answering, answering])
})

/** Adds somebody to those who answer customers, and tells whether the roster or the monthly report has him. */
async function newcomer({ house, done, staff, personnel, month, answering }: Opened, entry_time: string) {
  const who = { real_name: '叶知秋', mobile: '13900000001', id_card_type: 4, entry_time }
  await done('desktop/hr.Staff/add', { ...who, depart_id: staff(26).depart_id })
  const { staff_id } = house.people.everybody().find(({ mobile }) => mobile === who.mobile)!
  const report = 'desktop/customer.CustomerAttendanceStatistics/monthlyReport'
  const span = { start_date: '20260301', end_date: '20260331', page_size: 100 }
  return {
    staff_id,
    // Reads the report and the roster anew and says yes if either has him; a no therefore covers
    // both.
    async isSeen() {
      const { list } = (await personnel.get(report, span)).data as { list: Month['shift_list'] }
      const rows = [list, (await month(answering, MARCH)).shift_list].flatMap(({ data }) => data)
      return rows.some((row) => row.staff_id === staff_id)
    },
  }
}

it.each(['2026-03-11', '2026-03-09', '2026-03-16'])(
  'forgets who was entered by mistake and deleted at once, whenever he was to begin: %s',
  async (entry_time) => {
    const opened = open()
    const { staff_id, isSeen } = await newcomer(opened, entry_time)
    // He has to be seen first, or not being seen after the deletion would prove nothing.
    expect(await isSeen()).toBe(true)
    await opened.done('desktop/hr.Staff/delete', { staff_id: [staff_id] })
    expect(await isSeen()).toBe(false)
  },
)

it('keeps the former days of who was taken back by mistake and is deleted, and nothing else', async () => {
  const { house, answering, staff, done, groupOn } = open()
  const { staff_id, real_name, mobile, depart_id } = staff(26)
  // He leaves on the 11th and is entered again on the 20th as if he had begun on the 17th. The
  // tests go on with the same `staff_id`, so both spells belong to one life.
  house.service.transact(() => house.people.leave(staff_id))
  house.to('2026-03-20')
  const who = { real_name, mobile, depart_id, id_card_type: 4, entry_time: '2026-03-17' }
  const groups = () => ['10', '12', '18', '20'].map((day) => groupOn(staff_id, `2026-03-${day}`))
  await done('desktop/hr.Staff/add', who)
  expect(groups()).toEqual([answering, undefined, answering, answering])
  await done('desktop/hr.Staff/delete', { staff_id: [staff_id] })
  // `keepFormer` cuts the life of somebody entered today at his `entry_date`. The days before he
  // left stay, while the 18th and 20th go with the mistaken entry.
  expect(groups()).toEqual([answering, undefined, undefined, undefined])
})

it('forgets who was deleted at once, also where he was still in his group afterwards', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-mistake-'))
  // Set up before anything can fail, so the directory is removed however the test ends.
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = open({ data })
  const { staff_id } = await newcomer(before, '2026-03-11')
  const { db } = before.house.service
  db.exec('CREATE TABLE kept AS SELECT * FROM attendance_members')
  await before.done('desktop/hr.Staff/delete', { staff_id: [staff_id] })
  // Puts the rows of the deleted person back and marks the later steps for deleted employees as
  // not yet done, so opening the house again has to clear them.
  db.exec(`INSERT OR REPLACE INTO attendance_members SELECT * FROM kept; DROP TABLE kept;
    UPDATE schema_steps SET seen = 1 WHERE module = 'deleted employees'`)
  before.house.close()
  const { house, answering, groupOn, staff } = open({ data })
  // The second one guards against clearing too much: somebody who is still employed keeps his
  // group.
  expect([staff_id, staff(26).staff_id].map((one) => groupOn(one, '2026-03-11'))).toEqual([
    undefined,
    answering,
  ])
  house.close()
})

it('counts leave by the plan of the group in which somebody will be', async () => {
  const { house, personnel, answering, staff, cells, planIn, save, move } = open()
  const { staff_id, customer_id } = staff(27)
  const day = '2026-04-11'
  const saturday = (await cells(answering, staff_id, APRIL)).find((cell) => cell.date === day)!
  const shift_setting_id = Number(planIn(answering).shift_setting_ids.split(',')[0])
  // Makes a Saturday a working day for him, but only in the roster of answering.
  expect((await save(answering, { ...saturday, shift_setting_id, shift_type_by_day: 1 })).code).toBe(200)
  const annual = house.leaves.kinds(customer_id).find((kind) => kind.vacation_name === '年假')!
  // A whole day takes 8 from the balance, so this counts in days.
  const left = () => house.leaves.balances.left(staff(27), annual) / 8
  const before = left()
  await house.as(27).post('desktop/approval.StaffApproval/senAskForLeaveApproval', {
    ...{ start_time: day, end_time: day, start_action: '1', end_action: '2' },
    ...{ type: annual.vacation_setting_id, remarks: '休息' },
  })
  expect(left()).toBe(before - 1)

  await move(staff_id, staff(3).depart_id, '2026-04-10')
  // From the 10th on he belongs to the office group, where that Saturday is free. The leave no
  // longer costs a day, though nobody has touched the request itself.
  expect(left()).toBe(before)
  const records = (await personnel.get('desktop/hr.StaffAbnormalRecord/list', {})).data as {
    data: { staff_abnormal_record_id: number }[]
  }
  await personnel.post('desktop/hr.StaffAbnormalRecord/revoke', records.data[0]!)
  expect(left()).toBe(before - 1)
})

it.each(['needn’t attend', 'was left out'])(
  'leaves alone who %s, also when he was elsewhere for some days or was let go by mistake',
  async (how) => {
    const { house, answering, office, staff, change, move, letGo, stay, groupOn } = open()
    const { staff_id, depart_id: home } = staff(26)
    // Two ways to the same state: left out when the group is saved, or named in the group as
    // somebody who needn't attend.
    if (how === 'was left out') change(answering, {}, [staff_id])
    else change(answering, { no_join_attendance_personnel: [staff_id] })
    expect(groupOn(staff_id, '2026-03-11')).toBeUndefined()

    await move(staff_id, staff(3).depart_id, '2026-03-12', '2026-03-13')
    const groups = () =>
      ['2026-03-11', '2026-03-12', '2026-03-13', '2026-03-14'].map((date) => groupOn(staff_id, date))
    expect(groups()).toEqual([undefined, office, office, undefined])
    house.to('2026-03-13')
    // Asked on the day before, during and after the time elsewhere, because `placeOn` decides
    // about past days in another way than about those to come.
    expect(groups()).toEqual([undefined, office, office, undefined])
    house.to('2026-03-16')
    expect(groups()).toEqual([undefined, office, office, undefined])
    // He was moved by mistake.
    house.to('2026-03-18')
    const moved = () => ['2026-03-16', '2026-03-17', '2026-03-18'].map((date) => groupOn(staff_id, date))
    await move(staff_id, staff(3).depart_id, '2026-03-17')
    expect(moved()).toEqual([undefined, office, office])
    // `home` was read before the first move; `staff(26).depart_id` would name the office by now.
    // Coming back brings what was last decided about him there, that he attends nowhere, and not
    // the group of the department.
    await move(staff_id, home, '2026-03-17')
    expect(moved()).toEqual([undefined, undefined, undefined])

    await letGo(staff_id, '2026-03-18')
    await stay(staff_id)
    expect([groupOn(staff_id, '2026-03-18'), groupOn(staff_id, '2026-04-01')]).toEqual([undefined, undefined])
    // Until somebody decides otherwise.
    change(answering, { no_join_attendance_personnel: [] })
    expect(groupOn(staff_id, '2026-03-18')).toBe(answering)
  },
)

it('leaves to each group the plans that people had when these were their own', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-cycles-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = open({ data })
  // Three people for three cases: one who follows a cycle, one whom his group has left out, and
  // one who will have neither a department nor a group in the stored tables.
  const [follower, leftOut, letIn] = [26, 27, 3].map((one) => before.staff(one).staff_id) as [
    number,
    number,
    number,
  ]
  const april = () => before.cells(before.answering, follower, APRIL)
  await before.save(before.answering, { ...(await april())[13]!, ...REST })
  before.change(before.answering, {}, [leftOut])
  // Read before the tables are changed, with the rest on the 14th in it; the opened house has to
  // show the same cells afterwards.
  const planned = await april()
  // As it was kept then.
  before.house.service.db.exec(`
    CREATE TABLE followed AS SELECT staff_id, from_date, shift_cycle_id FROM followed_cycles;
    DROP TABLE followed_cycles; ALTER TABLE followed RENAME TO followed_cycles;
    DROP INDEX changed_shifts_by; DROP INDEX changed_shifts_to;
    ALTER TABLE changed_shifts DROP COLUMN attendance_group_id;
    ALTER TABLE attendance_members DROP COLUMN came_on;
    UPDATE attendance_members SET depart_id = 0 WHERE attendance_group_id = 0;
    UPDATE staff SET depart_id = 0 WHERE staff_id = ${letIn};
    DELETE FROM attendance_members WHERE staff_id = ${letIn};
    UPDATE attendance_groups SET data = replace(data, '"is_auto_monthly":1', '"is_auto_monthly":0');
    UPDATE attendance_rules SET data = replace(data, '"is_auto_monthly":1', '"is_auto_monthly":0');
    DELETE FROM schema_steps WHERE module = 'attendance_members';
    UPDATE schema_steps SET seen = 5 WHERE module IN ('attendance_groups', 'shifts')`)
  before.house.close()

  const { house, answering, office, staff, cells, move, groupOn } = open({ data })
  expect(await cells(answering, follower, APRIL)).toEqual(planned)
  // Nor does a cycle fill months for ever that wasn't to go on by itself.
  expect((await cells(answering, follower, '209905')).every((cell) => !cell.shift_type_by_day)).toBe(true)
  await move(leftOut, staff(2).depart_id, '2026-03-12', '2026-03-13')
  expect(['11', '12', '14'].map((day) => groupOn(leftOut, `2026-03-${day}`))).toEqual([
    undefined,
    office,
    undefined,
  ])
  // Who came by the company's code, and had no department yet, attended nowhere.
  expect(groupOn(letIn, '2099-01-01')).toBe(office)
  house.close()
})

it('has everybody go on in a cycle where he is when it gets more or fewer days', async () => {
  const { house, answering, change, planIn, follow, cells, staff } = open()
  const { staff_id } = staff(26)
  const [early, middle, late] = planIn(answering).shift_setting_ids.split(',').map(Number)
  // Saves the group with this one cycle, found again by its name so that it keeps its number and
  // its followers. At first there is none, so it begins with 0 and the group's other cycles are
  // dropped. An undefined id becomes 0, as a day without a shift.
  const cycleOf = (days: (number | undefined)[], from_date?: string) => {
    const { shift_cycle, ...plan } = planIn(answering)
    const [known] = shift_cycle.filter((one) => one.cycle_name === '轮班')
    const cycle: Partial<ShiftCycle> = {
      ...{ shift_cycle_id: known?.shift_cycle_id ?? 0, cycle_name: '轮班', cycle_days: days.length },
      ...{
        cycle_type: ShiftCycleType.days,
        is_auto_monthly: 1,
        is_overwrite: 1,
        legal_holidays_auto_rest: '0',
      },
      set_shift: days.map((id) => ({ shift_setting_id: id ?? 0, shift_setting_cn: '' })),
    }
    change(answering, { attendance_value: { ...plan, shift_cycle: [cycle] } }, [], from_date)
  }
  // Index 10 is the 11th, so these are the nine days up to the 19th.
  const shifts = async () =>
    (await cells(answering, staff_id, MARCH)).slice(10, 19).map((cell) => cell.shift_setting_id)

  cycleOf([early, middle, late])
  await follow(answering, staff_id, 0, '2026-03-11')
  expect(await shifts()).toEqual([early, middle, late, early, middle, late, early, middle, late])
  house.to('2026-03-15')
  cycleOf([early, middle, late, 0])
  // On the 15th he is at the second of three days. He goes on there in the longer cycle: middle on
  // the 15th, late on the 16th, the new free day on the 17th, and early again on the 18th.
  expect(await shifts()).toEqual([early, middle, late, early, middle, late, 0, early, middle])
  house.to('2026-03-17')
  cycleOf([early, middle])
  // On the 17th he is at the fourth day, which a cycle of two doesn't have. Counted round, the
  // fourth is the second again, so the 17th is middle and the 18th early.
  expect(await shifts()).toEqual([early, middle, late, early, middle, late, middle, early, middle])
  // What was to wait for tomorrow is put right at once.
  house.to('2026-03-18')
  cycleOf([early, middle, late, late], '2026-03-19')
  cycleOf([late, early, middle])
  // On the 18th he is at the first day of the two that are running, whatever was saved for the
  // 19th. The new cycle therefore starts with its first day, late, and the 19th is early.
  expect(await shifts()).toEqual([early, middle, late, early, middle, late, middle, late, early])
})
