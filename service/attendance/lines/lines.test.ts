/*
 * Runs the painting of days through the calls of the page, from saving and copying to templates
 * and punch settings. `open` sets up a house whose group is painted, and hands out helpers that
 * read rows, save them and pass workbooks back and forth. The tests then compare the answers with
 * the plans that attendance goes by. Much of it is about two people at work on one day: what
 * somebody left untouched must not undo another's hours, and a refusal must leave everything as it
 * was.
 */
import { expect, it } from 'vitest'
import { readLines, writeLines } from '../../ground/workbooks.ts'
import { scheduledDay } from '../groups/groups-plans.ts'
import { openTestHouse } from '../../testing.ts'
import type { LineRow } from './lines.ts'

const call = (name: string) => `desktop/customer.CustomerShiftLine/${name}`
/**
 * Painting is done for the day after, since days that are over are refused.
 */
const TODAY = '2026-03-11'
const TOMORROW = '2026-03-12'

/**
 * A row as the page receives it, with the name, the count of rest days and what each half hour
 * looks like.
 */
type Row = Omit<LineRow, 'data_value'> & {
  real_name: string
  rest: { setting: number; minus: number; un_plan_num: number }
  data_value: (LineRow['data_value'][number] & { color: string; disable: number })[]
}

/** Those who answer customers, whose days are painted from now on. */
async function open(shift_line_work_type = 1) {
  const house = openTestHouse()
  const { groups } = house.attendance
  const planner = house.as(5)
  const me = house.people.staff(planner.staff_id)!
  const group = groups.all(me).find((one) => one.attendance_group_name === '客服排班组')!
  const own = { attendance_group_id: group.attendance_group_id }
  // The group's other settings are kept. With type 1 the cells of a template name work types; the
  // last test opens with 2.
  const attendance_value = { ...(group.attendance_value as object), shift_line: 1, shift_line_work_type }
  house.service.transact(() =>
    groups.save(
      me,
      { ...group, attendance_value },
      { staff: [house.as(25).staff_id], leftOut: [] },
      TODAY,
      group.attendance_group_id,
    ),
  )
  // A page of 100 is meant to hold the whole group, so that tests can take people by their
  // position.
  const rows = async (day = TOMORROW, more = {}) => {
    const { data } = await planner.get(call('getShiftLineStaffList'), {
      ...own,
      day,
      page_size: 100,
      ...more,
    })
    return (data as { data: Row[] }).data
  }
  const { data } = await planner.get(call('getShiftLineList'), own)
  const works = (
    data as { parent_work_type_list: { customer_hour_salary_work_id: number; work_name: string }[] }
  ).parent_work_type_list
  const read = async (path: string, query: object) => {
    const { data } = await planner.get(`desktop/excel.Excel/${path}`, query)
    const file = house.files.find((data as { url: string }).url)!
    return readLines({ name: 'a.xlsx', type: '', bytes: await house.files.read(file.key) })
  }
  return {
    house,
    planner,
    own,
    rows,
    works,
    read,
    /** Tomorrow as a workbook, to be filled in and sent back. */
    async template() {
      const sheet = { ...own, day: TOMORROW }
      const lines = await read('exportCustomerShiftLineRecord', sheet)
      // The cells are taken from `lines` at the moment of sending, so a test edits them in place
      // and may send repeatedly. The day can differ from the one exported. Gaps in a line become
      // empty text.
      const send = async (day = TOMORROW) => {
        const cells = lines.map((line) => ({ cells: Array.from(line, (cell) => cell ?? '') }))
        return planner.post('desktop/excel.Excel/importLineData', { ...sheet, day }, [
          await writeLines('a', [], cells),
        ])
      }
      // Finds a column by its title, so tests don't depend on the order of the columns.
      return { lines, send, at: (title: string) => lines[0]!.indexOf(title) }
    },
    // The rows travel as JSON text inside the form, which is how the call expects them.
    save: (day: string, ...line_data: object[]) =>
      planner.post(call('saveShiftLine'), { ...own, day, line_data: JSON.stringify(line_data) }),
    on: (staff_id: number, date: string) => groups.plans(me).on(staff_id, date),
  }
}
/** With work from one time to another. */
const painted = (
  row: Row,
  from: string,
  to: string,
  customer_hour_salary_work_id: number | '' = '',
): Row => ({
  ...row,
  data_value: row.data_value.map((slot) =>
    slot.key.slice(8) >= from && slot.key.slice(8) < to
      ? { ...slot, value: 1, customer_hour_salary_work_id }
      : slot,
  ),
})
/**
 * A rest day of the second kind, which workbooks call 假休.
 */
