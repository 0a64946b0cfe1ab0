/*
 * Keeps the program's shortcuts in one map, by their normalized keys, and sends the browser's
 * pages the whole list after a change. A page that catches one of these keys reports it, and
 * `pressShortcut` runs the callback.
 */
import { keysOfAccelerator } from './accelerator.ts'
import { browser } from './browser/browser.ts'

const callbacks = new Map<string, () => void>()

export const registeredShortcuts = () => [...callbacks.keys()]
/**
 * Keys that have been unregistered in the meantime do nothing.
 */
export const pressShortcut = (keys: string) => callbacks.get(keys)?.()

function tellPages() {
  for (const page of browser.pages) page.tell('shortcuts', registeredShortcuts())
}

/** Shortcuts reach us while one of our windows has the keyboard; a browser can't take them from others. */
export const globalShortcut = {
  register(accelerator: string, callback: () => void): boolean {
    const keys = keysOfAccelerator(accelerator)
    // Two spellings that normalize to the same keys count as one shortcut, and the first callback
    // stays.
    if (callbacks.has(keys)) return false
    callbacks.set(keys, callback)
    tellPages()
    return true
  },
  isRegistered: (accelerator: string) => callbacks.has(keysOfAccelerator(accelerator)),
  unregister(accelerator: string) {
    callbacks.delete(keysOfAccelerator(accelerator))
    tellPages()
  },
  unregisterAll() {
    callbacks.clear()
    tellPages()
  },
}
