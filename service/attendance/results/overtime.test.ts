/*
 * Checks how many hours of time off overtime brings, by letting requests, decisions, punches and
 * the clock run through an opened house and then reading back the balance, the monthly report and
 * the days. A test first sets the rule and the person's working days, then has overtime granted,
 * moves the clock past the days in question, and may put punches of its own in place of the played
 * ones. The helpers share `house` and `employee`, which are set up before each test. The last
 * tests write an earlier state into a database kept in a folder, open it again and look at the
 * balance there.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { type House, openHouse } from '../../house.ts'
import { modules } from '../../modules.ts'
import { openTestHouse, type TestHouse, type TestPerson } from '../../testing.ts'
import { scheduledDay } from '../groups/groups-plans.ts'
import { Calculation } from '../overtime-rules.ts'
import { overtimeByDay } from './overtime.ts'
import { TODAY, TOMORROW } from '../shifts/shift.ts'
import { missesOn } from './results.ts'

/** What overtime brings where the rule is one that somebody made in the client: it wants punches. */
const CLIENT_MADE = {
  ...{ start_time_of_overtime: 30, before_less: 30, after_less: 30, total_less: 30 },
  ...{ is_deduct_rest_time: 1, rest_time_range: [{ start_time: '12:00', end_time: '13:00' }] },
  ...{ more_settings: 1, is_clock_in_required: 1 },
}
const request = (name: string) => `desktop/approval.StaffApproval/${name}`

/**
 * The helpers read both variables when they are called, so they follow along when a test puts
 * another house in place. `afterEach` closes whichever house stands here at the end, which is why
 * a test that has closed its own leaves a new one behind.
 */
let house: TestHouse
let employee: TestPerson
beforeEach(() => {
  house = openTestHouse({ control: true })
  employee = house.as(3)
})
afterEach(() => house.close())

/**
 * Overlays the rule that applies to `who`. `value` holds one entry per kind of day, and each gets
 * the same change, so a test in which working days and free days differ has to call
 * `overtime.change` itself. `change` is spread last and wins over `CLIENT_MADE`. Calling this
 * again starts from the stored entries: a field that neither object names keeps what an earlier
 * call gave it.
 */
function rule(change: object = {}, who = employee) {
  const me = house.people.staff(who.staff_id)!
  const { overtime_rule_id, value } = house.attendance.overtimeRule(me)
  house.attendance.overtime.change(me, {
    overtime_rule_id,
    value: value.map((one) => ({ ...one, ...CLIENT_MADE, ...change })),
  })
}
/** Times of March, as "13 20:00"; what nobody works for is asked for in whole days, as "14". */
async function granted(
  from: string,
  until: string,
  { by = employee, call = 'senWorkovertimeApproval' } = {},
) {
  // The address and the means of travel are sent along with overtime too, so that the same helper
  // can file a trip or an outing when `call` names one of those.
  const form = { start_time: `2026-03-${from}`, end_time: `2026-03-${until}`, remarks: '上线', calculate: 1 }
  const { data, msg } = await by.post(request(call), { ...form, out_addrs: '苏州', tool: '高铁' })
  // `from` stands in the comparison only to show in a failure which of several requests was turned
  // down.
  expect([from, msg]).toEqual([from, 'success'])
  // The three decide in this order. Their replies aren't looked at, so a decision that didn't take
  // effect shows only later, in the balance or the hours.
  for (const decider of [house.as(2), house.as(25), house.as(1)])
    await decider.post(request('approvalAction'), { ...(data as object), type: 1 })
  return data as { staff_approval_id: number }
}
/** The balance, the report, and what is missing or wrong on some days. */
async function brought(first: string, last = first, who = employee) {
  const staff = house.people.staff(who.staff_id)!
  // The report is asked for the whole of March and the balance is whatever is left at that moment.
  // `first` and `last` therefore narrow down nothing but `texts` and `misses`: `brought('11')`
  // reads the balance while it leaves out what the later days have to say.
  const month = { start_date: '20260301', end_date: '20260331', search: staff.real_name }
  const { data } = await house.as(1).get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', month)
  const [row] = (data as { list: { data: { attendance_data: { overtime_rest: number } }[] } }).list.data
  const kind = house.leaves.kinds(1001).find((one) => one.from_overtime)!
  // The days are worked out afresh from the results, not taken from the report, so the two can be
  // held against each other.
  const days = house.results.of(staff)(staff).between(`2026-03-${first}`, `2026-03-${last}`)
  return {
    balance: house.leaves.balances.left(staff, kind),
    report: row!.attendance_data.overtime_rest,
    texts: days.flatMap(({ texts }) => texts),
    misses: days.flatMap(missesOn).length,
  }
}
/**
 * The usual expectation: the balance and the report agree on the hours, and no punch is missing.
 * It fits only where an hour of overtime gives an hour off; with another ratio the two numbers
 * differ.
 */
const all = (hours: number, texts: string[] = []) => ({ balance: hours, report: hours, texts, misses: 0 })

// The 12th is a Thursday and the 14th a Saturday. A whole day brings 8 hours. From 18:00 to 06:00
// are twelve hours, of which the half hour after the shift doesn't count, so 11.5 remain; from
// 18:30 on nothing is lost, and three hours stay three.
it.each<[string, [from: string, until: string][], number]>([
  ['a whole day', [['14', '14']], 8],
  ['two whole days', [['14', '15']], 16],
  [
    'before and after the shift',
    [
      ['12 07:00', '12 09:00'],
      ['12 19:00', '12 21:00'],
    ],
    4,
  ],
  [
    'twice on a Saturday',
    [
      ['14 09:00', '14 12:00'],
      ['14 14:00', '14 17:00'],
    ],
    6,
  ],
  ['from Friday evening until Saturday morning', [['13 20:00', '14 06:00']], 10],
  [
    'and again on that Saturday',
    [
      ['13 20:00', '14 06:00'],
      ['14 14:00', '14 16:00'],
    ],
    12,
  ],
  ['all night until the next shift', [['12 20:00', '13 09:00']], 13],
  ['all night until shortly before it', [['12 20:00', '13 08:30']], 12.5],
  ['on from the shift', [['12 18:30', '12 21:30']], 3],
  ['on from the shift until the morning', [['12 18:00', '13 06:00']], 11.5],
  ['on from the shift until the next one', [['12 18:00', '13 09:00']], 14.5],
  ['from midnight on, between free days', [['15 00:00', '15 03:00']], 3],
])('brings what was granted, by the punches that are played: %s', async (_, times, hours) => {
  rule()
  house.to('2026-03-12')
  // The times of the punches, one list per day from the 12th to the 16th, to compare what is
  // played before a request is taken back with what is there after it is granted again.
  const punches = () => {
    const staff = house.people.staff(employee.staff_id)!
    const days = house.results.of(staff)(staff).between('2026-03-12', '2026-03-16')
    return days.map((day) => day.punches.map(({ time }) => time))
  }
  const requests: { staff_approval_id: number }[] = []
  async function grantAll() {
    for (const [from, until] of times) {
      // Has to come before the request, which is agreed by the rule of that moment. A bare day
      // such as "14" is two characters long and is asked for in whole days, unit 2; "14 09:00" is
      // longer and is asked for in hours, unit 1.
      rule({ overtime_duration_unit: from.length > 2 ? 1 : 2 })
      requests.push(await granted(from, until))
    }
  }
  await grantAll()
  house.to('2026-03-17', '10:00')
  expect(await brought('12', '16')).toEqual(all(hours))

  // It goes with its punches when it is taken back, and comes with them when it is granted after its days.
  const before = punches()
  // `splice(0)` hands over the requests and empties the list at once, so the second `grantAll`
  // collects its own from nothing.
  for (const one of requests.splice(0)) {
    await employee.post(request('revoke'), { ...one, remarks: '没有加班' })
    for (const decider of [house.as(2), house.as(1)])
      await decider.post(request('approvalAction'), { ...one, type: 1 })
  }
  expect(await brought('12', '16')).toEqual(all(0))
  // Thursday, Friday and Monday keep the two punches of the shift, while Saturday and Sunday are
  // left with none.
  expect(punches().map((day) => day.length)).toEqual([2, 2, 0, 0, 2])
  await grantAll()
  expect(await brought('12', '16')).toEqual(all(hours))
  // Compared by the minute: the punches that come with the second grant, which is made after the
  // days are over, are the same as those of the first.
  expect(punches()).toEqual(before)
})

it('counts the punches of the morning after a night that is taken back, where nobody has to ask', async () => {
  rule({ calculation_method: Calculation.punched })
  house.to('2026-03-12')
  const night = await granted('13 20:00', '14 06:00')
  house.to('2026-03-17')
  // Entered while the night still stands, so that taking it back has to leave these two punches
  // alone and count them anew. From 10:00 to 15:00 are five hours, and the rest from 12:00 to
  // 13:00 takes one off, hence the 4 below.
  await punched('14', '10:00,15:00')
  await employee.post(request('revoke'), { ...night, remarks: '没有加班' })
  for (const decider of [house.as(2), house.as(1)])
    await decider.post(request('approvalAction'), { ...night, type: 1 })
  expect(await brought('13', '14')).toEqual(all(4))
})

/** The one of the shifts of somebody whose days are planned one by one. */
function plan(who: TestPerson, day: number, shift_name: string) {
  // Shifts are found by the name they have in the house. The day goes into the date as it is, so
  // it has to have two digits.
  const shift = house.attendance.shifts
    .all(house.people.staff(who.staff_id)!)
    .find((one) => one.shift_name === shift_name)!
  house.attendance.turns.plan(who.staff_id, `2026-03-${day}`, scheduledDay(shift.shift_setting_id))
}

// The late shift begins at 16:00, so the second case ends exactly where work starts. `all(hours)`
// also demands that no text and no missing punch appears, which shows that the shift on either day
// keeps its own punches.
it.each<[string, from: string, until: string, hours: number]>([
  ['in the morning', '12 09:00', '12 12:00', 3],
  ['until it begins', '12 13:00', '12 16:00', 3],
  ['after midnight', '13 00:30', '13 02:00', 1.5],
])(
  'brings what was granted beside a late shift, and leaves that as it is: %s',
  async (_, from, until, hours) => {
    const worker = house.as(27)
    rule({}, worker)
    for (const day of [12, 13]) plan(worker, day, '晚班')
    house.to('2026-03-12')
    await granted(from, until, { by: worker })
    house.to('2026-03-14', '10:00')
    expect(await brought('12', '13', worker)).toEqual(all(hours))
  },
)

