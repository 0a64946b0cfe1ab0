/*
 * Corrections of attendance days are tested through the calls that the office uses, against a test
 * house with its own clock. `open` gives a test its house, an officer who corrects and a person
 * whose days are corrected, with helpers that shorten answers to what is compared. The steps
 * within a test build on each other: a correction stays until the next one replaces or withdraws
 * it, so their order matters. The tests go from single corrections through rest days and the
 * exported workbook to shifts whose times were edited.
 */
import { expect, it, vi } from 'vitest'
import { readLines } from '../../ground/workbooks.ts'
import { openTestHouse } from '../../testing.ts'
import { OVERTIME_SHIFT } from './anomalies-day.ts'

const call = (name: string) => `desktop/customer.CustomerAttendanceAbnormal/${name}`

/**
 * A day in somebody's row of the month; its place in `calendar` is the day of the month less one.
 */
interface Cell {
  day: string
  abnormal_type: number
  abnormal_type_cn: string
  abnormal_type_cn_simple: string
  abnormal: string[]
  is_adjust: number
}
interface Row {
  staff_id: number
  real_name: string
  attendance_group_cn: string
  calendar: Cell[]
}

/**
 * `ending` picks the person whose days are looked at; the officer is the same in each test.
 */
function open(ending = 3) {
  const house = openTestHouse({ control: true })
  const officer = house.as(5)
  const { staff_id } = house.as(ending)
  const list = async (query = {}) => {
    // The query comes last, so a test can ask for another month; the large page is there to have
    // the person on the first one.
    const { data } = await officer.get(call('list'), { month: '2026-03', page_size: 100, ...query })
    return data as { header_calendar: { day: string; week: string }[]; list: { data: Row[]; total: number } }
  }
  const loaded = async (date: string) =>
    (await officer.get(call('getStaffAttendanceGroupClasses'), { staff_id, date })).data as Record<
      string,
      unknown
    >
  return {
    house,
    officer,
    staff_id,
    list,
    loaded,
    rest: async (date: string) => (await loaded(date)).rest_info,
    // Gives the label, whether it was corrected, and then the details. For 2026-03-09 the text
    // from position 8 is `09`, so the cell at index 8 is read.
    on: async (date: string) => {
      const row = (await list()).list.data.find((one) => one.staff_id === staff_id)!
      const { abnormal_type_cn, abnormal, is_adjust } = row.calendar[Number(date.slice(8)) - 1]!
      return [abnormal_type_cn, is_adjust, ...abnormal]
    },
    // Posted as the person himself, not as the officer; the times are parted by commas, and an
    // empty text means no punches.
    punch: (date: string, times: string) => house.as(ending).post('control/punches', { date, times }),
    // The date goes out without dashes, as 20260309, and the rows as JSON text. `more` is spread
    // last, so it can add a shift or replace the person.
    adjust: async (date: string, day_type: number, rows: object[] = [], more = {}) => {
      const { code, msg } = await officer.post(call('adjust'), {
        staff_id,
        date: date.replaceAll('-', ''),
        day_type,
        data: JSON.stringify(rows),
        remark: '现场核实',
        ...more,
      })
      // A refusal comes back as its message, so a test can compare the very reason.
      return code === 200 ? 'ok' : msg
    },
  }
}
/**
 * Type 1 is coming and 2 is leaving; `due` is the time by the shift, `time` the one it is
 * corrected to.
 */
const row = (date: string, type: 1 | 2, due: string, time: string, status = 1) => ({
  part: 1,
  type,
  clock_time: `${date} ${time}`,
  status,
  attendance_day: date,
  attendance_time: due,
})

