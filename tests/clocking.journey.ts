/*
 * Punches twice on the phone page inside a client window and, after each punch, asks the service
 * through the same person's phone login how many punches today has.
 */
import { expect, it } from 'vitest'
import { atWork, people } from './client.ts'

it('punches on the phone page', async () => {
  const { service, client, main } = await atWork(people.personnel)
  const me = await service.phone(people.personnel)
  const today = () => me.post<{ punches: string[] }>('site/clocking/today')
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('button', { name: '假勤应用' }).click()
  const phone = (await client.window('Diligence')).frameLocator('iframe')
  const remarks = phone.getByLabel('备注')
  const punch = async (said: string) => {
    await remarks.fill(said)
    await phone.getByRole('button', { name: '打卡' }).click()
    // The page empties the remark after a punch, so waiting for this keeps the count below from
    // being asked too early.
    await expect.poll(() => remarks.inputValue()).toBe('')
  }
  // The first counts instead of what the service has made up until then.
  await punch('到岗')
  expect((await today()).punches).toHaveLength(1)
  await punch('外出归来')
  expect((await today()).punches).toHaveLength(2)
  await client.screenshot(await client.window('Diligence'), 'clocking')
})
