/*
 * Tests updates from the offer to the installed result: new pages through HotUpdaterManager, a
 * newer client through AutoUpdaterManager. The release scripts write signed offers into a
 * temporary folder, a local HTTP server hands them out, and a substitute runtime stands in for the
 * desktop and its windows. Tests spoil an offer after it was signed and then look at the answer,
 * the windows and the user data folder. Folders and windows are reset before each test, but the
 * server, the environment variables and the client updater are shared.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import JSZip from 'jszip'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  answerUpdatePrompt,
  checkForUpdates,
  updateEvent,
  updatePrompt,
  versionInfo,
} from '../../bridge/index.ts'
import { offerInstaller, offerPages } from '../../scripts/offer-update.mjs'
import { publicKey } from '../../scripts/update-key.mjs'
import { ask, BrowserWindow, folders, tell } from '../testing/runtime.ts'
import {
  isStartupUpdateCheckEnabled,
  resolveFullUpdateFeed,
  resolveHotUpdateManifest,
} from './environment.ts'
import { AutoUpdaterManager, calculateRemainingTime } from './full.ts'
import { HotUpdaterManager } from './hot.ts'
import { getRendererEntryPath } from './release.ts'
import { readState, reconcileAfterStartup, writeState } from './state.ts'
import { compareVersions } from './versions.ts'

// Vitest lifts this above the imports, so the modules under test get the substitute windows and
// app as well.
vi.mock('../../desktop/index.ts', () => import('../testing/runtime.ts'))

const { platform, arch } = process
const service = mkdtempSync(join(tmpdir(), 'velqa-updates-'))
const updates = join(service, 'updates')
const manifestFile = join(updates, `hot-update-${platform}-${arch}.json`)
const feedFile = join(updates, 'latest.json')

/** Serves the folder, but for addresses that answer in their own way. */
const answers: Record<string, (reply: ServerResponse) => void> = {}
/**
 * Files are read anew for each request, so a test can change or remove one after offering it. An
 * entry in answers goes before a file.
 */
const server = createServer(({ url = '' }, reply) => {
  const file = join(updates, url)
  if (answers[url]) answers[url](reply)
  else if (existsSync(file)) reply.end(readFileSync(file))
  else reply.writeHead(404).end()
})

beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the address is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  process.env.UPDATE_SERVER = `http://127.0.0.1:${(server.address() as { port: number }).port}/`
})
afterAll(() => {
  server.close()
  rmSync(service, { recursive: true })
  delete process.env.UPDATE_SERVER
  delete process.env.HOT_UPDATE_PUBLIC_KEY
})
beforeEach(() => {
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  rmSync(folders.userData, { recursive: true, force: true })
  mkdirSync(folders.userData, { recursive: true })
  rmSync(updates, { recursive: true, force: true })
  BrowserWindow.all = []
})

// The order is numeric, so 1.10.0 comes after 1.9.9. A prerelease comes before its release, while
// build metadata and a fourth number don't count.
it.each([
  ['v1.1.3', '1.1.3', 0],
  ['1.2', '1.2.0', 0],
  ['1.2.3.4', '1.2.3', 0],
  ['1.0.2-dev-preview', '1.0.2', -1],
  ['1.0.2+7', '1.0.2', 0],
  [undefined, '0.0.0', 0],
  ['1.10.0', '1.9.9', 1],
])('compares version %s with %s', (left, right, order) => expect(compareVersions(left, right)).toBe(order))

it('follows the environment of the build, and settings before it', () => {
  vi.stubEnv('UPDATE_SERVER', '')
  const build = { buildEnvironment: 'staging', updateServer: 'https://files.example/desktop/pc/' }
  expect(resolveFullUpdateFeed(build)).toMatchObject({
    feedUrl: 'https://files.example/desktop/pc',
    channel: 'staging',
  })
  const file = (suffix: string) =>
    `https://files.example/desktop/pc/hot-update${suffix}-${platform}-${arch}.json`
  expect(resolveHotUpdateManifest(build).manifestUrl).toBe(file('-staging'))
  expect(resolveHotUpdateManifest({ ...build, buildSuffix: '' }).manifestUrl).toBe(file(''))
  expect(resolveFullUpdateFeed({ buildEnvironment: 'test' })).toMatchObject({
    feedUrl: '',
    channel: 'latest',
  })
  vi.stubEnv('HOT_UPDATE_MANIFEST_URL', 'https://else.example/m.json')
  expect(resolveHotUpdateManifest(build).manifestUrl).toBe('https://else.example/m.json')
  // Brings back the address of the local server, which the tests below fetch from.
  vi.unstubAllEnvs()
})

