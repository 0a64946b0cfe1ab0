import { setImmediate } from 'node:timers/promises'
import type { PagedRows, Paging } from './pages.ts'

/** How long others wait at most, in milliseconds; what they ask for may take as long again. */
const AT_ONCE = 20

/**
 * What `work` makes of each, as `map` does, but whoever calls meanwhile is answered in between:
 *
 *     return files.made(me, async () => writeSheet('员工生日', columns, await bitByBit(all, row)))
 */
export async function bitByBit<T, R>(all: Iterable<T>, work: (one: T) => R): Promise<R[]> {
  const made: R[] = []
  let since = performance.now()
  for (const one of all) {
    made.push(work(one))
    if (performance.now() - since < AT_ONCE) continue
    await setImmediate()
    since = performance.now()
  }
  return made
}

/** As many of them as can be done while others wait. Whoever takes them does the rest another time. */
export function* atOnce<T>(all: Iterable<T>) {
  const start = performance.now()
  for (const one of all) {
    yield one
    if (performance.now() - start >= AT_ONCE) return
  }
}

/**
 * All rows of a list, some at a time, with others' calls in between:
 *
 *     const rows = pagesOf((page) => contracts.list(me, { ...wanted, ...page }))
 *     return writeBook('合同签订记录', [sheetOf({ name: '合同签订记录', columns, rows })])
 */
export async function* pagesOf<T>(list: (paging: Paging) => PagedRows<T>) {
  for (let page = 1, last = 1; page <= last; page++) {
    const { data, last_page } = list({ page, page_size: 100 })
    yield data
    last = last_page
    await setImmediate()
  }
}
