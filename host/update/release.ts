import { existsSync, readFileSync } from 'node:fs'
import { isAbsolute, join, relative, resolve } from 'node:path'
import { message } from '../answer.ts'
import { readBuildInfo } from '../environment.ts'

/** New pages that came without an installation, and where from. */
export interface InstalledHotUpdate {
  type: 'renderer'
  /** They fit this version of the client only. */
  appVersion: string
  hotUpdateId: string
  resourcePath: string
  installedAt: string
  source: { manifestUrl: string; packageUrl: string; sha256: string; size: number }
}

export const hotUpdateRoot = (userData: string) => join(userData, 'hot-updates')
export const releasesDir = (userData: string) => join(hotUpdateRoot(userData), 'releases')
export const currentManifestPath = (userData: string) => join(hotUpdateRoot(userData), 'current.json')

export function isPathInside(target: string, root: string): boolean {
  const path = relative(resolve(root), resolve(target))
  return !path.startsWith('..') && !isAbsolute(path)
}

export function readCurrentManifest(userData: string): InstalledHotUpdate | null {
  const file = currentManifestPath(userData)
  try {
    return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as InstalledHotUpdate | null) : null
  } catch (error) {
    console.warn('读取前端热更新本地清单失败:', message(error))
    return null
  }
}

/** The pages to open instead of those that ship with the client, if there are any for this version. */
export function getRendererEntryPath(userData: string, appVersion: string): string | null {
  const current = readCurrentManifest(userData)
  if (current?.appVersion !== appVersion || !current.resourcePath) return null
  // A client that was built later has newer pages of its own.
  if ((readBuildInfo().buildDate ?? '') > current.installedAt) return null
  const entry = join(current.resourcePath, 'index.html')
  return isPathInside(entry, releasesDir(userData)) && existsSync(entry) ? entry : null
}
