import { chmod, open, readdir, readFile, rename, rm, rmdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { FileReply } from '../../bridge/index.ts'
import { answer } from '../answer.ts'
import { checkWebAddress } from '../web-address.ts'
import { localPath } from './local-path.ts'
import { download, type Progress } from './download.ts'
import { cacheName, isOfficeFile, pictureEndings, type CacheName } from './names.ts'
import {
  fileCache,
  forgetReceived,
  isAsReceived,
  isReceived,
  noteReceived,
  wasSavedLater,
} from './received.ts'

const pictureTypes: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/jpg': '.jpg',
  'image/png': '.png',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/bmp': '.bmp',
}
const extensionOf = (contentType: string) => pictureTypes[contentType.split(';')[0]!.trim()] ?? '.bin'

/** The size of a file with something in it; nothing when there is none. */
const sizeOf = (path: string) =>
  stat(path).then(
    (found) => (found.isFile() && found.size > 0 ? found.size : undefined),
    () => undefined,
  )

async function findCopy(folder: string, { stem, extension }: CacheName) {
  const extensions =
    extension && extension !== '.bin' ? [extension] : [extension, ...pictureEndings, '.txt', '.bin']
  for (const candidate of extensions) {
    const path = join(folder, stem + candidate)
    const size = await sizeOf(path)
    if (size) return { path, size }
  }
}

interface Copy {
  path: string
  size: number
  cached: boolean
}
/** Two pages that want the same file at once share one download. */
const running = new Map<string, Promise<Copy>>()

/** A copy of the file on this machine, downloaded when there is none yet. */
export function cacheRemoteFile(
  { url, fileName, size = 0 }: { url: string; fileName?: string; size?: number },
  onProgress?: (progress: Progress) => void,
): Promise<FileReply> {
  return answer(() => {
    if (!url) throw new Error('无效的URL参数')
    checkWebAddress(url)
    const name = cacheName(url, fileName)
    const folder = join(fileCache(), name.folder)
    const key = join(folder, name.stem)
    const fetching = running.get(key) ?? fetchCopy(url, folder, name, size, onProgress)
    running.set(key, fetching)
    return fetching.finally(() => running.delete(key))
  })
}

async function fetchCopy(
  url: string,
  folder: string,
  name: CacheName,
  expected: number,
  onProgress?: (progress: Progress) => void,
): Promise<Copy> {
  const copy = await findCopy(folder, name)
  // Somebody may have shortened it, and some messages promise more bytes than their file has.
  if (copy && (copy.size >= expected || isReceived(copy.path))) return { ...copy, cached: true }
  if (copy) {
    const beside = { ...name, stem: `${name.stem} (1)` }
    return compare(copy, await fetchCopy(url, folder, beside, expected, onProgress))
  }
  const fetched = await download(url, {
    target: (type) => {
      const known = name.extension && name.extension !== '.bin'
      return join(folder, name.stem + (known ? name.extension : extensionOf(type)))
    },
    onProgress,
  })
  const { size } = fetched
  const path = name.extension ? fetched.path : await nameText(fetched.path)
  await noteReceived(path)
  await protect(path)
  return { path, size, cached: false }
}

/**
 * Of a copy that an earlier version has made, nobody knows whether it was cut off or somebody has saved it. It stays, and it
 * counts unless it is only how the file begins.
 */
async function compare(copy: { path: string; size: number }, whole: Copy): Promise<Copy> {
  if (whole.cached) return whole
  const [old, now] = await Promise.all([readFile(copy.path), readFile(whole.path)])
  const begins = now.subarray(0, old.length).equals(old)
  if (begins && old.length < now.length && !(await wasSavedLater(copy.path))) return whole
  await rm(whole.path, { force: true })
  await noteReceived(copy.path, old.equals(now))
  return { ...copy, cached: true }
}

/** A file without an ending ("README") gets that of a text if it is one, so that the system can open it. */
async function nameText(path: string) {
  const file = await open(path)
  const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(4096) }).finally(() => file.close())
  const start = buffer.toString('latin1', 0, bytesRead)
  if (start.startsWith('#!') || /[\0-\x08\x0e-\x1a\x1c-\x1f]/.test(start)) return path
  const named = path.replace(/\.bin$/, '.txt')
  await rename(path, named)
  return named
}

/** Office would otherwise write into the only copy that other openings are served from. */
export async function protect(path: string) {
  if (isOfficeFile(path)) await chmod(path, 0o444)
}

/** Received files that could be loaded again, with their sizes. What is on its way, or somebody has saved, stays out. */
async function replaceable() {
  const { copiesToKeep } = await import('../database/index.ts')
  const kept = new Set((await copiesToKeep()).map(localPath))
  const entries = await readdir(fileCache(), { recursive: true, withFileTypes: true }).catch(() => [])
  const paths = entries
    .filter((entry) => entry.isFile() && !entry.name.endsWith('.part'))
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => !kept.has(path))
  const untouched = await Promise.all(paths.map((path) => isAsReceived(path).catch(() => false)))
  return Promise.all(
    paths
      .filter((_, index) => untouched[index])
      .map(async (path) => ({ path, size: (await sizeOf(path)) ?? 0 })),
  )
}

const total = (files: { size: number }[]) => files.reduce((sum, { size }) => sum + size, 0)

/** How many bytes `clearReceivedFiles` would free. */
export const sizeOfReceivedFiles = async () => total(await replaceable())

/** Deletes received pictures and files; who wants to see one again loads it again. The answer is their size. */
export async function clearReceivedFiles(): Promise<number> {
  const deleted: { path: string; size: number }[] = []
  for (const file of await replaceable()) {
    try {
      await rm(file.path, { force: true })
      deleted.push(file)
    } catch (error) {
      // A program may have it open.
      console.warn('A received file stays:', error)
    }
    // The folder of its address, unless something else is in it.
    if (dirname(file.path) !== fileCache()) await rmdir(dirname(file.path)).catch(() => {})
  }
  forgetReceived(deleted.map(({ path }) => path))
  return total(deleted)
}
