/*
 * Follows one employee's day in the attendance pages through being late, adjusted, reset, missing
 * a punch and repaired. Punches are set through `control/` calls on the phone, while personnel
 * watches the same day in the main window. The steps build on each other: each one starts from the
 * state that the one before left.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'
import { TODAY } from './clock.ts'
import { choose, decideFirst } from './requests.ts'

const menu = (main: Page, name: string) =>
  main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name }).click()
const button = (place: Page | ReturnType<Page['locator']>, name: string) =>
  place.getByRole('button', { name, exact: true })

it('puts a late day right, takes that back, and sees a punch repaired by request', async () => {
  const service = await Service.startOn(TODAY, '--control')
  const [client, employee] = await Promise.all([service.client(), service.phone(people.employee)])
  // His last working day, for which he came late.
  const date = (await employee.post<string>('control/miss_punch')).slice(0, 10)
  // Coming at 09:30 is what shows up below as 30 minutes late, so changing this time changes the
  // expected texts.
  await employee.post('control/punches', { date, times: '09:30,18:30' })

  const main = await client.signIn(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await menu(main, '异常处理')
  await choose(main.getByPlaceholder('选择月'), date.slice(0, 7))
  const day = main.getByRole('row', { name: /陈思雨/ }).getByRole('button', { name: date })
  // The state is read from the button's label, as in '<date> 迟到'. It is polled because a change
  // arrives some time after the action that caused it.
  const says = (text: string) => expect.poll(() => day.getAttribute('aria-label')).toBe(`${date} ${text}`)
  await day.scrollIntoViewIfNeeded()
  await says('迟到')
  await day.hover()
  await main.getByText('上班迟到30分钟').waitFor()

  const dialog = main.getByRole('dialog', { name: '异常处理' })
  await day.click()
  await dialog.getByPlaceholder('请输入内容').fill('门禁故障')
  await button(dialog, '确定').click()
  await main.getByText('编辑成功').waitFor()
  await says('正常 已调整')

  // The report says so, too, until it is taken back.
  await menu(main, '考勤统计')
  await main.getByRole('tab', { name: '日汇总' }).click()
  await button(main.locator('form'), '更多').click()
  await main.getByPlaceholder('开始日期').fill(date)
  await main.getByPlaceholder('结束日期').fill(date)
  await main.getByPlaceholder('结束日期').press('Enter')
  // A locator is resolved anew on each use, so this one still works after the page has been left
  // and opened again. The dates filled in above aren't entered a second time.
  const reported = main
    .getByRole('row', { name: /陈思雨/ })
    .getByRole('cell')
    .last()
  await expect.poll(() => reported.innerText()).toBe('正常')
  await menu(main, '异常处理')
  await day.click()
  // The reason given for the adjustment must still be there when the day is opened again; taking
  // it back then needs a second confirmation.
  expect(await dialog.getByPlaceholder('请输入内容').inputValue()).toBe('门禁故障')
  await button(dialog, '撤销').click()
  await button(main.getByRole('dialog', { name: '提示' }), '确定').click()
  await main.getByText('撤销成功').waitFor()
  await says('迟到')
  await menu(main, '考勤统计')
  await expect.poll(() => reported.innerText()).toBe('上班迟到30分钟')

  // What he asks for is seen here without a click.
  await menu(main, '异常处理')
  // The call returns the moment of the missing punch, which the request below needs in full, not
  // just its date.
  const repair_time = await employee.post<string>('control/miss_punch')
  await says('缺卡')
  await client.screenshot(main, 'anomalies')
  await employee.post('desktop/approval.StaffApproval/senRepairApproval', {
    repair_time,
    remarks: '忘记打卡',
  })
  // The request alone doesn't repair the day. It turns normal once the department's head has
  // decided.
  await decideFirst(service, people.head, 1)
  await says('正常')
})
