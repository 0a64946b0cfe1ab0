/*
 * Moves a test house through days of March 2026 and checks that punches and slots still fit when
 * employment, groups, shifts or absences change, often after the hours they concern. A test sets
 * the clock, lets the jobs catch up, makes its change by a request or directly, and reads the days
 * again through results. The order of these steps is what is tested: a change made before the
 * clock moves is known in time, the same change made after it is late. No test shares its house
 * with another.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { openHouse } from '../house.ts'
import { modules } from '../modules.ts'
import { openTestHouse } from '../testing.ts'
import { AttendanceType, scheduledDay } from './groups/groups-plans.ts'
import { PUNCH_STATUS_NAMES } from './results/slots.ts'

/**
 * A Friday, so a day without punches here comes from leaving and not from the weekend.
 */
const LEFT = '2026-03-13'
const BEGAN = '2026-03-16'
/**
 * The last day that is compared. The house goes on to the day after it, so that this one is over
 * as well.
 */
const LAST = 19

/** Somebody leaves and somebody begins while the month goes on; this is what attendance knows of both. */
async function live(writtenOn: number, daysOn: number[], firstThought = BEGAN) {
  // Each run has a house of its own, so the ways of getting to the same end can be compared.
  const house = openTestHouse()
  const me = house.as(5)
  const leaver = house.as(4).staff_id
  const { depart_id } = house.people.staff(leaver)!
  // Days that aren't in daysOn are jumped over in one step, as if the service had been off. With
  // none given the clock goes from the 11th straight to the 20th.
  for (const day of [11, ...daysOn, LAST + 1]) {
    house.to(`2026-03-${day}`)
    // Both changes are written down once, on a day that the loop comes to; for another day there
    // would be no newcomer to look up below.
    if (day !== writtenOn) continue
    const offer = { real_name: '江晚晴', mobile: '13911112222', expect_entry_date: BEGAN }
    const { data } = await me.post('desktop/hr.StaffEmployee/add', offer)
    // The first day may be entered wrong here; it is put right after the loop.
    const entry = { ...(data as { staff_employee_id: number }), entry_time: firstThought, depart_id }
    const begun = await me.post('desktop/hr.StaffEmployee/induction', entry)
    const dimission = {
      ...{ staff_id: leaver, expect_dimission_date: LEFT, dimission_reason: 241 },
      ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
    }
    const left = await me.post('desktop/hr.StaffDimission/handleDimission', dimission)
    expect([begun.code, left.code]).toEqual([200, 200])
  }
  const account = house.people.accountByMobile('13911112222')!
  const newcomer = house.people.staffOf(account.staff_account_id, 1001)!.staff_id
  // This comes when the clock is already at the 20th. A first thought of the 12th then has four
  // days too many, the 12th to the 15th, and one of the 20th lacks the 16th to the 19th. Where the
  // date was right from the start, nothing may change.
  house.service.transact(() => house.people.changeStaff(newcomer, { entry_date: BEGAN }))
  // Only what can be compared between houses is kept. The staff is read again, since the entry
  // date has just changed.
  const known = [leaver, newcomer].map((staff_id) => {
    const staff = house.people.staff(staff_id)!
    return house.results
      .of(staff)(staff)
      .between('2026-03-11', `2026-03-${LAST}`)
      .map(({ date, why, texts, punches }) => ({
        date,
        why,
        texts,
        punches: punches.map(({ time }) => time),
      }))
  })
  house.close()
  return known
}

it('counts who leaves and who begins from that day, also when the service was off or it was written down late', async () => {
  // The plain way, with the clock stopping on each day, is the measure for the other runs.
  const [leaver, newcomer] = await live(11, [12, 13, 14, 15, 16, 17, 18, 19])
  const attended = (days: typeof leaver) =>
    days!.filter(({ punches }) => punches.length).map(({ date }) => date)
  // The day of leaving itself is no longer attended, while the first day of the newcomer is.
  expect(attended(leaver)).toEqual(['2026-03-11', '2026-03-12'])
  expect(attended(newcomer)).toEqual(['2026-03-16', '2026-03-17', '2026-03-18', '2026-03-19'])

  // Written down in time, but then the service is off until the 20th.
  expect(await live(11, [])).toEqual([leaver, newcomer])
  // Written down only on the 20th, when all the days that are compared have passed.
  expect(await live(LAST + 1, [])).toEqual([leaver, newcomer])
  // A first day that was wrong is put right.
  for (const thought of ['2026-03-12', `2026-03-${LAST + 1}`])
    expect(await live(LAST + 1, [], thought)).toEqual([leaver, newcomer])
})

