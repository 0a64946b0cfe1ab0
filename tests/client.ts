import dayjs from 'dayjs'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { endpoints } from '../scripts/service.mjs'
import { browser, dist, root } from '../scripts/setup.mjs'
import { aheadTo, pageClock, programClock } from './clock.ts'
import { PATIENCE_MS, Program, until } from './process.ts'

export { until } from './process.ts'

export const password = 'velqa-demo'
export const smsCode = '888888'
/** People of the built-in company, by what they are. */
export const people = {
  boss: '13800000001',
  head: '13800000002',
  employee: '13800000003',
  colleague: '13800000004',
  personnel: '13800000005',
  ofTwoCompanies: '13800000006',
}

/** What the client's windows show, by a part of their address. A child window goes by its component's name. */
const addresses: Record<string, string> = {
  login: '#/login',
  main: '#/home',
  unread: '#/message-window',
  tray: 'desktop/panel.html',
  prompt: 'host/prompt.html',
  dialog: 'desktop/dialog.html',
}

const cleanUps: (() => unknown)[] = []
const clients = new Set<Client>()

/** Takes out what went wrong on the pages of all clients since the last time. */
export const takeErrors = () => [...clients].flatMap((client) => client.errors.splice(0))

/** How much there is to clean up. */
export const started = () => cleanUps.length
/** Ends what was started since then, and removes what it stored. */
export async function cleanUp(since = 0) {
  for (const undo of cleanUps.splice(since).reverse()) await undo()
}

/** What journeys share, under whatever key, with how it ends. */
const shared = new Map<unknown, { it: Promise<unknown>; ends: (() => unknown)[] }>()
/** Begins what another journey may have begun before. It outlives the journey, until somebody ends it. */
export function share<T>(key: unknown, begin: () => Promise<T>): Promise<T> {
  const ends: (() => unknown)[] = []
  async function start() {
    const before = cleanUps.length
    try {
      return await begin()
    } finally {
      ends.push(...cleanUps.splice(before))
    }
  }
  if (!shared.has(key)) shared.set(key, { it: start(), ends })
  return shared.get(key)!.it as Promise<T>
}
/** Whoever needs it next begins anew. */
export async function endShared(...keys: unknown[]) {
  for (const key of keys) {
    const { ends = [] } = shared.get(key) ?? {}
    shared.delete(key)
    for (const undo of ends.reverse()) await undo()
  }
}
export const endAllShared = () => endShared(...[...shared.keys()].reverse())

/**
 * A company at work, with this person at a client. It is for journeys that neither end nor restart anything: they
 * find what others did there before them, but a main window as it was opened. Once one has failed, it is another
 * company.
 */
export async function atWork(mobile: string): Promise<{ service: Service; client: Client; main: Page }> {
  const service = await share('service', () => Service.start())
  const known = shared.has(mobile)
  const { client, main, start } = await share(mobile, async () => {
    const client = await service.client()
    const main = await client.signIn(mobile)
    return { client, main, start: main.url() }
  })
  if (known) {
    await main.evaluate((address) => history.replaceState(null, '', address), start)
    await main.reload()
    await begun(main)
  }
  return { service, client, main }
}

/** Until it shows where one can go, the main window goes nowhere else. */
const begun = (main: Page) => main.getByRole('navigation', { name: '主导航' }).waitFor()

/** Pictures of what the windows show now, for whoever wonders why a test failed. */
export async function takePictures(name: string) {
  const pages = [...clients].flatMap((client) => client.pages.map((page) => ({ client, page })))
  for (const [at, { client, page }] of pages.entries())
    await client.screenshot(page, `${name}-${at + 1}`).catch(() => {})
}

function temporaryFolder(kind: string) {
  const folder = mkdtempSync(join(tmpdir(), `velqa-${kind}-`))
  // Parts of the browser outlive it for a moment, and still write.
  cleanUps.push(() => until(`the end of ${folder}`, () => removed(folder)))
  return folder
}
function removed(folder: string): boolean {
  try {
    rmSync(folder, { recursive: true, force: true })
    return true
  } catch {
    return false
  }
}

/** A built-in service with a company as on its first day. */
export class Service {
  /** Where it keeps its state. */
  readonly folder = temporaryFolder('service')
  readonly #options: string[]
  program!: Program
  origin = ''

  private constructor(
    options: string[],
    /** How far its clock and those of its clients are ahead of this machine's. */
    public ahead = aheadTo(),
  ) {
    this.#options = ['--data', this.folder, ...options]
    cleanUps.push(() => this.stop())
  }

