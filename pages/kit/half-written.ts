import type { Id } from '@bridge'
import { secureStorage } from '@/core/storage.ts'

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