it('blames nobody for punches that were due before he was entered, or came to another group', async () => {
  const house = openTestHouse()
  const { groups, shifts } = house.attendance
  // Between the beginning of work and its end: what was due in the morning is past, what is due in
  // the evening is still to come.
  house.service.clock.set(Date.parse('2026-03-12T10:36:00'))
  const colleague = house.people.staff(house.as(4).staff_id)!
  const known = {
    real_name: '江晚晴',
    mobile: '13911112222',
    id_card_type: 4,
    depart_id: colleague.depart_id,
  }
  const { data } = await house.as(5).post('desktop/hr.Staff/add', known)
  const newcomer = house.people.staff((data as { staff_id: number }).staff_id)!

  // The id is left out of the copy, so that this is saved as another group beside the old one.
  const { attendance_group_id: _, ...group } = groups
    .plans(colleague)
    .group(colleague.staff_id, '2026-03-12')!
  const { shift_setting_id } = shifts.all(colleague).find(({ shift_name }) => shift_name === '早班')!
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: String(day), check: '1', shift_setting_id }))
  // No department joins the group, so only the colleague named below comes to it and the newcomer
  // keeps the usual hours.
  const early = { ...group, attendance_value: { weekday }, join_attendance_depart: [] }
  groups.save(colleague, early, { staff: [colleague.staff_id], leftOut: [] })

  // Both days that are read are over by then.
  house.to('2026-03-14')
  const slotsOf = (staff: typeof newcomer) =>
    house.results
      .of(staff)(staff)
      .between('2026-03-12', '2026-03-13')
      .map(({ slots }) => slots.map(({ due }) => due.slice(11)))
  // He was entered at 10:36, so 9:00 of that day isn't asked of him, but 18:00 is. The next day
  // has both.
  expect(slotsOf(newcomer)).toEqual([['18:00'], ['09:00', '18:00']])
  // The same for the colleague: 8:00 of his new shift had passed when he came to the group, and
  // 9:00 of the old one is gone with it.
  expect(slotsOf(colleague)).toEqual([['16:00'], ['08:00', '16:00']])
  house.close()
})

it('knows of somebody who began years ago what he has punched since anybody did', async () => {
  const house = openTestHouse()
  const { depart_id } = house.people.staff(house.as(4).staff_id)!
  const known = { real_name: '江晚晴', mobile: '13911112222', id_card_type: 4, entry_time: '2012-05-07' }
  const { data } = await house.as(5).post('desktop/hr.Staff/add', { ...known, depart_id })
  const staff = house.people.staff((data as { staff_id: number }).staff_id)!
  // Monday to Friday of the week before, so the days lie before he was entered.
  const days = house.results.of(staff)(staff).between('2026-03-02', '2026-03-06')
  // At least four of the five days must have punches.
  expect(days.filter(({ punches }) => punches.length).length).toBeGreaterThan(3)
  house.close()
})

it('takes back what people punched while the clock was ahead, and goes on', () => {
  const house = openTestHouse()
  const { clock, db } = house.service
  // Times are compared as text. A bare date sorts before every time on that day, so '2026-03-13'
  // as the end leaves out the 13th, and '2026-04' takes in all the rest of March.
  const punches = (from: string, until: string) =>
    db.prepare('SELECT count(*) FROM clockings WHERE time BETWEEN ? AND ?').pluck().get(from, until)
  // Kept to set the clock back to it after ten days or so of punches.
  const now = clock.now()
  house.to('2026-03-21')
  clock.set(now)
  // Setting the clock doesn't run the jobs, so they have to be run here before the punches are
  // counted.
  house.jobs.catchUp()
  expect(punches('2026-03-12', '2026-04')).toBe(0)
  house.to('2026-03-13')
  // The days that were taken back are punched again once they really come.
  expect(punches('2026-03-12', '2026-03-13')).toBeGreaterThan(0)
  house.close()
})

