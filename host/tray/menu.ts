import { Menu, type MenuItemOptions } from '../../desktop/index.ts'
import { quitFromTray } from '../quit.ts'
import { state } from '../state.ts'
import { primaryWindow, reveal } from '../windows/registry.ts'
import { trayIcon } from './icon.ts'
import { showMessageWindow } from './popup.ts'

export function rebuildTrayContextMenu() {
  const target = primaryWindow()
  const unread = state.trayMessages.length
  const show = () => {
    const window = primaryWindow()
    if (window) reveal(window)
  }
  const separator: MenuItemOptions = { type: 'separator' }
  trayIcon()?.setContextMenu(
    Menu.buildFromTemplate([
      ...(unread > 0
        ? [{ label: `查看未读 (${unread})`, click: () => (show(), void showMessageWindow()) }, separator]
        : []),
      ...(target ? [{ label: '显示窗口', click: show }, separator] : []),
      { label: '退出Velqa', click: quitFromTray },
    ]),
  )
}
