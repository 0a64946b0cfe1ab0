import {
  cacheFile,
  copyFiles,
  fileExists,
  fileProgress,
  type FileReply,
  openFile,
  openLocalFile,
  saveFile,
  statFile,
} from '@bridge'
import { ref } from 'vue'
import { busyMask, toast } from '@/core/message.ts'
import { ask, hasHost, hear } from '@/core/host.ts'
import { webAddress } from '@/core/windows.ts'
import { baseName, normalizeLocalFilePath } from './file-kinds.ts'

export * from './file-kinds.ts'
export * from './uploads.ts'

/** Opening, saving and copying files through the host. None of these throws. */

export interface SaveResult {
  success: boolean
  path?: string
  error?: string
}

/** Saves a file where the person's settings say, and tells what came of it: `ok` where it got there. */
export async function saveFileAs(address: string, fileName = '', ok = '文件保存成功'): Promise<SaveResult> {
  const saved = await save(address, fileName)
  if (saved.success) toast.success(ok)
  else if (saved.error) toast.error(saved.error)
  return saved
}

async function save(address: string, fileName: string): Promise<SaveResult> {
  const text = ref('Loading')
  const close = busyMask(text)
  const silence = hear(fileProgress, ({ url, received, total }) => {
    if (url === address && total) text.value = `Loading ${Math.floor((received / total) * 100)}%`
  })
  try {
    return await (/^(data|blob):/.test(address) ? saveData : saveRemote)(address, fileName)
  } catch (error) {
    return { success: false, error: error instanceof Error ? error.message : '未知错误' }
  } finally {
    silence()
    close()
  }
}

/** A file of this page as an address of its own. */
export const dataUrlOf = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('下载失败'))
    reader.readAsDataURL(file)
  })

async function saveData(own: string, given: string): Promise<SaveResult> {
  const address = own.startsWith('blob:') ? await dataUrlOf(await (await fetch(own)).blob()) : own
  const subtype = /^data:\w+\/([\w.+-]+)/.exec(address)?.[1] ?? 'png'
  const fileName = given || `file_${Date.now()}.${subtype}`
  // A browser by itself never says whether the file got there.
  if (hasHost()) return saveRemote(address, fileName)
  const link = document.createElement('a')
  link.href = address
  link.download = fileName
  link.click()
  return { success: true, path: '' }
}

