import { array, boolean, looseObject, number, object, optional, string } from 'valibot'
import { push, request } from './define.ts'

/** Answers of the file requests: `success` with the result's fields, or an `error` text (some also say `message`). */
export interface FileReply {
  success: boolean
  path?: string
  filePath?: string
  size?: number
  cached?: boolean
  cancelled?: boolean
  error?: string
  message?: string
}

/** Signs that turn the direction of writing: a name with them shows another ending than the file has. */
const turns = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g
/** A file's name as it is. */
export const plainName = (name: string) => name.replace(turns, '')

const remoteFile = object({ url: string(), fileName: optional(string()) })

/** How far a download that this page asked for has come; `total` is 0 when the service doesn't say. */
export const fileProgress = push<{ url: string; received: number; total: number }>('file.progress')

/** A copy with fewer bytes than `size` was cut off and is fetched anew, unless somebody has saved it. */
export const cacheFile = request<FileReply>()(
  'file.cache',
  object({ ...remoteFile.entries, size: optional(number()) }),
)
export const saveFile = request<FileReply>()('file.save', remoteFile)
export const openFile = request<FileReply>()(
  'file.open',
  object({ ...remoteFile.entries, protectOriginal: optional(boolean()) }),
)
export const openLocalFile = request<FileReply>()(
  'file.open-local',
  object({ localPath: string(), protectOriginal: optional(boolean()) }),
)
export const fileExists = request<{ exists: boolean; filePath: string }>()('file.exists', string())
export const readFile = request<{
  success: boolean
  /** The file's bytes as Base64: messages travel as JSON. */
  content?: string
  size?: number
  path?: string
  error?: string
}>()('file.read', object({ path: string() }))
export const statFile = request<{
  size: number
  isFile: boolean
  isDirectory: boolean
  mtime: number
  ctime: number
}>()('file.stat', string())

export interface ClipboardFile {
  name: string
  path: string
  type: string
  size: number
  lastModified: number
  /** The file's bytes as Base64. */
  content: string
}
export const clipboardFiles = request<{ success: boolean; files: ClipboardFile[]; error?: string }>()(
  'clipboard.files',
)
export const copyFiles = request<{ success: boolean; error?: string }>()(
  'clipboard.copy-files',
  looseObject({ filePath: optional(string()), filePaths: optional(array(string())) }),
)
export const paste = request<{ success: boolean; error?: string }>()('clipboard.paste')
