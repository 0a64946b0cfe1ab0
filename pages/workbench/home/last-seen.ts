import { computed, watch } from 'vue'
import { currentStaff } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'

/**
 * What a record held when it was last seen, until the service has answered: the first content is there at once, also
 * without a connection.
 *
 *     const shown = useLastSeen('todos', todos)
 */
export function useLastSeen<T>(name: string, record: { data?: T; state: string }) {
  const key = `workbench_${name}_${currentStaff()?.staff_id ?? ''}`
  const before = secureStorage.get<T>(key, { decrypt: true }) ?? undefined
  watch(
    () => record.data,
    (data) => data !== undefined && secureStorage.set(key, data, { encrypt: true }),
  )
  return computed(() => (record.state === 'refused' ? undefined : ((record.data as T | undefined) ?? before)))
}