/** People of his group come and go as they like from the 12th on. */
function letComeAsTheyLike(working_day_start = '00:00', who = employee, others: object = {}) {
  const me = house.people.staff(who.staff_id)!
  const { groups } = house.attendance
  // Takes the group as it was on the 11th, the day before the change. The id is split off because
  // `save` takes it as an argument of its own, and the rest of the group is carried over
  // unchanged.
  const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-11')!
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: String(day), check: '1' }))
  // `working_day_start` is the hour at which one day gives way to the next, midnight unless a test
  // says otherwise. `others` is spread last and can add settings to the same object, such as
  // `working_clock_type`.
  const free = { ...group, attendance_type: 3, attendance_value: { weekday, working_day_start, ...others } }
  groups.save(me, free, { staff: [], leftOut: [] }, '2026-03-12', attendance_group_id)
}

// With days that begin at midnight, overtime may end exactly on the border, cross it, or start on
// it. The last case crosses into the hours in which he is at work the next day, and still brings
// 13 hours, from 21:00 until 10:00.
it.each<[string, from: string, until: string, hours: number]>([
  ['in the morning', '12 07:30', '12 08:30', 1],
  ['before dawn', '13 03:00', '13 05:00', 2],
  ['until midnight', '12 20:00', '13 00:00', 4],
  ['until half an hour later', '12 20:00', '13 00:30', 4.5],
  ['until the morning', '12 20:00', '13 06:00', 10],
  ['from midnight on', '13 00:00', '13 03:00', 3],
  ['until his next day has begun', '12 21:00', '13 10:00', 13],
])('brings what was granted where people come and go as they like: %s', async (_, from, until, hours) => {
  letComeAsTheyLike()
  rule()
  house.to('2026-03-12')
  await granted(from, until)
  // His phone is played as the days go by.
  for (const day of [12, 13]) house.to(`2026-03-${day}`, '12:00')
  // The clock has stopped at noon on both days before it goes on to the 14th; leaping there at
  // once would skip the moments in between.
  house.to('2026-03-14', '10:00')
  expect(await brought('12', '13')).toEqual(all(hours))
  const me = house.people.staff(employee.staff_id)!
  const days = house.results.of(me)(me).between('2026-03-12', '2026-03-13')
  // `worked` is in minutes. Both days must still have their nine hours of ordinary work, so
  // overtime neither eats into them nor is added to them.
  expect(days.map(({ worked }) => Math.round(worked / 60))).toEqual([9, 9])
})

/** His days begin at five; what he punched on one of them is known once they are over. */
async function comeAtFive(overtime: [from: string, until: string], punches: [day: string, times: string]) {
  // The order counts: the group and the rule first, then the request before its days come, and his
  // own punches last, because they take the place of those that were played.
  letComeAsTheyLike('05:00')
  rule()
  house.to('2026-03-12')
  await granted(...overtime)
  house.to('2026-03-17')
  await punched(...punches)
}

// The evening belongs to the 12th. What he does on the 13th, from 06:30 to 15:30, has to come out
// as a full day of 540 minutes, without being called late or too short.
it('leaves to a day who comes early as he likes, after an evening of overtime', async () => {
  await comeAtFive(['12 19:00', '12 21:00'], ['13', '06:30,15:30'])
  const me = house.people.staff(employee.staff_id)!
  const [day] = house.results.of(me)(me).between('2026-03-13', '2026-03-13')
  expect(day).toMatchObject({ worked: 540, attended: 1, texts: [] })
})

// The six punches form three pairs: 08:55 to 12:05, 13:00 to 18:05, and 19:55 to 22:05. The last
// pair encloses the granted time from 20:00 to 22:00, so two hours count, and the minutes outside
// it don't.
it('counts his overtime beside his work where people punch in turns', async () => {
  letComeAsTheyLike('05:00', employee, { working_clock_type: 2 })
  rule(PLAIN)
  house.to('2026-03-12')
  await granted('12 20:00', '12 22:00')
  house.to('2026-03-17')
  await punched('12', '08:55,12:05,13:00,18:05,19:55,22:05')
  expect(await brought('12')).toEqual(all(2))
})

// With days that run from noon to noon, 20:55 on the 12th and 09:05 on the 13th belong to one day
// of a little over twelve hours, and the 13th itself is left with nothing.
it('begins the days of who works at night when his group says, unless he has overtime before that', async () => {
  letComeAsTheyLike('12:00')
  rule()
  house.to('2026-03-12')
  await granted('16 10:00', '16 11:30')
  house.to('2026-03-18', '11:00')
  await punched('12', '20:55')
  await punched('13', '09:05')
  const me = house.people.staff(employee.staff_id)!
  const { between, opens } = house.results.of(me)(me)
  const hours = between('2026-03-12', '2026-03-17').map(({ worked }) => Math.round(worked / 60))
  // His phone is played for the last two days.
  expect(hours).toEqual([12, 0, 0, 0, 9, 9])
  // Overtime from 10:00 to 11:30 lies before the noon at which the 16th would begin, so that day
  // opens at midnight instead, and the hour and a half is counted for it.
  expect(opens('2026-03-16')).toBe('2026-03-16 00:00')
  expect((await brought('16')).balance).toBe(1.5)
})

// His days begin at five, but the overtime granted from 05:00 draws the punch of 04:50 to the
// 14th. The dialog lists the later punch first and gives the date with both times.
it('says on which day somebody came before his own begins, where people come and go as they like', async () => {
  await comeAtFive(['14 05:00', '14 08:00'], ['14', '04:50,08:02'])
  const query = { staff_id: employee.staff_id, date: '2026-03-14' }
  const { data } = await house.as(5).get(abnormal('getStaffAttendanceGroupClasses'), query)
  const { clocking } = data as { clocking: { clock_time: string }[] }
  expect(clocking.map((one) => one.clock_time)).toEqual(['2026-03-14 08:02', '2026-03-14 04:50'])
})

/** Somebody of a roster works so on a day of March, as '22:00-06:00'; nothing is a free one. */
function works(who: TestPerson, day: number, times = '') {
  const me = house.people.staff(who.staff_id)!
  const { shifts, turns } = house.attendance
  // An empty `times` leaves both defaults empty, no shift is made, and the day is planned with id
  // 0, which is a free one.
  const [work_time = '', closing_time = ''] = times.split('-')
  const [usual] = shifts.all(me)
  // Times are compared as text. "24:00" is greater than "16:00" and so closes on the same day,
  // while "06:00" is less than "22:00" and closes on the next.
  const closing_type = closing_time > work_time ? TODAY : TOMORROW
  // Adds a new shift on each call, made from the first shift of the house but with one part, no
  // rest and the times as its name. A day planned twice goes by the shift that was planned last.
  const shift =
    times &&
    shifts.add(me, {
      ...{ ...usual!, shift_name: times, is_default: 0, open_rest_time: 0 },
      values: [{ ...usual!.values[0]!, work_time, closing_time, closing_type }],
    })
  turns.plan(who.staff_id, `2026-03-${day}`, scheduledDay(shift ? shift.shift_setting_id : 0))
}
/**
 * The window is fixed from the 12th to the 18th. Overtime that belongs to a day outside it doesn't
 * show up in `overtimeOf` either.
 */
function daysOf(who: TestPerson) {
  const me = house.people.staff(who.staff_id)!
  return house.results.of(me)(me).between('2026-03-12', '2026-03-18')
}
/** What somebody's days from the 12th to the 18th have, as "13 2" for two hours. */
function overtimeOf(who: TestPerson) {
  const me = house.people.staff(who.staff_id)!
  // Days without overtime don't appear at all, so an empty list means that none was counted, and a
  // list that is compared in full also proves that nothing landed on a neighbouring day.
  return overtimeByDay(house, me)(me, daysOf(who)).map(({ date, hours }) => `${date.slice(8)} ${hours}`)
}
/**
 * Neither a rest nor the half hour after a shift is taken off, so the expected hours can be read
 * straight from the times. It still asks for punches, as `CLIENT_MADE` does.
 */
const PLAIN = { ...CLIENT_MADE, is_deduct_rest_time: 0, start_time_of_overtime: 0 }
/** Where nobody has to ask. */
const PUNCHED = { ...PLAIN, calculation_method: Calculation.punched }

// Around a shift from 09:00 the new working day begins at 05:00. Overtime from 20:00 to 06:00 is
// thus split into nine hours for the 12th and one for the 13th. In the case until the next shift
// he is away from 08:40 to 08:55: from 05:00 to 08:40 and from 08:55 to 09:00 make 3.75. Before a
// shift at midnight the border lies at 21:00, so 18:30 to 23:30 is halved into 2.5 and 2.5.
it.each<
  [string, shifts: string[], rule: object, from: string, until: string, punches: string[], says: string[]]
