/** What a child window learns from its address. */
export interface ChildWindowQuery {
  /** Dispatch name of the component to show. */
  component: string
  title: string
  winId: string
  resizable: boolean
  /** Nothing when the address carries a text that is no record. */
  props: Record<string, unknown> | undefined
}

/**
 * The one codec of a child window's address. Each value is encoded once and decoded once, so a "%" in a
 * prop arrives as it left. The host puts the result behind `#/child-window?`.
 */
export const writeChildWindowQuery = ({ component, props, title, winId, resizable }: ChildWindowQuery) =>
  Object.entries({ component, props: JSON.stringify(props ?? {}), title, winId, resizable })
    .map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
    .join('&')

/** Reads a page's address, its hash or the bare query. */
export function readChildWindowQuery(address: string): ChildWindowQuery {
  const route = address.slice(address.indexOf('#') + 1)
  const query = new URLSearchParams(route.slice(route.indexOf('?') + 1))
  const text = (key: string) => query.get(key) ?? ''
  return {
    component: text('component'),
    title: text('title'),
    winId: text('winId'),
    resizable: text('resizable') === 'true',
    props: readRecord(text('props')),
  }
}

function readRecord(text: string): Record<string, unknown> | undefined {
  if (!text) return {}
  try {
    const value: unknown = JSON.parse(text)
    return value !== null && typeof value === 'object' && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : undefined
  } catch {
    return undefined
  }
}
