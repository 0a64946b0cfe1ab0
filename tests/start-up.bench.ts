/*
 * Measures the time from launch to the first contents drawn on the sign-in page, next to an almost
 * empty page in the same browser. One run of start launches a browser, attaches to it over its
 * debugging port, reads the paint time and the loaded resources, and ends it. measure gives
 * inTurns both ways of launching and collects the local files of the sign-in page across the
 * rounds, whose total size it adds to the results.
 */
import { existsSync, readFileSync, rmSync, statSync } from 'node:fs'
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { startBrowser } from '../desktop/browser/process.ts'
import { endpoints } from '../scripts/service.mjs'
import { dist } from '../scripts/setup.mjs'
import { cleanUp, Service } from './client.ts'
import { inTurns } from './in-turns.ts'
import { Program, until } from './process.ts'

/** From launch to a sign-in page that can be used, beside the same browser with next to nothing on its page. */

const ROUNDS = 7
/** One dot, so that the browser tells when it has drawn the page. */
const EMPTY = 'data:text/html,.'

interface Start {
  /** Until the first contents were drawn. Nothing watches the page before that. */
  ms: number
  files: string[]
}

async function start(profile: string, launch: () => () => Promise<unknown>, form: string): Promise<Start> {
  const place = join(profile, 'DevToolsActivePort')
  // The profile is used again in each round, and a port file left from the last one would be taken
  // for that of this launch.
  rmSync(place, { force: true })
  const begun = Date.now()
  const end = launch()
  // The port stands on the first line, so a line break means that the number has been written in
  // full.
  await until('the browser', () => existsSync(place) && readFileSync(place, 'utf8').includes('\n'))
  // Whoever looks too early disturbs what he measures.
  await new Promise((resolve) => setTimeout(resolve, 3000))
  const browser = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(place, 'utf8').split('\n')[0]}`,
  )
  const page = await until('the page', () =>
    browser
      .contexts()[0]!
      .pages()
      .find((page) => !page.url().endsWith('panel.html')),
  )
  await page.locator(form).waitFor()
  const drawn = await until('its contents', () =>
    page.evaluate(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint')
      // timeOrigin + startTime is a time since the epoch in milliseconds, like Date.now(), so the
      // two can be subtracted. Before the first paint there is no entry, and the result is
      // undefined.
      return paint && performance.timeOrigin + paint.startTime
    }),
  )
  const session = await page.context().newCDPSession(page)
  const { resources } = (await session.send('Page.getResourceTree')).frameTree
  await end()
  // The browser has already been ended, so a failure to close the connection does not matter.
  await browser.close().catch(() => {})
  return { ms: drawn - begun, files: resources.map(({ url }) => url) }
}

export default async function measure() {
  const service = await Service.start()
  const folder = await mkdtemp(join(tmpdir(), 'velqa-start-'))
  const client = () => {
    const program = new Program(
      [join(dist, 'host/main.mjs'), `--user-data-dir=${folder}/client`, '--remote-debugging-port=0'],
      endpoints(service.origin),
    )
    return () => program.end()
  }
  const browser = () => {
    const { input, kill } = startBrowser(`${folder}/empty`, ['--remote-debugging-port=0', `--app=${EMPTY}`])
    // The stream has to be read to its end before it closes, hence resume().
    const ended = new Promise((resolve) => input.resume().once('close', resolve))
    return () => (kill(), ended)
  }

  const what = 'launch to a usable sign-in page, ms'
  const loaded = new Set<string>()
  // The first start of each sets up its profile.
  const launches = await inTurns(ROUNDS, {
    Velqa: async () => {
      const { ms, files } = await start(`${folder}/client/browser`, client, 'input[name=mobile]')
      // Without its query or hash, a file loaded under several addresses is counted once.
      for (const file of files) if (file.startsWith('file:')) loaded.add(file.split(/[?#]/)[0]!)
      return { [what]: ms }
    },
    'empty page': async () => ({ [what]: (await start(`${folder}/empty`, browser, 'body')).ms }),
  })
  const size = [...loaded].reduce((total, file) => total + statSync(fileURLToPath(file)).size, 0)

  await cleanUp()
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  return [
    ...launches,
    { what: `the ${loaded.size} files that the sign-in window loads, kB`, Velqa: size / 1024 },
  ]
}
