import { expect, it } from 'vitest'
import { atWork, people } from './client.ts'

it('punches on the phone page', async () => {
  const { service, client, main } = await atWork(people.personnel)
  const me = await service.phone(people.personnel)
  const punches = async () => (await me.post<{ punches: string[] }>('site/clocking/today')).punches.length
  const before = await punches()
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('button', { name: '假勤应用' }).click()
  const phone = (await client.window('Diligence')).frameLocator('iframe')
  await phone.getByLabel('备注').fill('外出归来')
  await phone.getByRole('button', { name: '打卡' }).click()
  await phone.getByText('打卡记录').waitFor()
  expect(await phone.getByLabel('备注').inputValue()).toBe('')
  expect(await punches()).toBe(before + 1)
  await client.screenshot(await client.window('Diligence'), 'clocking')
})