it.each([
  [false, false],
  ['0', false],
  ['no', true],
])('checks at the start unless the person said no: %j', async (value, enabled) => {
  const window = new BrowserWindow({})
  window.webContents.loading = true
  window.webContents.run = () => (window.webContents.loading ? undefined : value)
  // Asked while the page is still loading, when run would answer undefined. Awaiting it here,
  // before loaded(), would keep the page from ever finishing; the stored value must come from the
  // loaded page.
  const isEnabled = isStartupUpdateCheckEnabled()
  window.webContents.loaded()
  expect(await isEnabled).toBe(enabled)
})

it('knows when an installation took effect, and keeps what it does not know', () => {
  // The cast lets in a field that UpdateState doesn't know, to show that later writes carry it
  // along. The leading v shows that versions are compared by meaning, not by their text.
  writeState({ pendingInstallVersion: 'v1.1.3', other: 1 } as object)
  reconcileAfterStartup('1.1.2')
  expect(readState()).toMatchObject({ pendingInstallVersion: 'v1.1.3' })
  reconcileAfterStartup('1.1.3')
  expect(readState()).toMatchObject({ lastInstalledVersion: '1.1.3', pendingInstallVersion: null, other: 1 })
  writeFileSync(join(folders.userData, 'update-state.json'), '{broken')
  expect(readState()).toEqual({})
})

// Seconds are rounded up: 592 bytes at 10 a second take 59.2 seconds and read as 60. From an hour
// on they are dropped, so 3725 seconds read as 1 hour 2 minutes. The first row has no speed and so
// no estimate.
it.each([
  [0, '计算中...'],
  [10, '60秒', 592],
  [1, '2分5秒', 125],
  [1, '1小时2分', 3725],
])('tells how long it takes at %i bytes a second: %s', (bytesPerSecond, text, left = 1) =>
  expect(calculateRemainingTime({ bytesPerSecond, total: left, transferred: 0, percent: 0 })).toBe(text),
)

/**
 * JSZip writes Unix permissions only for the UNIX platform, and the case with a link depends on
 * them. Without createFolders the archive holds just the names given.
 */
const zip = (files: Record<string, string>, options = {}) => {
  const made = new JSZip()
  for (const [name, text] of Object.entries(files))
    made.file(name, text, { createFolders: false, ...options })
  return made.generateAsync({ type: 'nodebuffer', platform: 'UNIX' })
}

