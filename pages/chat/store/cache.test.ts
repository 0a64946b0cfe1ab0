/*
 * Checks what the local store's rows keep of sessions and messages: the key a session is written
 * under, and how rows with missing or damaged details are read.
 */
import { expect, it } from 'vitest'
import { rowToMessage, sessionFromCacheRow, sessionToCacheRow } from './cache.ts'
import { receiveSession } from '../sessions/rules.ts'

/**
 * The trip through JSON leaves plain data only, so the session must be rebuilt without help from
 * the original objects.
 */
const back = (session: Parameters<typeof sessionToCacheRow>[0]) =>
  sessionFromCacheRow(JSON.parse(JSON.stringify(sessionToCacheRow(session, 9))) as never)

it('keeps a chat under its conversation, and gives it back with its own number', () => {
  const chat = receiveSession({ id: 31, group_id: 7, type: 2, name: '研发中心', members: [{ uid: 1 }] })
  expect(sessionToCacheRow(chat, 9).id).toBe('7')
  expect(back(chat)).toMatchObject([{ id: 31, group_id: 7, name: '研发中心', members: [{ uid: 1 }] }])
})

it('tells chats, conversations and notification sessions of one number apart', () => {
  // The keys are `7`, then `chat:7` because a group of 0 counts as none, and `notice:7`.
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

it('reads messages that earlier versions kept, whatever is left of their details', () => {
  const row = { id: 5, group_id: '7', uid: 2, time: 10, read_status: 1, isMe: 0, messages_type: 3 }
  const info = JSON.stringify({ name: 'a.pdf', path: 'https://x/a.pdf' })
  const read = (data: string) => rowToMessage({ ...row, data } as never)
  expect(read(JSON.stringify({ file_info: info, type: 3 }))).toMatchObject({
    file_info: { name: 'a.pdf', ext: 'pdf' },
    isMe: false,
  })
  // Unreadable details count as empty, so the type comes from the `messages_type` column.
  expect(read('{broken')).toMatchObject({ id: 5, type: 3, content: '' })
})
