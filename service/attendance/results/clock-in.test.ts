/*
 * Plays days of work through the phone calls `today` and `punch`, with a clock set by hand, and
 * compares what they answer. `open` signs somebody in and returns the handles that most cases
 * share: the clock, the two calls, and ways to change the rules of his group and the default
 * shift. The cases cover which day a punch belongs to, how made-up punches give way to real ones,
 * when punching is refused, and how free or unplanned days are treated. The order of steps counts,
 * as earlier punches stay for later ones.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { scheduledDay, UNPLANNED } from '../groups/groups-plans.ts'

/** Somebody with a phone, whose group can be given other rules from the 12th on. */
function open(ending = 3) {
  const house = openTestHouse()
  const phone = house.signIn(ending, 'phone')
  const me = house.people.staff(phone.staff_id)!
  const { groups, places, shifts } = house.attendance
  const [place] = places.all(me)
  return {
    house,
    me,
    // Without an offset the time is local, and `12T00:30` works as well as `11T09:12:30`.
    clock: (time: string) => house.service.clock.set(new Date(`2026-03-${time}`).getTime()),
    today: async () => (await phone.post('site/clocking/today')).data as Record<string, unknown>,
    punch: async (more = {}) => (await phone.post('site/clocking/punch', { ...place, ...more })).msg,
    rule(change: object, plan = {}) {
      // Takes the group as it stands on the 12th and lays the changes over it, so rules that a
      // case doesn't name are kept.
      const { attendance_group_id, ...group } = groups.plans(me).group(me.staff_id, '2026-03-12')!
      const attendance_value = { ...group.attendance_value, ...plan }
      const scope = { staff: [], leftOut: [] }
      groups.save(me, { ...group, ...change, attendance_value }, scope, '2026-03-12', attendance_group_id)
    },
    shift: (change: object, segment = {}) => {
      const { shift_setting_id, values } = shifts.all(me).find((one) => one.is_default)!
      // `segment` goes into each of the shift's times, and `change` comes last, so it could also
      // replace `values` as a whole.
      shifts.change(me, {
        shift_setting_id,
        values: values.map((one) => ({ ...one, ...segment })),
        ...change,
      })
    },
  }
}

it('punches for the day that runs, at a place of the group', async () => {
  const { house, me, clock, today, punch } = open()
  clock('11T09:12:30')
  expect(await punch()).toBe('success')
  expect(await today()).toMatchObject({
    date: '2026-03-11',
    plan: '标准班',
    slots: [
      { name: '上班', due: '09:00', time: '09:12', status: '迟到' },
      { name: '下班', due: '18:00', time: '', status: '未打卡' },
    ],
  })
  // Whoever works until late leaves the day on which he came.
  clock('12T01:05:00')
  // 0 is no place of the group, so this is refused and leaves no punch behind; the list below
  // would have three otherwise.
  expect(await punch({ clock_in_mode_setting_id: 0 })).toBe('请选择打卡地点')
  await punch()
  // 01:05 on the 12th still belongs to the 11th, and the mark 次日 tells it from a time of that
  // morning.
  expect(await today()).toMatchObject({ date: '2026-03-11', punches: ['09:12', '次日01:05'] })
  expect(house.results.of(me)(me).between('2026-03-11', '2026-03-11')[0]!.punches).toMatchObject([
    { time: '2026-03-11 09:12:30', machine_name: '公司', clocking_address: '上海市浦东新区张杨路500号' },
    {},
  ])
  clock('14T12:00:00')
  expect(await today()).toMatchObject({ plan: '休息', slots: [] })
  house.close()
})

it('keeps that somebody came, when he punches himself only as he leaves', async () => {
  const { house, me, clock, today, punch } = open()
  clock('12T18:20:00')
  // Makes up the punches that are due by now, which is why two stand there before he has punched.
  house.jobs.catchUp()
  const { punches } = (await today()) as { punches: string[] }
  expect(punches).toHaveLength(2)
  // 18:20 is nearer to 18:00 than to 09:00, so his own punch takes the place of the one for
  // leaving and the made-up arrival stays.
  await punch()
  const both = { punches: [punches[0], '18:20'], slots: [{ time: punches[0] }, { time: '18:20' }] }
  expect(await today()).toMatchObject(both)
  // Also when something about that day turns out otherwise.
  house.attendance.groups.changedSince.tell(me.staff_id, '2026-03-12')
  expect(await today()).toMatchObject(both)
  house.close()
})

