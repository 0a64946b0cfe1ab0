/*
 * Two journeys go through the attendance pages with a client signed in as personnel. The first
 * makes a shift from 22:00 to 06:00, is refused its rest twice, then sees the shift saved, renamed
 * from the boss's login and deleted. The second asks for leave over a holiday before and after
 * changing the group's rules, so the number of days tells whether the new rules have reached the
 * request form. The steps build on one another: a dialog has to be gone before the page behind it
 * is used again.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people, Service } from './client.ts'
import { choose, fillTime, openRequest, pick } from './requests.ts'

const openPage = async (main: Page, page: string) => {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: page }).click()
}
const button = (place: Page | Locator, name: string) => place.getByRole('button', { name, exact: true })
/** What is no time stays to be put right, and nothing is saved until then. */
async function leavesUnread(form: Locator, field: Locator) {
  await field.click()
  await field.fill('15')
  await button(form, '保存').click()
  await form.getByText('无法识别').waitFor()
  // Pressing again shows that the refusal holds: had the field fallen back to an earlier, readable
  // time, this press could save it, and the text would no longer be 15.
  await button(form, '保存').click()
  expect(await field.inputValue()).toBe('15')
}

it('keeps a shift over midnight with its rest, and shows what others make of it', async () => {
  const { service, main } = await atWork(people.personnel)
  await openPage(main, '班次设置')
  await button(main.getByRole('row', { name: /标准班/ }), '编辑').click()
  await main.getByText('上下班时间的修改从明天起生效').waitFor()
  await button(main, '取消').click()
  await button(main, '新增班次').click()
  const drawer = main.getByRole('dialog', { name: '新增班次' })
  await drawer.getByLabel('班次名称').fill('夜班')
  await pick(main, drawer.getByLabel('所属组织'), '客户服务部')
  const begins = drawer.getByLabel('第1次上班时间')
  await begins.click()
  await begins.fill('20:00')
  await begins.press('Enter')
  // Whoever sees that it is wrong writes on where he is, though the list has closed.
  await expect.poll(() => main.locator('.el-time-panel').count()).toBe(0)
  // The digits have to replace 20:00, so the old text is selected first; 2200 without a colon must
  // come out as 22:00.
  await begins.press('ControlOrMeta+A')
  await begins.pressSequentially('2200')
  await begins.press('Enter')
  await expect.poll(() => begins.inputValue()).toBe('22:00')
  await fillTime(drawer.getByLabel('第1次下班时间'), '06:00')
  await drawer.getByText('休息时间', { exact: true }).click()
  await fillTime(drawer.getByLabel('休息开始'), '23:30')
  await fillTime(drawer.getByLabel('休息结束'), '00:30')
  // 23:30 to 00:30 lies inside the shift, yet it is refused, because as a time of day 00:30 is
  // less than 23:30.
  await button(drawer, '保存').click()
  await main.getByText('休息结束时间要大于休息开始时间').waitFor()
  await fillTime(drawer.getByLabel('休息开始'), '01:00')
  await leavesUnread(drawer, drawer.getByLabel('休息结束'))
  await fillTime(drawer.getByLabel('休息结束'), '02:00')
  // 22:00 to 06:00 is eight hours; less the rest from 01:00 to 02:00, seven remain.
  await drawer.getByText('合计工作时长7小时0分钟').waitFor()
  await button(drawer, '保存').click()
  const row = main.getByRole('row', { name: /夜班/ })
  await row.getByText('第1段：当日 22:00 - 次日 06:00').waitFor()

  const boss = await service.phone(people.boss)
  const shifts = 'desktop/customer.customer_shift_setting'
  const { data } = await boss.get<{ data: { shift_setting_id: number }[] }>(`${shifts}/list`, {
    shift_name: '夜班',
  })
  const { info } = await boss.get<{ info: object }>(`${shifts}/edit`, data[0] as never)
  // The whole record goes back with one value changed. The open list has to follow by itself, and
  // as 大夜班 contains 夜班, the locator in row still finds the renamed shift.
  await boss.post(`${shifts}/edit`, { ...info, shift_name: '大夜班' })
  await main.getByRole('row', { name: /大夜班/ }).waitFor()

  await button(row, '编辑').click()
  const edited = main.getByRole('dialog', { name: '编辑班次' })
  await edited.getByText('合计工作时长7小时0分钟').waitFor()
  await button(edited, '取消').click()
  await button(row, '删除').click()
  await button(main, '确定').click()
  await row.waitFor({ state: 'detached' })
})

