import type { Id } from '@bridge'
import { defineAsyncComponent } from 'vue'
import { jumpTime, jumpToModule } from '@/core/windows.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { type ApprovalPanelMode, TO_READ } from './detail/actions.ts'
import { fetchHrApprovalDetails } from './detail/personnel.ts'
import type { Decision } from './detail/decision.ts'
import { ApprovalType } from './kinds.ts'

/** An approval with its decisions, for a column of another page. */
export const ApprovalDetailPanel = defineAsyncComponent(() => import('./detail/ApprovalDetailPanel.vue'))

/** The section of a form that may need consent. */
export const ApprovalInitiationPanel = defineAsyncComponent(
  () => import('./form/ApprovalInitiationPanel.vue'),
)
export { type ConsentAbout, useApprovalBlock } from './form/consent.ts'
export { ApprovalType } from './kinds.ts'
export { LAST_DAY } from './last-day.ts'
export { ApprovalStatus, lookOf } from './status.ts'
/** How many requests there were, and how long they took. `getInfo` asks again. */
export const ApprovalStatistics = defineAsyncComponent(() => import('./statistics/ApprovalStatistics.vue'))

/** Shows an approval beside the list that it stands in; ends when it is closed, and tells whether it changed. */
export async function showApproval(itemId: Id, activeName: ApprovalPanelMode) {
  let changed = false
  await showOver(() => import('./detail/ApprovalDrawer.vue'), {
    itemId,
    activeName,
    onChanged: () => (changed = true),
  })
  return changed
}

/** The same for the personnel department, which reads what it deals with and decides nothing there. */
export const showPersonnelApproval = (itemId: Id) =>
  showOver(() => import('./detail/ApprovalDrawer.vue'), {
    itemId,
    activeName: TO_READ,
    load: fetchHrApprovalDetails,
  })

/** Lets the person agree to a request, or refuse it, without its details; ends when he has done so or given up. */
export async function askDecision(about: {
  approval: Id
  title: string
  decision: Decision
  notice?: Id
  onDone(): unknown
}) {
  await showOver(() => import('./detail/MessageDrawerApproval.vue'), about)
}

/** Opens the request to make up for a punch that was missed, at `YYYY-MM-DD HH:mm`. */
export function requestCardRepair(timeV: string) {
  const item = { approval_type: ApprovalType.cardRepair, template_id: 0, staff_approval_id: 0, timeV }
  jumpToModule('approval', { type: 'approval_other', item: JSON.stringify(item), time: jumpTime() })
}
