/*
 * Checks what the local database gives a client after a crash, without the service, for a second
 * account and with damaged files. `service` and `client` are made anew before each test, and the
 * helpers use them directly. A test signs in, opens conversations and waits with `stored` until
 * they are written; only then may it end the client or touch its files. After that `startAlone` or
 * `enterAgain` brings up a new main window, whose content is compared with what was there before.
 */
import type { database, HostBridge } from '@bridge'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { messages, session } from './chat.ts'
import { type Client, fillIn, people, Service, until } from './client.ts'

/** What an account has on this machine is there without the service, and after any end. */

declare const hostBridge: HostBridge

const GROUP = '新版客户端'
const MINUTES = '新版客户端周会纪要.txt'

let service: Service
let client: Client
beforeEach(async () => {
  service = await Service.start()
  client = await service.client()
})
/** While the service is away, pages may say so. */
afterEach(() => {
  // Only the errors that a lost connection explains are dropped. The others go back into the same
  // array, so whoever reads it later still finds them.
  const others = client.errors.filter(
    (text) => !/ERR_CONNECTION_REFUSED|Failed to fetch|WebSocket/.test(text),
  )
  client.errors.splice(0, Infinity, ...others)
})

/** Asks the local database as a page does. */
const ask = <Reply>(page: Page, request: string) =>
  page.evaluate((name) => hostBridge.messages.invoke(name), request) as Promise<{ data: Reply }>

/** Pages write without anyone waiting for it. */
const stored = (page: Page, sessions: number, messages: number) =>
  until('the local database to have it', async () => {
    // Both numbers are minimums: `stored(page, 5, 8)` is content with five conversations and eight
    // messages or more.
    const { data } = await ask<database.DatabaseStatistics>(page, 'database.statistics')
    return data.chatSessions >= sessions && data.chatMessages >= messages
  })

/** Starts the client again, now without the service. */
async function startAlone(signal?: 'SIGKILL'): Promise<Page> {
  // With SIGKILL the client can't finish writing, so callers wait with `stored` first. The service
  // ends before the client starts again, so the new one has nothing to reach.
  await client.quit(signal)
  await service.program.end('SIGKILL')
  await client.start()
  // Not awaited yet: it resolves when the main window is there, and that needs the click on 离线进入
  // below. Awaiting it here would wait forever.
  const main = enterAgain()
  await (await client.window('login')).getByRole('button', { name: '离线进入' }).click()
  return main
}
async function enterAgain(): Promise<Page> {
  const login = await client.window('login')
  await login.getByRole('button', { name: '直接登录' }).click()
  return client.window('main')
}

async function openMinutes(page: Page) {
  // The number of files opened so far is the index of the next one. With two opened before, this
  // waits for `opened[2]` and can't return an older path.
  const before = client.opened.length
  await messages(page).getByTitle(MINUTES).click()
  return until('the file to open', () => client.opened[before])
}

async function seeStickers(page: Page) {
  const button = page.locator('.editor').getByRole('button', { name: '表情' }).first()
  const picture = page.locator('.pictures img').first()
  // The panel can open before its stickers are there. A round without a picture ends with Escape,
  // so the click of the next round opens the panel again.
  await until('the stickers', async () => {
    await button.click()
    const group = page.getByRole('button', { name: '心情', exact: true })
    if (await group.count()) await group.click()
    if (await picture.count()) return true
    await page.keyboard.press('Escape')
  })
  // An image element can exist without having loaded; its natural width is then 0.
  await until('a picture', () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth > 0))
  await page.keyboard.press('Escape')
}

it('has conversations, messages, files and stickers after a crash, with the service gone', async () => {
  const before = await client.signIn(people.employee)
  await session(before, GROUP).click()
  const copy = await openMinutes(before)
  await seeStickers(before)
  await stored(before, 5, 8)
  // Counting rows doesn't tell whether the conversation was stored as read. If the crash came
  // earlier, the list could differ from the one taken below.
  await until('the store to know that it was read', async () => {
    const { data } = await ask<database.StoredSession[]>(before, 'database.list-sessions')
    return data.some((one) => one.data.includes(GROUP) && one.data.includes('"notices":0'))
  })
  const list = await before.getByRole('option').allInnerTexts()

  const page = await startAlone('SIGKILL')
  await session(page, GROUP).waitFor()
  expect(await page.getByRole('option').allInnerTexts()).toEqual(list)
  await session(page, GROUP).click()
  await messages(page).getByText('很好，下午我们把文件发送一起过一遍。').waitFor()
  // The same path must be opened as before the crash, although the service can't deliver the file
  // any more.
  expect(await openMinutes(page)).toBe(copy)
  await seeStickers(page)
  await client.screenshot(page, 'without-service')
})

it('shows a second account on the same machine nothing but its own', async () => {
  const first = await client.signIn(people.employee)
  await session(first, GROUP).click()
  await stored(first, 5, 8)
  await client.restart()
  const login = await client.window('login')
  await login.getByRole('button', { name: '切换账号' }).click()
  await fillIn(login, people.personnel)
  await login.getByRole('button', { name: '登录', exact: true }).click()
  const before = await client.window('main')
  await session(before, '林晓峰').click()
  await messages(before).getByText('好的，今天下班前给你。').waitFor()
  await stored(before, 2, 2)

  const page = await startAlone()
  await session(page, '林晓峰').click()
  await messages(page).getByText('好的，今天下班前给你。').waitFor()
  // The message awaited above shows that the page is filled; an empty page would pass this check
  // too.
  expect(await page.locator('body').innerText()).not.toMatch(/新版客户端|陈思雨|研发中心/)
})

it('puts a damaged file aside, says so and goes on', async () => {
  const before = await client.signIn(people.personnel)
  await session(before, '林晓峰').click()
  await stored(before, 2, 2)
  await client.quit()
  const users = join(client.folder, 'data/database/users')
  // The names are relative to `users`, also those from subfolders. `includes` takes files whose
  // name goes on after `.db` as well.
  const files = readdirSync(users, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.includes('.db'),
  )
  // The client has quit, so it doesn't write at the same time. Each file becomes 7600 bytes of
  // plain text (19 characters, 400 times).
  for (const file of files) writeFileSync(join(users, file), 'no database at all '.repeat(400))

  await client.start()
  const page = await enterAgain()
  await page.getByRole('alert').filter({ hasText: '本地数据已损坏' }).waitFor()
  // The service still runs here, so the conversation can be loaded again, and `stored` proves that
  // a working database has taken it.
  await session(page, '林晓峰').click()
  await messages(page).getByText('好的，今天下班前给你。').waitFor()
  await stored(page, 2, 2)
  const aside = readdirSync(users, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /damaged-\d+\.db$/.test(name),
  )
  expect(aside).toHaveLength(1)
})
