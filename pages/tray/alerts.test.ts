// @vitest-environment happy-dom
import { flashAll, mayLoseEdits, trayChats, trayRecord } from '@bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { GetMyCompany, SwitchCompany } from '@/core/api/account.ts'
import { isBeingRead, listedChat, simpleSession, useChat } from '@/chat/open.ts'
import { get_user_info } from '@/core/api/people.ts'
import { keepSession } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { fakeHost } from '@/core/testing.ts'
import { alertMissed, alertTray } from './alerts.ts'
import { followChats } from './chats.ts'
import { openRecord } from './opening.ts'
import { completeTrayMessage, formatNoticeTitle, normalizeTrayMessage } from './records.ts'

vi.mock('@/core/api/account.ts')
vi.mock('@/core/api/people.ts')
/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be hoisted as well.
 */
const chats = vi.hoisted(() => ({ sessions: [] as unknown[] }))
// The rules for sessions stay real, while the functions that look at open chats are mocks.
// `shallowReactive` lets a newly assigned `sessions` array trigger the watcher in `followChats`,
// with the session objects themselves left unwrapped.
vi.mock('@/chat/open.ts', async () => {
  const { shallowReactive } = await import('vue')
  const shown = shallowReactive(chats)
  return {
    ...(await vi.importActual<object>('@/chat/sessions/rules.ts')),
    ...{ isBeingRead: vi.fn(), listedChat: vi.fn(), simpleSession: vi.fn(), useChat: () => shown },
  }
})
const reply = (data: unknown, code = 200) => ({ code, msg: '', data }) as never
let host: ReturnType<typeof fakeHost>

/**
 * Kept outside the hook so that it grows: 10 000 ms for the first test, 20 000 for the second. The
 * step exceeds the 3000 ms for which `isOn` remembers a switch; that memory belongs to the module
 * and outlives a test.
 */
let time = 0
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  vi.advanceTimersByTime((time += 10_000)) // past the switches that an earlier test read
  secureStorage.clear()
  // `tellTray` returns silently without a token, so every test starts signed in.
  keepSession({ token: 't' })
  // Company 3 can be named from storage. Company 4, used further down, can't, which is how the
  // tests reach `GetMyCompany`.
  secureStorage.set('companyList', [{ customer_id: 3, customer_name: '维卡' }], { encrypt: true })
  host = fakeHost()
})

// `tray_ready` tells the rows apart. A chat needs a name and a picture, for which the members of a
// group will do, and the placeholder 新消息 doesn't count as a name. A friend request with a name but
// no picture isn't ready, whereas the two kinds about groups have fixed names and are ready even
// from an empty source.
it.each([
  [1, { real_name: '张三', avatar: 'a' }, { name: '张三', content: '', tray_ready: true }],
  [1, { real_name: '新消息', avatar: 'a' }, { name: '新消息', tray_ready: false }],
  [1, { real_name: '组', user_list: [{}] }, { members: [{}], tray_ready: true }],
  [3, { real_name: '张三' }, { content: '您有一条新的加好友请求', tray_ready: false }],
  [4, {}, { name: '新的群申请', tray_ready: true }],
  [5, {}, { name: '新的入群申请', content: '您有一条新的入群申请', avatar: '', tray_ready: true }],
])('shapes a record of kind %i', (kind, source, shaped) =>
  expect(normalizeTrayMessage(source, kind)).toMatchObject({ show_bb_type: kind, ...shaped }),
)

it('asks once for what several records lack, and again after a failure', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const record = normalizeTrayMessage({ chat_id: 8 }, 1)
  // A failed request doesn't reject: the record comes back with its placeholder name, still not
  // ready.
  vi.mocked(simpleSession).mockRejectedValueOnce(new Error('down'))
  expect(await completeTrayMessage(record)).toMatchObject({ name: '新消息', tray_ready: false })
  vi.mocked(simpleSession).mockResolvedValue(reply({ name: '项目组', avatar: 'a' }))
  const both = await Promise.all([completeTrayMessage(record), completeTrayMessage(record)])
  expect(both).toMatchObject([{ name: '项目组', tray_ready: true }, { name: '项目组' }])
  // One call for the failure and one shared by the two simultaneous completions. Three would mean
  // that they didn't share, one that the failure was remembered.
  expect(simpleSession).toHaveBeenCalledTimes(2)
})

it('completes a friend request with its fixed words', async () => {
  // The reply has a `content` of its own, which must not replace the fixed words.
  vi.mocked(get_user_info).mockResolvedValue(reply({ real_name: '李四', content: 'x' }))
  expect(await completeTrayMessage(normalizeTrayMessage({ uid: 4 }, 3))).toMatchObject({
    name: '李四',
    notices: 1,
    content: '您有一条新的加好友请求',
  })
})

it('names the company in a title once', () => {
  expect(formatNoticeTitle('', '维卡')).toBe('通知（维卡）')
  expect(formatNoticeTitle('通知（维卡）', '维卡')).toBe('通知（维卡）')
  expect(formatNoticeTitle('放假', undefined)).toBe('放假')
})

