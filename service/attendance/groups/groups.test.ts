/*
 * Checks who attends in which group, and by which hours, on days before, on and after a change.
 * Each test opens a house of its own, changes it through the desktop calls or directly through
 * people, shifts and turns, and then reads the outcome for single dates. An edit starts from the
 * form that the server gives for a group, so what a test doesn't mention goes back as it was
 * loaded. An effect_type of 1 counts from today and 2 from tomorrow, which is why many
 * expectations come in pairs of dates. Moving the clock between two steps is part of what is
 * tested, so their order matters.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../../testing.ts'
import { PunchStatus } from '../results/slots.ts'
import { scheduledDay } from './groups-plans.ts'

const call = (name: string) => `desktop/customer.CustomerAttendanceGroup/${name}`
/**
 * Fails at once on a refused call, so a later expectation isn't blamed for it. The data comes back
 * as never, which fits whatever shape the caller names, without a check.
 */
const ok = async (reply: ReturnType<TestPerson['get']>) => {
  const { code, msg, data } = await reply
  expect([code, msg]).toEqual([200, 'success'])
  return data as never
}

/** Someone who plans attendance, and what he sees of it. */
function open() {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { groups } = house.attendance
  const me = house.people.staff(personnel.staff_id)!
  interface Row {
    attendance_group_id: number
    attendance_group_name: string
    customer_attendance_group_personnel_count: number
  }
  const rows = async (): Promise<Row[]> =>
    ((await ok(personnel.get(call('list'), { type: 1 }))) as { data: Row[] }).data
  // The list is fetched anew for every lookup. After a renaming only the new name finds the group;
  // the old one gives undefined in spite of the exclamation mark.
  const row = async (name: string) => (await rows()).find((one) => one.attendance_group_name === name)!
  /** What the editor loads, as it sends it back. */
  async function form(name: string) {
    const { attendance_group_id } = await row(name)
    const { info, join_depart, join_personnel, no_join_personnel, head } = (await ok(
      personnel.get(call('edit'), { attendance_group_id }),
    )) as Record<'info' | 'join_depart' | 'join_personnel' | 'no_join_personnel' | 'head', object>
    // String joins an array of ids with commas, and makes an empty one ''. The lists replace
    // nothing in info unless they have the same name there, so not_in_child goes back as info
    // holds it.
    return {
      ...info,
      attendance_group_id,
      join_attendance_depart: String(join_depart),
      join_attendance_personnel: String(join_personnel),
      no_join_attendance_personnel: String(no_join_personnel),
      attendance_head: String(head),
    }
  }
  return {
    house,
    personnel,
    rows,
    row,
    counts: async () =>
      Object.fromEntries(
        (await rows()).map((one) => [
          one.attendance_group_name,
          one.customer_attendance_group_personnel_count,
        ]),
      ),
    form,
    /** The plan of a fixed week with another shift on some of its days. */
    async week(name: string, shift_setting_id: number, days = '12345') {
      const { attendance_value: plan } = (await form(name)) as unknown as {
        attendance_value: { weekday: { weekday: string }[] }
      }
      // The days are digits in one string: '3' changes Wednesday alone, and the others keep the
      // shift they had. The whole plan is returned, since an edit replaces attendance_value as one
      // field.
      const weekday = plan.weekday.map((day) =>
        days.includes(day.weekday) ? { ...day, shift_setting_id } : day,
      )
      return { attendance_value: { ...plan, weekday } }
    },
    // The default date is fixed and doesn't follow the clock: after house.to a test has to name
    // the date it means. Somebody who attends in no group gives undefined.
    groupOf: (ending: number, date = '2026-03-11') =>
      groups.plans(me).group(house.as(ending).staff_id, date)?.attendance_group_name,
    on: (ending: number, date: string) => groups.plans(me).on(house.as(ending).staff_id, date),
  }
}

/**
 * The house opens on 2026-03-11, a Wednesday. The weekday matters where plans of a week are
 * compared, so another date here would change the expected hours.
 */
const YESTERDAY = '2026-03-10'
const TODAY = '2026-03-11'
const TOMORROW = '2026-03-12'
const [HQ, SALES, SERVICE] = ['总部考勤组', '销售考勤组', '客服排班组']

