/*
 * Takes one new employee through the roster: added by form, filtered, edited, exported to a
 * workbook, and still there after client and service have been restarted. In between, an import
 * adds a second person and turns down a line whose mobile number is already known. The steps build
 * on one another, since the export relies on the filter set before it and the last checks on
 * everything saved so far. A second test shows that an ordinary employee is kept out.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { readSheet, writeLines } from '../service/ground/workbooks.ts'
import { orText } from '../service/input.ts'
import { atWork, people, Service, until } from './client.ts'
import { pick } from './forms.ts'

/** The personnel department's list of everybody, from a first day to an export. */

const openRoster = async (main: Page) => {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
}
const row = (main: Page, name: string) => main.getByRole('row').filter({ hasText: name }).first()
/**
 * Matches a card only while it isn't pressed, so after the click this locator no longer finds it.
 */
const card = (main: Page, name: RegExp) => main.getByRole('button', { name, pressed: false })
const more = async (main: Page, name: string) => {
  await main.getByRole('button', { name: '更多功能' }).click()
  await main.getByRole('menuitem', { name }).locator('visible=true').click()
}

it('takes in an employee, moves her, exports and imports, and keeps it all', async () => {
  const service = await Service.start()
  const client = await service.client()
  let main = await client.signIn(people.personnel)
  await openRoster(main)
  await row(main, '徐梓萱').waitFor()

  await main.getByRole('button', { name: '新增员工' }).click()
  const dialog = main.getByRole('dialog', { name: '新增员工' })
  // Whoever opens a form can write at once, and sends it with Enter.
  const name = dialog.getByLabel('姓名', { exact: true })
  await expect.poll(() => name.evaluate((field) => field === document.activeElement)).toBe(true)
  await name.fill('叶知秋')
  await dialog.getByLabel('身份证号').fill('320599200001010025')
  await pick(dialog, '性别', '女')
  await dialog.getByLabel('手机号码').fill('13900000001')
  await dialog.getByLabel('入职日期').fill('2026-01-31')
  await dialog.getByLabel('入职日期').press('Tab')
  await pick(dialog, '试用期', '三个月')
  // The expected date results from adding one month at a time: 31 January runs over to 3 March,
  // then come 3 April and 3 May. Adding three months in one step would give 1 May instead.
  expect(await dialog.getByLabel('转正日期').inputValue()).toBe('2026-05-03')
  await pick(dialog, '员工状态', '试用期')
  await pick(dialog, '员工类型', '全职')
  await pick(dialog, '合同公司', '松涛')
  // Saved without a department first: the refusal must leave the form open with its entries, as
  // only the department is added before the second try.
  await dialog.getByRole('button', { name: '保存', exact: true }).click()
  await main.getByText('请填写必填项').waitFor()
  await pick(dialog, '部门', '研发中心')
  await dialog.getByRole('button', { name: '保存', exact: true }).click()
  await main.getByText('添加成功').waitFor()

  await card(main, /^试用期 ?1/).click()
  await expect.poll(() => main.locator('.list-page .body').getByRole('row').count()).toBe(1)
  await row(main, '叶知秋').getByRole('button', { name: '快速编辑' }).click()
  const edit = main.getByRole('dialog', { name: '快速编辑' })
  await pick(edit, '岗位', '测试工程师')
  // Enter in a field that wasn't changed submits the whole form, including the post picked before.
  await edit.getByLabel('工作地点').press('Enter')
  await main.getByText('编辑成功').waitFor()
  await client.screenshot(main, 'roster')

  await main.getByRole('button', { name: '导出', exact: true }).click()
  const fields = main.getByRole('dialog', { name: '导出花名册' })
  // Anchored at both ends, so that a longer label containing one of these words isn't kept by
  // mistake.
  const chosen = /^(姓名|手机号码|岗位)$/
  for (const box of await fields.locator('.chosen li').filter({ hasNotText: chosen }).all())
    await box.locator('label').click()
  await fields.getByRole('button', { name: '移到待显示字段' }).click()
  await fields.getByRole('button', { name: '导 出' }).click()
  await client.letSave()
  await main.getByText('文件保存成功').waitFor()
  const [file] = await until('the workbook', () =>
    readdirSync(client.received).filter((one) => one.endsWith('xlsx')),
  )
  const bytes = readFileSync(join(client.received, file!))
  const columns = {
    name: ['姓名', orText()],
    mobile: ['手机号码', orText()],
    post: ['岗位', orText()],
  } as const
  // Just one row may come out, although the roster holds more people, because the filter on
  // probation is still set. It is row 2, as the titles take row 1.
  expect((await readSheet({ name: file!, type: '', bytes }, columns)).rows).toEqual([
    { row: 2, name: '叶知秋', mobile: '13900000001', post: '测试工程师' },
  ])

  // One line is new, one repeats the mobile number of an existing employee, and the last column is
  // one that the import doesn't know. This brings up both messages awaited below.
  const lines = [['姓名*', '手机号码', '部门', '星座'], ['江雨晴', '13900000002', '测试部', '天秤座'], ['陈思雨', people.employee, '测试部', '']] // prettier-ignore
  const book = await writeLines('导入', [], lines.map((cells) => ({ cells }))) // prettier-ignore
  await more(main, '导入员工')
  // Listening has to begin before the click, or the event could pass unnoticed; the promise is
  // therefore awaited only afterwards.
  const chooser = main.waitForEvent('filechooser')
  await main.getByText('点击上传').click()
  await (await chooser).setFiles({ name: book.name, mimeType: book.type, buffer: book.bytes })
  const unread = main.getByRole('dialog').filter({ hasText: '以下列不会导入：星座' })
  await unread.getByRole('button', { name: '导入', exact: true }).click()
  await main.getByText('该手机号的员工已在花名册中').waitFor()
  await client.screenshot(main, 'roster-imported')
  await main.getByRole('button', { name: '确定' }).click()

  // Both sides are shut down before either starts again, so what is found next can't come from the
  // memory of the old processes. The imported row also shows that the refused line didn't hold up
  // the good one.
  await client.quit()
  await service.stop()
  await service.start()
  await client.start()
  main = await client.signInAgain()
  await openRoster(main)
  await row(main, '江雨晴').waitFor()
  await row(main, '叶知秋').getByText('ST0033').waitFor()
})

it('is closed to employees without the right', async () => {
  const { client, main } = await atWork(people.employee)
  await openRoster(main)
  await main.getByText('对不起，您无该应用的使用权限，请联系申请开通').waitFor()
  await client.screenshot(main, 'roster-closed')
})