it('begins without a reminder that is still to come, however early in the day', () => {
  // Months count from 0 here, so this is 11 March at 7:00. The time must be faked before the house
  // is opened.
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 7) })
  // Registered at once, so that the real time comes back even if something below fails.
  onTestFinished(() => void vi.useRealTimers())
  const house = openHouse()
  modules.forEach((module) => module(house))
  // There has to be at least one notice, since max() of an empty table is null and no number.
  const newest = house.service.db.prepare<[], number>('SELECT max(time) FROM notices').pluck().get()!
  expect(newest).toBeLessThanOrEqual(house.service.clock.seconds())
})

it('punches nothing more for somebody whose day has become free', () => {
  const house = openTestHouse()
  const { attendance, results, service, jobs } = house
  const me = house.people.staff(house.as(27).staff_id)!
  const early = attendance.shifts.all(me).find((shift) => shift.shift_name === '早班')!
  // Gives the punches of the 12th as they are when the jobs have caught up to that hour.
  const at = (time: string) => {
    service.clock.set(Date.parse(`2026-03-12T${time}:00`))
    jobs.catchUp()
    return results.of(me)(me).between('2026-03-12', '2026-03-12')[0]!.punches
  }
  attendance.turns.plan(me.staff_id, '2026-03-12', scheduledDay(early.shift_setting_id))
  // The early shift runs from 8:00 to 16:00, so at 9:00 he has come and not yet left.
  const came = at('09:00')
  expect(came).toHaveLength(1)
  // Planned without a shift, the day is free from now on.
  attendance.turns.plan(me.staff_id, '2026-03-12', scheduledDay())
  // No leaving is added at 16:00, and the punch of the morning stays as it was.
  expect(at('17:00')).toEqual(came)
  house.close()
})

it('has people come and go as was granted, also when that was later than the hour at which it begins', async () => {
  const house = openTestHouse()
  const [applicant, head] = [house.as(3), house.as(2)]
  const me = house.people.staff(applicant.staff_id)!
  // The jobs run right after the clock is set, so people have punched up to that minute when it
  // returns.
  const to = (time: string) => {
    house.service.clock.set(Date.parse(`2026-03-${time}:00`))
    house.jobs.catchUp()
  }
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  // The same step agrees to a request and to its being taken back.
  const decide = (form: unknown) => head.post(call('approvalAction'), { ...(form as object), type: 1 })
  async function out(from: string, until: string) {
    const form = { start_time: `2026-03-${from}`, end_time: `2026-03-${until}`, remarks: '拜访客户' }
    const { data } = await applicant.post(call('sendOutApproval'), form)
    expect((await decide(data)).code).toBe(200)
    // Handed back so that the same request can be revoked later.
    return data as object
  }
  /** He hasn't been away after all. */
  async function takeBack(request: object) {
    // Revoking alone isn't enough: the head has to agree to that, too.
    await applicant.post(call('revoke'), { ...request, remarks: '行程取消' })
    expect((await decide(request)).code).toBe(200)
  }
  // One text for each slot, its due time and then the name of its status, as in '09:00正常'.
  const day = (date: number) =>
    house.results
      .of(me)(me)
      .between(`2026-03-${date}`, `2026-03-${date}`)
      .flatMap(({ slots }) => slots.map((slot) => slot.due.slice(11) + PUNCH_STATUS_NAMES[slot.status]))

  // Counted apart from the slots, because a punch that belongs to no slot wouldn't show there.
  const punches = (date: number) =>
    house.results.of(me)(me).between(`2026-03-${date}`, `2026-03-${date}`)[0]!.punches.length

  // At 15:40 the absence that he asks for has already begun, 40 minutes earlier.
  to('12T15:40')
  const afternoon = await out('12 15:00', '12 18:00')
  to('13T10:30')
  // He left at 15:00, though this was granted only after that.
  expect(day(12)).toEqual(['09:00正常', '15:00正常'])
  await takeBack(afternoon)
  // Without the absence he stayed until 18:00, and that punch has to be there although the day is
  // over.
  expect(day(12)).toEqual(['09:00正常', '18:00正常'])
  // The one of 15:00 is gone: coming and leaving are all there is.
  expect(punches(12)).toBe(2)
  const all = await out('12 09:00', '12 18:00')
  // Away for the whole shift, he has nothing to punch, and what he had punched is taken away.
  expect([day(12), punches(12)]).toEqual([[], 0])
  await takeBack(all)
  expect(day(12)).toEqual(['09:00正常', '18:00正常'])

  // What he had forgotten, and was reminded of, doesn't come back with it.
  to('13T20:00')
  // At 20:00 the leaving of 18:00 has been punched; without it he has forgotten it.
  house.service.db.exec("DELETE FROM clockings WHERE time LIKE '2026-03-13 18:%'")
  to('14T10:00')
  await out('13 09:00', '13 12:00')
  // The morning away moves his coming to 13:00. The evening has nothing to do with that request,
  // so its gap must stay.
  expect(day(13)).toEqual(['13:00正常', '18:00缺卡'])
  house.close()
})

