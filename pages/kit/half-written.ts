import type { Id } from '@bridge'
import { inject, type InjectionKey, onScopeDispose, provide } from 'vue'
import { toast } from '@/core/message.ts'
import { currentStaff } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'

/**
 * What somebody has half written, kept on this machine until he is back: after a switch of company, after a crash, and
 * after a sign-in elsewhere has ended his session. The owner is the person, or the person in one company; nobody else
 * gets to see it. Only what is named like a setting outlasts the end of a session.
 */
export function halfWritten<T>(what: string, owner: Id = currentStaff()?.staff_id ?? 0) {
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

/** To whoever finds in a form what he did not write just now. */
export const sayRestored = () => toast.success('已恢复上次填写的内容')

const RECORD: InjectionKey<string> = Symbol('record')
/** The sections and lists in this part of the page belong to that record: what is half written in them waits there. */
export const keepHalfWritten = (record: string) => provide(RECORD, record)
/** What the forms of a section or a list are kept as, within the record to which it belongs. */
export function useNamesInRecord() {
  const record = inject(RECORD, undefined)
  if (record === undefined)
    throw new Error('Nothing above says `keepHalfWritten`, so edits of two records would mix.')
  return (name: string) => `${record}.${name}`
}

/**
 * What an entry of a list is kept as, wherever it stands there: by its number, and until it is stored by what it is called.
 *
 *     keep: named(`cycle.${entryName(cycle?.shift_cycle_id, cycle?.cycle_name)}`)
 */
export const entryName = (id: Id | undefined, name = '') => (id ? String(id) : `new.${name}`)