>([
  [
    'after a night',
    ['22:00-06:00', ''],
    { overtime_type: 3 },
    '13 06:30',
    '13 08:30',
    ['12 21:55', '13 08:35'],
    ['12 2'],
  ],
  [
    'after midnight',
    ['16:00-24:00'],
    { overtime_type: 3 },
    '13 00:00',
    '13 02:00',
    ['12 15:55', '13 02:05'],
    ['12 2'],
  ],
  [
    'right before an early shift',
    ['09:00-18:00'],
    {},
    '12 07:00',
    '12 09:00',
    ['12 06:55', '12 18:05'],
    ['12 2'],
  ],
  [
    'right before a shift at midnight',
    ['', '00:00-08:00'],
    {},
    '12 22:00',
    '13 00:00',
    ['12 21:55', '13 08:05'],
    ['13 2'],
  ],
  [
    'from the night on, and he stays for his shift',
    ['09:00-18:00', '09:00-18:00'],
    {},
    '13 03:30',
    '13 08:30',
    ['12 08:55', '12 18:05', '13 03:27', '13 18:04'],
    ['12 1.5', '13 3.5'],
  ],
  [
    'from the evening on, and he stays for his shift at midnight',
    ['', '00:00-08:00'],
    {},
    '12 18:30',
    '12 23:30',
    ['12 18:24', '13 08:02'],
    ['12 2.5', '13 2.5'],
  ],
  [
    'until his new day begins, and on',
    ['09:00-18:00', ''],
    {},
    '12 20:00',
    '13 06:00',
    ['12 08:55', '12 18:05', '12 19:50', '13 06:05'],
    ['12 9', '13 1'],
  ],
  [
    'until his new day begins, and on, when he had forgotten a punch in between',
    ['09:00-18:00', ''],
    {},
    '12 20:00',
    '13 08:00',
    ['12 08:55', '12 18:05', '12 19:50', '13 05:20', '13 08:05'],
    ['12 9', '13 3'],
  ],
  [
    'until his next shift',
    ['09:00-18:00', '09:00-18:00'],
    {},
    '12 20:00',
    '13 09:00',
    ['12 08:55', '12 18:05', '12 19:50', '13 08:40', '13 08:55', '13 18:05'],
    ['12 9', '13 3.75'],
  ],
  [
    'until shortly before his new day, when he leaves after it has begun',
    ['09:00-18:00', '09:00-18:00'],
    {},
    '12 18:30',
    '13 04:30',
    ['12 08:55', '12 18:05', '13 05:05', '13 08:55', '13 18:05'],
    ['12 10'],
  ],
])(
  'counts overtime for the working day to which it belongs: %s',
  async (_, shifts, change, from, until, punches, says) => {
    const worker = house.as(27)
    rule({ ...PLAIN, ...change }, worker)
    // `shifts` starts with the 12th. For the 11th the index is -1, and past the end of the list
    // there is nothing either; both give `undefined`, which `works` takes for a free day.
    for (let day = 11; day < 19; day++) works(worker, day, shifts[day - 12])
    house.to('2026-03-12')
    await granted(from, until, { by: worker })
    house.to('2026-03-19')
    // Takes away what was played, from the evening before the first day on, so that the punches of
    // the case are the only ones left in the window.
    house.results.clockings.remove(worker.staff_id, '2026-03-11 18:00', '2026-03-19')
    for (const time of punches)
      house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-03-${time}:00` })
    expect(overtimeOf(worker)).toEqual(says)
    expect(daysOf(worker).flatMap(({ texts }) => texts)).toEqual([])
  },
)

// The 12th has only its leaving at 18:05, so the number of punches before the night is odd. The
// one at 03:51 must still be read as coming to the overtime and not as a late leaving. The four
// hours from 04:00 are split at 05:00 into one and three.
it('counts overtime before dawn of who had forgotten a punch on the day that ends then', async () => {
  const worker = house.as(27)
  rule(PLAIN, worker)
  for (let day = 11; day < 19; day++) works(worker, day, day === 12 || day === 13 ? '09:00-18:00' : '')
  await granted('13 04:00', '13 08:00', { by: worker })
  house.to('2026-03-19')
  house.results.clockings.remove(worker.staff_id, '2026-03-11 18:00', '2026-03-19')
  for (const time of ['12 18:05', '13 03:51', '13 08:07', '13 08:55', '13 18:05'])
    house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-03-${time}:00` })
  expect(overtimeOf(worker)).toEqual(['12 1', '13 3'])
})

// The punch at 07:24 on the 14th can be the end of the shift that ran until midnight or the start
// of the next day. Which it is depends on what follows, so the 13th may be settled before that is
// known and has to be settled again.
it('settles a day once more when it is known whether he had stayed on from it', async () => {
  const worker = house.as(27)
  rule(PLAIN, worker)
  for (let day = 11; day < 19; day++)
    works(worker, day, day === 13 ? '16:00-24:00' : day === 14 ? '09:00-18:00' : '')
  await granted('13 15:00', '13 16:00', { by: worker })
  for (const time of ['13 14:52', '14 07:24', '14 18:02']) {
    house.to(`2026-03-${time.slice(0, 2)}`, time.slice(3))
    // Starts a minute after the first punch, so the one of 14:52 outlives all three rounds while
    // played punches of that evening are cleared in each of them.
    house.results.clockings.remove(worker.staff_id, '2026-03-13 14:53', '2026-03-14')
    house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-03-${time}:00` })
    if (time === '14 07:24') house.to('2026-03-14', '10:30')
  }
  house.to('2026-03-15', '10:30')
  const { balance, report } = await brought('13', '14', worker)
  // Only agreement is asked for, not a number: the balance was written while the days went by, and
  // the report has to come to the same hours.
  expect(balance).toBe(report)
})

// Nothing is granted here, so the hours come from the punches themselves. From 21:55 to 04:40
// between free days is split at midnight into 2.08 and 4.67. Where a shift from 09:00 follows,
// 00:00 to 04:55 and 08:55 to 09:00 add up to 5. The eight minutes before a shift at midnight and
// the four after it bring nothing.
it.each<[string, shifts: string[], punches: string[], says: string[]]>([
  [
    'none within a shift from midnight on',
    ['00:00-08:00', '00:00-08:00'],
    ['11 23:52', '12 08:04', '12 23:52', '13 08:04'],
    [],
  ],
  ['what he came earlier', ['06:00-14:00'], ['12 04:45', '12 14:03'], ['12 1.25']],
  ['what he stayed longer, also after midnight', ['16:00-24:00', ''], ['12 15:55', '13 02:05'], ['12 2.08']],
  ['a night between two free days', ['', ''], ['12 21:55', '13 04:40'], ['12 2.08', '13 4.67']],
  [
    'a night before he works',
    ['', '09:00-18:00'],
    ['12 21:55', '13 04:55', '13 08:55', '13 18:00'],
    ['12 2.08', '13 5'],
  ],
])('counts by punches alone: %s', async (_, shifts, punches, says) => {
  const worker = house.as(27)
  rule(PUNCHED, worker)
  for (let day = 11; day < 19; day++) works(worker, day, shifts[day - 12])
  house.to('2026-03-19')
  // Reaches back to 18:00 on the 11th because the first case puts its own punch at 23:52 that
  // evening.
  house.results.clockings.remove(worker.staff_id, '2026-03-11 18:00', '2026-03-19')
  for (const time of punches)
    house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-03-${time}:00` })
  expect(overtimeOf(worker)).toEqual(says)
  expect(daysOf(worker).flatMap(({ texts }) => texts)).toEqual([])
})

// The hour from 21:30 on the 13th counts for the 14th, to which the shift at midnight belongs,
// whether it is granted before it, in the midst of it or days later. Somebody who is out at that
// time has no overtime.
it.each([
  ['before', '10:00', 'senWorkovertimeApproval', ['14 1']],
  ['while he works it', '22:10', 'senWorkovertimeApproval', ['14 1']],
  ['afterwards', '', 'senWorkovertimeApproval', ['14 1']],
  ['while he is out', '22:10', 'sendOutApproval', []],
])(
  'plays the phone of who is at work on the evening before a shift at midnight: granted %s',
  async (_, time, call, says) => {
    const worker = house.as(27)
    rule(PLAIN, worker)
    for (let day = 11; day < 19; day++) works(worker, day, day === 14 ? '00:00-09:00' : '')
    // The outing lasts past midnight into the shift, while the overtime ends an hour and a half
    // before it.
    const until = call === 'sendOutApproval' ? '14 02:00' : '13 22:30'
    if (time) {
      house.to('2026-03-13', time)
      await granted('13 21:30', until, { by: worker, call })
    }
    // The clock stops twice in the evening, once within the granted hour and once after it, before
    // it goes on to the 19th.
    for (const hour of ['22:20', '23:20']) house.to('2026-03-13', hour)
    house.to('2026-03-19')
    if (!time) await granted('13 21:30', until, { by: worker, call })
    expect(overtimeOf(worker)).toEqual(says)
    expect(house.whereabouts.between(worker.staff_id, '2026-03-13', '2026-03-14')).toHaveLength(1)
  },
)

