/*
 * Measures how long the picker takes to open, to search and to tick a person, with 5,000 people
 * and with 50. Each size has its own service and signed-in client, made once and used for every
 * round. A round opens the picker from the main window, works in it, cancels and waits until it is
 * gone, so the next round starts with a new window.
 */
import type { HostBridge } from '@bridge'
import type { Page } from 'playwright-core'
import { cleanUp, type Client, leaveBy, people, Service } from './client.ts'
import { inTurns } from './in-turns.ts'

/** The organisation picker in a large company beside a small one. */

const ROUNDS = 15

declare const hostBridge: HostBridge
declare global {
  interface Window {
    /** When the first rows of the picker stood on the screen. */
    shown?: number
  }
}

/** Runs in every window from its start. */
function noteFirstRows() {
  const observer = new MutationObserver(() => {
    // Looks again at each change of the document until the first row exists, then stops watching.
    if (!document.querySelector('.chooser-item')) return
    observer.disconnect()
    // The frame callback runs before drawing and the timer after it, so the time noted is close to
    // when the rows could be seen.
    requestAnimationFrame(() => setTimeout(() => (window.shown = performance.timeOrigin + performance.now())))
  })
  observer.observe(document, { childList: true, subtree: true })
}

const openPicker = (main: Page) =>
  main.evaluate(() => {
    hostBridge.messages.send('window.open-child', {
      componentName: 'Organization',
      winId: 'organization',
      title: '选择人员',
      props: { type: 'pepos', id: 'picker' },
      windowSize: { width: 720, height: 560, resizable: false },
      disableMainWindow: true,
      allowMultiple: false,
    })
    // Each window counts from its own start, so the origin is added to compare them: asked at 1000
    // + 500 and shown at 1600 + 250 gives 350 ms.
    return performance.timeOrigin + performance.now()
  })

/** What the page does from a frame's start until that frame is drawn; waiting for the screen isn't work. */
const work = (page: Page, what: 'search' | 'tick') =>
  page.evaluate(
    (what) =>
      new Promise<number>((done) =>
        requestAnimationFrame(() => {
          const start = performance.now()
          // Set before the click or input, whose handlers run within this same callback; the timer
          // gets its turn after them and so includes their work.
          setTimeout(() => done(performance.now() - start))
          if (what === 'tick') return document.querySelector<HTMLElement>('.chooser-item input')!.click()
          const search = document.querySelector<HTMLInputElement>('.search')!
          // Part of everybody's number.
          search.value = '138'
          search.dispatchEvent(new Event('input', { bubbles: true }))
        }),
      ),
    what,
  )

async function use({ client, main }: { client: Client; main: Page }) {
  const asked = await openPicker(main)
  const picker = await client.window('Organization')
  const shown = await picker.waitForFunction(() => window.shown)
  const open = (await shown.jsonValue())! - asked
  const search = await work(picker, 'search')
  const tick = await work(picker, 'tick')
  // Makes sure the tick took effect before the picker is closed.
  await picker.getByText('已选择：1人').waitFor()
  await leaveBy(picker.getByRole('button', { name: '取消' }).click())
  await client.gone('Organization')
  return { 'opening, ms': open, 'searching, ms': search, 'ticking, ms': tick }
}

async function clientWith(size: number) {
  const service = await Service.start('--people', String(size))
  const client = await service.client()
  const main = await client.signIn(people.boss)
  // Applies to pages loaded from now on, so it has to be added before the first picker opens.
  await main.context().addInitScript(noteFirstRows)
  return { client, main }
}

export default async function measure() {
  const [large, small] = await Promise.all([5000, 50].map(clientWith))
  const rows = await inTurns(ROUNDS, { '5,000 people': () => use(large!), '50 people': () => use(small!) })
  await cleanUp()
  return rows
}
