/*
 * Maps the key of a kind of request to the page that fills it in, as async components whose code
 * is fetched on first render. Standard kinds stand in a fixed table, while `formsOf` adds a
 * company's own forms to a cache that all its callers share. `canFillIn` looks at the kind and the
 * fixed table alone, so it needs no earlier call of `formsOf`.
 */
import { type Component, defineAsyncComponent } from 'vue'
import { type ApprovalKindEntry, ApprovalType, isCustom, approvalKindKey } from './kinds.ts'

const page = defineAsyncComponent<Component>
/** The page in which each kind of request is filled in. It loads when it is first opened. */
export const APPROVAL_FORM_COMPONENTS: Readonly<Record<string, Component>> = {
  [ApprovalType.leave]: page(async () => (await import('./requests/leave.ts')).askForLeave),
  [ApprovalType.goingOut]: page(async () => (await import('./requests/away.ts')).goingOut),
  [ApprovalType.businessTrip]: page(async () => (await import('./requests/away.ts')).businessTrip),
  [ApprovalType.salarySetting]: page(async () => (await import('./requests/salary.ts')).salarySetting),
  [ApprovalType.salaryChange]: page(async () => (await import('./requests/salary.ts')).salaryChange),
  [ApprovalType.staffing]: page(async () => (await import('./requests/staffing.ts')).staffing),
  [ApprovalType.reward]: page(async () => (await import('./requests/reward.ts')).reward),
  [ApprovalType.purchase]: page(async () => (await import('./requests/purchase.ts')).purchase),
  [ApprovalType.requisition]: page(async () => (await import('./requests/requisition.ts')).requisition),
  [ApprovalType.expense]: page(async () => (await import('./requests/expenses.ts')).expenses),
  [ApprovalType.payment]: page(async () => (await import('./requests/payment.ts')).payment),
  [ApprovalType.cardRepair]: page(async () => (await import('./requests/card-repair.ts')).cardRepair),
  [ApprovalType.overtime]: page(async () => (await import('./requests/overtime.ts')).overtime),
  [ApprovalType.shiftChange]: page(async () => (await import('./requests/shift-change.ts')).shiftChange),
  [ApprovalType.onboarding]: page(async () => (await import('./requests/onboarding.ts')).onboarding),
  [ApprovalType.regularisation]: page(
    async () => (await import('./requests/regularisation.ts')).regularisation,
  ),
  [ApprovalType.jobChange]: page(async () => (await import('./requests/job-change.ts')).jobChange),
  [ApprovalType.resignation]: page(async () => (await import('./requests/resignation.ts')).resignation),
}

/**
 * Kept outside `formsOf` to outlast each call: a second `defineAsyncComponent` for the same key
 * would be another component to Vue, which would remount the page and drop its state.
 */
const templates: Record<string, Component> = {}
/** With those of the company's own forms. A page that was there once stays, for something may be written on it. */
export function formsOf(kinds: readonly ApprovalKindEntry[]): Readonly<Record<string, Component>> {
  // Template 58 gets the key `58_custom`, so it can't displace a standard page such as `343`. The
  // page keeps the name from the call that first made it.
  for (const kind of kinds.filter(isCustom))
    templates[approvalKindKey(kind)] ??= defineAsyncComponent(async () =>
      (await import('./template/template.ts')).templateForm(kind.template_id, kind.approval_name),
    )
  // A new object each time, but with the same components in it, including those of earlier calls
  // whose kinds are not in `kinds`.
  return { ...APPROVAL_FORM_COMPONENTS, ...templates }
}

export const canFillIn = (kind: Pick<ApprovalKindEntry, 'approval_type'>) =>
  isCustom(kind) || String(kind.approval_type) in APPROVAL_FORM_COMPONENTS
