// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { keepSession } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { type ChatSession, type InputFile, type InputSegment } from '../types.ts'

const chat = { id: 7, type: 2, name: '新版客户端' } as ChatSession
const content = (...segments: InputSegment[]) => ({ text: '', segments, mergedIds: '' })
const text = (content: string): InputSegment => ({ type: 'text', content })
const called: InputSegment = { type: 'At', content: '@李明 ', id: 5 }
const file: InputSegment = { type: 'file', content: new File(['x'], 'a.pdf') as InputFile }

/** The chat page as it starts, for the person of this account. */
async function start(staff_account_id = 1) {
  keepSession({ staff: { staff_account_id } as never })
  // The drafts module reads what was kept only once, while it loads. Without this reset the import
  // below would return the module already in memory, and nothing would be read back from storage.
  vi.resetModules()
  return import('./drafts.ts')
}
beforeEach(() => {
  localStorage.clear()
})

it('has what was being written again after the session ended, for the same person', async () => {
  const before = await start()
  before.keepDraft(chat, content(called, text('看一下'), file))
  // The draft does lie in the browser's storage, but its words can't be read there.
  expect(JSON.stringify({ ...localStorage })).not.toContain('看一下')
  secureStorage.clear()

  const after = await start()
  const back = after.withDraft(chat)
  // The file was filtered out when the draft was kept, so neither the summary nor the segments
  // have a trace of it.
  expect(back).toMatchObject({ draft: '@李明 看一下', old_content: { segments: [called, text('看一下')] } })
  // A notification session may have the same number.
  expect(after.withDraft({ ...chat, type: 0 }).draft).toBeUndefined()
  // Account 2 has no draft, and then the very session object comes back, not a copy; hence toBe.
  expect((await start(2)).withDraft(chat)).toBe(chat)
})

it('forgets it once it was sent or deleted', async () => {
  const before = await start()
  before.keepDraft(chat, content(text('好')))
  // Zero-width spaces are removed and the rest is trimmed, which leaves nothing: this second call
  // deletes the draft of the first instead of keeping an empty one.
  before.keepDraft(chat, content(text('\u200B \n')))
  expect((await start()).withDraft(chat)).toBe(chat)
})

it('asks whoever ends the window only while a file stands in an input: words wait for him', async () => {
  const { useUnsentFiles } = await start()
  const { holdsEdits } = await import('@/kit/unsaved.ts')
  let contents = [undefined, content(text('好'))]
  const scope = effectScope()
  scope.run(() => useUnsentFiles(() => contents))
  expect(holdsEdits()).toBe(false)
  // The callback reads this variable whenever it is asked, so a new value is enough to change the
  // answer.
  contents = [undefined, content(text('好'), file)]
  expect(holdsEdits()).toBe(true)
  scope.stop()
})
