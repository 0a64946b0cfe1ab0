import {
  type ComponentInternalInstance,
  getCurrentInstance,
  type MaybeRefOrGetter,
  onScopeDispose,
  ref,
  type Ref,
  shallowReactive,
  toValue,
  watch,
} from 'vue'
import { choose } from '@/core/message.ts'
import { GIVEN_UP } from '@/core/window-control.ts'
import { halfWritten, keepSoon } from './half-written.ts'

interface Edits {
  isDirty(): boolean
  /** Not all of it can wait. */
  holdsFiles(): boolean
  at: ComponentInternalInstance | null
  outlasts: boolean
  stays: MaybeRefOrGetter<boolean>
}
const edits = shallowReactive(new Set<Edits>())

interface Manner {
  /** Whether its writer is asked before it is taken away, if not for all of it. */
  asks?: () => boolean
  /** The records around it can be loaded anew without taking it away. */
  outlasts?: boolean
  /** It waits also when its form is closed, until it is sent. */
  stays?: MaybeRefOrGetter<boolean>
}

/**
 * Something is being written here. Whoever takes it away, such as a drawer, a tab or a page, asks first; where the window
 * ends before it is saved, it waits for its writer. `what` tells it from all else that he may write in this company, so it
 * names the record that it is about; `written` is what there is to keep, and nothing where nothing was changed.
 *
 *     const unsaved = useUnsaved(`note.${note_id}`, () => (text.value === stored ? undefined : text.value))
 *     text.value = unsaved.begin() ?? stored
 *
 * `useFormDraft` and the forms of `form/` do all that by themselves.
 */
export function useUnsaved<T>(
  what: string,
  written: () => T | undefined,
  { asks, outlasts = false, stays = false }: Manner = {},
) {
  let isOn = false
  /** What there is to write in may only be known since then. */
  const hasBegun = ref(false)
  function isDirty() {
    void hasBegun.value
    return asks ? asks() : written() !== undefined
  }
  const holdsFiles = () => withoutFiles(written()).some
  const own = { isDirty, holdsFiles, at: getCurrentInstance(), outlasts, stays }
  edits.add(own)

  const half = halfWritten<T>(what)
  function keep() {
    if (!isOn) return
    const { left } = withoutFiles(written())
    if (left === undefined) half.forget()
    else half.keep(left)
  }
  const soon = keepSoon(keep)
  watch(
    () => hasBegun.value && JSON.stringify(written()),
    // What was left is there until something else is written.
    (now, before) => void ((now || before !== false) && soon()),
  )
  /** The person is through with it; the end of a window isn't his doing. */
  function giveUp() {
    if (toValue(stays)) keep()
    else if (isOn) half.forget()
    isOn = false
  }
  window.addEventListener(GIVEN_UP, giveUp)
  onScopeDispose(() => {
    window.removeEventListener(GIVEN_UP, giveUp)
    giveUp()
    edits.delete(own)
  })
  return {
    /** What was left the last time, once the form is there. Until then nothing is kept or forgotten. */
    begin() {
      if (isOn) return
      isOn = hasBegun.value = true
      return half.read()
    },
    /** For what changes without what is written, such as that it has been saved. */
    keep,
    forget: half.forget,
  }
}

/** The same for a few words in a field: an opinion, a question. */
export function useUnsavedText(what: string, text: Ref<string>, manner: Manner = { outlasts: true }) {
  const unsaved = useUnsaved(what, () => text.value || undefined, manner)
  text.value = unsaved.begin() ?? text.value
}

const isHeld = (one: { file?: unknown } | null) => one?.file instanceof File
/** Files that haven't been sent yet can't be remembered. */
function withoutFiles<T>(content: T): { left: T; some: boolean } {
  let some = false
  const text = JSON.stringify(content, (_, value: unknown) => {
    if (!Array.isArray(value) || !value.some(isHeld)) return value
    some = true
    return value.filter((one) => !isHeld(one))
  }) as string | undefined
  return { left: text === undefined ? content : (JSON.parse(text) as T), some }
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
  window.__askToLeave = () => askToPause()
}

const isIn = ({ isDirty, at }: Edits, place?: Place) => isDirty() && (!place || isWithin(at, place))

/** Asks about the part of the page that begins with this component, or about the whole window: it would be lost. */
export async function mayLeave(place?: Place): Promise<boolean> {
  const isLost = [...edits].some((one) => !toValue(one.stays) && isIn(one, place))
  return !isLost || askToLeave('当前填写的内容尚未保存，离开后将丢失。')
}
/** For who ends the session, or turns to another company: what is being written is there again when the person is back. */
export const mayPause = async () => !holdsEdits() || askToPause()
function askToPause() {
  const files = [...edits].some((one) => isIn(one) && one.holdsFiles()) ? '，尚未上传的文件除外' : ''
  return askToLeave(`当前填写的内容尚未保存，下次打开时可继续填写${files}。`)
}

/** The question that is open: a second press hears the same answer. */
let asking: Promise<boolean> | undefined
/** Whoever presses Enter at once goes on writing. */
function askToLeave(text: string): Promise<boolean> {
  asking ??= choose(text, { ok: '继续填写', cancel: '离开' })
    .then((answer) => answer === 'cancel')
    .finally(() => (asking = undefined))
  return asking
}
function isWithin(at: Place, place: ComponentInternalInstance) {
  for (let one = at; one; one = one.parent) if (one === place) return true
  return false
}
