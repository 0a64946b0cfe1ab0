import { screenshotShortcut } from '../../bridge/index.ts'
import { globalShortcut, type BrowserWindow } from '../../desktop/index.ts'
import { pushTo } from '../messages.ts'

const SCREENSHOT = 'CommandOrControl+Alt+A'

/** The client's shortcuts belong to it only while the main window has the keyboard. */
export function shortcutsWhileFocused(window: BrowserWindow) {
  const take = () => {
    if (!window.isMinimized() && !globalShortcut.isRegistered(SCREENSHOT))
      globalShortcut.register(SCREENSHOT, () => pushTo(window, screenshotShortcut))
  }
  const release = () => globalShortcut.unregister(SCREENSHOT)
  window.on('focus', take)
  window.on('blur', release)
  window.on('minimize', release)
  window.on('closed', release)
  if (window.isFocused()) take()
}
