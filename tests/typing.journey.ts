/*
 * Types into date, time, month and amount fields as a person would and checks what each field
 * makes of it. writeOver replaces the contents key by key and may end with keys such as Tab or
 * Enter, which have the text read; reads then polls, because the field may change a moment later.
 * Text that can not be read has to stay as it was typed, with an alert beside it, and must hold
 * back sending or searching.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people } from './client.ts'
import { openRequest } from './requests.ts'

/** Days, times and amounts as people type them, key by key. */

const openPart = async (main: Page, module: string, page: string) => {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: module }).click()
  await main.getByRole('navigation', { name: module }).getByRole('button', { name: page }).click()
}
async function writeOver(field: Locator, text: string, ...keys: string[]) {
  await field.click()
  // Selects the old text so that the first key replaces it. Real key presses follow, since fill()
  // would set the value in one go and skip what the field does at each key.
  await field.press('ControlOrMeta+A')
  await field.pressSequentially(text)
  for (const key of keys) await field.press(key)
}
const reads = (field: Locator, value: string) => expect.poll(() => field.inputValue()).toBe(value)

it('reads days and times as people write them, and leaves in its place what it can not read', async () => {
  const { main } = await atWork(people.employee)
  await openRequest(main, '加班')
  const begins = main.locator('.request-form .el-date-editor input').first()
  const refused = main.getByRole('alert').filter({ hasText: '无法识别' })
  // A missing year is filled in as 2026, and 930 without a colon becomes 09:30. Each text is tried
  // with Tab and with Enter, as both have to finish the entry.
  for (const [typed, read] of [
    ['3/12 19:00', '2026-03-12 19:00'],
    ['2026年3月13日 930', '2026-03-13 09:30'],
    ['2026/3/15 0:00', '2026-03-15 00:00'],
  ] as const)
    for (const key of ['Tab', 'Enter']) {
      await writeOver(begins, typed, key)
      await reads(begins, read)
    }
  // April has 30 days, so this day does not exist. It must not roll over to 1 May, and the form
  // can not be sent while it stands there.
  await writeOver(begins, '2026-04-31 10:00', 'Tab')
  await refused.waitFor()
  await reads(begins, '2026-04-31 10:00')
  await main.getByRole('button', { name: '发起审批' }).click()
  await main.getByText('请注意填写上方必填项').waitFor()

  await writeOver(begins, '8/20 19:00', 'Tab')
  await refused.waitFor({ state: 'detached' })
  // Who takes off the end of a day chooses another one in the month that stands there.
  await begins.click()
  const august = main.locator('.el-picker-panel').locator('visible=true')
  await august.getByText('8 月').waitFor()
  // Eight steps back take 20 19:00 off 2026-08-20 19:00 and leave 2026-08-. The day chosen next
  // still gets the old time, 19:00.
  for (const key of ['End', ...Array<string>(8).fill('Backspace')]) await begins.press(key)
  await august.getByText('25', { exact: true }).click()
  await reads(begins, '2026-08-25 19:00')
  // What was typed before is read when nothing is chosen there.
  const leave = () => main.getByText('加班事由').first().click()
  await leave()
  await august.waitFor({ state: 'hidden' })
  await begins.click()
  await august.waitFor()
  await writeOver(begins, '2026-08-26 9:')
  // Turning to another month chooses no day, so on leaving the typed 9: counts and becomes 09:00.
  await august.getByRole('button', { name: '下个月' }).click()
  await leave()
  await reads(begins, '2026-08-26 09:00')
  await begins.click()
  // The calendar has a small field of its own for the time.
  const time = main.locator('.el-date-picker__editor-wrap input').locator('visible=true').last()
  // Only the time changes, from 09:00 to 18:45; the day stays.
  await writeOver(time, '1845', 'Tab')
  await reads(begins, '2026-08-26 18:45')
})