it('finds a late day, puts it right, and knows again how late it was', async () => {
  const { on, punch, adjust, list, officer, house, loaded, staff_id } = open()
  const DAY = '2026-03-09'
  await punch(DAY, '09:30,18:05')
  expect(await on(DAY)).toEqual(['迟到', 0, '上班迟到30分钟'])
  // The house's clock hasn't reached this day yet, which is also why correcting it is refused
  // below.
  expect(await on('2026-03-12')).toEqual(['未到考勤日期', 0])
  expect((await list()).header_calendar[8]).toEqual({ day: '03-09', week: '周一' })

  const rows = [row(DAY, 1, '09:00', '08:58'), row(DAY, 2, '18:00', '18:05')]
  // Each case spoils one thing: no rows at all, a blank time, no status, and a time on the day
  // before.
  for (const [said, wrong] of [
    ['请编辑调整时间', []],
    ['请编辑调整时间', [{ ...rows[0], clock_time: ' ' }]],
    ['请调整状态', [{ ...rows[0], status: '' }]],
    ['调整时间不属于该考勤日期', [{ ...rows[0], clock_time: '2026-03-08 09:00' }]],
  ] as const)
    expect(await adjust(DAY, 1, [...wrong])).toBe(said)
  expect(await adjust(DAY, 2, rows)).toBe('只有固定排班的排班制考勤组可以切换处理类型')
  expect(await adjust(DAY, 1, rows, { staff_id: 999_999 })).toBe('员工不存在')
  // The 9th is a Monday, so this is the Sunday before it, without a shift to correct.
  expect(await adjust('2026-03-08', 1, rows)).toBe('当天没有排班，没有可调整的打卡')
  // It was free, with overtime, when the dialog was opened.
  const overtime = { shift_setting_id: OVERTIME_SHIFT }
  expect(await adjust(DAY, 1, rows, overtime)).toBe('班次在考勤组中发生变动，请刷新后重试')
  expect(await adjust('2026-03-12', 1, rows)).toBe('未到考勤日期')
  // None of the refused attempts has left a trace.
  expect(await on(DAY)).toEqual(['迟到', 0, '上班迟到30分钟'])

  expect(await adjust(DAY, 1, rows)).toBe('ok')
  expect(await on(DAY)).toEqual(['正常', 1])
  // The results themselves are asked too, not just the list: the day counts as attended and
  // neither punch has minutes against it.
  const day = house.results.of(house.people.staff(staff_id)!)(house.people.staff(staff_id)!).between(DAY, DAY)
  expect(day).toMatchObject([{ attended: 1, slots: [{ minutes: 0 }, { minutes: 0 }] }])
  // The punches stay as they were made, 09:30 among them, while the corrected 08:58 stands beside
  // them. Both lists have the newest first.
  expect(await loaded(DAY)).toMatchObject({
    original_clocking: [{ clocking_time: '18:05' }, { clocking_time: '09:30' }],
    clocking: [
      { clocking_type: 2, clock_time: `${DAY} 18:05`, adjust_remark: '现场核实' },
      { clocking_type: 1, clock_time: `${DAY} 08:58` },
    ],
  })

  // Type 4 withdraws the correction, so the day is judged by its punches again and is 30 minutes
  // late as before.
  expect(await adjust(DAY, 4)).toBe('ok')
  expect(await on(DAY)).toEqual(['迟到', 0, '上班迟到30分钟'])
  // A colleague has been quicker.
  expect(await adjust(DAY, 4)).toBe('当天的修改已被撤销')
  // The leave covers the whole shift and is entered without a request of its own, to show that an
  // approved absence bars a correction.
  const leave = { staff_id, kind: 'leave', start_time: `${DAY} 09:00`, end_time: `${DAY} 18:00` } as const
  house.whereabouts.add(1, 1001, leave)
  expect(await adjust(DAY, 1, rows)).toBe('当天已批准请假，如需更正，请先撤销该申请')
  expect(await on(DAY)).toEqual(['请假', 0, '请假：09:00 至 18:00'])
  expect((await house.as(3).get(call('list'), { month: '2026-03' })).code).not.toBe(200)
  expect((await officer.get(call('list'), { month: '2026-13' })).code).toBe(400)
})

