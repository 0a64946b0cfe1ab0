/*
 * Checks in a browser that the chat list keeps the reader's place while messages arrive, fail to
 * be sent or are loaded around him. The setup starts one service, has an employee's phone fill a
 * group with 40 messages and signs the head in. The tests share that page and run in order, so one
 * begins with the chat and scroll position that the one before left. fromEnd measures the distance
 * to the end in pixels, inView the visible messages and their positions, and the phone supplies
 * what comes from somebody else. The last test stops the service and starts it again.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { input, messages, session, write } from './chat.ts'
import { type Client, people, type Phone, Service, until } from './client.ts'
import { beforeJourneys } from './shared.ts'

/** Whoever reads keeps his place, whatever comes, waits or is loaded meanwhile. */

const GROUP = '新版客户端'
const LONG = '历史消息'
/**
 * The page's elements carry their message as a property, which inView reads inside the browser to
 * tell messages apart by id.
 */
type Bubble = HTMLElement & { message: { id: number } }

/** How far the list is from its end. */
const fromEnd = (page: Page) =>
  messages(page)
    .locator('.list')
    .evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop)
/** The messages in view, and where each stands. */
const inView = (page: Page) =>
  messages(page).evaluate((box) => {
    // A message counts only when its upper edge lies inside the box, so one that is cut off at the
    // top is left out.
    const { top, bottom } = box.getBoundingClientRect()
    return [...box.querySelectorAll<Bubble>('[data-message]')]
      .map((one) => ({ id: one.message.id, top: one.getBoundingClientRect().top }))
      .filter((one) => one.top > top && one.top < bottom)
  })
/**
 * Scrolls up by px pixels as a mouse wheel does. The wheel acts where the pointer is, hence the
 * hover first. The call may return before the list has moved, so callers poll or wait before they
 * measure.
 */
async function back(page: Page, px: number) {
  await messages(page).hover()
  await page.mouse.wheel(0, -px)
}

let service: Service
let client: Client
let page: Page, phone: Phone
/**
 * Group ids by name. They must be filled in before the first say, which looks its group up here.
 */
let groups: Record<string, number>
const say = (content: string) =>
  phone.post('desktop/mit.chat/send', { group_id: groups[GROUP]!, type: 1, content })
beforeJourneys(async () => {
  service = await Service.start('--messages', '3000')
  ;[client, phone] = await Promise.all([service.client(), service.phone(people.employee)])
  const { data } = await phone.get<{ data: { name: string; group_id: number }[] }>(
    'desktop/mit.chat/sessions',
  )
  groups = Object.fromEntries(data.map(({ name, group_id }) => [name, group_id]))
  // One after the other, so that 第40句 is surely the newest.
  for (let at = 1; at <= 40; at++) await say(`第${at}句`)
  page = await client.signIn(people.head)
  await session(page, GROUP).click()
  await messages(page).getByText('第40句').waitFor()
})

it('begins at the end, and lets go of it as soon as the person scrolls back', async () => {
  for (let turn = 0; turn < 5; turn++) {
    await session(page, LONG).click()
    // Once the old text is gone, the other chat has taken its place. Without this wait, the next
    // one could be met by what was still on the page.
    await messages(page).getByText('第40句').waitFor({ state: 'detached' })
    await session(page, GROUP).click()
    await messages(page).getByText('第40句').waitFor()
    expect(await fromEnd(page)).toBeLessThan(2)
    await back(page, 150)
    await page.waitForTimeout(50)
    await back(page, 150)
    await page.waitForTimeout(400)
    // Twice 150 makes 300 pixels, with a little room for rounding. A list that still held on to
    // its end would have gone back to near 0 in the meantime.
    expect(await fromEnd(page)).toBeGreaterThan(290)
  }
})