it('lets everybody attend in one group at most, whoever takes him over, and from the day on that was said', async () => {
  const { house, personnel, counts, form, groupOf } = open()
  const id = (ending: number) => house.as(ending).staff_id
  const save = async (name: string, changes: object) =>
    ok(personnel.post(call('edit'), { ...(await form(name)), effect_type: 1, ...changes }))
  expect([3, 22, 26].map((ending) => groupOf(ending))).toEqual([HQ, SALES, SERVICE])
  const first = await counts()

  // A colleague from sales and one from headquarters, who is to come tomorrow.
  const { attendance_group_id: _, ...sales } = await form(SALES)
  const add = {
    ...sales,
    attendance_group_name: '新组',
    join_attendance_depart: '',
    attendance_value: '{"weekday":[]}',
  }
  // With the departments emptied and nobody named there is no one to attend, so save refuses
  // before it stores anything. The next call differs from this one just by naming 22.
  expect((await personnel.post(call('add'), add)).msg).toBe('请选择参与考勤人员')
  await ok(personnel.post(call('add'), { ...add, join_attendance_personnel: id(22) }))
  // 22 is a member already and stays so today, while 3 is to come tomorrow. Until then he is still
  // in HQ, though his move is stored.
  await save('新组', { join_attendance_personnel: `${id(22)},${id(3)}`, effect_type: 2 })
  expect([22, 3].map((ending) => groupOf(ending))).toEqual(['新组', HQ])
  expect([22, 3].map((ending) => groupOf(ending, TOMORROW))).toEqual(['新组', '新组'])
  // The list counts by the last membership, even one that begins tomorrow: 新组 has 2 and HQ has
  // lost one, although 3 changes over a day later.
  expect(await counts()).toEqual({ ...first, [HQ]: first[HQ]! - 1, [SALES]: first[SALES]! - 1, 新组: 2 })

  // Those who have lost him don't take him back by another change, nor does a change of the name move anybody.
  const before = await counts()
  for (const name of [HQ, SALES, SERVICE, '新组'])
    await save(name, { attendance_group_name: name, effect_type: 2 })
  await save('新组', { attendance_group_name: '另一组', effect_type: 2 })
  // toEqual takes a key that is undefined as absent, so this strikes the old name out of the
  // former counts.
  expect(await counts()).toEqual({ ...before, 新组: undefined, 另一组: 2 })
  // The list shows the new name at once, but a day shows the name that its rules had: 22 is in 新组
  // today and in 另一组 from tomorrow.
  expect([groupOf(22), groupOf(22, TOMORROW), groupOf(3)]).toEqual(['新组', '另一组', HQ])

  // He needn't come after all, and she is where she was.
  await save('另一组', {
    join_attendance_personnel: id(22),
    no_join_attendance_personnel: id(22),
    join_attendance_depart: '',
  })
  // 22 is both named and exempt, and the exemption wins, so she attends nowhere. 3 is no longer
  // named and falls back to HQ, the group he had before.
  expect([22, 3].map((ending) => groupOf(ending, TOMORROW))).toEqual([undefined, HQ])

  await ok(personnel.post(call('delete'), { attendance_group_id: (await form(SERVICE)).attendance_group_id }))
  // Deleting counts from today. Nothing came before SERVICE for 26, so she is in no group now,
  // while yesterday still answers with the group that is gone.
  expect([groupOf(26, '2026-03-10'), groupOf(26)]).toEqual([SERVICE, undefined])
})

