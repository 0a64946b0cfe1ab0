import { expect, it } from 'vitest'
import { readLines, writeLines } from '../../ground/workbooks.ts'
import { openTestHouse } from '../../testing.ts'
import { AttendanceType, scheduledDay, type ShiftGroupPlan } from '../groups/groups-plans.ts'
import { restAccount } from './rests.ts'
import type { ScheduleCell } from './roster.ts'

const call = (name: string) => `desktop/customer.CustomerShiftRecord/${name}`
const MONTH = '202603'

interface Row {
  staff_id: number
  real_name: string
  rest_all: number
  rest_used: number
  rest_unplan: number
  cycle_name: string
  shift_cycle_id: number
  shift_list: ScheduleCell[]
}
interface Reply {
  header: { date: string; week_cn: string; holiday_today_cn: string }[]
  shift_list: { data: Row[]; total: number }
  info: { attendance_describe: { shift_setting_id: number; shift_name: string }[] }
  shift_statistics: { shift_name: string; shift_statistics: number[] }[]
  rank_auto_list: { shift_cycle_id: number; cycle_name: string; set_shift: { shift_setting_id: number }[] }[]
}

/** Somebody who plans those who answer customers in turns. */
async function open() {
  const house = openTestHouse()
  const planner = house.as(5)
  const me = house.people.staff(planner.staff_id)!
  const group = house.attendance.groups.all(me).find((one) => one.attendance_group_name === '客服排班组')!
  const own = { attendance_group_id: group.attendance_group_id }
  const load = async (month = MONTH, more = {}) =>
    (await planner.get(call('edit'), { ...own, month, page_size: 50, ...more })).data as Reply
  const { shift_list, info } = await load()
  const [first] = shift_list.data as [Row]
  const shift = (name: string) => info.attendance_describe.find((one) => one.shift_name === name)!
  return {
    house,
    planner,
    own,
    load,
    first,
    shift,
    /** The group gets another plan, or people who attend by themselves. */
    replan(change: (plan: ShiftGroupPlan) => Partial<ShiftGroupPlan>, staff: number[] = []) {
      const { groups } = house.attendance
      const group = groups.one(me, own.attendance_group_id)
      const plan = group.attendance_value as ShiftGroupPlan
      const changed = { ...group, attendance_value: { ...plan, ...change(plan) } }
      house.service.transact(() =>
        groups.save(me, changed, { staff, leftOut: [] }, undefined, own.attendance_group_id),
      )
    },
    row: async (month?: string) =>
      (await load(month)).shift_list.data.find((row) => row.staff_id === first.staff_id)!,
    save: (...cells: object[]) => planner.post(call('edit'), { ...own, shift_list: JSON.stringify(cells) }),
    on: (date: string) => house.attendance.groups.plans(me).on(first.staff_id, date).shift?.shift_name,
  }
}
const cellOn = (row: Row, date: string) => row.shift_list.find((cell) => cell.date === date)!
const names = (row: Row, from: number, to: number) =>
  row.shift_list.slice(from - 1, to).map((cell) => cell.shift_name || '-')

it('shows a month with its rest, and saves days that plans and requests then go by', async () => {
  const { load, first, shift, save, row, on, house } = await open()
  const { header, shift_statistics } = await load()
  expect([header.length, header[0]!.week_cn]).toEqual([31, '周日'])
  // The month has nine days of weekends, of which three have been.
  expect(first).toMatchObject({ rest_all: 9, rest_used: 3, rest_unplan: 0 })
  const counted = shift_statistics.reduce((sum, one) => sum + one.shift_statistics[15]!, 0)
  expect(counted).toBe((await load()).shift_list.total)

  const day = cellOn(first, '2026-03-17')
  const other = shift(day.shift_name === '早班' ? '晚班' : '早班')
  const rest = { shift_setting_id: 0, shift_type_by_day: 2, work_day: 1 }
  const nothing = { shift_setting_id: 0, shift_type_by_day: 0, work_day: 0 }
  const { code } = await save(
    ...first.shift_list.filter(({ date }) => date < '2026-03-17'),
    { ...day, ...other, shift_type_by_day: 1 },
    { ...cellOn(first, '2026-03-18'), ...rest },
    { ...cellOn(first, '2026-03-19'), ...nothing },
  )
  expect(code).toBe(200)
  const saved = await row()
  expect(names(saved, 17, 19)).toEqual([other.shift_name, '假休', '-'])
  expect(saved.rest_unplan).toBe(0)
  expect(['17', '18', '19'].map((day) => on(`2026-03-${day}`))).toEqual([
    other.shift_name,
    undefined,
    undefined,
  ])
  // An approved request comes after the roster.
  const { turns } = house.attendance
  const asked = turns.toShift(house.people.staff(first.staff_id)!, day.date, day.shift_setting_id)
  house.service.transact(() => turns.carryOut(7, asked))
  expect(cellOn(await row(), day.date).shift_name).toBe(day.shift_name)
  house.service.transact(() => turns.changeBack(7))
  expect(cellOn(await row(), day.date).shift_name).toBe(other.shift_name)
})

