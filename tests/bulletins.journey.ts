/*
 * Two journeys read what the company publishes. In the first, a notice published while the list is
 * open appears there, is signed for by hand, and keeps its signature although the service is
 * killed before the receipt gets through; after a restart the same signature is sent. It goes on
 * to search, to the notice as opened from the chat, and to marking everything as read. The second
 * filters and searches institutions and checks where the keyboard focus goes.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { session } from './chat.ts'
import { atWork, people, Service } from './client.ts'
import { sign } from './forms.ts'

/** What a company publishes, and what its people confirm. */

async function open(main: Page, name: '企业公告' | '企业制度' | '工作台' | '消息') {
  const navigation = main.getByRole('navigation', { name: '主导航' })
  const entry = navigation.getByRole('button', { name })
  // Where the navigation has no room for an entry, it is found under 更多. isVisible answers at once
  // without waiting, so the navigation has to be there already.
  if (!(await entry.isVisible())) await navigation.getByRole('button', { name: '更多' }).click()
  await entry.click()
}

it('shows a new notice at once, and keeps the signature until the receipt has arrived', async () => {
  const service = await Service.start('--control')
  const boss = await service.phone(people.boss)
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await open(main, '企业公告')
  const row = (title: string) => main.locator('li', { hasText: title })
  await row('关于办公区空调检修的通知').waitFor()
  await client.screenshot(main, 'bulletins-list')

  const publish = (title: string) =>
    boss.post('control/publish', {
      kind: 'notice',
      title,
      content: '<p>请全体员工签字确认。</p><script>document.title = "taken"</script>',
      is_sign_receive: 1,
      is_hand_sign: 1,
      range: { all: 1 },
    })
  // Nothing is reloaded after this: the open list has to show the new notice, marked as waiting
  // for a signature, by itself.
  await publish('关于搬迁办公地点的通知')
  await row('关于搬迁办公地点的通知').getByRole('button', { name: '待签收' }).waitFor()

  await open(main, '工作台')
  await main.locator('aside').getByText('关于搬迁办公地点的通知').click()
  await main.getByText('请全体员工签字确认。').waitFor()
  await main.getByRole('button', { name: '立即签收' }).click()
  const receipt = main.getByRole('dialog', { name: '公告签收' })
  await receipt.locator('button:focus').getByText('确认签收').waitFor()
  // The focus is on the confirming button, so Enter alone sends the receipt; without a signature
  // it is refused and the dialog stays.
  await main.keyboard.press('Enter')
  await main.getByText('请先签名').waitFor()
  await sign(main)
  await receipt.getByAltText('手写签名').waitFor()
  await client.screenshot(main, 'bulletins-receipt')

  // The service is killed without a chance to say goodbye, so the next press fails on the network.
  // The dialog and the picture of the signature have to outlast that, because after the restart
  // nobody signs again.
  await service.program.end('SIGKILL')
  await receipt.getByRole('button', { name: '确认签收' }).click()
  await main.getByText('网络连接失败，请检查网络后重试').first().waitFor()
  await receipt.getByAltText('手写签名').waitFor()
  await service.start()
  await receipt.getByRole('button', { name: '确认签收' }).click()
  await main.getByText('签收成功').waitFor()
  await receipt.waitFor({ state: 'detached' })
  await main.getByText('已签收 1').waitFor()
  expect(await main.getByRole('button', { name: '立即签收' }).count()).toBe(0)
  await client.screenshot(main, 'bulletins-detail')

  await open(main, '企业公告')
  await row('关于搬迁办公地点的通知').getByRole('button', { name: '已签收' }).waitFor()
  // A search shows what it finds, also while one of them is open.
  await row('春季登山活动报名开始').getByRole('button').click()
  await main.getByRole('button', { name: '返回' }).waitFor()
  const search = main.getByPlaceholder('搜索公告标题')
  await search.fill('空调')
  await search.press('Enter')
  await row('关于办公区空调检修的通知').waitFor()
  // Emptying the field brings the whole list back without Enter or a button.
  await search.fill('')
  await row('春季登山活动报名开始').waitFor()
  await open(main, '消息')
  await session(main, '企业公告').click()
  await main.locator('article', { hasText: '公告类型：放假通知' }).last().click()
  await main.getByRole('heading', { name: '查看公告' }).waitFor()
  // Exact, because 已签收 1, the count of receipts, contains the same word.
  await main.getByText('已签收', { exact: true }).waitFor()
  await client.screenshot(main, 'bulletins-panel')

  await open(main, '企业公告')
  await main.getByRole('button', { name: '全部标记已读' }).click()
  await main.getByRole('button', { name: '确定' }).click()
  await expect.poll(() => main.getByTitle('未读', { exact: true }).count()).toBe(0)
  // Killing the service left errors at the client that this journey caused itself, so they are
  // dropped here.
  client.errors.splice(0)
})

it('finds institutions by type and title, and opens each in its place', async () => {
  const { client, main } = await atWork(people.colleague)
  await open(main, '企业制度')
  await main.getByText('差旅费用管理规定').waitFor()
  await main.getByRole('button', { name: '考勤制度', exact: true }).click()
  await main.getByText('差旅费用管理规定').waitFor({ state: 'detached' })
  await main.getByRole('button', { name: /员工考勤管理办法/ }).press('Enter')
  await main.getByRole('heading', { name: '第一条' }).waitFor()
  await client.screenshot(main, 'bulletins-institution')
  // The keyboard goes along, and comes back to where it was.
  const hasKeyboard = (name: string) =>
    expect.poll(() => main.evaluate(() => document.activeElement?.textContent)).toContain(name)
  // Opening moves the focus to 返回, so Enter leads back without the mouse, and the focus returns to
  // the institution that was opened.
  await hasKeyboard('返回')
  await main.keyboard.press('Enter')
  await hasKeyboard('员工考勤管理办法')
  await main.getByRole('button', { name: '全部制度' }).click()
  await main.getByPlaceholder('搜索制度标题').fill('没有这样的制度')
  await main.getByRole('button', { name: '搜索' }).click()
  await main.getByText('暂无内容').waitFor()
  // Clearing the title is enough to get the travel rules back. They also prove that 全部制度 had
  // lifted the filter by type, which had hidden them.
  await main.getByPlaceholder('搜索制度标题').fill('')
  await main.getByText('差旅费用管理规定').waitFor()
})