const RESTS = { shift_line_type_by_day: 2, rest_day: 1, work_day: 1 }

it('saves painted hours, which attendance then goes by, and counts what is left to rest', async () => {
  const { house, rows, save, works, on, planner, own } = await open()
  const all = await rows()
  const [first, second, third] = all as [Row, Row, Row]
  // Departments with no parent. Choosing them all must still find the person who is put in no
  // department below.
  const uppermost = house.people.departments(1001).filter(({ parent_id }) => !parent_id)
  const within = { depart_ids: uppermost.map(({ depart_id }) => depart_id).join(',') }
  // Who attends by himself may be in no department yet.
  house.people.changeStaff(house.as(25).staff_id, { depart_id: 0 })
  expect(await rows(TOMORROW, within)).toHaveLength(all.length)
  // Three days of weekends have been.
  expect(first.rest).toEqual({ setting: 9, minus: 3, un_plan_num: 6 })
  const work = works[0]!.customer_hour_salary_work_id
  // Keys are compared as text. 2400 is no key itself, but as an upper end it lets 2330 in. Day
  // type 3 makes this half a day.
  const half = { ...painted(second, '2100', '2400'), day_type: 3 }
  // Two and a half hours before noon and four after it: 150 + 240 = 390 minutes.
  const day = { ...painted(painted(first, '0900', '1130', work), '1300', '1700', work), middle_line: '12:00' }
  expect((await save(TOMORROW, day, half, { ...third, ...RESTS })).code).toBe(200)

  // Times are minutes since midnight: 09:00 is 540, 11:30 is 690, 13:00 is 780 and 17:00 is 1020.
  // The dividing time of 12:00 is 720.
  expect(on(first.staff_id, TOMORROW)).toMatchObject({
    shift: { shift_name: '09:00 - 11:30、13:00 - 17:00' },
    work: [
      [540, 690],
      [780, 1020],
    ],
    minutes: 390,
    days: 1,
    middle: 720,
  })
  expect(on(second.staff_id, TOMORROW)).toMatchObject({ work: [[1260, 1440]], days: 0.5 })
  expect(on(third.staff_id, TOMORROW).work).toEqual([])
  const saved = await rows()
  // Six days were left to rest. A whole day of work takes none of them, half a day takes half a
  // one, and a rest day takes one.
  expect(saved.slice(0, 3).map((row) => row.rest.un_plan_num)).toEqual([6, 5.5, 5])
  expect(saved[2]).toMatchObject(RESTS)

  // On other days it is the same again for whoever had something.
  const copy = (value_day: string) =>
    planner.post(call('copyShiftLine'), {
      ...own,
      staff_ids: [first.staff_id, third.staff_id].join(),
      copy_day: TOMORROW,
      value_day,
    })
  // One date that is over is enough to have the copy refused, even beside one that is still to
  // come.
  expect((await copy('2026-03-13,2026-03-10')).msg).toBe('3月10日已过，不能再修改排班')
  expect((await copy('2026-03-13,2026-03-16')).code).toBe(200)
  expect(on(first.staff_id, '2026-03-16').minutes).toBe(390)
  expect((await rows('2026-03-13'))[2]).toMatchObject(RESTS)
})

