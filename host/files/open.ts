import { existsSync } from 'node:fs'
import { mkdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { FileReply } from '../../bridge/index.ts'
import { app, BrowserWindow, dialog, shell, type WebContents } from '../../desktop/index.ts'
import { answer } from '../answer.ts'
import { getSettingFromRenderer } from '../settings.ts'
import { checkWebAddress } from '../web-address.ts'
import { protect } from './cache.ts'
import { download, type Progress } from './download.ts'
import { downloadFolder, maySaveInto } from './folders.ts'
import { localPath } from './local-path.ts'
import { canRunCode, freeName, nameFromUrl, safeFileName } from './names.ts'

interface Remote {
  url: string
  fileName?: string
  protectOriginal?: boolean
}
type OnProgress = (progress: Progress) => void

const nameOf = ({ url, fileName }: Remote) => safeFileName(fileName || nameFromUrl(url))

/** The folder of the person's settings, unless a page made it up. */
async function saveFolder(page: WebContents) {
  const folder = await getSettingFromRenderer(page, 'settings.fileSavePath', '')
  return { folder: folder || downloadFolder(), known: !folder || maySaveInto(folder) }
}

const freePath = (folder: string, name: string) =>
  join(
    folder,
    freeName(name, (candidate) => existsSync(join(folder, candidate))),
  )

/** Saves a file where the person says: in his folder, or where he points to. */
export const saveRemoteFile = (file: Remote, page: WebContents, onProgress: OnProgress) =>
  answer<FileReply>(async () => {
    if (file.url.startsWith('data:')) return saveData(file)
    checkWebAddress(file.url)
    const { folder, known } = await saveFolder(page)
    const ask = (await getSettingFromRenderer(page, 'settings.askSaveLocation', true)) || !known
    // The question begins in his folder, also the first time.
    if (known) await mkdir(folder, { recursive: true }).catch(() => {})
    const target = ask ? await askForPath(page, join(folder, nameOf(file))) : freePath(folder, nameOf(file))
    if (!target) return { success: false, cancelled: true, message: '已取消保存' }
    const { path, size } = await download(file.url, { target, onProgress })
    return { success: true, filePath: path, size }
  })

/** What a page has made itself lies beside what browsers download, without a question. */
async function saveData(file: Remote): Promise<FileReply> {
  const target = freePath(app.getPath('downloads'), nameOf(file))
  const { path, size } = await download(file.url, { target })
  return { success: true, filePath: path, size }
}

async function askForPath(page: WebContents, defaultPath: string) {
  const window = BrowserWindow.fromWebContents(page)
  if (!window) return undefined
  const { canceled, filePath } = await dialog.showSaveDialog(window, { title: '保存文件', defaultPath })
  return canceled ? undefined : filePath
}

/** Downloads a file and opens it with the system's program for it. */
export const openRemoteFile = (file: Remote, page: WebContents, onProgress: OnProgress) =>
  answer<FileReply>(async () => {
    checkWebAddress(file.url)
    const { folder, known } = await saveFolder(page)
    const target = freePath(known ? folder : downloadFolder(), nameOf(file))
    const { path, size } = await download(file.url, { target, onProgress })
    return { ...(await openLocalFile(path, file.protectOriginal)), filePath: path, size }
  })

/** Opens a file of this machine. What could run is shown in its folder, for the person to decide. */
export const openLocalFile = (given: string, protectOriginal = false) =>
  answer(async () => {
    const path = localPath(given)
    if (!(await stat(path)).isFile()) throw new Error('不是文件')
    if (canRunCode(path)) {
      shell.showItemInFolder(path)
      return { path }
    }
    if (protectOriginal) await protect(path)
    const error = await shell.openPath(path)
    if (error) throw new Error(error)
    return { path }
  })