it('counts nothing that was made up for the time at which somebody punches himself', async () => {
  const { house, shift, clock, today, punch } = open()
  // 105 minutes after 09:00 and 435 before 18:00: the punch counts for coming and replaces the one
  // made up for it.
  clock('12T10:45:00')
  house.jobs.catchUp()
  expect((await today()).punches).toHaveLength(1)
  await punch()
  expect(await today()).toMatchObject({ punches: ['10:45'], slots: [{ status: '迟到' }, {}] })
  clock('12T19:00:00')
  house.jobs.catchUp()
  // Having punched himself that day, he gets no leaving time made up for him.
  expect((await today()).punches).toEqual(['10:45'])

  // What nobody has to punch is no guess.
  shift({}, { closing_clock_in: 2 })
  clock('13T19:00:00')
  house.jobs.catchUp()
  // The leaving slot asks for no punch, so 19:00 counts for coming and the made-up arrival goes;
  // 18:00 stays.
  await punch()
  expect((await today()).punches).toEqual(['18:00', '19:00'])
  house.close()
})

/**
 * Around 09:00 and 18:00 these windows run from 08:00 to 11:00 and from 17:00 to 22:00, which is
 * why 13:00 and 22:01 fall outside.
 */
const WINDOWS = {
  start_work_before: '1:0',
  start_work_after: '2:0',
  start_closing_before: '1:0',
  start_closing_after: '4:0',
}
const OUTSIDE = '不在打卡时间范围内，无法打卡'
type Given = (with_: ReturnType<typeof open>) => unknown
// Each row has a name, a change of the rules and the answer expected at each time. Times stand in
// order, since the clock moves through them one by one in the same house.
it.each<[string, Given, Record<string, string>]>([
  [
    'phones may not be used, though a place is still chosen',
    ({ rule }) => rule({ clock_in_mode_open: 0 }),
    { '12T09:00': '考勤组未开启地点打卡，不能用手机打卡' },
  ],
  ['a remark is asked for', ({ rule }) => rule({ take_remarks: 1 }), { '12T09:00': '请填写打卡备注' }],
  [
    'only around the times of a shift',
    ({ rule }) => rule({}, { is_no_allow_clock_invalid: 1 }),
    { '12T05:30': 'success', '12T22:59': 'success', '12T23:40': OUTSIDE, '13T04:30': OUTSIDE },
  ],
  [
    'only in the windows of a shift',
    ({ rule, shift }) => {
      // Both changes are needed: without this flag of the group, `fault` lets any time pass before
      // it looks at windows.
      rule({}, { is_no_allow_clock_invalid: 1 })
      shift({ show_clock_in_period: 1 }, WINDOWS)
    },
    { '13T07:30': OUTSIDE, '13T08:30': 'success', '13T13:00': OUTSIDE, '13T22:01': OUTSIDE },
  ],
  [
    'around approved overtime as well',
    ({ house, me, rule }) => {
      rule({}, { is_no_allow_clock_invalid: 1 })
      // 23:40 is refused by the plain rule two rows up; here it lies ten minutes after the end of
      // the overtime and passes.
      const overtime = { start_time: '2026-03-12 19:00', end_time: '2026-03-12 23:30' }
      house.whereabouts.add(1, me.customer_id, { staff_id: me.staff_id, kind: 'overtime', ...overtime })
    },
    { '12T23:40': 'success' },
  ],
  [
    'not on free days, unless he works overtime',
    ({ house, me, rule }) => {
      rule({ type: 3 })
      // 13:55 is five minutes early and passes. A day later the overtime ended 21 hours ago, so
      // the free day counts again.
      const overtime = { start_time: '2026-03-14 14:00', end_time: '2026-03-14 17:00' }
      house.whereabouts.add(1, me.customer_id, { staff_id: me.staff_id, kind: 'overtime', ...overtime })
    },
    { '14T13:55': 'success', '15T14:00': '休息日不允许打卡' },
  ],
  [
    'through a night of overtime that goes on between them',
    ({ house, me, rule }) => {
      rule({ type: 3 })
      // At 00:50 the overtime of the evening before still runs, while 14:00 is eight hours past
      // its end.
      const overtime = { start_time: '2026-03-14 20:00', end_time: '2026-03-15 06:00' }
      house.whereabouts.add(1, me.customer_id, { staff_id: me.staff_id, kind: 'overtime', ...overtime })
    },
    { '14T19:55': 'success', '15T00:10': 'success', '15T00:50': 'success', '15T14:00': '休息日不允许打卡' },
  ],
  [
    'not on free days',
    ({ rule }) => rule({ type: 3 }),
    { '13T09:00': 'success', '14T10:00': '休息日不允许打卡' },
  ],
])('punches by the rules of his group: %s', async (_, given, expected) => {
  const one = open()
  // Lies before the earliest time in the table, 12T05:30, so the clock runs forward in every row.
  one.clock('12T00:30')
  given(one)
  const told: Record<string, string> = {}
  for (const time of Object.keys(expected)) {
    one.clock(time)
    told[time] = await one.punch()
  }
  expect(told).toEqual(expected)
  one.house.close()
})

