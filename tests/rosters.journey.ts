/*
 * Plays personnel planning next month's roster, with others changing the same roster meanwhile.
 * The journeys cover planning by mouse and by cycle up to a restart, a request to change shifts
 * together with export and import, and automatic planning that is set, replaced and switched off.
 * The first two share four days from a Friday to a Monday, computed once from TODAY, and they use
 * clearDay to change the roster from outside while it is open. The page has to be scrolled to
 * those days before cells are read or dragged, which openNextMonth does.
 */
import ExcelJS from 'exceljs'
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people, Service } from './client.ts'
import { TODAY } from './clock.ts'
import { pick as choice } from './forms.ts'
import { choose, decideFirst, openRequest, pick, send } from './requests.ts'

const [FENG, DONG] = ['冯建国', '董晓燕'] as const
/** He leads those who answer customers, and she is one of them. */
const [HEAD, EMPLOYEE] = ['13800000025', '13800000026'] as const
const button = (main: Page | Locator, name: string | RegExp) =>
  main.getByRole('button', { name, exact: true })

/** The month after this one, of which every day can still be planned. */
const next = new Date(`${TODAY.slice(0, 7)}-01`)
// December becomes January of the following year. The day is 1, so no month is too short for the
// step.
next.setUTCMonth(next.getUTCMonth() + 1)
/**
 * Built and printed in UTC; a local midnight could come out of toISOString as the day before.
 */
const on = (day: number) =>
  new Date(Date.UTC(next.getUTCFullYear(), next.getUTCMonth(), day)).toISOString().slice(0, 10)
/** From Friday to Monday, far from any holidays. */
const [FRIDAY, SATURDAY, SUNDAY, MONDAY] = [0, 1, 2, 3].map(
  (more) => 14 + ((13 - next.getUTCDay()) % 7) + more,
) as [number, number, number, number]
/**
 * If the month begins on a Sunday, 13 % 7 is 6 and Friday is the 20th; if it begins on a Saturday,
 * 7 % 7 is 0 and Friday is the 14th. So Friday lies between 14 and 20 and Monday between 17 and
 * 23, which exist in every month.
 */
const DAYS = [FRIDAY, SATURDAY, SUNDAY, MONDAY]
/**
 * Year and month without the hyphen, as clearDay sends them and as the name of the exported
 * workbook has them.
 */
const month = on(1).slice(0, 7).replace('-', '')

async function openRoster(main: Page) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: '考勤排班' }).click()
  await button(main, '编辑排班').click()
}
async function openNextMonth(main: Page) {
  await openRoster(main)
  await main
    .getByRole('combobox', { name: '月份' })
    .fill(`${next.getUTCFullYear()}年${next.getUTCMonth() + 1}月`)
  await main.getByRole('combobox', { name: '月份' }).press('Enter')
  await main.getByRole('columnheader', { name: on(1) }).waitFor()
  // A hundred pixels for each day before Friday, so 1300 when Friday is the 14th. Waiting for
  // Monday's header makes sure that the last of the four days is there too.
  await main.locator('.roster-grid').evaluate((grid, left) => (grid.scrollLeft = left), (FRIDAY - 1) * 100)
  await main.getByRole('columnheader', { name: on(MONDAY) }).waitFor()
}
const cell = (main: Page, name: string, day: number) =>
  main.getByRole('gridcell', { name: `${name} ${on(day)}`, exact: true })
/**
 * The answers keep the order of the days asked for, and a day without a shift gives an empty
 * string.
 */
async function shiftsOf(main: Page, name: string, ...days: number[]) {
  const all = await Promise.all(days.map((day) => cell(main, name, day).innerText()))
  return all.map((text) => text.trim())
}
async function drag(main: Page, from: [string, number], to: [string, number]) {
  const middle = async (place: [string, number]) => {
    const { x, y, width, height } = (await cell(main, ...place).boundingBox())!
    return [x + width / 2, y + height / 2] as const
  }
  // Both places are measured before the button goes down, while nothing on the page moves yet.
  const [start, end] = [await middle(from), await middle(to)]
  await main.mouse.move(...start)
  await main.mouse.down()
  // A short move within the first cell, then the jump to the last one. The overlay has to be there
  // before the button is let go, or the drag might end before the page has taken it up.
  await main.mouse.move(start[0] + 8, start[1])
  await main.mouse.move(...end)
  await main.locator('.overlay').waitFor()
  // The selection follows with the next picture.
  await main.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  await main.mouse.up()
}

