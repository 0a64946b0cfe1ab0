/*
 * Turns sessions into rows of the local store and looks at the keys they get.
 */
import { expect, it } from 'vitest'
import { sessionFromCacheRow, sessionToCacheRow } from './cache.ts'
import { receiveSession } from './sessions.ts'

/**
 * Passing through JSON drops undefined fields, as storing text would. The 9 is the company, which
 * a chat's row doesn't take over.
 */
const back = (session: Parameters<typeof sessionToCacheRow>[0]) =>
  sessionFromCacheRow(JSON.parse(JSON.stringify(sessionToCacheRow(session, 9))) as never)

it('keeps a chat under its conversation, and gives it back with its own number', () => {
  const chat = receiveSession({ id: 31, group_id: 7, type: 2, name: '研发中心', members: [{ uid: 1 }] })
  expect(sessionToCacheRow(chat, 9).id).toBe('7')
  expect(back(chat)).toMatchObject([{ id: 31, group_id: 7, name: '研发中心', members: [{ uid: 1 }] }])
})

// The expected keys are `7`, `chat:7` and `notice:7`: a `group_id` of 0 counts as no conversation.
it('tells chats, conversations and notification sessions of one number apart', () => {
  const keys = [
    { id: 1, group_id: 7, type: 1 },
    { id: 7, group_id: 0, type: 1 },
    { id: 7, type: 0 },
  ].map((one) => sessionToCacheRow(receiveSession(one), 9).id)
  expect(new Set(keys).size).toBe(3)
})

it('leaves out a row that does not know its chat', () => {
  expect(sessionFromCacheRow({ id: '7', type: 2, time: 0, top_status: 0 })).toEqual([])
})
