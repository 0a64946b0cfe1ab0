/*
 * Tests chats from the outside: people call the routes, and the replies, lists and frames pushed
 * to their devices are compared. A new house is opened before each test and the shared people are
 * taken from it, so nothing carries over. The helpers open a conversation, send into it and read
 * it back, mostly with one person acting and another one looking. Tests about time move the clock
 * of the house instead of waiting. Where frames are counted, pushed is emptied first if earlier
 * steps could have filled it.
 */
import { beforeEach, expect, it } from 'vitest'
import { openTestHouse, type TestPerson, type TestHouse } from '../testing.ts'

type Fields = Record<string, unknown>

let house: TestHouse
let chen: TestPerson, wang: TestPerson, lin: TestPerson, stranger: TestPerson
beforeEach(() => {
  house = openTestHouse()
  ;[chen, wang, lin, stranger] = [house.as(3), house.as(4), house.as(2), house.as(42)]
})

/**
 * The cast hides that a refused call has null as its data, so tests of refusals look at code or
 * msg of the whole reply instead.
 */
const data = async (reply: Promise<{ data: unknown }>) => (await reply).data as Fields
const heard = (who: TestPerson, action: string) => who.pushed.filter((frame) => frame.action === action)
/** The conversation of two people, as the first one sees it. */
const pair = async (a: TestPerson, b: TestPerson) =>
  (await data(a.get('desktop/mit.chat_user/get_colleague_group_id', { uid: b.staff_account_id }))) as {
    group_id: number
    /**
     * The first person's own number for the conversation, while group_id is the same for both.
     */
    chat_id: number
  }
const group = async (owner: TestPerson, others: TestPerson[]) => {
  const uids = others.map((one) => one.staff_account_id).join()
  const made = await data(owner.post('desktop/mit.chat_group/create', { name: '周末爬山', uids }))
  // Drops whatever creating the group pushed, so that a test counts only frames it causes itself.
  // The arrays are emptied in place, as heard reads them from the person.
  for (const one of [owner, ...others]) one.pushed.length = 0
  return made.id as number
}
/**
 * The random request_id makes two calls two messages; with a fixed one the second would count as a
 * repeat. A test that wants this passes its own in more, which is spread last and so wins over the
 * defaults.
 */
const send = (who: TestPerson, group_id: number, more: Fields = {}) =>
  who.post('/index.php/desktop/mit.chat/send', {
    group_id,
    type: 1,
    content: '明天见',
    file_info: {},
    video_height: '',
    module_data: [],
    request_id: `${group_id}_${Math.random()}`,
    ...more,
  })
/**
 * The newest message comes first, which the tests rely on when they slice or destructure the list.
 */
const history = async (who: TestPerson, group_id: number, page = 1) =>
  (await data(who.get('desktop/mit.chat/getMessageList', { group_id, page }))) as {
    list: Fields[]
    /**
     * 0 while older messages follow, 1 on the last page and on those past it.
     */
    is_end: number
  }
/**
 * Gives undefined when the conversation isn't in that person's list, which is how tests see that
 * it is hidden.
 */
const session = async (who: TestPerson, group_id: number) =>
  ((await data(who.get('desktop/mit.chat/sessions'))).data as Fields[]).find(
    (one) => one.group_id === group_id,
  )

it('delivers a message to every member under the number of his own chat, and only once', async () => {
  const group_id = await group(chen, [wang, lin])
  const first = await send(chen, group_id, { request_id: 'a1' })
  // The same request_id with other content: the first message must come back unchanged, and the
  // new words are dropped.
  const again = await send(chen, group_id, { request_id: 'a1', content: '别的' })
  expect(again).toEqual(first)

  const frames = [chen, wang, lin].map((who) => heard(who, 'chat_msg').map((frame) => frame.msg as Fields))
  expect(frames.map((all) => all.length)).toEqual([1, 1, 1])
  const message = {
    group_id,
    uid: chen.staff_account_id,
    real_name: '陈思雨',
    content: '明天见',
    read_status: 0,
  }
  for (const [msg] of frames) expect(msg).toMatchObject(message)
  // One message, three chat numbers: each member gets it under his own.
  expect(new Set(frames.map(([msg]) => msg!.chat_id)).size).toBe(3)
  // Only the writer's frame names the request, so that his device can match it with what it sent.
  expect(frames.map(([msg]) => msg!.request_id)).toEqual(['a1', undefined, undefined])
  expect((await history(wang, group_id)).list.filter((one) => one.type === 1)).toHaveLength(1)
  expect(await session(wang, group_id)).toMatchObject({ des: '明天见', last_writer: '陈思雨' })
})

