import { type Component, type ComponentPublicInstance, markRaw, shallowRef } from 'vue'
import { mayLeave } from '@/kit/unsaved.ts'
import { openSession } from './store/state.ts'
import { type ChatSession, sameSession } from './types.ts'

/**
 * The column at the right of the chat page, for the details of what stands in the middle. It goes with its
 * session, and when its component emits `close`; what is being written there isn't taken away without asking.
 *
 *     openAside(NoticePanel, { key: notice.id, kind, notice, onChanged: list.reload })
 */
export const aside = shallowRef<{ component: Component; props: Record<string, unknown> }>()
/** The component as it stands there. */
export const beside = shallowRef<ComponentPublicInstance | null>(null)

const mayClose = async () => !beside.value || mayLeave(beside.value.$)
/** To ask before another session opens. */
export const mayOpen = async (session: ChatSession) => sameSession(session, openSession()) || mayClose()

export async function openAside(component: Component, props: Record<string, unknown> = {}) {
  const isOpen = aside.value?.component === component && aside.value.props.key === props.key
  if (isOpen || (await mayClose())) aside.value = { component: markRaw(component), props }
}
export async function closeAside() {
  if (await mayClose()) aside.value = undefined
}