// `dateAt` tells the working day to which a punch made now would belong. The clock is set directly
// in this test, and the punches it needs are put in by hand.
it('says for which day somebody punches who is still at work, or forgot to leave', async () => {
  const worker = house.as(27)
  const me = house.people.staff(worker.staff_id)!
  rule({}, worker)
  for (const day of [12, 13, 16, 17, 18]) works(worker, day, '08:00-17:00')
  house.to('2026-03-12')
  const day = () => house.results.of(me)(me).dateAt(house.service.clock.stamp())
  await granted('12 20:00', '13 05:30', { by: worker })
  // Three punches are left on the 12th: he came, he left, and he came again at 19:50. Five minutes
  // after his overtime ended at 05:30 he still has to leave, so his next punch belongs to the
  // 12th.
  house.results.clockings.remove(worker.staff_id, '2026-03-12', '2026-03-14')
  for (const time of ['07:55', '17:05', '19:50'])
    house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-03-12 ${time}:00` })
  house.service.clock.set(Date.parse('2026-03-13T05:35'))
  expect(day()).toBe('2026-03-12')
  // Now 07:55 is the only punch of the 12th. He forgot to leave, and 25 minutes before the next
  // shift his punch is taken for the coming of the 13th.
  house.results.clockings.remove(worker.staff_id, '2026-03-12 17:00', '2026-03-13')
  house.service.clock.set(Date.parse('2026-03-13T07:35'))
  expect(day()).toBe('2026-03-13')
  // The same without overtime: a lone coming on the 16th doesn't hold the morning of the 17th.
  house.results.clockings.add({ staff_id: worker.staff_id, time: '2026-03-16 07:55:00' })
  house.service.clock.set(Date.parse('2026-03-17T07:35'))
  expect(day()).toBe('2026-03-17')
  // Who forgot to come has left.
  house.results.clockings.add({ staff_id: worker.staff_id, time: '2026-03-17 17:05:00' })
  house.service.clock.set(Date.parse('2026-03-18T06:50'))
  expect(day()).toBe('2026-03-18')
})

// All days are free when the nights are granted and worked. Only afterwards do three of them
// become shifts from 09:00 to 18:00, and the nights are then split at 05:00 like those after a
// shift, into nine hours and one.
it('keeps a night of overtime after a day that becomes a shift when both are over', async () => {
  const worker = house.as(27)
  rule(PLAIN, worker)
  for (let day = 11; day < 19; day++) works(worker, day)
  house.to('2026-03-12')
  for (const day of [12, 14, 16]) await granted(`${day} 20:00`, `${day + 1} 06:00`, { by: worker })
  house.to('2026-03-19')
  for (const day of [12, 14, 16]) {
    works(worker, day, '09:00-18:00')
    // The night touches two dates, so the change is told for both the day that became a shift and
    // the one after it.
    house.attendance.groups.changedSince.tell(worker.staff_id, `2026-03-${day}`, `2026-03-${day + 1}`)
  }
  expect(overtimeOf(worker)).toEqual(['12 9', '13 1', '14 9', '15 1', '16 9', '17 1'])
})

// One entry of the rule counts by punches and the others by requests, and the two change places
// between the rounds. Overtime from midnight to 02:00 after a shift that ends at 24:00 belongs to
// the day of the shift. The pattern allows 2 and a bit more, because punches can lie some minutes
// outside the granted time.
it('goes by the rule of each day, whichever counts punches', async () => {
  const worker = house.as(27)
  const me = house.people.staff(worker.staff_id)!
  const { overtime_rule_id, value } = house.attendance.overtimeRule(me)
  for (const punched of [0, 1]) {
    house.attendance.overtime.change(me, {
      overtime_rule_id,
      value: value.map((one, index) => ({ ...one, ...(index === punched ? PUNCHED : PLAIN) })),
    })
    const day = punched ? 12 : 16
    works(worker, day, '16:00-24:00')
    works(worker, day + 1)
    house.to(`2026-03-${day}`)
    await granted(`${day + 1} 00:00`, `${day + 1} 02:00`, { by: worker })
    house.to(`2026-03-${day + 2}`, '12:00')
    // His phone is played for it.
    expect(overtimeOf(worker).find((one) => one.startsWith(String(day)))).toMatch(/ (2|2\.\d+)$/)
  }
})

// A span longer than a day means the same hours on each of its days: 19:00 on the 16th until 21:30
// on the 18th is three evenings of 2.5. From 17:00 to 18:45 on a Friday only the quarter of an
// hour after 18:30 is left, which is less than the thirty minutes the rule asks for, so only
// Saturday and Sunday bring 1.75.
it.each<[string, from: string, until: string, hours: [days: string[], hours: number]]>([
  ['three evenings', '16 19:00', '18 21:30', [['16 2.5', '17 2.5', '18 2.5'], 7.5]],
  ['a weekend', '14 09:00', '15 18:00', [['14 8', '15 8'], 16]],
  ['two nights of a weekend', '13 22:00', '15 02:00', [['13 4', '14 2', '15 2'], 8]],
  ['a weekend, but too little of the Friday', '13 17:00', '15 18:45', [['14 1.75', '15 1.75'], 3.5]],
])('takes more than a day for the same hours of each one: %s', async (_, from, until, [days, hours]) => {
  rule()
  const form = { start_time: `2026-03-${from}`, end_time: `2026-03-${until}`, type: 347 }
  // The hours that the form shows beforehand have to be the same as those that reach the balance
  // once the days are over.
  expect((await employee.post(request('CalculateDuration'), form)).data).toMatchObject({ hour: hours })
  await granted(from, until)
  house.to('2026-03-19', '10:00')
  expect(overtimeOf(employee)).toEqual(days)
  expect((await brought('12', '18')).balance).toBe(hours)
})

// The first entry of the rule gives an hour off for an hour, the second two, the third three. From
// the 1st to the 5th of May, two days bring 24 hours and three bring 16, which makes 96. The
// weekend in March adds twice 16.
it('counts whole days each by its own rule, and leaves out or refuses what can’t count', async () => {
  const me = house.people.staff(employee.staff_id)!
  const { overtime_rule_id, value } = house.attendance.overtimeRule(me)
  const inDays = {
    more_settings: 1,
    overtime_duration_unit: 2,
    overtime_duration_method: 2,
    overtime_change: 1,
  }
  house.attendance.overtime.change(me, {
    overtime_rule_id,
    value: value.map((one, index) => ({ ...one, ...inDays, overtime_change_value: [1, 2, 3][index]! })),
  })
  // A refused request has no `data`, and then there is nothing to decide. The balance is read
  // either way, so a refusal is also shown to have brought nothing.
  const ask = async (start_time: string, end_time: string) => {
    const form = { start_time, end_time, remarks: '上线', calculate: 1 }
    const { data, msg } = await employee.post(request('senWorkovertimeApproval'), form)
    for (const decider of [house.as(2), house.as(25), house.as(1)])
      if (data) await decider.post(request('approvalAction'), { ...(data as object), type: 1 })
    return [msg, (await brought('11')).balance]
  }
  expect(await ask('2026-05-01', '2026-05-05')).toEqual(['success', 96])
  // On Monday he works.
  expect(await ask('2026-03-14', '2026-03-16')).toEqual(['success', 96 + 32])
  const nothing = '所选时间内没有可计的加班时长'
  // A working day can't count as a whole day of overtime, and four hours on a Saturday don't fill
  // one. Both are refused with the same message, and the balance stays at 128.
  expect(await ask('2026-03-16', '2026-03-16')).toEqual([nothing, 96 + 32])
  expect(await ask('2026-03-21 09:00', '2026-03-21 13:00')).toEqual([nothing, 96 + 32])
})

// The night shift of the 12th lasts until 06:00 on the 13th, so a request from midnight until then
// lies wholly within work and leaves nothing to count.
it('refuses overtime within a night shift, and says which day allows none', async () => {
  const worker = house.as(27)
  rule(PLAIN, worker)
  works(worker, 12, '22:00-06:00')
  works(worker, 13, '09:00-18:00')
  works(worker, 14)
  const me = house.people.staff(worker.staff_id)!
  const { overtime_rule_id, value } = house.attendance.overtimeRule(me)
  // `with` gives a copy in which only the second entry, that for free days, no longer allows
  // overtime; `value` itself isn't changed.
  house.attendance.overtime.change(me, {
    overtime_rule_id,
    value: value.with(1, { ...value[1]!, is_allow_overtime: 0 }),
  })
  const ask = async (start_time: string, end_time: string) => {
    const form = { start_time: `2026-03-${start_time}`, end_time: `2026-03-${end_time}`, type: 347 }
    return (await worker.post(request('CalculateDuration'), form)).msg
  }
  expect(await ask('13 00:00', '13 06:00')).toBe('所选时间内没有可计的加班时长')
  // The 14th begins at 05:00 here. Until 06:00 the request reaches an hour into that free day and
  // is refused; until 05:00 it belongs wholly to the 13th, which is a working day.
  expect(await ask('13 20:00', '14 06:00')).toBe('休息日不允许加班')
  expect(await ask('13 20:00', '14 05:00')).toBe('success')
})

/** How long somebody was at work by the report of some days of a month. */
async function present(who: TestPerson, first: string, last = first) {
  // Goes through the report as personnel see it, searching by name and taking the first row. The
  // dates are wanted without dashes, as "20260317".
  const search = house.people.staff(who.staff_id)!.real_name
  const query = { start_date: first, end_date: last, search }
  const { data } = await house.as(1).get('desktop/customer.CustomerAttendanceStatistics/monthlyReport', query)
  const [row] = (data as { list: { data: { attendance_data: object }[] } }).list.data
  return row!.attendance_data
}

// On the three working days he punches for eight hours, which brings no overtime; the five hours
// of Saturday do. On the 17th he is there from 09:00 to 21:35, or 12.58 hours, of which three were
// granted. The work beside them has to be 9.58, so that the two parts add up to his presence.
it('counts no hour twice, and none but free days by punches, where people come and go as they like', async () => {
  letComeAsTheyLike()
  rule(PUNCHED)
  house.to('2026-03-17')
  for (const day of ['12', '13', '16']) await punched(day, '09:30,17:30')
  await punched('14', '10:00,15:00')
  expect(overtimeOf(employee)).toEqual(['14 5'])
  house.to('2026-03-18')
  await granted('17 18:35', '17 21:35')
  await punched('17', '09:00,21:35')
  expect(await present(employee, '20260317')).toMatchObject({ work_hours: 9.58, staff_work_hours: 12.58 })
})

// The nine hours from 09:00 to 18:00 show up as overtime of a holiday, while the time at work
// stays at nine and doesn't become eighteen.
it('counts work that is planned for a legal holiday as overtime, but not twice', async () => {
  const worker = house.as(27)
  rule(PUNCHED, worker)
  house.to('2026-04-03')
  const [usual] = house.attendance.shifts
    .all(house.people.staff(worker.staff_id)!)
    .filter((one) => one.is_default)
  house.attendance.turns.plan(worker.staff_id, '2026-04-05', scheduledDay(usual!.shift_setting_id))
  house.to('2026-04-07')
  house.results.clockings.remove(worker.staff_id, '2026-04-05', '2026-04-06')
  for (const time of ['09:00', '18:00'])
    house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-04-05 ${time}:00` })
  expect(await present(worker, '20260405')).toMatchObject({ staff_work_hours: 9, holiday_rest: 9 })
})

// Nine hours of punches on a day that says "未排班" bring no overtime: such a day is judged as an
// ordinary working day and not as a free one, on which all of them would count.
it('takes a day that nobody has planned for a usual one', async () => {
  const worker = house.as(27)
  rule(PUNCHED, worker)
  house.to('2026-03-17')
  const { attendance_group_id } = house.attendance.groups
    .plans(house.people.staff(worker.staff_id)!)
    .group(worker.staff_id, '2026-03-12')!
  house.attendance.groups.follow(worker.staff_id, attendance_group_id, 0, '2026-03-12')
  house.results.clockings.remove(worker.staff_id, '2026-03-11 18:00', '2026-03-19')
  for (const time of ['09:00', '18:00'])
    house.results.clockings.add({ staff_id: worker.staff_id, time: `2026-03-12 ${time}:00` })
  expect([overtimeOf(worker), daysOf(worker)[0]!.texts]).toEqual([[], ['未排班']])
})

