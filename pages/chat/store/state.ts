import type { Id } from '@bridge'
import { shallowReactive } from 'vue'
import { currentCompany, currentStaff } from '@/core/session.ts'
import { nothing, type OpenConversation } from '../history/history.ts'
import {
  type ChatMessage,
  type ChatSession,
  isNotice,
  sameId,
  type SessionKey,
  sessionKey,
} from '../types.ts'
import { sortSessions } from '../sessions/rules.ts'

/** What chat holds. The modules of its folders change it; screens go through `useChat`. */
export interface ChatPageState {
  sessions: readonly ChatSession[]
  /** Whether the list has been asked for. Before that, an empty one says nothing. */
  listed: boolean
  /** Why it couldn't be loaded the last time. */
  listError: string
  openKey?: SessionKey
  /** The open chat's messages, as the service has them. */
  conversation: OpenConversation
  /** The open chat's messages that are not yet the service's. */
  waiting: readonly ChatMessage[]
  /** Rises whenever the service has learned that a chat was read, for its own counts change with it. */
  reads: number
  /** The person has chat before his eyes. */
  watching: boolean
}
export const chatState = shallowReactive<ChatPageState>({
  sessions: [],
  listed: false,
  listError: '',
  conversation: nothing,
  waiting: [],
  reads: 0,
  watching: false,
})

const staff = currentStaff()
export const me = staff?.staff_account_id ?? 0
export const myself = { name: staff?.real_name, avatar: staff?.avatar }
export const company = currentCompany()?.customer_id ?? staff?.customer_id

export const openSession = () => chatState.sessions.find((one) => sessionKey(one) === chatState.openKey)
/** The conversation of the open chat. */
export function openGroup() {
  const session = openSession()
  return session && !isNotice(session) ? session.group_id : undefined
}
export const isOpenGroup = (group: Id | null | undefined) => sameId(openGroup(), group)
/** The person has this chat before his eyes. */
export const isBeingRead = (group: Id | null | undefined) => chatState.watching && isOpenGroup(group)

type Named = Pick<ChatSession, 'id' | 'type'>
type Change = Partial<ChatSession> | ((session: ChatSession) => Partial<ChatSession>)

/** Changes one session in the list as it stands now; a session that has gone meanwhile stays away. */
export function patchSession(target: Named, change: Change) {
  const key = sessionKey(target)
  const at = chatState.sessions.findIndex((one) => sessionKey(one) === key)
  const session = chatState.sessions[at]
  if (!session) return
  const patch = typeof change === 'function' ? change(session) : change
  const changed = chatState.sessions.with(at, { ...session, ...patch })
  chatState.sessions = 'time' in patch || 'top_status' in patch ? sortSessions(changed) : changed
}
