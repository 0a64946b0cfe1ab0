import type { EditorState } from '@tiptap/pm/state'
import type { Id } from '@bridge'
import { personName } from '@/core/checks.ts'
import { memberNames } from '../message/rules.ts'
import { tokensOf } from '../message/text.ts'
import {
  type ChatMember,
  type ChatMessage,
  type ChatSession,
  type InputSegment,
  sameId,
  SessionType,
} from '../types.ts'

/** Calls everybody. */
const EVERYONE: ChatMember = { uid: 0, name: '所有人', real_name: '所有人' }

export const mentionLabel = ({ name, nickname, real_name }: ChatMember) => name || nickname || real_name || ''

const LOOK_BACK = 200

/** The "@" that is being completed, and what was typed behind it. */
export function detectMentionTrigger({ selection: { $from } }: EditorState) {
  const { parent, parentOffset, pos } = $from
  // Whatever is no text counts as one character, so the "@" of a finished mention doesn't count.
  const text = parent.textBetween(Math.max(0, parentOffset - LOOK_BACK), parentOffset, '', '\uFFFC')
  const at = text.lastIndexOf('@')
  const searchName = text.slice(at + 1)
  if (at < 0 || searchName.includes(' ')) return
  return { atFrom: pos - searchName.length - 1, searchName }
}

/** Whom a person can mention: the group's other members, and everybody if the group is his own. */
export function mentionable(
  { type, user_list = [], admin_uid }: Pick<ChatSession, 'type' | 'user_list' | 'admin_uid'>,
  search: string,
  me: Id,
): ChatMember[] {
  if (Number(type) === SessionType.single) return []
  const wanted = search.toLowerCase()
  const called = personName(wanted)
  // What somebody is called in a group stays as he wrote it.
  const fits = ({ real_name, name }: ChatMember) =>
    real_name?.toLowerCase().includes(called) || name?.toLowerCase().includes(wanted)
  const all = sameId(admin_uid, me) ? [EVERYONE, ...user_list] : user_list
  return all.filter((member) => !sameId(member.uid, me) && fits(member))
}

/** The text of a recalled message as its writer had it in the input: whom it called is a mention again. */
export function asWritten(
  { revoke_content = '', revoke_call_uids = '' }: Pick<ChatMessage, 'revoke_content' | 'revoke_call_uids'>,
  { user_list = [] }: Pick<ChatSession, 'user_list'>,
): InputSegment[] {
  const called = revoke_call_uids.split(',')
  const uids = new Map(
    [EVERYONE, ...user_list]
      .filter(({ uid }) => called.includes(String(uid)))
      .flatMap((one) => [...memberNames([one])].map((name) => [name, one.uid] as const)),
  )
  return tokensOf(revoke_content, (name) => uids.has(name)).map(({ kind, text }, at, tokens) =>
    kind === 'mention'
      ? { type: 'At', content: `${text} `, id: uids.get(text.slice(1))! }
      : // The blank behind a mention belongs to it.
        { type: 'text', content: tokens[at - 1]?.kind === 'mention' ? text.replace(/^ /, '') : text },
  )
}
