import { type Component, defineAsyncComponent } from 'vue'
import { type ApprovalKindEntry, ApprovalType, isCustom } from './kinds.ts'

const page = defineAsyncComponent<Component>
/** The page in which each kind of request is filled in. It loads when it is first opened. */
export const APPROVAL_FORM_COMPONENTS: Readonly<Record<string, Component>> = {
  [ApprovalType.leave]: page(async () => (await import('./requests/leave.ts')).askForLeave),
  [ApprovalType.goingOut]: page(async () => (await import('./requests/away.ts')).goingOut),
  [ApprovalType.businessTrip]: page(async () => (await import('./requests/away.ts')).businessTrip),
}

export const canFillIn = (kind: Pick<ApprovalKindEntry, 'approval_type'>) =>
  !isCustom(kind) && String(kind.approval_type) in APPROVAL_FORM_COMPONENTS
