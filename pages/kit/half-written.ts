import type { Id } from '@bridge'
import { inject, type InjectionKey, onScopeDispose, provide, type Ref, watch } from 'vue'
import { toast } from '@/core/message.ts'
import { currentStaff } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { GIVEN_UP } from '@/core/window-control.ts'

/**
 * What somebody has half written, kept on this machine until he is back: after a switch of company, after a crash, and
 * after a sign-in elsewhere has ended his session. The owner is the person, or the person in one company; nobody else
 * gets to see it. Only what is named like a setting outlasts the end of a session.
 */
export function halfWritten<T>(what: string, owner: Id) {
  const key = `settings.halfWritten.${what}.${owner}`
  return {
    read: () => secureStorage.get<T>(key, { decrypt: true }) ?? undefined,
    keep: (content: T) => void secureStorage.set(key, content, { encrypt: true }),
    forget: () => secureStorage.remove(key),
  }
}

/** Nobody writes much in this time. */
const KEEP_WITHIN_MS = 500

/**
 * For what is being written, called with each change: keeps it before long, and at once when the window ends, because
 * its person has changed company or signed in elsewhere.
 */
export function keepSoon(keep: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  function stop() {
    clearTimeout(timer)
    timer = undefined
  }
  function now() {
    if (timer === undefined) return
    stop()
    keep()
  }
  window.addEventListener('pagehide', now)
  onScopeDispose(() => {
    window.removeEventListener('pagehide', now)
    stop()
  })
  return () => void (timer ??= setTimeout(now, KEEP_WITHIN_MS))
}

/**
 * The same for a form in one company: it is there again when the window ends before it is saved; whoever closes the form
 * gives it up, unless it `stays` until then. `text` changes with what is written, `unsaved` is what there is to keep of it.
 *
 *     const half = useHalfWritten('note', () => note.value, () => (isChanged() ? note.value : undefined))
 *     note.value = half.begin() ?? saved
 */
export function useHalfWritten<T>(
  what: string,
  text: () => string,
  unsaved: () => T | undefined,
  { stays = false } = {},
) {
  const own = halfWritten<T>(what, currentStaff()?.staff_id ?? 0)
  let isOn = false
  function keep() {
    if (!isOn) return
    const content = unsaved()
    if (content === undefined) own.forget()
    else own.keep(content)
  }
  watch(text, keepSoon(keep))
  function giveUp() {
    if (stays) keep()
    else if (isOn) own.forget()
    isOn = false
  }
  window.addEventListener(GIVEN_UP, giveUp)
  onScopeDispose(() => {
    window.removeEventListener(GIVEN_UP, giveUp)
    giveUp()
  })
  return {
    /** What was left the last time, once the form is there. Until then nothing is kept or forgotten. */
    begin() {
      if (isOn) return
      isOn = true
      return own.read()
    },
    /** For what changes without the text, such as that it has been saved. */
    keep,
    forget: own.forget,
  }
}

/** The same for a few words in a field: an opinion, a question. */
export function useHalfWrittenText(what: string, text: Ref<string>) {
  const half = useHalfWritten<string>(
    what,
    () => text.value,
    () => text.value || undefined,
  )
  text.value = half.begin() ?? text.value
}

/** To whoever finds in a form what he did not write just now. */
export const sayRestored = () => toast.success('已恢复上次填写的内容')

const RECORD: InjectionKey<string> = Symbol('record')
/** The sections and lists in this part of the page belong to that record: what is half written in them waits there. */
export const keepHalfWritten = (record: string) => provide(RECORD, record)
/** What a form is kept as that is called so within its record; nothing where no record keeps it. */
export function useNameInRecord(name: string | undefined) {
  const record = inject(RECORD, '')
  return record && name && `${record}.${name}`
}
