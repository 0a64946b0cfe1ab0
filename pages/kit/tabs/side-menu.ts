import type { Powers } from '@/core/api/account.ts'

export interface MenuEntry {
  title: string
  /** Below the path of the module. */
  path: string
  /** The right without which the entry isn't there. */
  right: string
  /** When it is chosen, and otherwise. */
  images: readonly [string, string]
}

/** The entries that somebody may open. One that the service doesn't speak of is for everybody. */
export const permitted = (entries: readonly MenuEntry[], subs: Powers['subs'] = {}) =>
  entries.filter(({ right }) => subs[right] === undefined || Number(subs[right]) !== 0)

/** The entry to which an address belongs; also pages without an entry of their own have one. */
export const entryAt = (entries: readonly MenuEntry[], address: string) =>
  entries.find(({ path }) => address.split('/').at(-1)!.includes(path))
