import { checkForUpdates, versionInfo } from '../../bridge/index.ts'
import { app } from '../../desktop/index.ts'
import { developing, readBuildInfo } from '../environment.ts'
import { handle } from '../messages.ts'

/** Tells pages which version runs. Nothing is downloaded or installed: this build has no updater. */
export class UpdateOrchestrator {
  init() {
    handle(versionInfo, () => ({
      version: app.getVersion(),
      name: app.getName(),
      platform: process.platform,
      arch: process.arch,
      buildDate: readBuildInfo().buildDate ?? '',
    }))
    handle(checkForUpdates, () => {
      const currentVersion = app.getVersion()
      if (developing) return { success: true, isLatest: true, version: currentVersion, currentVersion }
      const error = process.env.UPDATE_SERVER
        ? '此版本不支持自动更新，请手动下载安装包'
        : '未配置更新服务器，无法检查更新'
      return { success: false, error }
    })
  }
}
