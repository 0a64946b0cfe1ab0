import { watch } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { useRecord } from '@/kit/form/record.ts'

/** What a tab of the file is about, and how often it was clicked. */
export interface TabProps {
  staff_id: number
  clicks?: number
}

/**
 * A record that a tab of the file shows. A click on the tab loads it anew, for not every service tells of changes.
 *
 *     const props = defineProps<TabProps>()
 *     const contact = useTabRecord(props, (staff_id) => fetchStaffInfo<ContactReply>({ type: 3, staff_id }))
 */
export function useTabRecord<T>(
  props: Readonly<TabProps>,
  load: (staff_id: number) => Promise<ServiceReply<T>>,
) {
  const record = useRecord(() => props.staff_id, load)
  watch(
    () => props.clicks,
    () => record.reload(),
  )
  return record
}