describe('new pages', () => {
  // A new manager for each run has no memory of the last one, so already-installed has to come
  // from what is on disk.
  const hot = () => new HotUpdaterManager().checkAndInstallSilently()
  const releases = () => {
    const folder = join(folders.userData, 'hot-updates/releases')
    return existsSync(folder) ? readdirSync(folder) : []
  }
  async function offer(id: string, files: Record<string, string> = { 'index.html': id }, options = {}) {
    offerPages(service, { content: await zip(files, options), appVersion: '1.1.2', id })
    process.env.HOT_UPDATE_PUBLIC_KEY = publicKey(service)
  }
  const manifest = () => JSON.parse(readFileSync(manifestFile, 'utf8')) as Record<string, unknown>
  // The signature isn't renewed, so changing a signed field such as hotUpdateId makes the check of
  // it fail.
  const change = (fields: object) => writeFileSync(manifestFile, JSON.stringify({ ...manifest(), ...fields }))

  it('are installed once, serve their version only, and go when newer ones have been used', async () => {
    await offer('a', { 'index.html': 'a', 'assets/x.js': 'x' })
    expect(await hot()).toEqual({ success: true, installed: true, hotUpdateId: 'a' })
    expect(await hot()).toMatchObject({ reason: 'already-installed' })
    const entry = getRendererEntryPath(folders.userData, '1.1.2')!
    expect(readFileSync(join(entry, '../assets/x.js'), 'utf8')).toBe('x')
    expect(getRendererEntryPath(folders.userData, '1.1.3')).toBeNull()

    await offer('b')
    await hot()
    // Open windows still load from the first.
    expect(releases()).toEqual(['a', 'b'])
    // Looks like the remains of an installation that was cut off. cleanUp has to remove it
    // together with the release that is no longer current.
    mkdirSync(join(folders.userData, 'hot-updates/tmp-killed'))
    new HotUpdaterManager().cleanUp()
    expect(releases()).toEqual(['b'])
    expect(readdirSync(join(folders.userData, 'hot-updates')).sort()).toEqual(['current.json', 'releases'])
  })

  // The version of the client must match to the letter: v1.1.2 is refused although compareVersions
  // would call it equal to 1.1.2. A hash of 63 characters counts as missing, one of 64 that
  // doesn't fit fails against the package.
  it.each<[string, object]>([
    ['disabled', { disabled: true }],
    ['not-renderer-update', { type: 'host' }],
    ['invalid-hot-update-id', { hotUpdateId: '..' }],
    ['app-version-mismatch', { appVersion: 'v1.1.2' }],
    ['missing-url', { file: '' }],
    ['missing-sha256', { sha256: 'a'.repeat(63) }],
    ['热更新包大小校验失败', { size: 5 }],
    ['热更新清单缺少签名', { signature: '' }],
    ['热更新签名校验失败', { hotUpdateId: 'other' }],
    ['热更新包 SHA256 校验失败', { sha256: 'a'.repeat(64) }],
  ])('are refused: %s', async (reason, fields) => {
    await offer('a')
    change(fields)
    // Some refusals come as a reason and others as an error, so the text is looked for among the
    // values.
    expect(Object.values(await hot())).toContain(reason)
    expect(releases()).toEqual([])
  })

  it('are refused without the key of their publisher', async () => {
    await offer('a')
    delete process.env.HOT_UPDATE_PUBLIC_KEY
    expect(await hot()).toEqual({ success: false, error: '热更新签名校验失败' })
  })

  // These packages are offered with a valid signature, so it is their content that gets them
  // refused. The mode 0o120777 marks the entry as a symbolic link.
  it.each<[string, Record<string, string>, object?]>([
    ['热更新包包含非法路径: /x', { '/x': '' }],
    ['热更新包包含非法路径: a/../../x', { 'a/../../x': '' }],
    ['热更新包包含非法路径: ..\\x', { '..\\x': '' }],
    ['热更新包包含链接: index.html', { 'index.html': '/etc/passwd' }, { unixPermissions: 0o120777 }],
    ['热更新包缺少 index.html', { 'pages/index.html': '' }],
  ])('are refused whole: %s', async (error, files, options) => {
    await offer('a', files, options)
    expect(await hot()).toEqual({ success: false, error })
    // Neither a temporary folder nor current.json may be left behind by a refused package.
    expect(readdirSync(join(folders.userData, 'hot-updates'))).toEqual(['releases'])
  })

  it('follow three redirects, not four', async () => {
    await offer('a')
    const turn = (to: string) => (reply: ServerResponse) => void reply.writeHead(302, { location: to }).end()
    // From /1 it takes three redirects to reach the package, from /0 four. The failing address is
    // tried first, since after a success the same id would be already installed.
    Object.assign(answers, { '/1': turn('/2'), '/2': turn('/3'), '/3': turn('/a.zip'), '/0': turn('/1') })
    change({ url: '0' })
    expect(await hot()).toEqual({ success: false, error: '请求重定向次数过多' })
    change({ url: '1' })
    expect(await hot()).toMatchObject({ installed: true })
  })
})

