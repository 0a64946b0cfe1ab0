import type { HostBridge } from '@bridge'
import Database from 'better-sqlite3'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { session } from './chat.ts'
import { cleanUp, people, Service, until } from './client.ts'
import { inTurns } from './in-turns.ts'
import { PATIENCE_MS } from './process.ts'
import { scrolling } from './work.ts'

/** A conversation of which this machine knows 100,000 messages, beside one of 100. */

const LONG = '历史消息'
const OTHER = '新版客户端'

declare const hostBridge: HostBridge
type Bubble = HTMLElement & { message: { id: number } }

/** A client that knows the whole conversation already. */
async function clientWith(messages: number): Promise<Page> {
  const service = await Service.start('--messages', String(messages))
  const client = await service.client()
  const page = await client.signIn(people.head)
  await session(page, LONG).waitFor()
  await until('the local database', () =>
    page.evaluate(async () => {
      const { data } = (await hostBridge.messages.invoke('database.statistics')) as Record<'data', object>
      return (data as { chatSessions: number }).chatSessions > 0
    }),
  )

  const users = join(client.folder, 'data/database/users')
  const [account] = readdirSync(users)
  const store = new Database(join(users, account!, 'local-data.db'))
  store.prepare('ATTACH ? AS service').run(join(service.folder, 'service.db'))
  store
    .prepare(
      `INSERT INTO main.chat_messages (id, group_id, uid, time, read_status, isMe, data)
       SELECT message_id, group_id, uid, time, 1, uid = ?, json_object('content', content)
       FROM service.chat_messages JOIN service.chat_groups USING (group_id) WHERE name = ?`,
    )
    .run(account, LONG)
  // All of it is on the disk before anything is measured.
  store.pragma('wal_checkpoint(TRUNCATE)')
  store.close()
  return page
}

/** From the click until the newest messages are drawn. */
async function open(page: Page): Promise<number> {
  await session(page, OTHER).click()
  await page.locator('.messages .settled').getByText('新版客户端周会纪要.txt').waitFor()
  const confirmed = page.waitForResponse('**/getMessageList**')
  const row = await session(page, LONG).elementHandle()
  const ms = await page.evaluate(
    (row) =>
      new Promise<number>((done) =>
        requestAnimationFrame(() => {
          const start = performance.now()
          const look = () => {
            const drawn = document.querySelector('.messages .settled [data-message]')
            if (drawn) setTimeout(() => done(performance.now() - start))
            else requestAnimationFrame(look)
          }
          ;(row as HTMLElement).click()
          requestAnimationFrame(look)
        }),
      ),
    row,
  )
  await confirmed
  return ms
}

/** Older messages are asked for when fewer windows than this stand above what is read. */
const AHEAD = 3

/**
 * Reads on until a window full of older messages has come. The answer is how far a message moves on the screen by
 * itself; Infinity, when it is gone.
 */
const move = (page: Page) =>
  page.evaluate(
    async ([ahead, patience]) => {
      const end = performance.now() + patience!
      const list = document.querySelector('.messages .list')!
      const windows = (count: number) => Math.round(count * list.clientHeight)
      const bubbles = () => [...list.querySelectorAll<Bubble>('[data-message]')]
      const placeOf = (bubble?: Element) => bubble?.getBoundingClientRect().top ?? Infinity
      async function frame() {
        await new Promise(requestAnimationFrame)
        if (performance.now() > end) throw new Error('No older messages came')
      }

      // All that was asked for on the way is there when the list has stood still for a while.
      const start = windows(ahead! + 0.1)
      for (let still = 0; still < 30; still++) {
        if (Math.abs(list.scrollTop - start) > 1) {
          list.scrollTop = start
          still = 0
        }
        await frame()
      }

      let furthest = 0
      /** Goes up a little, and watches the message in the middle. */
      async function step() {
        const middle = placeOf(list) + list.clientHeight / 2
        const { message } = bubbles().find((bubble) => placeOf(bubble) > middle)!
        const seen = () => placeOf(bubbles().find((bubble) => bubble.message.id === message.id))
        list.scrollTop -= windows(0.2)
        const place = seen()
        for (let frames = 0; frames < 10; frames++) {
          await frame()
          furthest = Math.max(furthest, Math.abs(seen() - place))
        }
      }
      // What the store is sure of may be a few messages only: the rest comes when he has read on.
      const height = list.scrollHeight
      while (list.scrollHeight < height + list.clientHeight) await step()
      await step()
      return furthest
    },
    [AHEAD, PATIENCE_MS],
  )

export default async function measure() {
  const [large, small] = await Promise.all([100_000, 100].map(clientWith))
  const opening = await inTurns(31, {
    '100,000 messages': async () => ({ 'opening, ms': await open(large!) }),
    '100 messages': async () => ({ 'opening, ms': await open(small!) }),
  })

  let furthest = 0
  async function read(page: Page) {
    await open(page)
    const { perFrame, longest } = await scrolling(page, '.messages', 4000)
    if (page === large) furthest = Math.max(furthest, await move(page))
    return {
      'work for a frame while scrolling, ms': perFrame,
      'longest task while scrolling, ms': longest,
      'elements on the page': await page.locator('*').count(),
    }
  }
  const reading = await inTurns(7, {
    '100,000 messages': () => read(large!),
    '100 messages': () => read(small!),
  })
  await cleanUp()
  return [
    ...opening,
    ...reading,
    { what: 'furthest move when older ones came, px', '100,000 messages': furthest },
  ]
}
