/*
 * Compares a month of attendance on screen with the same month in the exported workbook. The month
 * before the service's current day is set as a filter, and the table is enlarged to 100 rows a
 * page before columnOf reads a column from it. The export is then held in progress, passed to the
 * background and fetched from the list of records, so that its figures can be checked against
 * those read earlier.
 */
import dayjs from 'dayjs'
import ExcelJS from 'exceljs'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'
import { TODAY } from './clock.ts'

const button = (main: Page, name: string) => main.getByRole('button', { name, exact: true })

/** What stands in a column, however far one has to scroll. */
async function columnOf(main: Page, title: string) {
  const at = await main.getByRole('columnheader', { name: title, exact: true }).getAttribute('aria-colindex')
  await main.getByRole('columnheader', { name: title, exact: true }).scrollIntoViewIfNeeded()
  const cells = main.locator(`[role=row]:has([aria-colindex="${at}"][role=cell])`)
  const found = new Map<string, string>()
  // Rows may come and go while scrolling, so each is kept under its row index and counts once
  // however often it is seen. If the first pass finds 12 rows, seen is 0 and the size 12, so
  // another pass follows, until one adds nothing.
  for (let seen = -1; seen < found.size;) {
    seen = found.size
    for (const row of await cells.all())
      found.set(
        (await row.getAttribute('aria-rowindex'))!,
        await row.locator(`[aria-colindex="${at}"]`).innerText(),
      )
    await cells.last().scrollIntoViewIfNeeded()
    await main.waitForTimeout(100)
  }
  return [...found.values()]
}
/**
 * Table cells arrive as text, hence Number; a cell that isn't numeric makes the total NaN, which
 * fails the comparisons.
 */
const sum = (all: readonly unknown[]) => all.reduce<number>((total, one) => total + Number(one), 0)

it('exports a month of everybody, hands it off, and finds it among the records', async () => {
  const service = await Service.startOn(TODAY)
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: '考勤统计' }).click()
  const month = dayjs(service.day()).subtract(1, 'month')
  const [first, last] = [month.startOf('month'), month.endOf('month')].map((day) =>
    day.format('YYYY-MM-DD'),
  ) as [string, string]
  await main.locator('form').getByRole('button', { name: '更多' }).click()
  await main.getByPlaceholder('开始日期').fill(first)
  await main.getByPlaceholder('结束日期').fill(last)
  await main.getByPlaceholder('结束日期').press('Enter')
  await main.getByText(`日期范围：${first} 至 ${last}`).waitFor()
  // Without days there would be no report: emptied, they are there again.
  await main.locator('form').getByRole('button', { name: /更多/ }).click()
  const days = main.locator('.more-filters .el-range-input')
  for (const at of [0, 1]) await days.nth(at).fill('')
  await days.nth(1).press('Enter')
  await expect.poll(() => days.nth(1).inputValue()).toBe(last)
  await days.nth(1).press('Enter')
  await main.locator('.more-filters').waitFor({ state: 'detached' })
  await main.getByRole('columnheader', { name: last.slice(5) }).waitFor()
  await client.screenshot(main, 'report-of-a-month')
  await main.getByText('10条/页').first().click()
  await main.getByRole('option', { name: '100条/页' }).click()
  // Ten rows and the header make 11, so another count shows that the larger page has arrived.
  await main.locator('[role=table][aria-rowcount]:not([aria-rowcount="11"])').waitFor()
  const attended = await columnOf(main, '出勤天数')

  // It takes so long that nobody wants to wait.
  let goOn = () => {}
  // The promise runs its function at once, so goOn is already the resolver here. Progress requests
  // hang until it is called, which keeps the export unfinished while it is sent to the background.
  const handedOff = new Promise<void>((resolve) => (goOn = resolve))
  await main.route('**/getExportProgress*', async (route) => {
    await handedOff
    await route.continue()
  })
  await button(main, '一键导出月度汇报和打卡详情报表').click()
  await button(main, '后台导出').click()
  await button(main, '确认后台导出').click()
  goOn()
  await button(main, '导出记录').click()
  const records = main.getByRole('dialog', { name: '导出记录' })
  await records.getByText('导出成功').waitFor()
  await records.getByRole('button', { name: '下载' }).click()
  const book = new ExcelJS.Workbook()
  await book.xlsx.readFile(await client.save(`考勤报表 ${first} 至 ${last}.xlsx`))
  expect(book.worksheets.map(({ name }) => name)).toEqual(['月度汇总', '日汇总', '打卡时间', '打卡详情'])
  const [months] = book.worksheets
  // ExcelJS leaves index 0 empty, so a title's position is its column number; slice(2) then drops
  // that gap and the title itself.
  const titles = months!.getRow(1).values as string[]
  const inBook = months!.getColumn(titles.indexOf('出勤天数')).values.slice(2)
  expect(inBook).toHaveLength(attended.length)
  // Two columns of zeros would agree as well, and prove nothing.
  expect(sum(inBook)).toBeGreaterThan(0)
  expect(sum(attended)).toBeCloseTo(sum(inBook))
})