it('shows a chat of two in both lists once something is said, and again after it was deleted', async () => {
  const { group_id, chat_id } = await pair(lin, house.as(12))
  // Asking for the conversation gives it its numbers, but it stays out of the list until a message
  // is sent.
  expect(await session(lin, group_id)).toBeUndefined()
  await send(lin, group_id)
  expect(await session(house.as(12), group_id)).toMatchObject({
    name: '林晓峰',
    type: 1,
    notices: 1,
    des: '明天见',
  })

  await lin.post('desktop/mit.chat/deleteSession', { id: chat_id })
  expect(heard(lin, 'chat_setting')).toMatchObject([{ chat_setting: { type: 'delete_chat', id: chat_id } }])
  expect(await session(lin, group_id)).toBeUndefined()
  expect((await lin.get('desktop/mit.chat/simpleSession', { id: chat_id, open_active: 0 })).code).toBe(422)
  // This time the other one writes, which puts the chat back into the list with that message
  // unread.
  await send(house.as(12), group_id)
  expect(await session(lin, group_id)).toMatchObject({ notices: 1 })
})

it('tells writers and the reader’s other devices what was read', async () => {
  const { group_id } = await pair(chen, wang)
  // Clears what may be unread in this chat already, so that the three messages below give exactly
  // 3.
  await wang.post('desktop/mit.chat/setRead', { group_id, ids: '' })
  // A second device of wang's account with its own list of frames.
  const phone = house.signIn(4, 'phone')
  const ids: unknown[] = []
  for (let i = 0; i < 3; i++) ids.push((await data(send(chen, group_id))).id)
  expect(await session(wang, group_id)).toMatchObject({ notices: 3 })
  chen.pushed.length = 0

  // Two of three: the list on the phone must not show an empty count yet.
  await wang.post('desktop/mit.chat/setRead', { group_id, ids: ids.slice(0, 2).join() })
  expect(heard(chen, 'chat_msg_read')).toMatchObject([{ msg: { group_id, ids: ids.slice(0, 2) } }])
  expect(await session(wang, group_id)).toMatchObject({ notices: 1 })
  expect(heard(phone, 'chat_msg_my_read')).toEqual([])
  // Newest first: the third message is still unread, the two before it are read.
  expect((await history(chen, group_id)).list.map((one) => one.read_status).slice(0, 3)).toEqual([0, 1, 1])

  await wang.post('desktop/mit.chat/setRead', { group_id, ids: '' })
  expect(heard(phone, 'chat_msg_my_read')).toMatchObject([{ msg: { group_id } }])
  // Index 1 is the second frame since the list was emptied, and it names only the third message,
  // not the two reported before.
  expect(heard(chen, 'chat_msg_read')[1]).toMatchObject({ msg: { ids: ids.slice(2) } })
})

it('takes a message for read once one member of the group has read it', async () => {
  const group_id = await group(chen, [wang, lin])
  const { id } = await data(send(chen, group_id))
  await wang.post('desktop/mit.chat/setRead', { group_id, ids: [id] })
  await lin.post('desktop/mit.chat/setRead', { group_id, ids: [id] })
  // The second reader changes nothing for the writer, so no second frame goes out.
  expect(heard(chen, 'chat_msg_read')).toHaveLength(1)
  // Who comes later has read nothing of what was said before him.
  const late = await data(send(chen, group_id))
  await chen.post('desktop/mit.chat_group/addGroupMember', { group_id, uids: house.as(12).staff_account_id })
  await house.as(12).post('desktop/mit.chat/setRead', { group_id, ids: '' })
  expect((await history(chen, group_id)).list.find((one) => one.id === late.id)).toMatchObject({
    read_status: 0,
  })
})

