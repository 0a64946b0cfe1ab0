/*
 * Checks the rules of the session list as plain functions: order, lookup, unread counts, merging
 * with the service's answer, and previews after messages and recalls. The small builders make
 * records from a few fields and pass sessions through `receiveSession`, so the rules meet its
 * defaults and not bare objects. Some fixtures are shared between cases, which works only while
 * the rules return new records and leave the given ones untouched.
 */
import { describe, expect, test } from 'vitest'
import type { ChatMessage, ChatSession } from '../types.ts'
import {
  findChat,
  findNotice,
  lastLine,
  mentions,
  mergeSessions,
  receiveSession,
  type SessionChange,
  sortSessions,
  unheard,
  unreadTotal,
  withMessage,
  withRecall,
} from './rules.ts'

const ME = 1
/**
 * The conversation number lies 100 above the chat's own, so a rule that mixes the two up fails
 * here. With `type: 0` the `group_id` is dropped and the id takes its place.
 */
const session = (id: number, more: Partial<ChatSession> = {}) =>
  receiveSession({ id, group_id: id + 100, type: 1, name: `s${id}`, time: 10, ...more })
const message = (more: Partial<ChatMessage> = {}) =>
  ({ group_id: 101, uid: 2, type: 1, content: 'hi', time: 20, ...more }) as ChatMessage
const ids = (sessions: readonly ChatSession[]) => sessions.map((one) => one.id)

test('pinned first, then the latest, then the smaller id', () => {
  // 5 leads despite its time of 1, since pinning is compared first; 3 and 9 share time 10, so the
  // id decides.
  const list = [session(9), session(3), session(4, { time: 30 }), session(5, { top_status: 1, time: 1 })]
  expect(ids(sortSessions(list))).toEqual([5, 4, 3, 9])
})

test('a chat, a conversation and a notification session with one number are three things', () => {
  const chat = session(7, { group_id: 50 })
  const conversation = session(8, { group_id: 7 })
  const notice = session(7, { type: 0, notice_type: 1 })
  // The notice stands first and has 7 as its `group_id` too, so a lookup that didn't check the
  // kind would return it.
  const all = [notice, conversation, chat]
  expect(findChat(all, { chat_id: '7' })).toBe(chat)
  expect(findChat(all, { group_id: 7 })).toBe(conversation)
  expect(findNotice(all, '7')).toBe(notice)
  expect(findChat(all, {})).toBeUndefined()
})

test('what nobody told of shows in the numbers of the service', () => {
  const known = [
    session(1),
    session(2, { notices: 1 }),
    session(3),
    session(4),
    session(6, { counted_to: 7 }),
  ]
  const fetched = [
    session(1, { notices: 2, time: 20 }),
    session(2, { notices: 1, time: 20 }),
    // Read on no device, but heard before.
    session(3, { notices: 1 }),
    session(4, { time: 20 }),
    session(5, { notices: 3 }),
    // In the second of the last that was heard.
    session(6, { notices: 4, counted_to: 11 }),
  ]
  // Session 1 gains 2 - 0, and 5, unknown so far, 3 - 0. 2 and 4 are newer but have no more than
  // was known, 3 has the same time, and 6 shares its time but counts to 11 instead of 7.
  expect(unheard(fetched, known).map(({ id, notices }) => [id, notices])).toEqual([
    [1, 2],
    [5, 3],
    [6, 4],
  ])
})

