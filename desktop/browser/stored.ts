import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import type { BrowserEvent } from './connection.ts'

type Changes = Map<string, string | null>

/**
 * What pages have stored or removed since the program began, by their origin. The browser writes it down up to some
 * minutes later, and one that dies loses what it hadn't: the next one gets it back.
 */
const changed = new Map<string, Changes>()
const entries = () => JSON.stringify([...changed].map(([origin, changes]) => [origin, [...changes]]))

/** Nobody writes much in this time. */
const WRITE_WITHIN_MS = 1000
let file: string | undefined
let timer: NodeJS.Timeout | undefined
/**
 * From now on all of it is written down there, too, for a program that is killed together with its browser. Where that has
 * just happened, it begins with what it finds.
 */
export function writeStored(path: string, wasKilled: boolean) {
  file = path
  try {
    if (!wasKilled) rmSync(path, { force: true })
    if (!existsSync(path)) return
    const found = JSON.parse(readFileSync(path, 'utf8')) as [origin: string, [string, string | null][]][]
    for (const [origin, changes] of found) changed.set(origin, new Map(changes))
  } catch (error) {
    console.warn('What pages stored last is lost:', error)
  }
}
function writeSoon() {
  if (file) timer ??= setTimeout(() => write(file!), WRITE_WITHIN_MS).unref()
}
function write(path: string) {
  timer = undefined
  try {
    // Cut short, the file would hold nothing.
    writeFileSync(`${path}.new`, entries())
    renameSync(`${path}.new`, path)
  } catch (error) {
    console.warn('What pages store is not written down:', error)
  }
}

export function keepStored(event: BrowserEvent) {
  switch (event.method) {
    case 'DOMStorage.domStorageItemAdded':
    case 'DOMStorage.domStorageItemUpdated':
      changesOf(event.params.storageId)?.set(event.params.key, event.params.newValue)
      return writeSoon()
    case 'DOMStorage.domStorageItemRemoved':
      changesOf(event.params.storageId)?.set(event.params.key, null)
      return writeSoon()
    case 'DOMStorage.domStorageItemsCleared':
      changesOf(event.params.storageId)?.forEach((_value, key, changes) => changes.set(key, null))
      return writeSoon()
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
  return `for (const [key, value] of new Map(${entries()}).get(location.origin) ?? [])
    value === null ? localStorage.removeItem(key) : localStorage.setItem(key, value)`
}