it('has somebody stay until his night shift ends who was to leave it after midnight, and stays after all', () => {
  const house = openTestHouse()
  const { attendance, results, whereabouts } = house
  const me = house.people.staff(house.as(3).staff_id)!
  const { shift_setting_id, values } = attendance.shifts.all(me).find((shift) => shift.is_default)!
  // The shift ends on the day after it began, which closing_type 2 goes with.
  const night = { work_time: '22:00', closing_type: 2, closing_time: '06:00' } as const
  attendance.shifts.change(me, { shift_setting_id, values: values.map((one) => ({ ...one, ...night })) })
  // By date this is the 13th, but these hours belong to the shift that began on the 12th at 22:00.
  const away = { kind: 'out', start_time: '2026-03-13 02:00', end_time: '2026-03-13 06:00' } as const
  whereabouts.add(1, 1001, { staff_id: me.staff_id, ...away })
  // Late enough that the end of the shift is past with the absence and without it.
  house.to('2026-03-14', '10:00')
  const due = () => {
    // Only the 12th is read: what is due after midnight still stands with the day on which the
    // shift began.
    const [day] = results.of(me)(me).between('2026-03-12', '2026-03-12')
    return day!.slots.map((slot) => slot.due.slice(11) + PUNCH_STATUS_NAMES[slot.status])
  }
  // He left when the absence began, at 2:00.
  expect(due()).toEqual(['22:00正常', '02:00正常'])
  whereabouts.remove(1)
  // Now he has stayed until 6:00, and the punch of 2:00 no longer ends his shift.
  expect(due()).toEqual(['22:00正常', '06:00正常'])
  house.close()
})

it('has people come and go by the shift that they were given after its beginning', async () => {
  const house = openTestHouse()
  const { attendance, service, jobs, results } = house
  const [applicant, head] = [house.as(27), house.as(25)]
  const me = house.people.staff(applicant.staff_id)!
  const id = (name: string) =>
    attendance.shifts.all(me).find((shift) => shift.shift_name === name)!.shift_setting_id
  const to = (time: string) => {
    service.clock.set(Date.parse(`2026-03-${time}:00`))
    jobs.catchUp()
  }
  const day = (date: number) =>
    results
      .of(me)(me)
      .between(`2026-03-${date}`, `2026-03-${date}`)
      .flatMap(({ slots }) => slots.map((slot) => slot.due.slice(11) + PUNCH_STATUS_NAMES[slot.status]))

  // The roster, on the day itself.
  const plan = (name: string) => attendance.turns.plan(me.staff_id, '2026-03-12', scheduledDay(id(name)))
  // The late shift begins at 16:00, so at 10:30 nothing of it was due yet.
  plan('晚班')
  to('12T10:30')
  plan('早班')
  // The early shift had begun at 8:00, before he was given it. He still came in time, and 16:00 is
  // only open, not missed.
  expect(day(12)).toEqual(['08:00正常', '16:00未打卡'])
  plan('标准班')
  // His coming moves along to 9:00 with the next change; it isn't left at 8:00.
  expect(day(12)).toEqual(['09:00正常', '18:00未打卡'])
  plan('早班')
  to('13T10:30')
  // The last plan made on the day is the one that counts when it is over.
  expect(day(12)).toEqual(['08:00正常', '16:00正常'])

  // A request that was granted a day later, and taken back.
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  const form = { applicant: me.staff_id, change_type: 1, change_date: '2026-03-12', change_reason: '有事' }
  // Asked on the 13th for the 12th, so both punches of the day have to be exchanged afterwards.
  const { data } = await applicant.post(call('sendChangeShift'), { ...form, new_shift_id: id('晚班') })
  // A function, since it is needed twice: for the request and for taking it back.
  const agree = () => head.post(call('approvalAction'), { ...(data as object), type: 1 })
  expect((await agree()).code).toBe(200)
  // 00:00 is the midnight that ends the 12th.
  expect(day(12)).toEqual(['16:00正常', '00:00正常'])
  await applicant.post(call('revoke'), { ...(data as object), remarks: '没有换成' })
  expect((await agree()).code).toBe(200)
  // The roster's early shift holds again, not the usual one.
  expect(day(12)).toEqual(['08:00正常', '16:00正常'])
  house.close()
})

