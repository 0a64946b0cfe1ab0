import type { CDPSession, Page } from 'playwright-core'

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Time that the thread itself worked, in microseconds: others may keep the machine busy. */
  tdur?: number
}

/** What a page has to do while something happens in it: by the frame, and in its longest task. */
export async function pageWorkOf(page: Page, happens: (view: CDPSession) => Promise<unknown>) {
  const [browser, view] = await Promise.all([
    page.context().browser()!.newBrowserCDPSession(),
    page.context().newCDPSession(page),
  ])
  const events: TraceEvent[] = []
  browser.on('Tracing.dataCollected', ({ value }) => void events.push(...(value as unknown as TraceEvent[])))
  const complete = new Promise((resolve) => browser.once('Tracing.tracingComplete', resolve))
  await browser.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: {
      includedCategories: ['devtools.timeline', 'disabled-by-default-devtools.timeline', 'blink.user_timing'],
    },
  })
  await page.evaluate(() => performance.mark('begins'))
  await happens(view)
  await browser.send('Tracing.end')
  await complete
  await Promise.all([browser.detach(), view.detach()])

  const start = events.findIndex(({ name }) => name === 'begins')
  const { pid, tid } = events[start]!
  const own = events.slice(start).filter((event) => event.pid === pid && event.tid === tid)
  const tasks = own.filter(({ name }) => name === 'RunTask').map(({ tdur = 0 }) => tdur / 1000)
  const frames = own.filter(({ name }) => name === 'Commit').length
  return { perFrame: tasks.reduce((sum, ms) => sum + ms, 0) / frames, longest: Math.max(...tasks) }
}

/** The same while somebody turns the wheel over a part of the page; up, unless the distance is negative. */
export async function scrolling(page: Page, part: string, yDistance: number) {
  const { x, y, width, height } = (await page.locator(part).boundingBox())!
  return pageWorkOf(page, (view) =>
    view.send('Input.synthesizeScrollGesture', {
      x: x + width / 2,
      y: y + height / 2,
      yDistance,
      speed: 3000,
      gestureSourceType: 'mouse',
    }),
  )
}
