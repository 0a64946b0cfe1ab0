// @vitest-environment happy-dom
import type { ElMessageBoxOptions, MessageBoxState } from 'element-plus'
import { beforeEach, expect, it, vi } from 'vitest'
import { alert, choose, confirm, prompt } from './message.ts'

/** The component kit's boxes: they close with the page that asked, but never say so. */
const box = vi.hoisted(() => ({ shown: 0, options: undefined as ElMessageBoxOptions | undefined }))
// These promises never settle, so an answer in the first tests can come only from the `hashchange`
// listener that races with the box.
vi.mock('./message-parts.ts', () => {
  const ask = (_text?: string, _title?: string, options?: object) => {
    box.shown++
    box.options = options
    return new Promise(() => {})
  }
  return { ElMessageBox: { confirm: ask, alert: ask, prompt: ask } }
})
beforeEach(() => void (box.shown = 0))

it.each([
  ['a question', () => confirm('确定吗？'), false],
  ['a choice', () => choose('是否通过？', { ok: '通过', cancel: '拒绝' }), null],
  ['a prompt', () => prompt('请输入'), null],
  ['an announcement', () => alert('请注意'), undefined],
])('ends %s without an answer when the page changes', async (_, ask, expected) => {
  const answer = ask()
  // The box is shown only after the kit's import has resolved. The listener is added in the same
  // run as the count goes up, so the event can't come too early.
  await vi.waitFor(() => expect(box.shown).toBe(1))
  window.dispatchEvent(new Event('hashchange'))
  expect(await answer).toBe(expected)
})

it('keeps a question open with what was typed until it was sent', async () => {
  const send = vi.fn<(text: string) => Promise<unknown>>()
  void prompt('请输入', { send })
  await vi.waitFor(() => expect(box.shown).toBe(1))
  const close = vi.fn()
  const press = (button: 'confirm' | 'cancel') =>
    box.options!.beforeClose!(button, { inputValue: '很长的群名' } as MessageBoxState, close)
  // An empty reply and a failed call count alike: `sending` turns the rejection into null, and a
  // falsy result leaves the box open.
  for (const refused of [null, new Error('网络')]) {
    if (refused) send.mockRejectedValueOnce(refused)
    else send.mockResolvedValueOnce(refused)
    await press('confirm')
    expect(close).not.toHaveBeenCalled()
  }
  // An empty object is truthy, so it counts as sent and the box closes.
  send.mockResolvedValueOnce({})
  await press('confirm')
  expect(send).toHaveBeenLastCalledWith('很长的群名')
  expect(close).toHaveBeenCalledTimes(1)
  // Cancelling closes without sending: the three sends are null, the error and `{}`.
  await press('cancel')
  expect(close).toHaveBeenCalledTimes(2)
  expect(send).toHaveBeenCalledTimes(3)
})
