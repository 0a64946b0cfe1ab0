import type { Locator, Page } from 'playwright-core'
import { type Client, until } from './client.ts'

/** The client in the tray, as a person sees it there. */

/** Closes the main window, which leaves the client in the tray; the answer is its icon. */
export async function toTray(client: Client, main: Page) {
  await main.getByTitle('关闭').click()
  await until('the window to hide', async () => !(await client.isShown(main)))
  const tray = await client.window('tray')
  return tray.locator('[data-icon]')
}

/** The tray icon changes every half second while it flashes. */
export const flashes = (icon: Locator) =>
  icon.locator('img').evaluate(
    (image: HTMLImageElement) =>
      new Promise<boolean>((answer) => {
        const { src } = image
        const watch = setInterval(() => image.src !== src && end(true), 50)
        const end = (changed: boolean) => (clearInterval(watch), answer(changed))
        setTimeout(end, 1500, false)
      }),
  )

/** The list of what is unread, which shows while the pointer is on the icon. */
export async function unreadAt(client: Client, icon: Locator) {
  await until('the icon to flash', () => flashes(icon))
  await icon.hover()
  const unread = await client.window('unread')
  await until('the unread messages', () => client.isShown(unread))
  return unread
}
