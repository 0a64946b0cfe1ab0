import type { Id } from '@bridge'
import { nextTick, watch } from 'vue'
import { type LocationQuery, useRoute } from 'vue-router'
import { closeMenu } from '@/kit/dialogs/menu.ts'
import { toast } from '@/core/message.ts'
import { closeAllOver } from '@/kit/dialogs/overlay.ts'
import { mayOpen } from './aside.ts'
import { type ChatSession, isNotice, sameSession } from './types.ts'
import { fetchSession, loadSessions, putSession } from './sessions/list.ts'
import { findChat, findNoticeType } from './sessions/rules.ts'
import { chatState } from './store/state.ts'
import { useChat } from './store/store.ts'

interface Shown {
  /** A session was opened that the person didn't choose in the list. */
  opened(): void
  /** A message was asked for and is there. */
  found(message: Id): void
}

/** Other windows and modules open a chat, a notification session or one message by an address. */
export function useJumps({ opened, found }: Shown) {
  const chat = useChat()
  const route = useRoute()
  let newest = 0

  watch(
    () => route.query,
    async (query) => {
      if (route.name !== 'Message' || !(query.scrollToMessageId || query.title === 'message')) return
      const mine = ++newest
      await nextTick()
      closeMenu()
      closeAllOver()
      const session = await sessionOf(query)
      if (session && !(await mayOpen(session))) return
      // Somebody has asked for another one meanwhile.
      if (mine !== newest) return
      if (query.scrollToMessageId) await jump(session, String(query.scrollToMessageId))
      else if (session) chat.open(session)
      if (session) opened()
    },
    { immediate: true },
  )

  async function jump(session: ChatSession | undefined, message: Id) {
    if (!session) return toast.warning('未找到对应会话')
    if (isNotice(session)) return toast.warning('该会话类型暂不支持定位')
    if (await chat.openAt(session, message)) found(message)
    else if (sameSession(chat.session, session)) toast.warning('未找到该消息，可能已被撤回或未同步到本地')
  }
}

async function sessionOf({ type, id, chat_id, group_id, scrollToMessageId }: LocationQuery) {
  if (scrollToMessageId) {
    const ref = { group_id: text(group_id), chat_id: text(chat_id ?? id) }
    return findChat(chatState.sessions, ref) ?? (await loadSessions(), findChat(chatState.sessions, ref))
  }
  if (type === 'notice_type') {
    const notice = text(id) ?? text(chat_id)
    const known = findNoticeType(chatState.sessions, notice)
    if (known) return known
    await loadSessions()
    const session = findNoticeType(chatState.sessions, notice)
    if (!session) console.warn(`未找到对应通知会话 notice_type=${notice}`)
    return session
  }
  const wanted = text(chat_id) ?? text(id)
  if (!wanted) return
  const known = findChat(chatState.sessions, { chat_id: wanted })
  if (known) return known
  const fetched = await fetchSession(wanted, true)
  if (fetched) putSession(fetched)
  return fetched
}
const text = (value: unknown) => (value == null || value === '' ? undefined : String(value))
