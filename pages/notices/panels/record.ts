import type { Id } from '@bridge'
import type { ServiceReply } from '@/core/http.ts'
import { useRecord } from '@/kit/form/record.ts'

/** The record that a panel shows. Opening it may count as reading it, so `read` runs whenever it has arrived. */
export const usePanelRecord = <T>(
  id: () => Id,
  load: (id: Id) => Promise<ServiceReply<T>>,
  read: () => void,
) =>
  useRecord(id, async (id) => {
    const reply = await load(id)
    if (reply.code === 200) read()
    return reply
  })
