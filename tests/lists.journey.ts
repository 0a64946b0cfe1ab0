import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'

/** What a list shows when it could not be loaded, and afterwards; how what it holds is found. */

const FAILED = '网络连接失败，请检查网络后重试'
const contacts = async (main: Page, part: string) => {
  await main.getByRole('button', { name: '通讯录' }).click()
  await main.locator('nav').getByRole('button', { name: part }).click()
}

it('says why a list is missing, in every window, and loads it when the service is back', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await contacts(main, '我的群组')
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
  await picker.getByText('研发中心').first().waitFor()
  await main.getByText('研发中心').last().waitFor()
  await expect.poll(() => main.getByText(FAILED).count()).toBe(0)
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
  await main.getByText(/搜索结果：/).waitFor({ state: 'detached' })
  await main.getByRole('listitem').filter({ hasText: '林晓峰' }).waitFor()
})

it('searches by time with the keyboard alone', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.head)
  await main.getByRole('button', { name: /OA审批/ }).click()
  await main.getByRole('tab', { name: /审批中心/ }).click()
  await main.getByRole('row').nth(1).waitFor()

  const opener = main.getByRole('button', { name: '高级筛选' })
  const panel = main.locator('form').filter({ hasText: '时间范围' })
  await opener.press('Enter')
  await panel.waitFor()
  await expect.poll(() => panel.evaluate((form) => form.parentElement === document.activeElement)).toBe(true)
  await main.keyboard.press('Tab')
  await main.keyboard.type('2020-01-01 00:00:00')
  await main.keyboard.press('Tab')
  await main.keyboard.type('2020-01-31 23:59:59')
  await main.keyboard.press('Enter')
  await panel.getByRole('button', { name: '确定' }).last().press('Enter')
  await main.getByText('暂无待处理的审批').waitFor()
  await expect.poll(() => opener.evaluate((button) => button === document.activeElement)).toBe(true)

  await opener.press('Enter')
  await panel.waitFor()
  await expect.poll(() => panel.evaluate((form) => form.parentElement === document.activeElement)).toBe(true)
  await main.keyboard.press('Escape')
  await panel.waitFor({ state: 'detached' })
})
