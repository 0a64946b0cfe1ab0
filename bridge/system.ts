import { boolean, number, object, optional, picklist, string } from 'valibot'
import { notice, push, request } from './define.ts'

type Answer<T = object> = { success: boolean; error?: string } & Partial<T>

export const hideMainWindow = request<void>()('system.hide-main')
export const showMainWindow = request<void>()('system.show-main')
export const chooseFolder = request<Answer<{ path: string; cancelled: boolean }>>()(
  'system.choose-folder',
  object({ title: optional(string()), defaultPath: optional(string()) }),
)
export const downloadFolder = request<Answer<{ path: string }>>()('system.download-folder')
export const dataFolder = request<Answer<{ path: string }>>()('system.data-folder')
/** In megabytes, as text with two decimals. */
export const cacheSize = request<Answer<{ size: string }>>()('system.cache-size')
export const clearCache = request<Answer<{ cleanedSize: string }>>()('system.clear-cache')
export const startsWithSystem = request<boolean>()('system.starts-with-system')
export const setAutoStart = request<Answer>()('system.auto-start', boolean())
export const setZoom = request<Answer>()('system.zoom', object({ scale: number() }))
export const changeLog = request<Answer<{ content: string }>>()('system.change-log')
export const openInBrowser = notice('system.open-in-browser', string())

export interface Screenshot {
  type: 'ok' | 'cancel' | 'error'
  /** The captured picture as PNG bytes in Base64. */
  path?: string
  bounds?: { x: number; y: number; width: number; height: number }
  error?: string
}
export const takeScreenshot = notice('system.screenshot')
export const screenshotTaken = push<Screenshot>('system.screenshot-taken')
export const screenshotShortcut = push('system.screenshot-shortcut')

export interface VersionInfo {
  version: string
  name: string
  platform: string
  arch: string
  buildDate: string
}
export const checkForUpdates =
  request<Answer<{ isLatest: boolean; version: string; currentVersion: string }>>()('update.check')
export const versionInfo = request<VersionInfo>()('update.version')
export const updateEvent = push<{
  event: 'available' | 'not-available' | 'error' | 'progress' | 'downloaded'
  data?: unknown
  timestamp: number
  version?: string
}>('update.event')
export const previewUpdatePrompt = notice('update.preview', optional(picklist(['full', 'hot'])))
