import { ref } from 'vue'
import { secureStorage } from './storage.ts'

/** What a person can set. Defaults stand with their readers; only chosen values are stored. */
export const SETTINGS_KEYS = {
  AUTO_START: 'settings.autoStart',
  FILE_SAVE_PATH: 'settings.fileSavePath',
  ASK_SAVE_LOCATION: 'settings.askSaveLocation',
  NOTIFICATION_SOUND: 'settings.sounds.notification',
  NORMAL_MESSAGE_SOUND: 'settings.sounds.normalMessage',
  MENTION_MESSAGE_SOUND: 'settings.sounds.mentionMessage',
  NEW_MESSAGE_NOTIFICATION: 'settings.notifications.newMessage',
  ARCHIVE_MAINTENANCE: 'settings.notifications.archiveMaintenance',
  APPROVAL_ASSISTANT: 'settings.notifications.approvalAssistant',
  PROOF_RECEIPT: 'settings.notifications.proofReceipt',
  SMART_FORM: 'settings.notifications.smartForm',
  FUNCTION_UPDATE: 'settings.notifications.functionUpdate',
  FORGET_CLOCK_IN: 'settings.notifications.forgetClockIn',
  CHAT_NOTIFICATION: 'settings.notifications.chatNotification',
  DESKTOP_TOAST: 'settings.notifications.desktopToast',
  SHORTCUTS: 'settings.shortcuts',
  AUTO_UPDATE: 'settings.autoUpdate',
  WINDOW_SCALE: 'settings.windowScale',
  UI_THEME: 'settings.ui.theme',
} as const

export type UiTheme = 'teal' | 'blue'

export function getAppSetting<T>(key: string, missing: T): T {
  try {
    return secureStorage.get<T>(key, { decrypt: true }) ?? missing
  } catch (error) {
    console.error(`获取设置项 ${key} 失败:`, error)
    return missing
  }
}

/** Answers whether the choice was stored. */
export function setAppSetting(key: string, value: unknown) {
  const stored = secureStorage.set(key, value, { encrypt: true })
  if (!stored) console.error(`设置项 ${key} 保存失败:`, value)
  return stored
}

let read: { stored: string | null; theme: UiTheme } | undefined
/** Every image asks for it, so it is decrypted only when it was written anew. */
export function currentUiTheme(): UiTheme {
  const stored = globalThis.localStorage?.getItem(SETTINGS_KEYS.UI_THEME) ?? null
  if (read?.stored !== stored)
    read = {
      stored,
      theme: getAppSetting<string>(SETTINGS_KEYS.UI_THEME, 'teal') === 'blue' ? 'blue' : 'teal',
    }
  return read.theme
}

/** Whatever is drawn with the theme's images depends on it, and is drawn again when the theme changes. */
const applied = ref(0)

/** The set of images that belongs to the theme. */
export const themeImageFolder = () =>
  applied.value >= 0 && currentUiTheme() === 'blue' ? 'images' : 'images_2'

export function applyUiTheme(theme: UiTheme = currentUiTheme()) {
  const root = globalThis.document?.documentElement
  if (theme === 'blue') root?.setAttribute('data-ui-theme', 'blue')
  else root?.removeAttribute('data-ui-theme')
  applied.value++
}

declare global {
  interface Window {
    /** The host reads a person's settings through the page. */
    __getAppSetting?: typeof getAppSetting
  }
}
if (globalThis.window) {
  window.__getAppSetting = getAppSetting
  // Another window chose a theme.
  window.addEventListener('storage', ({ key }) => key === SETTINGS_KEYS.UI_THEME && applyUiTheme())
}