it('refuses days that have passed, people of other groups, and shifts that the group does not have', async () => {
  const { first, save, house, row } = await open()
  const rest = { shift_setting_id: 0, shift_type_by_day: 2, work_day: 1, allow_change: 1 }
  const day = cellOn(first, '2026-03-17')
  const usual = house.attendance.shifts
    .all(house.people.staff(first.staff_id)!)
    .find((one) => one.is_default)!
  for (const [cell, reason] of [
    [{ ...cellOn(first, '2026-03-10'), ...rest }, '3月10日已过，不能再修改排班'],
    [{ ...day, ...rest, staff_id: house.as(1).staff_id }, '不属于该考勤组，无法排班'],
    [{ ...day, shift_setting_id: usual.shift_setting_id }, '班次在考勤组中发生变动，请刷新后重试'],
  ] as const) {
    const { code, msg } = await save({ ...cellOn(first, '2026-03-16'), ...rest }, cell)
    expect([code, msg]).toEqual([422, expect.stringContaining(reason)])
  }
  expect(await row()).toEqual(first)
})

it('writes only what a window has edited, and nothing over what others have changed since', async () => {
  const { first, save, row } = await open()
  const [mine, theirs] = ['2026-03-17', '2026-03-18'].map((date) => cellOn(first, date)) as [
    ScheduleCell,
    ScheduleCell,
  ]
  const rest = { shift_setting_id: 0, shift_type_by_day: 2, work_day: 1 }
  const nothing = { shift_setting_id: 0, shift_type_by_day: 0, work_day: 0 }
  expect((await save({ ...theirs, ...rest })).code).toBe(200)
  // Another window still has the month as it was.
  expect((await save({ ...mine, ...rest }, theirs)).code).toBe(200)
  expect(names(await row(), 17, 18)).toEqual(['假休', '假休'])
  expect(await save({ ...theirs, ...nothing })).toMatchObject({
    code: 422,
    msg: `${first.real_name}3月18日的排班刚被他人修改，请核对后再保存`,
  })
  expect((await save({ ...cellOn(await row(), theirs.date), ...nothing })).code).toBe(200)
  expect(names(await row(), 17, 18)).toEqual(['假休', '-'])
})

it('fills month after month from a cycle until that is ended', async () => {
  const { planner, own, first, load, row } = await open()
  const before = await row()
  const { rank_auto_list } = await load()
  const cycle = rank_auto_list.find((one) => one.cycle_name !== first.cycle_name)!
  const begin = (start_date: string) =>
    planner.post(call('batchSetStaffCycleAutoShift'), {
      ...own,
      staff_ids: [String(first.staff_id)],
      shift_cycle_id: String(cycle.shift_cycle_id),
      start_date,
    })
  expect((await begin('2026-03-10')).msg).toBe('排班开始日期不能早于今天')
  expect((await begin('2026-03-16')).code).toBe(200)
  // It doesn't overwrite, so this month stays as it was.
  const begun = await row()
  expect([begun.cycle_name, begun.shift_list]).toEqual([cycle.cycle_name, before.shift_list])
  const april = await row('202604')
  expect(cellOn(april, '2026-04-01').shift_setting_id).toBe(Number(cycle.set_shift[2]!.shift_setting_id))

  const end = () =>
    planner.post('desktop/customer.customerShiftRecord/delStaffCycleAutoShift', {
      ...own,
      staff_id: first.staff_id,
      shift_cycle_id: cycle.shift_cycle_id,
    })
  expect((await end()).code).toBe(200)
  expect((await end()).msg).toBe('该员工的自动排班已关闭')
  const ended = await row()
  expect([ended.cycle_name, ended.shift_list]).toEqual(['', before.shift_list])
  expect((await row('202604')).shift_list).toEqual(april.shift_list)
  expect(new Set((await row('202605')).shift_list.map((cell) => cell.shift_name))).toEqual(new Set(['']))
})

