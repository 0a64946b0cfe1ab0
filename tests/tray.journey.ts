/*
 * Checks what a client in the tray shows of messages and notices, and that a click there opens the
 * right place in the main window. Each test starts its own service, puts the client into the tray
 * and then lets something arrive: chat messages from a second client, a notice sent inside the
 * service, or messages posted by phone after a restart. The flashing icon, the unread window and
 * the card in the tray window are then compared with what the main window says.
 */
import type { Page } from 'playwright-core'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { endpoints } from '../scripts/service.mjs'
import { root } from '../scripts/setup.mjs'
import { NoticeType } from '../service/notices/kinds.ts'
import { startService } from '../service/server.ts'
import { session } from './chat.ts'
import { Client, people, Service, until } from './client.ts'
import { flashes, toTray, unreadAt } from './tray.ts'

/** What others do reaches a person whose client waits in the tray, and a click leads to it. */

async function say(page: Page, to: string, ...texts: string[]) {
  await session(page, to).click()
  for (const text of texts) {
    await page.locator('textarea, [contenteditable=true]').last().click()
    await page.keyboard.insertText(text)
    await page.keyboard.press('Enter')
    // Waits for each text to appear before the next is typed, so that they are sent in order.
    await page.locator('.messages').getByText(text, { exact: true }).waitFor()
  }
}

it('collects three messages in one entry, and a click on it opens the conversation', async () => {
  const service = await Service.start()
  const [client, other] = await Promise.all([service.client(), service.client()])
  const [main, from] = await Promise.all([client.signIn(people.employee), other.signIn(people.colleague)])
  const badge = main.getByRole('button', { name: '消息' })
  // The count must have been loaded before it is read; otherwise there would be no number to add
  // three to.
  await expect.poll(() => badge.innerText()).toMatch(/\d/)
  const before = Number(/\d+/.exec(await badge.innerText()))

  const icon = await toTray(client, main)
  expect(await flashes(icon)).toBe(false)
  await say(from, '陈思雨', '在吗？', '接口文档更新了', '有空看一下')
  await until('the icon to flash', () => flashes(icon))
  await expect.poll(async () => Number(/\d+/.exec(await badge.innerText()))).toBe(before + 3)

  await icon.hover()
  const unread = await client.window('unread')
  await until('the unread messages', () => client.isShown(unread))
  // Leaving the icon hides the list, and coming back has to show it again.
  await icon.page().mouse.move(1, 1)
  await until('the unread messages to go', async () => !(await client.isShown(unread)))
  await icon.hover()
  await until('the unread messages', () => client.isShown(unread))
  // The figure counts conversations, not messages: three messages from one person make one entry.
  await unread.getByText('未读消息 (1)').waitFor()
  const entry = unread.getByRole('button', { name: '王子轩' })
  // One was unread before: the tray says what the list says.
  await session(main, '王子轩').getByLabel('4条未读').waitFor({ state: 'attached' })
  expect(await entry.innerText()).toMatch(/^子轩\s+4\s+王子轩\s+4条新消息$/)

  // They make room for the menu, which moves the icon under the pointer.
  await icon.click({ button: 'right' })
  await icon.dispatchEvent('mouseenter')
  await until('the unread messages to go', async () => !(await client.isShown(unread)))
  // The list must stay away while the menu is open. The pause gives it time to show up wrongly,
  // since a check made at once could pass too early.
  await icon.page().waitForTimeout(500)
  expect(await client.isShown(unread)).toBe(false)
  // Losing the focus closes the menu, after which the pointer on the icon brings the list back.
  await icon.page().evaluate(() => dispatchEvent(new Event('blur')))
  await icon.dispatchEvent('mouseenter')
  await until('the unread messages', () => client.isShown(unread))

  await entry.click()
  await until('the main window', () => client.isShown(main))
  await main.locator('.messages').getByText('有空看一下', { exact: true }).waitFor()
  await until('the unread messages to go', async () => !(await client.isShown(unread)))
  expect(await flashes(icon)).toBe(false)
  await icon.click({ button: 'right' })
  const tray = await client.window('tray')
  expect(await tray.locator('menu').innerText()).toBe('显示窗口\n退出Velqa')
})

