import type { Id } from '@bridge'
import { shallowReactive } from 'vue'
import { fetchNoticeNum } from '@/core/api/account.ts'
import { localCopyOf, uploadFilesToOss } from '@/kit/files/files.ts'
import { hasHost } from '@/core/host.ts'
import { websocketManager } from '@/core/socket.ts'
import { getMessageList, mit_chat_detail, sendMessage, setRead } from '../api.ts'
import { changeStored, storedAnswers, storedById, storedMessages, storePage } from '../store/cache.ts'
import { fileExtension } from '../message/files.ts'
import { createHistory } from './history.ts'
import {
  lacks,
  type MessagePage,
  rankTips,
  recallQuote,
  recallQuoted,
  recallTip,
  receiveMessage,
} from './messages.ts'
import { ForbiddenWordFilter } from '../sending/forbidden-words.ts'
import { createOutbox } from '../sending/outbox.ts'
import { openSendQueue } from '../sending/send-queue.ts'
import { createReceipts } from './receipts.ts'
import { type ChatMessage, type FileInfo, type ChatSession, isNotice, MessageType, sameId } from '../types.ts'
import { findChat, type RecallRecord } from '../sessions/rules.ts'
import { me, openSession, patchSession, chatState } from '../store/state.ts'

/** The open chat: its history, what waits to be sent, and what the others are told about reading. */

const openGroup = () => {
  const session = openSession()
  return session && !isNotice(session) ? session.group_id : undefined
}
export const isOpenGroup = (group: Id | null | undefined) => sameId(openGroup(), group)
/** The person has this chat before his eyes. */
export const isBeingRead = (group: Id | null | undefined) => chatState.watching && isOpenGroup(group)

export const outbox = createOutbox({
  check: async (text) => (await ForbiddenWordFilter.checkText(text)).safeText,
  post: sendMessage,
  async upload(file) {
    const { code, msg, data } = await uploadFilesToOss('files', 'mit', false, [file])
    const path = data?.[0]?.full_file_path
    const [kind, subtype] = file.type.split('/')
    const ext = kind === 'image' || kind === 'video' ? subtype : fileExtension(file.name)
    return { code, msg, info: path ? { name: file.name, path, ext, size: file.size } : undefined }
  },
  store: openSendQueue(me),
  ping: () => fetchNoticeNum({ time: Date.now() }),
  changed: showWaiting,
  lost: (group) => (isOpenGroup(group) ? history.refresh() : outbox.settle(group, performance.now())),
})
export function showWaiting() {
  const group = openGroup()
  chatState.waiting = group === undefined ? [] : outbox.of(group)
}

export const history = createHistory({
  async fetchPage(group, page) {
    const askedAt = performance.now()
    const [reply] = await Promise.all([
      getMessageList({ page, group_id: group }),
      page === 1 && loadDetail(group),
    ])
    if (reply.code !== 200) throw reply
    const found: MessagePage = {
      list: rankTips((reply.data.list ?? []).map((raw) => asRecalled(receive({ ...raw })))),
      isEnd: Number(reply.data.is_end) !== 0,
    }
    const session = findChat(chatState.sessions, { group_id: group })
    const quote = session?.pending_quote
    await findCopies(found.list)
    if (quote && lacks(found.list, quote)) patchSession(session, { pending_quote: recallQuoted(quote) })
    if (page === 1) {
      outbox.settle(group, askedAt)
      if (session) void sendOpenReadReceipt(session)
    }
    return found
  },
  stored: async (group, until) => findCopies(await storedMessages(group, until)),
  async store(group, page, until) {
    await storePage(group, page, until)
    cacheFiles(page)
  },
  connected: () => websocketManager.isConnected && !!websocketManager.state.clientId,
  show: (conversation) => (chatState.conversation = conversation),
})

/** A message of the service. If it was sent from here, it is no longer waiting, and keeps its picture. */
export function receive(raw: Record<string, unknown>): ChatMessage {
  const message = receiveMessage(raw, me)
  const sent = message.isMe ? outbox.arrived(message.request_id) : undefined
  return sent?.preview ? { ...message, preview: sent.preview } : message
}

