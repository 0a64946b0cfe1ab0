/*
 * Schedules both kinds of update after the start. Once the last installation is reconciled, a
 * development client stops; otherwise the installer check comes first and the pages follow five
 * seconds later. The person's setting holds back only the installer check.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { app } from '../../desktop/index.ts'
import { message } from '../answer.ts'
import { isDevRuntime, isStartupUpdateCheckEnabled } from './environment.ts'
import { AutoUpdaterManager } from './full.ts'
import { HotUpdaterManager } from './hot.ts'
import { reconcileAfterStartup } from './state.ts'

const FULL_MS = 3000
const HOT_MS = 8000

/** Keeps the client new in two ways: an installer replaces all of it, a package only its pages. */
export class UpdateOrchestrator {
  readonly #fullUpdater = new AutoUpdaterManager()
  readonly #hotUpdater = new HotUpdaterManager()

  getFullUpdater = () => this.#fullUpdater
  getHotUpdater = () => this.#hotUpdater

  init() {
    reconcileAfterStartup(app.getVersion())
    if (isDevRuntime()) return console.info('开发模式，跳过启动时自动更新检查')
    // With `ref: false` a pending wait doesn't keep the process alive.
    void pause(FULL_MS, undefined, { ref: false }).then(() => this.#checkForInstaller())
    void pause(HOT_MS, undefined, { ref: false }).then(() => this.#checkForPages())
  }

  async #checkForInstaller() {
    if (!(await isStartupUpdateCheckEnabled()))
      return console.info('用户已关闭启动时自动检查更新，跳过启动检查')
    await this.#fullUpdater
      .checkForUpdates()
      .catch((error: unknown) => console.error('启动时检查全量更新失败:', message(error)))
  }

  async #checkForPages() {
    this.#hotUpdater.cleanUp()
    // If the installer check is still running or has found something, the pages are left alone for
    // this run.
    if (this.#fullUpdater.shouldRunHotUpdate()) await this.#hotUpdater.checkAndInstallSilently()
  }
}
