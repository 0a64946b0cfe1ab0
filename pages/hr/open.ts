import type { Id } from '@bridge'
import { showOver } from '@/kit/dialogs/overlay.ts'
import type { StaffFileTab } from './file/tabs.ts'

/**
 * Shows the file of an employee beside the list that he stands in; ends when it is closed. Of who `leaves` it also says
 * whether all that he held has passed to others.
 */
export const openStaffFile = (staff_id: Id, tab?: StaffFileTab, { leaves = false } = {}) =>
  showOver(() => import('./file/StaffFile.vue'), { staff_id: Number(staff_id), tab, leaves })

/**
 * For a list of employees: opens the file of whose row was clicked, and shows afterwards what has become of him.
 *
 *     const open = opensFile(list.renew)
 *     <ListPage :list="list" @open="open">
 */
export const opensFile =
  (reload: () => unknown, options: { leaves?: boolean } = {}) =>
  async ({ staff_id }: { staff_id: Id }, tab?: StaffFileTab) => {
    await openStaffFile(staff_id, tab, options)
    void reload()
  }
