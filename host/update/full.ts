/*
 * Takes a full update from the check to the start of the installer. A check asks the feed for the
 * newest release, keeps a newer one in `updateInfo`, tells the pages and, once nobody is writing,
 * opens the prompt window. Unless this version failed to install before, the prompt starts the
 * download at once; then the windows are hidden and the client quits in favour of the installer. A
 * failure on that way makes the prompt closable, and the person's answer closes it or repeats
 * check and download. `isChecking` admits one check at a time, `isDownloading` one download.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import {
  answerUpdatePrompt,
  checkForUpdates,
  previewUpdatePrompt,
  type UpdateCheckReply,
  updateEvent,
  type UpdateEventName,
  type UpdateProgress,
  versionInfo,
} from '../../bridge/index.ts'
import { app, BrowserWindow } from '../../desktop/index.ts'
import { answer, message } from '../answer.ts'
import { handle, on, pushTo } from '../messages.ts'
import { isSomebodyWriting } from '../edits.ts'
import { state } from '../state.ts'
import { isDevRuntime, resolveFullUpdateFeed } from './environment.ts'
import {
  fetchInstaller,
  installerOf,
  newestRelease,
  quitAndInstall,
  updateCache,
  type UpdateInfo,
} from './installer.ts'
import { UpdatePromptWindow } from './prompt.ts'
import { markInstallStarted, markUpToDate, readState, shouldIgnoreRemoteVersion } from './state.ts'

/**
 * Bounds the request for the announcement only; the download of the installer doesn't get this
 * signal.
 */
const CHECK_TIMEOUT_MS = 25_000
/** Long enough to read that the client is about to restart. */
const INSTALL_MS = 800
const PROGRESS_MS = 200
const WRITING_MS = 5000

/** A newer client is a forced update: found, it is fetched and installed, and only a failure lets the person go on. */
export class AutoUpdaterManager {
  /**
   * Also set while `#tryAgain` looks for the release again, so that an ordinary check throws in
   * the meantime.
   */
  isChecking = false
  /**
   * Stays true beyond the transfer, through the pause and the call that hands over to the
   * installer.
   */
  isDownloading = false
  /** The newer version, once one was found. */
  updateInfo: UpdateInfo | null = null
  #prompt: UpdatePromptWindow | null = null
  #beforeInstall: (() => void) | undefined
  #afterFailure: (() => void) | undefined

  /**
   * The handlers are registered here, so a second instance would register them a second time.
   */
  constructor() {
    handle(checkForUpdates, () => this.#answerCheck())
    handle(versionInfo, () => {
      const { buildInfo, updateChannel, buildEnvironment, platform, arch, appVersion } = this.#feed
      return {
        version: appVersion,
        name: app.getName(),
        platform,
        arch,
        buildDate: buildInfo.buildDate ?? '',
        updateChannel,
        buildEnvironment,
      }
    })
    on(previewUpdatePrompt, () => this.#openPreview())
    // Any answer other than 'close' counts as the wish to try again.
    on(answerUpdatePrompt, (wish) => {
      if (wish === 'close') this.closeProgressWindow()
      else void this.#tryAgain()
    })
  }

  /**
   * Resolved anew at each read, so a changed environment variable counts from the next check or
   * download on.
   */
  get #feed() {
    return resolveFullUpdateFeed()
  }
  get isUpdateAvailable() {
    return this.updateInfo !== null
  }

  /** What has to go before the installer takes over, and how it comes back when that fails. */
  setBeforeInstall(beforeInstall: () => void, afterFailure: () => void) {
    this.#beforeInstall = beforeInstall
    this.#afterFailure = afterFailure
  }

  /**
   * An installer brings its own pages, so none are fetched separately once a newer client is
   * known, or while that is still being found out.
   */
  shouldRunHotUpdate = () => !this.isUpdateAvailable && !this.isDownloading && !this.isChecking

  async #answerCheck() {
    const currentVersion = app.getVersion()
    // The answer for an up-to-date client. When something is found, `isLatest` and `version` are
    // overridden while `currentVersion` stays: running 1.4.0 and finding 1.5.0 gives version 1.5.0
    // and currentVersion 1.4.0.
    const latest = { isLatest: true, version: currentVersion, currentVersion }
    if (isDevRuntime()) return { success: true, ...latest, skipped: true, reason: 'dev-runtime' }
    return answer<Partial<UpdateCheckReply>>(async () => {
      const found = await this.checkForUpdates()
      return found ? { ...latest, isLatest: false, version: found.version } : latest
    })
  }

