/*
 * Turns the paths that the system clipboard holds into files with their content as base64 text,
 * ready to be handed to a page. The paths are read side by side, and one that yields no file drops
 * out without failing the rest.
 */
import { readFile, stat } from 'node:fs/promises'
import { basename, extname, resolve } from 'node:path'
import type { ClipboardFile } from '../../bridge/index.ts'
import { clipboard } from '../../desktop/index.ts'

/**
 * 200 MiB, which is 209,715,200 bytes; a file of exactly that size still passes.
 */
const LARGEST = 200 * 1024 * 1024

/** Types that the page treats in a way of their own; the rest is a file like any other. */
const types: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.tif': 'image/tiff',
  '.tiff': 'image/tiff',
  '.mp4': 'video/mp4',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain',
  '.csv': 'text/csv',
  '.zip': 'application/zip',
  '.doc': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.xls': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
}

/** The files that were copied in the system's file manager, with their content. */
export async function copiedFiles(): Promise<ClipboardFile[]> {
  // The results keep the order of the clipboard, whichever file is read first.
  const files = await Promise.all((await clipboard.readFiles()).map(readCopied))
  return files.filter((file) => file !== undefined)
}

async function readCopied(given: string): Promise<ClipboardFile | undefined> {
  try {
    const path = resolve(given)
    const found = await stat(path)
    const { size, mtimeMs } = found
    // Checked before the content is read, so a file that is too large doesn't get into memory.
    if (!found.isFile() || size === 0 || size > LARGEST) return undefined
    return {
      name: basename(path),
      path,
      type: types[extname(path).toLowerCase()] ?? 'application/octet-stream',
      size,
      lastModified: Math.round(mtimeMs),
      content: (await readFile(path)).toString('base64'),
    }
  } catch {
    // A file that is gone or can't be read counts like a folder: it is left out.
    return undefined
  }
}
