/*
 * Plays requests against a test service and compares the replies with what they must hold. Most
 * cases are data: a story lists requests, payloads and the part of the reply that counts, and its
 * steps run in order on one store, so later ones read what earlier ones wrote. Ownership and local
 * copies have tests of their own, because they switch the company or change the disk between
 * steps. A further test compares the service's handlers with the requests that were played, so a
 * new request without a story fails there.
 */
import { database as ask, type Request } from '@bridge'
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { testService } from './testing.ts'

/**
 * The clock stands at this millisecond during a test, so stored times can be compared exactly, as
 * in `expires_at: NOW + 7 * DAY`.
 */
const NOW = 1_750_000_000_000
const DAY = 86_400_000

/** One request after the other on an empty store, each with what its reply must hold. */
type Step = [request: Request<never, unknown>, payload: unknown, reply: unknown]
/**
 * Infers the request's types and then casts them away, so that steps for different requests fit in
 * one array. The payload is `unknown`, which lets a story send malformed input such as `'no list'`
 * where a list of messages belongs.
 */
const step = <P, Reply>(
  request: Request<P, Reply>,
  payload: unknown,
  reply: Partial<Reply> | object,
): Step => [request as unknown as Request<never, unknown>, payload, reply]
/**
 * Without an argument any text passes as the error, for refusals whose wording doesn't matter to
 * the story.
 */
const fails = (error: unknown = expect.any(String)) => ({ success: false, error })
/**
 * Objects inside `data` may hold more fields than are named here, but arrays must agree in length:
 * `gives([])` demands an empty list, and `gives(null)` exactly null.
 */
const gives = (data: unknown) => ({ success: true, data })

/**
 * Replaced before each test, so helpers have to read it when they are called and must not keep a
 * copy.
 */
let service: ReturnType<typeof testService>
/**
 * Account and employee stay the same from call to call and only the company changes. Without an
 * argument the company is unknown, which the test on refused writes relies on.
 */
const signIn = (customer_id?: number) =>
  service.switchUserDatabase({ staff_account_id: 1, staff_id: 3, customer_id })
/**
 * Awaits one step before it sends the next: some requests answer with a promise, and the following
 * step may depend on what they wrote.
 */
async function play(steps: Step[]) {
  // The request's name stands on both sides of the comparison, so that a failure shows which step
  // of a long story it was. Fields of the reply that a step doesn't name are ignored.
  for (const [request, payload, reply] of steps)
    expect([request.name, await service.ask(request, payload)]).toMatchObject([request.name, reply])
}

beforeEach(() => {
  // Only `Date` is faked. Timers stay real, so that nothing asynchronous waits for a clock that no
  // one moves on.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  // Many steps are meant to fail, and what is logged through `console.error` on the way would bury
  // the test output. No test looks at this spy.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  service = testService()
  // Stories run as company 7. Without a company the requests about file records would be refused
  // or find nothing.
  signIn(7)
  // Vitest calls the returned function after the test, which gives the real clock back to whatever
  // runs next.
  return () => void vi.useRealTimers()
})

/**
 * Holds what a session can't do without: `type` and `time` are NOT NULL columns, so `{ id: 79 }`
 * alone is refused. `more` is spread last and can override any field. The id may be a number or
 * text, as the column is TEXT and gives text back.
 */
const session = (id: number | string, more = {}) => ({
  id,
  type: 2,
  time: 1_700_000_000,
  name: `chat ${id}`,
  ...more,
})
/**
 * A complete message of group 77 from user 5. `more` is spread last and only one level deep, so a
 * given `data` replaces the whole object, and `uid: undefined` takes a required field away. Unless
 * a story sets `time`, its messages share the same second, and their order rests on the id alone.
 */
const message = (id: number | string, more = {}) => ({
  id,
  group_id: 77,
  uid: 5,
  time: 1_700_000_000,
  data: { type: 1, content: `message ${id}` },
  ...more,
})
/**
 * Expects exactly these rows in this order and looks at nothing but their ids. The type counts:
 * sessions come back with `'77'`, messages with `3`, as their id columns are TEXT and INTEGER.
 */
