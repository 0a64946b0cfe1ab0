// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useHalfWritten } from './half-written.ts'

const written = ref('')
/** A form, with what was left in it the last time. */
const open = () =>
  effectScope().run(() =>
    useHalfWritten(
      'note',
      () => written.value,
      () => written.value || undefined,
    ).begin(),
  )
/**
 * Vue runs its watchers before `nextTick` resolves, so each text counts as a change of its own.
 */
async function type(text: string) {
  written.value = text
  await nextTick()
}
beforeEach(() => {
  vi.useFakeTimers()
  written.value = ''
})
afterEach(() => vi.useRealTimers())

it('has the last words, too, when the window ends right after them', async () => {
  open()
  await type('我先写到')
  vi.advanceTimersByTime(1_000)
  await type('我先写到这里')
  // No time has passed since the second text, so no timer can have kept it yet.
  dispatchEvent(new Event('pagehide'))
  expect(open()).toBe('我先写到这里')
})

it('keeps what is written without a pause', async () => {
  open()
  for (const text of ['一', '一二', '一二三', '一二三四']) {
    await type(text)
    vi.advanceTimersByTime(200)
  }
  // The 500 ms run from the first change and aren't restarted: they end after the third text,
  // typed at 400, while the fourth, typed at 600, still waits at 800.
  expect(open()).toBe('一二三')
})