it('lets newcomers of a department join its group, unless they attend by themselves or it takes in nobody', async () => {
  const { house, personnel, form, groupOf } = open()
  const { people } = house
  const id = (ending: number) => house.as(ending).staff_id
  const depart = (ending: number) => people.staff(id(ending))!.depart_id
  const move = (who: number, to: number) => people.changeStaff(id(who), { depart_id: depart(to) })

  move(3, 22)
  move(23, 4)
  // A move counts from the day it is made, so 3 is in SALES today and was in HQ the day before.
  expect([groupOf(3), groupOf(23), groupOf(3, '2026-03-10')]).toEqual([SALES, HQ, HQ])

  const sales = await form(SALES)
  // Three changes in one edit: 3 is left out although his department belongs here, 16 comes by
  // name from elsewhere, and no department brings newcomers any more.
  const change = {
    ...sales,
    not_in_child: id(3),
    join_attendance_personnel: id(16),
    auto_join_depart_ids: '',
    effect_type: 1,
  }
  await ok(personnel.post(call('edit'), change))
  expect([groupOf(3), groupOf(16)]).toEqual([undefined, SALES])
  // Another desk in the same place changes nothing, and sales doesn't take in newcomers any more.
  move(3, 24)
  move(16, 26)
  move(12, 22)
  // 3 stays left out, 16 stays because he was named himself and not brought by a department, and
  // 12 finds a department whose group has stopped taking in newcomers.
  expect([groupOf(3), groupOf(16), groupOf(12)]).toEqual([undefined, SALES, undefined])
  const belongs = async (ending: number) =>
    ((await ok(house.as(ending).get('desktop/staff.MyInfo/GetMyinfo'))) as { is_attendance_group: number })
      .is_attendance_group
  // What people see about themselves has to agree with the plans: 0 for 3, who is in no group, and
  // 1 for 16.
  expect([await belongs(3), await belongs(16)]).toEqual([0, 1])
})

it('lets who has no department yet attend where the company itself does, also when he comes back', async () => {
  const { house, personnel, form, groupOf } = open()
  const { people, service } = house
  const { staff_account_id } = house.as(7)
  const join = () => service.transact(() => people.join(staff_account_id, 1001, service.clock.today()))
  const staff_id = join()
  people.changeAccount(staff_account_id, { customer_id: 1001 })
  expect(groupOf(7)).toBe(HQ)
  const saved = await form(HQ)
  // The group now takes newcomers from just the departments it has. Somebody without a department
  // must not fall out of it by that.
  const again = { auto_join_depart_ids: saved.join_attendance_depart, effect_type: 1 }
  await ok(personnel.post(call('edit'), { ...saved, ...again }))
  expect(groupOf(7)).toBe(HQ)

  people.leave(staff_id)
  house.to(TOMORROW)
  // He gets his former staff_id again, so memberships from before he left are under the same
  // number. Coming back must still put him into HQ from the new day on.
  expect(join()).toBe(staff_id)
  people.changeAccount(staff_account_id, { customer_id: 1001 })
  expect(groupOf(7, TOMORROW)).toBe(HQ)
  // Once he has a department, its group takes him over from the one he had for want of any.
  people.changeStaff(staff_id, { depart_id: people.staff(house.as(22).staff_id)!.depart_id })
  expect(groupOf(7, TOMORROW)).toBe(SALES)
})

it('has who was moved as of a past day attend there since then, also when he is moved back', async () => {
  const { house, personnel, groupOf } = open()
  const [mover, colleague] = [3, 22].map((ending) => house.people.staff(house.as(ending).staff_id)!)
  const groupsAfter = async (change_department: number, date: string) => {
    const move = { staff_id: mover!.staff_id, abnormal_type: 81, change_department, date }
    const { code } = await personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', move)
    expect(code).toBe(200)
    // The four days lie before the first move, on its date, on the date of the way back, and
    // today, so each border is seen from both sides.
    return ['2026-03-04', '2026-03-05', '2026-03-09', TODAY].map((day) => groupOf(3, day))
  }
  expect(await groupsAfter(colleague!.depart_id, '2026-03-05')).toEqual([HQ, SALES, SALES, SALES])
  // This sends the department he had at the start, so it relies on mover holding what was read
  // before the first move. The days from 2026-03-05 until 2026-03-09 stay with SALES.
  expect(await groupsAfter(mover!.depart_id, '2026-03-09')).toEqual([HQ, SALES, HQ, HQ])
})

