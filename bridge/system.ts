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
/** Fails when the system has no program for it. */
export const openInBrowser = request<void>()('system.open-in-browser', string())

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

export interface VersionInfoReply {
  version: string
  name: string
  platform: string
  arch: string
  buildDate: string
  updateChannel: string
  buildEnvironment: string
}
export interface UpdateCheckReply {
  isLatest: boolean
  /** The newest one there is. */
  version: string
  currentVersion: string
  skipped: boolean
  reason: string
}
export const checkForUpdates = request<Answer<UpdateCheckReply>>()('update.check')
export const versionInfo = request<VersionInfoReply>()('update.version')
export type UpdateEventName = 'checking' | 'available' | 'not-available' | 'error' | 'progress' | 'downloaded'
export interface UpdateEventPush {
  event: UpdateEventName
  data?: unknown
  timestamp: string
  version?: string
  releaseNotes?: string
  files?: unknown[]
}
export const updateEvent = push<UpdateEventPush>('update.event')

export interface UpdateProgress {
  percent: number
  bytesPerSecond: number
  transferred: number
  total: number
}
export interface PromptProgress extends UpdateProgress {
  /** In words. */
  remainingTime: string
}
/** All that the window of a forced update shows. */
export interface PromptInfo {
  version: string
  releaseNotes: string
  stage: 'found' | 'downloading' | 'installing' | 'failed'
  progress?: PromptProgress
  /** Why it failed. The person may go on with the version that runs. */
  error?: string
  /** Nothing keeps the person from closing it. */
  closable: boolean
}
export const updatePrompt = push<PromptInfo>('update.prompt')
export const answerUpdatePrompt = notice('update.answer', picklist(['again', 'close']))
/** Shows developers what the window looks like. */
export const previewUpdatePrompt = notice('update.preview')