// By first and last punch, 10:00 to 15:00 makes 5 hours; in turns, 10:00 to 12:00 and 13:00 to
// 15:00 make 4.
it.each([
  ['first and last', 1, ['上班 10:00', '下班 15:00'], 5],
  ['in turns, so that breaks count', 2, ['上班 10:00', '下班 12:00', '上班 13:00', '下班 15:00'], 4],
])('takes punches of a free day %s', async (_, type, shown, hours) => {
  const { house, me, rule, clock, today, punch } = open()
  const { overtime_rule_id, value } = house.attendance.overtimeRule(me)
  house.attendance.overtime.change(me, {
    overtime_rule_id,
    value: value.map((one) => ({ ...one, calculation_method: 3, total_less: 150 })),
  })
  clock('12T00:30')
  rule({ type })
  for (const hour of [10, 12, 13, 15]) {
    clock(`14T${hour}:00`)
    await punch()
  }
  const { slots } = (await today()) as { slots: { name: string; time: string }[] }
  expect(slots.map(({ name, time }) => `${name} ${time}`)).toEqual(shown)
  const month = { start_date: '20260314', end_date: '20260314', search: me.real_name }
  const report = async (name: string) => {
    const path = `desktop/customer.CustomerAttendanceStatistics/${name}`
    return ((await house.as(1).get(path, month)).data as { list: { data: object[] } }).list.data[0]
  }
  expect(await report('monthlyReport')).toMatchObject({ attendance_data: { rest_rest: hours, late: 0 } })
  expect(await report('lineData')).toMatchObject({ staffRestHours: hours, overRestHours: hours })
  house.close()
})

it('lets who has no shift yet choose one, where his group allows it', async () => {
  const house = openTestHouse()
  const phone = house.signIn(26, 'phone')
  const me = house.people.staff(phone.staff_id)!
  house.service.clock.set(new Date('2026-03-11T11:55:00').getTime())
  const { groups, turns } = house.attendance
  const { attendance_group_id } = groups.plans(me).group(me.staff_id, '2026-03-11')!
  // Takes the shift of that day away, which is what the rules for unplanned days depend on.
  turns.plan(me.staff_id, '2026-03-11', UNPLANNED)
  const today = async () =>
    (await phone.post('site/clocking/today')).data as { shifts: object[]; slots: object[] }

  expect(await today()).toMatchObject({ shifts: [], slots: [] })
  // '2' makes him stay out and '1' lets him choose, the two values that `Unplanned` has in the
  // calls.
  groups.setUnplannedRule(me, attendance_group_id, '2')
  const [place] = house.attendance.places.all(me)
  expect((await phone.post('site/clocking/punch', place)).msg).toBe('今日未排班，不可打卡')
  groups.setUnplannedRule(me, attendance_group_id, '1')
  // Where hours are painted, nobody sees that rule.
  const group = groups.one(me, attendance_group_id)
  const save = (change: object) => {
    const attendance_value = { ...(group.attendance_value as object), ...change }
    groups.save(
      me,
      { ...group, attendance_value },
      { staff: [], leftOut: [] },
      undefined,
      attendance_group_id,
    )
  }
  save({ shift_line: 1 })
  expect(await today()).toMatchObject({ shifts: [] })
  save({ shift_line: 0 })
  const { shifts } = await today()
  const noon = shifts.find((one) => (one as { shift_name: string }).shift_name === '中班')!
  // The shift goes along with the place. The call plans it for the day before it adds the punch,
  // so the slots below have times.
  expect((await phone.post('site/clocking/punch', { ...place, ...noon })).code).toBe(200)
  expect(await today()).toMatchObject({
    shifts: [],
    slots: [
      { due: '12:00', time: '11:55', status: '正常' },
      { due: '20:00', status: '未打卡' },
    ],
  })
})

it('takes punches of who works from midnight on before that, and shows them', async () => {
  const { house, me, clock, today, punch, rule } = open(27)
  const { shifts, turns } = house.attendance
  const [usual] = shifts.all(me)
  const times = { ...usual!.values[0]!, work_time: '00:00', closing_time: '08:00' }
  const early = shifts.add(me, { ...usual!, shift_name: '零点班', is_default: 0, values: [times] })
  turns.plan(me.staff_id, '2026-03-12', scheduledDay())
  turns.plan(me.staff_id, '2026-03-13', scheduledDay(early.shift_setting_id))
  rule({}, { no_rostering_clock_in_rules: '2' })
  // Ten minutes before the shift of the 13th starts: the punch goes to that day, though the
  // calendar still says the 12th.
  clock('12T23:50:00')
  expect(await punch()).toBe('success')
  expect(await today()).toMatchObject({
    ...{ date: '2026-03-13', plan: '零点班', punches: ['23:50'] },
    slots: [{ name: '上班', time: '23:50', status: '正常' }, { status: '未打卡' }],
  })
  house.close()
})
