import { type TrayChat, TrayKind, type TrayMessage } from '../../bridge/index.ts'
import { state } from '../state.ts'
import { DEFAULT_TRAY_TOOLTIP, startTrayFlash, stopTrayFlash, trayIcon } from './icon.ts'
import { rebuildTrayContextMenu } from './menu.ts'
import {
  handleMessageMerge,
  namesSession,
  trayMessageMatchesSession,
  type TraySession,
  withChats,
} from './merge.ts'
import { showTrayToast } from './notification.ts'
import { ensureMessageWindow, hideMessageWindow, isMessageWindowOpen, pushTrayList } from './popup.ts'
import { stopTaskbarFlash } from './taskbar.ts'

/** Flashing was asked for; with an empty list it waits for the next record. */
let attention = false

interface Sync {
  stopFlash?: boolean
  withAttention?: boolean
}

/** Brings icon, tooltip, taskbar, popup and menu in line with the unread list. */
export function syncTrayState({ stopFlash, withAttention }: Sync = {}) {
  const empty = state.trayMessages.length === 0
  if (withAttention) attention = true
  else if (stopFlash) attention = false

  if (empty || stopFlash) {
    stopTrayFlash()
    stopTaskbarFlash()
  }
  if (attention && !empty && state.appUserSessionActive) startTrayFlash()
  if (!isMessageWindowOpen()) trayIcon()?.setToolTip(DEFAULT_TRAY_TOOLTIP)
  rebuildTrayContextMenu()
}

/** Takes a page's record in. Nobody signed in, or no tray to show it: it is dropped. */
export function ingestTrayMessage(record: TrayMessage, toast = false) {
  if (!state.appUserSessionActive || !trayIcon()) return
  const known = state.trayMessages
  state.trayMessages = handleMessageMerge(known, record)
  syncTrayState()
  // The popup only gets ready here; should that fail, list and flashing do without it.
  ensureMessageWindow().then(pushTrayList, () => {})
  const entry = state.trayMessages.find((candidate) => !known.includes(candidate))
  if (!toast || !entry) return
  // The first that comes of a chat is told as it was said, whatever was unread before.
  const isFirst = !known.some(({ new_M_id }) => new_M_id === entry.new_M_id)
  const isSaid = isFirst && entry.show_bb_type === TrayKind.chat
  showTrayToast(isSaid ? { ...entry, content: record.content } : entry)
}

/** Keeps only some entries. The last one that may flash ends the flashing. */
function keepEntries(keep: (entry: TrayMessage) => boolean) {
  state.trayMessages = state.trayMessages.filter(keep)
  hideMessageWindow()
  syncTrayState({ stopFlash: state.trayMessages.every(({ flashes }) => flashes === false) })
  pushTrayList()
}

export const removeTrayEntry = (key: string) => keepEntries((entry) => entry.new_M_id !== key)

/** The person has opened a session: its entries are read. */
export function clearTraySessionEntries(session: TraySession) {
  if (state.trayMessages.length === 0 || !namesSession(session)) return
  keepEntries((entry) => !trayMessageMatchesSession(entry, session))
}

export function clearTrayEntriesOfKinds(kinds: readonly number[]) {
  const isOne = (entry: TrayMessage) => kinds.includes(entry.show_bb_type)
  if (state.trayMessages.some(isOne)) keepEntries((entry) => !isOne(entry))
}

/** The list of chats has changed, whether or not the person looks at the records of them. */
export function renewTrayChats(chats: readonly TrayChat[]) {
  const before = state.trayMessages
  const after = withChats(before, chats)
  if (after.every((entry, at) => entry === before[at]) && after.length === before.length) return
  state.trayMessages = after
  if (!after.length) hideMessageWindow()
  syncTrayState({ stopFlash: after.every(({ flashes }) => flashes === false) })
  pushTrayList()
}

export function clearTrayMessages() {
  state.trayMessages = []
  hideMessageWindow()
  syncTrayState({ stopFlash: true })
}