  /** The newer version, or null. Whatever keeps it from being found or used here is thrown. */
  async checkForUpdates(): Promise<UpdateInfo | null> {
    if (isDevRuntime()) {
      console.info('开发模式，跳过全量更新检查')
      return null
    }
    if (this.isChecking) {
      console.warn('全量更新检查进行中')
      throw new Error('正在检查更新，请稍候')
    }
    // Set before the first await, so a second call in the same moment already meets the guard
    // above.
    this.isChecking = true
    this.sendToRenderer('checking')
    try {
      return await this.#check()
    } catch (error) {
      console.error('检查全量更新失败:', error)
      this.sendToRenderer('error', message(error))
      throw error
    } finally {
      this.isChecking = false
    }
  }

  async #check(): Promise<UpdateInfo | null> {
    const newest = await this.#findNewer()
    if (!newest) return null
    this.sendToRenderer('available', { ...newest, forceUpdate: true }, newest)
    // Not awaited: the caller gets its answer at once, even if the prompt has to wait a long time
    // for somebody to finish writing.
    void this.#offer(newest)
    return newest
  }

  async #findNewer(): Promise<UpdateInfo | null> {
    const feed = this.#feed
    const limit = AbortSignal.timeout(CHECK_TIMEOUT_MS)
    console.info('开始检查全量更新:', feed.feedUrl, feed.channel)
    // `newestRelease` words an aborted request as a failed connection or an unreadable answer, so
    // the signal itself is asked whether time ran out.
    const newest = await newestRelease(feed, limit).catch((error: unknown) => {
      throw limit.aborted ? new Error('检查更新超时，请检查网络后重试') : error
    })
    if (shouldIgnoreRemoteVersion(newest.version, feed.appVersion)) {
      console.info(`当前已是最新版本: remote=${newest.version}, current=${feed.appVersion}`)
      this.updateInfo = null
      markUpToDate(feed.appVersion)
      this.clearUpdateCache()
      this.sendToRenderer('not-available', { version: feed.appVersion })
      return null
    }
    // Called only for what it throws: a release without a signed installer for this system ends
    // the check here, before `updateInfo` takes it in.
    installerOf(newest, feed)
    console.info('发现新版本:', newest.version)
    return (this.updateInfo = newest)
  }

  /** What somebody is writing is finished first: the update would take it away. */
  async #offer(info: UpdateInfo) {
    while (await isSomebodyWriting()) await pause(WRITING_MS)
    // Each check that finds something stores a new object, so identity tells whether this offer is
    // still the latest. If another check ran during the wait, only its own offer opens the prompt.
    if (this.updateInfo === info) this.createUpdatePromptWindow(info)
  }

  createUpdatePromptWindow({ version, releaseNotes }: UpdateInfo, { previewOnly = false } = {}) {
    // There is one prompt at most. A second request brings the open one to the front and leaves
    // its contents as they are.
    if (this.#prompt) return this.#prompt.window.focus()
    // Whoever called off the last installation, or saw it fail, can still work.
    const failedBefore = readState().pendingInstallVersion === version
    // The callback resets `#prompt`; from then on the optional calls on it do nothing, and a new
    // prompt can be opened.
    this.#prompt = new UpdatePromptWindow(
      {
        version,
        releaseNotes,
        stage: failedBefore ? 'failed' : 'found',
        error: failedBefore ? '上次安装没有完成' : undefined,
        closable: previewOnly || failedBefore,
      },
      () => (this.#prompt = null),
    )
    // After an earlier failure nothing starts by itself; the download then waits for the person's
    // answer, which leads to `#tryAgain`.
    if (!previewOnly && !failedBefore) void this.startDownload()
  }

  #openPreview() {
    const releaseNotes = [
      '这是一个用于预览样式的测试更新弹窗。',
      '',
      '- 行为与真实更新一致，仅用于 UI 调试',
      '- 不会触发实际下载或安装',
    ]
    // Never stored in `updateInfo`, so trying again from the preview does nothing unless a real
    // update is known.
    const preview = { version: '1.0.2-dev-preview', releaseNotes: releaseNotes.join('\n'), files: [] }
    this.createUpdatePromptWindow(preview, { previewOnly: true })
  }

  /** What failed may have been replaced since, or taken back. */
  async #tryAgain() {
    if (this.isDownloading || this.isChecking || !this.updateInfo) return
    this.isChecking = true
    this.#prompt?.show({ stage: 'downloading', closable: false, progress: undefined })
    try {
      const newest = await this.#findNewer()
      if (!newest) return this.closeProgressWindow()
      this.#prompt?.show({ version: newest.version, releaseNotes: newest.releaseNotes })
    } catch (error) {
      return this.#failed(error)
    } finally {
      this.isChecking = false
    }
    // No await lies between the end of `isChecking` and the start of `isDownloading` in
    // `startDownload`, so no other check or page update can slip in between.
    await this.startDownload()
  }

  #failed(error: unknown) {
    console.error('全量更新错误:', error)
    this.sendToRenderer('error', message(error))
    this.#prompt?.show({ stage: 'failed', error: message(error), closable: true })
  }

  async startDownload() {
    // Held for the whole run: a check that replaces `updateInfo` during the download doesn't
    // change which version gets installed.
    const info = this.updateInfo
    if (this.isDownloading || !info) return
    this.isDownloading = true
    this.#prompt?.show({ stage: 'downloading', closable: false, progress: undefined })
    try {
      const feed = this.#feed
      const path = await fetchInstaller(installerOf(info, feed), feed, this.#tellProgress())
      console.info('全量更新下载完成，准备自动安装')
      this.sendToRenderer('downloaded', info)
      this.#prompt?.show({ stage: 'installing' })
      await pause(INSTALL_MS)
      // What this throws lands in the catch below, so a failed start of the installer is shown
      // like a failed download.
      this.installUpdate(info.version, path)
    } catch (error) {
      this.#failed(error)
    } finally {
      this.isDownloading = false
    }
  }

  /** A fast download would otherwise keep all pages busy. */
  #tellProgress() {
    // Lets the first report through whatever the clock says. With reports at 0, 50 and 210 ms
    // those at 0 and 210 pass; the one that completes the file passes at any time.
    let last = -Infinity
    return (progress: UpdateProgress) => {
      const now = performance.now()
      if (now - last < PROGRESS_MS && progress.transferred < progress.total) return
      last = now
      this.sendToRenderer('progress', progress)
      const percent = Math.floor(progress.percent)
      this.#prompt?.show({
        progress: { ...progress, percent, remainingTime: calculateRemainingTime(progress) },
      })
    }
  }

  installUpdate(version: string, path: string) {
    console.info('开始安装全量更新...')
    // Noted before anything is hidden, so that a failure brings back just these windows and not
    // those that were hidden anyway.
    const shown = BrowserWindow.getAllWindows().filter((window) => window.isVisible())
    state.isQuiting = true
    try {
      markInstallStarted(version)
      this.#beforeInstall?.()
      // The installer shows windows of its own, which these would cover.
      shown.forEach((window) => window.hide())
      quitAndInstall(path)
    } catch (error) {
      // Undone in full, or the client would go on running while marked as quitting. The failure
      // callback also runs when `markInstallStarted` threw, that is, before the preparation was
      // called.
      state.isQuiting = false
      shown.forEach((window) => window.show())
      this.#afterFailure?.()
      throw error
    }
  }

  closeProgressWindow() {
    this.#prompt?.window.destroy()
  }

  clearUpdateCache() {
    // Failing to tidy up is only logged; thrown, it would turn the finding that the client is up
    // to date into a failed check.
    try {
      rmSync(updateCache(), { recursive: true, force: true })
      mkdirSync(updateCache(), { recursive: true })
    } catch (error) {
      console.warn('清除更新缓存失败:', error)
    }
  }

  /** `about` stands in the message itself, too. */
  sendToRenderer(event: UpdateEventName, data?: unknown, about?: UpdateInfo) {
    const timestamp = new Date().toISOString()
    for (const window of BrowserWindow.getAllWindows())
      if (window !== this.#prompt?.window) pushTo(window, updateEvent, { ...about, event, data, timestamp })
  }
}

/**
 * Rounds up below a minute and down above it: 7,500,000 bytes left at 100,000 per second are 75
 * seconds, given as 1分15秒, and 3725 seconds become 1小时2分. Without a speed there is nothing to
 * divide by, and a placeholder is returned.
 */
export function calculateRemainingTime({ bytesPerSecond, total, transferred }: UpdateProgress): string {
  if (!bytesPerSecond) return '计算中...'
  const seconds = (total - transferred) / bytesPerSecond
  if (seconds < 60) return `${Math.ceil(seconds)}秒`
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}分${Math.floor(seconds % 60)}秒`
  return `${Math.floor(minutes / 60)}小时${minutes % 60}分`
}