  static async start(...options: string[]): Promise<Service> {
    const service = new Service(options)
    await service.start()
    return service
  }
  /** For journeys about the calendar. Those that begin `TODAY` have to find their way on any day. */
  static async startOn(day: string, ...options: string[]): Promise<Service> {
    const service = new Service(options, aheadTo(day))
    await service.start()
    return service
  }
  /** Its present day, or another one so many days from it. */
  day = (from = 0) =>
    dayjs(Date.now() + this.ahead)
      .add(from, 'day')
      .format('YYYY-MM-DD')

  /** Goes on where it stopped, at the same address. */
  async start() {
    const { port = '0' } = this.origin ? new URL(this.origin) : {}
    const args = [join(dist, 'service/main.mjs'), '--port', port, ...this.#options]
    this.program = new Program(args, { CHROME_PATH: browser(), ...programClock(this.ahead) })
    // A company of thousands takes a busy machine minutes to make.
    this.origin = (await this.program.says(/velqa-service (\S+)/, 3 * PATIENCE_MS))[1]!
  }
  stop = () => this.program.end()
  /** Goes on after it was off for a while. */
  async startAfter(days: number) {
    await this.stop()
    this.ahead += days * 86_400_000
    await this.start()
  }

  /** A client of this service, with a data folder of its own. */
  async client(settings: NodeJS.ProcessEnv = {}): Promise<Client> {
    const client = new Client({ ...endpoints(this.origin), ...settings }, this.ahead)
    await client.start()
    return client
  }

  /** Somebody who takes part without a client on the screen. */
  async phone(mobile: string): Promise<Phone> {
    const phone = new Phone(this)
    const { 'X-Token': token } = await phone.post<{ 'X-Token': string }>('phone/staff.Auth/passwordLogin', {
      mobile,
      password,
    })
    phone.token = token
    return phone
  }
}

/** Calls the service as a person's phone does; a refusal throws. */
export class Phone {
  token = ''
  constructor(readonly service: Service) {}

  get = <T = unknown>(path: string, query: Record<string, string | number> = {}) =>
    this.#call<T>(`${path}?${new URLSearchParams(query as Record<string, string>)}`, { method: 'GET' })
  post = <T = unknown>(path: string, body: object = {}) =>
    this.#call<T>(path, { method: 'POST', body: body instanceof FormData ? body : JSON.stringify(body) })

  async #call<T>(path: string, request: RequestInit): Promise<T> {
    const headers = new Headers({ 'X-Token': this.token })
    if (typeof request.body === 'string') headers.set('Content-Type', 'application/json')
    const reply = await fetch(`${this.service.origin}/${path}`, { ...request, headers })
    const { code, msg, data } = (await reply.json()) as { code: number; msg: string; data: T }
    if (code !== 200) throw new Error(`${path}: ${code} ${msg}`)
    return data
  }
}

export class Client {
  readonly folder = temporaryFolder('client')
  /** Uncaught errors and errors on the console of all pages. A test that expects some takes them out. */
  readonly errors: string[] = []
  program!: Program
  #browser: Browser | undefined
  #env: NodeJS.ProcessEnv

