import type { Id } from '@bridge'

/** A batch leaves this long after its last id; an id that comes this late after the first takes it along. */
const QUIET = 500
const LONGEST = 1_000

interface ReadReceiptBatch {
  ids: Set<string>
  timer?: ReturnType<typeof setTimeout>
  firstAt?: number
  inFlight: boolean
}

/**
 * Collects the ids of read messages, so that a burst causes one request for each conversation and never
 * two at a time. A failed request is not repeated.
 */
export function createReceipts(send: (group: string, ids: string[]) => Promise<unknown>) {
  const batches = new Map<string, ReadReceiptBatch>()

  function wait(group: string, batch: ReadReceiptBatch) {
    clearTimeout(batch.timer)
    batch.firstAt ??= performance.now()
    batch.timer = setTimeout(() => void flushReadReceipts(group), QUIET)
  }

  async function flushReadReceipts(group: string) {
    const batch = batches.get(group)
    if (!batch || batch.inFlight) return
    clearTimeout(batch.timer)
    const ids = [...batch.ids]
    batch.ids.clear()
    batch.firstAt = undefined
    batch.inFlight = true
    await send(group, ids).catch((error) => console.warn('发送已读回执失败:', error))
    batch.inFlight = false
    if (batch.ids.size) wait(group, batch)
    else batches.delete(group)
  }

  return {
    queueReadReceipt(group: Id, ids: readonly Id[]) {
      const key = String(group)
      const given = ids.map(String).filter(Boolean)
      if (!key || !given.length) return
      const batch = batches.get(key) ?? { ids: new Set(), inFlight: false }
      batches.set(key, batch)
      given.forEach((id) => batch.ids.add(id))
      if (batch.inFlight) return
      if (batch.firstAt !== undefined && performance.now() - batch.firstAt >= LONGEST)
        void flushReadReceipts(key)
      else wait(key, batch)
    },
  }
}
