import {
  clearTray,
  clearTrayKinds,
  clearTraySession,
  flashAll,
  hideTrayPopup,
  stopFlash,
  trayChats,
  trayEntryClicked,
  trayRecord,
} from '../../bridge/index.ts'
import { appendSessionDebugLog } from '../diagnostics/log.ts'
import { on } from '../messages.ts'
import { state } from '../state.ts'
import { leaveChildWindows } from '../windows/children.ts'
import { focusPrimaryAppWindow } from '../windows/jumps.ts'
import { loginWindow, mainWindow, primaryWindow, reveal } from '../windows/registry.ts'
import { createTrayIcon, trayIcon } from './icon.ts'
import { rebuildTrayContextMenu } from './menu.ts'
import { hideMessageWindow, pointer, showMessageWindow } from './popup.ts'
import { flashTaskbar } from './taskbar.ts'
import {
  clearTrayEntriesOfKinds,
  clearTrayMessages,
  clearTraySessionEntries,
  ingestTrayMessage,
  removeTrayEntry,
  renewTrayChats,
  syncTrayState,
} from './unread.ts'

const HOVER_MS = 200

/** Puts the client's icon into the tray, unless it is there. */
export function createTray() {
  if (trayIcon()) return
  const tray = createTrayIcon()
  let hovering: NodeJS.Timeout | undefined
  tray.on('mouse-enter', () => {
    pointer.overTray = true
    if (state.trayMessages.length === 0) return
    tray.setToolTip('')
    hovering = setTimeout(showPopup, HOVER_MS)
  })
  tray.on('mouse-leave', () => {
    pointer.overTray = false
    clearTimeout(hovering)
  })
  tray.on('click', handleTrayClick)
  // The menu opens where the popup would stand.
  tray.on('right-click', () => {
    clearTimeout(hovering)
    hideMessageWindow()
  })
  tray.on('double-click', () => {
    const window = primaryWindow()
    if (window) reveal(window)
  })
  rebuildTrayContextMenu()
}

const showPopup = () =>
  showMessageWindow().catch((error: unknown) => console.warn('未读消息窗口无法显示:', error))

export function handleTrayClick() {
  appendSessionDebugLog('tray-click', { trayUnread: state.trayMessages.length })
  const main = mainWindow()
  if (!main) {
    const login = loginWindow()
    appendSessionDebugLog('tray-click-no-main', {
      warning: 'main_missing_on_tray_click',
      hasLogin: Boolean(login),
    })
    if (login) reveal(login)
    return
  }
  reveal(main)
  if (state.trayMessages.length > 0) showPopup()
  else syncTrayState({ stopFlash: true })
}

export function serveTray() {
  on(trayRecord, ({ messages, toast }) => ingestTrayMessage(messages, toast))
  on(trayChats, renewTrayChats)
  on(flashAll, () => {
    flashTaskbar()
    syncTrayState({ withAttention: true })
  })
  on(stopFlash, () => syncTrayState({ stopFlash: true }))
  on(clearTray, clearTrayMessages)
  on(clearTraySession, clearTraySessionEntries)
  on(clearTrayKinds, clearTrayEntriesOfKinds)
  on(hideTrayPopup, hideMessageWindow)
  on(trayEntryClicked, (key) => {
    appendSessionDebugLog('message-click', { new_M_id: key })
    removeTrayEntry(key)
    leaveChildWindows()
    focusPrimaryAppWindow('message-click')
  })
}
