// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { toast } from '@/core/message.ts'
import { captureScreenshot } from './screenshot.ts'

vi.mock('@/core/message.ts')
const insertFiles = vi.hoisted(() => vi.fn())
vi.mock('../store/store.ts', () => ({ useChat: () => ({ editor: { insertFiles } }) }))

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
  insertFiles.mockClear()
  vi.mocked(toast.error).mockClear()
  await captureScreenshot(true)
  expect(steps).toEqual(['hide', 'show'])
  expect(insertFiles).toHaveBeenCalledTimes(pictures)
  expect(vi.mocked(toast.error).mock.calls.flat()).toEqual(said)
})