it('recalls a message for its writer within two minutes, and leaves a tip in its place', async () => {
  const { group_id } = await pair(chen, wang)
  const { id, revoke_expire_time } = await data(send(chen, group_id, { content: '说错了' }))
  // Quotes the message before it is recalled, so that the test can see the quote lose its text as
  // well.
  await send(wang, group_id, { content: '什么？', quote_id: id })
  expect((await wang.post('desktop/mit.chat/setRevoke', { id })).msg).toBe('只能撤回自己的消息')
  expect((await stranger.post('desktop/mit.chat/setRevoke', { id })).code).toBe(422)

  expect(revoke_expire_time).toBe(house.service.clock.seconds() + 120)
  // Exactly 120 seconds later recalling still works; 121 seconds, tried at the end, is too late.
  // Both edges matter when the comparison is touched.
  house.service.clock.advance(120_000)
  expect((await chen.post('desktop/mit.chat/setRevoke', { id })).code).toBe(200)
  const [frame] = heard(wang, 'chat_msg_revoke')
  expect(frame).toMatchObject({ other: { id, group_id, nickname: '陈思雨', isMe: 0 } })

  // The answer is newer and so comes first. The tip stands below it, where the recalled message
  // was, and not at the top as a new message would.
  const [answer, tip] = (await history(wang, group_id)).list
  const { revoke_tips_msg_id } = frame!.other as Fields
  expect(tip).toMatchObject({ id: revoke_tips_msg_id, type: 0, content: '"陈思雨"撤回了一条消息' })
  expect(answer).toMatchObject({ content: '什么？', quote_info: { content: '该消息已撤回' } })
  // Searches the whole reply as text, so the words would be found in a quote or any other field
  // too.
  for (const who of [chen, wang]) expect(JSON.stringify(await history(who, group_id))).not.toContain('说错了')
  const late = await data(send(chen, group_id))
  house.service.clock.advance(121_000)
  expect((await chen.post('desktop/mit.chat/setRevoke', { id: late.id })).code).toBe(422)
})

it('keeps out who is not a member', async () => {
  const group_id = await group(chen, [wang, lin])
  await send(chen, group_id, { content: '预算不超过两万' })
  // The group_id is added in the loop. A new route that takes one belongs in this list, with input
  // good enough that only the missing membership can refuse it.
  const calls: [method: 'get' | 'post', call: string, input?: Fields][] = [
    ['get', 'mit.chat/getMessageList'],
    ['get', 'mit.chat/detail'],
    ['get', 'mit.chat/getGroupMessageRecord', { keyword: '预算' }],
    ['get', 'mit.chat_group/getGroupMemberList'],
    ['post', 'mit.chat/send', { type: 1, content: '我来了' }],
    ['post', 'mit.chat/setRead', { ids: '' }],
    ['post', 'mit.chat_group/setGroupName', { name: '我的群' }],
    ['post', 'mit.chat_group/setGroupNickName', { nickname: '小张' }],
    ['post', 'mit.chat_group/addGroupMember', { uids: stranger.staff_account_id }],
    ['post', 'mit.chat_group/deleteGroupMember', { uids: wang.staff_account_id }],
    ['post', 'mit.chat_group/editGroupAdmin', { admin_uid: stranger.staff_account_id }],
    ['post', 'mit.chat_group/dissolve'],
    ['post', 'mit.chat_group/sendGroupCard', { to_uids: '20001' }],
    ['get', 'mit.chat_group/apply_flows'],
  ]
  // The name of the call is handed to expect, so that a failure tells which route let the stranger
  // in.
  for (const [method, call, input] of calls)
    expect(await stranger[method](`desktop/${call}`, { group_id, ...input }), call).toMatchObject({
      code: 422,
      data: null,
    })
  // A chat number of chen's own. Routes that take it instead of a group_id have to refuse the
  // stranger as well.
  const { chat_id } = heard(chen, 'chat_msg')[0]!.msg as Fields
  expect((await stranger.get('desktop/mit.chat/simpleSession', { id: chat_id, open_active: 1 })).code).toBe(
    422,
  )
  expect((await stranger.post('desktop/mit.chat/deleteSession', { id: chat_id })).code).toBe(422)
  // Nor do lists, quoting and searching show what was said before one came, or came back.
  const newcomer = house.as(12)
  const member = { group_id, uids: newcomer.staff_account_id }
  const records = { group_id, page: 1, type: 'txt', keyword: '预算' }
  // In the first round he is new, in the second he comes back. Both times the budget is mentioned
  // while he is outside, so a quote of it stays empty, and neither history nor search shows it.
  for (let comes = 0; comes < 2; comes++) {
    const { id: quote_id } = await data(send(chen, group_id, { content: '预算改为三万' }))
    await chen.post('desktop/mit.chat_group/addGroupMember', member)
    expect(await data(send(newcomer, group_id, { quote_id }))).toMatchObject({ quote_info: {} })
    expect(JSON.stringify(await history(newcomer, group_id))).not.toContain('预算')
    expect(await data(newcomer.get('desktop/mit.chat/getGroupMessageRecord', records))).toMatchObject({
      list: [],
    })
    await chen.post('desktop/mit.chat_group/deleteGroupMember', member)
  }
  // The last round ended with his removal. He still gets an answer here, unlike the stranger, but
  // without the list of members.
  expect(await data(newcomer.get('desktop/mit.chat/detail', { group_id }))).toMatchObject({ user_list: [] })
})