async function saveRemote(url: string, given: string): Promise<SaveResult> {
  const fileName = given || decodeName(baseName(url)) || `file_${Date.now()}`
  const { success, filePath, message, cancelled } = await ask(saveFile, { url, fileName })
  if (success) return { success, path: filePath }
  return { success, error: cancelled ? '' : message || '下载失败' }
}
const decodeName = (name: string) => {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** Lets the browser load an address by itself, which downloads a file. */
export function downloadViaIframe(url: string) {
  const address = webAddress(url)
  if (!address) return
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.src = address
  document.body.append(frame)
  setTimeout(() => frame.remove(), 30_000)
}

/** An attachment as chat and forms carry it. */
export interface Attachment {
  local_file_info?: string
  path?: string
  name?: string
  size?: number
}

/** A copy of the attachment on this machine, downloaded when there is none. */
export async function localCopyOf(file: Attachment): Promise<string | undefined> {
  const { local_file_info, path, name, size } = file
  const local = normalizeLocalFilePath(local_file_info)
  const url = webAddress(path)
  // Of a copy that was cut off there is the rest to be had. The host knows those that somebody has shortened.
  const isWhole = async () => !url || !size || (await ask(statFile, local)).size >= size
  if (local && !webAddress(local) && (await exists(local)) && (await isWhole())) return local
  return url && (await ask(cacheFile, { url, fileName: name, size })).path
}
const exists = (path: string) =>
  ask(fileExists, path).then(
    (reply) => reply.exists,
    () => false,
  )

/** Puts the file itself on the clipboard. */
export async function copyAttachmentFile(file: Attachment): Promise<boolean> {
  const refuse = (text: string) => {
    toast.error(text)
    return false
  }
  if (!hasHost()) return refuse('当前环境不支持复制文件，请使用另存为')
  const close = busyMask('正在准备文件...')
  try {
    const filePath = await localCopyOf(file)
    if (!filePath) return refuse('无法获取文件，请检查网络后重试')
    const { success, error } = await ask(copyFiles, { filePath })
    if (!success) return refuse(error || '复制失败，请尝试另存为')
    toast.success('文件已复制，可在文件夹或其他应用中粘贴')
    return true
  } catch {
    return refuse('复制失败，请尝试另存为')
  } finally {
    close()
  }
}

export interface OpenOptions {
  /** Office documents open read-only unless this is false. */
  protectOriginal?: boolean
}

const REPEAT_WITHIN = 2000
const openings = new Map<string, { at: number; running: boolean; result: Promise<FileReply> }>()

/** Opens a file with the system's application, from the file cache when it is there. */
export function openFileWithCache(
  address: string,
  fileName = '',
  options: OpenOptions = {},
): Promise<FileReply> {
  const key = `${address}-${fileName}`
  const last = openings.get(key)
  if (last && (last.running || performance.now() - last.at < REPEAT_WITHIN)) return last.result
  const opening = {
    at: performance.now(),
    running: true,
    result: openOnce(address, fileName, options).finally(() => (opening.running = false)),
  }
  openings.set(key, opening)
  return opening.result
}

async function openOnce(address: string, fileName: string, options: OpenOptions): Promise<FileReply> {
  const { protectOriginal = true } = options
  const url = webAddress(address)
  try {
    if (!url) {
      const opened = await ask(openLocalFile, { localPath: address, protectOriginal })
      if (opened.success) return opened
    }
    const records = await fileRecords()
    const known = url ? await records.getCachedFile(url, fileName) : null
    const source = fileOpenSource()
    if (url && known?.is_cached && known.local_path) {
      if (await exists(known.local_path)) {
        await records.recordFileOpen(url, fileName, { source })
        const opened = await ask(openLocalFile, { localPath: known.local_path, protectOriginal })
        const { file_size, file_type, access_count } = known
        const used = { file_size, file_type: file_type ?? undefined, access_count: access_count + 1 }
        await records.cacheFile(url, fileName, known.local_path, used)
        return told(opened)
      }
      await records.deleteFileCache(known.id)
    }
    await records.recordFileOpen(address, fileName, { source })
    const opened = await ask(openFile, { url: url ?? address, fileName, protectOriginal })
    if (opened.success && url && opened.filePath)
      await records.cacheFile(url, fileName, opened.filePath, { size: opened.size ?? 0, access_count: 1 })
    return told(opened)
  } catch (error) {
    console.error('文件缓存不可用，直接打开:', error)
    return told(await openFileDirect(address, fileName, options))
  }
}

/** Whoever clicked a file hears of it when nothing opens. */
function told(opened: FileReply) {
  if (!opened.success) toast.error('文件打开失败,请联系管理员')
  return opened
}

export async function openFileDirect(
  address: string,
  fileName = '',
  { protectOriginal = true }: OpenOptions = {},
): Promise<FileReply> {
  toast.info('文件打开中，请稍后...')
  try {
    return await ask(openFile, { url: address, fileName, protectOriginal })
  } catch (error) {
    return { success: false, error: error instanceof Error ? error.message : String(error) }
  }
}

const sources = [
  [/\/message|\/child-window/, 'chat'],
  [/\/hr/, 'hr'],
  [/\/knowledge/, 'knowledge_management'],
  [/\/approval/, 'approval'],
  [/\/dashboard/, 'dashboard'],
] as const
/** Where a file is opened, for the history of opened files. */
export function fileOpenSource(route = location.hash || location.pathname) {
  return sources.find(([where]) => where.test(route))?.[1] ?? 'unknown'
}

const fileRecords = async () => (await import('@/localdb/files.ts')).FileDatabaseHelper