it('stops filling months after the next when a cycle does not go on by itself any more', async () => {
  const { first, row, replan } = await open()
  const goOn = (is_auto_monthly: number) =>
    replan(({ shift_cycle }) => ({ shift_cycle: shift_cycle.map((one) => ({ ...one, is_auto_monthly })) }))
  const months = async () => Promise.all(['202603', '202604', '202605'].map((month) => row(month)))
  const [march, april, may] = await months()
  goOn(0)
  const ended = await months()
  expect(ended.map(({ cycle_name }) => cycle_name)).toEqual(['', '', ''])
  expect(ended.slice(0, 2).map(({ shift_list }) => shift_list)).toEqual([
    march!.shift_list,
    april!.shift_list,
  ])
  expect(new Set(ended[2]!.shift_list.map((cell) => cell.shift_name))).toEqual(new Set(['']))
  goOn(1)
  expect([first.cycle_name, await months()]).toEqual([march!.cycle_name, [march, april, may]])
})

it('keeps what a deleted cycle has filled, and the shifts that people are still to work', async () => {
  const { planner, own, first, load, row, save, replan } = await open()
  const shift_setting_id = cellOn(first, '2026-03-12').shift_setting_id
  const months = async () => Promise.all(['202603', '202604', '202605'].map((month) => row(month)))
  const [march, april] = await months()
  const ending = async (shift_cycle_id: number) =>
    (
      await planner.get('desktop/customer.CustomerAttendanceGroup/cycleStaffList', {
        ...own,
        shift_cycle_id,
      })
    ).data as { until: string; staff: { real_name: string }[] }
  const { until, staff } = await ending(first.shift_cycle_id)
  expect([until, staff]).toEqual(['2026-04-30', expect.arrayContaining([{ real_name: first.real_name }])])
  // Neither the shift nor any cycle is left to the group.
  replan(({ shift_setting_ids }) => ({
    shift_cycle: [],
    shift_setting_ids: shift_setting_ids
      .split(',')
      .filter((one) => one !== String(shift_setting_id))
      .join(),
  }))
  const [now, next, later] = await months()
  expect([now!.cycle_name, now!.shift_list, next!.shift_list]).toEqual([
    '',
    march!.shift_list,
    april!.shift_list,
  ])
  expect(new Set(later!.shift_list.map((cell) => cell.shift_name))).toEqual(new Set(['']))
  expect((await ending(first.shift_cycle_id)).staff).toEqual([])

  const { shift_name } = cellOn(first, '2026-03-12')
  expect((await load()).shift_statistics.map((one) => one.shift_name)).toContain(shift_name)

  const remove = () => planner.post('desktop/customer.customer_shift_setting/delete', { shift_setting_id })
  expect((await remove()).msg).toMatch(`${first.real_name}2026-03-11`)
  const rest = { shift_setting_id: 0, shift_type_by_day: 2, work_day: 0 }
  for (const { shift_list } of [now!, next!]) await save(...shift_list.map((cell) => ({ ...cell, ...rest })))
  expect((await remove()).code).toBe(200)
  expect(names(await row(), 1, 10)).toEqual(names(first, 1, 10))
})

it('goes on with its cycles after days were painted for a while', async () => {
  const { house, replan, on } = await open()
  const days = () => ['2026-03-10', '2026-03-11', '2026-03-16', '2026-05-11'].map(on)
  const before = days()
  expect(new Set(before).size).toBe(1)
  for (const day of ['2026-03-11', '2026-03-12']) {
    house.to(day)
    replan(() => ({ shift_line: 1 }))
    expect(days()).toEqual([before[0], undefined, undefined, undefined])
  }
  replan(() => ({ shift_line: 0 }))
  expect(days()).toEqual([before[0], undefined, before[0], before[0]])
})

