/*
 * Drives a client window through lists of contacts, approvals and employees, and checks what they
 * show when loading fails, when they are searched and when somebody returns to them. Each test
 * starts its own service, takes a client from it and signs in one person, so the tests share no
 * state. Locators wait by themselves, and what no locator can wait for, such as focus or a count,
 * is polled. The steps build on each other: a wait often proves that a state was reached before
 * the next step disturbs it.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'
import { pick } from './forms.ts'

/** What a list shows when it could not be loaded, and afterwards; how what it holds is found. */

const FAILED = '网络连接失败，请检查网络后重试'
/**
 * The second button is looked for inside `nav`, so one with the same name elsewhere on the page
 * can't be taken. Playwright waits for it to appear after the first click.
 */
const contacts = async (main: Page, part: string) => {
  await main.getByRole('button', { name: '通讯录' }).click()
  await main.locator('nav').getByRole('button', { name: part }).click()
}

it('says why a list is missing, in every window, and loads it when the service is back', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await contacts(main, '我的群组')
  // The empty text proves that this list was loaded while the service still ran. What fails below
  // is then due to the lost service.
  await main.getByText('暂无创建群组').waitFor()

  await service.program.end('SIGKILL')
  await main.getByRole('tab', { name: /我加入的群组/ }).click()
  await main.getByText(FAILED).waitFor()
  await main.getByRole('button', { name: '新建群聊' }).click()
  const picker = await client.window('Organization')
  await picker.getByText(FAILED).waitFor()
  await picker.getByRole('button', { name: '重试' }).click()
  await picker.getByText(FAILED).waitFor()
  await client.screenshot(picker, 'list-failed')

  await service.start()
  // Nobody presses retry after the service is back: both windows have to load by themselves.
  // `first()` and `last()` are needed because waiting on a locator that matches several elements
  // throws.
  await picker.getByText('研发中心').first().waitFor()
  await main.getByText('研发中心').last().waitFor()
  await expect.poll(() => main.getByText(FAILED).count()).toBe(0)
  // `splice(0)` hands over the collected errors and empties the array, so whoever reads it later
  // doesn't find the expected connection errors. What has nothing to do with the connection must
  // not have happened.
  const others = client.errors
    .splice(0)
    .filter((error) => !/WebSocket|ERR_CONNECTION|fetch|网络连接/.test(error))
  expect(others).toEqual([])
})

it('opens a department that was found by its name', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await contacts(main, '组织内联系人')
  await main.getByPlaceholder('请搜索组织名称或姓名').fill('研发')
  await main.getByText(/搜索结果：/).waitFor()
  await main.getByRole('listitem').filter({ hasText: '研发中心' }).first().click()
  // The results have to be gone first. Otherwise the person waited for below could be a search
  // result and not a member of the opened department.
  await main.getByText(/搜索结果：/).waitFor({ state: 'detached' })
  await main.getByRole('listitem').filter({ hasText: '林晓峰' }).waitFor()
})