it('lets people attend where they did before once a group lets them go, or is deleted', async () => {
  const { house, personnel, form, groupOf, row } = open()
  const { people, service } = house
  const id = (ending: number) => house.as(ending).staff_id
  const save = async (name: string, changes: object) =>
    ok(personnel.post(call('edit'), { ...(await form(name)), effect_type: 1, ...changes }))
  // Always the same five people in the same order, so two results can be compared as a whole. An
  // undefined date takes the default of groupOf, which is 2026-03-11 whatever the clock says.
  const groups = (date?: string) => [3, 22, 26, 16, 7].map((ending) => groupOf(ending, date))
  // He begins today; she was left out where she works, and another one needn't attend at all.
  const newcomer = service.transact(() => people.join(house.as(7).staff_account_id, 1001, TODAY))
  people.changeAccount(house.as(7).staff_account_id, { customer_id: 1001 })
  await save(SERVICE, { not_in_child: id(26) })
  const hq = await form(HQ)
  await save(HQ, { no_join_attendance_personnel: id(16), auto_join_depart_ids: hq.join_attendance_depart })
  const before = groups()
  // The starting point covers the kinds of place to go back to: a group by department, a group for
  // somebody without one, left out (26) and exempt (16).
  expect(before).toEqual([HQ, SALES, undefined, undefined, HQ])

  const { attendance_group_id: _, ...sales } = await form(SALES)
  const members = [id(3), id(22), id(26), id(16), newcomer].join()
  const add = {
    ...sales,
    attendance_group_name: '新组',
    join_attendance_depart: '',
    join_attendance_personnel: members,
    auto_join_depart_ids: '',
  }
  const remove = async (name: string) =>
    ok(personnel.post(call('delete'), { attendance_group_id: (await row(name)).attendance_group_id }))
  await ok(personnel.post(call('add'), add))
  await ok(personnel.post(call('add'), { ...add, attendance_group_name: '另一组' }))
  // Both new groups name all five. The later one takes them from the earlier, so each of them now
  // has two former places, one upon the other.
  expect(new Set(groups())).toEqual(new Set(['另一组']))
  await remove('另一组')
  // Deleting the upper group leads back to the one beneath, not straight to where people were at
  // first.
  expect(new Set(groups())).toEqual(new Set(['新组']))
  await save('新组', { join_attendance_personnel: id(4) })
  // Naming only 4 lets the five go. Those who attended nowhere must get that back too, and not be
  // brought in by their department.
  expect(groups()).toEqual(before)
  expect((await ok(house.as(3).get('desktop/staff.MyInfo/GetMyinfo'))) as object).toMatchObject({
    is_attendance_group: 1,
  })

  // Those whom the departments of a group don't bring there were left out before it took one of them in.
  const { not_in_child } = (await form(HQ)) as unknown as { not_in_child: string }
  expect(not_in_child).toContain(String(id(22)))
  // Two ways to bring 22 into HQ: by name, or by no longer leaving her out. After either, undoing
  // it has to lead back to SALES and not to nowhere.
  for (const taken of [
    { join_attendance_personnel: id(22) },
    { not_in_child: not_in_child.replace(String(id(22)), '') },
  ]) {
    await save(HQ, taken)
    expect(groupOf(22)).toBe(HQ)
    await save(HQ, { not_in_child, join_attendance_personnel: '' })
    expect(groups()).toEqual(before)
  }

  // The same with a whole department, on a later day.
  house.to(TOMORROW)
  const depart = String(people.staff(id(22))!.depart_id)
  await save('新组', { join_attendance_personnel: members, join_attendance_depart: depart })
  // Days pass before the deletion, so it counts from 2026-03-16. The days from 2026-03-12 until
  // then were really spent in 新组 and must stay there.
  house.to('2026-03-16')
  await remove('新组')
  expect([groups(TODAY), groups('2026-03-16')]).toEqual([before, before])
  expect(new Set(groups(TOMORROW))).toEqual(new Set(['新组']))
})