it('marks leave alone, and the day on which somebody left', async () => {
  const { house, first, load, planner, own } = await open()
  const { staff_id } = first
  // Open windows hear of both, and of the next morning.
  const { sources } = await planner.get(call('edit'), { ...own, month: MONTH })
  for (const kind of ['whereabouts', 'people', 'day']) expect(sources!.of).toContain(`1001/${kind}`)
  const add = (id: number, kind: 'leave' | 'out', day: string) =>
    house.whereabouts.add(id, 1001, { staff_id, kind, start_time: `${day} 09:00`, end_time: `${day} 18:00` })
  house.service.transact(() => (add(7, 'leave', '2026-03-05'), add(8, 'out', '2026-03-06')))
  house.to('2026-03-18')
  house.service.transact(() => house.people.leave(staff_id))
  const marks = async (month: string, isMarked: (cell: ScheduleCell) => unknown) =>
    (await load(month)).shift_list.data
      .find((row) => row.staff_id === staff_id)!
      .shift_list.filter(isMarked)
      .map(({ date }) => date)
  expect(await marks('202603', (cell) => cell.is_approval)).toEqual(['2026-03-05'])
  expect(await marks('202603', (cell) => cell.tag_type === 2)).toEqual(['2026-03-17'])
  expect(await marks('202602', (cell) => cell.tag_type === 2)).toEqual([])
})

it.each([
  ['a night', '17 22:00', '18 06:00', ['17']],
  ['more than a night', '17 20:00', '18 08:30', ['17']],
  ['the end of a night', '18 02:00', '18 06:00', ['17']],
  ['the day after a night', '18 06:00', '18 24:00', ['18']],
  ['two nights', '17 22:00', '19 06:00', ['17', '18']],
  ['the end of the last night', '32 01:00', '32 06:00', ['31']],
  ['a free day', '21 00:00', '21 24:00', ['21']],
])('marks leave on the day to which it belongs: %s', async (_, from, until, marked) => {
  const { house, first, shift, row } = await open()
  const { shifts, turns } = house.attendance
  const me = house.people.staff(first.staff_id)!
  const late = shifts.all(me).find((one) => one.shift_name === shift('晚班').shift_name)!
  const night = { work_time: '22:00', closing_type: 2, closing_time: '06:00' } as const
  const { shift_setting_id } = shifts.add(me, {
    ...{ ...late, shift_name: '夜班' },
    values: late.values.map((one) => ({ ...one, ...night })),
  })
  for (const day of [17, 18, 19, 31])
    turns.plan(me.staff_id, `2026-03-${day}`, scheduledDay(shift_setting_id))
  const [start_time, end_time] = [from, until].map((at) => `2026-03-${at}`.replace('03-32', '04-01'))
  const leave = {
    staff_id: me.staff_id,
    kind: 'leave',
    start_time: start_time!,
    end_time: end_time!,
  } as const
  house.service.transact(() => house.whereabouts.add(7, 1001, leave))
  const days = (await row()).shift_list.filter((cell) => cell.is_approval).map(({ date }) => date.slice(8))
  expect(days).toEqual(marked)
})

it('counts what people have rested before their group was planned in shifts, as each of their days does', async () => {
  const { house, planner, own, load } = await open()
  const { groups } = house.attendance
  const me = house.people.staff(planner.staff_id)!
  const office = groups.all(me).find((one) => one.attendance_group_name === '总部考勤组')!
  const { attendance_value } = groups.one(me, own.attendance_group_id)
  house.to('2026-03-20')
  house.service.transact(() =>
    groups.save(
      me,
      { ...office, attendance_type: AttendanceType.shifts, attendance_value },
      { staff: [], leftOut: [] },
      undefined,
      office.attendance_group_id,
    ),
  )
  const { staff_id } = house.as(3)
  const { data } = (await load(MONTH, { attendance_group_id: office.attendance_group_id })).shift_list
  const his = data.find((row) => row.staff_id === staff_id)!
  const { setting, minus } = restAccount(groups.plans(me), staff_id, '2026-03-20', '2026-03-20')
  // Nothing is planned since.
  expect([setting, minus]).toEqual([9, 5])
  expect(his).toMatchObject({ rest_all: setting, rest_used: minus, rest_unplan: setting - minus })
  // A window goes by these once it has changed a day.
  expect(his.shift_list.reduce((sum, { rest_day }) => sum + rest_day, 0)).toBe(minus)
})

