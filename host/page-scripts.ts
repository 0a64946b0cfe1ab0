/**
 * What the host runs inside a page. Each function travels as its own text, so it may use nothing but its
 * arguments and the page.
 */
type PageScript<A extends unknown[]> = (...args: A) => unknown

/** The call as a script. */
export const scriptOf = <A extends unknown[]>(script: PageScript<A>, ...args: A) =>
  `(${script.toString()})(${args.map((argument) => JSON.stringify(argument) ?? 'undefined').join(',')})`

/** The page's own reader knows how settings are stored; a page without one has them in the clear. */
export function readSetting(key: string, defaultValue: unknown): unknown {
  try {
    const { __getAppSetting: read } = globalThis as {
      __getAppSetting?: (key: string, other: unknown) => unknown
    }
    if (read) return read(key, defaultValue)
    const stored = localStorage.getItem(key)
    if (!stored) return defaultValue
    try {
      return JSON.parse(stored)
    } catch {
      return defaultValue
    }
  } catch (error) {
    console.error('渲染进程获取设置失败:', error)
    return defaultValue
  }
}

/** Whether something is being written there that would be lost with the page. */
export function holdsEdits(): unknown {
  const { __holdsEdits: ask } = globalThis as { __holdsEdits?: () => boolean }
  return ask?.() ?? false
}

/** Asks the person there whether it may be lost. */
export function askToLeave(): unknown {
  const { __askToLeave: ask } = globalThis as { __askToLeave?: () => Promise<boolean> }
  return ask?.() ?? true
}

/** Before the reload of a company switch: the overlay stays up, and the route stays without its query. */
export function prepareCompanySwitch() {
  sessionStorage.setItem('velqx_company_switch_loading', '1')
  const route = location.hash.split('?')[0] ?? ''
  const { pathname, search } = location
  history.replaceState(null, '', pathname + search + (route.length > 1 ? route : '#/home/message'))
}