it('moves no text when something comes, also while an own message could not be sent', async () => {
  // Refuses only what this page sends. say goes through the phone, so its messages still arrive.
  await page.route('**/mit.chat/send', (route) =>
    route.fulfill({
      json: { code: 422, msg: '请稍后再发', data: null },
      headers: { 'Access-Control-Allow-Origin': '*' },
    }),
  )
  await write(page, '收到')
  await messages(page).getByText('请稍后再发').waitFor()
  await expect.poll(() => fromEnd(page)).toBeLessThan(2)

  await back(page, 400)
  await expect.poll(() => fromEnd(page)).toBeGreaterThan(390)
  // The list must have come to rest, since the positions taken next are compared exactly.
  await page.waitForTimeout(300)
  const before = await inView(page)
  for (const text of ['还有一件事', '明天再说', '不急']) await say(text)
  const news = messages(page).getByRole('button', { name: '3条新消息' })
  await news.waitFor()
  expect(await inView(page)).toEqual(before)

  await news.click()
  await messages(page).getByText('不急').waitFor()
  await expect.poll(() => fromEnd(page)).toBeLessThan(2)
  await say('好了')
  await messages(page).getByText('好了').waitFor()
  await expect.poll(() => fromEnd(page)).toBeLessThan(2)
  await page.unroute('**/mit.chat/send')
})

it('follows the end whatever the list does by itself, until the person takes it back in his way', async () => {
  const list = messages(page).locator('.list')
  const { x, y, width, height } = (await list.boundingBox())!
  const middle = [x + width / 2, y + height / 2] as const
  const toEnd = async () => {
    await page.mouse.move(...middle)
    await page.mouse.wheel(0, 100_000)
    await expect.poll(() => fromEnd(page)).toBeLessThan(2)
  }
  const news = messages(page).getByRole('button', { name: '1条新消息' })

  // As when something turns out lower than it was thought to be, while something else grows.
  await toEnd()
  await page.mouse.click(...middle)
  await page.keyboard.press('End')
  // Moved by script, without wheel, key or mouse, so the list must go on following: 一句 has to
  // bring it back to the end.
  await list.evaluate((one) => (one.scrollTop -= 60))
  await page.waitForTimeout(100)
  await say('一句')
  await messages(page).getByText('一句', { exact: true }).waitFor()
  await expect.poll(() => fromEnd(page)).toBeLessThan(2)

  // Each way must free the list from its end. The label goes into the message of a failed check,
  // to tell which way it was.
  const ways: Record<string, () => Promise<void>> = {
    'a key': async () => {
      await page.mouse.click(...middle)
      await page.keyboard.press('PageUp')
    },
    'text that he selects': async () => {
      await page.mouse.move(x + 100, y + height - 40)
      // The button stays down while the pointer leaves the list by 20 pixels at the top, so that
      // the selection itself scrolls the list.
      await page.mouse.down()
      await page.mouse.move(x + 120, y + height / 2, { steps: 5 })
      await page.mouse.move(x + 120, y - 20, { steps: 5 })
      await expect.poll(() => fromEnd(page)).toBeGreaterThan(100)
      await page.mouse.up()
    },
  }
  for (const [way, goBack] of Object.entries(ways)) {
    // Going to the end first also takes the earlier 又一句 for seen. Otherwise the button would count
    // 2 in the second round, and news looks for 1.
    await toEnd()
    await goBack()
    await expect.poll(() => fromEnd(page), { message: way }).toBeGreaterThan(50)
    await say('又一句')
    await news.waitFor()
  }
  await news.click()
  await expect.poll(() => fromEnd(page)).toBeLessThan(2)
  // Nothing puts the cursor into the input here: what is typed has to get there by itself.
  await page.keyboard.type('ok ')
  expect(await input(page).innerText()).toBe('ok ')
  await input(page).fill('')
})

it('comes back where the person was, after another module', async () => {
  await back(page, 400)
  await expect.poll(() => fromEnd(page)).toBeGreaterThan(390)
  await page.waitForTimeout(300)
  const before = await inView(page)
  await page.getByText('通讯录', { exact: true }).click()
  await messages(page).waitFor({ state: 'detached' })
  await page.getByText('消息', { exact: true }).first().click()
  await messages(page).waitFor()
  await expect.poll(() => inView(page)).toEqual(before)
  await page.keyboard.type('ok ')
  expect(await input(page).innerText()).toBe('ok ')
  await input(page).fill('')
})

interface Said {
  id: number
  read_status: number
}
const history = async (group_id: number, page = 1) =>
  (await phone.get<{ list: Said[] }>('desktop/mit.chat/getMessageList', { page, group_id })).list

/** Opens the long chat at a message, as the search does. */
async function jumpBack(pages: number) {
  const group_id = groups[LONG]!
  // The tenth message of that page of the history. Pages count back from the newest message, so a
  // higher number lies further in the past.
  const { id } = (await history(group_id, pages))[9]!
  const query = new URLSearchParams({ scrollToMessageId: String(id), group_id: String(group_id) })
  await page.evaluate((address) => (location.hash = address), `#/home/message?${query}`)
  const place = async () => (await inView(page)).find((one) => one.id === id)?.top
  // first is the position at which the message was first seen in view. Until then place gives
  // undefined, which until takes for not yet.
  return { place, first: await until('the message', place) }
}