it('offers everybody for a cycle, also who is in no department yet', async () => {
  const { house, first, load, replan } = await open()
  house.people.changeStaff(first.staff_id, { depart_id: 0 })
  replan((plan) => plan, [first.staff_id])
  interface Branch {
    staff_list: { staff_id: number }[]
    children: Branch[]
  }
  const within = (all: Branch[]): number[] =>
    all.flatMap((one) => [...one.staff_list.map(({ staff_id }) => staff_id), ...within(one.children)])
  const { staff_list_by_department, customer_staff_infos } = (await load()) as never as {
    staff_list_by_department: Branch[]
    customer_staff_infos: { staff_id: number }[]
  }
  const offered = customer_staff_infos.map(({ staff_id }) => staff_id)
  expect(offered).toContain(first.staff_id)
  expect(within(staff_list_by_department).toSorted()).toEqual(offered.toSorted())
})

it('keeps the rule for unplanned days, and nothing else of what comes with it', async () => {
  const { planner, own, load } = await open()
  const attendance_value = JSON.stringify({ no_rostering_clock_in_rules: '1,2', shift_cycle: [] })
  expect((await planner.post(call('modifyUnShiftsStatus'), { ...own, attendance_value })).code).toBe(200)
  const { info, rank_auto_list } = await load()
  expect(info).toMatchObject({ attendance_value: { no_rostering_clock_in_rules: '1,2' } })
  expect(rank_auto_list.length).toBeGreaterThan(0)
})

/** A month as a workbook, to be edited and sent back. */
async function exported({
  planner,
  own,
  house,
}: Pick<Awaited<ReturnType<typeof open>>, 'planner' | 'own' | 'house'>) {
  const sheet = { ...own, month: MONTH }
  const { data } = await planner.get('desktop/excel.Excel/exportCustomerShiftRecord', sheet)
  const file = house.files.find((data as { url: string }).url)!
  const lines = await readLines({ name: 'a.xlsx', type: '', bytes: await house.files.read(file.key) })
  const at = (title: string) => lines[0]!.indexOf(title)
  return {
    lines,
    set: ({ staff_id }: Pick<Row, 'staff_id'>, date: string, text: string) =>
      void (lines.find((one) => one[0] === String(staff_id))![at(date)] = text),
    send: async (name = 'a') => {
      const cells = lines.map((line) => ({ cells: Array.from(line, (cell) => cell ?? '') }))
      const { msg } = await planner.post('desktop/excel.Excel/importCustomerShiftRecord', sheet, [
        await writeLines(name, [], cells),
      ])
      return msg
    },
  }
}

it('goes out as a workbook and comes back changed, or not at all', async () => {
  const one = await open()
  const { first, row } = one
  const { set, send } = await exported(one)
  set(first, '2026-03-17', '假休')
  set(first, '2026-03-18', '夜班')
  expect(await send()).toMatch(/^第\d+行：考勤组中没有班次“夜班”$/)
  expect(await row()).toEqual(first)
  set(first, '2026-03-18', '')
  expect(await send()).toBe('success')
  expect(names(await row(), 17, 18)).toEqual(['假休', '-'])
})

it('tells people of the same name apart by their numbers, which older workbooks lack', async () => {
  const one = await open()
  const { house, first, row } = one
  const { lines, set, send } = await exported(one)
  const at = lines[0]!.indexOf('手机号')
  for (const [id, ...cells] of lines.slice(1))
    expect(cells[at - 1]).toBe(house.people.staff(Number(id))!.mobile)
  set(first, '2026-03-17', '假休')
  for (const line of lines) line.splice(at, 1)
  expect([await send(), ...names(await row(), 17, 17)]).toEqual(['success', '假休'])
})

it('takes the same workbook again from who puts right a slip of his own', async () => {
  const one = await open()
  const { first, row, save } = one
  const [{ set, send }, copy] = [await exported(one), await exported(one)]
  const before = cellOn(first, '2026-03-17').shift_name
  set(first, '2026-03-17', '假休')
  set(first, '2026-03-18', '假休')
  expect(await send()).toBe('success')
  // A copy in which others have filled in other days takes nothing back.
  copy.set(first, '2026-03-20', '假休')
  expect([await copy.send('b'), ...names(await row(), 17, 18)]).toEqual(['success', '假休', '假休'])
  // What somebody else changes meanwhile stays where nothing is put right.
  await save({ ...cellOn(await row(), '2026-03-18'), shift_setting_id: 0, shift_type_by_day: 2, work_day: 0 })
  set(first, '2026-03-17', '')
  expect([await send(), ...names(await row(), 17, 18)]).toEqual(['success', '-', '休'])
  set(first, '2026-03-17', before)
  expect([await send(), ...names(await row(), 17, 18)]).toEqual(['success', before, '休'])
  set(first, '2026-03-18', '')
  expect(await send()).toContain('3月18日的排班在导出后已改为“休”')
})