it('opens an entry of another company there', async () => {
  // This service runs inside the test's own process, so that the test can reach its house and send
  // a notice directly. The client is therefore made and ended here too.
  const service = await startService({ pages: join(root, 'service/public') })
  const { house, origin } = service
  const client = new Client(endpoints(origin))
  // Registered before the client starts, so that both are ended even if the start or a later step
  // fails.
  onTestFinished(async () => {
    await client.quit()
    await service.stop()
  })
  await client.start()
  const main = await client.signIn(people.ofTwoCompanies)
  await main.getByText('松涛智能科技有限公司').first().waitFor()
  await session(main, '版本更新').waitFor()

  const icon = await toTray(client, main)
  const { staff_account_id } = house.people.accountByMobile(people.ofTwoCompanies)!
  const elsewhere = house.people
    .companiesOf(staff_account_id)
    .find(({ customer_name }) => customer_name.startsWith('晴川'))!
  // The notice belongs to the company that is not open in the client, so its entry carries that
  // company's name in brackets, and the click has to change companies first.
  house.notices.send(staff_account_id, {
    notice_type: NoticeType.companyNotice,
    title: '中秋放假安排',
    content: '放假三天',
    customer_id: elsewhere.customer_id,
  })
  const unread = await unreadAt(client, icon)
  await unread.getByText('中秋放假安排（晴川文化传播有限公司）').click()

  await until('the main window', () => client.isShown(main))
  await main.getByText('晴川文化传播有限公司').first().waitFor()
  await main.waitForURL(/type=notice_type/)
  await expect.poll(() => session(main, '企业公告').getAttribute('aria-selected')).toBe('true')
  await client.screenshot(main, 'other-company')
})

it('hears others again after the service was gone, and notifies if the person wants it', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await session(main, '王子轩').waitFor()
  await main.getByRole('button', { name: '更多' }).click()
  await main.getByRole('button', { name: '设置' }).click()
  await main.locator('label', { hasText: '系统桌面通知' }).locator('.el-switch').click()
  await main.getByRole('button', { name: /^消息 \d/ }).click()
  const icon = await toTray(client, main)

  // Killed without a chance to say goodbye to its clients, then started again under the same
  // object.
  await service.program.end('SIGKILL')
  await service.start()
  const phone = await service.phone(people.colleague)
  const { data: sessions } = await phone.get<{ data: { name: string; group_id: number }[] }>(
    'desktop/mit.chat/sessions',
  )
  // Seen from the colleague's side, the conversation bears the name of the other person.
  const { group_id } = sessions.find(({ name }) => name === '陈思雨')!
  const write = (content: string) => phone.post('desktop/mit.chat/send', { group_id, type: 1, content })
  await write('刚才断线了吗？')
  // Most likely nobody was there to hear it; the list is loaded anew with the connection.
  await session(main, '王子轩').getByText('刚才断线了吗？').waitFor()
  // By now the list has shown the first message, so the client is connected again and this one has
  // to reach it live.
  await write('现在呢？')
  await until('the icon to flash', () => flashes(icon))

  const tray = await client.window('tray')
  const card = tray.getByRole('alert')
  await card.getByText('Velqa(velq)-王子轩').waitFor()
  // Either message may be on the card, as the first can also have been announced.
  expect(await card.innerText()).toMatch(/刚才断线了吗？|现在呢？/)
  await card.getByText('查看').click()
  await until('the main window', () => client.isShown(main))
  await main.locator('.messages').getByText('现在呢？', { exact: true }).waitFor()
  await until('the icon to rest', async () => !(await flashes(icon)))
  // splice(0) empties the client's list of errors. Those from the lost connection are expected
  // here, and no others may remain.
  const others = client.errors.splice(0).filter((error) => !/WebSocket|ERR_CONNECTION/.test(error))
  expect(others).toEqual([])
})
