// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { alert, choose, confirm, prompt } from './message.ts'

/** The component kit's boxes: they close with the page that asked, but never say so. */
const box = vi.hoisted(() => ({ shown: 0 }))
vi.mock('./message-parts.ts', () => {
  const ask = () => {
    box.shown++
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
  await vi.waitFor(() => expect(box.shown).toBe(1))
  window.dispatchEvent(new Event('hashchange'))
  expect(await answer).toBe(expected)
})
