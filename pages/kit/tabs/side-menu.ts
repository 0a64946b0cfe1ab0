import type { Powers } from '@/core/api/account.ts'

export interface SideMenuEntry {
  title: string
  /** Below the path of the module. */
  path: string
  /** The right without which the entry isn't there. */
  right: string
  /** When it is chosen, and otherwise. */
  images: readonly [string, string]
}

/** A module that has many pages, and a menu for them. */
export interface ModulePages {
  /** The service's name for the right to use it. */
  module: string
  /** The path of the module; those of the entries lie below it. */
  home: string
  title: string
  /** The image folder of the module. */
  folder: string
  image: string
  entries: readonly SideMenuEntry[]
  /** What stands below the entries and opens elsewhere. */
  others?: readonly { title: string; image: string; open(): unknown }[]
  /** All pages stay as they were left, each record's on its own; otherwise those that are named like their entry. */
  keepsAll?: boolean
}

/** The entries that somebody may open. One that the service doesn't speak of is for everybody. */
export const permitted = (entries: readonly SideMenuEntry[], subs: Powers['subs'] = {}) =>
  entries.filter(({ right }) => subs[right] === undefined || Number(subs[right]) !== 0)

/** The entry to which an address belongs; also pages without an entry of their own have one. */
export const entryAt = (entries: readonly SideMenuEntry[], address: string) =>
  entries.find(({ path }) => address.split('/').at(-1)!.includes(path))
