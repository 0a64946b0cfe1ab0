import type { Id } from '@bridge'
import type { SocketEvent } from '@/core/socket.ts'
import { isForClient, NoticeType } from '@/core/socket-event.ts'
import { debounce } from '@/core/timing.ts'
import { type NoticePush, withNotice } from '../sessions/notices.ts'
import { changeStored, storeMessages } from './cache.ts'
import { history, putRight, recalled, receive, refresh } from '../history/conversation.ts'
import { withReadMarks, toIds } from '../history/messages.ts'
import { cacheFiles } from '../message/copies.ts'
import { isTip } from '../message/rules.ts'
import { type ChatSession, isNotice, mayWrite, sameId, SessionType } from '../types.ts'
import { loadDetail } from '../sessions/detail.ts'
import {
  changeChat,
  clearTrayOf,
  dropSession,
  fetchSession,
  putSession,
  renewSessions,
} from '../sessions/list.ts'
import { readMessage } from '../sessions/reading.ts'
import {
  type ChatRef,
  findChat,
  findNotice,
  findNoticeType,
  type RecallRecord,
  sinceNumbers,
  type UnreadNumbers,
  withMessage,
  withRecall,
} from '../sessions/rules.ts'
import { chatState, company, isBeingRead, isOpenGroup, me, openSession, patchSession } from './state.ts'

type Fields = Record<string, unknown>

/** The peer's read marks wait a moment: the message that they are about may still be on its way. */
const READ_AFTER = 300

async function onMessage(msg: Fields) {
  const message = receive(msg)
  const { id, group_id } = message
  const told = { ...message, last_msg_content: msg.last_msg_content as string | undefined }
  // In an open chat that the person doesn't see, it is as new as elsewhere.
  const open = isBeingRead(group_id)
  const { time = 0 } = findChat(chatState.sessions, { group_id }) ?? {}
  if (message.time! < time) putRight(message)
  const listed = changeChat(
    { chat_id: msg.chat_id as Id, group_id },
    (now) => withMessage(now, told, { me, open }),
    Number(id),
  )
  if (isOpenGroup(group_id)) {
    history.arrive(message)
    readMessage(message)
    // Somebody has come, gone or got another part in the group.
    if (isTip(message)) void loadDetail(group_id)
  }
  void storeMessages([message]).then(() => cacheFiles([message]))
  await listed
}

async function onRecall(recall: RecallRecord & Fields) {
  if (!recall.id) return
  recalled(recall)
  const open = isBeingRead(recall.group_id)
  await changeChat(recall, (now) => withRecall(now, recall, { me, open }), sinceNumbers(recall))
}

function markPeerRead(msg: Fields) {
  const ids = toIds(msg.ids)
  setTimeout(() => {
    history.change((messages) => withReadMarks(messages, new Set(ids)))
    void changeStored(ids, (messages) => withReadMarks(messages, new Set(ids)))
  }, READ_AFTER)
}

const changes: Record<string, Partial<ChatSession>> = {
  set_chat_top: { top_status: 1 },
  cancel_chat_top: { top_status: 0 },
  open_notice: { notice_status: 1 },
  close_notice: { notice_status: 0 },
}
function onSetting(session: ChatSession | undefined, type: unknown) {
  if (!session) return
  if (type === 'delete_chat') dropSession(session)
  else if (changes[String(type)]) patchSession(session, changes[String(type)]!)
}

/** The person has come into a chat, or left it. The record may be written for all, so his own is fetched. */
async function onAdded({ chat_id, id, group_id }: Fields) {
  const session = await fetchSession((chat_id ?? id) as Id, false)
  if (session) putSession(session)
  // Where he is no longer, the tray doesn't welcome him; what he hasn't read stays there.
  if (session && !mayWrite(session)) clearTrayOf({ type: session.type, group_id: session.group_id })
  // Who comes back finds the chat still open, and may write again.
  if (isOpenGroup(group_id as Id)) void refresh()
}

function onMessageNotice(notice: NoticePush & Fields) {
  if (isForClient(notice) || !sameId(notice.customer_id, company)) return
  const session = findNoticeType(chatState.sessions, notice.notice_type)
  return session
    ? patchSession(session, (now) => withNotice(now, notice), Number(notice.notice_id) || undefined)
    : renewSessions()
}

/** What each frame changes. Its record is named after the action, or carried by one of the common fields. */
const CHAT_SOCKET_HANDLERS: Record<string, (event: Record<string, Fields>) => unknown> = {
  chat_msg: ({ msg }) => onMessage(msg!),
  chat_msg_revoke: ({ other }) => onRecall(other as Fields & RecallRecord),
  chat_msg_read: ({ msg }) => markPeerRead(msg!),
  chat_msg_my_read: ({ msg }) => {
    const session = findChat(chatState.sessions, msg as ChatRef)
    if (!session) return
    patchSession(session, { notices: 0, notice_call_num: 0 }, sinceNumbers(msg as UnreadNumbers))
    clearTrayOf(session)
  },
  chat_setting: ({ chat_setting }) => {
    const { id, group_id, type } = chat_setting as Record<string, Id>
    onSetting(findChat(chatState.sessions, { chat_id: id, group_id }), type)
  },
  chat_service_setting: ({ chat_service_setting }) => {
    const { chat_id, type } = chat_service_setting as Record<string, Id>
    onSetting(findNotice(chatState.sessions, chat_id), type)
  },
  group_setting: ({ group_setting }) => {
    const { type, chat_id, group_name } = group_setting as Record<string, Id>
    const session = findChat(chatState.sessions, { chat_id })
    if (!session) return
    if (type === 'edit_group_name') patchSession(session, { name: String(group_name) })
    else if (isOpenGroup(session.group_id)) void loadDetail(session.group_id)
  },
  add_chat: ({ chat_info }) => onAdded(chat_info!),
  add_group_chat: ({ chat_info }) => onAdded(chat_info!),
  delete_chat: ({ chat_info }) => {
    const { chat_id, id, group_id } = chat_info as Record<string, Id>
    onSetting(findChat(chatState.sessions, { chat_id: chat_id ?? id, group_id }), 'delete_chat')
  },
  message_notice: ({ notice_data }) => onMessageNotice(notice_data!),
  approval_audit_deal: renewSessions,
  async app_notice_readed({ notice_data }) {
    await renewSessions()
    const { notice_type, customer_id } = (notice_data ?? {}) as Record<string, number>
    // Of several, some may still be unread.
    if (notice_type !== undefined && !findNoticeType(chatState.sessions, notice_type)?.notices)
      clearTrayOf({ type: SessionType.notice, notice_type, customer_id })
  },
}

/** The tray hears of a push on a way of its own, which may be the longer one. */
const clearOpenTray = debounce(() => {
  const open = openSession()
  if (open && (isNotice(open) ? chatState.watching : isBeingRead(open.group_id))) clearTrayOf(open)
}, 100)

/** Carries out a push. Says whether it changes more of the navigation's numbers than our own. */
export async function dispatchSocketEvent(event: SocketEvent): Promise<boolean> {
  const { action = '', notice_data } = event
  try {
    await CHAT_SOCKET_HANDLERS[action]?.(event as unknown as Record<string, Fields>)
  } catch (error) {
    console.error('处理推送失败:', action, error)
  }
  clearOpenTray()
  if (isForClient(notice_data)) return false
  return action === 'add_friend_apply' || Number(notice_data?.notice_type) === NoticeType.approval
}
