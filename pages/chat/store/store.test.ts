// @vitest-environment happy-dom
import { clearTraySession, database as db } from '@bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { Unreachable } from '@/core/comeback.ts'
import { keepSession } from '@/core/session.ts'
import { fakeHost } from '@/core/testing.ts'
import * as api from '../api.ts'
import type { ChatSession, InputSendItem } from '../types.ts'

// Vitest hoists this above the imports and turns each function of the module into a mock without
// an answer, so what a test needs from the service has to be set first, mostly in `start`.
vi.mock('../api.ts')
vi.mock('@/core/message.ts')

/**
 * The account that `start` signs in. Messages from `said` come from uid 2 by default, so they
 * count as somebody else's unless a test passes `uid: ME`.
 */
const ME = 1
const done = <T>(data: T) => ({ code: 200, msg: '', data })
/**
 * The host answers with `success`, the service with `code`: `done` and `refused` are for the mocks
 * of the api, `reply` is for `openHost`.
 */
const reply = <T extends object>(fields: T) => ({ success: true as const, ...fields })
const refused = { code: 422, msg: '不行', data: null } as never
/**
 * The group's id is the session's id plus 100, so session 7 goes with group 107, the group that
 * `said` writes to.
 */
const summary = (id: number, more: object = {}) =>
  ({ id, group_id: id + 100, type: 1, name: `会话${id}`, time: 10, notices: 0, ...more }) as ChatSession
/**
 * The time equals the id, so messages sort the same way by either. There is no `chat_id`; pushes
 * that should find a session by it have to add it.
 */
const said = (id: number, more: object = {}) => ({
  id,
  group_id: 107,
  uid: 2,
  type: 1,
  content: `第${id}句`,
  time: id,
  ...more,
})

const text = (content: string): InputSendItem => ({ type: 'text', content, mergedIds: '' })

/** The host's store of messages. */
const stored = new Map<number, db.StoredMessage>()
/**
 * Answers the host's calls from `stored`, so a test can look at what was written. The map outlives
 * a single test and is therefore emptied here.
 */
function openHost() {
  const host = fakeHost()
  stored.clear()
  // Keeps `data` as a JSON string, so whoever reads a row has to parse it. That is also why tests
  // search the whole row as text instead of comparing fields.
  const row = ({ data = {}, ...columns }: db.ChatMessageRow) =>
    ({
      ...columns,
      data: JSON.stringify(data),
      messages_type: Number(data?.type ?? 1),
    }) as unknown as db.StoredMessage
  // Saving the same id again replaces the row but leaves its place in the map's order; a new id
  // goes to the end. The reported counts are fixed and say nothing about what happened.
  host.answer(db.saveMessages, (rows) => {
    for (const one of rows ?? []) stored.set(Number(one.id), row(one as db.ChatMessageRow))
    return reply({ inserted: 1, updated: 0 })
  })
  // An id that is not stored is left out of the answer, so there may be fewer rows than ids.
  host.answer(db.getMessages, (ids) =>
    reply({
      data: ids.flatMap((id) => stored.get(Number(id)) ?? []),
    }),
  )
  host.answer(db.deleteMessage, (id) => reply({ changes: Number(stored.delete(Number(id))) }))
  // Gives the newest rows strictly older than `before`. Without `before` the comparison is with
  // NaN, which is false for every row, so nothing comes back.
  host.answer(db.listMessages, ({ groupId, before, limit }) =>
    reply({
      data: [...stored.values()]
        .filter((one) => String(one.group_id) === String(groupId) && one.time < Number(before?.time))
        .sort((a, b) => b.time - a.time)
        .slice(0, limit),
    }),
  )
  host.answer(db.listSessions, () => reply({ data: [] }))
  host.answer(db.saveSessions, () => reply({ processed: 1 }))
  host.answer(db.deleteSession, () => reply({ deletedMessages: 0, deletedSessions: 1 }))
  host.answer(db.listWords, () => reply({ data: [] }))
  return host
}