it('lets nothing travel with a message but what belongs to it', async () => {
  const { group_id } = await pair(chen, wang)
  const bytes = Buffer.from('png')
  const stored = house.files.keep(
    'files',
    { name: '合同.png', type: 'image/png', bytes },
    chen.staff_account_id,
  )
  // The name carries folders, the size is wrong and two fields don't belong. What arrives has the
  // bare name and the size of the stored bytes, 3.
  const file_info = {
    name: 'C:\\Users\\chen\\合同.png',
    path: stored.full_file_path,
    ext: 'png',
    size: 1,
    local_file_info: '/etc/passwd',
    onclick: 'x',
  }
  // Sends file_info as JSON text, the other form the route takes, and a name and uid that must not
  // replace the sender's own.
  await send(chen, group_id, {
    type: 2,
    file_info: JSON.stringify(file_info),
    real_name: '<b>财务</b>',
    uid: 1,
  })
  const [picture] = (await history(wang, group_id)).list
  expect(picture).toMatchObject({ real_name: '陈思雨', uid: chen.staff_account_id, content: '' })
  // Compares with toEqual, since toMatchObject would let additional fields such as local_file_info
  // pass unnoticed.
  expect(picture!.file_info).toEqual({ name: '合同.png', path: stored.full_file_path, ext: 'png', size: 3 })

  // None of these paths is in the storage, so each is refused before a message is made.
  for (const path of ['/etc/passwd', 'local:///etc/passwd', 'https://example.com/a.png', ''])
    expect((await send(chen, group_id, { type: 3, file_info: { name: 'a.png', path } })).code, path).toBe(422)
  // Types that nobody may send, among them 0, which tips have; then text that is blank once
  // trimmed, and text one character over the limit of 5000.
  for (const more of [
    { type: 6 },
    { type: 0 },
    { type: 99 },
    { content: ' \n' },
    { content: '长'.repeat(5001) },
  ])
    expect((await send(chen, group_id, more)).code).toBe(422)
  // Text stays text, to the letter.
  const text = 'a<b && c>d <img src=x onerror=alert(1)>'
  expect(await data(send(chen, group_id, { content: text }))).toMatchObject({ content: text })
})

it('counts mentions; only the owner calls everybody', async () => {
  const group_id = await group(chen, [wang, lin])
  const call = (who: TestPerson, call_uids: string) => data(send(who, group_id, { call_uids }))
  // wang isn't the owner, so his 0 is dropped; the stranger isn't a member, so he is dropped too.
  // Only lin is left.
  expect(await call(wang, `0,${lin.staff_account_id},${stranger.staff_account_id}`)).toMatchObject({
    call_uids: String(lin.staff_account_id),
  })
  await call(chen, '0')
  // lin was called twice, once by number and once with everybody. wang doesn't count his own
  // message, so he has just the second one.
  expect(await session(lin, group_id)).toMatchObject({ notices: 2, notice_call_num: 2 })
  expect(await session(wang, group_id)).toMatchObject({ notices: 1, notice_call_num: 1 })
  await lin.post('desktop/mit.chat/setRead', { group_id, ids: '' })
  expect(await session(lin, group_id)).toMatchObject({ notices: 0, notice_call_num: 0 })
})