/** Brings the open chat up to date; who is in it also while old messages are shown. */
export function refresh(options?: { reconnected: boolean }) {
  if (chatState.conversation.away) void loadDetail(openGroup()!)
  return history.refresh(options)
}

const TILES = 9
/** Who is in a conversation, and what the person may do there. */
export async function loadDetail(group: Id) {
  const reply = await mit_chat_detail({ group_id: group }).catch((error) =>
    console.warn('获取会话详情失败:', error),
  )
  const session = findChat(chatState.sessions, { group_id: group })
  if (reply?.code !== 200 || !reply.data || !session) return
  const { current_member_state, des, type, admin_uid, user_list } = reply.data
  patchSession(session, {
    current_member_state,
    desp: des,
    isGroup: type,
    admin_uid,
    user_list,
    // A group's picture is made of its first members, who may have changed.
    ...(session.members?.length && user_list?.length && { members: user_list.slice(0, TILES) }),
  })
}

let copying: Promise<unknown> = Promise.resolve()
/** What has been copied since the messages on the screen were loaded, or is quoted there, by the address at the service. */
const copies = new Map<string, string>()
export const copyOf = ({ local_file_info, path = '' }: FileInfo = {}) => local_file_info ?? copies.get(path)
/** A quote doesn't say where the copy of its file lies, but the message that it was taken from does. */
async function findCopies<M extends readonly ChatMessage[]>(messages: M): Promise<M> {
  const quoted = messages.flatMap(({ quote_info: { id, path } = {} }) =>
    id && path && !copies.has(path) ? id : [],
  )
  const known = quoted.length ? await storedById(quoted) : []
  for (const { file_info } of known)
    if (file_info?.path && file_info.local_file_info) copies.set(file_info.path, file_info.local_file_info)
  return messages
}
/**
 * Copies files into the cache, one after the other and without anyone waiting; whole copies are kept. The store learns of the
 * copy, the screen doesn't: a picture that is shown would load again.
 */
export function cacheFiles(messages: readonly ChatMessage[]) {
  for (const { id, file_info } of hasHost() ? messages : [])
    if (file_info?.path?.startsWith('http'))
      copying = copying
        .then(() => localCopyOf(file_info))
        .then((copy) => {
          if (!copy || copy === file_info.local_file_info) return
          copies.set(file_info.path!, copy)
          return changeStored([id!], (stored) => stored.map(withCopy(copy)))
        })
        .catch((error) => console.warn('下载文件失败:', error))
}
const withCopy = (local_file_info: string) => (message: ChatMessage) => ({
  ...message,
  file_info: { ...message.file_info, local_file_info },
})

// Reading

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

/** An answer that was already on its way when a message was recalled still holds its text. */
const recalls = shallowReactive(new Map<string, RecallRecord>())
function asRecalled(message: ChatMessage): ChatMessage {
  const recall = recalls.get(String(message.id))
  if (!recall) return isRecalled(message.quote_info?.id) ? recallQuote(message) : message
  if (message.type !== MessageType.tip) return recallTip(message, recall, Math.floor(Date.now() / 1000), me)
  return { ...message, id: recall.revoke_tips_msg_id ?? message.id }
}

export const isRecalled = (id: Id | undefined) => recalls.has(String(id))
/** A message to answer. Who has already begun to finds out that it was recalled. */
export const asQuoted = (message: ChatMessage) => (isRecalled(message.id) ? recallQuoted(message) : message)

/** Puts a tip where the recalled message stands, and takes its text from the answers to it. */
export function recalled(recall: RecallRecord) {
  recalls.set(String(recall.id), { ...recalls.get(String(recall.id)), ...recall })
  const change = (messages: readonly ChatMessage[]) => messages.map(asRecalled)
  history.change(change)
  outbox.change(asRecalled)
  for (const session of chatState.sessions)
    if (sameId(session.pending_quote?.id, recall.id))
      patchSession(session, { pending_quote: asQuoted(session.pending_quote!) })
  void storedAnswers(recall.id).then((answers) => changeStored([recall.id, ...answers], change))
}
