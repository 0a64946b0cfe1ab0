/*
 * Drives useRecord with a `load` whose answers each test gives by hand, then reads the state, data
 * and error it settles on. The mocked failureText has one fixed text, so meeting that text proves
 * that a rejected request was handled, not a refusal.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { useRecord } from './record.ts'

vi.mock('@/core/message.ts')
vi.mock('@/core/http.ts', () => ({ failureText: () => '网络连接失败' }))

const load = vi.fn<(id: number) => Promise<ServiceReply<string>>>()
const reply = (data: string, code = 200, msg = '') => ({ code, msg, data })
/**
 * A timer runs after the promise callbacks already waiting, so the replies have been worked in by
 * then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))
beforeEach(() => void vi.clearAllMocks())

it('shows the record of the last id only, and nothing while it loads', async () => {
  const answers: ((reply: ServiceReply<string>) => void)[] = []
  load.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const id = ref(1)
  const record = useRecord(id, load)
  id.value = 2
  await nextTick()
  answers[1]!(reply('second'))
  // The older request answers last; its number is no longer the newest, so "first" is dropped.
  answers[0]!(reply('first'))
  await settled()
  expect([record.state, record.data]).toEqual(['ready', 'second'])
  id.value = 3
  await nextTick()
  expect([record.state, record.data]).toEqual(['loading', undefined])
  // 0 counts as no id: the state becomes "none" and nothing is requested.
  id.value = 0
  await nextTick()
  expect(record.state).toBe('none')
})

it('tells a refusal from a failure, and can try again', async () => {
  load.mockResolvedValueOnce(reply('secret', 422, '没有权限'))
  const record = useRecord(1, load)
  await settled()
  // The refused reply did bring data, which must not get through.
  expect([record.state, record.data, record.error]).toEqual(['refused', undefined, '没有权限'])
  load.mockRejectedValueOnce(new Error())
  await record.reload()
  expect([record.state, record.error]).toEqual(['failed', '网络连接失败'])
  load.mockResolvedValueOnce(reply('a'))
  await record.reload()
  // A record is on show now, so the failure leaves "a" in place and goes to a toast; the earlier
  // one, with nothing to show, went into `error`.
  load.mockRejectedValueOnce(new Error())
  await record.reload()
  expect([record.state, record.data]).toEqual(['ready', 'a'])
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('网络连接失败')
})
