import { clearTraySession, type Id } from '@bridge'
import { hasHost, tell } from '@/core/host.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { useChanges } from '@/core/news.ts'
import { debounce } from '@/core/timing.ts'
import { sessions as fetchSessions, simpleSession } from '../api.ts'
import { forgetStoredSession, storedSessions, storeSessions } from '../store/cache.ts'
import { history } from '../history/conversation.ts'
import { withDraft } from '../sending/drafts.ts'
import { type ChatSession, isNotice, sameSession, sessionKey, SessionType } from '../types.ts'
import { sendOpenReadReceipt } from './reading.ts'
import {
  type ChatRef,
  findChat,
  mergeSessions,
  receiveSession,
  type SessionChange,
  sortSessions,
  unheard,
  withChanges,
} from './rules.ts'
import {
  chatState,
  company,
  isBeingRead,
  noting,
  openGroup,
  openSession,
  patchSession,
} from '../store/state.ts'

let loading: Promise<readonly ChatSession[]> | undefined
/** Brings the list up to date; the store answers first when nothing is shown yet. Later callers join in. */
export const loadSessions = () =>
  (loading ??= load().finally(() => {
    loading = undefined
    chatState.listed = true
  }))
/**
 * The same after something has changed, of which an answer on its way may not know. Gives the sessions in which
 * something has come that no push told of, each with how many.
 */
export async function renewSessions() {
  await loading
  return loadSessions()
}

/** People may be called otherwise by now. */
const names = useChanges(renewSessions, () => false)

async function load(): Promise<readonly ChatSession[]> {
  const stored = await storedSessions(company)
  if (!chatState.sessions.length) chatState.sessions = sortSessions(stored.map(withDraft))
  const asked = chatState.sessions
  const { reply, changes } = await noting(() =>
    fetchSessions().catch((error) => {
      console.warn('获取会话列表失败:', error)
      return { code: 0, msg: failureText(error) } as ServiceReply<never>
    }),
  )
  chatState.listError = reply.code === 200 ? '' : reply.msg || '加载失败'
  if (reply.code !== 200) return []
  names.saw(reply.sources)
  const fetched = (reply.data.data ?? []).map(receiveSession).map(withDraft)
  const missed = chatState.listed ? unheard(fetched, chatState.sessions) : []
  chatState.sessions = mergeSessions(fetched, chatState.sessions, {
    asked,
    changes,
    open: isBeingRead(openGroup()) ? openSession() : undefined,
  })
  closeLost()
  const open = fetched.find((session) => sameSession(session, openSession()))
  if (open && !isNotice(open)) void sendOpenReadReceipt(open)
  const kept = new Set(chatState.sessions.map(sessionKey))
  await Promise.all(stored.filter((session) => !kept.has(sessionKey(session))).map(forgetStoredSession))
  await storeSessions(chatState.sessions, company)
  return missed
}

/** Keeps what changes, so that the next start shows it at once. */
export const storeSoon = debounce(() => void storeSessions(chatState.sessions.slice(0, 50), company), 2_000)

/** One chat of the person, also when it isn't in his list. `active` puts it there for good. */
export async function fetchSession(id: Id, active: boolean): Promise<ChatSession | undefined> {
  const { reply, changes } = await noting(() =>
    simpleSession({ id, open_active: active ? 1 : 0 }).catch((error) => console.warn('获取会话失败:', error)),
  )
  if (reply?.code === 200 && reply.data)
    return withChanges(receiveSession({ ...reply.data, id: reply.data.id ?? id }), changes)
}

/** Adds a session to the list as it stands now, or brings the listed one up to date. */
export function putSession(session: ChatSession) {
  const others = chatState.sessions.filter((one) => !sameSession(one, session))
  const old = chatState.sessions.find((one) => sameSession(one, session)) ?? withDraft(session)
  chatState.sessions = sortSessions([...others, { ...old, ...session }])
}

/** Chats that are being fetched: a burst of messages asks once. */
const coming = new Map<string, Promise<void>>()
/** Changes a chat as a push tells. One that isn't in the list yet comes into it. */
export async function changeChat(ref: ChatRef, patch: SessionChange['patch'], since?: number) {
  const id = ref.chat_id
  const known = findChat(chatState.sessions, ref)
  if (!known && !id) return
  patchSession(known ?? { id: id!, type: SessionType.single }, patch, since)
  if (known) return
  const key = String(id)
  const fetched = async () => {
    const session = await fetchSession(key, false)
    if (session) putSession(session)
  }
  if (!coming.has(key))
    coming.set(
      key,
      fetched().finally(() => coming.delete(key)),
    )
  await coming.get(key)
}

/** What has left the list is no longer open either: it may come back with the next message. */
function closeLost() {
  if (chatState.openKey === undefined || openSession()) return
  chatState.openKey = undefined
  void history.open('')
}

/** Takes a session out of the list, the tray and the store; an open one closes. */
export function dropSession(session: ChatSession) {
  chatState.sessions = chatState.sessions.filter((one) => !sameSession(one, session))
  closeLost()
  clearTrayOf(session)
  void forgetStoredSession(session)
}

/** The person has seen what the tray tells of this session. */
export function clearTrayOf(session: Partial<ChatSession> & Pick<ChatSession, 'type'>) {
  if (!hasHost()) return
  const { id, group_id, notice_type, customer_id } = session
  tell(
    clearTraySession,
    isNotice(session) ? { notice_type, customer_id: customer_id ?? company } : { chat_id: id, group_id },
  )
}
