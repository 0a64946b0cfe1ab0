import { nativeImage } from '../../desktop/index.ts'
import { state } from '../state.ts'
import { loginWindow, mainWindow } from '../windows/registry.ts'

const BADGE =
  'data:image/svg+xml,' +
  encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16"><circle cx="8" cy="8" r="7" fill="#d64545"/></svg>',
  )

export function flashTaskbar() {
  const main = mainWindow()
  if (!main || !state.appUserSessionActive) return
  main.flashFrame(true)
  main.setOverlayIcon(nativeImage.createFromDataURL(BADGE), '新消息')
}

export function stopTaskbarFlash() {
  for (const window of [mainWindow(), loginWindow()]) {
    window?.flashFrame(false)
    window?.setOverlayIcon(null, '')
  }
}