it('gives the history in pages, and searches it by kind, word and day', async () => {
  const { group_id } = await pair(chen, house.as(13))
  // Messages 10, 20, 30 and 40 mention 100%, which makes the four hits below. The clock moves on a
  // day before message 44, so 44 and 45 fall on the new day.
  for (let i = 1; i <= 45; i++) {
    if (i === 44) house.service.clock.advance(24 * 3600_000)
    await send(chen, group_id, { content: i % 10 ? `第${i}条` : `进度 100% 第${i}条` })
  }
  const pages = await Promise.all([1, 2, 3].map((page) => history(chen, group_id, page)))
  expect(pages.map((one) => [one.list.length, one.is_end])).toEqual([
    [20, 0],
    [20, 0],
    [5, 1],
  ])
  // The last of 45 entries over the three pages is the oldest message.
  expect(pages.flatMap((one) => one.list.map((message) => message.content))[44]).toBe('第1条')

  const search = async (query: Fields) =>
    (await data(
      chen.get('desktop/mit.chat/getGroupMessageRecord', { group_id, page: 1, type: 'txt', ...query }),
    )) as {
      list: Fields[]
      is_end: number
    }
  expect(await search({ keyword: '100%' })).toMatchObject({ is_end: 1, list: { length: 4 } })
  // Said on the new day as well, which brings that day to three messages. The search writes the A
  // small and must find it all the same.
  await send(chen, group_id, { content: 'A座 Φ20 钢管' })
  expect((await search({ keyword: 'a座 Φ20' })).list).toHaveLength(1)
  expect(await search({})).toMatchObject({ is_end: 0, list: { length: 20 } })
  expect((await search({ time_type: 'cur_day' })).list).toHaveLength(3)
  // Cuts the date out of the time and drops the dashes, as time_limit wants it: 2024-05-06 becomes
  // 20240506. The same day at both ends covers that whole day.
  const day = String((await search({})).list[0]!.time)
    .slice(0, 10)
    .replaceAll('-', '')
  expect((await search({ time_limit: `${day}-${day}` })).list).toHaveLength(3)
  expect((await search({ type: 'file' })).list).toHaveLength(0)
})

/**
 * Leaves out tips, whose number depends on how somebody came and went, so that only what people
 * wrote is compared.
 */
const texts = async (who: TestPerson, group_id: number) =>
  (await history(who, group_id)).list.filter((one) => one.type === 1).map((one) => one.content)
const move = (who: TestPerson, depart_id: number) => house.people.changeStaff(who.staff_id, { depart_id })

const ofDepartment = async () =>
  ((await data(lin.get('desktop/mit.chat/sessions'))).data as Fields[]).find((one) => one.group_type === 2)!
    .group_id as number

// Each row tells how to find the group, how wang gets out of it and how he gets back. The same
// steps then run for both, since either way must leave him with the same messages.
it.each<
  [string, () => Promise<number>, goes: (group_id: number) => unknown, comes: (group_id: number) => unknown]
