import type { BrowserEvent } from './connection.ts'

type Changes = Map<string, string | null>

/**
 * What pages have stored or removed since the program began, by their origin. The browser writes it down up to some
 * minutes later, and one that dies loses what it hadn't: the next one gets it back.
 */
const changed = new Map<string, Changes>()

export function keepStored(event: BrowserEvent) {
  switch (event.method) {
    case 'DOMStorage.domStorageItemAdded':
    case 'DOMStorage.domStorageItemUpdated':
      return changesOf(event.params.storageId)?.set(event.params.key, event.params.newValue)
    case 'DOMStorage.domStorageItemRemoved':
      return changesOf(event.params.storageId)?.set(event.params.key, null)
    case 'DOMStorage.domStorageItemsCleared':
      return changesOf(event.params.storageId)?.forEach((_value, key, changes) => changes.set(key, null))
  }
}

/** Nothing for what ends with its window anyway. */
function changesOf({
  isLocalStorage,
  securityOrigin = '',
}: {
  isLocalStorage: boolean
  securityOrigin?: string
}) {
  if (!isLocalStorage) return undefined
  if (!changed.has(securityOrigin)) changed.set(securityOrigin, new Map())
  return changed.get(securityOrigin)
}

/** A script that puts all of it back into the page in which it runs. */
export function restoreStored() {
  const entries = [...changed].map(([origin, changes]) => [origin, [...changes]])
  return `for (const [key, value] of new Map(${JSON.stringify(entries)}).get(location.origin) ?? [])
    value === null ? localStorage.removeItem(key) : localStorage.setItem(key, value)`
}
