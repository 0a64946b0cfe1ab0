import type { Locator, Page } from 'playwright-core'
import { type Client, leaveBy, until } from './client.ts'

/** Chooses from a drop-down by the label of its field. */
export async function pick(form: Locator, label: string, option: string) {
  // The list of another field may still be closing.
  const found = form
    .page()
    .getByRole('option')
    .filter({ hasText: new RegExp(`^\\s*${option}`) })
    .locator('visible=true')
    .last()
  const field = form.getByLabel(label, { exact: true })
  // While a form appears, something else may take the focus, and the list closes again.
  await until(`"${option}"`, async () => {
    if ((await field.getAttribute('aria-expanded')) !== 'true') await field.press('Enter')
    await found.waitFor({ timeout: 5_000 }).catch(() => {})
    return found.isVisible()
  })
  // Reasons can be chosen, though what they belong to can't.
  await found.getByText(option).first().click()
}
export async function fillDate(form: Locator, label: string, day: string) {
  await form.getByLabel(label, { exact: true }).fill(day)
  await form.getByLabel(label, { exact: true }).press('Tab')
}
/** Signs by hand, in the dialog that asks for it. */
export async function sign(main: Page) {
  await main.getByText('点击签名').click()
  const pad = main.getByRole('dialog', { name: '电子签名' })
  const { x, y } = (await pad.getByLabel('在此签名').boundingBox())!
  await main.mouse.move(x + 80, y + 60)
  await main.mouse.down()
  await main.mouse.move(x + 300, y + 140, { steps: 10 })
  await main.mouse.up()
  await pad.getByRole('button', { name: '确定' }).click()
}
/** The same on a page for phones. */
export async function signOnPhone(phone: Page) {
  const pad = phone.locator('canvas')
  await pad.scrollIntoViewIfNeeded()
  const { x, y } = (await pad.boundingBox())!
  await phone.mouse.move(x + 30, y + 30)
  await phone.mouse.down()
  await phone.mouse.move(x + 200, y + 90, { steps: 5 })
  await phone.mouse.up()
}

/** Chooses departments and people in the window that was just opened. */
export async function pickPeople(client: Client, ...names: string[]) {
  const picker = await client.window('Organization')
  for (const name of names) {
    await picker.getByPlaceholder('搜索').fill(name)
    await picker.locator('.chooser-item').filter({ hasText: name }).first().locator('input').check()
  }
  await leaveBy(picker.getByRole('button', { name: '确认' }).click())
  await client.gone('Organization')
}
