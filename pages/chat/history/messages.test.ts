/*
 * Checks the rules for single messages and for lists of them: how a raw record becomes a message,
 * where it belongs, what a page of the service changes, and what a recall leaves behind. Most
 * cases send raw records through receiveMessage first, so they also depend on its conversions. The
 * functions under test keep no state, so a case needs only its input and the expected result,
 * mostly as ids in order.
 */
import { describe, expect, test } from 'vitest'
import {
  withReadMarks,
  newsSince,
  order,
  putMessage,
  confirmPage,
  rankTips,
  recallTip,
  receiveMessage,
  toIds,
  withMembers,
} from './messages.ts'
import type { ChatMessage } from '../types.ts'

const ME = 1
/**
 * The given fields come last, so a case can replace the author 2, who is not the reader.
 */
const receive = (raw: Record<string, unknown>) => receiveMessage({ group_id: 7, uid: 2, ...raw }, ME)
/** Messages by id; the time rises with it. */
const list = (...ids: number[]) => ids.map((id) => receive({ id, time: id, content: `m${id}` }))
const ids = (messages: readonly ChatMessage[]) => messages.map((one) => one.id)

describe('a received message', () => {
  test('cannot say what only this client may know', () => {
    const message = receive({
      id: 5,
      type: 3,
      isMe: true,
      preview: 'blob:x',
      revoke_content: 'x',
      file_info: JSON.stringify({
        name: 'a.pdf',
        path: 'https://x/a.pdf',
        local_file_info: 'C:/evil.exe',
        _useRemote: true,
      }),
      quote_info: { type: 3, path: 'https://x/b.pdf', local_file_info: '/etc/passwd' },
    })
    // `isMe` is worked out from the author and ignores the value sent. The ending comes from the
    // file name, as none was given.
    expect(message).toMatchObject({ isMe: false, file_info: { name: 'a.pdf', ext: 'pdf' } })
    // Searches the whole message as text, so a local path left inside the file or the quote is
    // found as well.
    expect(JSON.stringify(message)).not.toMatch(/evil|passwd|blob|revoke_content/)
  })

  test.each([
    [{}, 1],
    [{ messages_type: '3' }, 3],
    [{ type: 2, file_info: { name: 'scan.TIFF' } }, 3],
    [{ type: 2, is_emoji: 1, file_info: { name: 'scan.tif' } }, 2],
  ])('%o has the type %s', (raw, type) => expect(receive(raw).type).toBe(type))

  test('carries its time in seconds, however it was written', () => {
    expect(receive({ time: 1_700_000_000_000 }).time).toBe(1_700_000_000)
    expect(receive({ time: '1700000000' }).time).toBe(1_700_000_000)
    // Only a lower bound, since the text names no time zone; the date lies far enough above it for
    // any zone.
    expect(receive({ time: '2026-03-11 10:00:00' }).time).toBeGreaterThan(1_700_000_000)
  })
})

test('names come from the members, also in quotes; strangers keep their own', () => {
  const quoting = receive({ id: 1, real_name: 'old', quote_info: { type: 1, uid: 3, real_name: 'older' } })
  const stranger = receive({ id: 2, uid: 9, nickname: 'guest' })
  // The member's uid '2' must match the number 2 in the message. Author 9 is no member, so the
  // nickname that filled both of his names stays.
  const [first, second] = [quoting, stranger].map(
    withMembers([
      { uid: '2', name: '李四' },
      { uid: 3, name: '王五' },
    ]),
  )
  expect(first).toMatchObject({ name: '李四', quote_info: { real_name: '王五' } })
  expect(second).toMatchObject({ name: 'guest', real_name: 'guest' })
})

test('a message takes its place by time, and the same one only once', () => {
  // It shares its second with message 2, where the higher id goes later, and message 3 has a later
  // time.
  const late = receive({ id: 9, time: 2, content: 'late' })
  expect(ids(putMessage(list(1, 2, 3), late))).toEqual([1, 2, 9, 3])
  // The id is text here, yet equal time and equal number put it exactly on the old one, which is
  // updated and not doubled.
  const again = putMessage(list(1, 2), receive({ id: '2', time: 2, content: 'new', read_status: 1 }))
  expect(again).toHaveLength(2)
  expect(again[1]).toMatchObject({ content: 'new', read_status: 1 })
})

describe('a page of the service', () => {
  const confirmed = (head: number[], page: number[], isEnd: boolean, tail: number[]) => {
    const result = confirmPage(list(...head), { list: list(...page), isEnd }, list(...tail))
    return [ids(result.older), ids(result.page)]
  }

  // In the first case the page starts at 2, so only 1 still lies before it; 3 and 5 aren't listed
  // and fall away. In the third, 6 and 7 are in the certain tail, so just 5 is left of the page.
  test.each([
    ['takes away what it no longer has', [1, 2, 3, 4, 5], [4, 2], false, [6], [[1], [2, 4]]],
    ['that is the last one leaves nothing before it', [1, 2, 3], [3, 2], true, [6], [[], [2, 3]]],
    ['leaves out what is certain', [1, 2], [7, 6, 5], false, [6, 7, 8], [[1, 2], [5]]],
    ['with nothing on it empties the chat', [1, 2], [], true, [], [[], []]],
  ])('%s', (_name, head, page, isEnd, tail, expected) =>
    expect(confirmed(head, page, isEnd, tail)).toEqual(expected),
  )

  test('never takes back a read mark, and leaves the local copy of a file', () => {
    const shown = [
      { ...list(1)[0]!, read_status: 1, file_info: { path: 'https://x/a', local_file_info: '/cache/a' } },
    ]
    // The fresh record says unread and knows no local path. The higher read mark wins, and the
    // file's fields are merged, not replaced.
    const fresh = [receive({ id: 1, time: 1, read_status: 0, file_info: { path: 'https://x/a' } })]
    expect(confirmPage(shown, { list: fresh, isEnd: true }, []).page[0]).toMatchObject({
      read_status: 1,
      file_info: { local_file_info: '/cache/a' },
    })
  })
})