/** A colleague plans another day of the same month. */
async function clearDay(service: Service, name: string, day: number) {
  const colleague = await service.phone(people.boss)
  interface Roster {
    shift_list: { data: { real_name: string; shift_list: { date: string }[] }[] }
  }
  const { data: groups } = await colleague.get<{ data: { attendance_group_id: number }[] }>(
    'desktop/customer.CustomerAttendanceGroup/list',
    { only_shift: 1 },
  )
  const { attendance_group_id } = groups[0]!
  const path = 'desktop/customer.CustomerShiftRecord/edit'
  // Reads the month from the service and posts a single day of one person with its three shift
  // fields at 0. No roster page takes part, so an open one can learn of it only from the service.
  const { shift_list } = await colleague.get<Roster>(path, { attendance_group_id, month })
  const { shift_list: his } = shift_list.data.find((row) => row.real_name === name)!
  const cleared = { shift_setting_id: 0, shift_type_by_day: 0, work_day: 0 }
  await colleague.post(path, {
    attendance_group_id,
    shift_list: JSON.stringify([{ ...his.find(({ date }) => date === on(day)), ...cleared }]),
  })
}

it('plans a month for several people, and keeps it', async () => {
  const service = await Service.startOn(TODAY)
  const client = await service.client()
  let main = await client.signIn(people.personnel)
  await openNextMonth(main)
  const rest = (name: string) => main.getByRole('row', { name, exact: true }).locator('.rest').innerText()
  const names = (name: string, ...days: number[]) => shiftsOf(main, name, ...days)
  const before = await rest(FENG)

  // Both work all of these days, which gives back the rest that they had there, and then rest until that is used up.
  await button(main, /^早班: /).click()
  // With a shift held, the drag fills the cells between both corners, for both people on all four
  // days. The second click on the shift puts it down, so that the next click on a cell opens the
  // dialog instead of filling it.
  await drag(main, [FENG, FRIDAY], [DONG, MONDAY])
  await button(main, /^早班: /).click()
  expect(await names(FENG, ...DAYS)).toEqual(Array(4).fill('早班'))
  // The third figure of the label, so "5 / 3 / 2" would give 2. It is the number of rest days that
  // the next drag is expected to place before the limit stops it.
  const left = Number((await rest(FENG)).split(' / ')[2])
  const worked = await names(DONG, ...DAYS)
  await cell(main, DONG, FRIDAY).click()
  const picker = main.getByRole('dialog', { name: '修改班次' })
  await picker.getByRole('button', { name: '休息: 假休' }).click()
  await main.keyboard.press('Escape')
  await drag(main, [FENG, FRIDAY], [DONG, MONDAY])
  await picker.getByRole('button', { name: '休息: 休息' }).click()
  await main.getByText(`${DONG}，超过休息设置的限制，无法排休`).waitFor()
  expect((await names(FENG, ...DAYS)).filter((name) => name === '休').length).toBe(left)
  // One step back covers the whole drag for both people. The 假休 chosen before it was a step of its
  // own and stays.
  await button(main, '撤销上一步').click()
  expect(await names(FENG, ...DAYS)).toEqual(Array(4).fill('早班'))
  expect(await names(DONG, ...DAYS)).toEqual(['假休', ...worked.slice(1)])

  await button(main, FENG).click()
  await picker.getByRole('tab', { name: '按周期排班' }).click()
  await picker.getByRole('button', { name: '中班周 周' }).click()
  expect(await rest(FENG)).toBe(before)

  await clearDay(service, FENG, MONDAY)
  // The colleague's change turns up in the open roster after a while, hence the poll. The 假休 that
  // is not saved yet must survive it.
  await expect.poll(() => names(FENG, MONDAY)).toEqual([''])
  expect(await names(DONG, FRIDAY)).toEqual(['假休'])

  await button(main, '返回').click()
  await main.getByText('当前填写的内容尚未保存').waitFor()
  await button(main, '继续填写').click()
  await button(main, '保存').click()
  await main.getByText('保存成功').waitFor()
  // Taken from the page after saving. The same four readings after the restart are compared with
  // these, not with fixed values.
  const saved = [await rest(FENG), await rest(DONG), await names(DONG, ...DAYS), await names(FENG, MONDAY)]

  await client.quit()
  // Service and client both stop, so what shows up afterwards can't come from the memory of
  // either.
  await service.stop()
  await service.start()
  await client.start()
  main = await client.signInAgain()
  await openNextMonth(main)
  expect([await rest(FENG), await rest(DONG), await names(DONG, ...DAYS), await names(FENG, MONDAY)]).toEqual(
    saved,
  )
})

