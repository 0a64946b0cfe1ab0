import { array, boolean, type InferOutput, number, object, optional, string } from 'valibot'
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
const trayChat = object({
  chat_id: id,
  name: string(),
  real_name: string(),
  content: string(),
  tray_notice_count: number(),
})
export type TrayChat = InferOutput<typeof trayChat>
/** What the list of chats says of these by now. Records of them say the same, and go once nothing is unread. */
export const trayChats = notice('tray.chats', array(trayChat))
export const notificationClicked = push<TrayMessage>('tray.notification-clicked')

export const trayList = push<TrayMessage[]>('tray.list')
export const hideTrayPopup = notice('tray.hide-popup')
export const trayEntryClicked = notice('tray.entry-clicked', string())
