// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { toast } from '@/core/message.ts'
import type { ChatSession } from './types.ts'
import { useJumps } from './jumps.ts'
import { chatState } from './store/state.ts'

const route = reactive({ name: 'Message', query: {} })
vi.mock('vue-router', () => ({ useRoute: () => route }))
vi.mock('@/core/message.ts')

const chat = vi.hoisted(() => ({ open: vi.fn(), openAt: vi.fn(), session: undefined as unknown }))
vi.mock('./store/store.ts', () => ({ useChat: () => chat }))
const list = vi.hoisted(() => ({ fetchSession: vi.fn(), loadSessions: vi.fn(), putSession: vi.fn() }))
vi.mock('./sessions/list.ts', () => list)

const session = (id: number, more: Partial<ChatSession> = {}) =>
  ({ id, group_id: id + 100, type: 1, name: `会话${id}`, notices: 0, ...more }) as ChatSession
const approvals = session(7, { type: 0, notice_type: 1 })
const shown = { opened: vi.fn(), found: vi.fn() }
async function ask(query: object) {
  route.query = { title: 'message', ...query }
  for (let turn = 0; turn < 10; turn++) await nextTick()
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  route.query = {}
  chatState.sessions = [approvals, session(7), session(8)]
  const scope = effectScope()
  scope.run(() => useJumps(shown))
  return () => scope.stop()
})

it.each([
  ['a chat', { type: 'id', id: '107', chat_id: '7' }, 'chat 7'],
  ['a chat that is not listed', { type: 'id', chat_id: '9' }, 'chat 9'],
  ['a chat that is gone', { type: 'id', chat_id: '10' }, undefined],
  ['the notices of a kind', { type: 'notice_type', id: '1' }, 'notice 7'],
  ['notices that nobody got', { type: 'notice_type', id: '4' }, undefined],
])('opens %s', async (_what, query, expected) => {
  list.fetchSession.mockImplementation(async (id) => (id === '9' ? session(9, { notices: 3 }) : undefined))
  await ask(query)
  const opened = chat.open.mock.calls.map(([one]) => `${one.type ? 'chat' : 'notice'} ${one.id}`)
  expect(opened).toEqual(expected ? [expected] : [])
  expect(shown.opened).toHaveBeenCalledTimes(opened.length)
})

it('opens only what was asked for last', async () => {
  let answer = (_: ChatSession) => {}
  list.fetchSession.mockImplementation(() => new Promise((give) => (answer = give)))
  await ask({ type: 'id', chat_id: '9' })
  await ask({ type: 'id', chat_id: '8' })
  answer(session(9))
  await nextTick()
  await nextTick()
  expect(chat.open.mock.calls.map(([{ id }]) => id)).toEqual([8])
})

it.each([
  [{ group_id: '107' }, true, undefined],
  [{ group_id: '107' }, false, '未找到该消息，可能已被撤回或未同步到本地'],
  [{ group_id: '999' }, true, '未找到对应会话'],
])('goes to a message of %o, or says why not', async (query, isThere, said) => {
  chat.session = session(7)
  chat.openAt.mockResolvedValue(isThere)
  await ask({ ...query, scrollToMessageId: '55' })
  expect(shown.found.mock.calls).toEqual(said ? [] : [['55']])
  expect(vi.mocked(toast.warning).mock.calls.flat()).toEqual(said ? [said] : [])
})
