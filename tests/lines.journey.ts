/*
 * Works on a schedule painted in half hours: by mouse and keyboard, with undo, over a lost line,
 * beside a colleague's change, through a refused save, and then by copying, import and export. A
 * phone next to the window switches the group between painted days and shifts and saves in a
 * colleague's place, so the page meets changes it didn't make. Later parts use the hours, people
 * and dates of earlier ones and can't be reordered freely.
 */
import ExcelJS from 'exceljs'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, type Phone, Service } from './client.ts'
import { pickPeople } from './forms.ts'

const groups = 'desktop/customer.CustomerAttendanceGroup'
const lines = 'desktop/customer.CustomerShiftLine'

/** Those who answer customers, whose days can be painted or be shifts. */
async function openGroup(phone: Phone) {
  const { data } = await phone.get<{
    data: { attendance_group_id: number; attendance_group_name: string }[]
  }>(`${groups}/list`, { type: 1 })
  const { attendance_group_id } = data.find((one) => one.attendance_group_name === '客服排班组')!
  // `info` is what the group was like when opened. It goes back whole with each change, and
  // `shift` restores its `attendance_value`, which works only if `openGroup` runs before the first
  // `paint`.
  const { info, join_depart } = await phone.get<{
    info: { attendance_value: object }
    join_depart: number[]
  }>(`${groups}/edit`, { attendance_group_id })
  const set = (attendance_value: object) =>
    phone.post(`${groups}/edit`, {
      ...info,
      attendance_group_id,
      auto_join_depart_ids: join_depart,
      attendance_value: JSON.stringify(attendance_value),
      effect_type: 1,
    })
  return {
    attendance_group_id,
    paint: () => set({ shift_setting_ids: '', shift_line: 1, shift_line_work_type: 1 }),
    shift: () => set(info.attendance_value),
  }
}
/**
 * `data-at` counts people from 0, and the key ends in the time without its colon: row 0 at 11:30
 * is the cell with `data-at="0"` whose key ends in 1130.
 */
const cell = (main: Page, row: number, time: string) =>
  main.locator(`[data-at="${row}"][data-key$="${time.replace(':', '')}"]`)
async function drag(main: Page, row: number, from: string, to: string) {
  await cell(main, row, from).hover()
  await main.mouse.down()
  await cell(main, row, to).hover()
  await main.mouse.up()
}
const button = (main: Page, name: string) => main.getByRole('button', { name, exact: true })
async function more(main: Page, name: string) {
  await button(main, '更多操作').click()
  await main.getByRole('menuitem', { name }).click()
}