it('measures requests by the rules that were made for the group of the applicant', async () => {
  // New rules count from today on, so the holiday has to be ahead.
  const service = await Service.start('--control')
  await (await service.phone(people.boss)).post('control/clock', { to: '2026-09-01 09:00' })
  const main = await (await service.client()).signIn(people.personnel)
  const overHoliday = async (end: string, days: string) => {
    await openRequest(main, '请假')
    await pick(main, main.getByLabel('请假类型'), /^丧假/)
    await choose(main.getByPlaceholder('请选择请假开始时间'), '2026-09-30')
    await choose(main.getByPlaceholder('请选择请假结束时间'), end)
    await main.locator('output').getByText(days, { exact: true }).waitFor()
  }
  // Eleven calendar days count as 4 here, because the holiday from 1 October is left out.
  await overHoliday('2026-10-10', '4')

  await openPage(main, '考勤分组')
  await button(main.getByRole('row', { name: /总部考勤组/ }), '编辑').click()
  await button(main, '设置考勤时间').click()
  await main.getByText('法定节假日自动排休').click()
  const free = main.getByRole('dialog', { name: '无需打卡的日期' })
  // Both ways are first confirmed without a date to get their own message, then filled in. The
  // placeholder pattern fits the single field as well as start and end, so the position in dates
  // picks the field.
  for (const [way, missing, ...dates] of [
    ['单个日期', '请选择日期', '2026-11-03'],
    ['日期范围', '请选择开始日期和结束日期', '2026-11-02', '2026-11-04'],
  ] as const) {
    await button(main, '新增无须打卡的日期').click()
    await free.getByText(way).click()
    await button(free, '确定').click()
    await main.getByText(missing).waitFor()
    for (const [at, date] of dates.entries()) await choose(free.getByPlaceholder(/日期$/).nth(at), date)
    await button(free, '确定').click()
    await free.waitFor({ state: 'detached' })
  }
  // The table keeps the order of entry: the single day, then both ends of the range, although 3
  // November lies within it.
  expect(await main.getByRole('cell', { name: /^2026-11/ }).allTextContents()).toEqual([
    '2026-11-03',
    '2026-11-02',
    '2026-11-04',
  ])
  await button(main.getByRole('dialog', { name: '考勤时间' }), '确定').click()

  await button(main, '设置加班规则').click()
  await button(main, '+ 新增加班规则').click()
  const overtime = main.getByRole('dialog', { name: '加班规则', exact: true })
  await overtime.getByLabel('规则名称').fill('只发加班费')
  for (const day of ['工作日', '休息日', '节假日']) {
    await overtime.getByRole('tab', { name: day }).click()
    await overtime.getByText('计为加班费', { exact: true }).click()
  }
  // The loop above ended on the tab 节假日, so the unreadable time stands there. The next click tries
  // to leave that tab and must not succeed.
  await leavesUnread(overtime, overtime.getByLabel('休息结束'))
  await overtime.getByRole('tab', { name: '工作日' }).click()
  expect(await overtime.getByRole('tab', { name: '节假日' }).getAttribute('aria-selected')).toBe('true')
  await fillTime(overtime.getByLabel('休息结束'), '13:00')
  await button(overtime, '保存').click()
  await main
    .getByRole('row', { name: /只发加班费/ })
    .locator('.el-radio')
    .click()
  await button(main.getByRole('dialog', { name: '选择加班规则' }), '确定').click()

  await button(main, '设置补卡规则').click()
  await button(main, '+ 新增补卡规则').click()
  const cards = main.getByRole('dialog', { name: '新增补卡规则' })
  await cards.getByLabel('规则名称').fill('不补卡')
  await button(cards, '保存').click()
  await main
    .getByRole('row', { name: /不补卡/ })
    .locator('.el-radio')
    .click()
  await button(main.getByRole('dialog', { name: '设置补卡规则' }), '确定').click()
  await main.getByText('规则名称：不补卡').waitFor()
  await button(main, '保存').click()
  await button(main, '立即生效').click()
  await main.getByRole('row', { name: /总部考勤组/ }).waitFor()

  // 30 September to 9 October is ten calendar days. With automatic rest on holidays switched off,
  // only the weekend of 3 and 4 October drops out, which leaves 8.
  await overHoliday('2026-10-09', '8')
  await openRequest(main, '加班')
  await main.getByText('计为加班费', { exact: true }).first().waitFor()
  expect(await main.getByLabel('核算方式').isDisabled()).toBe(true)
  await openRequest(main, '补卡')
  await main.getByText('不允许补卡').waitFor()
})
