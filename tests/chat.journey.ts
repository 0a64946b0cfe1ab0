import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { type Client, people, Service, until } from './client.ts'

/** What two people see while they talk, and what is still there when something went wrong in between. */

const session = (page: Page, name: string) =>
  page.getByRole('option').filter({ has: page.getByText(name, { exact: true }) })
const input = (page: Page) => page.locator('textarea.editor, .editor [contenteditable=true]')
const messages = (page: Page) => page.locator('.messages')

async function write(page: Page, text: string) {
  await input(page).click()
  await page.keyboard.insertText(text)
  await page.keyboard.press('Enter')
}

/** How many records wait in the tray, as its menu says. */
async function inTray(client: Client): Promise<number> {
  const tray = await client.window('tray')
  await tray.locator('[data-icon]').first().click({ button: 'right' })
  const menu = await tray.locator('menu').innerText()
  return Number(/查看未读 \((\d+)\)/.exec(menu)?.[1] ?? 0)
}

it('shows a message at once wherever the other one looks, and takes it for read when he opens it', async () => {
  const service = await Service.start()
  const [sender, reader] = await Promise.all([service.client(), service.client()])
  const [from, to] = await Promise.all([sender.signIn(people.employee), reader.signIn(people.colleague)])

  await session(from, '王子轩').click()
  await write(from, '子轩，下午一起看一下接口？')
  await messages(from).getByText('未读').last().waitFor()

  const row = session(to, '陈思雨')
  await row.getByText('子轩，下午一起看一下接口？').waitFor()
  await row.getByLabel('1条未读').waitFor()
  expect(await to.locator('.messages').count()).toBe(0)
  await until('the tray to tell', async () => (await inTray(reader)) === 1)

  await row.click()
  await messages(to).getByText('子轩，下午一起看一下接口？').waitFor()
  await expect.poll(() => row.getByLabel(/条未读/).count()).toBe(0)
  await expect.poll(() => messages(from).getByText('未读').count()).toBe(0)
  await until('the tray to be quiet', async () => (await inTray(reader)) === 0)
})
