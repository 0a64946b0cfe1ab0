import type { Id } from '@bridge'
import { shallowReactive } from 'vue'
import type { RecallRecord } from '../sessions/rules.ts'
import { me } from '../store/state.ts'
import { type ChatMessage, MessageType } from '../types.ts'
import { recallQuote, recallQuoted, recallTip } from './messages.ts'

/** What was recalled while the client runs: an answer that was already on its way then still holds its text. */
const recalls = shallowReactive(new Map<string, RecallRecord>())
export const keepRecall = (recall: RecallRecord) =>
  recalls.set(String(recall.id), { ...recalls.get(String(recall.id)), ...recall })
export const isRecalled = (id: Id | undefined) => recalls.has(String(id))

/** The message as it stands now: as a tip, or without the text that it answers. */
export function asRecalled(message: ChatMessage): ChatMessage {
  const recall = recalls.get(String(message.id))
  if (!recall) return isRecalled(message.quote_info?.id) ? recallQuote(message) : message
  if (message.type !== MessageType.tip) return recallTip(message, recall, Math.floor(Date.now() / 1000), me)
  return { ...message, id: recall.revoke_tips_msg_id ?? message.id }
}
/** A message to answer. Who has already begun to finds out that it was recalled. */
export const asQuoted = (message: ChatMessage) => (isRecalled(message.id) ? recallQuoted(message) : message)