/** The chat page with these sessions; the service tells it things with `push`. */
async function start(...sessions: ChatSession[]) {
  // state.ts reads the account and the company once, while it loads. Dropping the loaded modules
  // gives each test a fresh `chatState`, and the session has to be kept before the imports below,
  // or `me` would be taken from what stood there earlier.
  vi.resetModules()
  keepSession({ staff: { staff_account_id: ME } as never, customer: { customer_id: 9 } as never })
  // `clearAllMocks` forgets calls but not answers set with `mockResolvedValue`, so the usual
  // answers are set again for each start. A test that wants others sets them after `start`, or
  // they would be overwritten here.
  vi.mocked(api.sessions).mockResolvedValue(done({ data: sessions }))
  vi.mocked(api.simpleSession).mockResolvedValue(refused)
  vi.mocked(api.getMessageList).mockResolvedValue(done({ list: [], is_end: 1 }))
  vi.mocked(api.mit_chat_detail).mockResolvedValue(refused)
  vi.mocked(api.setRead).mockResolvedValue(done(null))
  vi.mocked(api.sendMessage).mockResolvedValue(done(null))
  const host = openHost()
  // Imported only now, so that these modules share the one new `chatState` made after the reset. A
  // static import at the top would hold on to an older one.
  const { dispatchSocketEvent: push } = await import('./pushes.ts')
  const { loadSessions } = await import('../sessions/list.ts')
  const chat = (await import('./store.ts')).useChat()
  // The list has to be there before a test goes on: `open` passes on `listed(id)!` and cannot open
  // a chat that isn't listed.
  await loadSessions()
  const open = async (id: number) => {
    chat.open(listed(id)!)
    await vi.advanceTimersByTimeAsync(400)
  }
  // Looks the session up anew at each call. A change puts a new record in the list, so one kept
  // from before would still show the old values.
  const listed = (id: number) => chat.sessions.find((one) => Number(one.id) === id)
  return { host, push, chat, open, listed }
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
/**
 * Moves the fake clock half a second and lets promises finish on the way. Delayed work doesn't run
 * without it, because the clock stands still otherwise.
 */
const settled = () => vi.advanceTimersByTimeAsync(500)

// Neither chat is opened, so the changes have to reach the host's store without passing through
// the messages on the screen.
it('brings stored messages up to date that are not on the screen', async () => {
  const { push } = await start(summary(7), summary(8))
  await push({ action: 'chat_msg', msg: said(1, { chat_id: 7 }) })
  await push({ action: 'chat_msg', msg: said(2, { chat_id: 7, uid: ME, read_status: 0 }) })
  await settled()
  expect([...stored.keys()]).toEqual([1, 2])

  await push({ action: 'chat_msg_read', msg: { group_id: 107, ids: '2' } })
  await push({
    action: 'chat_msg_revoke',
    other: { id: 1, revoke_tips_msg_id: 901, group_id: 107, chat_id: 7, uid: 2, nickname: '李' },
  })
  await settled()
  // Message 1 is gone and the tip stands under its own id, 901. The default sort compares as text,
  // which gives the same order here.
  expect([...stored.keys()].sort()).toEqual([2, 901])
  expect(stored.get(2)!.read_status).toBe(1)
  expect(JSON.stringify(stored.get(901))).toContain('撤回了一条消息')
  expect(JSON.stringify(stored.get(901))).not.toContain('第1句')
})

it('takes a recalled text out of the answers to it: sent, on their way and being written', async () => {
  const { push, chat, open, listed } = await start(summary(7), summary(8))
  await open(7)
  await push({ action: 'chat_msg', msg: said(1, { chat_id: 7 }) })
  const quote = chat.messages[0]!
  const quote_info = { id: 1, uid: 2, type: 1, content: '第1句' }
  await push({ action: 'chat_msg', msg: said(2, { chat_id: 7, quote_id: 1, quote_info }) })
  vi.mocked(api.sendMessage).mockRejectedValue(new Unreachable('Failed to fetch'))
  // The service can't be reached, so this answer stays among the waiting messages, which makes it
  // the one that is "on its way".
  chat.send([text('好的')], { session: listed(7)!, quote })
  // Has to come after `send`, which sets the session's `pending_quote` to null when it is given a
  // quote. The other way round there would be no answer being written left to check.
  chat.setQuote(quote)
  await settled()
  const everything = () => JSON.stringify([chat.messages.slice(1), chat.quote, [...stored.values()].slice(1)])
  // Five parts mean that the text occurs four times in the answers. `slice(1)` leaves out the
  // recalled message itself, on the screen and in the store, so only quotes are counted.
  expect(everything().split('第1句')).toHaveLength(5)

  await push({ action: 'chat_msg_revoke', other: { id: 1, group_id: 107, chat_id: 7, uid: 2 } })
  await settled()
  expect(everything().split('该消息已撤回')).toHaveLength(5)
  expect(everything()).not.toContain('第1句')
  // A menu that was open all the time still offers it.
  chat.setQuote(quote)
  expect(chat.quote!.content).toBe('该消息已撤回')
})

it('takes it out of an answer that was begun before the connection was lost', async () => {
  const { chat, open } = await start(summary(7))
  const page = (...ids: number[]) => done({ list: ids.map((id) => said(id)), is_end: 1 })
  vi.mocked(api.getMessageList).mockResolvedValue(page(3, 2, 1) as never)
  await open(7)
  // The service lists the newest first, the chat shows the oldest first: 3, 2, 1 becomes 1, 2, 3,
  // and index 1 is message 2.
  chat.setQuote(chat.messages[1]!)
  await chat.reload()
  expect(chat.quote!.content).toBe('第2句')
  // Messages 3 and 1 are there and 2 is missing between them. No push told of a recall, so the gap
  // in the reloaded page is the only sign that the quoted message is gone.
  vi.mocked(api.getMessageList).mockResolvedValue(page(3, 1) as never)
  await chat.reload()
  expect(chat.quote!.content).toBe('该消息已撤回')
})

it('knows who is in the open group and who owns it as soon as the group is told', async () => {
  const { push, chat, open } = await start(summary(7, { type: 2 }), summary(8))
  await open(7)
  const detail = { current_member_state: 1, type: 2, admin_uid: ME, user_list: [{ uid: ME }, { uid: 5 }] }
  vi.mocked(api.mit_chat_detail).mockResolvedValue(done(detail as never))
  // It is a message of type 0 that makes the page ask for the group's details again; the push
  // itself carries neither members nor owner.
  await push({ action: 'chat_msg', msg: said(1, { chat_id: 7, type: 0 }) })
  await settled()
  expect(chat.session).toMatchObject({ admin_uid: ME, user_list: [{ uid: ME }, { uid: 5 }] })
  vi.mocked(api.mit_chat_detail).mockResolvedValue(done({ ...detail, current_member_state: 0 } as never))
  await push({ action: 'chat_msg', msg: said(2, { chat_id: 7, type: 0 }) })
  await settled()
  expect(chat.session!.current_member_state).toBe(0)

  // Old messages are on the screen, far from the newest.
  vi.mocked(api.getMessageList).mockImplementation(async ({ page }) => {
    // Page 1 holds 87, 86, 85 and page 29 holds 3, 2, 1, the last. Message 20 stands on page 23,
    // between 21 and 19, far from the newest.
    const list = [0, 1, 2].map((at) => said(90 - 3 * page - at))
    return done({ list: list as never, is_end: Number(page === 29) })
  })
  // The promise is awaited only after the clock has moved. Awaiting it at once could wait forever
  // on a timer that nobody advances.
  const jump = chat.openAt(chat.session!, 20)
  await settled()
  expect(await jump).toBe(true)
  expect(chat.away).toBe(true)
  // The round's index serves as the new owner. It was 1 before, then becomes 0, then 1 again, so
  // each round shows a real change and can't pass on what the last one left.
  for (const [at, renew] of [
    () => push({ action: 'chat_msg', msg: said(200, { type: 0 }) }),
    chat.reload,
  ].entries()) {
    vi.mocked(api.mit_chat_detail).mockResolvedValue(done({ ...detail, admin_uid: at } as never))
    await renew()
    await settled()
    expect(chat.session!.admin_uid).toBe(at)
  }
})

// The recall is told twice, by the answer to `setRevoke` and by a push, in either order. Both have
// to end in the same single tip.
it.each(['before', 'after'])(
  'leaves one tip, which can be written anew, when the push comes %s the answer',
  async (order) => {
    const { push, chat, open } = await start(summary(7))
    vi.mocked(api.getMessageList).mockResolvedValue(
      done({ list: [said(5, { uid: ME })] as never, is_end: 1 }),
    )
    await open(7)
    const told = () =>
      push({
        action: 'chat_msg_revoke',
        other: {
          id: 5,
          revoke_tips_msg_id: 905,
          group_id: 107,
          chat_id: 7,
          uid: ME,
          nickname: '我',
          isMe: 1,
        },
      })
    vi.mocked(api.setRevoke).mockImplementation(async () => {
      // Awaiting the push inside the answer makes sure that it is fully handled before `recall`
      // hears of its success.
      if (order === 'before') await told()
      return done(null)
    })
    const tip = { content: '你撤回了一条消息', revoke_content: '第5句' }
    await chat.recall(chat.messages[0]!)
    // Matching against an array also checks its length, so a second tip would fail.
    // `revoke_content` keeps the person's own text, which is what can be written anew.
    expect(chat.messages).toMatchObject([tip])
    if (order === 'after') await told()
    // The answer to `recall` brings no id for the tip; 905 comes from the push. When the push is
    // the later one, it has to give its id to the tip already shown rather than add another.
    expect(chat.messages).toMatchObject([{ id: 905, ...tip }])
  },
)

it('sends to the chat for which it was written, though another is open before its words are checked', async () => {
  const { host, chat, open, listed } = await start(summary(7), summary(8))
  await open(7)
  let check = () => {}
  // Holds back the list of words until `check` is called, so that the other chat can be opened
  // while the message is still being checked.
  host.answer(db.listWords, () => new Promise((answer) => (check = () => answer(reply({ data: ['坏'] })))))
  const quote = { ...said(3), isMe: false, send_status: 0 } as const
  // True comes back before the words are known: it only says that the text was admitted and the
  // input may be emptied.
  expect(chat.send([text('坏消息')], { session: listed(7)!, quote })).toBe(true)
  await open(8)
  check()
  await settled()
  expect(vi.mocked(api.sendMessage).mock.calls).toMatchObject([
    [{ group_id: 107, content: '*消息', quote_id: 3 }],
  ])
  expect(chat.messages).toEqual([])
})

it('keeps a refused message in its chat, whatever is opened or loaded meanwhile', async () => {
  const { push, chat, open, listed } = await start(summary(7), summary(8))
  await open(7)
  // Only the first call is refused. The second message falls back to the usual answer and is
  // taken, so a refusal doesn't hold up what stands behind it.
  vi.mocked(api.sendMessage).mockResolvedValueOnce(refused)
  chat.send([text('一'), text('二')], { session: listed(7)!, quote: null })
  await settled()
  await open(8)
  expect(chat.messages).toEqual([])
  await open(7)
  expect(chat.messages).toMatchObject([{ content: '一', send_status: 2, send_status_msg: '不行' }])

  chat.retry(chat.messages[0]!)
  await settled()
  // The calls are 一, 二 and then the retry of 一. The retry has to equal the first call in full,
  // `request_id` included, so that both count as the same message.
  const [first, , again] = vi.mocked(api.sendMessage).mock.calls.map(([message]) => message)
  expect(again).toEqual(first)
  // The push carries the fields that were sent, among them the `request_id`. By it the waiting
  // message gives way to the service's instead of standing beside it.
  await push({ action: 'chat_msg', msg: said(9, { chat_id: 7, uid: ME, content: '一', ...again }) })
  expect(chat.messages).toMatchObject([{ id: 9, content: '一', send_status: 0 }])
})

it('looks for a message that the service took, but that no push brings back', async () => {
  const { chat, open, listed } = await start(summary(7))
  await open(7)
  // The message shows up in the service's list only once it was sent, and no push follows. Only
  // loading the messages again can bring id 9 to the screen.
  vi.mocked(api.sendMessage).mockImplementation(async ({ content, request_id }) => {
    const list = [said(9, { uid: ME, content, request_id })]
    vi.mocked(api.getMessageList).mockResolvedValue(done({ list: list as never, is_end: 1 }))
    return done(null)
  })
  chat.send([text('在吗')], { session: listed(7)!, quote: null })
  await vi.advanceTimersByTimeAsync(4_000)
  expect(chat.messages).toMatchObject([{ id: 9, content: '在吗' }])
})

it('sends nothing when one piece breaks a limit, and nothing that says nothing', async () => {
  const { chat, listed } = await start(summary(7))
  const send = (...texts: string[]) => chat.send(texts.map(text), { session: listed(7)!, quote: null })
  // The good first piece isn't sent either: all pieces are admitted or none, so the input can keep
  // everything.
  expect(send('好', '长'.repeat(5001))).toBe(false)
  // `trim` doesn't take away a zero-width space, so a plain check for an empty trimmed text would
  // let this one through.
  expect(send(' \u200B\n')).toBe(false)
  await settled()
  expect(api.sendMessage).not.toHaveBeenCalled()
  // 5000 characters are just within the limit. The second piece is invisible and is dropped
  // without making the whole fail, hence the single call below.
  expect(send('长'.repeat(5000), '\uFEFF')).toBe(true)
  await settled()
  expect(api.sendMessage).toHaveBeenCalledTimes(1)
})

it('tells the service what was read, and only while the person looks', async () => {
  const { push, chat, open, listed } = await start(
    summary(7, { notices: 2, notice_call_num: 1 }),
    summary(8, { time: 9 }),
  )
  // Nothing after the colon means that the receipt named no messages, as when a chat with unread
  // ones is opened; otherwise the ids follow.
  const told = () => vi.mocked(api.setRead).mock.calls.map(([{ group_id, ids }]) => `${group_id}:${ids}`)
  chat.watch(true)
  await open(8)
  // Chat 8 had nothing unread, so opening it tells the service nothing.
  expect(told()).toEqual([])
  await open(7)
  expect(told()).toEqual(['107:'])
  expect(listed(7)).toMatchObject({ notices: 0, notice_call_num: 0 })

  for (const [id, uid] of [
    [1, 2],
    [2, ME],
    [3, 2],
  ])
    await push({ action: 'chat_msg', msg: said(id!, { chat_id: 7, uid }) })
  await settled()
  // One receipt gathers both messages of the other person. Message 2 is the person's own and isn't
  // reported as read.
  expect(told()).toEqual(['107:', '107:1,3'])

  chat.watch(false)
  await push({ action: 'chat_msg', msg: said(4, { chat_id: 7 }) })
  await settled()
  expect(told()).toHaveLength(2)
  expect(listed(7)).toMatchObject({ notices: 1 })
  chat.watch(true)
  await settled()
  expect(listed(7)).toMatchObject({ notices: 0 })
  expect(told()).toEqual(['107:', '107:1,3', '107:'])
})

it('tells the service again what it could not hear', async () => {
  const { chat, open } = await start(summary(7, { notices: 2 }))
  vi.mocked(api.setRead).mockRejectedValueOnce(new Unreachable('Failed to fetch'))
  chat.watch(true)
  await open(7)
  expect(api.setRead).toHaveBeenCalledTimes(1)
  // The first round makes up for the receipt that failed. The second finds nothing left to tell,
  // so the count stays at 2.
  for (const _ of [1, 2]) {
    chat.watch(true)
    await settled()
    expect(api.setRead).toHaveBeenCalledTimes(2)
  }
})

it('lists a chat that was not there, with what the service counts and who is called', async () => {
  const { push, listed } = await start()
  // `counted_to: 1` says that the one notice is message 1. Only message 2 is added on top, which
  // gives 2, although both pushes come while the chat isn't listed yet.
  vi.mocked(api.simpleSession).mockResolvedValue(
    done(summary(7, { notices: 1, notice_call_num: 1, counted_to: 1 })),
  )
  await Promise.all(
    [1, 2].map((id) => push({ action: 'chat_msg', msg: said(id, { chat_id: 7, call_uids: '1' }) })),
  )
  expect(listed(7)).toMatchObject({ notices: 2, notice_call_num: 1 })
  await push({ action: 'chat_msg', msg: said(3, { chat_id: 7 }) })
  expect(listed(7)).toMatchObject({ notices: 3, des: '第3句' })
})

it('closes an open chat that is deleted, and leaves it closed when it comes back', async () => {
  const { push, chat, open, listed } = await start(summary(7))
  await open(7)
  // The ids come as text here while the list has numbers, so the session has to be found whichever
  // way an id is written.
  await push({ action: 'chat_setting', chat_setting: { type: 'delete_chat', id: '7', group_id: '107' } })
  expect(chat.session).toBeUndefined()
  vi.mocked(api.simpleSession).mockResolvedValue(done(summary(7, { notices: 1 })))
  await push({ action: 'chat_msg', msg: said(1, { chat_id: 7 }) })
  expect(chat.session).toBeUndefined()
  expect(listed(7)).toMatchObject({ notices: 1 })
})

it('keeps how a listed chat is set when somebody adds the person again', async () => {
  const { push, listed } = await start(summary(7, { top_status: 1, notice_status: 0, des: '上次' }))
  // The service gives no details of the session, so what is checked below can only come from the
  // record that was already listed.
  vi.mocked(api.simpleSession).mockResolvedValue(refused)
  await push({ action: 'add_group_chat', chat_info: { chat_id: 7, group_id: 107, add_uid: 2 } })
  expect(listed(7)).toMatchObject({ top_status: 1, notice_status: 0, des: '上次' })
})

it('takes what was read elsewhere out of the tray', async () => {
  const { host, push } = await start(summary(7, { notices: 4 }))
  await push({ action: 'chat_msg_my_read', msg: { group_id: 107, chat_id: 7 } })
  await push({ action: 'app_notice_readed', notice_data: { notice_type: 5, customer_id: 9, chat_id: 60 } })
  // The second push names chat 60, but the tray is asked by notice type and company, without the
  // chat.
  expect(host.toldOf(clearTraySession)).toEqual([
    { chat_id: 7, group_id: 107 },
    { notice_type: 5, customer_id: 9 },
  ])
})

it('takes a group out of the tray that one has left, but for what is unread there', async () => {
  const { host, push } = await start(summary(7, { type: 2, notices: 4 }))
  vi.mocked(api.simpleSession).mockResolvedValue(done(summary(7, { type: 2, current_member_state: 0 })))
  await push({ action: 'add_chat', chat_info: { chat_id: 7, group_id: 107 } })
  // Without a `chat_id` here; the call that names the chat as well follows only when the chat is
  // deleted.
  expect(host.toldOf(clearTraySession)).toEqual([{ group_id: 107 }])
  await push({ action: 'delete_chat', chat_info: { chat_id: 7, group_id: 107 } })
  expect(host.toldOf(clearTraySession)).toContainEqual({ chat_id: 7, group_id: 107 })
})

it('counts the notices of the company in which one works', async () => {
  const { push, listed } = await start(summary(60, { type: 0, notice_type: 5, notices: 2 }))
  // Company 9 is the one `start` signs in for. The notice for company 8 isn't counted, so 2
  // becomes 3 and not 4.
  for (const customer_id of [8, 9])
    await push({ action: 'message_notice', notice_data: { notice_type: 5, customer_id } })
  expect(listed(60)!.notices).toBe(3)
})

it('asks once more when something has changed while the list was on its way', async () => {
  const { push, listed } = await start(summary(60, { type: 0, notice_type: 5, notices: 2 }))
  const answers: (() => void)[] = []
  let unread = 2
  vi.mocked(api.sessions).mockImplementation(() => {
    // The number is fixed when the list is asked for, not when the answer is given. An answer held
    // back is therefore out of date if something is read meanwhile.
    const data = [summary(60, { type: 0, notice_type: 5, notices: unread })]
    return new Promise((answer) => answers.push(() => answer(done({ data }))))
  })
  const read = () => {
    unread--
    return push({ action: 'app_notice_readed', notice_data: { notice_type: 5, customer_id: 9 } })
  }
  // The second read happens half a second later, while the first request still waits for its
  // answer. That answer says 1, though 0 are unread by then.
  const all = [read(), settled().then(read)]
  await settled()
  answers.shift()!()
  await settled()
  // Fails if no second request was made, since there would be no answer left to give.
  answers.shift()!()
  await Promise.all(all)
  expect(listed(60)!.notices).toBe(0)
})

const came = (id: number, more: object = {}) => ({
  action: 'chat_msg',
  msg: said(id, { chat_id: 7, ...more }),
})

it('adds to the service’s numbers only what has come since, and takes off what was recalled', async () => {
  const { push, listed } = await start(summary(7, { counted_to: 1 }))
  // Imported after `start`, so that it works on the same state as the page under test.
  const { renewSessions } = await import('../sessions/list.ts')
  let answer = (_session: object) => {}
  vi.mocked(api.sessions).mockImplementation(
    () => new Promise((give) => (answer = (more) => give(done({ data: [summary(7, more)] })))),
  )
  // The network was away for 12 messages; two more come while the list is being loaded.
  const renewed = renewSessions()
  await settled()
  await push(came(14))
  await push(came(15, { call_uids: '1' }))
  expect(listed(7)!.notices).toBe(2)
  // The service counts messages 2 to 14, which makes 13. Message 14 was also noted by push but is
  // covered by `counted_to`; only 15 is added, giving 14. Adding both would give 15.
  answer({ notices: 13, counted_to: 14 })
  await renewed
  expect(listed(7)).toMatchObject({ notices: 14, notice_call_num: 1, des: '第15句' })

  const other = { id: 15, group_id: 107, chat_id: 7, uid: 2, nickname: '李' }
  await push({
    action: 'chat_msg_revoke',
    other: { ...other, notices: 13, notice_call_num: 0, counted_to: 15 },
  })
  expect(listed(7)).toMatchObject({ notices: 13, notice_call_num: 0 })
})

it('leaves unread what comes while somebody looks at old messages, until he goes there', async () => {
  const { push, chat, open, listed } = await start(summary(7), summary(8))
  vi.mocked(api.getMessageList).mockImplementation(async ({ page }) => {
    // The loaded messages are already read, so the three pushed later are the only unread ones.
    const list = [0, 1, 2].map((at) => said(90 - 3 * page - at, { read_status: 1 }))
    return done({ list: list as never, is_end: Number(page === 29) })
  })
  chat.watch(true)
  await open(7)
  const jump = chat.openAt(listed(7)!, 20)
  await settled()
  expect([await jump, chat.away]).toEqual([true, true])
  for (const id of [101, 102, 103]) await push(came(id))
  // Looking away and back would normally send a receipt, but `isBeingRead` is false while `away`
  // is set, so `watch` stops before it.
  chat.watch(false)
  chat.watch(true)
  await settled()
  expect(listed(7)!.notices).toBe(3)
  expect(api.setRead).not.toHaveBeenCalled()
  // The chat is open already, yet `open` doesn't stop at moving the cursor: while `away` it shows
  // the chat anew, and that clears the unread.
  await open(7)
  expect(listed(7)!.notices).toBe(0)
  expect(api.setRead).toHaveBeenCalledTimes(1)
})

it('puts right the times of messages from a clock that was ahead', async () => {
  const { push, chat, open } = await start(summary(7, { time: 1 }), summary(8))
  await open(7)
  for (const [id, time] of [
    [1, 10],
    [2, 3600],
    [3, 3601],
    [4, 20],
  ])
    await push(came(id!, { time }))
  await settled()
  // Message 4 came last with time 20, so nothing before it can be later than that: 3600 and 3601
  // both become 20, while 10 stays.
  expect(chat.messages.map(({ id, time }) => [id, time])).toEqual([
    [1, 10],
    [2, 20],
    [3, 20],
    [4, 20],
  ])
  // The stored rows are put right too; otherwise the wrong times would come back with the next
  // reading from the host.
  expect([...stored.values()].map(({ time }) => time)).toEqual([10, 20, 20, 20])
})