it('lets people make up for one punch of each shift, whatever the date is by then', async () => {
  const house = openTestHouse()
  const { attendance, results } = house
  const employee = house.as(3)
  const me = house.people.staff(employee.staff_id)!
  const { shift_setting_id, values } = attendance.shifts.all(me).find((shift) => shift.is_default)!
  const night = { work_time: '22:00', closing_type: 2, closing_time: '06:00' } as const
  attendance.shifts.change(me, { shift_setting_id, values: values.map((one) => ({ ...one, ...night })) })
  // One punch for each shift may be made up for.
  attendance.cards.change(me, { ...attendance.cardRule(me), card_replacement_limit: '1' })
  house.to('2026-03-20', '10:00')
  // Takes away the end of the 17th's shift at 6:00 and the beginning of the 18th's at 22:00. The
  // next line takes the end of the 18th's.
  results.clockings.remove(me.staff_id, '2026-03-18 05:00', '2026-03-18 23:00')
  results.clockings.remove(me.staff_id, '2026-03-19 05:00', '2026-03-19 07:00')
  const ask = async (time: string) => {
    const form = { repair_time: `2026-03-${time}:00`, remarks: '忘记打卡' }
    return (await employee.post('desktop/approval.StaffApproval/senRepairApproval', form)).msg
  }
  // Each request is awaited before the next, so the third finds the second on record. 6:00 on the
  // 18th ends the shift of the 17th, while 22:00 and the following 6:00 are both of the 18th.
  // Counted by date, the second would be refused and the third let through.
  expect([await ask('18 06:00'), await ask('18 22:00'), await ask('19 06:00')]).toEqual([
    'success',
    'success',
    '每天最多补卡1次',
  ])
  house.close()
})

it('puts the day right of who comes and goes as he likes, and had forgotten to punch as he came', async () => {
  const house = openTestHouse({ control: true })
  const { groups } = house.attendance
  const [employee, head] = [house.as(3), house.as(2)]
  const me = house.people.staff(employee.staff_id)!
  // The id is taken out of the copy and given to save apart, so that this group itself changes
  // from the 11th on.
  const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-11')!
  // Days without a shift: nobody has hours at which he must come or go.
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: String(day), check: '1' }))
  const attendance_value = { weekday, working_clock_type: 2 }
  const free = { ...group, attendance_type: AttendanceType.free, attendance_value }
  groups.save(me, free, { staff: [], leftOut: [] }, '2026-03-11', attendance_group_id)
  house.to('2026-03-14')
  // Leaves the 12th with a single punch, that of the evening.
  await employee.post('control/punches', { date: '2026-03-12', times: '18:05' })
  // Personnel says when he came and left, in turns.
  const { data: day } = await house
    .as(5)
    .get('desktop/customer.CustomerAttendanceAbnormal/getStaffAttendanceGroupClasses', {
      ...{ staff_id: me.staff_id, date: '2026-03-12' },
    })
  // Punches are taken in turns as coming and leaving, so the only one passes for a coming, though
  // it was at 18:05. The list must have exactly this one entry.
  expect(day).toMatchObject({ clocking: [{ part: 1, clocking_type: 1, clocking_time: '18:05' }] })
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  // The time to make up for is taken from what the list offers, not written here.
  const [repair_time] = (await employee.get(call('getLackOfCardsList'))).data as string[]
  const { data } = await employee.post(call('senRepairApproval'), { repair_time, remarks: '忘记打卡' })
  expect((await head.post(call('approvalAction'), { ...(data as object), type: 1 })).code).toBe(200)
  const days = house.results.of(me)(me).between('2026-03-12', '2026-03-13')
  // Neither day has anything to complain of, and the 12th counts as attended like the 13th.
  expect(days.map(({ texts, attended }) => [texts, attended])).toEqual([
    [[], 1],
    [[], 1],
  ])
  // Eight hours in minutes: with the punch that was made up for, 18:05 has become the leaving.
  expect(days[0]!.worked).toBe(480)
  house.close()
})