>([
  [
    'is taken out of a group by mistake',
    () => group(lin, [wang, chen]),
    (group_id) =>
      lin.post('desktop/mit.chat_group/deleteGroupMember', { group_id, uids: wang.staff_account_id }),
    (group_id) =>
      lin.post('desktop/mit.chat_group/addGroupMember', { group_id, uids: wang.staff_account_id }),
  ],
  [
    'is moved to another department',
    ofDepartment,
    () => move(wang, house.people.staff(house.as(20).staff_id)!.depart_id),
    () => move(wang, house.people.staff(chen.staff_id)!.depart_id),
  ],
])('gives back what he had to somebody who %s', async (_, find, goes, comes) => {
  const group_id = await find()
  const before = (await texts(wang, group_id)).length
  // Before he goes there is one message of his own, one he has read and one he hasn't. Each must
  // be there when he is back.
  const { id } = await data(send(wang, group_id, { content: '我写的' }))
  await send(chen, group_id, { content: '你读过的' })
  await wang.post('desktop/mit.chat/setRead', { group_id, ids: '' })
  await send(chen, group_id, { content: '你没读的' })
  wang.pushed.length = 0
  await goes(group_id)
  // His open window finds out at once.
  expect(wang.pushed).not.toEqual([])
  // The chat stays in his list, marked as no longer his, with the one message he hadn't read.
  expect(await session(wang, group_id)).toMatchObject({ current_member_state: 0, notices: 1 })
  const between = await data(send(chen, group_id, { content: '背后说的' }))
  await comes(group_id)
  const { id: chat_id } = (await session(wang, group_id))!
  // Coming back sets his count to 0, although he never opened the unread message.
  expect(await session(wang, group_id)).toMatchObject({ current_member_state: 1, notices: 0 })
  // He may take it out of his list before anything else is said.
  await wang.post('desktop/mit.chat/deleteSession', { id: chat_id })
  await send(chen, group_id, { content: '欢迎回来' })

  expect((await texts(wang, group_id)).slice(0, 4)).toEqual(['欢迎回来', '你没读的', '你读过的', '我写的'])
  // A page holds 20, so beside the four new texts at most 16 earlier ones fit: 3 before give 7, 30
  // before give 20.
  expect((await texts(wang, group_id)).length).toBe(Math.min(before, 16) + 4)
  expect(await session(wang, group_id)).toMatchObject({ notices: 1 })
  const found = await data(
    wang.get('desktop/mit.chat/getGroupMessageRecord', {
      group_id,
      page: 1,
      type: 'txt',
      keyword: '的',
    }),
  )
  expect(JSON.stringify(found.list)).toContain('我写的')
  expect(JSON.stringify(found.list)).not.toContain('背后说的')
  // He may quote what he wrote before he went; a quote of what was said in his absence comes out
  // empty.
  for (const [quote_id, quote_info] of [
    [id, { content: '我写的' }],
    [between.id, {}],
  ])
    expect((await data(send(wang, group_id, { quote_id }))).quote_info).toMatchObject(quote_info as Fields)

  // What he never saw he hasn't read.
  await wang.post('desktop/mit.chat/setRead', { group_id, ids: '' })
  const marks = (await history(chen, group_id)).list
    .filter((one) => one.type === 1 && one.uid === chen.staff_account_id)
    .slice(0, 4)
    .map((one) => [one.content, one.read_status])
  // Reading all of it now marks his earlier unread message too, but not the one from his absence,
  // which lies between two that are read.
  expect(marks).toEqual([
    ['欢迎回来', 1],
    ['背后说的', 0],
    ['你没读的', 1],
    ['你读过的', 1],
  ])
})

it('gives pages of what somebody sees, whichever times he was there', async () => {
  const group_id = await group(lin, [wang, chen])
  const member = { group_id, uids: wang.staff_account_id }
  // Three stays of 15 messages, each followed by one said while he is out. He should see 45 texts
  // and none of the three.
  for (let stay = 1; stay <= 3; stay++) {
    for (let i = 1; i <= 15; i++) await send(chen, group_id, { content: `${stay}-${i}` })
    await lin.post('desktop/mit.chat_group/deleteGroupMember', member)
    await send(chen, group_id, { content: '背后说的' })
    await lin.post('desktop/mit.chat_group/addGroupMember', member)
  }
  const pages = await Promise.all([1, 2, 3, 4].map((page) => history(wang, group_id, page)))
  const said = pages.flatMap((one) => one.list)
  // Expected from 3-15 down to 3-1, then the second stay and the first, with no gap or repeat
  // where pages meet.
  expect(said.filter((one) => one.type === 1).map((one) => one.content)).toEqual(
    [3, 2, 1].flatMap((stay) => Array.from({ length: 15 }, (__, at) => `${stay}-${15 - at}`)),
  )
  // Pages are filled with what he sees, so hidden messages don't shorten them. The third takes
  // whatever is left after 40, tips included, and the fourth lies past the end.
  expect(pages.map((one) => [one.list.length, one.is_end])).toEqual([
    [20, 0],
    [20, 0],
    [said.length - 40, 1],
    [0, 1],
  ])
})

