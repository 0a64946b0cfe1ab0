import type { Id } from '@bridge'
import { setRead } from '../api.ts'
import { isBeingRead, patchSession } from '../store/state.ts'
import { isTip } from '../message/rules.ts'
import type { ChatMessage, ChatSession } from '../types.ts'
import { createReceipts } from './receipts.ts'
import { sinceNumbers } from './rules.ts'

/** What the person has read, and what the service is told of it. */

const sendReadReceipt = (group: Id, ids: readonly Id[]) =>
  setRead({ time: new Date(), ids: ids.join(), group_id: group })
const { queueReadReceipt } = createReceipts(sendReadReceipt)

/** Chats in which the service takes something for unread that the list doesn't count, or no longer. */
const unread = new Set<string>()
/** Not everything that somebody hasn't read is counted: he may have taken the chat out of his list. */
export function readPage(group: Id, page: readonly ChatMessage[]) {
  if (page.some((message) => !message.isMe && !isTip(message) && message.read_status === 0))
    unread.add(String(group))
}
export function clearUnread(session: ChatSession) {
  if (session.notices > 0) unread.add(String(session.group_id))
  if (session.notices || session.notice_call_num)
    patchSession(session, { notices: 0, notice_call_num: 0 }, sinceNumbers(session))
}
/** Tells the service that the person has read all of it, if there was anything to read. */
export async function sendOpenReadReceipt(session: ChatSession) {
  if (!isBeingRead(session.group_id)) return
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
  if (message.isMe || isTip(message)) return
  if (isBeingRead(message.group_id)) queueReadReceipt(message.group_id, [message.id!])
  else unread.add(String(message.group_id))
}
