/*
 * Checks that the answer to an `invoke` arrives whole when its JSON comes in pieces.
 */
import { expect, it, vi } from 'vitest'
import { messenger } from './ipc.ts'

it('puts a call together that was too long for one message', async () => {
  const post = vi.fn()
  const { desktop, receiver } = messenger(post)
  const answer = desktop.ipcRenderer.invoke('clipboard')
  // The posted message is `['invoke', call, ...]`, so index 1 is the number to answer.
  const text = JSON.stringify([post.mock.calls[0]![1], null, { content: 'a"b\\'.repeat(9) }])
  // Cuts of five characters also fall inside escapes, which parse only once joined.
  for (let at = 0; at < text.length; at += 5) receiver.piece(text.slice(at, at + 5))
  receiver.whole('reply')
  expect(await answer).toEqual({ content: 'a"b\\'.repeat(9) })
})