it('says whom a department brings, and who attends elsewhere', async () => {
  const { house, personnel, row } = open()
  const id = (ending: number) => house.as(ending).staff_id
  const departs = ['市场销售部', '研发中心'].map(
    (name) =>
      house.people
        .departments(house.people.staff(id(5))!.customer_id)
        .find((one) => one.depart_name === name)!.depart_id,
  )
  const { attendance_group_id } = await row(SALES)
  // Each department is reduced to three numbers: how many the group has, how many it doesn't, and
  // the state of joining by itself.
  const rows = async (input: object) =>
    (
      (await ok(personnel.get(call('staffNotAttendList'), input))) as {
        in_child: number[]
        not_in_child: number[]
        auto_join_state: number
      }[]
    ).map((one) => [one.in_child.length, one.not_in_child.length, one.auto_join_state])
  // Of its own department all, of another nobody yet.
  expect(await rows({ attendance_group_id, join_attendance_depart: departs.join() })).toEqual([
    [5, 0, 1],
    [0, 9, 1],
  ])
  const others = await ok(
    personnel.get(call('otherAttendanceGroups'), { attendance_group_id, staff_id: [22, 3].map(id).join() }),
  )
  // 22 is asked about too but missing here, because she is in the very group that asks. Only 3
  // attends elsewhere.
  expect(others).toMatchObject({
    depart_list: [],
    staff_list: [{ staff_id: id(3), attendance_group_name: HQ }],
  })
})

it('knows what everybody has to do on a day', () => {
  const { house, on } = open()
  // Times are minutes since midnight: 540 to 720 is 09:00 to 12:00 and 780 to 1080 is 13:00 to
  // 18:00, so 180 + 300 makes 480 minutes.
  expect(on(3, TODAY)).toMatchObject({
    work: [
      [540, 720],
      [780, 1080],
    ],
    minutes: 480,
    days: 1,
  })
  const turns = [25, 26, 27].map((ending) => on(ending, TODAY).shift?.shift_name)
  // Comparing sets leaves open who has which shift, but the three have to differ.
  expect(new Set(turns)).toEqual(new Set(['早班', '中班', '晚班']))
  expect(on(26, '2026-03-14').work).toEqual([])
  expect(house.service.clock.today()).toBe(TODAY)
})

it('leaves today and the days before as they were when a shift changes', () => {
  const { house, on } = open()
  const me = { customer_id: 1001, staff_id: 0 }
  const { shifts } = house.attendance
  const { shift_setting_id, values } = shifts.all(me).find((one) => one.is_default)!
  // Starts from the values read at the beginning, so a second change replaces the first and
  // doesn't build on it.
  const begin = (work_time: string) =>
    shifts.change(me, { shift_setting_id, values: values.map((one) => ({ ...one, work_time })) })
  const begins = (...dates: string[]) => dates.map((date) => on(3, date).work[0]![0] / 60)

  begin('08:00')
  begin('08:30')
  // Both changes are made today and count from tomorrow, where the later one wins: 08:30 is 510 /
  // 60 = 8.5. Today keeps 9.
  expect(begins(TODAY, TOMORROW)).toEqual([9, 8.5])
  house.to(TOMORROW)
  begin('10:00')
  // The change made on the 12th counts from the 13th, so three days in a row now have three
  // different beginnings.
  expect(begins(TODAY, TOMORROW, '2026-03-13')).toEqual([9, 8.5, 10])
})

it('lets people come later at once when their shift allows that, and only from tomorrow on work other hours', async () => {
  const { house, on } = open()
  const me = { customer_id: 1001, staff_id: 0 }
  const { shifts } = house.attendance
  const { shift_setting_id, values } = shifts.all(me).find((one) => one.is_default)!
  const staff = house.people.staff(house.as(3).staff_id)!
  const { clockings } = house.results
  const came = () =>
    [YESTERDAY, TODAY].map((date) => house.results.of(me)(staff).between(date, date)[0]!.slots[0]!.status)
  house.service.clock.set(Date.parse(`${TODAY}T10:00:00`))
  for (const date of [YESTERDAY, TODAY]) {
    clockings.replacePlayed(staff.staff_id, `${date} 05:00:00`, `${date} 12:00:00`)
    // Forty minutes after the beginning at 09:00: too late with 30 minutes of grace, in time with
    // 45. The clock stands at 10:00, so today's clocking isn't in the future.
    clockings.add({ staff_id: staff.staff_id, time: `${date} 09:40:00` })
  }
  const change = (changes: object) => {
    shifts.change(me, { shift_setting_id, ...changes })
    return came()
  }
  const { late, normal } = PunchStatus
  expect(came()).toEqual([late, late])
  expect(change({ relaxed_open: 1, clock_relax_on_m: 30 })).toEqual([late, late])
  const later = values.map((one) => ({ ...one, work_time: '10:00' }))
  // relaxed_open isn't sent again, so this relies on a change keeping what it isn't given. The
  // grace of 45 minutes counts today at once, yesterday stays late, and the beginning at 10:00
  // waits until tomorrow.
  expect(change({ values: later, clock_relax_on_m: 45 })).toEqual([late, normal])
  expect([TODAY, TOMORROW].map((date) => on(3, date).work[0]![0] / 60)).toEqual([9, 10])
  // Who has relied on it isn't late after all.
  expect(change({ relaxed_open: 0 })).toEqual([late, normal])
  house.to(TOMORROW)
  // The next day must not judge it anew: what was granted for the 11th holds although the shift no
  // longer allows it.
  expect(came()).toEqual([late, normal])
})