it('refuses the whole page when one day of it can not be', async () => {
  const { rows, save, house } = await open()
  const [first, second] = (await rows()) as [Row, Row]
  const good = painted(first, '0900', '1200')
  // Its keys carry March 11, so they don't fit the day for which it is sent.
  const [past] = (await rows('2026-03-11')) as [Row]
  // Each wrong row is sent along with a good one, which must not be saved either.
  for (const [row, reason] of [
    [{ ...second, ...RESTS, staff_id: house.as(1).staff_id }, '不属于该考勤组，无法排班'],
    [painted(second, '0900', '1200', 999), '用工时薪发生变动，请刷新后重试'],
    [past, '排班日期不一致，请刷新后重试'],
  ] as const)
    expect(await save(TOMORROW, good, row)).toMatchObject({ code: 422, msg: expect.stringContaining(reason) })
  expect((await rows()).slice(0, 2)).toEqual([first, second])
  // Others have painted since: what wasn't edited here stays theirs, and what was is refused.
  expect((await save(TOMORROW, good)).code).toBe(200)
  // `first` is out of date by now but was not edited, so it passes and the hours saved just before
  // stay.
  expect((await save(TOMORROW, first, painted(second, '0900', '1200'))).code).toBe(200)
  // The same outdated row, this time edited, has to be refused.
  expect((await save(TOMORROW, painted(first, '1400', '1600'))).msg).toContain('刚被他人修改')
  const now = (await rows()).slice(0, 2)
  // From 09:00 to 12:00 are six half hours, for both of them.
  expect(now.map((row) => row.data_value.filter((slot) => slot.value).length)).toEqual([6, 6])

  house.to('2026-03-13')
  expect((await rows())[0]!.data_value[0]!.disable).toBe(1)
  expect((await save(TOMORROW, painted(good, '1400', '1600'))).msg).toBe('3月12日已过，不能再修改排班')
  // Even on a day that is over, a row in which nothing was edited does no harm to the page.
  expect((await save(TOMORROW, first)).code).toBe(200)
})

it('takes a filled-in template, or says which row is wrong and takes nothing', async () => {
  const { planner, own, rows, works, on, read, template } = await open()
  const { lines, at, send } = await template()
  lines[1]![at('09:00')] = lines[1]![at('09:30')] = works[0]!.work_name
  lines[2]![at('班次类型')] = '休假'
  // Index 2 is the third row of the sheet, and that is how the message counts.
  expect((await send()).msg).toBe('第3行：没有班次类型“休假”')
  const before = await rows()
  // The first person's row was right, but nothing of the file may be taken while another row is
  // wrong.
  expect(on(before[0]!.staff_id, TOMORROW).minutes).toBe(0)
  // The template says March 12 and is sent for the 13th.
  expect((await send('2026-03-13')).msg).toBe('表格是3月12日的，请在当天的排班中导入')
  lines[2]![at('班次类型')] = '假休'
  expect((await send()).code).toBe(200)
  const [first, second] = await rows()
  expect([on(first!.staff_id, TOMORROW).minutes, second!.work_day]).toEqual([60, 1])

  const dates = { ...own, start_day: TODAY, end_day: '2026-03-20' }
  const [, ...planned] = await read('exportLineData', dates)
  // Leaves out post and mobile number, the third and fourth columns.
  const said = planned.map((line) => line.filter((_, index) => index !== 2 && index !== 3))
  // The range covers ten days, yet just the two planned ones appear. The rest day is among them,
  // with 0 hours and no times.
  expect(said).toEqual([
    [TOMORROW, first!.real_name, '全天', '1', '09:00 - 10:00', works[0]!.work_name],
    [TOMORROW, second!.real_name, '假休', '0', '', ''],
  ])
  const none = { ...dates, start_day: '2026-03-18' }
  expect((await planner.get('desktop/excel.Excel/exportLineData', none)).msg).toBe('没有数据需要导出')
})