it.each([3, 50])('leads to a message %i pages back, and shows each message once', async (pages) => {
  const { place, first } = await jumpBack(pages)
  // What lies around it is loaded meanwhile.
  await page.waitForTimeout(1000)
  expect(await place()).toBe(first)
  const shown = (await inView(page)).map((one) => one.id)
  // The set drops repeats and the sort puts the ids in ascending order, so both [7, 8, 8] and [8,
  // 7] on the page would fail.
  expect(shown).toEqual([...new Set(shown)].sort((a, b) => a - b))
})

it('tells of what comes while somebody looks at old messages, and takes it for read when he goes there', async () => {
  const group_id = groups[LONG]!
  await jumpBack(40)
  for (const content of ['有人在吗？', '急', '算了'])
    await phone.post('desktop/mit.chat/send', { group_id, type: 1, content })
  const news = messages(page).getByRole('button', { name: '3条新消息' })
  await news.waitFor()
  await session(page, LONG).getByLabel('3条未读').waitFor()
  await client.screenshot(page, 'reading-old-messages')
  // The marks of the three newest messages as the sender's phone gets them: 0 before the head has
  // gone there, 1 afterwards.
  const marks = async () => (await history(group_id)).slice(0, 3).map((one) => one.read_status)
  expect(await marks()).toEqual([0, 0, 0])

  await news.click()
  await messages(page).getByText('算了', { exact: true }).waitFor()
  await expect.poll(marks).toEqual([1, 1, 1])
  await expect
    .poll(() =>
      session(page, LONG)
        .getByLabel(/条未读/)
        .count(),
    )
    .toBe(0)
})

it('reads only what the person has before his eyes', async () => {
  // Asks the service as the same person on another device, so the count doesn't depend on what the
  // page shows.
  const unread = async () => {
    const { data } = await (
      await service.phone(people.head)
    ).get<{
      data: { name: string; notices: number }[]
    }>('desktop/mit.chat/sessions')
    return data.find((one) => one.name === GROUP)!.notices
  }
  const turnTo = (here: boolean) =>
    page.evaluate((here) => {
      // The answer to hasFocus and the event change together, so the page learns the same whether
      // it asks or listens.
      document.hasFocus = () => here
      dispatchEvent(new Event(here ? 'focus' : 'blur'))
    }, here)
  await session(page, GROUP).click()
  await expect.poll(unread).toBe(0)
  // Another program has the keyboard, and may cover the window.
  await turnTo(false)
  await say('看到了吗？')
  await messages(page).getByText('看到了吗？').waitFor()
  // Leaves time for a wrong mark to arrive; a check made at once could pass too early.
  await page.waitForTimeout(1500)
  expect(await unread()).toBe(1)
  await turnTo(true)
  await expect.poll(unread).toBe(0)

  // The arrow keys pass over chats; only Enter opens one.
  const opened = () =>
    page.getByRole('option').evaluateAll((rows) => rows.findIndex((row) => row.ariaSelected === 'true'))
  const from = await opened()
  const list = page.getByRole('listbox', { name: '会话' })
  await list.focus()
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp']) await page.keyboard.press(key)
  expect(await opened()).toBe(from)
  // The key for menus asks for that of the marked one, which stays marked.
  await list.evaluate((one) => one.dispatchEvent(new MouseEvent('contextmenu')))
  await page.getByRole('menuitem', { name: '置顶会话' }).waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Enter')
  // Three steps down and one up lead to the second row below the chat that was open.
  await expect.poll(opened).toBe(from + 2)
})

it('says when a chat could not be loaded, and loads it when the service is back', async () => {
  await service.stop()
  await session(page, '松涛智能全员群').click()
  await messages(page).getByText('网络连接失败').waitFor()
  await messages(page).getByRole('button', { name: '重试' }).waitFor()
  await service.start()
  // 重试 is not clicked: the chat has to load by itself once the service is back.
  await messages(page).locator('[data-message]').first().waitFor()
  // The stopped service was bound to leave errors behind, so they are dropped here.
  client.errors.length = 0
})
