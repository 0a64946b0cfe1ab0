import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'

/** What a list shows when it could not be loaded, and afterwards. */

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
