/*
 * Answers the requests of the settings page: folders, cache, automatic start, zoom, change log and
 * links for the browser. Each request is registered once with its handler; most handlers run
 * inside a shared wrapper that forms the reply, while two return their result directly. The cache
 * figures add the session's own cache to the received files.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  cacheSize,
  changeLog,
  chooseFolder as chooseFolderRequest,
  clearCache,
  dataFolder,
  downloadFolder as downloadFolderRequest,
  openInBrowser,
  setAutoStart,
  setZoom,
  startsWithSystem,
} from '../../bridge/index.ts'
import { app, BrowserWindow, shell } from '../../desktop/index.ts'
import { answer } from '../answer.ts'
import { clearReceivedFiles, sizeOfReceivedFiles } from '../files/cache.ts'
import { chooseFolder, downloadFolder } from '../files/folders.ts'
import { handle } from '../messages.ts'
import { clientFolder } from '../places.ts'
import { isWebAddress } from '../web-address.ts'
import { setMainZoom } from './zoom.ts'

/**
 * Gives text with two decimals: 3145728 bytes become "3.00".
 */
const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(2)

export function serveSettingsPage() {
  handle(chooseFolderRequest, ({ title, defaultPath }, sender) =>
    answer(async () => {
      const window = BrowserWindow.fromWebContents(sender)
      const path = window && (await chooseFolder(window, title, defaultPath))
      // A page without a window and a dialog without a choice both count as cancelled.
      return path ? { path } : { success: false, cancelled: true }
    }),
  )
  handle(downloadFolderRequest, () => answer(() => ({ path: downloadFolder() })))
  handle(dataFolder, () => answer(() => ({ path: app.getPath('userData') })))
  handle(cacheSize, (_nothing, { session }) =>
    answer(async () => ({
      size: megabytes((await session.getCacheSize()) + (await sizeOfReceivedFiles())),
    })),
  )
  handle(clearCache, (_nothing, { session }) =>
    answer(async () => {
      // Measured before clearing, as the session's cache can't tell afterwards how much it held.
      const pages = await session.getCacheSize()
      await session.clearCache()
      return { cleanedSize: megabytes(pages + (await clearReceivedFiles())) }
    }),
  )
  handle(startsWithSystem, () => app.getLoginItemSettings().openAtLogin)
  handle(setAutoStart, (openAtLogin) =>
    answer(() => {
      // The argument is handed to the client when the system starts it at login.
      app.setLoginItemSettings({ openAtLogin, args: ['--hidden'] })
      return {}
    }),
  )
  handle(setZoom, ({ scale }) =>
    answer(() => {
      setMainZoom(scale)
      return {}
    }),
  )
  handle(changeLog, () =>
    answer(async () => ({ content: await readFile(join(clientFolder, 'CHANGELOG.md'), 'utf8') })),
  )
  handle(openInBrowser, (address) => {
    // The system would open other schemes with whatever program is registered for them, so they
    // are refused before the address is passed on.
    if (!isWebAddress(address)) throw new Error('只能在浏览器中打开 http 和 https 地址')
    return shell.openExternal(new URL(address).href)
  })
}