/**
 * Written by account 9, while the tests pass 5 as the person's own, so it counts as somebody
 * else's message. Status 1 allows it to flash.
 */
const chat = { action: 'chat_msg', msg: { uid: 9, real_name: '张三', avatar: 'a', chat_notice_status: 1 } }
/**
 * The spread comes last, so a test can put another `customer_id` in place of 3.
 */
const notice = (notice_data: object) => ({
  action: 'message_notice',
  notice_data: { customer_id: 3, ...notice_data },
})
/**
 * Returns a function because the table is built before `beforeEach` clears the storage; the test
 * calls it afterwards, just before the push.
 */
const off = (key: string) => () => secureStorage.set(key, false, { encrypt: true })

// The numbers are the records and the flashes that the host is told of. A muted chat or a
// switched-off kind loses only its flash and is still listed; a push that concerns nobody here
// loses both. The own message has its `uid` as the string '5' against the number 5, since accounts
// are compared as strings.
it.each<[string, Parameters<typeof alertTray>[0], records: number, flashes: number, before?: () => unknown]>([
  ['a chat message', chat, 1, 1],
  ['a muted chat', { ...chat, msg: { ...chat.msg, chat_notice_status: 0 } }, 1, 0],
  ['a chat message while chats are switched off', chat, 1, 0, off('settings.notifications.chatNotification')],
  ['the own message', { ...chat, msg: { uid: '5' } }, 0, 0],
  ['an approval', notice({ notice_type: 1 }), 1, 1],
  [
    'an approval, switched off',
    notice({ notice_type: 1 }),
    1,
    0,
    off('settings.notifications.approvalAssistant'),
  ],
  ['a grey line of a group', { ...chat, msg: { ...chat.msg, type: 0 } }, 0, 0],
  ['a notice of an unknown company', notice({ notice_type: 1, customer_id: 4 }), 0, 0],
  ['a notice to the client itself', notice({ type: 99 }), 0, 0],
  ['a group that I made', { action: 'add_group_chat', chat_info: { add_uid: 5 } }, 0, 0],
  ['a group that I was added to', { action: 'add_group_chat', chat_info: { add_uid: 6 } }, 1, 1],
  ['a request to join a group', { action: 'chat_group_apply' }, 1, 1],
  ['any other push', { action: 'chat_setting' }, 0, 0],
  ['a message after the session ended', chat, 0, 0, () => secureStorage.remove('token')],
])('lets %s reach the tray as it should', async (_, event, records, flashes, before) => {
  // The companies can't be fetched, so company 4 stays without a name and its notice is dropped.
  vi.mocked(GetMyCompany).mockResolvedValue(reply(null, 422))
  before?.()
  await alertTray(event, 5)
  expect(host.toldOf(trayRecord)).toHaveLength(records)
  expect(host.toldOf(flashAll)).toHaveLength(flashes)
})

it('qualifies a notice by its company, asking for companies that are not known yet', async () => {
  vi.mocked(GetMyCompany).mockResolvedValue(reply([{ customer_id: 4, customer_name: '新司' }]))
  await alertTray(notice({ title: '放假', customer_id: 4 }), 5)
  const [told] = host.toldOf(trayRecord)
  // The desktop toast is off unless it was chosen, hence `toast: false` although the notice
  // flashes. The title without the company is kept beside the qualified one.
  expect(told).toMatchObject({ toast: false, messages: { title: '放假（新司）', notice_base_title: '放假' } })
})

it('notifies only of what may flash and nobody reads yet, and names a group by its own name and picture', async () => {
  // Settings outlive what else is stored.
  for (const key of ['desktopToast', 'chatNotification'])
    secureStorage.set(`settings.notifications.${key}`, true, { encrypt: true })
  const members = [{ uid: 9, avatar: 'a' }]
  // The session's `uid: 0` must not displace the sender's 9, which the expected record still has.
  vi.mocked(simpleSession).mockResolvedValue(reply({ type: 2, name: '项目组', members, uid: 0 }))
  const said = { ...chat.msg, chat_id: 70, content: '开会了' }
  // The first message may flash and so makes a toast; the second is muted and gets neither.
  for (const chat_notice_status of [1, 0])
    await alertTray({ action: 'chat_msg', msg: { ...said, chat_notice_status } }, 5)
  // A chat that is being read still flashes, but makes no toast.
  vi.mocked(isBeingRead).mockReturnValueOnce(true)
  await alertTray({ action: 'chat_msg', msg: { ...said, chat_notice_status: 1 } }, 5)
  const group = { name: '项目组', real_name: '项目组', avatar: '', members, content: '张三：开会了', uid: 9 }
  expect(host.toldOf(trayRecord)).toMatchObject([
    { toast: true, messages: { ...group, flashes: true } },
    { toast: false, messages: { ...group, flashes: false } },
    { toast: false, messages: { ...group, flashes: true } },
  ])
})

