import { type Component, markRaw, shallowRef } from 'vue'

/**
 * The column at the right of the chat page, for the details of what stands in the middle. It goes with its
 * session, and when its component emits `close`.
 *
 *     openAside(ApprovalDetailPanel, { itemId: notice.approval_id, onChanged: list.reload })
 */
export const aside = shallowRef<{ component: Component; props: Record<string, unknown> }>()

export const openAside = (component: Component, props: Record<string, unknown> = {}) =>
  void (aside.value = { component: markRaw(component), props })
export const closeAside = () => void (aside.value = undefined)