const ids = (...list: unknown[]) => gives(list.map((id) => ({ id })))

/**
 * Order within a story matters. Refused batches of sessions, messages or emojis leave nothing
 * behind, while `saveWords` keeps what came before the bad entry: of `'x', 5, 'y'` the `x` stays.
 * In paging, `before` with the time and id of message 4 still returns 3, which has the same time
 * but a smaller id. In the story on expiry all recalls happen at NOW, so age counts from
 * `created_at`: with 30 days, message 31 goes, 29 is too young, and 32 is older but was not
 * recalled.
 */
const stories: Record<string, Step[]> = {
  'sessions: a second save replaces the first; company and order decide the list': [
    // Saved later stands first, but for what is pinned.
    step(ask.saveSession, session(77, { top_status: 1, customer_id: 7 }), { success: true, changes: 1 }),
    step(ask.saveSession, session(77, { top_status: 1, customer_id: 7, name: 'renamed' }), { changes: 1 }),
    step(ask.saveSessions, [session(78), session(3_000_000_000, { customer_id: '8' })], { processed: 2 }),
    step(ask.listSessions, '7', ids('77', '78')),
    step(ask.listSessions, 8, ids('3000000000', '78')),
    step(ask.listSessions, undefined, ids('78')),
    step(ask.getSession, 77, gives({ data: expect.stringContaining('renamed') })),
    step(ask.getSession, 'unknown', gives(null)),
    step(ask.saveSession, { id: 79 }, fails(expect.stringContaining('NOT NULL'))),
    step(ask.saveSessions, [session(80), { id: 81 }], fails()),
    step(ask.getSession, 80, gives(null)),
  ],
  'a session goes with all its messages': [
    step(ask.saveSession, session(77), {}),
    step(ask.saveMessages, [message(1), message(2), message(3, { group_id: '78' })], {
      processed: 2 + 1,
      total: 3,
    }),
    step(ask.deleteSession, '77', { deletedMessages: 2, deletedSessions: 1 }),
    step(ask.deleteSession, '77', { success: true, deletedMessages: 0, deletedSessions: 0 }),
    step(ask.listMessages, { groupId: 78 }, ids(3)),
  ],
  'messages: newest first, by page, by type and before a message; the id breaks a tie': [
    step(
      ask.saveMessages,
      [1, 2, 3, 4].map((id) => message(id, { time: 1_700_000_000 + (id > 2 ? 1 : 0), data: { type: id } })),
      { total: 4 },
    ),
    step(ask.listMessages, { groupId: 77 }, ids(4, 3, 2, 1)),
    step(ask.listMessages, { groupId: '77', limit: 2, offset: 1 }, ids(3, 2)),
    step(ask.listMessages, { groupId: 77, messageType: [2, 4] }, ids(4, 2)),
    step(ask.listMessages, { groupId: 77, messageType: 3 }, ids(3)),
    step(ask.listMessages, { groupId: 77, messageType: [] }, gives([])),
    step(ask.listMessages, { groupId: 77, before: { time: 1_700_000_001, id: '4' } }, ids(3, 2, 1)),
    step(ask.messagesAround, { groupId: 77, messageId: '3', count: 1 }, ids(3, 4)),
    step(ask.messagesAround, { groupId: 77, messageId: 2 }, ids(1, 2, 3, 4)),
    step(ask.messagesAround, { groupId: 78, messageId: 2 }, gives([])),
    step(ask.getMessages, ['2', 9, 1], ids(1, 2)),
  ],
  'a message: its type is a column, its id a number, its time in seconds': [
    step(ask.saveMessage, message('1024', { time: 1_700_000_000_999, data: { type: 3, content: 'a' } }), {
      success: true,
      lastID: 1024,
      changes: 1,
    }),
    step(ask.getMessages, [1024], {
      data: [
        { messages_type: 3, data: '{"content":"a"}', time: 1_700_000_000, send_status: 0, created_at: NOW },
      ],
    }),
    step(ask.saveMessage, { ...message(1025), data: undefined }, { changes: 1 }),
    step(ask.getMessages, [1025], gives([{ messages_type: 1, data: '{}' }])),
    step(ask.saveMessage, message('msg_1'), fails('datatype mismatch')),
    step(ask.saveMessage, { ...message(1), group_id: undefined }, fails(expect.stringContaining('group_id'))),
  ],
  'a batch of messages is saved whole or not at all': [
    step(
      ask.saveMessages,
      [message(1), { ...message(2), uid: undefined }],
      fails(expect.stringContaining('uid')),
    ),
    step(ask.saveMessages, [message(1), { ...message(2), data: undefined }], fails()),
    step(ask.listMessages, { groupId: 77 }, gives([])),
    step(ask.saveMessages, [], { success: true, inserted: 0, updated: 0 }),
    step(ask.saveMessages, 'no list', { success: true, inserted: 0, updated: 0 }),
    step(
      ask.saveMessages,
      [{ id: 1, session_id: 77, sender_id: 5, time: 1, data: { id: 1, type: 2, time: 1 } }],
      {},
    ),
    step(ask.getMessages, [1], gives([{ uid: 5, data: '{"type":2}', messages_type: 2, send_status: 1 }])),
  ],
  'marks on messages': [
    step(
      ask.saveMessages,
      [1, 2, 3].map((id) => message(id, { send_status: 0 })),
      {},
    ),
    step(ask.setSendStatus, { messageId: 1, status: 2 }, { changes: 1 }),
    step(ask.countUnread, 77, gives(2)),
    step(ask.countAllUnread, undefined, gives(2)),
    step(ask.markRead, { sessionId: 77, messageIds: ['2', 1] }, { changes: 1 }),
    step(ask.markRead, { sessionId: '77' }, { changes: 1 }),
    step(ask.markRead, { sessionId: '' }, fails('sessionId不能为空')),
    step(ask.markRead, {}, fails('sessionId不能为空')),
    step(ask.countUnread, 77, gives(0)),
    step(ask.recallMessage, { messageId: 1 }, { changes: 1 }),
    step(ask.recallMessage, { messageId: 2, revokeContent: '"quoted"' }, { changes: 1 }),
    step(ask.getMessages, [1, 2], {
      data: [
        { is_recalled: 1, recall_time: NOW, data: '{"revoke_content":"消息已撤回"}' },
        { data: '{"revoke_content":"\\"quoted\\""}' },
      ],
    }),
    step(ask.deleteMessage, 'abc', { ...fails('无效的 messageId'), changes: 0 }),
    step(ask.deleteMessage, undefined, fails('无效的 messageId')),
    step(ask.deleteMessage, '3', { success: true, changes: 1 }),
  ],
  'searching looks at text and file names, whatever their case': [
    step(
      ask.saveMessages,
      [
        message(1, { data: { content: 'say hello' } }),
        message(2, { data: { file_name: 'HELLO.pdf' } }),
        message(3, { data: { content: { hello: 1 } } }),
        message(4, { group_id: 78, data: { content: 'hello' } }),
      ],
      {},
    ),
    step(ask.searchMessages, { keyword: 'Hello' }, ids(4, 2, 1)),
    step(ask.searchMessages, { keyword: 'Hello', sessionId: 77, limit: 2 }, ids(2, 1)),
    step(ask.searchMessages, { keyword: ' ' }, gives([])),
  ],
  'only recalled messages expire': [
    step(
      ask.saveMessages,
      [29, 31, 32].map((days) => message(days, { created_at: NOW - days * DAY })),
      {},
    ),
    step(ask.recallMessage, { messageId: 29 }, {}),
    step(ask.recallMessage, { messageId: 31 }, {}),
    step(ask.removeOldMessages, { sessionId: 78 }, { deleted: 0, days: 30 }),
    step(ask.removeOldMessages, {}, { deleted: 1, days: 30 }),
    step(ask.listMessages, { groupId: 77 }, ids(32, 29)),
  ],
  'file records': [
    step(ask.saveFileRecord, { id: 'a', url: 'https://x/a', fileName: 'a', isCached: true }, { changes: 1 }),
    step(
      ask.getFileRecord,
      'a',
      gives({ expires_at: NOW + 7 * DAY, access_count: 1, file_size: 0, is_cached: 1 }),
    ),
    step(
      ask.saveFileRecord,
      { id: 'b', url: 'u', fileName: 'b', expiresAt: NOW - 1, downloadTime: NOW + 1 },
      {},
    ),
    step(ask.saveFileRecord, { id: 'c', fileName: 'c' }, fails(expect.stringContaining('url'))),
    step(ask.listFileRecords, undefined, ids('b', 'a')),
    step(ask.removeExpiredFiles, undefined, { changes: 1 }),
    step(ask.setFilePath, { id: 'a', localPath: '/new' }, { changes: 1 }),
    step(ask.recordOpening, { id: 'a_1', fileId: 'a' }, { changes: 1 }),
    step(ask.recordOpening, { id: 'a_1', fileId: 'a' }, fails(expect.stringContaining('UNIQUE'))),
    step(ask.recordOpening, { id: 'z_1', fileId: 'z', openTime: NOW + 5, source: 'chat' }, { changes: 1 }),
    step(ask.setOpeningResult, { id: 'a_1', duration: 9, success: true, errorMessage: '' }, { changes: 1 }),
    step(ask.listOpenings, 20, {
      data: [
        { id: 'z_1', source: 'chat', url: null },
        { id: 'a_1', source: 'unknown', success: 1, duration: 9, error_message: null, local_path: '/new' },
      ],
    }),
    step(ask.listRecentFiles, undefined, gives([{ id: 'a', last_open_time: NOW }])),
    step(ask.deleteFileRecord, 'a', { changes: 1 }),
    step(ask.getFileRecord, 'a', gives(null)),
  ],
  'forbidden words know no case': [
    step(ask.saveWords, ['Bad', 'bad', '你好', 'abc'], gives({ processed: 4, successCount: 4 })),
    step(ask.listWords, undefined, gives(['abc', 'bad', '你好'])),
    step(ask.hasWord, 'BAD', gives({ exists: true })),
    step(ask.deleteWord, 'Bad', { deleted: true }),
    step(ask.deleteWord, 'Bad', { deleted: false }),
    step(ask.saveWords, ['x', 5, 'y'], fails()),
    step(ask.saveWords, 'z', fails()),
    step(ask.listWords, undefined, gives(['abc', 'x', '你好'])),
  ],
  'a setting keeps its last value': [
    step(ask.getConfig, 'version', { success: true }),
    step(ask.setConfig, { key: 'version', value: '1.0.0' }, { changes: 1 }),
    step(ask.setConfig, { key: 'version', value: '2' }, {}),
    step(ask.setConfig, { key: 'version' }, fails(expect.stringContaining('NOT NULL'))),
    step(ask.getConfig, 'version', gives({ value: '2' })),
  ],
  'the emoji set is replaced whole or not at all': [
    step(
      ask.saveEmojis,
      [
        {
          id: 2,
          name: 'b',
          icon: 'i',
          emojis: [
            { emoji_id: 9, emoji_url: 'u9' },
            { emoji_id: 8, emoji_url: 'u8' },
          ],
        },
        { id: -1, name: 'a', icon: 'i' },
      ],
      { categories: 2, emojis: 2 },
    ),
    step(
      ask.saveEmojis,
      [{ id: 1, name: 'c', icon: 'i', emojis: [1, 1].map((emoji_id) => ({ emoji_id })) }],
      fails(),
    ),
    step(ask.listEmojis, undefined, {
      data: [
        { id: -1, name: 'a', icon_local: null, emojis: [] },
        { id: 2, emojis: [{ emoji_id: 8, emoji_url: 'u8', emoji_url_local: null }, { emoji_id: 9 }] },
      ],
    }),
    step(ask.setEmojiPath, { id: 8, localPath: '/8' }, { changes: 1 }),
    step(
      ask.setEmojiPath,
      { id: 8, localPath: '/8', type: 'x' },
      fails(expect.stringContaining('类型参数无效')),
    ),
    step(
      ask.setEmojiPaths,
      [
        { id: 2, localPath: '/2', type: 'category' },
        { id: 9, localPath: '/9' },
        { id: 8, localPath: '/wrong', type: 'x' },
      ],
      { processed: 3 },
    ),
    step(ask.listEmojis, undefined, {
      data: [{}, { icon_local: '/2', emojis: [{ emoji_url_local: '/8' }, { emoji_url_local: '/9' }] }],
    }),
    step(ask.deleteEmoji, { id: 9 }, { deleted: true, changes: 1 }),
    step(ask.deleteEmoji, { id: 9 }, { success: true, deleted: false }),
    step(ask.deleteEmoji, { id: 0 }, fails('表情ID不能为空')),
    step(ask.deleteEmojiCategory, {}, fails('分类ID不能为空')),
    step(ask.deleteEmojiCategory, { id: 2 }, { deleted: true, changes: 1 }),
    step(ask.clearEmojis, undefined, { deletedEmojis: 0, deletedCategories: 1 }),
  ],
  'looking into the store': [
    step(ask.statistics, undefined, gives({ totalFiles: 0, totalHistory: 0, cachedFiles: 0, totalSize: 0 })),
    step(ask.saveMessages, [message(1), message(2)], {}),
    step(ask.saveFileRecord, { id: 'a', url: 'u', fileName: 'a', fileSize: 5, isCached: true }, {}),
    step(
      ask.statistics,
      undefined,
      gives({ cachedFiles: 1, totalSize: 5, chatSessions: 0, chatMessages: 2 }),
    ),
    step(ask.inspect, { action: 'list-tables' }, gives(expect.arrayContaining([{ name: 'chat_messages' }]))),
    step(
      ask.inspect,
      { action: 'table-info', sql: 'emojis' },
      gives(expect.arrayContaining([expect.objectContaining({ name: 'category_id', notnull: 1 })])),
    ),
    step(ask.inspect, { action: 'table-data', sql: 'chat_messages' }, ids(2, 1)),
    step(ask.inspect, { action: 'table-data', sql: 'chat_messages" --' }, fails()),
    step(ask.inspect, { sql: ' select count(*) AS n from chat_messages' }, gives([{ n: 2 }])),
  ],
}

