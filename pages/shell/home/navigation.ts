/** One entry of the main navigation; `icon_a` is its image while it is chosen. */
export interface NavItem {
  /** Route path below `/home`. */
  path: string
  /** Route name; the entry's index is "/" followed by it. */
  name: string
  label: string
  icon: string
  icon_a: string
  /** An entry that only unfolds its children. */
  isCollapse?: boolean
  num?: number
  children?: Pick<NavItem, 'path' | 'name' | 'label'>[]
}

/** The index of the entry that a route belongs to, the last that fits; nothing when none does. */
export function indexOf(path: string, items: readonly NavItem[]): string | undefined {
  const below = path.replace(/^\/home/, '').toLowerCase()
  return items
    .flatMap((item) => (item.children?.length ? item.children : [item]))
    .filter((item) => below.includes(item.path.toLowerCase()))
    .map((item) => `/${item.name}`)
    .at(-1)
}

/** The settings are an entry under "more", however they were reached. */
export const chosenIndex = (path: string) => (/^\/settingUp$/i.test(path) ? '/more/SettingUp' : path)

export const targetOf = (path: string) =>
  path.startsWith('/') && !path.startsWith('/home') ? `/home${path}` : path