it('lets who left a shift after midnight have left it, though he comes and goes as he likes from that day on', () => {
  const house = openTestHouse()
  const { attendance, results } = house
  const me = house.people.staff(house.as(27).staff_id)!
  const late = attendance.shifts.all(me).find((shift) => shift.shift_name === '晚班')!
  // This shift ends at midnight, so its leaving is punched at 0:00 on the 12th.
  attendance.turns.plan(me.staff_id, '2026-03-11', scheduledDay(late.shift_setting_id))
  const { attendance_group_id, ...group } = attendance.groups.plans(me).group(me.staff_id, '2026-03-11')!
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: String(day), check: '1' }))
  const free = { ...group, attendance_type: AttendanceType.free, attendance_value: { weekday } }
  // From the 12th on he is free in his hours, just when that punch is due.
  attendance.groups.save(me, free, { staff: [], leftOut: [] }, '2026-03-12', attendance_group_id)
  house.to('2026-03-13')
  const days = results.of(me)(me).between('2026-03-11', '2026-03-12')
  // The punch at midnight belongs to the 11th. Were it taken for the coming of the 12th, the one
  // day would lack its end and the other would have a punch too many.
  expect(days.map(({ punches, texts }) => [punches.length, texts])).toEqual([
    [2, []],
    [2, []],
  ])
  house.close()
})

it('knows of no gap when somebody who was let go stays after all, or goes later than he had asked', async () => {
  const house = openTestHouse()
  const [personnel, head] = [house.as(5), house.as(2)]
  const resignation = (name: string) => `desktop/hr.StaffDimission/${name}`
  const [stays, goes] = [house.as(3).staff_id, house.as(4).staff_id]
  const form = { expect_dimission_date: '2026-03-12', dimission_reason: 241 }
  // Asked for before the clock moves on, and agreed to only at the end of this test.
  const asked = await house
    .as(4)
    .post('desktop/approval.StaffApproval/sendDimissionApproval', { ...form, applicant: goes })
  house.to('2026-03-18')
  const missed = (staff_id: number) => {
    const staff = house.people.staff(staff_id)!
    const days = house.results.of(staff)(staff).between('2026-03-09', '2026-03-20')
    // Lists the days that have no punches or a reason for that. Where there is no reason the text
    // ends with a space, as on the weekend.
    return days.filter(({ why, punches }) => why || !punches.length).map(({ date, why }) => `${date} ${why}`)
  }
  const weekend = ['2026-03-14 ', '2026-03-15 ']
  const ahead = ['2026-03-19 未到考勤日期', '2026-03-20 未到考勤日期']

  // Written down on the 18th for a leaving on the 12th, so days that he had attended lie in
  // between.
  const written = { apply_date: '2026-03-18', salary_settlement_date: '2026-03-31' }
  const letGo = { ...form, ...written, staff_id: stays }
  expect((await personnel.post(resignation('handleDimission'), letGo)).code).toBe(200)
  // The weekend has this reason as well, since he was gone by then.
  const gone = ['12', '13', '14', '15', '16', '17', '18', '19', '20'].map((day) => `2026-03-${day} 已离职`)
  expect(missed(stays)).toEqual(gone)
  // After the end of work, so the 18th has to be complete, too, when he stays.
  house.service.clock.set(Date.parse('2026-03-18T18:30:00'))
  await personnel.post(resignation('cancelDimission'), { staff_id: stays, employee_status: 53 })
  // The days from the 12th to the 18th have their punches again; only the weekend and what is
  // still to come are without.
  expect(missed(stays)).toEqual([...weekend, ...ahead])

  const agree = { ...(asked.data as object), type: 1 }
  expect((await head.post('desktop/approval.StaffApproval/approvalAction', agree)).code).toBe(200)
  house.to('2026-03-20')
  // He had asked to go on the 12th, but it was granted on the 18th. Until then he came to work, so
  // he is gone only from the 19th.
  expect(missed(goes)).toEqual([...weekend, '2026-03-19 已离职', '2026-03-20 已离职'])
  house.close()
})
