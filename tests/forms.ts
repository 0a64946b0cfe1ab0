import type { Locator, Page } from 'playwright-core'

/** Chooses from a drop-down by the label of its field. */
export async function pick(form: Locator, label: string, option: string) {
  await form.getByLabel(label, { exact: true }).press('Enter')
  // The list of another field may still be closing.
  const options = form
    .page()
    .locator('[role=option], [role=treeitem]')
    .filter({ hasText: new RegExp(`^\\s*${option}`) })
  await options.locator('visible=true').last().click()
}
export async function fillDate(form: Locator, label: string, day: string) {
  await form.getByLabel(label, { exact: true }).fill(day)
  await form.getByLabel(label, { exact: true }).press('Enter')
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
