/*
 * Two journeys use the workbench as one employee, in the client and on a phone signed in as the
 * same person. The first chooses and orders applications in a separate window and checks that the
 * main window follows; the second does the same for things to do. Both kill the service in the
 * middle to see what is kept, and start it again to go on with the same window or form. Changes
 * from the phone must show in the client without a reload.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { type Client, people, Service } from './client.ts'

/** The workbench, where a person starts: his applications, and what he has to do. */

const open = (main: Page) =>
  main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '工作台' }).click()
/**
 * The 更多 button stands in this section too, so expected lists end with it.
 */
const daily = (main: Page) =>
  main.locator('section', { has: main.getByRole('heading', { name: '日常使用' }) }).getByRole('button')
const inPanel = (main: Page, text: string) => main.locator('aside').getByText(text)

/**
 * The button opens a window of its own; its heading is awaited so that callers find it filled.
 */
async function customize(client: Client, main: Page) {
  await daily(main).filter({ hasText: '更多' }).click()
  const window = await client.window('Customize')
  await window.getByRole('heading', { name: '常用应用' }).waitFor()
  return window
}

it('lets a person choose his applications in his own order, and start them', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await open(main)
  await expect.poll(() => daily(main).allTextContents()).toContain('报销')

  const window = await customize(client, main)
  await window.getByRole('button', { name: '移除报销' }).click()
  await window.getByRole('button', { name: '添加管理后台' }).click()
  const chosen = window.locator('[data-sorted]')
  // Dropped near the left edge of the first one, so that it lands before it and not after.
  await chosen.filter({ hasText: '管理后台' }).dragTo(chosen.first(), { targetPosition: { x: 5, y: 30 } })
  await expect.poll(() => chosen.first().textContent()).toBe('管理后台')
  // The key acts on what has the focus. One step to the right takes the application from place 0
  // to place 1.
  await chosen.first().focus()
  await window.keyboard.press('Alt+ArrowRight')
  await expect.poll(() => chosen.nth(1).textContent()).toBe('管理后台')
  // Read before the service is killed, to compare with the window after the failed save and with
  // the workbench after the successful one.
  const order = await chosen.allTextContents()
  await client.screenshot(window, 'workbench-customize')

  // What can't be saved stays as it was chosen.
  await service.program.end('SIGKILL')
  await window.getByRole('button', { name: '保存' }).click()
  await window.getByText('网络连接失败，请检查网络后重试').waitFor()
  expect(await chosen.allTextContents()).toEqual(order)
  await service.start()
  await window.getByRole('button', { name: '保存' }).click()
  // The window closes after a save that worked; after the failed one it was still open.
  await client.gone('Customize')
  await expect.poll(() => daily(main).allTextContents()).toEqual([...order, '更多'])

  await daily(main).filter({ hasText: '请假' }).click()
  await main.getByLabel('请假事由').waitFor()
  await open(main)
  await main
    .locator('section', { hasText: '全部应用' })
    .getByRole('button', { name: '请假' })
    .last()
    .waitFor()

  // Chosen elsewhere, it shows here.
  const phone = await service.phone(people.employee)
  // The list replaces the whole choice, so one application and 更多 remain.
  await phone.post('desktop/staff.IconSetting/Edit', { used_list: 'my_file' })
  await expect.poll(() => daily(main).allTextContents()).toEqual(['我的档案', '更多'])
  await daily(main).first().click()
  const file = await client.window('MyFile')
  await file.frameLocator('iframe').getByText('研发中心').waitFor()
  // Emptied in place, so that whoever holds this list sees it empty as well.
  client.errors.splice(0)
})

it('keeps what there is to do, also without a connection, and follows the phone', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  const phone = await service.phone(people.employee)
  await open(main)
  await main.getByText('真棒，待办都处理完了!').waitFor()

  await main.getByRole('button', { name: '新建待办' }).click()
  const form = main.getByRole('dialog', { name: '新建待办' })
  // Sent empty at first, to see that a date is demanded.
  await form.getByRole('button', { name: '提交' }).click()
  await form.getByText('请选择日期').waitFor()
  await form.getByLabel('内容').fill('给客户回电话')
  await form.getByPlaceholder('请选择日期').fill('2099-03-12 10:30')
  await form.getByPlaceholder('请选择日期').press('Tab')
  await service.program.end('SIGKILL')
  await form.getByRole('button', { name: '提交' }).click()
  await main.getByText('网络连接失败，请检查网络后重试').first().waitFor()
  // The failed attempt leaves the form open with its text, and the same form is sent again below.
  expect(await form.getByLabel('内容').inputValue()).toBe('给客户回电话')
  await service.start()
  await form.getByRole('button', { name: '提交' }).click()
  await inPanel(main, '2099-03-12 10:30').waitFor()

  const add = (content: string) =>
    phone.post<{ agency_matters_id: number }>('desktop/hr.AgencyMatters/add', {
      content,
      date: '2099-01-01 09:00:00',
    })
  // This one is completed on the phone and needs its id; the next is completed in the client, by
  // its text.
  const { agency_matters_id } = await add('订会议室')
  await add('写周报')
  await inPanel(main, '订会议室').waitFor()
  await phone.post('desktop/hr.AgencyMatters/complete', { agency_matters_id })
  await inPanel(main, '订会议室').waitFor({ state: 'detached' })
  await inPanel(main, '写周报').click()
  await main.getByRole('button', { name: '完成待办' }).click()
  await main.getByText('完成待办成功！').waitFor()
  await inPanel(main, '写周报').waitFor({ state: 'detached' })

  await main.getByTitle('查看全部待办').click()
  const todo = main.getByRole('checkbox', { name: /给客户回电话/ })
  const search = main.getByPlaceholder('搜索内容')
  // 会议 doesn't occur in 给客户回电话, so its row must go, and come back once the field is cleared.
  await search.fill('会议')
  await search.press('Enter')
  await todo.waitFor({ state: 'detached' })
  await search.fill('')
  await todo.waitFor()
  await main.getByRole('tab', { name: '我已处理' }).click()
  // Both completed ones are listed here. Just one is ticked, and the other must survive the
  // deletion.
  await main.getByRole('checkbox', { name: /写周报/ }).check()
  await main.getByRole('button', { name: '批量删除' }).click()
  await main.getByRole('button', { name: '确认删除' }).click()
  await main.getByRole('checkbox', { name: /写周报/ }).waitFor({ state: 'detached' })
  await main.getByRole('checkbox', { name: /订会议室/ }).waitFor()
  await client.screenshot(main, 'workbench-todos')

  // What was there last is there at once, though nobody answers.
  await service.program.end('SIGKILL')
  await main.reload()
  await open(main)
  await inPanel(main, '给客户回电话').waitFor()
  // This reads at once without waiting, so the applications must be there as soon as the panel is.
  expect(await daily(main).allTextContents()).toContain('请假')
  client.errors.splice(0)
})