// Vitest spreads each entry into title and steps, so a story is a test of its own and starts on
// its own store after `beforeEach`.
it.each(Object.entries(stories))('%s', (_title, steps) => play(steps))

it('has a story for every request', () => {
  // A request counts as told once a story sends it, whatever reply is expected. The names are what
  // ties it to the service's handlers, which are keyed by them.
  const told = new Set(Object.values(stories).flatMap((steps) => steps.map(([{ name }]) => name)))
  // These five are played in the test on local copies at the end, which needs a real file on the
  // disk. They are added by hand, so this check would not notice if that test stopped sending
  // them.
  for (const { name } of [
    ask.query,
    ask.saveMessageFile,
    ask.getMessageFile,
    ask.findCachedCopy,
    ask.findCachedCopies,
  ])
    told.add(name)
  // Comparing the leftover names with an empty list, instead of counting them, makes a failure
  // print the requests that lack a story.
  expect([...service.handlers.keys()].filter((name) => !told.has(name))).toEqual([])
})

describe('files belong to the employee in his company', () => {
  // The id and the two columns that are NOT NULL; a save needs no more than these.
  const file = { id: 'a', url: 'u', fileName: 'a' }

  it('hides the records of another company, and the last save owns a record', async () => {
    // Both records are written as company 7, which `beforeEach` has signed in.
    await play([step(ask.saveFileRecord, file, {}), step(ask.recordOpening, { id: '1', fileId: 'a' }, {})])
    signIn(8)
    // For company 8 the record looks absent, and deleting it changes 0 rows instead of failing.
    // The last step saves the same id again; as the id is the primary key there is still one row,
    // and from now on it belongs to company 8.
    await play([
      step(ask.getFileRecord, 'a', gives(null)),
      step(ask.listOpenings, 20, gives([])),
      step(ask.deleteFileRecord, 'a', { changes: 0 }),
      step(ask.saveFileRecord, file, { changes: 1 }),
    ])
    signIn(7)
    // Company 7 has lost the file record to the later save, but its opening was not saved again
    // and is still listed. With no file record of its own to go with it, the opening's `file_name`
    // is null.
    await play([
      step(ask.getFileRecord, 'a', gives(null)),
      step(ask.listOpenings, 20, gives([{ file_name: null }])),
    ])
  })

  it('refuses to write and finds nothing while the company is unknown', async () => {
    // With no `customer_id` the company is unknown, the state in which `owned` gives its fixed
    // reply and never reaches the statement.
    signIn()
    // The three writes that name a file are refused, each with its own wording. The rest succeed
    // with an empty result, clearing expired files included, so a caller can't tell an unknown
    // company from an empty list.
    await play([
      step(ask.saveFileRecord, file, fails('用户信息未初始化，无法保存文件缓存')),
      step(ask.recordOpening, { id: '1', fileId: 'a' }, fails('用户信息未初始化，无法记录打开历史')),
      step(ask.setFilePath, { id: 'a', localPath: 'x' }, fails('用户信息未初始化，无法更新文件路径')),
      step(ask.getFileRecord, 'a', gives(null)),
      step(ask.removeExpiredFiles, undefined, { success: true, changes: 0 }),
      step(ask.listFileRecords, 5, gives([])),
      step(ask.listOpenings, 5, gives([])),
      step(ask.listRecentFiles, 5, gives([])),
    ])
  })
})