// Working days and free days get opposite settings. The night starts on Friday and runs six hours
// into Saturday, so the outcome shows whose setting is followed: that of the Friday, for the night
// as a whole.
it.each([0, 1])(
  'wants punches for a night as the day on which it began: %i',
  async (is_clock_in_required) => {
    const me = house.people.staff(employee.staff_id)!
    const { overtime_rule_id, value } = house.attendance.overtimeRule(me)
    const kinds = [is_clock_in_required, 1 - is_clock_in_required, 1]
    house.attendance.overtime.change(me, {
      overtime_rule_id,
      value: value.map((one, index) => ({ ...one, ...PLAIN, is_clock_in_required: kinds[index]! })),
    })
    house.to('2026-03-12')
    await granted('13 20:00', '14 06:00')
    house.to('2026-03-17', '10:00')
    expect((await brought('13', '14')).balance).toBe(10)
    // Leaves him the punches of his shift and none for the night. The balance of 10 falls to 0
    // where Friday wants punches, and stays where it doesn't.
    await punched('13', '08:55,18:05')
    house.results.clockings.remove(employee.staff_id, '2026-03-14', '2026-03-15')
    // The punches were removed directly from the store, so both days are told as changed before
    // the balance is read again.
    house.results.changed.tell(employee.staff_id, '2026-03-13', '2026-03-14')
    expect((await brought('13', '14')).balance).toBe(is_clock_in_required ? 0 : 10)
  },
)

// From 18:00 to 21:00 only the hour after 20:00 lies outside the first shift. Once the shift ends
// at 16:00, all three hours do, and the balance follows without a new request.
it('follows a shift that is put right after overtime was granted', async () => {
  const worker = house.as(27)
  rule({ ...PLAIN, is_clock_in_required: 0 }, worker)
  works(worker, 13, '12:00-20:00')
  await granted('13 18:00', '13 21:00', { by: worker })
  expect((await brought('11', '11', worker)).balance).toBe(1)
  works(worker, 13, '08:00-16:00')
  expect((await brought('11', '11', worker)).balance).toBe(3)
})

// The rule is changed between the grant and the days. The two days still bring eight hours each,
// as they were agreed, and not the time between the punches.
it('keeps what was agreed for two whole days, though punches alone count by then', async () => {
  rule({ ...PLAIN, overtime_duration_unit: 2 })
  await granted('14', '15')
  rule(PUNCHED)
  house.to('2026-03-17', '10:00')
  expect(await brought('14', '15')).toEqual(all(16))
})

