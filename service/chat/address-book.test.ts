/*
 * Runs the address book, phrases, favourite stickers and greetings through the requests that a
 * client sends; each test opens a house of its own. house.as() gives the persons, whose get and
 * post answer with a code and data, while house.people and the clock change what is not asked for
 * by request. Inside a test the steps build on one another: a friend is applied for before anybody
 * decides, and staff and dates are set before the day's session list is read. Only the test of
 * cardsFor() works without requests.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'
import { cardsFor, together } from './greetings.ts'

type Fields = Record<string, unknown>

it('makes friends of people from different companies, who may talk from then on', async () => {
  const house = openTestHouse()
  const [chen, artist] = [house.as(3), house.as(42)]
  const ask = (who: TestPerson, call: string, input: Fields) =>
    who.post(`/index.php/desktop/mit.chat_user/${call}`, input)
  // Hands back the data alone without looking at the code, so a refusal shows up only as missing
  // fields in what is expected.
  const read = async (who: TestPerson, call: string, input?: Fields) =>
    (await who.get(`/index.php/desktop/mit.chat_${call}`, input)).data as Fields

  expect(await read(chen, 'user/search_account', { keyword: '13800000042' })).toMatchObject({
    uid: artist.staff_account_id,
    name: '江疏影',
    post_name: '插画师',
  })
  // The two share no company and aren't friends yet, so get_user_info masks the four digits after
  // the first three: 13800000042 becomes 138****0042.
  expect(await read(chen, 'user/get_user_info', { uid: artist.staff_account_id })).toMatchObject({
    is_friend: 0,
    is_colleague: 0,
    mobile: '138****0042',
  })
  // The right to talk is checked before conversations.pair(), which inserts a missing
  // conversation, so this refusal leaves none behind.
  expect(
    (await chen.get('desktop/mit.chat_user/get_colleague_group_id', { uid: artist.staff_account_id })).code,
  ).toBe(422)

  await ask(chen, 'add_friend', { friend_uid: artist.staff_account_id, apply_msg: '想请教插画' })
  await ask(chen, 'add_friend', { friend_uid: artist.staff_account_id, apply_msg: '想请教几张插画' })
  expect(artist.pushed[0]).toMatchObject({ action: 'add_friend_apply', apply_info: { real_name: '陈思雨' } })
  const requests = (await read(artist, 'user/friend_add_flows')).data as Fields[]
  // Applying twice leaves one request with the later wording: toMatchObject on an array compares
  // its length, too.
  expect(requests.filter((one) => one.type === 2)).toMatchObject([{ status: 0, des: '想请教几张插画' }])
  const { id } = requests[0]!
  // The order counts: whoever applied can't decide for the other, then the artist accepts, and
  // once that is decided another state is refused.
  expect((await ask(chen, 'deal_apply', { type: 1, id, state: 1 })).code).toBe(422)
  expect((await ask(artist, 'deal_apply', { type: 1, id, state: 1 })).code).toBe(200)
  expect((await ask(artist, 'deal_apply', { type: 1, id, state: 2 })).code).toBe(422)

  const friends = (await read(chen, 'books/getFriendList')).list as Fields[]
  const friend = friends.find((one) => one.uid === artist.staff_account_id)
  // The artist has no post in chen's company, so workOf() falls back to the company of the
  // artist's own account.
  expect(friend).toMatchObject({ real_name: '江疏影', des: '晴川文化传播有限公司 · 插画师' })
  // Sends into the same conversation each time, so a changed answer comes from the account or the
  // friendship.
  const send = () =>
    chen.post('desktop/mit.chat/send', { group_id: friend!.group_id, type: 1, content: '您好' })
  expect((await send()).code).toBe(200)
  house.people.cancelAccount(artist.staff_account_id)
  expect((await send()).msg).toBe('对方账号已注销，无法接收消息')
  house.people.changeAccount(artist.staff_account_id, { mobile: '13900000009' })
  // The artist ends the friendship and chen can't send any more: one side is enough.
  await ask(artist, 'del_friend', { friend_uid: chen.staff_account_id })
  expect((await send()).msg).toBe('对方还不是你的好友，无法发送消息')
})

it('tells what a colleague of two companies is in the one from which somebody looks', async () => {
  const house = openTestHouse()
  const [boss, founder, both] = [house.as(1), house.as(41), house.as(6)]
  // Each reader gets his own conversation with the same person, and its des depends on who reads.
  // The expected texts follow the rule of workOf(): the reader's company comes first if the other
  // one has a post there.
  const work = async (reader: TestPerson) => {
    const talk = await reader.get('desktop/mit.chat_user/get_colleague_group_id', {
      uid: both.staff_account_id,
    })
    const { group_id } = talk.data as Fields
    return ((await reader.get('desktop/mit.chat/detail', { group_id })).data as Fields).des
  }
  expect(await work(boss)).toBe('松涛智能科技有限公司 · 产品顾问')
  expect(await work(founder)).toBe('晴川文化传播有限公司 · 创意总监')
})

it('pages friends and groups, and counts what waits', async () => {
  const house = openTestHouse()
  const boss = house.as(1)
  const stats = async (call: string) => (await boss.get(`/desktop/mit.chat_user/${call}`)).data
  expect(await stats('get_friend_stats')).toEqual({ friend_num: 1, wai_deal_apply_num: 1 })
  expect(house.badges.of(boss).book_num).toBe(1)
  const uids = [house.as(2), house.as(3)].map((one) => one.staff_account_id).join()
  // These are 25 groups, numbered 10 to 34; with the one that the boss owned before, they make the
  // 26 counted below.
  for (let i = 10; i < 35; i++) await boss.post('desktop/mit.chat_group/create', { name: `项目${i}`, uids })
  expect(await stats('get_group_stats')).toMatchObject({ my_create_num: 26, wait_deal_num: 0 })
  const page = async (page: number) =>
    (await boss.get('desktop/mit.chat_books/getGroupList', { page, limit: 20, type: 'make' })).data
  // The newest group comes first, so the last one created leads page 1; its three users are the
  // boss and the two in `uids`. With 26 groups and a limit of 20, page 2 keeps 6.
  expect(await page(1)).toMatchObject({ total: 26, list: { length: 20, 0: { name: '项目34', users: 3 } } })
  expect(await page(2)).toMatchObject({ list: { length: 6 } })
})

it('keeps phrases and favourite stickers for each person', async () => {
  const house = openTestHouse()
  const [chen, wang] = [house.as(3), house.as(4)]
  const phrases = async (who: TestPerson) =>
    ((await who.get('desktop/mit.chat_reply_word/list')).data as { list: Fields[] }).list
  await chen.post('desktop/mit.chat_reply_word/add', { content: '马上到' })
  // A new phrase stands at the end of the list, so this is the one just added.
  const { id } = (await phrases(chen)).at(-1)!
  expect((await wang.post('desktop/mit.chat_reply_word/save', { id, content: '不来' })).code).toBe(422)
  expect((await wang.post('desktop/mit.chat_reply_word/delete', { id })).code).toBe(422)
  await chen.post('desktop/mit.chat_reply_word/save', { id, content: '五分钟后到' })
  // The phrase is still there under its id and with chen's words, so neither of wang's refused
  // calls has touched it.
  expect((await phrases(chen)).at(-1)).toEqual({ id, content: '五分钟后到' })

  const bytes = Buffer.from('GIF89a')
  const { full_file_path } = house.files.keep(
    'files',
    { name: 'a.gif', type: 'image/gif', bytes },
    chen.staff_account_id,
  )
  const favourites = async (who: TestPerson) =>
    ((await who.get('desktop/mit.chat/getEmojiGroup')).data as { collect_emojis: Fields[] }).collect_emojis
  // The same address added twice must end as one favourite, which the empty `more` shows further
  // down.
  for (const emoji_url of [full_file_path, full_file_path])
    await chen.post('desktop/mit.chat/addEmojiCollect', { emoji_url })
  expect(
    (await chen.post('desktop/mit.chat/addEmojiCollect', { emoji_url: 'https://example.com/a.gif' })).code,
  ).toBe(422)
  const [mine, ...more] = await favourites(chen)
  expect([mine!.emoji_url, more, await favourites(wang)]).toEqual([full_file_path, [], []])
  // The id exists but belongs to chen, so wang is refused and the sticker stays until chen deletes
  // it.
  expect((await wang.post('desktop/mit.chat/delEmojiCollect', { emoji_id: mine!.emoji_id })).code).toBe(422)
  await chen.post('desktop/mit.chat/delEmojiCollect', { emoji_id: mine!.emoji_id })
  expect(await favourites(chen)).toEqual([])
})

it('greets people in the company group, once a day', async () => {
  const house = openTestHouse()
  const boss = house.as(1)
  // Born on 14 March.
  house.service.clock.set(Date.parse('2027-03-14T12:00:00Z'))
  const company = async (who = boss) =>
    ((await who.get('desktop/mit.chat/sessions')).data as { data: Fields[] }).data.find(
      (one) => one.group_type === 1,
    )!
  // Whoever has just been entered reads it too.
  const { depart_id } = house.people.staff(boss.staff_id)!
  const known = {
    real_name: '江晚晴',
    mobile: '13800000099',
    id_card_type: 4,
    depart_id,
    entry_time: '2020-05-06',
  }
  // The new colleague is entered before anybody reads the list: join() starts a member at the
  // group's last_seq, so a greeting posted earlier would lie outside that stay and not show in
  // des.
  await house.as(5).post('desktop/hr.Staff/add', known)
  for (const who of [boss, house.as(99)])
    expect(await company(who)).toMatchObject({ des: '祝刘浩然生日快乐！' })
  const { group_id, notices } = await company()
  // Reading again must not post a second card, which would raise the unread count.
  expect((await company()).notices).toBe(notices)

  const { list } = (await boss.get('desktop/mit.chat/getMessageList', { group_id })).data as {
    list: Fields[]
  }
  const { id } = list[0]!.module_info as Fields
  expect(list[0]).toMatchObject({ type: 6, module_info: { type: 1, ext_param: { birth_user: '刘浩然' } } })
  const wishes = (who: TestPerson) =>
    who.get('desktop/mit.chat_group/getBirthdayBlessingWords', { message_id: id })
  expect((await wishes(boss)).data).toMatchObject({ list: { length: 4 } })
  // Number 42 works in another company and isn't in this group, so knowing the message's id isn't
  // enough.
  expect((await wishes(house.as(42))).code).toBe(422)
})

it('knows what there is to celebrate', () => {
  const { people } = openTestHouse()
  const account = people.accountByMobile('13800000003')!
  const staff = people.staffOf(account.staff_account_id, 1001)!
  // The day is passed in, so the clock plays no part. Each pair is card type and years: 2026 less
  // the entry year 2019 gives 7, the entry day itself gives another type with 0, the same date in
  // 2018 gives no card, and a birthday card carries no years.
  const on = (day: string) =>
    cardsFor(day, staff, '1992-04-27', '松涛').map((card) => [card.type, card.ext_param.years])
  expect(on('2026-07-08')).toEqual([[3, 7]])
  expect(on('2019-07-08')).toEqual([[2, 0]])
  expect(on('2018-07-08')).toEqual([])
  expect(on('2026-04-27')).toEqual([[1, undefined]])
})

it('greets many at once with one card', async () => {
  const house = openTestHouse({ people: 300 })
  const boss = house.as(1)
  const day = '2026-04-01'
  // Everybody after the first forty gets one entry date, four years before `day`, so their
  // anniversaries all fall together. This has to stand before the session list is read on that
  // day.
  for (const { staff_id } of house.people.colleagues(1001).slice(40))
    house.people.changeStaff(staff_id, { entry_date: '2022-04-01' })
  house.to(day)
  const { data } = await boss.get('desktop/mit.chat/sessions')
  const { group_id } = (data as { data: Fields[] }).data.find((one) => one.group_type === 1)!
  const { list } = (await boss.get('desktop/mit.chat/getMessageList', { group_id })).data as {
    list: Fields[]
  }
  const cards = list.flatMap(({ module_info }) => (module_info ? [module_info as Fields] : []))
  expect(cards.length).toBeLessThan(8)
  // Records made by recorder() have an empty module_info where a message has no card; String()
  // lets endsWith run on a missing title.
  const shared = cards.find(({ title }) => String(title).endsWith('位同事今天入职周年'))!
  expect(shared.des).toContain('等')
  const wishes = await boss.get('desktop/mit.chat_group/getAnniversaryWishes', { message_id: shared.id })
  expect((wishes.data as { list: string[] }).list.join()).not.toContain('years')
  // These are at most three birthday cards: so few stay separate, and together() gives back an
  // equal list.
  const few = cards.filter((card) => card.type === 1).slice(0, 3) as unknown as Parameters<typeof together>[0]
  expect(together(few)).toEqual(few)
})