it('searches by time with the keyboard alone', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.head)
  await main.getByRole('button', { name: /OA审批/ }).click()
  await main.getByRole('tab', { name: /审批中心/ }).click()
  // `nth` counts from zero, so this asks for a second row; a table with nothing but a heading row
  // doesn't pass.
  await main.getByRole('row').nth(1).waitFor()

  const opener = main.getByRole('button', { name: '高级筛选' })
  const panel = main.locator('form').filter({ hasText: '时间范围' })
  await opener.press('Enter')
  await panel.waitFor()
  // The keys below go to whatever has the focus, and the form can be visible before the focus has
  // moved. It has to be on the form's parent, so that the first Tab reaches the first field.
  await expect.poll(() => panel.evaluate((form) => form.parentElement === document.activeElement)).toBe(true)
  await main.keyboard.press('Tab')
  await main.keyboard.type('2020-01-01 00:00:00')
  await main.keyboard.press('Tab')
  await main.keyboard.type('2020-01-31 23:59:59')
  await main.keyboard.press('Enter')
  await main.getByText('暂无待处理的审批').waitFor()
  // `press` on a locator focuses it first, so the presses below would work even with the focus
  // lost. This comparison is what proves that it came back.
  await expect.poll(() => opener.evaluate((button) => button === document.activeElement)).toBe(true)

  // Without days there is everything again.
  await opener.press('Enter')
  await panel.waitFor()
  await expect.poll(() => panel.evaluate((form) => form.parentElement === document.activeElement)).toBe(true)
  // Tab into a text field selects its content, so one Delete empties it. The keys clear both times
  // in turn, and Enter searches.
  for (const key of ['Tab', 'Delete', 'Tab', 'Delete', 'Enter']) await main.keyboard.press(key)
  await main.getByRole('row').nth(1).waitFor()

  await opener.press('Enter')
  await panel.waitFor()
  await expect.poll(() => panel.evaluate((form) => form.parentElement === document.activeElement)).toBe(true)
  await main.keyboard.press('Escape')
  await panel.waitFor({ state: 'detached' })
})

it('searches with everything that was chosen, asks about whom it is, and keeps a search that somebody comes back to', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  const modules = main.getByRole('navigation', { name: '主导航' })
  await modules.getByRole('button', { name: '智能人事' }).click()
  const rows = main.locator('.list-page .body').getByRole('row')
  // Takes the number after 共 from the footer: "共 42" gives 42. Without a match the result is NaN,
  // which is less than nothing, so the poll below goes on until a number is there.
  const total = async () => Number(/共 (\d+)/.exec(await main.locator('.list-page footer').innerText())?.[1])
  await rows.first().waitFor()
  const everybody = await total()

  await main.locator('form').getByRole('button', { name: '更多', exact: true }).click()
  const panel = main.locator('.more-filters')
  await pick(panel, '性别', '女')
  await client.screenshot(main, 'list-more')
  await main.getByRole('button', { name: '搜索' }).click()
  await expect.poll(total).toBeLessThan(everybody)
  await main.getByRole('button', { name: '更多（1）' }).waitFor()

  // Two are ticked and a refresh must drop both ticks. Then one is ticked alone, and the question
  // has to name just this one; a tick that survived would put another name into it.
  const ticked = main.getByText(/已选 \d+ 项/)
  const boxes = main.getByRole('checkbox', { name: '选择' })
  for (const at of [0, 1]) await boxes.nth(at).press('Space')
  await ticked.waitFor()
  await main.getByRole('button', { name: '刷新' }).last().click()
  await ticked.waitFor({ state: 'detached' })
  const name = (await main.locator('.list-page .body .person-cell .app-cut').nth(1).innerText()).trim()
  await boxes.nth(1).press('Space')
  await main.getByRole('button', { name: '更多功能' }).click()
  await main.getByRole('menuitem', { name: '批量删除' }).click()
  await main.getByText(`已选${name}。确定要删除员工吗？`).waitFor()
  await client.screenshot(main, 'list-removal')
  await main.getByRole('button', { name: '取消' }).last().click()

  for (const card of ['即将离职', '即将转正', '合同即将到期']) {
    await main.getByRole('button', { name: '花名册', exact: true }).click()
    await main.getByText(card).click()
    // The pattern accepts the placeholder with 手机号 as well as with 手机号码. `visible=true` leaves out
    // fields of pages that are in the document but hidden.
    const search = main.getByPlaceholder(/^姓名\/手机号码?$/).locator('visible=true')
    await search.fill('韩')
    await search.press('Enter')
    await modules.getByRole('button', { name: '消息' }).click()
    await modules.getByRole('button', { name: '智能人事' }).click()
    await search.waitFor()
    await client.screenshot(main, `list-reminded-${card}`)
    expect(await search.inputValue()).toBe('韩')
  }
})
