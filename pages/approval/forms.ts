import { type Component, defineAsyncComponent } from 'vue'
import { type ApprovalKindEntry, ApprovalType, isCustom } from './kinds.ts'

/** The page in which each kind of request is filled in. It loads when it is first opened. */
export const APPROVAL_FORM_COMPONENTS: Readonly<Record<string, Component>> = {
  [ApprovalType.leave]: defineAsyncComponent(async () => (await import('./leave/leave.ts')).askForLeave),
}

export const canFillIn = (kind: Pick<ApprovalKindEntry, 'approval_type'>) =>
  !isCustom(kind) && String(kind.approval_type) in APPROVAL_FORM_COMPONENTS
