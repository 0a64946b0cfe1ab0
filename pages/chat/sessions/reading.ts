import type { Id } from '@bridge'
import { setRead } from '../api.ts'
import { chatState, isOpenGroup, patchSession } from '../store/state.ts'
import { type ChatMessage, type ChatSession, MessageType } from '../types.ts'
import { createReceipts } from './receipts.ts'

/** What the person has read, and what the service is told of it. */

const { queueReadReceipt } = createReceipts((group, ids) => sendReadReceipt(group, ids))
async function sendReadReceipt(group: Id, ids: readonly Id[]) {
  await setRead({ time: new Date(), ids: ids.join(), group_id: group })
  chatState.reads++
}

/** Chats whose unread messages were taken off the list, but which the service was not told about. */
const unread = new Set<string>()
export function clearUnread(session: ChatSession) {
  if (session.notices > 0) unread.add(String(session.group_id))
  if (session.notices || session.notice_call_num) patchSession(session, { notices: 0, notice_call_num: 0 })
}
/** Tells the service that the person has read all of it, if there was anything to read. */
export async function sendOpenReadReceipt(session: ChatSession) {
  if (!chatState.watching || !isOpenGroup(session.group_id)) return
  clearUnread(session)
  if (!unread.delete(String(session.group_id))) return
  try {
    await sendReadReceipt(session.group_id, [])
  } catch (error) {
    unread.add(String(session.group_id))
    console.warn('发送已读回执失败:', error)
  }
}
export function readMessage(message: ChatMessage) {
  if (message.isMe || message.type === MessageType.tip) return
  if (chatState.watching) queueReadReceipt(message.group_id, [message.id!])
  else unread.add(String(message.group_id))
}
