/*
 * Has people come, move, be lent, leave and return, mostly through the hr calls, then asks
 * `standings.on` for their department on chosen days. A department is expected on days when
 * somebody works here and `undefined` on others. `house.to` sets the day, and the order of steps
 * counts: a correction on the day somebody was entered is dated otherwise than a later one. `open`
 * gives each test its own house and the helpers for this.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { standingOf } from './standings.ts'

function open() {
  const house = openTestHouse()
  const { people, standings } = house
  const [home, there, elsewhere] = [27, 3, 28].map((one) => people.staff(house.as(one).staff_id)!.depart_id)
  const on = (staff_id: number, ...days: string[]) =>
    days.map((day) => standings.on(people.staff(staff_id)!, day)?.depart_id)
  const lend = (staff_id: number) => {
    const staff = people.staff(staff_id)!
    // `until` is the last day of the loan, so he is back on 21 March. Writing it here leaves his
    // record as it is.
    const loan = { from: '2026-03-16', until: '2026-03-20', change: { depart_id: there! }, cause: 1 }
    standings.write(staff, loan, standingOf(staff))
    return standings.turns(staff)
  }
  const done = async (call: string, form: object) => {
    const reply = await house.as(5).post(`desktop/hr.${call}`, form)
    expect(reply).toMatchObject({ code: 200 })
    return reply.data as { staff_id: number }
  }
  return { house, home, there, elsewhere, on, lend, done }
}

it('knows where somebody works from his first day on, on loan, gone and back again', async () => {
  const { house, home, there, on, lend, done } = open()
  const { staff_id, entry_date, real_name, mobile } = house.people.staff(house.as(27).staff_id)!
  expect(on(staff_id, '2000-01-01', entry_date)).toEqual([undefined, home])
  // His first day is in the list because `write` notes his present department from that day on
  // before it adds the loan. The loan gives two turns: the 16th, and the 21st as the day after its
  // end.
  expect(lend(staff_id)).toEqual([entry_date, '2026-03-16', '2026-03-21'])
  expect(on(staff_id, '2026-03-15', '2026-03-16', '2026-03-20', '2026-03-21')).toEqual([
    ...[home, there, there, home],
  ])

  house.to('2026-03-24')
  house.people.leave(staff_id)
  house.to('2026-04-01')
  const back = { real_name, mobile, depart_id: home, employee_status1: 52, entry_time: '2026-04-01' }
  await done('StaffDimission/backToJob', { ...back, staff_id })
  expect(on(staff_id, '2026-03-23', '2026-03-24', '2026-03-31', '2026-04-01')).toEqual([
    ...[home, undefined, undefined, home],
  ])
})

it('takes what is corrected on the day on which somebody was entered for what was always so', async () => {
  const { home, there, elsewhere, on, lend, done } = open()
  const person = { real_name: '江晚晴', mobile: '13900000004', id_card_type: 4, entry_time: '2026-03-02' }
  const { staff_id } = await done('Staff/add', { ...person, depart_id: home })
  lend(staff_id)
  // He was entered today, so `note` dates this from his first day, 2 March, and not from today.
  // The loan lies ahead and stays as it is.
  await done('Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id: elsewhere })
  expect(on(staff_id, '2026-03-01', '2026-03-02', '2026-03-16', '2026-03-21')).toEqual([
    ...[undefined, elsewhere, there, elsewhere],
  ])
})

it('keeps what is said of somebody before his first day, also when he moves later', async () => {
  const { house, home, there, elsewhere, on, done } = open()
  const person = { real_name: '江晚晴', mobile: '13900000004', id_card_type: 4, entry_time: '2026-03-20' }
  const probation = { employee_status: 52, probation_type: 70, to_formal_time: '2026-04-20' }
  const { staff_id } = await done('Staff/add', { ...person, ...probation, depart_id: home })
  house.to('2026-03-12')
  await done('StaffAbnormalRecord/handleAbnormal', {
    ...{ staff_id, abnormal_type: 385, date: '2026-03-25', end_date: '2026-03-27', change_department: there },
  })
  // He wasn't entered today, but his first day is still to come, so the move counts from 20 March
  // and not from the 12th.
  await done('Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id: elsewhere })
  const regular = { staff_id, depart_id: elsewhere, to_formal_time: '2026-03-30' }
  await done('StaffTurnRegular/handleInduction', regular)
  expect(on(staff_id, '2026-03-12', '2026-03-20', '2026-03-25', '2026-03-28')).toEqual([
    ...[undefined, elsewhere, there, elsewhere],
  ])
  // Passes the days on which something falls due, one after another: the loan begins, it is over,
  // he is made regular.
  for (const day of ['2026-03-25', '2026-03-28', '2026-03-30']) house.to(day)
  expect(house.people.staff(staff_id)).toMatchObject({ depart_id: elsewhere, staff_status: 53 })
})

// Each row gives the day he was first entered for and the days it is then changed to, in turn; the
// last one holds.
it.each<[string, string, string[]]>([
  ['was mistyped and put right', '2026-03-02', ['2026-05-02', '2026-03-02']],
  ['comes earlier than planned', '2026-03-20', ['2026-03-16']],
  ['is put off, and comes earlier after all', '2026-03-20', ['2026-04-01', '2026-03-16']],
])('moves somebody whose first day %s, and nothing else changes with that', async (_, entry_time, days) => {
  const { house, home, there, elsewhere, on, done } = open()
  const person = { real_name: '江晚晴', mobile: '13900000004', id_card_type: 4, entry_time }
  const probation = { employee_status: 52, probation_type: 72, to_formal_time: '2026-06-30' }
  const { staff_id } = await done('Staff/add', { ...person, ...probation, depart_id: home })
  house.to('2026-03-12')
  await done('StaffTurnRegular/handleInduction', { staff_id, depart_id: home, to_formal_time: '2026-05-20' })
  await done('Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id: elsewhere })
  const file = async () =>
    ((await house.as(5).get('desktop/hr.Staff/info', { type: 1, staff_id })).data as { info: object }).info
  for (const [at, entry_time] of days.entries()) {
    // Changes before the last also carry another day for becoming regular, 2 August. In the first
    // row that goes with 2 May, and 20 May comes back with 2 March.
    const to_formal_time = at < days.length - 1 ? '2026-08-02' : '2026-05-20'
    await done('Staff/modify', { ...(await file()), method: 2, staff_id, entry_time, to_formal_time })
  }
  house.to('2026-03-17')
  const move = { staff_id, abnormal_type: 81, date: '2026-03-18', change_department: there }
  await done('StaffAbnormalRecord/handleAbnormal', move)
  // The last three days were each his first day for a while in one of the rows. If something were
  // still dated there, it could bring him back to a former department.
  expect(on(staff_id, '2026-03-17', '2026-03-18', '2026-03-20', '2026-04-01', '2026-05-02')).toEqual([
    ...[elsewhere, there, there, there, there],
  ])
  house.to('2026-05-04')
  await done('StaffAbnormalRecord/handleAbnormal', { ...move, date: '2026-05-04', change_department: home })
  // 20 May is still ahead, so he must be on probation, with the last date given and not the one
  // from between.
  expect(await file()).toMatchObject({ depart_id: home, employee_status: 52, to_formal_time: '2026-05-20' })
})

it('has somebody where he began on all days since then, also when he did so earlier than was known', async () => {
  const { house, home, there, elsewhere, on, done } = open()
  const person = { real_name: '江晚晴', mobile: '13900000004', id_card_type: 4 }
  const { staff_id } = await done('Staff/add', { ...person, entry_time: '2026-03-09', depart_id: home })
  house.to('2026-03-12')
  const move = { staff_id, abnormal_type: 81, date: '2026-03-12', change_department: there }
  await done('StaffAbnormalRecord/handleAbnormal', move)
  // First a week back, then forth again: the department he began in follows his first day, while
  // the move of 12 March stays on its day.
  for (const [entry_date, then] of [
    ['2026-03-02', home],
    ['2026-03-09', undefined],
  ] as const) {
    house.people.changeStaff(staff_id, { entry_date })
    expect(on(staff_id, '2026-03-01', '2026-03-02', '2026-03-09', '2026-03-12')).toEqual([
      ...[undefined, then, home, there],
    ])
  }

  house.to('2026-03-13')
  house.people.leave(staff_id)
  house.to('2026-03-20')
  const back = { ...person, depart_id: elsewhere, employee_status1: 52, entry_time: '2026-03-20' }
  await done('StaffDimission/backToJob', { ...back, staff_id })
  // After a return the time he was gone is redated too: it ends on 15 March when he is back on the
  // 16th, and on the 19th again when that is changed to the 20th.
  for (const [entry_date, then] of [
    ['2026-03-16', elsewhere],
    ['2026-03-20', undefined],
  ] as const) {
    house.people.changeStaff(staff_id, { entry_date })
    expect(on(staff_id, '2026-03-12', '2026-03-13', '2026-03-16', '2026-03-20')).toEqual([
      ...[there, undefined, then, elsewhere],
    ])
  }
})

it('makes somebody regular who comes back on the day that goes along with his first one when he is put off', async () => {
  const { house, home, done } = open()
  const { people } = house
  const { staff_id, real_name, mobile } = people.staff(house.as(27).staff_id)!
  people.leave(staff_id)
  house.to('2026-03-13')
  const back = { real_name, mobile, depart_id: home, entry_time: '2026-03-20' }
  const probation = { employee_status1: 52, probation_type: 70, to_formal_time: '2026-04-20' }
  await done('StaffDimission/backToJob', { ...back, ...probation, staff_id })
  house.to('2026-03-20')
  await done('StaffTurnRegular/handleInduction', { staff_id, depart_id: home, to_formal_time: '2026-04-20' })
  const { data } = await house.as(5).get('desktop/hr.Staff/info', { type: 1, staff_id })
  const putOff = { method: 2, staff_id, entry_time: '2026-05-04', to_formal_time: '2026-06-04' }
  await done('Staff/modify', { ...(data as { info: object }).info, ...putOff })
  // The days must be passed in this order. 20 April goes by without effect, since the plan went
  // along to 4 June.
  const states = ['2026-04-20', '2026-06-04'].map((day) => {
    house.to(day)
    return people.staff(staff_id)!.staff_status
  })
  expect(states).toEqual([52, 53])
})