it.each([
  ['while they are still at work', '03:00', PunchStatus.normal],
  ['once the night is over', '06:30', PunchStatus.early],
])('lets people leave a night shift earlier when it allows that %s', (_, time, left) => {
  const { house } = open()
  const me = { customer_id: 1001, staff_id: 0 }
  const { shifts, turns } = house.attendance
  const [evening] = shifts.all(me).filter(({ is_default }) => !is_default)
  // The closing time lies on the next day, so the night of 2026-03-10 ends at 06:00 on the 11th.
  const night = { work_time: '22:00', closing_type: 2, closing_time: '06:00' } as const
  const values = evening!.values.map((one) => ({ ...one, ...night }))
  const { shift_setting_id } = shifts.add(me, { ...evening!, values })
  const staff = house.people.staff(house.as(26).staff_id)!
  // Dates all shifts back to January, so the one just added isn't newer than the night it is
  // planned for.
  house.service.db.exec(`UPDATE shift_settings SET create_time = '2026-01-01 00:00:00'`)
  turns.plan(staff.staff_id, YESTERDAY, scheduledDay(shift_setting_id))
  const { clockings } = house.results
  clockings.replacePlayed(staff.staff_id, `${YESTERDAY} 12:00:00`, `${TODAY} 12:00:00`)
  for (const moment of [`${YESTERDAY} 21:55:00`, `${TODAY} 02:30:00`])
    clockings.add({ staff_id: staff.staff_id, time: moment })
  house.service.clock.set(Date.parse(`${TODAY}T${time}:00`))
  // Four hours before 06:00 is 02:00, so leaving at 02:30 is allowed if the change still reaches
  // this night. At 03:00 the night is running and it does; at 06:30 it is over and the early
  // leaving stands.
  shifts.change(me, { shift_setting_id, relaxed_open: 1, clock_relax_off_h: 4 })
  // Both cases are read at the same later time, so they differ just by when the change was made.
  house.service.clock.set(Date.parse(`${TODAY}T10:00:00`))
  const [day] = house.results.of(me)(staff).between(YESTERDAY, YESTERDAY)
  expect(day!.slots.map(({ status }) => status)).toEqual([PunchStatus.normal, left])
})

it('puts a new shift right at once, until somebody may have come by it', () => {
  const { house, on } = open()
  const me = { customer_id: 1001, staff_id: 0 }
  const { shifts, turns } = house.attendance
  const usual = shifts.all(me).find((one) => one.is_default)!
  const timed = (work_time: string) => usual.values.map((one) => ({ ...one, work_time }))
  const { shift_setting_id } = shifts.add(me, {
    ...{ ...usual, shift_name: '临时班', is_default: 0, open_rest_time: 0 },
    values: timed('11:00'),
  })
  turns.plan(house.as(26).staff_id, TODAY, scheduledDay(shift_setting_id))
  const change = (work_time: string) => {
    shifts.change(me, { shift_setting_id, values: timed(work_time) })
    return on(26, TODAY).work[0]![0] / 60
  }
  // Elements are evaluated from left to right, so each change is read before the next is made.
  // Both reach today, unlike changes to a shift that has been worked.
  expect([change('08:00'), change('12:00')]).toEqual([8, 12])
  house.service.clock.set(Date.parse(`${TODAY}T12:30:00`))
  // At 12:30 the shift that began at 12:00 may have been worked, so today keeps 12 and the change
  // to 13:00 has to wait. Tomorrow she still has some shift.
  expect([change('13:00'), on(26, TOMORROW).shift]).toEqual([12, expect.anything()])
})

