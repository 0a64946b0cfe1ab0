import { readSetting as settingRequest } from '../bridge/index.ts'
import type { WebContents } from '../desktop/index.ts'
import { handle } from './messages.ts'
import { readSetting, scriptOf } from './page-scripts.ts'

/** A user setting, read where settings live: in a page. Whatever goes wrong gives the default. */
export async function getSettingFromRenderer<T>(page: WebContents, key: string, defaultValue: T): Promise<T> {
  try {
    const value = await page.executeJavaScript(scriptOf(readSetting, key, defaultValue))
    return (value ?? defaultValue) as T
  } catch {
    return defaultValue
  }
}

export const serveSettings = () =>
  handle(settingRequest, ({ key, defaultValue }, sender) => getSettingFromRenderer(sender, key, defaultValue))
