import { computed, reactive, shallowRef } from 'vue'
import type { Id } from '@bridge'
import type { ServiceReply } from '@/core/http.ts'
import {
  deleteSession,
  setGroupChatTop,
  setGroupNoticeStatus,
  setRevoke,
  setServiceRead,
  setServiceTop,
} from '../api.ts'
import { history, recalled, refresh } from '../history/conversation.ts'
import { asQuoted } from '../history/recalls.ts'
import { draftOf } from '../sending/drafts.ts'
import {
  type ChatMessage,
  type ChatSession,
  type InputContent,
  type InputFile,
  type InputSendItem,
  isNotice,
  sameSession,
  sessionKey,
} from '../types.ts'
import { admit, enqueue, outbox, showWaiting } from '../sending/sending.ts'
import { clearTrayOf, dropSession, loadSessions } from '../sessions/list.ts'
import { clearUnread, sendOpenReadReceipt } from '../sessions/reading.ts'
import { chatState, isBeingRead, me, openSession, patchSession } from './state.ts'

/** What the input lets others do to it. The input registers itself as `chat.editor` while it is mounted. */
export interface ChatEditor {
  /** The cursor goes where it was. */
  focus(): void
  content(): InputContent
  /** Appends the text of a message that was recalled, with those whom it called. */
  rewrite(message: ChatMessage): void
  insertFiles(files: readonly InputFile[]): void
  /** Mentions a member of the open group. */
  mention(uid: Id): void
}

/**
 * All that chat knows, and all that can be done to it. Records are never changed in place: whoever shows
 * them gets new ones, and reports what the person wants by calling an action.
 */
const chat = reactive({
  /** The signed-in person's account. */
  me,
  sessions: computed(() => chatState.sessions),
  /** Where the sessions come from. */
  list: computed(() => ({ loading: !chatState.listed, error: chatState.listError, reload: loadSessions })),
  /** The session on the screen; a chat has its members in `user_list`. */
  session: computed(openSession),
  /** Messages of the open chat, oldest first; what waits to be sent stands at the end. */
  messages: computed((): readonly ChatMessage[] =>
    chatState.waiting.length
      ? [...chatState.conversation.messages, ...chatState.waiting]
      : chatState.conversation.messages,
  ),
  hasOlder: computed(() => chatState.conversation.hasOlder),
  /** Nothing can be shown yet, because the first messages are on their way. */
  loading: computed(() => chatState.conversation.loading),
  /** Why no messages could be loaded; empty when there may be none. */
  problem: computed(() => chatState.conversation.problem),
  /** The list shows an old stretch; `open` leads back to the newest messages. */
  away: computed(() => chatState.conversation.away),
  /** The message that the next one answers. */
  quote: computed(() => openSession()?.pending_quote ?? null),
  editor: shallowRef<ChatEditor | null>(null),

  open(session: ChatSession) {
    const isOpen = sameSession(session, openSession())
    const { away, loading, messages } = chatState.conversation
    if (isOpen) chat.editor?.focus()
    // An empty list may be one that could not be read.
    if (isOpen && !away && (loading || messages.length || isNotice(session))) return
    show(session)
    void history.open(isNotice(session) ? '' : session.group_id)
  },
  /** Opens a chat where the message stands. False when it is no longer there. */
  openAt(session: ChatSession, message: Id): Promise<boolean> {
    show(session)
    return history.openAt(session.group_id, message)
  },
  loadOlder: () => history.loadOlder(),
  /** While `away`: what follows on the stretch that is shown. */
  loadNewer: () => history.loadNewer(),
  /** Asks the service for the open chat again, its members included. */
  reload: () => refresh(),

  /**
   * Sends what was typed, each item a message, to the chat for which it was typed. False: there is nothing
   * to send, or something breaks a limit and the person was told; the input keeps everything.
   */
  send(
    items: readonly InputSendItem[],
    { session, quote }: { session: ChatSession; quote: ChatMessage | null },
  ): boolean {
    const admitted = admit(items)
    if (!admitted.length) return false
    enqueue(admitted, session, quote)
    if (quote) patchSession(session, { pending_quote: null })
    if (chatState.conversation.away && sameSession(session, openSession())) chat.open(session)
    return true
  },
  /** Sends a refused message again. */
  retry: (message: ChatMessage) => outbox.retry(message.request_id),
  /** Gives up a message that never reached the service. */
  discard: (message: ChatMessage) => outbox.discard(message.request_id),
  /** After a success the tip stands in the message's place. */
  async recall({ id, group_id }: ChatMessage): Promise<ServiceReply> {
    const reply = await setRevoke({ id: id! })
    if (reply.code === 200) recalled({ id: id!, group_id, uid: me })
    return reply
  },
  setQuote(message: ChatMessage | null) {
    const session = openSession()
    if (!session) return
    patchSession(session, { pending_quote: message && asQuoted(message) })
    if (message) chat.editor?.focus()
  },

  /** Keeps what stands in the input when it leaves the screen; a new input starts from `old_content`. */
  saveDraft(session: ChatSession, content: InputContent) {
    patchSession(session, draftOf(content))
  },

  /** The list follows the pushes of the service. */
  pin: (session: ChatSession) => {
    const state = Number(session.top_status) === 1 ? 0 : 1
    return isNotice(session)
      ? setServiceTop({ id: session.id, state })
      : setGroupChatTop({ group_id: session.group_id, state })
  },
  mute: ({ group_id, notice_status }: ChatSession) =>
    setGroupNoticeStatus({ group_id, state: Number(notice_status) === 1 ? 0 : 1 }),
  async remove(session: ChatSession) {
    const reply = await deleteSession({ id: session.id })
    if (reply.code === 200) dropSession(session)
    return reply
  },

  /** Takes all notices of a notification session for read. */
  async clearNoticeUnread(session: ChatSession) {
    const reply = await setServiceRead({ id: session.id })
    if (reply.code === 200) patchSession(session, { notices: 0 })
    return reply
  },

  /** Whether the person has chat before his eyes: only then what comes in counts as read. */
  watch(watching: boolean) {
    chatState.watching = watching
    const session = openSession()
    if (!session || !(isNotice(session) ? watching : isBeingRead(session.group_id))) return
    clearTrayOf(session)
    if (!isNotice(session)) void sendOpenReadReceipt(session)
  },
})
export const useChat = () => chat

function show(session: ChatSession) {
  for (const { preview } of chatState.conversation.messages) if (preview) URL.revokeObjectURL(preview)
  chatState.openKey = sessionKey(session)
  if (!isNotice(session)) clearUnread(session)
  if (chatState.watching) clearTrayOf(session)
  showWaiting()
}
