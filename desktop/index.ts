/**
 * The desktop runtime: real windows over the installed Chromium, under the names that desktop developers know.
 * It offers what the host uses and knows nothing of Velqa.
 */
export { app, type App, type PathName } from './app.ts'
export { BrowserWindow, type BrowserWindowOptions, type CloseEvent } from './browser-window.ts'
export type { WebContents, SessionCache } from './web-contents.ts'
export { ipcMain, type IpcMainEvent, type IpcMainInvokeEvent, type SenderFrame } from './ipc-main.ts'
export { Tray } from './tray.ts'
export { Menu, type MenuItemOptions } from './menu.ts'
export { nativeImage, NativeImage } from './native-image.ts'
export { Notification, type NotificationOptions } from './notification.ts'
export { globalShortcut } from './global-shortcut.ts'
export { dialog } from './dialog.ts'
export { desktopCapturer } from './desktop-capturer.ts'
export { shell } from './shell.ts'
export { clipboard } from './clipboard.ts'
export { fittedInto, screen, type Display, type ScreenPoint, type Rectangle, type Size } from './screen.ts'
export { protocol } from './protocol.ts'
