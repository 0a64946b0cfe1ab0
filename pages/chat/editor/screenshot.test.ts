// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { toast } from '@/core/message.ts'
import { captureScreenshot } from './screenshot.ts'

vi.mock('@/core/message.ts')
/**
 * Mock factories are lifted above the imports, so what they use has to be hoisted too.
 */
const insertFiles = vi.hoisted(() => vi.fn())
const chat = vi.hoisted(() => ({ editor: { insertFiles } as object | null }))
vi.mock('../store/store.ts', () => ({ useChat: () => chat }))

// Each row holds the outcome, the host's answer, how many insertions are expected and which errors
// are shown.
it.each([
  ['was taken', async () => ({ type: 'ok', path: btoa('png') }), 1, []],
  ['was given up', async () => ({ type: 'cancel' }), 0, []],
  ['failed', () => Promise.reject(new Error('没有权限')), 0, ['截图失败：没有权限']],
])('shows the window again after a picture %s', async (_what, openScreenshot, pictures, said) => {
  const steps: string[] = []
  window.hostBridge = {
    hideMainWindow: async () => void steps.push('hide'),
    showMainWindow: async () => void steps.push('show'),
    openScreenshot,
  } as never
  // The mocks are shared by the rows, so calls left from an earlier row would be counted here.
  insertFiles.mockClear()
  vi.mocked(toast.error).mockClear()
  await captureScreenshot(true)
  expect(steps).toEqual(['hide', 'show'])
  expect(insertFiles).toHaveBeenCalledTimes(pictures)
  expect(vi.mocked(toast.error).mock.calls.flat()).toEqual(said)
})

it('asks for a chat before a picture is taken that would have no place', async () => {
  const openScreenshot = vi.fn()
  // Screenshots are on offer here, so it is the missing editor that ends the call.
  window.hostBridge = { openScreenshot } as never
  chat.editor = null
  await captureScreenshot()
  expect(toast.warning).toHaveBeenCalledWith('请先打开一个会话，再使用截图')
  expect(openScreenshot).not.toHaveBeenCalled()
})
