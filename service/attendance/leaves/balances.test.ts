/*
 * These tests drive leave balances through the same requests an office client makes, and read the
 * results back as the worded strings shown to personnel. `open` bundles the calls for one house:
 * the office account grants and adjusts, the employee asks for leave, and the head approves it.
 * Each test opens its own house, starting on 2026-03-11, and moves the clock with `house.to` to
 * let grants end. The order of calls matters throughout, since each expectation builds on what
 * earlier calls have stored, and rows come newest first.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { readLines, writeLines } from '../../ground/workbooks.ts'
import { openTestHouse, type TestPerson, type TestHouse } from '../../testing.ts'

const lists = 'desktop/hr.staff_vacation_balance'
const single = 'desktop/hr.StaffVacationBalance'
const approval = 'desktop/approval.StaffApproval'

/**
 * The quantities arrive as text with their unit, such as `8小时` or `1.5天`, so a wrong conversion
 * from hours shows up as well.
 */
interface Row {
  vacation_balance_id: number
  issued_quantity_cn: string
  expired: string
  reduce: string
  surplus_cn: string
  status_cn: string
  reason: string
  can_edit: number
}

/** What personnel sees and does about the balances of an employee, 5 and 3 of the demo accounts. */
function open(house: TestHouse) {
  const [office, employee, head] = [house.as(5), house.as(3), house.as(2)] as [
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  const { staff_id } = employee
  // Looked up by name in the employee's own company, since the requests want the id. An unknown
  // name throws here instead of sending a request without a kind.
  const kind = (name: string) =>
    house.leaves.kinds(house.people.staff(staff_id)!.customer_id).find((one) => one.vacation_name === name)!
      .vacation_setting_id
  const details = async (name: string) => {
    const { data } = await office.get(`${lists}/details`, { staff_id, vacation_setting_id: kind(name) })
    return data as { info: { surplus: string }; list: { data: Row[] } }
  }
  return {
    office,
    employee,
    head,
    kind,
    details,
    // For a grant the second to fourth values add up to the first: 16 hours are 8 expired, 8 taken
    // and 0 left. A deduction has no such parts and shows `''` and `-` instead.
    rows: async (name: string) =>
      (await details(name)).list.data.map((row) => [
        row.issued_quantity_cn,
        row.expired,
        row.reduce,
        row.surplus_cn,
        row.status_cn,
        row.can_edit,
      ]),
    /** As the list shows it. */
    async shown(name: string) {
      const query = { real_name: house.people.staff(staff_id)!.real_name }
      const { header, list } = (await office.get(`${lists}/list`, query)).data as {
        header: string[]
        list: { data: { staff_id: number; values: string[] }[] }
      }
      // The column is found by the start of its title, so a title may go on after the name of the
      // kind.
      return list.data[0]!.values[header.findIndex((title) => title.startsWith(name))]
    },
    // `given` comes last and so overrides the defaults, for example with `balance_type: 2` for a
    // deduction. A refusal comes back as an ordinary reply, so a caller that expects one has to
    // look at `msg`.
    give: (name: string, given: object) =>
      office.post(`${single}/add`, {
        staff_id,
        vacation_setting_id: kind(name),
        balance_type: 1,
        reason: '项目上线',
        ...given,
      }),
    // Fetches the form as it stands and sends it back with only `change` replaced, so fields that
    // a test doesn't name keep their values. `row` counts from the newest entry, which is 0.
    async edit(row: number, name: string, change: object) {
      const { vacation_balance_id } = (await details(name)).list.data[row]!
      const { data } = await office.get(`${single}/edit`, { vacation_balance_id })
      return office.post(`${single}/edit`, { ...(data as object), ...change })
    },
    // A refused request brings no id, so nothing is approved and its message is returned. When it
    // goes through, the head approves it at once, but the message is still that of the request.
    async leave(name: string, start_time: string, end_time: string) {
      const form = { type: kind(name), start_time, end_time, remarks: '休息' }
      const { data, msg } = await employee.post(`${approval}/senAskForLeaveApproval`, form)
      const { staff_approval_id = 0 } = (data ?? {}) as { staff_approval_id?: number }
      if (staff_approval_id) await head.post(`${approval}/approvalAction`, { staff_approval_id, type: 1 })
      return msg
    },
  }
}

it('keeps the balance equal to what its grants have left, when some is taken and the rest expires', async () => {
  const house = openTestHouse()
  const { give, leave, rows, details, shown } = open(house)
  await give('调休', { issued_quantity: 16, end_date: '2026-03-20' })
  expect(await shown('调休')).toBe('16')
  expect(await leave('调休', '2026-03-12 09:00', '2026-03-12 18:00')).toBe('success')
  expect(await shown('调休')).toBe('8')
  expect(await rows('调休')).toEqual([['16小时', '0小时', '8小时', '8小时', '有效', 1]])
  // Friday to Monday holds two working days, 16 hours, while only 8 are left. The request is
  // refused whole and takes nothing.
  expect(await leave('调休', '2026-03-13 09:00', '2026-03-16 18:00')).toBe('调休余额不足，剩余8小时')

  house.to('2026-03-21')
  // The 8 hours that nobody took move from left to expired, and the entry is closed to changes
  // because its end date has passed.
  expect(await rows('调休')).toEqual([['16小时', '8小时', '8小时', '0小时', '已过期', 0]])
  expect((await details('调休')).info.surplus).toBe('0小时')
  expect(await shown('调休')).toBe('0')
})

it('uses up first what ends first', async () => {
  const { give, leave, rows } = open(openTestHouse())
  // Granted out of order on purpose: neither the first nor the last given may win. An empty date
  // is stored as the far end of the calendar and so is used last.
  for (const end_date of ['2026-03-31', '2026-03-20', ''])
    await give('调休', { issued_quantity: 8, end_date })
  await leave('调休', '2026-03-12 09:00', '2026-03-12 18:00')
  // Newest first, the middle row is the grant that ends on 2026-03-20.
  expect((await rows('调休')).map(([, , used]) => used)).toEqual(['0小时', '8小时', '0小时'])
})

it('deducts and adjusts in the unit of the kind, never below what has been used', async () => {
  const house = openTestHouse()
  const { give, edit, leave, rows, details, shown } = open(house)
  const before = Number(await shown('年假'))
  const refused = async (reply: Promise<{ msg: string }>, msg: string) => expect((await reply).msg).toBe(msg)

  // Annual leave counts in half days.
  await give('年假', { issued_quantity: 4 })
  // 4 half days granted and 3 deducted leave 2 − 1.5 = 0.5 days more than before. The end date
  // sent along has no effect, as a deduction is stored without one.
  await give('年假', { issued_quantity: 3, balance_type: 2, end_date: '2026-03-12' })
  expect(await shown('年假')).toBe(String(before + 0.5))
  expect((await rows('年假'))[0]).toEqual(['1.5天', '', '', '-', '', 1])
  // What the rules give was there from the first day of the year on, whenever somebody looks.
  expect((await details('年假')).list.data.at(-1)).toMatchObject({ issuing_time: '2025-01-01 00:00' })
  // A changed deduction is first given back, then taken anew, so the message counts `before + 2`
  // days and not `before + 0.5`. The next edit relies on the refused one having left the old
  // deduction in place.
  await refused(edit(0, '年假', { issued_quantity: 1000 }), `年假余额不足，剩余${before + 2}天`)
  expect((await edit(0, '年假', { issued_quantity: 1 })).code).toBe(200)
  expect((await details('年假')).info.surplus).toBe(`${before + 1.5}天`)

  await refused(give('年假', { issued_quantity: 0 }), '请输入正确的数量')
  await refused(give('年假', { issued_quantity: 1, reason: ' ' }), '请输入理由')
  await refused(give('年假', { issued_quantity: 1, end_date: '2026-03-10' }), '过期日期不能早于今天')
  await refused(give('事假', { issued_quantity: 1 }), '事假未设置余额规则')

  await give('调休', { issued_quantity: 10 })
  await leave('调休', '2026-03-12 09:00', '2026-03-12 18:00')
  // With 7.5 hours granted, half an hour of the approved 8 would stay unpaid.
  await refused(edit(0, '调休', { issued_quantity: 7.5 }), '已使用8小时，不能少于已使用的数量')
  await refused(
    edit(0, '调休', { end_date: '2026-03-11' }),
    '过期日期之后已有请假使用该余额，请选择更晚的日期',
  )
  house.to('2026-03-12')
  // The last day itself still counts, both for the leave on it and for the right to edit. 8.3 − 8
  // isn't exactly 0.3 in floating point, so this also checks the rounding.
  expect((await edit(0, '调休', { issued_quantity: 8.3, end_date: '2026-03-12' })).code).toBe(200)
  expect(await rows('调休')).toEqual([['8.3小时', '0小时', '8小时', '0.3小时', '有效', 1]])
  house.to('2026-03-13')
  await refused(edit(0, '调休', { issued_quantity: 9 }), '该记录不能调整')
})

it('gives who is entered after years in the company this year’s leave, not what nobody knows of the last', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-balances-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = openTestHouse({ data })
  before.to('2026-03-12')
  const { depart_id } = before.people.staff(before.as(5).staff_id)!
  const told = {
    real_name: '江晚晴',
    mobile: '13900000004',
    depart_id,
    id_card_type: 4,
    entry_time: '2019-05-06',
  }
  const added = (await before.as(5).post('desktop/hr.Staff/add', told)).data as { staff_id: number }
  // So did an earlier version, which didn't write down the day.
  before.service.db.exec(`UPDATE staff SET entered = '';
    UPDATE schema_steps SET seen = 4 WHERE module = 'employees'`)
  before.close()

  // Opened on the same directory, so it starts from the rows as altered above.
  const house = openTestHouse({ data })
  const { office, employee, kind } = open(house)
  const granted = async ({ staff_id }: { staff_id: number }) => {
    const query = { staff_id, vacation_setting_id: kind('年假') }
    const { list } = (await office.get(`${lists}/details`, query)).data as { list: { data: Row[] } }
    return list.data.map((row) => `${row.reason}：${row.issued_quantity_cn}`)
  }
  expect(await granted(added)).toEqual(['2026年度年假：11天'])
  expect(await granted(employee)).toEqual(['2026年度年假：11天', '2025年度年假：10天'])
  // The list reaches from last year to this one, so 2026 stays as the earlier year with its 11
  // days.
  house.to('2027-01-04')
  expect(await granted(added)).toEqual(['2027年度年假：12天', '2026年度年假：11天'])
  house.close()
})

