import { join } from 'node:path'
import { nativeImage, Tray, type NativeImage } from '../../desktop/index.ts'
import { clientFolder } from '../places.ts'

export const DEFAULT_TRAY_TOOLTIP = 'Velqa'
const FLASH_MS = 500

let tray: Tray | undefined
let image: NativeImage | undefined
let flashing: NodeJS.Timeout | undefined

/** The client's own picture, for the tray and for notifications. */
export function appImage(): NativeImage {
  image ??= nativeImage.createFromPath(join(clientFolder, 'images/images_2/index/icon_loo2.svg'))
  if (image.isEmpty()) console.warn('未找到托盘图标文件，使用默认图标')
  return image
}

export const trayIcon = () => (tray && !tray.isDestroyed() ? tray : undefined)

export function createTrayIcon(): Tray {
  tray = new Tray(appImage())
  tray.setToolTip(DEFAULT_TRAY_TOOLTIP)
  return tray
}

export function destroyTray() {
  stopTrayFlash()
  trayIcon()?.destroy()
  tray = undefined
}

export function startTrayFlash() {
  if (flashing) return
  let blank = false
  flashing = setInterval(() => {
    blank = !blank
    trayIcon()?.setImage(blank ? nativeImage.createEmpty() : appImage())
  }, FLASH_MS)
}

export function stopTrayFlash() {
  if (!flashing) return
  clearInterval(flashing)
  flashing = undefined
  trayIcon()?.setImage(appImage())
}
