import type { Locator } from 'playwright-core'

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