it('takes new balances from the filled-in template, all of them or none', async () => {
  const house = openTestHouse()
  const { office, employee, head, kind, details, shown, give } = open(house)
  const chosen = { vacation_setting_id: [kind('年假'), kind('调休')] }
  const excel = 'desktop/excel.Excel'
  async function download() {
    const { data } = await office.get(`${excel}/exportStaffVacationBalanceTypeData`, chosen)
    const bytes = await house.files.read(house.files.find((data as { url: string }).url)!.key)
    return readLines({ name: 'a.xlsx', type: '', bytes })
  }
  let lines = await download()
  // Changes the line inside `lines` itself, so what is filled in stays there for later sends until
  // a new download replaces it.
  const fill = (who: TestPerson, title: string, value: string) => {
    const line = lines.find(([id]) => id === String(who.staff_id))!
    line[lines[0]!.indexOf(title)] = value
  }
  const send = async () => {
    // `Array.from` visits the holes of a sparse line too, which `map` alone would skip, so empty
    // cells become `''`.
    const cells = lines.map((line) => ({ cells: Array.from(line, (cell) => cell ?? '') }))
    return (await office.post(`${excel}/batchModifyBalance`, {}, [await writeLines('a', [], cells)])).msg
  }
  // Two people may have the same name.
  expect(lines.find(([id]) => id === String(employee.staff_id))!.slice(1, 3)).toEqual([
    '陈思雨',
    '13800000003',
  ])
  expect(await send()).toBe('没有需要修改的余额，请在“改为”一列填写新的余额')
  fill(employee, '年假改为（天）', '0')
  fill(employee, '调休改为（小时）', '7.5')
  fill(employee, '过期日期', '2026-03-31')
  fill(head, '调休改为（小时）', '很多')
  // One bad cell in the head's line also holds back the employee's valid ones, hence the 0 that
  // follows.
  expect(await send()).toMatch(/^第\d+行：调休改为（小时）填写有误$/)
  expect(await shown('调休')).toBe('0')

  fill(head, '调休改为（小时）', '')
  expect(await send()).toBe('success')
  expect([await shown('年假'), await shown('调休')]).toEqual(['0', '7.5'])
  const [row] = (await details('调休')).list.data
  expect(row).toMatchObject({ end_date: '2026-03-31', reason: '批量修改余额' })
  // Sent once more, it changes nothing.
  expect(await send()).toMatch(/^没有需要修改的余额/)
  // His own slip is put right in it, whatever has become of the others; not what a colleague has changed.
  await give('年假', { issued_quantity: 2 })
  // The sheet still says 0 days of annual leave, but that was carried out before, so the day
  // granted since stays.
  fill(employee, '调休改为（小时）', '8')
  expect([await send(), await shown('年假'), await shown('调休')]).toEqual(['success', '1', '8'])
  fill(employee, '年假改为（天）', '3')
  expect(await send()).toMatch(/年假余额已变为1天，请重新下载模板$/)
  // A template that was made anew knows nothing of the one before, though it looks the same.
  for (let month = 0; month < 2; month++) {
    // From 8 to 9 and back to 8 both times, so the two templates hold the same numbers. These
    // hours have no end date, while the deductions use up hours that end on 2026-03-31: 6 of those
    // and 2 endless ones remain.
    await give('调休', { issued_quantity: 1 })
    lines = await download()
    fill(employee, '调休改为（小时）', '8')
    expect([await send(), await shown('调休')]).toEqual(['success', '8'])
  }
  // The same amount can be used for longer, also where that is put right in the same sheet.
  lines = await download()
  fill(employee, '调休改为（小时）', '8')
  for (const [day, hours] of [
    ['2026-06-30', '6'],
    ['2026-07-31', '7'],
  ] as const) {
    fill(employee, '过期日期', day)
    // The employee's amount is 8 already, so for him only the day differs.
    fill(head, '调休改为（小时）', hours)
    expect(await send()).toBe('success')
  }
  // What comes on top has its own day, though he stands there twice, and the same workbook comes once more after an update.
  lines = await download()
  fill(employee, '调休改为（小时）', '10')
  fill(employee, '过期日期', '2026-12-31')
  lines.push(lines.find(([id]) => id === String(employee.staff_id))!)
  expect(await send()).toBe('success')
  house.service.db.exec(`UPDATE sent_rows SET edited = json_remove(edited, '$."过期日期"')`)
  // Gives the sheet something to do, as one without any change is answered with a refusal.
  fill(head, '调休改为（小时）', '9')
  expect(await send()).toBe('success')
  // A day that he is given for other leave leaves what he had brought before.
  fill(employee, '年假改为（天）', '9')
  fill(employee, '过期日期', '2027-01-31')
  expect(await send()).toBe('success')
  house.to('2026-07-31')
  expect(await shown('调休')).toBe('10')
  house.to('2026-08-01')
  // The 6 hours that lasted until 2026-07-31 are gone. Left are the 2 without an end and the 2
  // that came on top until 2026-12-31.
  expect(await shown('调休')).toBe('4')
})
