import { type ComponentInternalInstance, getCurrentInstance, onScopeDispose, shallowReactive } from 'vue'
import { confirm } from '@/core/message.ts'

interface Edits {
  isDirty(): boolean
  at: ComponentInternalInstance | null
  outlasts: boolean
}
const edits = shallowReactive(new Set<Edits>())

/**
 * Something is being written here. Whoever takes it away, such as a drawer, a tab, a page or a switch of company,
 * asks first. Records that others change wait below it, unless what is written `outlasts` that they are loaded anew.
 *
 *     useUnsaved(() => JSON.stringify(form) !== before)
 */
export function useUnsaved(isDirty: () => boolean, { outlasts = false } = {}) {
  const own = { isDirty, at: getCurrentInstance(), outlasts }
  edits.add(own)
  onScopeDispose(() => edits.delete(own))
}

/**
 * For who takes away a part of the page: asks once if something is being written in it. Within a component it is
 * that component with all that it holds, also what it keeps out of sight; elsewhere it is the whole window.
 *
 *     const mayLeave = useLeaving()
 *     if (await mayLeave()) close()
 */
export function useLeaving() {
  const place = getCurrentInstance()
  return () => mayLeave(place)
}

type Place = ComponentInternalInstance | null

/** Whether something is being written in the part of the page that begins with this component. */
export const holdsEdits = (place?: Place) => [...edits].some((one) => isIn(one, place))
/** Whether loading the records there anew would take it away. */
export const holdsFragileEdits = (place?: Place) =>
  [...edits].some((one) => !one.outlasts && isIn(one, place))

declare global {
  interface Window {
    /** The host asks before it restarts the client. */
    __holdsEdits?: () => boolean
    /** Before it ends all windows, it has the person asked in one of them. */
    __askToLeave?: () => Promise<boolean>
  }
}
if (globalThis.window) {
  window.__holdsEdits = () => holdsEdits()
  window.__askToLeave = () => askToLeave()
}

const isIn = ({ isDirty, at }: Edits, place?: Place) => isDirty() && (!place || isWithin(at, place))

/** The question that is open: a second press hears the same answer. */
let asking: Promise<boolean> | undefined
/** Asks about the part of the page that begins with this component, or about the whole window. */
export async function mayLeave(place?: Place): Promise<boolean> {
  return !holdsEdits(place) || askToLeave()
}
function askToLeave(): Promise<boolean> {
  const words = { ok: '离开', cancel: '继续填写' }
  asking ??= confirm('当前填写的内容尚未保存，离开后将丢失。', words).finally(() => (asking = undefined))
  return asking
}
function isWithin(at: Place, place: ComponentInternalInstance) {
  for (let one = at; one; one = one.parent) if (one === place) return true
  return false
}
