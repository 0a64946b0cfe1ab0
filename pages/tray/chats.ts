import { type Id, type TrayChat, trayChats, TrayKind } from '@bridge'
import { watch } from 'vue'
import { type ChatSession, lastLine, listedChat, useChat } from '@/chat/open.ts'
import { hasHost, tell } from '@/core/host.ts'
import type { TrayRecord } from './records.ts'

/** The tray counts no chats: it says of each what the list says. */
const entryOf = (session: ChatSession): TrayChat => ({
  chat_id: session.id,
  name: session.name,
  real_name: session.name,
  content: lastLine(session),
  tray_notice_count: session.notices,
})

/** A new record of a chat as the list has it by now; nothing once the person has read it. */
export function asListed(record: TrayRecord): TrayRecord | undefined {
  const session = record.show_bb_type === TrayKind.chat && listedChat(record.chat_id)
  if (!session) return record
  const { name, notices, counted_to = 0 } = session
  const isAhead = counted_to < Number(record.id)
  return notices || isAhead
    ? { ...record, name, real_name: name, tray_notice_count: Math.max(1, notices) }
    : undefined
}

/** Tells the tray of every change, at once: what comes to it afterwards is newer. */
export function followChats() {
  const chat = useChat()
  watch(
    () => chat.sessions,
    (now, before) => {
      if (!hasHost()) return
      const known = new Set(before)
      const ids = new Set<Id>(now.map(({ id }) => id))
      const changed = now.filter((one) => !known.has(one))
      const gone = before.filter(({ id }) => !ids.has(id)).map((one) => ({ ...one, notices: 0 }))
      const chats = [...changed, ...gone].filter(({ type }) => Number(type) !== 0)
      if (chats.length) tell(trayChats, chats.map(entryOf))
    },
    { flush: 'sync' },
  )
}
