import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people } from './client.ts'

/** What somebody has written and not saved. */

const question = (main: Page) => main.getByRole('dialog', { name: '提示' })
const stay = (main: Page) => question(main).getByRole('button', { name: '继续填写' }).click()
const go = (main: Page) => question(main).getByRole('button', { name: '离开' }).click()

it('is asked about before a request or the company is left, and stays where nothing is lost', async () => {
  const { main } = await atWork(people.employee)
  const modules = main.getByRole('navigation', { name: '主导航' })
  const openLeave = async () => {
    await main.getByRole('button', { name: '请假', exact: true }).first().click()
    await main.locator('.request-form .scroller:not([inert]) form').waitFor()
  }
  const reason = main.getByLabel('请假事由')
  await modules.getByRole('button', { name: 'OA审批' }).click()
  await openLeave()
  await reason.fill('回家探亲')

  await modules.getByRole('button', { name: '通讯录' }).click()
  await main.getByRole('button', { name: '组织内联系人' }).waitFor()
  await main.getByTitle(/点击切换企业/).click()
  await stay(main)
  await modules.getByRole('button', { name: 'OA审批' }).click()
  await main.getByRole('button', { name: '关闭请假' }).click()
  await stay(main)
  expect(await reason.inputValue()).toBe('回家探亲')

  await main.getByRole('button', { name: '关闭请假' }).click()
  await go(main)
  await openLeave()
  expect(await reason.inputValue()).toBe('')
  await main.getByRole('button', { name: '关闭请假' }).click()
  await reason.waitFor({ state: 'detached' })
})