it('lists what has come while no push could be heard, and keeps quiet about muted chats', async () => {
  // One session for each way to word a record: a single message shows its text, three become
  // 3条新消息, and a group puts the writer before the text. Type 0 is a notice and takes the path of
  // `message_notice`, with its name as the title and its count passed on.
  const sessions = [
    {
      id: 7,
      group_id: 70,
      type: 1,
      name: '张三',
      avatar: 'a',
      des: '在吗',
      notices: 1,
      notice_status: 1,
      time: 9,
    },
    { id: 8, group_id: 80, type: 2, name: '项目组', members: [{}], notices: 3, notice_status: 0, time: 9 },
    { id: 9, type: 2, name: '周末爬山', members: [{}], des: '走吗', last_writer: '张三', notices: 1 },
    { id: 1, group_id: 1, type: 0, notice_type: 4, customer_id: 3, name: '企业公告', notices: 2, time: 9 },
  ]
  await alertMissed(sessions as never)
  expect(host.toldOf(trayRecord).map(({ messages }) => messages)).toMatchObject([
    { show_bb_type: 1, chat_id: 7, name: '张三', content: '在吗', flashes: true },
    { show_bb_type: 1, chat_id: 8, name: '项目组', content: '3条新消息', flashes: false },
    { show_bb_type: 1, chat_id: 9, name: '周末爬山', content: '张三：走吗', flashes: false },
    { show_bb_type: 2, notice_type: 4, title: '企业公告（维卡）', tray_notice_count: 2, flashes: true },
  ])
  // Chat 7 and the notice flash. Chat 8 is muted, and chat 9 has no `notice_status`, which isn't
  // taken for permission.
  expect(host.toldOf(flashAll)).toHaveLength(2)
})

const listed = (more: object) => ({ id: 70, type: 2, name: '项目组', des: '开会了', ...more }) as never

// The message has id 9, and `counted_to` says how far the list has counted. At 9 the list's number
// holds: 15 stays 15, and 0 means read, so no record is sent. At 8 the message is ahead of the
// list, so a count of 0 is raised to 1.
it.each<[string, object, object[]]>([
  ['more than it was told of', { notices: 15, counted_to: 9 }, [{ tray_notice_count: 15, name: '项目组' }]],
  ['this one', { notices: 1, counted_to: 9 }, [{ tray_notice_count: 1, content: '张三：开会了' }]],
  ['nothing, for it is read', { notices: 0, counted_to: 9 }, []],
  ['nothing yet', { notices: 0, counted_to: 8 }, [{ tray_notice_count: 1, content: '张三：开会了' }]],
])('counts in a chat what the list counts: %s', async (_, session, records) => {
  vi.mocked(listedChat).mockReturnValue(listed(session))
  await alertTray({ action: 'chat_msg', msg: { ...chat.msg, id: 9, chat_id: 70, content: '开会了' } }, 5)
  // `clearAllMocks` forgets calls but keeps return values, so without this the session would reach
  // later tests.
  vi.mocked(listedChat).mockReset()
  expect(host.toldOf(trayRecord).map(({ messages }) => messages)).toMatchObject(records)
})

it('tells the tray what changes in the list, with who has written it, and what leaves it', () => {
  const chat = useChat() as unknown as { sessions: unknown[] }
  // `second` is the same object in all three lists. Changes are found by identity, so it is told
  // of once, while the new object with id 70 counts as changed.
  const [first, second] = [listed({ notices: 3 }), listed({ id: 71, notices: 1 })]
  // Has to come before the first assignment, because the watcher doesn't run for the list that it
  // starts with.
  followChats()
  chat.sessions = [first, second, listed({ id: 1, type: 0, notices: 5 })]
  chat.sessions = [listed({ name: '新名字', notices: 2, last_writer: '张三' }), second]
  chat.sessions = [second]
  const told = host
    .toldOf(trayChats)
    .map((all) => all.map((one) => [one.chat_id, one.name, one.content, one.tray_notice_count]))
  // One message per assignment, though nothing is awaited, because the watcher is synchronous. The
  // notice session of type 0 is left out, and a chat that leaves the list is told of with its last
  // name and a count of 0.
  expect(told).toEqual([
    [
      [70, '项目组', '开会了', 3],
      [71, '项目组', '开会了', 1],
    ],
    [[70, '新名字', '张三：开会了', 2]],
    [[70, '新名字', '张三：开会了', 0]],
  ])
})

it('stays in the company, for who goes on with what he is writing, when a record is of another one', async () => {
  vi.mocked(SwitchCompany).mockResolvedValue(reply(null, 500))
  const record = normalizeTrayMessage({ customer_id: 4, notice_type: 1 }, 2)
  // Refusing to leave the edits means no request at all, agreeing means exactly one. The second
  // round also shows that a refusal doesn't leave the switch marked as running.
  for (const mayLeave of [false, true]) {
    host.answer(mayLoseEdits, () => mayLeave)
    await openRecord(record)
    expect(SwitchCompany).toHaveBeenCalledTimes(Number(mayLeave))
  }
})
