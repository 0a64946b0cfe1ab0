/** Passes a call on and drops those that follow within `ms`. Buttons that ask the service use 800. */
export function throttle<A extends unknown[], R>(work: (...args: A) => R, ms = 800) {
  let last = -Infinity
  return (...args: A): R | undefined => {
    const now = performance.now()
    if (now - last < ms) return
    last = now
    return work(...args)
  }
}

/** Runs once for a burst of calls, `ms` after the last one and with its arguments. */
export function debounce<A extends unknown[]>(work: (...args: A) => void, ms: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (...args: A) => {
    clearTimeout(timer)
    timer = setTimeout(() => work(...args), ms)
  }
}
