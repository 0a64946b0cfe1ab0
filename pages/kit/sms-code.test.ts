/*
 * Drives the code button with a mocked request and a faked clock, to show that only a successful
 * reply starts the count-down. Each test builds its own button, while the mocks are shared and
 * therefore cleared before each. What the user is told is read from the mocked `toast`.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { Unreachable } from '@/core/comeback.ts'
import { effectScope } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { useSmsCode } from './sms-code.ts'

vi.mock('@/core/message.ts')
vi.mock('@/core/http.ts', () => ({ failureText: () => '网络连接失败' }))

const request = vi.fn<() => Promise<ServiceReply>>()
/**
 * `useSmsCode` registers `onScopeDispose`, which needs an active effect scope; outside a component
 * this one provides it.
 */
const button = () => effectScope().run(() => useSmsCode(request))!
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
})

it.each([
  ['a refusal', () => Promise.resolve({ code: 422, msg: '发送过于频繁', data: null }), '发送过于频繁'],
  ['a lost connection', () => Promise.reject(new Unreachable()), '网络连接失败'],
])('after %s it says so, and another code can be asked for', async (_what, answer, said) => {
  request.mockImplementation(answer)
  const sms = button()
  await sms.send()
  expect(vi.mocked(toast.error).mock.calls).toEqual([[said]])
  expect(toast.success).not.toHaveBeenCalled()
  // Neither failure reaches `then`, so `left` is still 0 and the button is free at once.
  expect(sms).toMatchObject({ waiting: false, label: '获取验证码' })
})

it('sends one code a minute', async () => {
  request.mockResolvedValue({ code: 200, msg: '', data: null })
  const sms = button()
  await sms.send()
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('验证码已发送.')
  // 59 ticks bring `left` from 60 to 1, and `send` returns without a request. The tick after that
  // reaches 0, stops the timer and lets the next one through.
  vi.advanceTimersByTime(59_000)
  await sms.send()
  expect(sms.label).toBe('1秒后重新获取')
  expect(request).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1000)
  await sms.send()
  expect(request).toHaveBeenCalledTimes(2)
})