describe('a newer client', () => {
  // One updater serves all tests of this group, so an update left waiting by one would reach into
  // the next.
  const updater = new AutoUpdaterManager()
  const offer = (version: string) => {
    const path = join(service, 'velqa-setup')
    writeFileSync(path, 'setup')
    offerInstaller(service, { path, version })
    process.env.HOT_UPDATE_PUBLIC_KEY = publicKey(service)
  }
  const check = () => ask(new BrowserWindow({}).webContents, checkForUpdates)

  it('is no newer one when it is as old', async () => {
    offer('v1.1.2')
    expect(await check()).toMatchObject({ success: true, isLatest: true, version: '1.1.2' })
    expect(readState().lastInstalledVersion).toBe('1.1.2')
  })

  // Each offer is sound until spoil runs. In the last case only the version changes, which shows
  // that the signature covers it.
  it.each<[string, () => void]>([
    ['更新服务器没有应答 (HTTP 404)', () => rmSync(feedFile)],
    ['更新服务器返回了无法识别的内容', () => writeFileSync(feedFile, '<html>')],
    [
      '新版本 2.0.0 没有适合本系统的安装包',
      () => writeFileSync(feedFile, JSON.stringify({ version: '2.0.0', files: [] })),
    ],
    [
      '安装包签名校验失败',
      () => writeFileSync(feedFile, readFileSync(feedFile, 'utf8').replace('"2.0.0"', '"2.0.1"')),
    ],
  ])('is not used, and that is said: %s', async (error, spoil) => {
    offer('2.0.0')
    spoil()
    const window = new BrowserWindow({})
    expect(await ask(window.webContents, checkForUpdates)).toMatchObject({ success: false, error })
    expect(window.webContents.heard(updateEvent).at(-1)).toMatchObject({ event: 'error', data: error })
    expect(updater.shouldRunHotUpdate()).toBe(true)
  })

  it('is fetched while no other window can be used; a damaged one gives them back', async () => {
    offer('2.0.0')
    // Both texts are five bytes long, so the size still fits and only the content gives the damage
    // away.
    writeFileSync(join(updates, 'velqa-setup'), 'other')
    const window = new BrowserWindow({})
    expect(await ask(window.webContents, checkForUpdates)).toMatchObject({
      isLatest: false,
      version: '2.0.0',
    })
    // The check answers before the prompt is open, so its window has to be waited for.
    await vi.waitFor(() => expect(BrowserWindow.all).toHaveLength(2))
    expect(window.enabled).toBe(false)
    const prompt = BrowserWindow.all[1]!
    // The failed stage makes the prompt closable, and that change gives the other windows back
    // while it is still open.
    await vi.waitFor(() => expect(window.enabled).toBe(true))
    expect(prompt.webContents.heard(updatePrompt).at(-1)).toMatchObject({
      stage: 'failed',
      error: '安装包校验失败，文件已损坏',
    })
    // Earlier the close handler would have refused this.
    prompt.close()
    expect(prompt.destroyed).toBe(true)
    expect(readdirSync(join(folders.userData, 'installers'))).toEqual([])
  })

  it('waits for who is writing', async () => {
    offer('2.0.0')
    const window = new BrowserWindow({})
    const isWriting = vi.fn(() => true)
    window.webContents.run = isWriting
    await ask(window.webContents, checkForUpdates)
    await vi.waitFor(() => expect(isWriting).toHaveBeenCalled())
    // Gives a prompt that was wrongly opened one turn of the event loop to show up.
    await new Promise(setImmediate)
    expect(BrowserWindow.all).toEqual([window])
    // So nothing waits any more.
    offer('1.1.2')
    await check()
  })

  it('is looked for anew by whoever tries again', async () => {
    offer('2.0.0')
    writeFileSync(join(updates, 'velqa-setup'), 'other')
    const window = new BrowserWindow({})
    await ask(window.webContents, checkForUpdates)
    await vi.waitFor(() => expect(BrowserWindow.all).toHaveLength(2))
    const prompt = BrowserWindow.all[1]!
    const shown = () => prompt.webContents.heard(updatePrompt).at(-1)
    await vi.waitFor(() => expect(shown()).toMatchObject({ stage: 'failed' }))

    offer('2.0.1')
    // The offer has just written a sound installer again, so it must be damaged anew.
    writeFileSync(join(updates, 'velqa-setup'), 'other')
    void tell(prompt.webContents, answerUpdatePrompt, 'again')
    // The prompt already stands at failed for 2.0.0, so only the version proves that a second
    // round took place.
    await vi.waitFor(() => expect(shown()).toMatchObject({ version: '2.0.1', stage: 'failed' }))
    // The company has thought better of it.
    offer('1.1.2')
    void tell(prompt.webContents, answerUpdatePrompt, 'again')
    // With nothing newer on offer the prompt closes by itself, and its closed handler enables the
    // rest.
    await vi.waitFor(() => expect(prompt.destroyed).toBe(true))
    expect(window.enabled).toBe(true)
  })

  it('tells which version runs', async () =>
    expect(await ask(new BrowserWindow({}).webContents, versionInfo)).toMatchObject({
      version: '1.1.2',
      platform,
    }))
})