it('changes now what was changed now, and tomorrow what was to change then', async () => {
  const { house, personnel, form, week, on, groupOf } = open()
  // save and begin's expectations use the current name, so it has to be set anew right after the
  // group is renamed.
  let name = HQ
  const shifts = house.attendance.shifts.all(house.people.staff(personnel.staff_id)!)
  const id = (name: string) => shifts.find((one) => one.shift_name === name)!.shift_setting_id
  const save = async (effect_type: 1 | 2, changes: object) =>
    ok(personnel.post(call('edit'), { ...(await form(name)), effect_type, ...changes }))
  /** On this Wednesday and Thursday, and a week later. */
  const begin = () =>
    [TODAY, '2026-03-12', '2026-03-18', '2026-03-19'].map((date) => on(3, date).work[0]![0] / 60)

  await save(2, await week(name, id('早班'), '3'))
  // Just Wednesday changes, and from tomorrow: this Wednesday keeps 9, the one a week later has 8,
  // and both Thursdays stay at 9.
  expect(begin()).toEqual([9, 9, 8, 9])
  await save(2, { join_attendance_personnel: house.as(22).staff_id })
  await save(1, { attendance_group_name: '总部' })
  name = '总部'
  expect([groupOf(3), begin()]).toEqual([name, [9, 9, 8, 9]])
  // Renaming at once must not pull forward what is waiting: 22 still comes tomorrow, and
  // Wednesday's other shift still starts next week.
  expect([groupOf(22), groupOf(22, TOMORROW)]).toEqual([SALES, name])
  // Another day of the same week, and then the one that was to wait.
  await save(1, await week(name, id('中班'), '4'))
  // The form sent here holds the waiting Wednesday as well, but compared with what was stored only
  // Thursday is different. So Thursday turns to 12 now, and today stays at 9.
  expect(begin()).toEqual([9, 12, 8, 12])
  await save(1, await week(name, id('晚班'), '3'))
  // Wednesday itself is changed now, so this replaces what was waiting for it: 16 today and a week
  // later.
  expect(begin()).toEqual([16, 12, 16, 12])

  // Who saves it once more wants at once what was to wait.
  await save(2, await week(name, id('早班')))
  expect(begin()).toEqual([16, 8, 8, 8])
  const staff = { join_attendance_personnel: house.as(22).staff_id }
  await save(1, staff)
  // Nothing in this edit differs from what is stored, and that is what brings the waiting changes
  // forward: 22 comes today, and today begins at 8 instead of 16.
  expect([groupOf(22), begin()]).toEqual([name, [8, 8, 8, 8]])
})

