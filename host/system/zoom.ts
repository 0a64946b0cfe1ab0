/*
 * Applies the zoom, given in percent, to the main window on request and to a window after each
 * page load.
 */
import type { BrowserWindow } from '../../desktop/index.ts'
import { getSettingFromRenderer } from '../settings.ts'
import { mainWindow } from '../windows/registry.ts'

/**
 * Held between 50 and 200 percent: 150 gives 1.5, 300 gives 2.
 */
export function setMainZoom(scale: number) {
  const main = mainWindow()
  if (!main) throw new Error('主窗口不存在')
  main.webContents.setZoomFactor(Math.min(2, Math.max(0.5, scale / 100)))
}

/** The person's zoom holds for every page that the window loads. */
export function keepZoom(window: BrowserWindow) {
  window.webContents.on('did-finish-load', async () => {
    // "125%" parses to 125; text without a leading number is skipped. The window may close during
    // the wait.
    const scale = parseInt(await getSettingFromRenderer(window.webContents, 'settings.windowScale', '100%'))
    if (scale && !window.isDestroyed()) window.webContents.setZoomFactor(scale / 100)
  })
}
