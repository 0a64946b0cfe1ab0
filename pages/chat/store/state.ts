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
import { findChat, type SessionChange, sortSessions, withChange } from '../sessions/rules.ts'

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
  /** The person has chat before his eyes. */
  watching: boolean
}
export const chatState = shallowReactive<ChatPageState>({
  sessions: [],
  listed: false,
  listError: '',
  conversation: nothing,
  waiting: [],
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
/** The person has this chat's newest messages before his eyes. */
export const isBeingRead = (group: Id | null | undefined) =>
  chatState.watching && !chatState.conversation.away && isOpenGroup(group)

/** A chat as the list has it. */
export const listedChat = (chat_id: Id | null | undefined) => findChat(chatState.sessions, { chat_id })

type Named = Pick<ChatSession, 'id' | 'type'>

const notes = new Set<SessionChange[]>()
/** Asks the service for sessions, and notes what changes meanwhile: the answer may not know of it. */
export async function noting<T>(ask: () => Promise<T>): Promise<{ reply: T; changes: SessionChange[] }> {
  const changes: SessionChange[] = []
  notes.add(changes)
  try {
    return { reply: await ask(), changes }
  } finally {
    notes.delete(changes)
  }
}

/**
 * Changes one session in the list as it stands now; a session that has gone meanwhile stays away. What changes with a
 * message says `since` which: answers that count up to there know of it.
 */
export function patchSession(target: Named, patch: SessionChange['patch'], since?: number) {
  const change = { key: sessionKey(target), patch, since }
  for (const noted of notes) noted.push(change)
  const at = chatState.sessions.findIndex((one) => sessionKey(one) === change.key)
  const session = chatState.sessions[at]
  if (!session) return
  const changed = withChange(session, change)
  const isMoved = changed.time !== session.time || changed.top_status !== session.top_status
  const all = chatState.sessions.with(at, changed)
  chatState.sessions = isMoved ? sortSessions(all) : all
}
