import type { Id } from '@bridge'
import { showOver } from '@/kit/dialogs/overlay.ts'
import type { ApprovalPanelMode } from './actions.ts'

/** Shows an approval beside the list that it stands in; ends when it is closed, and tells whether it changed. */
export async function showApproval(itemId: Id, activeName: ApprovalPanelMode) {
  let changed = false
  await showOver(() => import('./ApprovalDrawer.vue'), {
    itemId,
    activeName,
    onChanged: () => (changed = true),
  })
  return changed
}