it('tells with every number up to which message it goes, and counts no message that was recalled', async () => {
  const group_id = await group(chen, [wang, lin])
  const sent: number[] = []
  // Only the first message calls everybody, hence 3 unread and 1 call.
  for (const call_uids of ['0', '', ''])
    sent.push((await data(send(chen, group_id, { call_uids }))).id as number)
  expect(await session(lin, group_id)).toMatchObject({ notices: 3, notice_call_num: 1, counted_to: sent[2] })
  for (const id of sent) await chen.post('desktop/mit.chat/setRevoke', { id })
  // Recalled in the order they were sent, they leave 2, 1 and 0 unread. The call goes with the
  // first, and counted_to stays at the third message even after that one is recalled.
  expect(heard(lin, 'chat_msg_revoke').map((frame) => frame.other)).toMatchObject(
    [2, 1, 0].map((notices) => ({ notices, notice_call_num: 0, counted_to: sent[2] })),
  )
  expect(await session(lin, group_id)).toMatchObject({ notices: 0, notice_call_num: 0 })
})

it('takes a recalled message from whoever could read it, also if he has left since, and from nobody else', async () => {
  const group_id = await group(chen, [wang, lin])
  const { id } = await data(send(chen, group_id))
  await chen.post('desktop/mit.chat_group/deleteGroupMember', { group_id, uids: wang.staff_account_id })
  // Joins after the message was sent, so he never saw it and must not hear of its recall, while
  // wang, who has been removed, must.
  const late = house.as(5)
  await chen.post('desktop/mit.chat_group/addGroupMember', { group_id, uids: late.staff_account_id })
  await chen.post('desktop/mit.chat/setRevoke', { id })
  expect(heard(wang, 'chat_msg_revoke')).toMatchObject([{ other: { id, notices: 0 } }])
  expect([lin, late].map((one) => heard(one, 'chat_msg_revoke').length)).toEqual([1, 0])
})

it('counts anew what comes after a chat was taken out of the list', async () => {
  const { group_id, chat_id } = await pair(wang, chen)
  for (let i = 0; i < 8; i++) await send(chen, group_id)
  await wang.post('desktop/mit.chat/deleteSession', { id: chat_id })
  await send(chen, group_id)
  // Just the ninth message counts; the eight from before the chat was deleted don't come back as
  // unread.
  expect(await session(wang, group_id)).toMatchObject({ notices: 1 })
  // Nobody has read the others for all that.
  const { list } = await history(chen, group_id)
  expect(list.slice(0, 9).map((one) => one.read_status)).toEqual(Array(9).fill(0))
})

it('keeps the order in which things were said when its clock is put right', async () => {
  const { group_id } = await pair(house.as(13), chen)
  await send(chen, group_id, { content: '一' })
  house.service.clock.advance(3600_000)
  await send(chen, group_id, { content: '二' })
  // The third message is thus sent 100 seconds after the first, by the clock earlier than the
  // second at 3600. The order must follow the sending, not the clock.
  house.service.clock.advance(-3500_000)
  await send(chen, group_id, { content: '三' })
  const { list } = await history(chen, group_id)
  expect(list.map((one) => one.content)).toEqual(['三', '二', '一'])
  const times = list.map((one) => one.time as number)
  expect(times).toEqual(times.toSorted((a, b) => b - a))
  // The newest shows the corrected clock, and times may not rise further down the list. So the
  // second can't keep the 3600 seconds it was sent at.
  expect(times[0]).toBe(house.service.clock.seconds())
})

it('says of a former colleague that he has left', async () => {
  const mate = house.as(13)
  const { group_id } = await pair(chen, mate)
  // He leaves after the conversation was opened, so it is the sending that is refused, not the
  // opening.
  house.people.leave(mate.staff_id)
  expect((await send(chen, group_id)).msg).toBe('对方已离职，无法接收消息')
})
