/*
 * Answers what pages ask about files. Requests with a web address go on to the cache, save and
 * open functions, each with a progress callback bound to the asking page, so reports reach the
 * page that is waiting. Requests about files of this machine first pass through localPath and are
 * then examined, read, copied or opened. serveFiles registers all of it, and the handlers keep no
 * state between requests except the time of the last report, which belongs to a single download.
 */
import { readFile, stat } from 'node:fs/promises'
import {
  cacheFile,
  clipboardFiles,
  copyFiles,
  fileExists,
  fileProgress,
  openFile,
  openLocalFile as openLocalFileRequest,
  paste,
  readFile as readFileRequest,
  saveFile,
  statFile,
} from '../../bridge/index.ts'
import { clipboard, type WebContents } from '../../desktop/index.ts'
import { answer } from '../answer.ts'
import { handle, pushTo } from '../messages.ts'
import { cacheRemoteFile } from './cache.ts'
import { copiedFiles } from './clipboard.ts'
import type { Progress } from './download.ts'
import { localPath } from './local-path.ts'
import { openLocalFile, openRemoteFile, saveRemoteFile } from './open.ts'

const PROGRESS_MS = 200

/** Tells the page that asked how far its download is, a few times a second. */
function progressTo(page: WebContents, url: string) {
  // Lets the first report pass, whatever the clock says.
  let last = -Infinity
  return ({ received, total }: Progress) => {
    // The last report, with received equal to total, passes even within the interval, or the page
    // might stay short of the end. With reports at 0, 150 and 210 ms the one at 150 is dropped.
    if (performance.now() - last < PROGRESS_MS && received !== total) return
    last = performance.now()
    pushTo(page, fileProgress, { url, received, total })
  }
}

/**
 * False for every failure of stat, so also for a file that is there but may not be examined.
 */
const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  )

export function serveFiles() {
  handle(cacheFile, (file, sender) => cacheRemoteFile(file, progressTo(sender, file.url)))
  handle(saveFile, (file, sender) => saveRemoteFile(file, sender, progressTo(sender, file.url)))
  handle(openFile, (file, sender) => openRemoteFile(file, sender, progressTo(sender, file.url)))
  handle(openLocalFileRequest, (file) => openLocalFile(file.localPath, file.protectOriginal))

  handle(fileExists, async (given) => {
    const filePath = localPath(given)
    return { exists: await exists(filePath), filePath }
  })
  // Unlike fileExists this rejects when nothing is there; access in the preload script relies on
  // that.
  handle(statFile, async (given) => {
    const found = await stat(localPath(given))
    return {
      size: found.size,
      isFile: found.isFile(),
      isDirectory: found.isDirectory(),
      mtime: found.mtimeMs,
      ctime: found.ctimeMs,
    }
  })
  handle(readFileRequest, ({ path: given }) =>
    answer(async () => {
      const path = localPath(given)
      if (!(await exists(path))) throw new Error(`文件不存在: ${path}`)
      const content = await readFile(path)
      // The size counts the bytes of the file, not the base64 text, which takes four characters
      // for three bytes.
      return { content: content.toString('base64'), size: content.length, path }
    }),
  )

  // The empty list comes first, so the page gets an array even when the answer carries no files.
  handle(clipboardFiles, async () => ({
    files: [],
    ...(await answer(async () => ({ files: await copiedFiles() }))),
  }))
  handle(copyFiles, ({ filePath, filePaths = [] }) =>
    answer(async () => {
      const paths = [...filePaths, ...(filePath ? [filePath] : [])].map(localPath)
      // A missing file rejects here, before the clipboard is touched, so what it held stays.
      for (const path of paths) await stat(path)
      if (paths.length === 0) throw new Error('没有可复制的文件')
      if (!(await clipboard.writeFiles(paths))) throw new Error('复制失败，请尝试另存为')
      return {}
    }),
  )
  handle(paste, (_nothing, sender) =>
    answer(() => {
      sender.paste()
      return {}
    }),
  )
}