it('takes the same day from another workbook after it was set back by hand', async () => {
  const one = await open()
  const { first, row, save } = one
  const { shift_setting_id } = cellOn(first, '2026-03-17')
  for (const name of ['假休', '假休', '休']) {
    const { set, send } = await exported(one)
    set(first, '2026-03-17', name)
    expect([await send(), ...names(await row(), 17, 17)]).toEqual(['success', name])
    await save({ ...cellOn(await row(), '2026-03-17'), shift_setting_id, work_day: 0 })
  }
})

it('takes from a workbook what was edited in it, and nothing back that has come since', async () => {
  const one = await open()
  const { house, first, shift, save, row, load } = one
  const { turns } = house.attendance
  const { set, send, lines } = await exported(one)
  const rest = { shift_setting_id: 0, shift_type_by_day: 2, work_day: 1 }
  const other = shift(cellOn(first, '2026-03-18').shift_name === '早班' ? '晚班' : '早班')
  const staff = house.people.staff(first.staff_id)!
  // A colleague gives him a day off, and a change of shifts is granted; one of both days is soon over.
  await save({ ...cellOn(first, '2026-03-12'), ...rest }, { ...cellOn(first, '2026-03-17'), ...rest })
  house.service.transact(() => turns.carryOut(7, turns.toShift(staff, '2026-03-18', other.shift_setting_id)))
  house.to('2026-03-13')
  set(first, '2026-03-19', '假休')
  expect(await send()).toBe('success')
  const now = await row()
  expect([cellOn(now, '2026-03-12').shift_name, ...names(now, 17, 19)]).toEqual([
    '假休',
    '假休',
    other.shift_name,
    '假休',
  ])

  // What was changed in both is refused by name, unless both want the same.
  set(first, '2026-03-17', '假休')
  expect(await send()).toBe('success')
  set(first, '2026-03-18', '休')
  expect(await send()).toBe(
    `第${lines.findIndex(([id]) => id === String(first.staff_id)) + 1}行：${first.real_name}3月18日的排班在导出后已改为“${other.shift_name}”，请重新导出后再修改`,
  )
  // Who has left the group since is no reason to refuse the others.
  set(first, '2026-03-18', cellOn(first, '2026-03-18').shift_name)
  const [, second] = (await load()).shift_list.data
  house.service.transact(() => house.people.leave(second!.staff_id))
  set(first, '2026-03-20', '休')
  expect(await send()).toBe('success')
  expect(names(await row(), 20, 20)).toEqual(['休'])
  set(second!, '2026-03-20', '假休')
  expect(await send()).toContain(`${second!.real_name}在3月20日不属于该考勤组，无法排班`)
})

it('knows the shifts of its workbook again after a colleague has given them other names', async () => {
  const one = await open()
  const { planner, first, shift, row } = one
  const { set, send } = await exported(one)
  const his = cellOn(first, '2026-03-17')
  const other = shift(his.shift_name === '早班' ? '晚班' : '早班')
  const call = 'desktop/customer.customer_shift_setting/edit'
  async function rename(
    { shift_setting_id: id }: Pick<ScheduleCell, 'shift_setting_id'>,
    shift_name: string,
  ) {
    const { data } = await planner.get(call, { shift_setting_id: id })
    expect((await planner.post(call, { ...(data as { info: object }).info, id, shift_name })).code).toBe(200)
  }
  // Each gets the name that the other had.
  await rename(his, '夜班')
  await rename(other, his.shift_name)
  await rename(his, other.shift_name)
  set(first, '2026-03-17', other.shift_name)
  expect(await send()).toBe('success')
  expect(cellOn(await row(), '2026-03-17').shift_setting_id).toBe(other.shift_setting_id)
  // Both have the same name until a colleague tells them apart.
  for (const renamed of [his, other]) {
    await rename(his, '早班')
    await rename(other, '早班')
    const { set, send } = await exported(one)
    await rename(renamed, '夜班')
    set(first, renamed === his ? '2026-03-17' : '2026-03-18', '假休')
    expect(await send()).toBe('success')
    // He may write its new name himself, and put that right.
    for (const name of ['夜班', '休']) {
      set(first, '2026-03-20', name)
      expect(await send()).toBe('success')
    }
  }
})