it('changes a shift for whoever asks for it, also in a roster that is open', async () => {
  const service = await Service.startOn(TODAY)
  const clients = [await service.client(), await service.client()] as const
  const main = await clients[0].signIn(people.personnel)
  const hers = await clients[1].signIn(EMPLOYEE)
  await openNextMonth(main)
  const day = cell(main, DONG, FRIDAY)
  // Her form has to show this as the present shift first. Once personnel saves another one, the
  // form that is already open must change to 早班 without being opened again.
  const planned = await day.innerText()

  await openRequest(hers, '调换班')
  await choose(hers.getByLabel('调班日期', { exact: true }), on(FRIDAY))
  const known = hers.locator('.el-form-item', { hasText: '原班次' })
  await known.getByText(planned, { exact: true }).waitFor()
  await day.click()
  await main.getByRole('dialog', { name: '修改班次' }).getByRole('button', { name: /^早班/ }).click()
  await main.keyboard.press('Escape')
  await button(main, '保存').click()
  await known.getByText('早班', { exact: true }).waitFor()

  await pick(hers, hers.getByLabel('新班次', { exact: true }), '晚班')
  await hers.getByText(`${DONG}当日将从“早班”换为“晚班”`).waitFor()
  await hers.getByLabel('调班原因').fill('早上要送孩子')
  await send(hers)

  // The month goes out as a workbook. Then the request is granted, and a colleague plans another day.
  await button(main, '第一步：导出排班表').click()
  const path = await clients[0].save(`客服排班组排班表${month}.xlsx`)
  // The workbook was exported with 早班 on Friday. Granting the request now makes it 晚班 in the
  // roster, so file and roster differ on a day that nobody edited in the file.
  expect(await decideFirst(service, HEAD, 1)).toBe(`${DONG}的调换班申请`)
  await day.getByText('晚班').waitFor()
  await clearDay(service, DONG, MONDAY)

  // It brings back only what was edited in it.
  const book = new ExcelJS.Workbook()
  await book.xlsx.readFile(path)
  const sheet = book.worksheets[0]!
  // ExcelJS counts rows and columns from 1 and leaves index 0 of values empty, so the index found
  // is already the number that getCell wants. Names are in column 2, dates in row 1.
  const at = (day: number) =>
    sheet.getCell(
      (sheet.getColumn(2).values as string[]).indexOf(DONG),
      (sheet.getRow(1).values as string[]).indexOf(on(day)),
    )
  async function sendBack() {
    await book.xlsx.writeFile(path)
    // The wait for the chooser begins together with the click; begun after it, the event could be
    // missed.
    const [chooser] = await Promise.all([
      main.waitForEvent('filechooser'),
      main.getByText('点击上传').click(),
    ])
    await chooser.setFiles(path)
  }
  expect(at(FRIDAY).value).toBe('早班')
  at(SATURDAY).value = '中班'
  await button(main, '第二步：导入排班表').click()
  await sendBack()
  await main.getByText('导入成功').waitFor()
  await cell(main, DONG, SATURDAY).getByText('中班').waitFor()
  // Only Saturday was edited in the file. Friday keeps the granted 晚班 instead of going back to the
  // file's 早班, and Monday stays as the colleague left it.
  expect(await shiftsOf(main, DONG, FRIDAY, MONDAY)).toEqual(['晚班', ''])
  at(FRIDAY).value = '中班'
  await button(main, '第二步：导入排班表').click()
  await sendBack()
  // Now Friday is edited too, but it was 早班 when exported and is 晚班 since. The import is refused
  // for that day instead of overwriting the newer shift.
  await main.getByText('的排班在导出后已改为“晚班”，请重新导出后再修改').waitFor()
  await main.keyboard.press('Escape')

  // From the day that was changed last the keyboard chooses others, several as a drag does.
  await main.locator('.roster-grid').focus()
  // Shift+ArrowRight adds a second day to the choice, hence the 2 in the message. Enter opens the
  // choice of shifts, and two Tabs lead to the one that the last Enter takes.
  for (const key of ['ArrowRight', 'Shift+ArrowRight', 'Enter', 'Tab', 'Tab', 'Enter'])
    await main.keyboard.press(key)
  await main.getByText('已调整: 2项').waitFor()
  await cell(main, DONG, SUNDAY).getByText('晚班').waitFor()
})

it('fills months from a cycle, from another one, and from none any more', async () => {
  const { main } = await atWork(people.personnel)
  await openRoster(main)
  const dialog = main.getByRole('dialog', { name: '设置自动排班' })
  // Found by a title that ends in 周, so one locator serves for either cycle.
  const running = main.getByRole('row', { name: DONG, exact: true }).getByTitle(/周$/)
  for (const cycle of ['早班周', '晚班周']) {
    await button(main, '设置自动排班').click()
    await dialog.getByPlaceholder('点击选择').click()
    const staff = main.getByRole('dialog', { name: '部门和员工' })
    await staff.getByText(DONG).click()
    await button(staff, '确定').click()
    await choice(dialog, '排班周期', cycle)
    await button(dialog, '确定').click()
    await dialog.waitFor({ state: 'detached' })
    // In the second round the title of the first cycle may still be there, so it is polled until
    // it has changed.
    await expect.poll(() => running.getAttribute('title')).toBe(cycle)
  }
  await main
    .getByRole('row', { name: DONG, exact: true })
    .getByRole('button', { name: '关闭自动排班' })
    .click()
  await button(main, '确定').click()
  await running.waitFor({ state: 'detached' })
})