it('changes what somebody works whose days are planned one by one, and what he has rested', async () => {
  const DAY = '2026-03-09'
  const house = openTestHouse()
  // This house serves to find somebody of the department whose days are planned one by one. Its
  // index is used in the house opened next, so both must be filled with the same people; index 0
  // goes with ending 1.
  const servant = [...Array(30).keys()].find((index) => {
    const account = house.people.accountByMobile(String(13_800_000_001 + index))
    const staff = account && house.people.staffOf(account.staff_account_id, account.customer_id)
    return staff?.depart_name === '客户服务部'
  })!
  const { on, punch, adjust, loaded, rest } = open(servant + 1)
  await punch(DAY, '')
  expect(await on(DAY)).toEqual(['旷工', 0, '旷工'])
  const { today, intraday } = (await loaded(DAY)) as {
    today: { shift_setting_list: { shift_setting_id: number }[] }
    intraday: { attendance_value: { shift_setting_id: number } }
  }
  // Kept to compare with: a rest day must take one from what is left, and undoing it must give
  // that back.
  const before = (await rest(DAY)) as { minus: number; left: number }
  const { shift_setting_id } = intraday.attendance_value
  const other = today.shift_setting_list.find((one) => one.shift_setting_id !== shift_setting_id)!

  expect(await adjust(DAY, 5)).toBe('ok')
  expect(await on(DAY)).toEqual(['假休', 1])
  expect(await adjust(DAY, 2)).toBe('ok')
  expect(await on(DAY)).toEqual(['休息', 1])
  expect(await rest(DAY)).toMatchObject({ minus: before.minus + 1, left: before.left - 1 })
  // Nobody punched, yet one entry without a time is there, because the remark needs a place to
  // stand.
  expect(await loaded(DAY)).toMatchObject({
    day_type: 2,
    clocking: [{ adjust_remark: '现场核实', clocking_time: '' }],
    intraday: { attendance_value: null },
  })

  // Leaving at 15:50 when 16:00 is due makes 10 minutes, so a corrected day can still be an
  // anomaly.
  const rows = [row(DAY, 1, '08:00', '08:00'), row(DAY, 2, '16:00', '15:50', 6)]
  // The day has become a rest day, so there is no shift to fall back on and one has to be named.
  expect(await adjust(DAY, 1, rows)).toBe('请选择班次')
  expect(await adjust(DAY, 1, rows, { shift_setting_id: 99_999 })).toContain('班次在考勤组中发生变动')
  expect(await adjust(DAY, 1, rows, other)).toBe('ok')
  expect(await on(DAY)).toEqual(['早退', 1, '下班早退10分钟'])
  expect(await loaded(DAY)).toMatchObject({
    intraday: { attendance_value: { shift_setting_id: other.shift_setting_id } },
  })
  // Working again has undone the rest day, so the whole account equals the one from the start.
  expect(await rest(DAY)).toEqual(before)

  expect(await adjust(DAY, 3)).toBe('ok')
  expect(await on(DAY)).toEqual(['旷工', 1, '旷工'])
  expect(await adjust(DAY, 4)).toBe('ok')
  // The label is the same as for the correction to absence above; the 0 shows that it now comes
  // from the records.
  expect(await on(DAY)).toEqual(['旷工', 0, '旷工'])
  expect(await loaded(DAY)).toMatchObject({ intraday: { attendance_value: { shift_setting_id } } })
})

it('writes the month of those who are shown into a workbook that stays in the list', async () => {
  const { officer, punch, staff_id, house } = open()
  await punch('2026-03-09', '09:30,18:05')
  const query = { month: '2026-03', code: '3', ids: String(staff_id) }
  const { data: job } = await officer.get(call('export'), query)
  // The workbook is made in the background. A failed expectation makes `waitFor` ask again, for up
  // to ten seconds, until the job reports code 1.
  const made = await vi.waitFor(async () => {
    const { data } = await officer.get(call('getExportProgress'), job as object)
    expect(data).toMatchObject({ code: 1 })
    return data as { path: string }
  }, 10_000)
  const bytes = await house.files.read(house.files.find(made.path)!.key)
  const [heading, row, ...others] = await readLines({ name: 'a.xlsx', type: '', bytes })
  // The column is found by its heading, and no further lines may follow, since one person was
  // asked for.
  expect([row![0], row![heading!.indexOf('2026-03-09')], others]).toEqual(['陈思雨', '上班迟到30分钟', []])
  const { data } = await officer.get(call('exportRecord'))
  expect(data).toMatchObject({ data: [{ title: '异常处理结果', status: 1, download_address: made.path }] })
})

it('offers the times that a shift had on that day, as the roster shows them', async () => {
  const { house, loaded, officer } = open()
  // The id is taken out under another name because the edit expects `id`, while the rest is sent
  // back unchanged.
  const {
    shift_setting_id: id,
    values,
    ...shift
  } = house.attendance.shifts
    .all(house.people.staff(officer.staff_id)!)
    .find((one) => one.shift_name === '标准班')!
  const earlier = [{ ...values[0]!, work_time: '08:00', closing_time: '17:00' }]
  const path = 'desktop/customer.customer_shift_setting/edit'
  expect((await officer.post(path, { ...shift, id, values: JSON.stringify(earlier) })).code).toBe(200)
  // The clock moves on so that the 12th, which lay ahead, has a day to show.
  house.to('2026-03-13')
  const offered = async (date: string) => {
    const { today, intraday } = (await loaded(date)) as Record<
      'today' | 'intraday',
      { shift_setting_list: { shift_setting_id: number; values: { work_time: string }[] }[] }
    >
    // The first time comes from the shifts on offer, the second from the one planned that day;
    // they have to agree.
    return [today, intraday].map(
      ({ shift_setting_list: all }) =>
        all.find(({ shift_setting_id }) => shift_setting_id === id)!.values[0]!.work_time,
    )
  }
  // The edit holds from its own time on: the 10th keeps 09:00, and the 12th has 08:00.
  expect(await offered('2026-03-10')).toEqual(['09:00', '09:00'])
  expect(await offered('2026-03-12')).toEqual(['08:00', '08:00'])
  house.close()
})
