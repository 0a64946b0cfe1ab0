/*
 * Moves a faked clock over midnight to check that a computed label renews itself.
 */
import { computed } from 'vue'
import { expect, it, vi } from 'vitest'

it('says yesterday of what was today when midnight has passed', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 23, 59, 50) })
  // Imported after the faking, so that the module's interval runs on the fake clock.
  const { formatChatTime } = await import('./time-label.ts')
  const sent = new Date(2026, 2, 4, 18, 10)
  const label = computed(() => formatChatTime(sent))
  expect(label.value).toBe('18:10')
  vi.advanceTimersByTime(60_000)
  expect(label.value).toBe('昨天 18:10')
})
