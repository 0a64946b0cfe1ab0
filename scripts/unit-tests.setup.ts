import { afterAll, afterEach, vi } from 'vitest'

// What a test has mounted must not go on after it: code that is still loading would find no page any more.
if (globalThis.document) {
  const { enableAutoUnmount } = await import('@vue/test-utils')
  enableAutoUnmount(afterEach)
  // Nor may the page go before what it loads on first use, such as its toasts, has come.
  afterAll(() => vi.dynamicImportSettled())
}
