import { once } from 'node:events'
import { app, BrowserWindow } from '../../desktop/index.ts'
import { type BuildInfo, readBuildInfo } from '../environment.ts'
import { readSetting, scriptOf } from '../page-scripts.ts'

/** Where a build belongs decides which releases it gets. */
const environments = {
  production: { channel: 'latest', suffix: '' },
  staging: { channel: 'staging', suffix: '-staging' },
  development: { channel: 'dev', suffix: '-dev' },
}
export type EnvironmentName = keyof typeof environments

export const normalizeEnvironment = (name: string): EnvironmentName =>
  Object.hasOwn(environments, name) ? (name as EnvironmentName) : 'production'

/** Runs from its sources, or with the developers' page server. Such a client is never updated. */
export const isDevRuntime = () => !app.isPackaged || process.argv.some((part) => part.includes('--dev'))

export interface UpdateEnvironment {
  buildInfo: BuildInfo
  buildEnvironment: EnvironmentName
  buildSuffix: string
  updateChannel: string
  isDevRuntime: boolean
  platform: string
  arch: string
  appVersion: string
}

export function resolveUpdateEnvironment(buildInfo = readBuildInfo()): UpdateEnvironment {
  const buildEnvironment = normalizeEnvironment(buildInfo.buildEnvironment || process.env.VELQA_ENV || '')
  const { channel, suffix } = environments[buildEnvironment]
  return {
    buildInfo,
    buildEnvironment,
    buildSuffix: buildInfo.buildSuffix ?? suffix,
    updateChannel: channel,
    isDevRuntime: isDevRuntime(),
    platform: process.platform,
    arch: process.arch,
    appVersion: app.getVersion(),
  }
}

const withoutSlash = (address = '') => address.replace(/\/$/, '')

/** Where installers are announced. Without an address there is nowhere to ask. */
export function resolveFullUpdateFeed(buildInfo?: BuildInfo) {
  const environment = resolveUpdateEnvironment(buildInfo)
  const { updateServer } = environment.buildInfo
  return {
    ...environment,
    feedUrl: withoutSlash(process.env.UPDATE_SERVER || updateServer),
    channel: environment.updateChannel,
  }
}
export type FullFeed = ReturnType<typeof resolveFullUpdateFeed>

/** Where new pages are announced. */
export function resolveHotUpdateManifest(buildInfo?: BuildInfo) {
  const environment = resolveUpdateEnvironment(buildInfo)
  const { buildSuffix, platform, arch } = environment
  const { HOT_UPDATE_MANIFEST_URL, HOT_UPDATE_SERVER, UPDATE_SERVER } = process.env
  const base = withoutSlash(HOT_UPDATE_SERVER || UPDATE_SERVER || environment.buildInfo.updateServer)
  const manifestFileName = `hot-update${buildSuffix}-${platform}-${arch}.json`
  return {
    ...environment,
    manifestFileName,
    manifestUrl: HOT_UPDATE_MANIFEST_URL || (base && `${base}/${manifestFileName}`),
  }
}

const AUTO_CHECK_SETTING_KEY = 'settings.autoUpdate'
const LOADING_MS = 20_000

/** The person's choice, from the first window that can tell; without one the check runs. */
export async function isStartupUpdateCheckEnabled(): Promise<boolean> {
  for (const window of BrowserWindow.getAllWindows())
    try {
      const { webContents } = window
      // Before its page is there, a window knows no settings.
      if (webContents.isLoading())
        await once(webContents, 'did-finish-load', { signal: AbortSignal.timeout(LOADING_MS) })
      const value = await webContents.executeJavaScript(scriptOf(readSetting, AUTO_CHECK_SETTING_KEY, true))
      return ![false, 'false', 0, '0'].includes(value as string)
    } catch (error) {
      console.warn(`从窗口读取设置 ${AUTO_CHECK_SETTING_KEY} 失败:`, error)
    }
  return true
}