describe('the list of the service', () => {
  const shown = [
    session(1, { notices: 3, draft: 'typed', user_list: [{ uid: 2 }] }),
    session(2, { draft: 'other' }),
    session(3),
  ]
  const fetched = [session(2, { time: 99, notices: 4 }), session(1, { notices: 2, notice_call_num: 1 })]

  test('replaces the shown one, keeps what only the page knows, and leaves the open chat read', () => {
    // 3 was shown when the list was asked for and isn't in the answer, so it goes. 1 is open, so
    // its fetched 2 unread become 0.
    const merged = mergeSessions(fetched, shown, { asked: shown, open: shown[0] })
    expect(ids(merged)).toEqual([2, 1])
    expect(merged[0]).toMatchObject({ notices: 4, draft: 'other', time: 99 })
    expect(merged[1]).toMatchObject({
      notices: 0,
      notice_call_num: 0,
      draft: 'typed',
      user_list: [{ uid: 2 }],
    })
  })
  test('leaves notices unread while they are on the screen', () => {
    const notice = session(5, { type: 0, notice_type: 1, notices: 2 })
    expect(mergeSessions([notice], [notice], { asked: [notice], open: notice })[0]!.notices).toBe(2)
  })
  test('leaves out what was deleted while it was on its way, and keeps what came', () => {
    // 2 was there at the asking but is no longer shown, so the answer can't bring it back; 4 came
    // after the asking, so its absence from the answer doesn't remove it.
    const asked = [session(1), session(2)]
    const merged = mergeSessions([session(1), session(2)], [session(1), session(4)], { asked })
    expect(ids(merged)).toEqual([1, 4])
  })
  const came = (id: number): SessionChange => ({
    key: 'chat:1',
    // A function, so that the message adds to the service's count and not to the one shown.
    patch: (now) => withMessage(now, message({ id, content: `${id}` }), { me: ME, open: false }),
    since: id,
  })
  const read: SessionChange = { key: 'chat:1', patch: { notices: 0 }, since: 51 }
  // A change applies if its key matches and its `since` lies above `counted_to` or is missing.
  // Counted to 50, the read and the message both apply: 3 becomes 0, then 1. Counted to 51,
  // neither does and the 1 stays. Without `counted_to` the limit is infinite, so numbered changes
  // drop out.
  test.each<[string, Partial<ChatSession>, SessionChange[], Partial<ChatSession>]>([
    [
      'counts what came after it was given',
      { notices: 12, counted_to: 50 },
      [came(51)],
      { notices: 13, des: '51' },
    ],
    [
      'counts nothing twice',
      { notices: 13, counted_to: 51, des: 'last' },
      [came(51)],
      { notices: 13, des: 'last' },
    ],
    ['was read later', { notices: 3, counted_to: 50 }, [read, came(51)], { notices: 1 }],
    ['was read before', { notices: 1, counted_to: 51 }, [read, came(51)], { notices: 1 }],
    ['is pinned', { counted_to: 99 }, [{ key: 'chat:1', patch: { top_status: 1 } }], { top_status: 1 }],
    [
      'has nothing to do with others',
      { notices: 2, counted_to: 1 },
      [{ ...came(9), key: 'notice:1' }],
      { notices: 2 },
    ],
    ['knows all if it says nothing', { notices: 2 }, [came(51)], { notices: 2 }],
  ])('%s', (_name, fetched, changes, expected) =>
    expect(mergeSessions([session(1, fetched)], shown, { asked: shown, changes })[0]).toMatchObject(expected),
  )
  test('an empty one empties it', () => expect(mergeSessions([], shown, { asked: shown })).toEqual([]))
})

describe('a new message', () => {
  test.each([
    ['of someone else counts', message(), false, { notices: 1, des: 'hi', time: 20 }],
    ['in the open chat does not', message(), true, { notices: 0, des: 'hi', notice_call_num: 0 }],
    ['of mine, from another device, does not', message({ uid: '1' }), false, { notices: 0 }],
    ['that is a tip does not', message({ type: 0 }), false, { notices: 0 }],
    ['with a nickname is no recall', message({ real_name: 'Li' }), false, { des: 'hi' }],
    ['without text shows its kind', message({ type: 2, content: '' }), false, { des: '[图片]' }],
    ['that names me is marked', message({ call_uids: '3, 1' }), false, { notice_call_num: 1 }],
  ])('%s', (_name, pushed, open, expected) => {
    expect(withMessage(session(1), pushed, { me: ME, open })).toMatchObject(expected)
  })

  // Entries are compared whole, so 11 doesn't name 1. A 0 names everybody but the writer.
  test.each([
    ['0', 2, true],
    ['0', 1, false],
    ['1', 2, true],
    ['11', 2, false],
    ['', 2, false],
  ])('call_uids "%s" of %s names me: %s', (call_uids, uid, named) =>
    expect(mentions({ call_uids, uid }, ME)).toBe(named),
  )
})

test('in a group the last line keeps who has written it', () => {
  const said = (type: number, more: Partial<ChatMessage> = {}) =>
    lastLine(withMessage(session(1, { type }), message({ name: '陈思雨', ...more }), { me: ME, open: false }))
  expect(said(2)).toBe('陈思雨：hi')
  expect(said(2, { type: 2, content: '' })).toBe('陈思雨：[图片]')
  expect(said(2, { type: 0, content: '“陈思雨”退出了群聊' })).toBe('“陈思雨”退出了群聊')
  expect(said(1)).toBe('hi')
  const recall = { id: 5, uid: 2, nickname: '李' }
  // Starts with a writer to show that a recall clears it; otherwise that name would stand before
  // the recall text.
  const before = session(1, { type: 2, last_writer: '陈思雨' })
  expect(lastLine(withRecall(before, recall, { me: ME, open: false }))).toBe('"李"撤回一条消息')
})

test('a recall changes the preview, and brings the numbers of the service', () => {
  const before = session(1, { notices: 2, notice_call_num: 1 })
  const closed = { me: ME, open: false }
  const recall = { id: 5, uid: 2, nickname: '李', notices: 1, notice_call_num: 0 }
  const des = '"李"撤回一条消息'
  expect(withRecall(before, recall, closed)).toMatchObject({ des, notices: 1, notice_call_num: 0, time: 10 })
  expect(withRecall({ ...before, notices: 0 }, recall, { me: ME, open: true })).toMatchObject({ notices: 0 })
  // Without numbers in the recall the session keeps its own 2.
  expect(withRecall(before, { id: 5, uid: 1 }, closed)).toMatchObject({ des: '你撤回一条消息', notices: 2 })
})

test('muted sessions stay out of the badge', () => {
  const list = [
    session(1, { notices: 2 }),
    session(2, { notices: 5, notice_status: 0 }),
    session(3, { notices: 3 }),
  ]
  expect(unreadTotal(list)).toBe(5)
})
