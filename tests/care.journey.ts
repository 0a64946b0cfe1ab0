/*
 * A birthday greeting is followed from the plan to its arrival, with one client for personnel and
 * one for the employee. The birthday is moved to tomorrow, and a greeting is planned for a time
 * that has already passed when it is sent, then for a later one. Moving the service's clock to
 * that minute has to deliver the card to the employee and change the sending log that personnel
 * has open. At the end the templates are taken away, and sending must no longer be possible.
 */
import { expect, it } from 'vitest'
import { session } from './chat.ts'
import { people, Service } from './client.ts'
import { fillTime } from './requests.ts'

/** The company remembers its people. */

it('greets somebody on his birthday, at the time that was planned', async () => {
  const service = await Service.start('--control')
  const [office, home] = [await service.client(), await service.client()]
  const [main, other] = [await office.signIn(people.personnel), await home.signIn(people.employee)]
  const boss = await service.phone(people.boss)
  const tomorrow = service.day(1)

  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '员工关怀', exact: true }).click()
  const row = main.getByRole('row').filter({ hasText: '陈思雨' })
  const { list } = await boss.post<{ list: { data: { staff_id: number }[] } }>('desktop/hr.Staff/list', {
    search_value: '陈思雨',
  })
  const { staff_id } = list.data[0]!
  const { info } = await boss.get<{ info: object }>('desktop/hr.Staff/info', { type: 4, staff_id })
  // The first five characters, year and hyphen, are cut off: 2026-09-02 would give 1992-09-02. As
  // 1992 was a leap year, 29 February works too.
  const birth = `1992-${tomorrow.slice(5)}`
  // The change is made past the window, whose list has to count one day to the birthday without
  // being loaded again.
  await boss.post('desktop/hr.Staff/modify', { ...info, staff_id, method: 4, birth })
  await row.getByText('1天', { exact: true }).waitFor()

  const dialog = main.getByRole('dialog', { name: '发送祝福' })
  const agree = main.getByRole('button', { name: '确认', exact: true })
  await row.getByRole('button', { name: '发送祝福' }).click()
  await dialog.getByRole('button', { name: '去发送' }).click()
  await dialog.getByRole('radio', { name: '缤纷气球' }).click()
  await dialog.getByText('又长大一岁啦！').waitFor()
  await dialog.getByRole('button', { name: '定时发送' }).click()
  await main.getByText('请选择定时时间').waitFor()
  const time = dialog.getByPlaceholder('任意时间点')
  // To look at the times is not to choose one.
  await time.click()
  await main.locator('.el-time-panel').locator('visible=true').waitFor()
  // Opening the panel offers 00:00, as the second click below shows. The pause gives such a value
  // time to appear, so that the check after Escape would notice if it stayed.
  await main.waitForTimeout(500)
  await time.press('Escape')
  expect(await time.inputValue()).toBe('')
  await time.click()
  await expect.poll(() => time.inputValue()).toBe('00:00')
  // The offered 00:00 is selected so that the digits replace it; on leaving the field 0930 has to
  // turn into 09:30.
  await time.press('Control+a')
  await time.pressSequentially('0930')
  await time.press('Tab')
  expect(await time.inputValue()).toBe('09:30')

  // What is refused can be sent once more as it is.
  await boss.post('control/clock', { to: `${tomorrow} 09:31` })
  await dialog.getByRole('button', { name: '定时发送' }).click()
  await agree.click()
  await main.getByText('09:30已过，请选择更晚的时间').waitFor()
  expect(await time.inputValue()).toBe('09:30')
  await fillTime(time, '10:00')
  await dialog.getByRole('button', { name: '定时发送' }).click()
  await agree.click()
  await dialog.waitFor({ state: 'detached' })
  await main.getByRole('button', { name: '发送记录' }).click()
  const log = main.getByRole('dialog', { name: '生日发送记录' })
  await log.getByText('未发布').waitFor()

  await session(other, '员工关怀').click()
  await other.getByRole('article').first().waitFor()
  // The clock is set to exactly the planned minute, so a greeting is due at its time and not just
  // after it. The log opened above must change from 未发布 to 已发布 while it stays open.
  await boss.post('control/clock', { to: `${tomorrow} 10:00` })
  const card = other.getByRole('article').filter({ hasText: '生日祝福' })
  await card.getByRole('button', { name: '查看详情' }).click()
  await other.frameLocator('iframe').getByText('又长大一岁啦！').waitFor()
  await home.screenshot(other, 'care-greeting')
  await log.getByText('已发布').waitFor()
  await log.getByText(`${tomorrow} 10:00`).waitFor()
  await log.getByRole('button', { name: '关闭' }).click()

  // Without templates for it, nothing of another kind is sent.
  await boss.post('control/drop_greeting_templates', { care_type: 1, send_type: 2 })
  await row.getByRole('button', { name: '发送祝福' }).click()
  await dialog.getByText('短信', { exact: true }).click()
  await dialog.getByRole('button', { name: '去发送' }).click()
  await dialog.getByText('暂无模版').waitFor()
  // The dialog does not fall back on a template of another kind; it says that there is none and
  // keeps the button disabled.
  expect(await dialog.getByRole('button', { name: '立即发送' }).isDisabled()).toBe(true)
  await office.screenshot(main, 'care-no-templates')
})
