/*
 * Replaces the pages of the client without an installer. The manifest is fetched and weighed by
 * `objectionTo`; if nothing speaks against it and it isn't installed yet, the package is fetched
 * and its digest, size and signature are checked before anything is written. It is then unpacked
 * in a working folder, moved among the releases and, last of all, named in the current record.
 * That order means an interruption leaves at worst a stray folder, which `cleanUp` removes at a
 * later start.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { ReadableStream } from 'node:stream/web'
import { app } from '../../desktop/index.ts'
import { message } from '../answer.ts'
import { checkWebAddress } from '../web-address.ts'
import { isDevRuntime, resolveHotUpdateManifest } from './environment.ts'
import {
  currentManifestPath,
  hotUpdateRoot,
  type InstalledHotUpdate,
  isPathInside,
  readCurrentManifest,
  releasesDir,
} from './release.ts'
import { isSigned } from './signature.ts'

/** What is published beside a package of pages. */
export interface HotUpdateManifest {
  type?: 'renderer'
  appVersion: string
  hotUpdateId: string
  /** Where the package is, also relative to the manifest. */
  url?: string
  file?: string
  sha256: string
  size?: number
  signature: string
  /** Withdrawn. */
  disabled?: boolean
}

/**
 * `skipped` means that nothing was tried. Its `success` is true where nothing needed doing, as
 * with 'already-installed', and false where something stood in the way, as with 'no-server' or an
 * objection.
 */
export type HotUpdateOutcome =
  | { success: boolean; skipped: true; reason: string }
  | { success: true; installed: true; hotUpdateId: string }
  | { success: false; error: string }

const MOST_REDIRECTS = 3
const SILENCE_MS = 20_000
/**
 * `cleanUp` deletes whatever starts with this in the root folder, so nothing that should last may
 * be given such a name there.
 */
const WORKING = 'tmp-'

const matches = (value: unknown, pattern: RegExp) => typeof value === 'string' && pattern.test(value)

/** Why a manifest isn't followed, if anything speaks against it. The first reason counts. */
export function objectionTo(manifest: Partial<HotUpdateManifest> | null, appVersion: string) {
  if (manifest === null || typeof manifest !== 'object') return 'empty-manifest'
  if (manifest.disabled === true) return 'disabled'
  if (manifest.type && manifest.type !== 'renderer') return 'not-renderer-update'
  // The id becomes the name of a folder, so it may hold no separators and can't be '.' or '..'.
  // '1.4.0-b2' passes, 'a/b' doesn't.
  if (!matches(manifest.hotUpdateId, /^(?!\.{1,2}$)[\w.-]+$/)) return 'invalid-hot-update-id'
  // Only an exact match will do: pages made for a newer client are refused just like those for an
  // older one.
  if (manifest.appVersion !== appVersion) return 'app-version-mismatch'
  if (!manifest.url && !manifest.file) return 'missing-url'
  if (!matches(manifest.sha256, /^[\da-f]{64}$/i)) return 'missing-sha256'
}

/** What the publisher signs, with the digest of the package as it arrived. */
export const getSignaturePayload = (
  { type = 'renderer', appVersion, hotUpdateId, file, url, size }: Partial<HotUpdateManifest>,
  sha256: string,
) => [type, appVersion, hotUpdateId, file || url, sha256, size || ''].map(String)

/** Brings new pages unnoticed: checked, unpacked beside those in use, and opened by the next windows. */
export class HotUpdaterManager {
  isChecking = false
  readonly #userData = app.getPath('userData')