it('measures days that are over by what is said of their dates afterwards, and else as they were', async () => {
  const { house, personnel, form, week, on } = open()
  const me = house.people.staff(personnel.staff_id)!
  const staff = house.people.staff(house.as(3).staff_id)!
  const { shift_setting_id } = house.attendance.shifts.all(me).find((one) => one.shift_name === '早班')!
  const [SUNDAY, MONDAY] = ['2026-03-08', '2026-03-09']
  const save = async (effect_type: 1 | 2, lists: object, plan?: object) => {
    const saved = await form(HQ)
    // Later spreads win: a plan given here replaces the week that was loaded, and the lists of
    // single dates are then laid over it.
    const { attendance_value } = { ...saved, ...plan } as never as { attendance_value: object }
    await ok(
      personnel.post(call('edit'), {
        ...{ ...saved, effect_type },
        attendance_value: { ...attendance_value, ...lists },
      }),
    )
  }
  /** When people begin, if they have to come. */
  const begin = (...dates: string[]) => dates.map((date) => on(3, date).work[0]?.[0])
  // 540 is 09:00 and 480 is 08:00, in minutes since midnight; undefined stands for a day without
  // work.
  const [free, usual, early] = [undefined, 540, 480]
  // She has forgotten all of Tuesday.
  house.results.clockings.replacePlayed(staff.staff_id, `${YESTERDAY} 05:00:00`, `${TODAY} 05:00:00`)
  const yesterday = (who = staff) => house.results.of(me)(who).between(YESTERDAY, YESTERDAY)[0]!.texts
  expect([yesterday(), begin(SUNDAY, MONDAY, YESTERDAY)]).toEqual([['旷工'], [free, usual, usual]])

  const other = house.people.staff(house.as(4).staff_id)!
  const before = yesterday(other)
  const no_must_punch_date = [{ date: MONDAY }, { date: YESTERDAY }]
  const must_punch_date = [{ date: SUNDAY, shift_setting_id }]
  await save(1, { no_must_punch_date, must_punch_date }, await week(HQ, shift_setting_id))
  // Dates named afterwards change days that are over: Tuesday is no absence any more, and Sunday
  // has a shift. The new week counts from today.
  expect([yesterday(), begin(SUNDAY, MONDAY, YESTERDAY, TODAY)]).toEqual([[], [early, free, free, early]])
  // That was a slip: others have come as on any other day.
  await save(1, { no_must_punch_date: [], must_punch_date })
  // Taken off the list, Monday and Tuesday go back to 09:00, the week that held then, and not to
  // the 08:00 of the week saved since.
  expect([yesterday(other), begin(SUNDAY, MONDAY, YESTERDAY)]).toEqual([before, [early, usual, usual]])

  // What was free when it came stays so when somebody tidies the list.
  await save(1, { no_must_punch_date: [{ date: TOMORROW }], must_punch_date })
  house.to('2026-03-16')
  await save(1, { no_must_punch_date: [], must_punch_date: [] })
  // Sunday was named after it had passed, so taking it back makes it free again. The 12th was
  // named beforehand and was free when it came, so clearing the list later doesn't touch it.
  expect(begin(SUNDAY, TODAY, TOMORROW)).toEqual([free, early, free])
})

it('keeps a shift while anybody works it, and what it was for whoever gets it back', async () => {
  const { house, personnel, form, week, on } = open()
  const { shifts, turns } = house.attendance
  const me = house.people.staff(personnel.staff_id)!
  const [usual, early] = ['标准班', '早班'].map((name) =>
    shifts.all(me).find((one) => one.shift_name === name)!,
  )
  const { shift_setting_id } = shifts.add(me, { ...usual!, shift_name: '临时班', is_default: 0 })
  const remove = () => personnel.post('desktop/customer.customer_shift_setting/delete', { shift_setting_id })
  const work = async (effect_type: 1 | 2, id: number) =>
    ok(personnel.post(call('edit'), { ...(await form(HQ)), effect_type, ...(await week(HQ, id)) }))
  await work(1, shift_setting_id)
  expect((await remove()).msg).toBe('该班次正在被“总部考勤组”使用，无法删除')
  await work(2, early!.shift_setting_id)
  // The plan from tomorrow no longer has the shift, but today still does. Deleting is refused with
  // a message of its own until the day is over.
  expect((await remove()).msg).toBe('“总部考勤组”今天仍在使用该班次，请明天再删除')

  // Somebody else was to work it, and asked for another.
  const other = house.people.staff(house.as(26).staff_id)!
  const day = '2026-03-17'
  turns.plan(other.staff_id, day, scheduledDay(shift_setting_id))
  // The 7 is the key of this change: changeBack names it again to undo the same one.
  house.service.transact(() => turns.carryOut(7, turns.toShift(other, day, early!.shift_setting_id)))
  house.to(TOMORROW)
  // Nobody is planned for the shift now: HQ has left it, and 26 has exchanged it for 早班 on the
  // 17th.
  expect((await remove()).code).toBe(200)
  // The deleted shift still has to be found for days on which it was worked.
  expect([TODAY, TOMORROW].map((date) => on(3, date).shift?.shift_name)).toEqual(['临时班', '早班'])
  house.service.transact(() => turns.changeBack(7))
  // Undoing the exchange gives 26 the deleted shift again, with its name and its 480 minutes, so
  // deleting must not lose what the shift was.
  expect(on(26, day)).toMatchObject({ minutes: 480, shift: { shift_name: '临时班' } })
})
