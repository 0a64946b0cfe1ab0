import { array, boolean, number, object, optional, string } from 'valibot'
import { notice, push } from './define.ts'
import { id, trayMessage, type TrayMessage } from './records.ts'

export const trayRecord = notice('tray.record', object({ messages: trayMessage, toast: optional(boolean()) }))
export const flashAll = notice('tray.flash-all')
export const stopFlash = notice('tray.stop-flash')
export const clearTray = notice('tray.clear')
/** Drops the records of one session; needs one of chat_id, notice_type, uid and group_id. */
export const clearTraySession = notice(
  'tray.clear-session',
  object({
    chat_id: optional(id),
    notice_type: optional(id),
    customer_id: optional(id),
    uid: optional(id),
    group_id: optional(id),
  }),
)
/** Drops the records of these kinds, for nothing of the kind waits any more. */
export const clearTrayKinds = notice('tray.clear-kinds', array(number()))
/** A message was recalled: what a record quotes of it becomes this text. */
export const trayRecalled = notice('tray.recalled', object({ id, content: string() }))
export const notificationClicked = push<TrayMessage>('tray.notification-clicked')

export const trayList = push<TrayMessage[]>('tray.list')
export const hideTrayPopup = notice('tray.hide-popup')
export const trayEntryClicked = notice('tray.entry-clicked', string())
