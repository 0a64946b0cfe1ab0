/*
 * Two journeys follow leave balances from both sides. In the first, personnel grants 16 hours that
 * end tomorrow, the employee takes 8 of them, and moving the service's clock past that day lets
 * the other 8 lapse. The second compares the exported workbook with the table on screen, then
 * fills in the downloaded template and uploads it, once with a wrong value and once with a right
 * one. Both read the same table row through person, and the workbook steps share one ExcelJS book
 * that is loaded anew for every download.
 */
import ExcelJS from 'exceljs'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service, until } from './client.ts'
import { choose, decideFirst, openRequest, pick, send } from './requests.ts'

const button = (main: Page, name: string) => main.getByRole('button', { name, exact: true })
const person = (main: Page) => main.getByRole('row', { name: /陈思雨/ })

async function openBalances(main: Page) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: '假期余额' }).click()
}

it('grants two days of leave, of which one is taken and one expires', async () => {
  const service = await Service.start('--control')
  // The grant ends on the very day the leave is taken, so a clock set to day 2 is enough to let
  // the rest expire.
  const day = service.day(1)
  const [client, other] = await Promise.all([service.client(), service.client()])
  const [main, employee] = await Promise.all([client.signIn(people.personnel), other.signIn(people.employee)])
  // The text is matched from 剩余 to the closing bracket, so 6小时 could not be found in 16小时.
  const offered = (left: string) => employee.getByRole('option').filter({ hasText: `调休（剩余${left}）` })
  await openRequest(employee, '请假')
  // The list of leave types stays open while personnel works in the other window; the new balance
  // has to show up in it without another click.
  await employee.getByLabel('请假类型').click({ force: true })
  await offered('0小时').waitFor()

  await openBalances(main)
  await person(main).click()
  await main.getByRole('tab', { name: '调休' }).click()
  await button(main, '修改余额').click()
  await main.getByLabel('数量（小时）').fill('16')
  await main.getByLabel('理由').fill('项目上线')
  await choose(main.getByPlaceholder('请选择日期'), '2020-01-01')
  await button(main, '确定').click()
  await main.getByText('过期日期不能早于今天').waitFor()
  // The refusal leaves quantity and reason in the form, so a later date is all that has to be
  // chosen again.
  await choose(main.getByPlaceholder('请选择日期'), day)
  await button(main, '确定').click()
  const balance = main.getByText('调休 余额：')
  await balance.getByText('16小时').waitFor()
  await main
    .getByRole('row', { name: /项目上线/ })
    .getByRole('button', { name: '调整' })
    .click()
  // The dialog is opened just to see that it starts from the granted quantity, and is then
  // cancelled, so that the 16 hours stay untouched.
  await until('its quantity', async () => (await main.getByLabel('数量（小时）').inputValue()) === '16')
  await button(main, '取消').click()

  // He sees it in the list that he has open.
  await offered('16小时').click()
  await choose(employee.getByPlaceholder('请选择请假开始时间'), `${day} 09:00`)
  // 09:00 to 18:00 is nine hours on the clock, of which eight are taken from the balance: 16
  // becomes 8.
  await choose(employee.getByPlaceholder('请选择请假结束时间'), `${day} 18:00`)
  await employee.getByLabel('请假事由').fill('休息一天')
  await send(employee)
  await decideFirst(service, people.head, 1)

  await balance.getByText('8小时', { exact: true }).waitFor()
  const cells = () =>
    main
      .getByRole('row', { name: /项目上线/ })
      .getByRole('cell')
      .allInnerTexts()
  // Granted, expired, taken and left, then the last day and the state. Before expiry that is 16 -
  // 0 - 8 = 8; after it, 16 - 8 - 8 = 0.
  expect((await cells()).slice(2, 8)).toEqual(['+16小时', '0小时', '8小时', '8小时', day, '有效'])
  await (await service.phone(people.head)).post('control/clock', { to: `${service.day(2)} 09:00` })
  await button(main, '刷新').click()
  await balance.getByText('0小时', { exact: true }).waitFor()
  expect((await cells()).slice(2, 8)).toEqual(['+16小时', '8小时', '8小时', '0小时', day, '已过期'])
})

it('exports what is shown, and takes new balances from the filled-in template', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  const book = new ExcelJS.Workbook()
  const read = async (name: string) => {
    const path = await client.save(name)
    await book.xlsx.readFile(path)
    const sheet = book.worksheets[0]!
    // ExcelJS counts rows and columns from 1 and leaves index 0 of values empty, so a position in
    // titles is at the same time a column number.
    return { path, sheet, titles: sheet.getRow(1).values as string[] }
  }
  await openBalances(main)
  // What is typed but not searched for yet doesn't count.
  await pick(main, main.getByLabel('请选择部门'), '研发中心')
  // The export must not start before the filter has worked; somebody from another department
  // vanishing from the table is the sign for it.
  await until('the department', async () => !(await main.getByRole('row', { name: /周明远/ }).count()))
  const shown = (await person(main).getByRole('cell').allInnerTexts()).slice(0, 4)
  await button(main, '导出假期余额').click()
  const { sheet } = await read('假期余额.xlsx')
  // Index 0 is empty and index 1 holds the titles, so the data begins at 2. Within a row the name
  // is at index 1, and slice(1, 5) gives the first four columns, turned into text because cells
  // may hold numbers.
  const rows = sheet.getSheetValues().slice(2) as string[][]
  expect(
    rows
      .find(([, name]) => name === '陈思雨')!
      .slice(1, 5)
      .map(String),
  ).toEqual(shown)
  expect(rows.some(([, name]) => name === '周明远')).toBe(false)

  await button(main, '批量修改余额').click()
  await button(main, '下载标准模板').click()
  const template = main.getByRole('dialog', { name: '下载模板' })
  await template.getByRole('button', { name: '下载模板' }).click()
  await template.locator('.el-form-item__error').getByText('请选择假期类型').waitFor()
  await template.getByRole('combobox').click({ force: true })
  await main.getByRole('option', { name: '年假' }).click()
  await template.getByText('下载模板').first().click()
  await template.getByRole('button', { name: '下载模板' }).click()
  const { path, sheet: filled, titles } = await read('假期余额修改模板.xlsx')
  // In the template the name stands in the second column, not the first as in the export. The
  // index found among the column's values is the row number.
  const row = filled.getRow((filled.getColumn(2).values as string[]).indexOf('陈思雨'))
  const upload = async (value: string | number) => {
    row.getCell(titles.indexOf('年假改为（天）')).value = value
    await book.xlsx.writeFile(path)
    // The wait for the file chooser begins together with the click; begun after it, the event
    // could already have passed.
    const [chooser] = await Promise.all([
      main.waitForEvent('filechooser'),
      main.getByText('点击上传').click(),
    ])
    await chooser.setFiles(path)
  }
  await upload('三天')
  await main.getByText(/^第\d+行：年假改为（天）填写有误$/).waitFor()
  // The same file is written over and uploaded again, so the refused attempt must not keep the
  // page from taking it once more.
  await upload(3.5)
  await main.getByText('操作成功').waitFor()
  await person(main).getByRole('cell', { name: '3.5', exact: true }).waitFor()
})
