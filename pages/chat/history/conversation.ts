import { websocketManager } from '@/core/socket.ts'
import { getMessageList } from '../api.ts'
import { cacheFiles, findCopies } from '../message/copies.ts'
import { lostListeners, outbox } from '../sending/sending.ts'
import { loadDetail } from '../sessions/detail.ts'
import { readPage, sendOpenReadReceipt } from '../sessions/reading.ts'
import { findChat, type RecallRecord } from '../sessions/rules.ts'
import { changeStored, storedAfter, storedAnswers, storedMessages, storePage } from '../store/cache.ts'
import { chatState, isOpenGroup, me, openGroup, openSession, patchSession } from '../store/state.ts'
import { type ChatMessage, sameId } from '../types.ts'
import { createHistory } from './history.ts'
import { lacks, type MessagePage, notAfter, rankTips, recallQuoted, receiveMessage } from './messages.ts'
import { asQuoted, asRecalled, keepRecall } from './recalls.ts'

/** The messages of the open chat. */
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
      readPage(group, found.list)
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
  show(conversation) {
    const isBack = chatState.conversation.away && !conversation.away && !conversation.loading
    chatState.conversation = conversation
    const session = openSession()
    if (isBack && session) void sendOpenReadReceipt(session)
  },
})
lostListeners.add((group) =>
  isOpenGroup(group) ? void history.refresh() : outbox.settle(group, performance.now()),
)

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

/** A message is older than others that came before it: the service's clock was ahead, and was put right. */
export function putRight(message: ChatMessage) {
  const change = (messages: readonly ChatMessage[]) => messages.map(notAfter(message))
  if (isOpenGroup(message.group_id)) history.change(change)
  void storedAfter(message).then((ids) => changeStored(ids, change))
}

/** Puts a tip where the recalled message stands, and takes its text from the answers to it. */
export function recalled(recall: RecallRecord) {
  keepRecall(recall)
  const change = (messages: readonly ChatMessage[]) => messages.map(asRecalled)
  history.change(change)
  outbox.change(asRecalled)
  for (const session of chatState.sessions)
    if (sameId(session.pending_quote?.id, recall.id))
      patchSession(session, { pending_quote: asQuoted(session.pending_quote!) })
  void storedAnswers(recall.id).then((answers) => changeStored([recall.id, ...answers], change))
}