it('keeps both ends of a stretch while one can not be read, and searches for nothing else meanwhile', async () => {
  const { main } = await atWork(people.personnel)
  await openPart(main, '智能人事', '入职管理')
  const more = main.locator('.list-page').getByRole('button', { name: '更多', exact: true }).first()
  await more.click()
  const panel = main.locator('.more-filters')
  const [first, last] = [panel.getByPlaceholder('开始日期'), panel.getByPlaceholder('结束日期')]
  await writeOver(first, '2026-04-31', 'Tab')
  await last.pressSequentially('2026年5月20日')
  const search = panel.getByRole('button', { name: '查询' })
  await search.focus()
  // The search must not run with a first day that can not be read. Both ends keep their text, even
  // the last one, which could be read by itself.
  await search.press('Enter')
  await panel.getByRole('alert').filter({ hasText: '无法识别' }).waitFor()
  await reads(first, '2026-04-31')
  await reads(last, '2026年5月20日')
  await writeOver(first, '2026-04-30', 'Tab')
  // Once the first end is readable, the last one is read as well, though nobody touched it again.
  await reads(last, '2026-05-20')
  await search.focus()
  await search.press('Enter')
  await panel.waitFor({ state: 'detached' })
  // Both ends of the stretch together count as one filter.
  await main.getByRole('button', { name: '更多（1）' }).waitFor()
})

it('takes a month and a time when they are written, and changes nothing under the cursor', async () => {
  const { main } = await atWork(people.personnel)
  await openPart(main, '智能考勤', '考勤排班')
  await main.getByRole('button', { name: '编辑排班', exact: true }).click()
  const month = main.getByRole('combobox', { name: '月份' })
  await writeOver(month, '2026年5月', 'Enter')
  await reads(month, '2026年5月')
  // Without a year, the month stays in the year that stood there, 2026.
  await writeOver(month, '4月', 'Enter')
  await reads(month, '2026年4月')

  await openPart(main, '智能考勤', '班次设置')
  await main.getByRole('button', { name: '新增班次', exact: true }).click()
  const drawer = main.getByRole('dialog', { name: '新增班次' })
  const begins = drawer.getByLabel('第1次上班时间')
  await writeOver(begins, '930', 'Enter')
  await reads(begins, '09:30')
  // The new hour first, and then the old one goes.
  await begins.press('Home')
  // Typing 18 in front of 09:30 gives 1809:30, and two Deletes take the 09 away: 18:30. The field
  // must not rewrite the text or move the cursor in between.
  await begins.pressSequentially('18')
  for (const key of ['Delete', 'Delete', 'Enter']) await begins.press(key)
  await reads(begins, '18:30')
  // Who takes off the minutes chooses others in the list.
  for (const key of ['End', 'Backspace', 'Backspace', 'Backspace']) await begins.press(key)
  // Three steps back have left 18. The second column holds the minutes, and entry 32 counted from
  // 0 is minute 32.
  await main
    .locator('.el-time-spinner:visible .el-time-spinner__wrapper')
    .nth(1)
    .locator('li')
    .nth(32)
    .click()
  await reads(begins, '18:32')
  await drawer.getByRole('button', { name: '取消' }).click()
  await main.getByRole('button', { name: '离开' }).click()
  await drawer.waitFor({ state: 'detached' })
})

it('changes an amount by what is typed alone, and sends a form about somebody by its button', async () => {
  const { main } = await atWork(people.personnel)
  await openRequest(main, '报销')
  const amount = main.locator('.request-form .el-input-number input').first()
  // The arrow keys, which step a number field up or down, must not change the amount.
  await writeOver(amount, '8000', 'ArrowDown', 'ArrowDown')
  await reads(amount, '8000')
  await writeOver(amount, '12')
  // insertText enters the character without a key press, as an input method does. The Chinese full
  // stop has to serve as the decimal point: 12。5 becomes 12.5.
  await main.keyboard.insertText('。')
  await amount.pressSequentially('5')
  await reads(amount, '12.5')
  await amount.hover()
  const top = async () => (await amount.boundingBox())!.y
  const before = await top()
  // With the pointer on the focused field, the wheel has to scroll the page, which moves the field
  // up, and leave the amount alone.
  await main.mouse.wheel(0, 100)
  await expect.poll(top).toBeLessThan(before)
  await reads(amount, '12.5')

  await openPart(main, '智能人事', '花名册')
  await main.getByRole('button', { name: '新增员工' }).first().click()
  const dialog = main.getByRole('dialog', { name: '新增员工' })
  await dialog.getByLabel('姓名', { exact: true }).fill('江晚晴')
  await dialog.getByLabel('姓名', { exact: true }).press('Enter')
  // Enter moves on to an empty field instead of sending the form: the focused value is no longer
  // 江晚晴, no required field is complained about, and the dialog stays open.
  await expect.poll(() => main.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('')
  expect(await main.getByText('请填写必填项').count()).toBe(0)
  await dialog.waitFor()
})
