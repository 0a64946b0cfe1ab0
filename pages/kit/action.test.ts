/*
 * Checks what useAction promises to a button: one call for a burst of clicks, one message for each
 * failure, and no call without a yes. Messages and the service are mocks, and the clock is faked,
 * so the tests step over the 800 ms throttle by hand.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ServiceReply } from '@/core/http.ts'
import { confirm, toast } from '@/core/message.ts'
import { useAction } from './action.ts'

vi.mock('@/core/message.ts')
vi.mock('@/core/http.ts', () => ({ failureText: (reason: unknown) => (reason as { said: string }).said }))

const reply = (code: number, msg = '', data: unknown = null): ServiceReply => ({ code, msg, data })
const call = vi.fn<(id: number) => Promise<ServiceReply>>()
const then = vi.fn()
beforeEach(() => {
  vi.clearAllMocks()
  // The throttle reads performance.now, so that clock has to be faked too for advanceTimersByTime
  // to move it.
  vi.useFakeTimers()
})

it('runs once for a burst of clicks and is busy until all is done', async () => {
  let answer = (_: ServiceReply) => {}
  call.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const action = useAction(call, { ok: '已保存', then })
  // run sets busy before its first await, so the second call in the same tick already gets null.
  const [first, second] = [action.run(1), action.run(1)]
  expect(action.busy).toBe(true)
  // Five seconds are well past the throttle, so the next null can only come from busy.
  vi.advanceTimersByTime(5000)
  expect(await action.run(1)).toBeNull()
  answer(reply(200, '', 'data'))
  expect(await first).toMatchObject({ code: 200 })
  expect(await second).toBeNull()
  expect(then).toHaveBeenCalledExactlyOnceWith('data', 1)
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('已保存')
  expect(action.busy).toBe(false)
})

it.each([
  ['a refusal', () => Promise.resolve(reply(422, '不能删除自己')), ['不能删除自己']],
  ['a lost connection', () => Promise.reject({ said: '网络连接失败' }), ['网络连接失败']],
  ['what was told already', () => Promise.reject({ said: '' }), []],
])('tells %s once, and goes no further', async (what, answer, said) => {
  // The answers are functions, so a rejected promise is made only when run is there to catch it.
  call.mockImplementation(answer)
  const refused = vi.fn()
  const action = useAction(call, { ok: '好', then, refused })
  expect(await action.run(1)).toBeNull()
  expect(vi.mocked(toast.error).mock.calls.flat()).toEqual(said)
  expect([then.mock.calls.length, vi.mocked(toast.success).mock.calls.length]).toEqual([0, 0])
  // What was refused may have changed since it was shown.
  expect(refused).toHaveBeenCalledTimes(Number(what === 'a refusal'))
  vi.advanceTimersByTime(800)
  // The machine's clock may have been set back meanwhile.
  vi.setSystemTime(Date.now() - 3_600_000)
  // Only the date went back an hour. A throttle measured by date would see a negative gap and
  // swallow this click.
  await action.run(2)
  expect(call).toHaveBeenLastCalledWith(2)
})

it('asks first, with words for the row, and does nothing without a yes', async () => {
  call.mockResolvedValue(reply(200))
  const action = useAction(call, { ask: { text: (id: number) => `删除${id}？`, title: '温馨提示' } })
  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await action.run(7)
  expect(confirm).toHaveBeenCalledWith('删除7？', { title: '温馨提示' })
  expect(call).not.toHaveBeenCalled()
  // The declined run started the throttle as well, so it has to pass before the next click counts.
  vi.advanceTimersByTime(800)
  await action.run(7)
  expect(call).toHaveBeenCalledTimes(1)
})