it('takes from a template what was filled in, and nothing back that others have painted since', async () => {
  const { rows, works, on, save, template } = await open()
  const [{ customer_hour_salary_work_id: work, work_name }] = works as [(typeof works)[number]]
  // Exported before the hours below are saved, so its rows for the first two people are empty and
  // out of date.
  const { lines, at, send } = await template()
  const [first, second, third] = (await rows()) as [Row, Row, Row]
  const minutes = () => [first, second, third].map(({ staff_id }) => on(staff_id, TOMORROW).minutes)
  await save(TOMORROW, painted(first, '0900', '1200', work), painted(second, '0900', '1200', work))
  lines[3]![at('09:00')] = work_name
  expect((await send()).code).toBe(200)
  // Three hours each are still there: the empty cells of untouched rows don't count as taking work
  // away. The third person has his one half hour.
  expect(minutes()).toEqual([180, 180, 30])
  // Who puts right his own sends it again.
  lines[3]![at('09:30')] = work_name
  expect((await send()).code).toBe(200)
  // By now the saved day holds 09:30 and the exported one didn't. It can be taken out because the
  // file is compared with what the same person sent before.
  lines[3]![at('09:30')] = ''
  expect((await send()).code).toBe(200)
  expect(minutes()).toEqual([180, 180, 30])
  // Others painted 09:00 to 12:00 for this person. An edit at 14:00 is refused all the same, as
  // the comparison goes by the whole row.
  lines[2]![at('14:00')] = work_name
  expect((await send()).msg).toBe(
    `第3行：${second.real_name}3月12日的排班与模板导出时不同，请重新下载当天的模板后填写`,
  )
  expect(minutes()).toEqual([180, 180, 30])
  // An empty row is copied for somebody who has hours.
  lines[2]![at('14:00')] = ''
  // The first two cells stay the third person's own; the rest comes from a row that was exported
  // without hours. Clearing his half hour this way counts as an edit, and he ends with 0 minutes.
  lines[3] = [...lines[3]!.slice(0, 2), ...lines[1]!.slice(2)]
  expect((await send()).code).toBe(200)
  expect(minutes()).toEqual([180, 180, 0])
})

it('keeps how a group begins and punches, and finds whose hours have no wage', async () => {
  const { planner, own, house, rows } = await open(2)
  const setting = call('getShiftLineClockInTimeSetting')
  expect((await planner.post(call('lineStart'), { ...own, line_start: '06:00' })).code).toBe(200)
  await planner.post(setting, { ...own, clock_on_front: '60', minutes_of_serious_minors: '90' })
  // `clock_off_after` was not sent and shows its default. What was sent as
  // `minutes_of_serious_minors` is read under the other spelling.
  expect((await planner.get(setting, own)).data).toMatchObject({
    clock_on_front: 60,
    clock_off_after: 300,
    minutes_of_serious_miners: 90,
  })
  const [{ staff_id, real_name }] = (await rows()) as [Row]
  const staff = house.people.staff(staff_id)!
  // Work from 09:00 to 10:00, with no work type named.
  const work = [540, 570].map((from) => [from, 0] as const)
  house.attendance.turns.plan(staff_id, TODAY, {
    ...scheduledDay(),
    painted: { day_type: 1, middle_line: '', work },
  })
  const came = () => house.results.of(staff)(staff).between(TODAY, TODAY)[0]!.slots[0]!.punch?.time
  const punched = (time: string) => {
    house.results.clockings.add({ staff_id, time: `${TODAY} ${time}` })
    return came()
  }
  // Punches count from 60 minutes before 09:00, so 07:59 is too early and 08:10 is taken.
  expect([punched('07:59:00'), punched('08:10:00')]).toEqual([undefined, `${TODAY} 08:10:00`])
  expect((await planner.get(call('getShiftLineList'), own)).data).toMatchObject({
    shift_line_work_type: 2,
    group_detail: { attendance_group_name: '客服排班组', start_time: '06:00' },
  })
  const check = async () => (await planner.get(call('shiftLineCheck'), own)).data
  expect(await check()).toEqual({ staff_list: [], post_list: [] })
  // Without a post there is no wage to be found for the painted hours, so the check must now name
  // this person.
  house.service.db.prepare('UPDATE staff SET post_id = 0 WHERE staff_id = ?').run(staff_id)
  expect(await check()).toMatchObject({ staff_list: [{ id: staff_id, real_name }] })

  // Days that are over keep the settings by which people punched.
  house.to(TOMORROW)
  // With 300 minutes, punches would count from 04:00 and 07:59 would be within reach. The day
  // before must still show 08:10.
  await planner.post(setting, { ...own, clock_on_front: '300' })
  expect(came()).toBe(`${TODAY} 08:10:00`)
})