// He leaves the house on the 13th. When the balance and the report are read on the 16th, he still
// has to be found, with the two hours of the evening of the 12th.
it('brings what somebody has worked on his last day', async () => {
  const { ...who } = employee
  rule()
  const { code } = await house.as(5).post('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id: who.staff_id, expect_dimission_date: '2026-03-13', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  expect(code).toBe(200)
  await granted('12 19:00', '12 21:00')
  house.to('2026-03-16', '10:00')
  expect(await brought('12', '12', who)).toEqual(all(2))
})

// With no pause after the shift, overtime may follow the trip or outing at once at 18:00 and
// brings three hours. The text about the time spent elsewhere has to stay, and no punch may be
// missed.
it.each([
  ['senEvectionApproval', '19:00', '出差：09:00 至 18:00'],
  ['sendOutApproval', '19:00', '外出：09:00 至 18:00'],
  ['sendOutApproval', '18:00', '外出：09:00 至 18:00'],
])(
  'brings what was granted for the evening of a day that was spent elsewhere: %s, from %s',
  async (call, from, text) => {
    rule({ start_time_of_overtime: 0 })
    house.to('2026-03-12')
    await granted('12 09:00', '12 18:00', { call })
    await granted(`12 ${from}`, '12 21:00')
    house.to('2026-03-14', '10:00')
    // Compared as text: "18:00" is less than "19", but "19:00" isn't, because it is longer.
    expect(await brought('12')).toEqual(all(from < '19' ? 3 : 2, [text]))
  },
)

/**
 * Puts the given times in place of what was played for the day; an empty string leaves it without
 * punches. As a constant it exists only once the module has been read to this point, which is
 * enough for the tests above because their bodies run later.
 */
const punched = (day: string, times: string, who = employee) =>
  who.post('control/punches', { date: `2026-03-${day}`, times })
const abnormal = (name: string) => `desktop/customer.CustomerAttendanceAbnormal/${name}`
/** Personnel enters when somebody came and left, in the rows that the dialog offers. */
async function entered(day: string, times: string, who = employee) {
  // Officer 5 first opens the dialog for the day, and what it answers goes back with the form, so
  // the entry fits the shift that the dialog offers.
  const [officer, { staff_id }, date] = [house.as(5), who, `2026-03-${day}`]
  const { data } = await officer.get(abnormal('getStaffAttendanceGroupClasses'), { staff_id, date })
  const { attendance_value, shift_setting_list } = (
    data as {
      intraday: {
        attendance_value: { shift_setting_id: number } | null
        shift_setting_list: { values: { work_time: string; closing_time: string }[] }[]
      }
    }
  ).intraday
  // The times at which the shift begins and ends, part by part in one list, so that the time at an
  // index belongs to the punch at the same index.
  const dues = shift_setting_list[0]!.values.flatMap(({ work_time, closing_time }) => [
    work_time,
    closing_time,
  ])
  // Times are taken in pairs of coming and leaving. Of four times, the indexes 0 to 3 become part
  // 1 type 1, part 1 type 2, part 2 type 1 and part 2 type 2.
  const rows = times.split(',').map((time, index) => ({
    ...{ part: Math.floor(index / 2) + 1, type: (index % 2) + 1, status: 1 },
    ...{ attendance_day: date, attendance_time: dues[index], clock_time: `${date} ${time}` },
  }))
  // `attendance_value` may be null, and spreading that adds nothing to the form. The rows travel
  // as a JSON string within it, and the day is sent without dashes.
  const form = { staff_id, date: date.replaceAll('-', ''), ...attendance_value, day_type: 1, remark: '核实' }
  expect(await officer.post(abnormal('adjust'), { ...form, data: JSON.stringify(rows) })).toMatchObject({
    code: 200,
  })
}

// What counts is the time that is both granted and covered by punches, less the rest. From 10:20
// to 13:00 with an hour off at noon gives 1.67; from 09:03 to 18:00 gives 7.95. Who stays until
// 22:40 still gets the two hours until 21:00. No case may leave a text or a missing punch behind,
// not even that of the man who didn't come back.
it.each<[string, from: string, until: string, times: string, hours: number]>([
  ['came and left', '12 19:00', '12 21:00', '08:55,18:05,18:50,21:05', 2],
  ['stayed on from his shift', '12 19:00', '12 21:00', '08:55,21:05', 2],
  ['stayed on, though he had punched as that ended', '12 19:00', '12 21:00', '08:55,18:05,21:05', 2],
  ['stayed on after he had punched for it', '12 18:30', '12 21:00', '08:55,18:03,21:05', 2.5],
  ['stayed on much longer', '12 19:00', '12 21:00', '08:55,18:05,22:40,22:41', 2],
  ['stayed on, and punched at noon', '12 19:00', '12 21:00', '08:55,12:05,21:05', 2],
  ['went on to his shift', '12 06:00', '12 08:00', '05:55,08:55,18:05', 2],
  ['went on to it at once', '12 07:00', '12 08:30', '06:55,08:55,18:05', 1.5],
  ['left early', '12 19:00', '12 21:00', '08:55,18:05,18:50,20:30', 1.5],
  ['came before his day began', '12 05:30', '12 09:00', '04:50,18:05', 3.5],
  ['didn’t come back', '12 19:00', '12 21:00', '08:55,18:05', 0],
  ['came on his free day', '14 10:00', '14 13:00', '09:58,13:01', 2],
  ['came late', '14 10:00', '14 13:00', '10:20,13:01', 1.67],
  ['came a little late', '14 09:00', '14 18:00', '09:03,18:05', 7.95],
])('counts what somebody has punched himself: he %s', async (_, from, until, times, hours) => {
  rule()
  house.to('2026-03-12')
  await granted(from, until)
  house.to('2026-03-17')
  await punched(from.slice(0, 2), times)
  expect(await brought(from.slice(0, 2))).toEqual(all(hours))
})

// The punch of 05:32 ends the night, not that of 05:30, and 05:32 isn't taken for a new coming.
// The 13th gets 18:00 to 05:00, eleven hours. The 14th gets the 32 minutes after five and the two
// hours of the afternoon, together 2.53.
it('takes it for leaving when somebody punches twice after his night', async () => {
  rule(PUNCHED)
  house.to('2026-03-12')
  await granted('13 18:00', '14 05:30')
  house.to('2026-03-17')
  await punched('13', '09:00')
  await punched('14', '05:30,05:32,14:00,16:00')
  expect(overtimeOf(employee)).toEqual(['13 11', '14 2.53'])
})

/**
 * With three times the middle one ends the first request and begins the second; the case with a
 * pause has four. These lists stand before the table because it reads them while the module is
 * loaded.
 */
const AT_MIDNIGHT = ['14 20:00', '15 00:00', '15 03:00']
const BEFORE_WORK = ['12 20:00', '13 04:00', '13 08:30']
// Both requests meet in one night, and the border between them must neither lose time nor ask for
// a punch: 20:00 to 03:00 gives 7 whether he punches at midnight, once, twice or not at all. With
// a pause, 3 and 2.5 hours are added. Empty times keep the punches that were played.
it.each<[string, parts: string[], first: string, second: string, hours: number]>([
  ['until midnight and from then on, when he stays', AT_MIDNIGHT, '19:55', '03:05', 7],
  ['until midnight and from then on, when he punches once', AT_MIDNIGHT, '19:55', '00:01,03:05', 7],
  ['until midnight and from then on, when he leaves and comes', AT_MIDNIGHT, '19:55,23:58', '00:02,03:05', 7],
  ['until midnight and from then on, by his phone', AT_MIDNIGHT, '', '', 7],
  ['on until his shift, with a punch in between', BEFORE_WORK, '08:55,18:05,19:55', '05:30,18:05', 12.5],
  ['on until his shift, by his phone', BEFORE_WORK, '', '', 12.5],
  ['with a pause', ['14 20:00', '14 23:00', '15 00:30', '15 03:00'], '19:55,23:02', '00:25,03:05', 5.5],
])('counts a night that was asked for in two parts: %s', async (_, parts, first, second, hours) => {
  rule()
  house.to('2026-03-12')
  await granted(parts[0]!, parts[1]!)
  await granted(parts.at(-2)!, parts.at(-1)!)
  house.to('2026-03-17', '10:00')
  const [day, next] = [parts[0]!, parts.at(-1)!].map((time) => time.slice(0, 2)) as [string, string]
  if (first) await punched(day, first)
  if (second) await punched(next, second)
  expect(await brought(day, next)).toEqual(all(hours))
})

// The balance has to lie below the expected hours before personnel enter anything, which shows
// that the gain comes from the entry and wasn't there already.
it.each<[string, from: string, until: string, forgotten: string, put: string, hours: number]>([
  ['his evening', '12 18:00', '12 21:00', '08:55', '08:55,21:05', 2.5],
  ['a Saturday', '14 10:00', '14 13:00', '09:58', '09:58,13:05', 2],
  ['a Saturday of two parts', '14 09:00', '14 11:00', '08:58,11:02', '08:58,11:02,14:58,17:03', 4],
])(
  'counts what personnel enters for who has forgotten a punch: of %s',
  async (_, from, until, forgotten, put, hours) => {
    const day = from.slice(0, 2)
    rule()
    house.to('2026-03-12')
    await granted(from, until)
    // Two times make eleven characters, so only the case with four is longer than twelve and needs
    // a second request for the afternoon.
    if (put.length > 12) await granted('14 15:00', '14 17:00')
    house.to('2026-03-17')
    await punched(day, forgotten)
    expect((await brought(day)).balance).toBeLessThan(hours)
    await entered(day, put)
    expect(await brought(day)).toEqual(all(hours))
  },
)

// Each entry replaces the one before it as well as his own punches. From 10:20 it is 1.67 hours,
// and entering 10:00 afterwards raises it to 2, the rest at noon being taken off both times.
it('goes by what personnel enters last for a free day, though he has punched otherwise', async () => {
  rule()
  house.to('2026-03-12')
  await granted('14 10:00', '14 13:00')
  house.to('2026-03-17')
  await punched('14', '09:58,13:01')
  for (const [times, hours] of [
    ['10:20,13:05', 1.67],
    ['10:00,13:00', 2],
  ] as const) {
    await entered('14', times)
    expect(await brought('14')).toEqual(all(hours))
  }
})

// The functions in the table use `house` only when a test calls them. While the table is read, no
// house is open yet.
it.each<[string, ending: number, attend: (who: TestPerson) => void]>([
  ['by a roster', 27, ({ staff_id }) => house.attendance.turns.plan(staff_id, '2026-03-14', scheduledDay())],
  ['as they like', 26, (who) => letComeAsTheyLike('05:00', who)],
])(
  'lets personnel enter when somebody came on his free day, where people attend %s',
  async (_, ending, attend) => {
    const worker = house.as(ending)
    const { real_name: search } = house.people.staff(worker.staff_id)!
    attend(worker)
    rule({}, worker)
    house.to('2026-03-12')
    await granted('14 10:00', '14 13:00', { by: worker })
    house.to('2026-03-17')
    await punched('14', '', worker)
    expect(await brought('14', '14', worker)).toEqual(all(0))
    // Reads the 14th from the list that personnel see. The calendar counts from 0, so index 13 is
    // the 14th day of the month.
    const day = async () => {
      const query = { month: '2026-03', search }
      const { data } = await house.as(5).get(abnormal('list'), query)
      return (data as { list: { data: { calendar: object[] }[] } }).list.data[0]!.calendar[13]
    }
    // The dialog opens for no free day where people come and go as they like, unless it is like one that was worked.
    expect(await day()).toMatchObject({ abnormal_type: 8, abnormal_type_cn: '休息', is_adjust: 0 })
    await entered('14', '10:00,13:00', worker)
    expect(await brought('14', '14', worker)).toEqual(all(2))
    // The day stays a free one after the entry, but from now on it can be adjusted, though people
    // of the second group couldn't open the dialog for an untouched one.
    expect(await day()).toMatchObject({ abnormal_type_cn: '休息', is_adjust: 1 })
  },
)

// A lone 08:55 leaves the end of the evening open: nothing is brought, and one punch is missing
// rather than two. Made up for at 21:00, it closes both the shift and the overtime, which counts
// from 18:30 and so brings 2.5.
it('counts overtime whose end was forgotten once the missing punch is made up for', async () => {
  rule()
  house.to('2026-03-12')
  await granted('12 18:00', '12 21:00')
  house.to('2026-03-13', '10:00')
  await punched('12', '08:55')
  expect(await brought('12')).toMatchObject({ balance: 0, misses: 1 })
  const form = { repair_time: '2026-03-12 21:00:00', remarks: '忘记打卡' }
  const { data } = await employee.post(request('senRepairApproval'), form)
  for (const decider of [house.as(2), house.as(1)])
    await decider.post(request('approvalAction'), { ...(data as object), type: 1 })
  expect(await brought('12')).toEqual(all(2.5))
})

/** What "补卡" offers him for days of March, as "14 13:00". */
async function offered() {
  const { data } = await employee.get(request('getLackOfCardsList'))
  // Times are compared as text, which drops those before March. The cut keeps day and time, and
  // sorting makes the result independent of the order of the answer.
  const times = (data as string[]).filter((time) => time > '2026-03')
  return times.map((time) => time.slice(8, 16)).toSorted()
}
/**
 * Asks for the missing punch and has it approved by both deciders, so it counts as soon as this
 * returns.
 */
async function makeUpFor(time: string) {
  const form = { repair_time: `2026-03-${time}:00`, remarks: '忘记打卡' }
  const { data, msg } = await employee.post(request('senRepairApproval'), form)
  expect(msg).toBe('success')
  for (const decider of [house.as(2), house.as(1)])
    await decider.post(request('approvalAction'), { ...(data as object), type: 1 })
}

// One missing punch holds back the whole overtime, so the balance is 0 until it is made up for.
// The punch offered is the one that closes the gap: for a lone 21:05 that is the coming at 09:00,
// since he stayed on from his shift, and for 08:02 before an early start it is 06:00. After that
// nothing is offered any more.
it.each<[string, from: string, until: string, times: string, missed: string[], hours: number]>([
  ['leaving on a Saturday', '14 10:00', '14 13:00', '09:58', ['14 13:00'], 2],
  ['coming on a Saturday', '14 10:00', '14 13:00', '13:02', ['14 10:00'], 2],
  ['leaving after a night', '13 20:00', '14 06:00', '08:55,18:05,19:50', ['14 06:00'], 10],
  ['leaving after a night before his work', '12 20:00', '13 06:00', '08:55,18:05,19:50', ['13 06:00'], 10],
  ['leaving late, when he had come once more', '12 19:00', '12 21:00', '08:55,18:05,18:50', ['12 21:00'], 2],
  [
    'leaving late, when he had only punched as it began',
    '12 19:00',
    '12 21:00',
    '08:55,18:58',
    ['12 21:00'],
    2,
  ],
  ['leaving late, when he had stayed on', '12 19:00', '12 21:00', '08:55', ['12 21:00'], 2],
  ['coming in the morning', '12 19:00', '12 21:00', '21:05', ['12 09:00'], 2],
  ['coming to what goes on into his work', '12 07:00', '12 09:00', '18:05', ['12 07:00'], 2],
  ['coming before his work', '12 06:00', '12 08:00', '08:02,08:55,18:05', ['12 06:00'], 2],
  ['coming before his work, when he went on to that', '12 06:00', '12 08:00', '08:02,18:05', ['12 06:00'], 2],
  ['leaving on a day that is overtime as a whole', '14', '14', '09:10', ['14 18:00'], 8],
])(
  'offers to make up for a punch of his overtime that he has forgotten: %s',
  async (_, from, until, times, missed, hours) => {
    // "14" alone stands for a whole day, which wants the unit for days; the end of that day is
    // then offered as 18:00.
    rule({ overtime_duration_unit: from.length > 2 ? 1 : 2 })
    house.to('2026-03-12')
    await granted(from, until)
    house.to('2026-03-17')
    await punched(from.slice(0, 2), times)
    expect((await brought('12', '16')).balance).toBe(0)
    expect(await offered()).toEqual(missed)
    await makeUpFor(missed.at(-1)!)
    expect(await brought(from.slice(0, 2))).toEqual(all(hours))
    expect(await offered()).toEqual([])
  },
)

// With 05:55 alone he may have left after the overtime at 08:00 or after his shift at 18:00, so
// both are offered. Choosing 18:00 means that he went on from one to the other; it settles both,
// and the offer of 08:00 disappears.
it('offers also the leaving of his shift to who has left neither that nor his overtime before it', async () => {
  rule()
  house.to('2026-03-12')
  await granted('12 06:00', '12 08:00')
  house.to('2026-03-17')
  await punched('12', '05:55')
  expect(await offered()).toEqual(['12 08:00', '12 18:00'])
  await makeUpFor('12 18:00')
  expect([await offered(), await brought('12')]).toEqual([[], all(2)])
})

// Here the punch is made up for first and the overtime is granted afterwards, right next to it.
// The repaired punch at 18:00 or 09:00 sits on the very border of the new overtime and must not
// count as having gone home or having come only then.
it.each([
  ['left', '18:00', '08:55', '12 18:00', '12 21:00', 2.5],
  ['come', '09:00', '18:05', '12 07:00', '12 09:00', 2],
])(
  'brings what is granted for the time after or before somebody has made up for having %s',
  async (_, missed, times, from, until, hours) => {
    rule()
    house.to('2026-03-17')
    await punched('12', times)
    await makeUpFor(`12 ${missed}`)
    await granted(from, until)
    expect(await brought('12')).toEqual(all(hours))
    expect(await offered()).toEqual([])
  },
)

// A missing punch is offered only where the others suggest that he was there. Who came for his
// shift only, or left before or shortly after the overtime would have begun, has forgotten
// nothing. In the fourth case the offer of 09:00 belongs to the shift and not to the overtime.
it.each<[string, from: string, until: string, times: string, missed: string[]]>([
  ['hasn’t come at all', '14 10:00', '14 13:00', '', []],
  ['has left early', '14 10:00', '14 13:00', '09:58,11:30', []],
  ['had gone home before it', '14 14:00', '14 17:00', '08:50,12:30', []],
  ['has left his work on time', '12 19:00', '12 21:00', '18:05', ['12 09:00']],
  ['has left his work early', '12 19:00', '12 21:00', '08:55,14:30', []],
  ['has come for his shift only', '12 06:00', '12 08:00', '08:55,18:05', []],
  ['has gone home from his work after a while', '12 19:00', '12 21:00', '08:55,18:35', []],
  ['has gone home from his work just before it', '12 18:30', '12 21:00', '08:55,18:20', []],
])('offers nothing for the overtime of who %s', async (_, from, until, times, missed) => {
  rule()
  house.to('2026-03-12')
  await granted(from, until)
  house.to('2026-03-17')
  await punched(from.slice(0, 2), times)
  expect(await offered()).toEqual(missed)
})

// The two parts of the day are judged apart: the afternoon from 14:00 to 17:00 brings three hours,
// and the morning he stayed away from is no forgotten punch.
it('offers nothing for a morning of overtime to who came in the afternoon', async () => {
  rule()
  house.to('2026-03-12')
  await granted('14 09:00', '14 12:00')
  await granted('14 14:00', '14 17:00')
  house.to('2026-03-17')
  await punched('14', '13:58,17:03')
  expect([await offered(), await brought('14')]).toEqual([[], all(3)])
})

// He comes by his own phone at 09:50 and doesn't punch again. On the same evening nothing is said,
// since he could still be there; the message about 13:00 comes the next morning.
it('tells in the morning who has forgotten to punch as he left his overtime, until that is taken back', async () => {
  rule()
  house.to('2026-03-12')
  const saturday = await granted('14 10:00', '14 13:00')
  house.to('2026-03-14', '09:50')
  const phone = house.signIn(3, 'phone')
  const [place] = house.attendance.places.all(house.people.staff(employee.staff_id)!)
  expect((await phone.post('site/clocking/punch', place)).msg).toBe('success')
  const told = async () => {
    const { data } = await employee.get('desktop/platform.MessageReminder/notifyList')
    const { list } = data as { list: { data: { day?: string }[] } }
    return list.data.filter(({ day }) => day === '20260314')
  }
  house.to('2026-03-14', '20:00')
  expect([await told(), await offered()]).toEqual([[], []])
  house.to('2026-03-15', '10:00')
  expect(await told()).toMatchObject([{ attendance_time: '13:00', processing_status_cn: '待处理' }])
  await employee.post(request('revoke'), { ...saturday, remarks: '没有加班' })
  for (const decider of [house.as(2), house.as(1)])
    await decider.post(request('approvalAction'), { ...saturday, type: 1 })
  // Taking the overtime back doesn't delete the message but marks it as dealt with, and the punch
  // is no longer offered.
  expect(await told()).toMatchObject([{ processing_status_cn: '已处理' }])
  expect(await offered()).toEqual([])
})

// Five hours are agreed by a plain rule, and the rule is changed before the day comes. Whatever
// the change, the balance must stay at 5 as it was granted: when the rule changes, when the day is
// planned again, and when the day is over.
it.each<[string, since: object]>([
  ['gives nothing any more', { is_open: 0 }],
  ['gives half as much', { overtime_change_value: 0.5 }],
  ['gives pay', { overtime_change: 2 }],
  ['counts punches alone', { calculation_method: Calculation.punched }],
  ['wants punches', { is_clock_in_required: 1 }],
  ['is a new one that does so', { calculation_method: Calculation.punched, is_clock_in_required: 1 }],
])('keeps what was agreed of overtime, though its rule %s by then', async (_, since) => {
  const plain = { is_deduct_rest_time: 0, is_clock_in_required: 0 }
  rule(plain)
  await granted('14 10:00', '14 15:00')
  expect((await brought('11')).balance).toBe(5)
  house.to('2026-03-13')
  rule({ ...plain, ...since })
  // Tells that the 14th was planned anew, which gives the house cause to look again at what the
  // overtime of that day brings.
  house.attendance.groups.replanned.tell([employee.staff_id], '2026-03-14', '2026-03-14')
  expect((await brought('11')).balance).toBe(5)
  house.to('2026-03-17', '10:00')
  expect(await brought('14')).toEqual(all(5))
})

// From 10:00 to 12:40 are 2.67 hours, which the rule of the grant turns into 3, while a later rule
// may not touch them. Around the shift, 07:00 to 09:00 and 18:00 to 20:20 make 4.33, brought up to
// 5. The rule is changed once more after the days to show that the hours hold then too.
it.each<[string, from: string, until: string, granted: object, since: object, hours: number]>([
  ['is rounded up', '14 10:00', '14 12:40', { overtime_duration_method: 3 }, {}, 3],
  ['is rounded to the nearest hour', '14 10:00', '14 12:40', { overtime_duration_method: 4 }, {}, 3],
  ['is rounded around a shift', '12 07:00', '12 20:20', { overtime_duration_method: 3 }, {}, 5],
  ['has a rest by a later rule', '14 09:00', '14 18:00', {}, { is_deduct_rest_time: 1 }, 9],
  ['is rounded by a later rule', '14 10:00', '14 12:40', {}, { overtime_duration_method: 2 }, 2.67],
])('brings the hours that were granted, though it %s', async (_, from, until, then, since, hours) => {
  const plain = { is_deduct_rest_time: 0, start_time_of_overtime: 0, is_clock_in_required: 0 }
  rule({ ...plain, ...then })
  await granted(from, until)
  rule({ ...plain, ...then, ...since })
  expect((await brought('11')).report).toBe(hours)
  house.to('2026-03-17')
  rule({ ...plain, overtime_duration_method: 2 })
  expect(await brought('12', '16')).toEqual(all(hours))
})

// From 09:00 to 18:00 with the rest taken off are 8 hours. When the day becomes a late shift from
// 16:00, the hours until then remain, seven less one for the rest, so 6. The early shift leaves
// the two hours after it.
it.each<[string, shift: string, hours: number]>([
  ['all but two hours', '早班', 2],
  ['two hours', '晚班', 6],
  ['none', '', 8],
])('takes off only what has become a shift: %s', async (_, shift, hours) => {
  const worker = house.as(27)
  house.attendance.turns.plan(worker.staff_id, '2026-03-14', scheduledDay())
  rule({ is_clock_in_required: 0 }, worker)
  await granted('14 09:00', '14 18:00', { by: worker })
  if (shift) plan(worker, 14, shift)
  expect(await brought('11', '11', worker)).toEqual(all(hours))
})

// He uses his own phone only towards the end, so the beginning rests on the punch that was played
// for him. His own punch must add to that one and not replace it, or the overtime would lack its
// start.
it.each<[string, from: string, until: string, times: string[], hours: number]>([
  ['only as it ends', '14 10:00', '14 13:00', ['14 13:02'], 2],
  ['from its end on, which was early', '15 06:00', '15 09:30', ['15 09:38'], 3.5],
  ['from the shift on that follows', '12 06:30', '12 09:00', ['12 08:48', '12 18:05'], 2.5],
])(
  'keeps that his phone was played as his overtime began, when he punches himself %s',
  async (_, from, until, times, hours) => {
    rule()
    house.to('2026-03-12', '00:30')
    await granted(from, until)
    const phone = house.signIn(3, 'phone')
    const [place] = house.attendance.places.all(house.people.staff(employee.staff_id)!)
    for (const time of times) {
      house.to(`2026-03-${time.slice(0, 2)}`, time.slice(3))
      expect((await phone.post('site/clocking/punch', place)).msg).toBe('success')
    }
    house.to('2026-03-17', '10:00')
    expect(await brought(from.slice(0, 2))).toEqual(all(hours))
  },
)

// The five hours from 10:00 to 15:00 were agreed at one for one and stay so. The sixth, until
// 16:00, counts by the new rule at two for one, so the balance is 5 + 2 = 7, while the report
// shows the six hours themselves.
it('counts beside what was agreed how much longer somebody was there, once punches alone count', async () => {
  const plain = { is_deduct_rest_time: 0, is_clock_in_required: 0 }
  rule(plain)
  await granted('14 10:00', '14 15:00')
  house.to('2026-03-13')
  rule({ ...plain, calculation_method: Calculation.punched, overtime_change_value: 2 })
  house.to('2026-03-17')
  await punched('14', '10:00,16:00')
  expect(await brought('14')).toMatchObject({ balance: 7, report: 6 })
})

// What was agreed wanted punches. Turning to a rule that counts punches alone must not bring the
// granted hours to somebody who wasn't there, whether on a free day without punches or on an
// evening after he had left.
it.each([
  ['14 10:00', '14 15:00', ''],
  ['12 19:00', '12 21:00', '08:55,18:05'],
])(
  'brings nothing to who went without it, though punches alone count by then: from %s',
  async (from, until, times) => {
    rule()
    await granted(from, until)
    rule({ calculation_method: Calculation.punched })
    house.to('2026-03-17')
    await punched(from.slice(0, 2), times)
    expect((await brought('12', '16')).balance).toBe(0)
  },
)

/** A state that an earlier version has left, opened on the 17th with what is due by then. */
function openedLater(data: string, before: string) {
  // Requests said little of the rule by which they were agreed.
  house.service.db.exec(`UPDATE approvals SET details = json_object(
      'overtime_mode', details -> '$.overtime_days[0].rule.overtime_mode',
      'overtime_worth', details -> '$.overtime_days[0].worth',
      'overtime_ratio', details -> '$.overtime_days[0].rule.overtime_change_value',
      'overtime_punches', details -> '$.overtime_days[0].rule.is_clock_in_required')
    WHERE details -> 'overtime_days' IS NOT NULL;
    DELETE FROM schema_steps WHERE module = 'agreed overtime'`)
  // What a test changes itself comes after the common part, so its statements find the approvals
  // already cut down to the four fields and can remove some of these.
  house.service.db.exec(before)
  // Closed before the folder is opened a second time. From here on the global `house` is of no
  // use, and a test has to work with the one that is returned.
  house.close()
  const again = openHouse({ data })
  // The clock is set before the modules are started and the due jobs run, since what is due
  // depends on the time.
  again.service.clock.set(Date.parse('2026-03-17T10:00'))
  modules.forEach((module) => module(again))
  again.jobs.catchUp()
  return again
}
/** It is kept in a folder. */
function keepState() {
  const data = mkdtempSync(join(tmpdir(), 'velqa-overtime-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  // Replaces the house that `beforeEach` opened, so this has to be called before a test changes
  // anything: rules or requests made earlier would be gone. `employee` is signed in again because
  // the old one belongs to the closed house.
  house.close()
  house = openTestHouse({ data })
  employee = house.as(3)
  return data
}
/**
 * Does for a reopened house what `brought` does for the global one, which is closed by then.
 */
function balanceIn(later: House, staff_id: number) {
  const kind = later.leaves.kinds(1001).find((one) => one.from_overtime)!
  return later.leaves.balances.left(later.people.staff(staff_id)!, kind)
}

// Puts the state back to one with neither the punches of the evening and the Saturday nor the
// balance. Opening it has to bring both requests of two hours, 4 in all, although no punch bears
// them out.
it('counts what was granted before in a state for which no phone was played', async () => {
  const data = keepState()
  rule()
  house.to('2026-03-12')
  await granted('12 19:00', '12 21:00')
  await granted('14 09:00', '14 11:00')
  house.to('2026-03-17', '10:00')
  expect(await brought('11', '16')).toEqual(all(4))
  const { staff_id } = employee
  const again = openedLater(
    data,
    `DELETE FROM clockings WHERE time > '2026-03-12 18:20' AND time < '2026-03-13' OR time LIKE '2026-03-14%';
    DELETE FROM clockings WHERE time LIKE '2026-03-12 08:%';
    DELETE FROM vacation_balances WHERE staff_approval_id > 0;
    ALTER TABLE absences RENAME COLUMN kind TO why;
    UPDATE absences SET why = '加班中';
    UPDATE schema_steps SET seen = 2 WHERE module IN ('absences', 'attendance rounds')`,
  )
  const staff = again.people.staff(staff_id)!
  const days = again.results.of(staff)(staff).between('2026-03-11', '2026-03-16')
  expect(balanceIn(again, staff_id)).toBe(4)
  // Two entries of two hours, for the 12th and the 14th; the days between them have none and are
  // left out.
  expect(overtimeByDay(again, staff)(staff, days).map(({ hours }) => hours)).toEqual([2, 2])
  // What he had forgotten stays so.
  expect(days[1]!.texts).toEqual(['上班缺卡（09:00）'])
  again.close()
  // Something open has to stand here for `afterEach` to close.
  house = openTestHouse()
})

// Two hours at two for one were worth 4 when they were granted. The approvals lose their ratio, in
// one case also their worth, and the balance must still read 4 after opening.
it.each<[string, day: number, before: string]>([
  [
    'before rules kept their past',
    12,
    `UPDATE approvals SET details = json_remove(details, '$.overtime_worth', '$.overtime_ratio');
     DELETE FROM overtime_rule_changes; UPDATE schema_steps SET seen = 2 WHERE module = 'attendance rounds'`,
  ],
  [
    'for a day to come',
    20,
    `UPDATE approvals SET details = json_remove(details, '$.overtime_ratio');
     UPDATE schema_steps SET seen = 3 WHERE module = 'attendance rounds'`,
  ],
])('leaves what overtime has brought in an earlier state: granted %s', async (_, day, before) => {
  const data = keepState()
  const plain = { is_deduct_rest_time: 0, start_time_of_overtime: 0, is_clock_in_required: 0 }
  rule({ ...plain, overtime_change_value: 2 })
  await granted(`${day} 19:00`, `${day} 21:00`)
  house.to('2026-03-17')
  const { staff_id } = employee
  // Only for the day that is over: the present rule says one for one, so working the balance out
  // by it would give 2 and show up.
  if (day < 17) rule({ ...plain, overtime_change_value: 1 })
  const again = openedLater(data, before)
  expect(balanceIn(again, staff_id)).toBe(4)
  const me = again.people.staff(staff_id)!
  const { overtime_rule_id, value } = again.attendance.overtimeRule(me)
  // Closes the rule altogether and has the day settled again. What was brought before may not
  // vanish with it.
  const nothing = value.map((one) => ({ ...one, is_open: 0 }))
  again.attendance.overtime.change(me, { overtime_rule_id, value: nothing })
  again.results.changed.tell(staff_id, `2026-03-${day}`, `2026-03-${day}`)
  expect(balanceIn(again, staff_id)).toBe(4)
  again.close()
  house = openTestHouse()
})

// Nine hours less the rest are 8, and the late shift from 16:00 takes two of them, so 6 stand when
// the state is opened. Settling the day again may not take them off a second time.
it('leaves what overtime to come has brought in an earlier state, though a part of it is a shift by now', async () => {
  const data = keepState()
  const worker = house.as(27)
  const { staff_id } = worker
  house.attendance.turns.plan(staff_id, '2026-03-21', scheduledDay())
  rule({ is_clock_in_required: 0 }, worker)
  await granted('21 09:00', '21 18:00', { by: worker })
  plan(worker, 21, '晚班')
  const again = openedLater(
    data,
    `UPDATE approvals SET details = json_remove(details, '$.overtime_ratio');
     UPDATE schema_steps SET seen = 3 WHERE module = 'attendance rounds'`,
  )
  again.results.changed.tell(staff_id, '2026-03-21', '2026-03-21')
  expect(balanceIn(again, staff_id)).toBe(6)
  // More of it becomes one later.
  const { shifts, turns } = again.attendance
  const early = shifts.all(again.people.staff(staff_id)!).find((one) => one.shift_name === '早班')!
  turns.plan(staff_id, '2026-03-21', scheduledDay(early.shift_setting_id))
  // A change of plan after the opening still counts: with the early shift only the two hours from
  // 16:00 to 18:00 are left.
  expect(balanceIn(again, staff_id)).toBe(2)
  again.close()
  house = openTestHouse()
})

// The days begin at noon, but the statements move the punches of the old state to 09 and 18
// o'clock, as if played without regard to that. Opening must leave them there, while the 18th and
// 19th, played afterwards, begin at noon or later.
it('leaves the days of an earlier state, for which phones were played before they had begun', async () => {
  const data = keepState()
  letComeAsTheyLike('12:00')
  house.to('2026-03-17', '14:00')
  const { staff_id } = employee
  const again = openedLater(
    data,
    `UPDATE clockings SET time = replace(replace(time, ' 12:', ' 09:'), ' 22:', ' 18:')
       WHERE staff_id = ${staff_id} AND time > '2026-03-12';
     UPDATE schema_steps SET seen = 4 WHERE module = 'attendance rounds'`,
  )
  again.service.clock.set(Date.parse('2026-03-20T11:00'))
  again.jobs.catchUp()
  const staff = again.people.staff(staff_id)!
  const days = again.results.of(staff)(staff).between('2026-03-11', '2026-03-19')
  const hours = days.map(({ punches }) => punches.map(({ time }) => time.slice(11, 13)).join())
  // One entry per day from the 11th to the 19th. The two empty ones are the weekend, and the first
  // comes from before the group was changed.
  expect(hours).toEqual(['08,18', '09,18', '09,18', '', '', '09,18', '09,18', '13,22', '12,22'])
  again.close()
  house = openTestHouse()
})

// Eight hours are written into the balance for the 12th, a working day on which the present
// reckoning gives nothing to people who come as they like. They stay until that very day is told
// as changed.
it('leaves what punches have brought in an earlier state, in the report as in the balance, until that day changes', async () => {
  const data = keepState()
  letComeAsTheyLike()
  rule(PUNCHED)
  house.to('2026-03-17', '10:00')
  const { staff_id } = employee
  const kind = house.leaves.kinds(1001).find((one) => one.from_overtime)!
  const again = openedLater(
    data,
    `INSERT INTO vacation_balances (staff_id, vacation_setting_id, hours, reason, issuing_time, start_date, end_date)
       VALUES (${staff_id}, ${kind.vacation_setting_id}, 8, '', '2026-03-13 09:30:00', '2026-03-12', '2026-09-12');
     DROP TABLE working_days_since; DELETE FROM schema_steps WHERE module = 'working days'`,
  )
  const me = again.people.staff(staff_id)!
  // Hides the helper of the same name. The first number is the balance and the rest are the hours
  // by day, so [8, 8] means that both agree on the 12th, and [0] that the day has dropped out.
  const brought = () => {
    const days = again.results.of(me)(me).between('2026-03-12', '2026-03-13')
    return [balanceIn(again, staff_id), ...overtimeByDay(again, me)(me, days).map(({ hours }) => hours)]
  }
  expect(brought()).toEqual([8, 8])
  again.results.changed.tell(staff_id, '2026-03-13', '2026-03-13')
  // Telling the 13th settles only that day and leaves the hours of the 12th alone.
  expect(brought()).toEqual([8, 8])
  again.results.changed.tell(staff_id, '2026-03-12', '2026-03-12')
  expect(brought()).toEqual([0])
  again.close()
  house = openTestHouse()
})

// The house is closed on the evening of the 13th and opened again on the 17th, so nothing ran when
// the day ended. The two hours from 18:00 to 20:00 have to be found afterwards.
it('counts what punches bring on a day that was over while the service was off for an update', () => {
  const data = keepState()
  rule(PUNCHED)
  house.to('2026-03-13', '20:00')
  const { staff_id } = employee
  house.results.clockings.add({ staff_id, time: '2026-03-13 20:00:00' })
  const again = openedLater(
    data,
    `DROP TABLE working_days_since; DELETE FROM schema_steps WHERE module = 'working days'`,
  )
  const me = again.people.staff(staff_id)!
  const days = again.results.of(me)(me).between('2026-03-13', '2026-03-13')
  expect(overtimeByDay(again, me)(me, days)).toMatchObject([{ hours: 2 }])
  again.close()
  house = openTestHouse()
})

// The state is closed at noon on the Sunday, when one of the two days is over and the other isn't.
// After opening, both have to be there, twice eight hours, with neither lost nor counted again.
it('brings all of a weekend of overtime in the middle of which an update came', async () => {
  const data = keepState()
  rule({ overtime_duration_unit: 2 })
  await granted('14', '15')
  house.to('2026-03-15', '12:00')
  const { staff_id } = employee
  // A service that opens a state asks what day it is.
  vi.useFakeTimers({ now: house.service.clock.now(), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // The empty string adds no statement of its own; only the common part of `openedLater` is
  // applied.
  const again = openedLater(data, '')
  expect(balanceIn(again, staff_id)).toBe(16)
  again.close()
  house = openTestHouse()
})