it('paints hours, copies them to another day, and takes a filled-in template', async () => {
  const service = await Service.start()
  const phone = await service.phone(people.personnel)
  const group = await openGroup(phone)
  await group.paint()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: '考勤分组' }).click()
  await main
    .getByRole('row', { name: /客服排班组/ })
    .getByRole('button', { name: '划线排班' })
    .click()
  const day = main.getByLabel('排班日期')
  const today = await day.inputValue()
  await button(main, '后一天').click()
  await expect.poll(() => day.inputValue()).not.toBe(today)
  // Row 0 of the grid holds the titles, so `rows.nth(1)` is the person that `cell` and `drag` call
  // 0.
  const rows = main.getByRole('grid').getByRole('row')
  await main.getByText('日常工时-25').click()
  // Dragged backwards on purpose of the range: the cell 11:30 lasts until 12:00, so the block
  // reads 09:00 - 12:00 whichever end comes first.
  await drag(main, 0, '11:30', '09:00')
  await rows.nth(1).getByText('09:00 - 12:00').waitFor()

  // The keyboard marks half hours and paints them.
  await main.getByRole('grid').focus()
  // Shift+ArrowRight widens the mark from one half hour to two, hence a block from 08:00 to 09:00.
  for (const key of ['ArrowDown', 'Shift+ArrowRight', 'Shift+ArrowDown', 'Enter'])
    await main.keyboard.press(key)
  await rows.nth(2).getByText('08:00 - 09:00').waitFor()
  // One undo takes back what the keyboard painted and nothing more; the block drawn by mouse must
  // still be there.
  await button(main, '撤销上一步').click()
  await expect.poll(() => rows.nth(2).getByText('08:00 - 09:00').count()).toBe(0)
  await rows.nth(1).getByText('09:00 - 12:00').waitFor()

  // Another day that can't be loaded takes nothing away, not even when the line is back.
  await main.context().setOffline(true)
  await button(main, '后一天').click()
  await button(main, '离开').click()
  await main.getByText('网络连接失败').first().waitFor()
  // Starting and ending on the same cell paints a single half hour, 12:30 - 13:00. It is done
  // while the line is cut and must still be there after it returns.
  await drag(main, 0, '12:30', '12:30')
  await main.context().setOffline(false)

  // What a colleague saves meanwhile comes in beside it.
  const tomorrow = await day.inputValue()
  const query = { attendance_group_id: group.attendance_group_id, day: tomorrow }
  const { data } = await phone.get<{
    data: { staff_id: number; real_name: string; data_value: { key: string; value: number }[] }[]
  }>(`${lines}/getShiftLineStaffList`, query)
  // The cast relies on at least two people, listed in the same order as the rows of the grid.
  const [first, second] = data as [(typeof data)[0], (typeof data)[0]]
  const rests = { ...second, shift_line_type_by_day: 2, rest_day: 1, work_day: 1 }
  // Only the second person is saved, as JSON text. The first one's hours are still unsaved in the
  // window and must stay when this change comes in.
  await phone.post(`${lines}/saveShiftLine`, { ...query, line_data: JSON.stringify([rests]) })
  await cell(main, 1, '09:00').getByText('假休').waitFor()
  await rows.nth(1).getByText('09:00 - 12:00').waitFor()
  await rows.nth(1).getByText('12:30 - 13:00').waitFor()

  // A refusal leaves it there, too.
  await group.shift()
  // The group has gone over to shifts without the page's doing, so the service refuses. Once
  // `paint` has switched it back, the same unsaved hours are saved.
  await button(main, '保存').click()
  await main.getByText('该考勤组未开启划线排班').first().waitFor()
  await rows.nth(1).getByText('09:00 - 12:00').waitFor()
  await group.paint()
  await button(main, '保存').click()
  await main.getByText('保存成功!').waitFor()

  await more(main, '复制排班')
  await main.getByLabel('人员', { exact: true }).click()
  await pickPeople(client, first.real_name)
  await main.getByLabel('已排日期').fill(tomorrow)
  await main.getByLabel('已排日期').press('Tab')
  // Days that have gone can't be chosen, so the first one is today.
  await main.getByLabel('目标日期').press('Enter')
  await main.locator('.el-date-table td.today').locator('visible=true').waitFor()
  for (const key of ['ArrowDown', 'Enter', 'Tab', 'Enter']) await main.keyboard.press(key)
  await expect.poll(() => main.getByLabel('目标日期').inputValue()).toBe(today)
  await main.getByRole('dialog', { name: '复制员工排班' }).getByRole('button', { name: '确定' }).click()
  await main.getByText('复制成功').waitFor()
  await button(main, '前一天').click()
  // The date has to change before the next check, or it would find the block on the day it was
  // copied from.
  await expect.poll(() => day.inputValue()).not.toBe(tomorrow)
  await rows.nth(1).getByText('09:00 - 12:00').waitFor()

  await more(main, '导入排班')
  await button(main, '下载标准模板').click()
  const template = await client.save('排班模板表.xlsx')
  const book = new ExcelJS.Workbook()
  await book.xlsx.readFile(template)
  const sheet = book.worksheets[0]!
  const titles = sheet.getRow(1).values as string[]
  // ExcelJS counts `values` from 1, so the index of a title is its column number. Row 1 holds the
  // titles and row 3 the second person, whose row later shows 14:00 - 14:30.
  sheet.getRow(3).getCell(titles.indexOf('14:00')).value = '夜间工时'
  await book.xlsx.writeFile(template)
  // Waiting and clicking start together, so the event can't pass before somebody listens.
  const [chooser] = await Promise.all([main.waitForEvent('filechooser'), main.getByText('点击上传').click()])
  await chooser.setFiles(template)
  await main.getByText('排班模板表.xlsx').waitFor()
  await main.getByRole('dialog', { name: '导入排班' }).getByRole('button', { name: '保存' }).click()
  await main.getByText('导入成功').waitFor()
  await rows.nth(2).getByText('14:00 - 14:30').waitFor()

  // How people punch is set, and is there again.
  const before = main.getByLabel('上班前时间范围')
  // The second round finds the 90 that the first one saved, and puts 300 back.
  for (const [known, minutes] of [
    ['300', '90'],
    ['90', '300'],
  ] as const) {
    await button(main, '设置').click()
    await expect.poll(() => before.inputValue()).toBe(known)
    await before.fill(minutes)
    await main.getByRole('dialog', { name: '设置' }).getByRole('button', { name: '保存' }).click()
    // The field must be gone before the next round, which could otherwise read the old dialog.
    await before.waitFor({ state: 'detached' })
  }

  await more(main, '导出排班')
  const range = main.getByRole('dialog', { name: '导出排班' }).locator('input')
  await range.first().fill(await day.inputValue())
  await range.last().fill(tomorrow)
  await main.getByRole('dialog', { name: '导出排班' }).getByRole('button', { name: '确定' }).click()
  await book.xlsx.readFile(await client.save('排班表.xlsx'))
  // Index 0 is empty and index 1 is the title, so `slice(2)` begins with the first person. Two
  // days with two people give four rows, day by day.
  const names = book.worksheets[0]!.getColumn(2).values.slice(2)
  expect(names).toEqual([first.real_name, second.real_name, first.real_name, second.real_name])
  // Only the line had been away.
  expect(client.errors.splice(0).filter((error) => !/DISCONNECTED|Failed to fetch/.test(error))).toEqual([])
})
