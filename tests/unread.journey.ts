import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { messages, session, write } from './chat.ts'
import { type Client, people, type Phone, Service } from './client.ts'
import { beforeJourneys } from './shared.ts'

/** List, navigation, tray and service count the same, whatever is written, recalled, missed and read. */

const GROUP = '新版客户端'

interface Listed {
  name: string
  group_id: number
  notices: number
  notice_status: number
}
interface Seat {
  client: Client
  page: Page
  /** The person's own, by which he hears what the service counts. */
  phone: Phone
}

/** 陈思雨 and 王子轩, each at a client; 林晓峰 is on the way with his phone. */
let seats: Seat[] = []
let lin: Phone
beforeJourneys(async () => {
  const service = await Service.start()
  lin = await service.phone(people.head)
  seats = await Promise.all(
    [people.employee, people.colleague].map(async (mobile) => {
      const client = await service.client()
      const page = await client.signIn(mobile)
      return { client, page, phone: await service.phone(mobile) }
    }),
  )
})

const sessionsOf = async (phone: Phone) =>
  (await phone.get<{ data: Listed[] }>('desktop/mit.chat/sessions')).data
const numberIn = (text: string | null | undefined) => Number(/\d+/.exec(text ?? '')?.[0] ?? 0)

/** What is unread in the group, and in all, as each place says it. */
async function counted({ client, page, phone }: Seat) {
  const all = await sessionsOf(phone)
  const badge = session(page, GROUP).getByLabel(/条未读/)
  const entry = (await client.window('unread')).getByRole('button', { name: GROUP }).locator('b')
  return {
    service: all.find((one) => one.name === GROUP)!.notices,
    list: (await badge.count()) ? numberIn(await badge.textContent()) : 0,
    tray: (await entry.count()) ? numberIn(await entry.textContent()) : 0,
    all: all.reduce((sum, one) => sum + (one.notice_status ? one.notices : 0), 0),
    navigation: numberIn(await page.getByRole('button', { name: '消息' }).innerText()),
  }
}
async function agree(seat: Seat, unread: number) {
  await expect
    .poll(
      async () => {
        const { service, list, tray, all, navigation } = await counted(seat)
        return { service, list, tray, navigation: navigation - all }
      },
      { timeout: 15_000 },
    )
    .toEqual({ service: unread, list: unread, tray: unread, navigation: 0 })
}

it('counts the same everywhere, while people write, recall, lose the network and come back', async () => {
  const [hers, his] = seats as [Seat, Seat]
  const { group_id, notices: before } = (await sessionsOf(his.phone)).find((one) => one.name === GROUP)!
  const say = (content: string, call_uids = '') =>
    lin.post<{ id: number }>('desktop/mit.chat/send', { group_id, type: 1, content, call_uids })
  const recall = ({ id }: { id: number }) => lin.post('desktop/mit.chat/setRevoke', { id })

  // He reads what she writes to him, while others write in the group.
  await session(his.page, '陈思雨').click()
  await session(hers.page, '王子轩').click()
  const sent = [await say('一'), await say('二'), await say('三')]
  await write(hers.page, '在看吗？')
  await messages(his.page).getByText('在看吗？').waitFor()
  await agree(his, before + 3)

  await recall(sent[0]!)
  await recall(sent[1]!)
  await agree(his, before + 1)

  // One more comes while the list is being loaded.
  await his.page.context().setOffline(true)
  await recall(sent[2]!)
  for (let at = 1; at <= 12; at++) await say(`第${at}条`)
  await his.page.route(
    '**/mit.chat/sessions',
    async (route) => {
      const answer = await route.fetch()
      await say('刚才的')
      await his.page.waitForTimeout(300)
      await route.fulfill({ response: answer })
    },
    { times: 1 },
  )
  await his.page.context().setOffline(false)
  await agree(his, before + 13)
  await agree(hers, (await sessionsOf(hers.phone)).find((one) => one.name === GROUP)!.notices)

  // On the phone he reads it, and the client knows.
  await his.phone.post('desktop/mit.chat/setRead', { group_id, ids: '' })
  await agree(his, 0)
  await say('还有一件事')
  await agree(his, 1)
  await session(his.page, GROUP).click()
  await agree(his, 0)
  // The way to the service was gone, and the pages said so.
  for (const { client } of seats) client.errors.length = 0
})