describe('a recall', () => {
  test('leaves its tip where the message stood, though many came in that second', () => {
    const tip = { type: 0, content: '"李"撤回了一条消息' }
    // All share one second, so only rank or id can order them, and the tips' own high ids would
    // put them last.
    const said = [1, 2, 900_003, 900_004, 5, 900_006].map((id) =>
      receive({ id, time: 50, ...(id > 900_000 && tip) }),
    )
    // rankTips wants the newest first, hence the reversing on both sides. Tip 900003 follows 2 and
    // gets rank 2.001.
    const older = rankTips(said.slice(0, 3).reverse()).reverse()
    // Tip 900004 has nothing older on its page, so it takes 4.5 from message 5 after it. Tip
    // 900006 gets 5.001.
    const newer = rankTips(said.slice(3).reverse()).reverse()
    expect(ids([...newer, ...older].sort(order))).toEqual(ids(said))
    // Rank 7 lies above 5.001, so a new message goes to the end although its id is far below those
    // of the tips.
    expect(ids(putMessage([...older, ...newer], receive({ id: 7, time: 50 }))).at(-1)).toBe(7)
    // A tip made here takes the rank of its message, 2, and needs no neighbours.
    const own = recallTip(receive({ id: 2, time: 50 }), { id: 2, revoke_tips_msg_id: 900_002 }, 60, ME)
    expect(ids([own, ...list(1)].map((one) => ({ ...one, time: 50 })).sort(order))).toEqual([1, 900_002])
  })

  test('leaves a tip in the place of the message; only the own text can be written anew', () => {
    const own = receive({ id: 5, uid: 1, time: 50, content: 'oops', call_uids: '7' })
    const tip = recallTip(own, { id: 5, revoke_tips_msg_id: 6 }, 1000, ME)
    // The time is the moment of the recall plus 240 seconds: 1000 + 240 = 1240.
    const rewrite = { revoke_content: 'oops', revoke_call_uids: '7', revoke_exit_expire_time: 1240 }
    expect(tip).toMatchObject({
      id: 6,
      type: 0,
      time: 50,
      content: '你撤回了一条消息',
      itemType: 1,
      ...rewrite,
    })
    // The service has forgotten what was said.
    const listed = receive({ id: 6, uid: 1, time: 50, type: 0, content: tip.content, call_uids: '' })
    // The service's record has no `revoke_` fields at all, so the known ones outlive the update.
    // Its empty `call_uids` does no harm, as the old value was kept under another name.
    expect(confirmPage([tip], { list: [listed], isEnd: true }, []).page).toMatchObject([rewrite])
    const other = recallTip(list(5)[0]!, { id: 5, uid: 2, nickname: '李' }, 1000, ME)
    expect(other.content).toBe('"李"撤回了一条消息')
    expect(other.revoke_content).toBeUndefined()
  })
})

test('read marks reach the listed messages, whichever way the ids are written', () => {
  expect([toIds([1, ' 2 ', '']), toIds(3), toIds(' 4 , 5 ,'), toIds(undefined)]).toEqual([
    ['1', '2'],
    ['3'],
    ['4', '5'],
    [],
  ])
  const shown = list(1, 2)
  expect(withReadMarks(shown, new Set(['2'])).map((one) => one.read_status)).toEqual([undefined, 1])
  // The very same list must come back, so a caller can tell by identity that nothing changed.
  expect(withReadMarks(shown, new Set(['8']))).toBe(shown)
})

// The two lists are the conversation before and after. -1 and 101 get the same request id, 7_1:
// one message, first waiting and then with an id from the service. As the reader's own it never
// counts as received.
test.each<[string, number[], number[], ReturnType<typeof newsSince>]>([
  ['others have written', [1, 2], [1, 2, 3, 4], { received: 2, sent: false }],
  ['the same while an own message waits', [1, 2, -1], [1, 2, 3, -1], { received: 1, sent: false }],
  ['older ones were loaded', [5, -1], [3, 4, 5, -1], { received: 0, sent: false }],
  ['the person sends', [1, -1], [1, -1, -2], { received: 0, sent: true }],
  ['the person sends in a new chat', [], [-1], { received: 0, sent: true }],
  ['what was sent has arrived', [1, -1], [1, 101], { received: 0, sent: false }],
])('news at the end: %s', (_name, before, now, news) => {
  // Below zero: it waits to be sent. From 100 on: it was sent from here.
  const said = (ids: number[]) =>
    ids.map((id) =>
      id < 0 || id > 100
        ? { ...receive({ request_id: `7_${Math.abs(id) % 100}` }), isMe: true, id: id > 0 ? id : undefined }
        : receive({ id }),
    )
  expect(newsSince(said(before), said(now))).toEqual(news)
})
