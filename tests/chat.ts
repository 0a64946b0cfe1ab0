/*
 * Finds the parts of the chat page and types into its editor, one text after another, each
 * finished with Enter.
 */
import type { Page } from 'playwright-core'

/** Where things stand on the chat page. */
export const session = (page: Page, name: string) =>
  page.getByRole('option').filter({ has: page.getByText(name, { exact: true }) })
export const input = (page: Page) => page.locator('.editor [contenteditable=true]')
export const messages = (page: Page) => page.locator('.messages')

export async function type(page: Page, text: string) {
  await input(page).click()
  // Inserted text makes no key presses, so only write() presses Enter.
  await page.keyboard.insertText(text)
}
export async function write(page: Page, ...texts: string[]) {
  for (const text of texts) {
    await type(page, text)
    await page.keyboard.press('Enter')
  }
}