  /**
   * Removes what an installation that was cut short has left, and the releases before the current one. Only at the
   * start: later, open windows may still load pages of an earlier release.
   */
  cleanUp() {
    try {
      const root = hotUpdateRoot(this.#userData)
      const releases = releasesDir(this.#userData)
      const list = (folder: string) => (existsSync(folder) ? readdirSync(folder) : [])
      // Without a current record this is undefined, which no name equals, so all releases are
      // removed.
      const current = readCurrentManifest(this.#userData)?.hotUpdateId
      for (const name of list(root))
        if (name.startsWith(WORKING)) rmSync(join(root, name), { recursive: true, force: true })
      for (const name of list(releases))
        if (name !== current) rmSync(join(releases, name), { recursive: true, force: true })
    } catch (error) {
      console.warn('清理旧前端热更新资源失败:', message(error))
    }
  }

  /**
   * Never rejects on a failed update: the error is logged and comes back in the outcome, so
   * callers need no catch.
   */
  async checkAndInstallSilently(): Promise<HotUpdateOutcome> {
    if (isDevRuntime()) return { success: true, skipped: true, reason: 'dev-runtime' }
    if (this.isChecking) return { success: false, skipped: true, reason: 'checking' }
    this.isChecking = true
    try {
      return await this.#checkAndInstall()
    } catch (error) {
      console.warn('前端热更新失败:', message(error))
      return { success: false, error: message(error) }
    } finally {
      this.isChecking = false
    }
  }

  async #checkAndInstall(): Promise<HotUpdateOutcome> {
    const { manifestUrl, appVersion } = resolveHotUpdateManifest()
    if (!manifestUrl) return { success: false, skipped: true, reason: 'no-server' }
    console.info('开始检查前端热更新:', manifestUrl)
    const manifest = JSON.parse((await request(manifestUrl)).toString()) as HotUpdateManifest
    const reason = objectionTo(manifest, appVersion)
    if (reason) {
      console.info('跳过前端热更新:', reason)
      return { success: false, skipped: true, reason }
    }
    const { hotUpdateId } = manifest
    const current = readCurrentManifest(this.#userData)
    // The version counts too: after the client itself was replaced, a package with the same id is
    // installed again, because the record still names the old version.
    if (current?.hotUpdateId === hotUpdateId && current.appVersion === appVersion) {
      console.info('前端热更新已是最新:', hotUpdateId)
      return { success: true, skipped: true, reason: 'already-installed' }
    }
    await this.downloadAndInstall(manifest, manifestUrl)
    console.info('前端热更新安装完成，将在下次启动生效:', hotUpdateId)
    return { success: true, installed: true, hotUpdateId }
  }

  async downloadAndInstall(manifest: HotUpdateManifest, manifestUrl: string) {
    const { hotUpdateId, appVersion, size } = manifest
    const packageUrl = new URL(manifest.url || manifest.file!, manifestUrl).href
    const content = await request(packageUrl)
    const sha256 = createHash('sha256').update(content).digest('hex')
    if (sha256 !== manifest.sha256.toLowerCase()) throw new Error('热更新包 SHA256 校验失败')
    // The size is optional; left out or 0, it isn't compared.
    if (size && size !== content.length) throw new Error('热更新包大小校验失败')
    // Not among the objections, so a missing signature is reported as a failure and not as a
    // skipped update.
    if (!manifest.signature) throw new Error('热更新清单缺少签名')
    if (!isSigned(getSignaturePayload(manifest, sha256), manifest.signature))
      throw new Error('热更新签名校验失败')

    mkdirSync(releasesDir(this.#userData), { recursive: true })
    // A folder of its own for each run, under the same root as the record, so that finished parts
    // can be moved into place by renaming.
    const working = mkdtempSync(join(hotUpdateRoot(this.#userData), WORKING))
    try {
      const pages = join(working, 'dist')
      await extractZipSafely(content, pages)
      if (!existsSync(join(pages, 'index.html'))) throw new Error('热更新包缺少 index.html')
      const resourcePath = join(releasesDir(this.#userData), hotUpdateId)
      // A folder with this id may be left from an earlier installation, and a rename onto a folder
      // that isn't empty fails.
      rmSync(resourcePath, { recursive: true, force: true })
      renameSync(pages, resourcePath)
      const installed: InstalledHotUpdate = {
        type: 'renderer',
        appVersion,
        hotUpdateId,
        resourcePath,
        installedAt: new Date().toISOString(),
        source: { manifestUrl, packageUrl, sha256, size: content.length },
      }
      // Cut short while it is written, the record would be lost with the release that it names.
      const record = join(working, 'current.json')
      writeFileSync(record, JSON.stringify(installed, null, 2))
      // Comes after the pages are in place, so the record never names a release that hasn't been
      // moved there yet.
      renameSync(record, currentManifestPath(this.#userData))
    } finally {
      // Runs after success as well, when the pages and the record have already been moved out of
      // it.
      rmSync(working, { recursive: true, force: true })
    }
  }
}

/**
 * The file type sits in the upper bits of a Unix mode. `KIND` cuts it out, and `LINK` is its value
 * for a symbolic link.
 */
const LINK = 0o120000
const KIND = 0o170000

/** Looks at every entry before it writes any: all of them have to lie below the folder. */
export async function extractZipSafely(content: Buffer, target: string) {
  const { default: JSZip } = await import('jszip')
  const entries = Object.values((await JSZip.loadAsync(content)).files).map((entry) => {
    // JSZip cleans relative parts out of `name`; the checks need the name as it stands in the
    // archive.
    const stored = entry.unsafeOriginalName ?? entry.name
    return { entry, stored, path: resolve(target, stored.replaceAll('\\', '/')) }
  })
  for (const { entry, stored, path } of entries) {
    const name = stored.replaceAll('\\', '/')
    // Stricter than the check of the path below: 'a/../b' would stay inside the folder but is
    // refused all the same.
    if (name.startsWith('/') || name.includes('../')) throw new Error(`热更新包包含非法路径: ${stored}`)
    if (!isPathInside(path, target)) throw new Error(`热更新包路径越界: ${stored}`)
    // Entries without Unix permissions give 0 here and count as no link.
    if ((Number(entry.unixPermissions) & KIND) === LINK) throw new Error(`热更新包包含链接: ${stored}`)
  }
  await mkdir(target, { recursive: true })
  for (const { entry, path } of entries) {
    if (entry.dir) continue
    // An archive needn't list its folders, so each file makes sure of its own.
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, await entry.async('nodebuffer'))
  }
}

/** The whole answer of an address. */
async function request(url: string, redirectCount = 0): Promise<Buffer> {
  // Redirects come through here again, so each address on the way is checked and not just the
  // first.
  checkWebAddress(url)
  const abort = new AbortController()
  // Limits silence, not the whole duration: each part that arrives starts the time anew, so a slow
  // but steady download may take longer.
  const silence = setTimeout(() => abort.abort(new Error('请求超时')), SILENCE_MS)
  try {
    const reply = await fetch(url, { redirect: 'manual', signal: abort.signal })
    const location = reply.headers.get('location')
    if (location && [301, 302, 307, 308].includes(reply.status)) {
      await reply.body?.cancel()
      // The next request has a timer of its own. Left running, this one could fire meanwhile and
      // make a later error look like a timeout.
      clearTimeout(silence)
      // The first request counts as 0, so three redirects are followed and the fourth throws.
      if (redirectCount === MOST_REDIRECTS) throw new Error('请求重定向次数过多')
      return await request(new URL(location, url).href, redirectCount + 1)
    }
    if (!reply.ok || !reply.body) {
      await reply.body?.cancel()
      throw new Error(`请求失败: HTTP ${reply.status}`)
    }
    const parts: Uint8Array[] = []
    for await (const part of reply.body as ReadableStream<Uint8Array>) {
      parts.push(part)
      silence.refresh()
    }
    return Buffer.concat(parts)
  } catch (error) {
    // After a timeout the reason given to `abort` is thrown, whatever form the interrupted read
    // gave its error.
    throw abort.signal.aborted ? abort.signal.reason : error
  } finally {
    clearTimeout(silence)
  }
}