// Follows one file from being saved for a message, through the ways to find it, to its removal
// from the disk. The replies change with the disk, though no request deletes the record.
it('finds the local copies of message files for as long as they exist', async () => {
  const path = join(service.folder, 'report.pdf')
  // The file has to be real, as a copy counts only while it exists on the disk.
  writeFileSync(path, 'content')
  // `size` is 0 although the file holds 7 bytes, so the reply doesn't measure the file itself.
  // `type` is the extension with its dot.
  const found = { cached: true, localPath: path, fileInfo: { name: 'report.pdf', size: 0, type: '.pdf' } }
  // A miss is a success as well; callers have to look at `cached`, not at `success`.
  const missing = { success: true, cached: false, localPath: null }
  // One save touches both the message and the file cache, and the copy is then found by a url made
  // from the message id or by its file name. In a batch each result carries the fields of its
  // query, here `mine`, and a query with neither url nor name is a miss, while alone it is
  // refused. The record made for a message does not show up among the employee's file records.
  await play([
    step(ask.saveMessage, message(55), {}),
    step(ask.saveMessageFile, { messageId: 55, localPath: path }, { messageChanges: 1, cacheChanges: 1 }),
    step(ask.getMessageFile, 55, { success: true, data: path, exists: true }),
    step(ask.findCachedCopy, { url: 'message://55', fileName: 'other' }, found),
    step(ask.findCachedCopy, { fileName: 'report.pdf' }, found),
    step(ask.findCachedCopy, {}, fails('必须提供url或fileName参数')),
    step(ask.findCachedCopies, [{ url: 'message://55', mine: 1 }, { mine: 2 }], {
      results: [
        { ...found, mine: 1 },
        { mine: 2, cached: false, localPath: null },
      ],
    }),
    step(ask.findCachedCopies, null, { success: true, results: [] }),
    step(ask.listFileRecords, 9, gives([])),
  ])
  // Only the file goes; message and cache record still name its path.
  rmSync(path)
  // The order of the first two steps counts: the first request finds the file gone, refuses and
  // forgets the path, so the second succeeds with null. By the time the table is read its row is
  // marked `deleted` but still there, and a repeated lookup stays a miss.
  await play([
    step(ask.getMessageFile, 55, { ...fails('本地文件不存在'), exists: false }),
    step(ask.getMessageFile, 55, { success: true, data: null, exists: false }),
    step(ask.findCachedCopy, { url: 'message://55' }, missing),
    step(ask.query, { sql: 'SELECT cache_status FROM file_cache' }, gives([{ cache_status: 'deleted' }])),
    step(ask.findCachedCopy, { url: 'message://55' }, missing),
  ])
})
