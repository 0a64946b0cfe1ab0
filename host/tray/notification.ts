import { notificationClicked, type TrayMessage } from '../../bridge/index.ts'
import { Notification } from '../../desktop/index.ts'
import { pushTo } from '../messages.ts'
import { primaryWindow, reveal } from '../windows/registry.ts'
import { appImage } from './icon.ts'

let showing = false

/** A record as a system notification. One at a time: the tray list holds the rest. */
export function showTrayToast(record: TrayMessage) {
  if (showing) return
  const { show_bb_type, notice_type, chat_id, customer_id, new_M_id, uid, group_id } = record
  showNotification(record.title || record.name || '新消息', record.content || record.last_msg_content || '', {
    show_bb_type,
    notice_type,
    chat_id,
    customer_id,
    new_M_id,
    uid,
    group_id,
  })
}

export function showNotification(title: string, body: string, record: TrayMessage) {
  const notification = new Notification({
    title: `Velqa(velq)-${title}`,
    body,
    silent: false,
    icon: appImage(),
    actions: [{ type: 'button', text: '查看' }],
  })
  const open = () => {
    const window = primaryWindow()
    if (!window) return
    reveal(window)
    pushTo(window, notificationClicked, record)
  }
  notification.on('click', open)
  notification.on('action', open)
  notification.on('close', () => (showing = false))
  showing = true
  notification.show()
}
