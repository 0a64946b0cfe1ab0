/** A tab of a module: which page it shows, and what it was opened with. */
export interface ModuleTab {
  key: string
  title: string
  /** An image of the module's folder, or a whole address. */
  icon?: string
  props: unknown
  /** The first tab stays. */
  closable: boolean
}

/** A page asks for a tab by `path`; a known one only gets new props, and no tab opens without `isIdentical`. */
export interface PathRequest {
  path: string
  title?: string
  icon?: string
  props?: unknown
  isIdentical?: boolean
  /** Keys of tabs to close. */
  close?: readonly string[]
}
/** The other form, which always opens its tab and closes others first. */
export interface FieldRequest {
  field: string
  field_name?: string
  icon?: string
  props?: unknown
  close?: readonly string[]
}
/** Only leads back to a tab that is there. */
export interface BackRequest {
  inId: string
  close?: readonly string[]
}
export type TabRequest = PathRequest | FieldRequest | BackRequest

export interface Tabs {
  list: ModuleTab[]
  active: string
}

/** Closes a tab; the last one left takes the place of an active one. */
export function closeTab(tabs: Tabs, key: string) {
  const at = tabs.list.findIndex((tab) => tab.key === key && tab.closable)
  if (at < 0) return
  tabs.list.splice(at, 1)
  if (tabs.active === key) tabs.active = tabs.list.at(-1)!.key
}

export function openTab(tabs: Tabs, request: TabRequest): void {
  if ('inId' in request) return openTab(tabs, { path: request.inId, close: request.close })
  const { icon, props = '', close = [] } = request
  const byField = 'field' in request
  const key = String(byField ? request.field : request.path)
  if (byField) close.forEach((other) => closeTab(tabs, other))
  const known = tabs.list.find((tab) => tab.key === key)
  if (byField || request.isIdentical) {
    const title = (byField ? request.field_name : request.title) ?? ''
    if (known) known.props = props
    else tabs.list.push({ key, title, icon, props, closable: true })
  }
  if (byField || request.isIdentical || known) tabs.active = key
  if (!byField) close.forEach((other) => closeTab(tabs, other))
}

/** The tab that another window or module asks for, as it stands in the address; nothing where it can't be read. */
export function requestIn(item: unknown): TabRequest | undefined {
  try {
    return JSON.parse(String(item)) as TabRequest
  } catch {
    return undefined
  }
}