  constructor(
    env: NodeJS.ProcessEnv,
    private readonly ahead = aheadTo(),
  ) {
    const config = join(this.folder, 'config')
    const tools = join(this.folder, 'bin')
    mkdirSync(config)
    mkdirSync(tools)
    mkdirSync(this.downloads)
    writeFileSync(join(config, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${this.downloads}"\n`)
    // What the client hands to other programs is written down instead.
    writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${join(this.folder, 'opened')}'\n`, {
      mode: 0o755,
    })
    this.#env = {
      ...env,
      ...programClock(ahead),
      XDG_CONFIG_HOME: config,
      PATH: `${tools}${delimiter}${process.env.PATH}`,
    }
    clients.add(this)
    cleanUps.push(() => {
      clients.delete(this)
      return this.quit()
    })
  }

  get downloads() {
    return join(this.folder, 'downloads')
  }
  /** The folder in which the client suggests to save what it receives. */
  get received() {
    return join(this.downloads, 'velq_downloads')
  }
  /** Lets the client save a file where it suggests. */
  async letSave() {
    await leaveBy((await this.window('dialog')).getByRole('button', { name: '保存' }).click())
  }
  /** The same, and tells where that is. */
  async save(name: string): Promise<string> {
    await this.letSave()
    const path = join(this.received, name)
    await until(name, () => existsSync(path))
    return path
  }
  /** Files and addresses that the client opened with other programs. */
  get opened(): string[] {
    return read(join(this.folder, 'opened')).split('\n').filter(Boolean)
  }

  #launch() {
    return new Program(
      [join(dist, 'host/main.mjs'), `--user-data-dir=${this.folder}/data`, '--remote-debugging-port=0'],
      this.#env,
    )
  }

  async start() {
    rmSync(this.#port, { force: true })
    this.program = this.#launch()
    await this.connect()
  }

  get #port() {
    return join(this.folder, 'data/browser/DevToolsActivePort')
  }
  /** Anew after a crash: the tools never see a page again that has crashed. */
  async connect() {
    const port = await until('the browser', () => {
      if (!this.program.running) throw new Error(`The client has ended:\n${this.program.output}`)
      return /^\d+(?=\n)/.exec(read(this.#port))?.[0]
    })
    this.#browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const [context] = this.#browser.contexts()
    context!.setDefaultTimeout(PATIENCE_MS)
    context!.pages().forEach((page) => this.#listen(page))
    context!.on('page', (page) => this.#listen(page))
    const clock = pageClock(this.ahead)
    await context!.addInitScript(clock)
    // Those that are open already; whichever just loads another page gets it there.
    await Promise.all(context!.pages().map((page) => page.evaluate(clock).catch(() => {})))
  }

  get #browserId() {
    return Number(readlinkSync(join(this.folder, 'data/browser/SingletonLock')).split('-').at(-1))
  }
  /** Ends the browser behind the program's back. */
  async killBrowser() {
    const pid = this.#browserId
    rmSync(this.#port)
    process.kill(pid, 'SIGKILL')
    await this.connect()
  }
  /** Ends all of it at once, as a machine without power does. */
  async loseAll() {
    const pid = this.#browserId
    const quit = this.quit('SIGKILL')
    process.kill(pid, 'SIGKILL')
    await quit
  }

  #listen(page: Page) {
    const where = () => page.url().replace(/^.*\//, '').slice(0, 60)
    page.on('pageerror', (error) => this.errors.push(`${where()}: ${error.stack ?? error.message}`))
    page.on('console', (message) => {
      if (message.type() === 'error') this.errors.push(`${where()}: ${message.text()}`)
    })
    // The runtime answers the browser's question whether a window may close.
    page.on('dialog', () => {})
  }

  get pages(): Page[] {
    return this.#browser?.contexts().flatMap((context) => context.pages()) ?? []
  }

  /** The newest window that shows this: `login`, `main`, `tray`, `unread`, `dialog` or a component's name. */
  window(what: string): Promise<Page> {
    const address = addresses[what] ?? `component=${what}`
    return until(`the window "${what}"`, () =>
      this.pages.findLast((page) => page.url().includes(address) && !page.isClosed()),
    )
  }
  async gone(what: string) {
    const address = addresses[what] ?? `component=${what}`
    await until(`the end of the window "${what}"`, () =>
      this.pages.every((page) => !page.url().includes(address)),
    )
  }
  /** Where a window stands, after it was put there behind the program's back, as a system does. */
  async place(page: Page, bounds?: { left?: number; top?: number; width?: number }) {
    const session = await page.context().newCDPSession(page)
    const { windowId } = await session.send('Browser.getWindowForTarget')
    if (bounds) await session.send('Browser.setWindowBounds', { windowId, bounds })
    const now = await session.send('Browser.getWindowBounds', { windowId })
    await session.detach()
    return now.bounds
  }
  /** Whether a window is on the screen, neither minimised nor hidden in the tray. */
  isShown = async (page: Page) => (await this.place(page)).windowState !== 'minimized'

  /** Signs a person in by password; the answer is the main window. */
  async signIn(mobile: string): Promise<Page> {
    const login = await this.window('login')
    await fillIn(login, mobile)
    await login.getByRole('button', { name: '登录', exact: true }).click()
    const main = await this.window('main')
    await this.gone('login')
    await begun(main)
    return main
  }

  /** Whoever signed in last needs no password. */
  async signInAgain(): Promise<Page> {
    const login = await this.window('login')
    await login.getByRole('button', { name: '直接登录' }).click()
    return this.window('main')
  }

  /** Starts the program once more with the same data; the answer is its exit code. */
  startAgain(): Promise<number | null> {
    return this.#launch().ended
  }
  async restart(signal?: 'SIGKILL') {
    await this.quit(signal)
    await this.start()
  }
  async quit(signal?: 'SIGINT' | 'SIGKILL') {
    await this.program.end(signal)
    await this.#browser?.close().catch(() => {})
  }

  async screenshot(page: Page, name: string) {
    mkdirSync(join(root, '.velqa/screens'), { recursive: true })
    await page.screenshot({ path: join(root, `.velqa/screens/${name}.png`) })
  }
}

/** Fills in the sign-in form, ready to be sent. */
export async function fillIn(login: Page, mobile: string, secret = password) {
  await login.locator('input[name=mobile]').fill(mobile)
  await login.locator('input[name=password]').fill(secret)
  await login.locator('input[type=checkbox]').check()
}

/** A click or key that closes the window in which it happens, perhaps before it has been let go. */
export const leaveBy = (act: Promise<unknown>) =>
  act.catch((error: Error) => {
    if (!/closed/.test(error.message)) throw error
  })

function read(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}
