/** Runs `then` at the last of `count` clicks that follow each other within `pause` milliseconds. */
export function clickSeries(count: number, pause: number, then: () => void) {
  let clicks = 0
  let last = -Infinity
  return () => {
    const now = performance.now()
    clicks = now - last < pause ? clicks + 1 : 1
    last = now
    if (clicks < count) return
    clicks = 0
    then()
  }
}
