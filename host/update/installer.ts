import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { chmod, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { array, number, object, optional, safeParse, string, type InferOutput } from 'valibot'
import type { UpdateProgress } from '../../bridge/index.ts'
import { app } from '../../desktop/index.ts'
import { download } from '../files/download.ts'
import type { FullFeed } from './environment.ts'
import { isSigned } from './signature.ts'

const installer = object({
  /** Absolute, or relative to the feed. */
  url: string(),
  platform: string(),
  arch: string(),
  size: number(),
  sha256: string(),
  signature: string(),
})
const release = object({ version: string(), releaseNotes: optional(string(), ''), files: array(installer) })
type Installer = InferOutput<typeof installer>

/** A version of the client, as it is announced in `<channel>.json` of the feed. */
export type UpdateInfo = InferOutput<typeof release>

/** What the publisher signs of an installer. */
export const installerPayload = (
  version: string,
  { platform, arch, size, sha256 }: Omit<Installer, 'signature' | 'url'>,
) => ['installer', version, `${platform}-${arch}`, sha256, String(size)]

/** Where installers wait until they run. */
export const updateCache = () => join(app.getPath('userData'), 'installers')

/** The newest version there is, whether or not it is newer than this one. */
export async function newestRelease({ feedUrl, channel }: FullFeed, limit: AbortSignal): Promise<UpdateInfo> {
  if (!feedUrl) throw new Error('未配置更新服务器，无法检查更新')
  const reply = await fetch(`${feedUrl}/${channel}.json`, { signal: limit }).catch((cause: unknown) => {
    throw new Error('无法连接更新服务器，请检查网络后重试', { cause })
  })
  if (!reply.ok) throw new Error(`更新服务器没有应答 (HTTP ${reply.status})`)
  const { success, output } = safeParse(release, await reply.json().catch(() => null))
  if (!success) throw new Error('更新服务器返回了无法识别的内容')
  return output
}

/** The installer for this system. One that the publisher hasn't signed isn't even fetched. */
export function installerOf({ version, files }: UpdateInfo, { platform, arch }: FullFeed): Installer {
  const found = files.find((file) => file.platform === platform && file.arch === arch)
  if (!found) throw new Error(`新版本 ${version} 没有适合本系统的安装包`)
  if (!isSigned(installerPayload(version, found), found.signature)) throw new Error('安装包签名校验失败')
  return found
}

/** Fetches an installer; the answer is its path. What isn't the file that was signed never stays. */
export async function fetchInstaller(
  { url, size, sha256 }: Installer,
  { feedUrl }: FullFeed,
  tell: (progress: UpdateProgress) => void,
): Promise<string> {
  const address = new URL(url, `${feedUrl}/`)
  const started = performance.now()
  const { path } = await download(address.href, {
    target: join(updateCache(), basename(decodeURIComponent(address.pathname))),
    onProgress: ({ received }) => {
      const seconds = (performance.now() - started) / 1000
      tell({
        percent: (received / size) * 100,
        bytesPerSecond: received / seconds,
        transferred: received,
        total: size,
      })
    },
  })
  const digest = createHash('sha256')
  await pipeline(createReadStream(path), digest)
  if (digest.digest('hex') !== sha256.toLowerCase()) {
    await rm(path, { force: true })
    throw new Error('安装包校验失败，文件已损坏')
  }
  await chmod(path, 0o700)
  return path
}

/** Waits for the installer, then starts the client as it was started this time. */
const SUCCESSOR = `const { spawn, spawnSync } = require('node:child_process')
const [installer, ...client] = process.argv.slice(1)
spawnSync(installer, { stdio: 'ignore' })
spawn(process.execPath, client, { detached: true, stdio: 'ignore' }).unref()`

/** Ends the client. Only when nothing of it runs any more does the installer begin, and the client starts again after it. */
export function quitAndInstall(path: string) {
  process.once('exit', () =>
    spawn(process.execPath, ['-e', SUCCESSOR, '--', path, ...process.argv.slice(1)], {
      detached: true,
      stdio: 'ignore',
    }).unref(),
  )
  app.quit()
}
