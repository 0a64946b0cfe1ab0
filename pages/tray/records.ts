import { type Id, TrayKind, type TrayMessage } from '@bridge'
import {
  type ChatSession,
  lastLine,
  lineOf,
  listedChat,
  type PushedMessage,
  simpleSession,
} from '@/chat/open.ts'
import { get_user_info } from '@/core/api/people.ts'
import type { ServiceReply } from '@/core/http.ts'

/** Turns pushes of the service into the records that the tray shows. */

type Source = Record<string, unknown>
/** `tray_ready`: nothing has to be fetched before it can be shown. */
export type TrayRecord = TrayMessage & {
  name: string
  avatar: string
  members: unknown[]
  tray_ready: boolean
}

const UNNAMED = '新消息'
const names: Partial<Record<number, string>> = { 4: '新的群申请', 5: '新的入群申请' }
const contents: Partial<Record<number, string>> = { 3: '您有一条新的加好友请求', 5: '您有一条新的入群申请' }

/** The first of these fields that says something. */
const firstText = (source: Source, ...fields: string[]) =>
  fields.map((field) => source[field]).find((value) => value != null && value !== '') as string | undefined

export function hasRealName(source: Source) {
  const name = firstText(source, 'real_name', 'staff_name', 'name', 'title')
  return name !== undefined && name !== UNNAMED
}

export function normalizeTrayMessage(source: Source, kind: number): TrayRecord {
  const avatar = firstText(source, 'avatar', 'cover', 'head_img') ?? ''
  // What stood in for a name gives way once the real one is known.
  const named = source.name === UNNAMED ? { ...source, name: '' } : source
  const members = (source.members ?? source.user_list ?? []) as unknown[]
  return {
    ...source,
    show_bb_type: kind,
    name: firstText(named, 'name', 'title', 'staff_name', 'real_name') ?? names[kind] ?? UNNAMED,
    content: firstText(source, 'content', 'last_msg_content', 'des') ?? contents[kind] ?? '',
    avatar,
    members,
    tray_ready:
      kind === TrayKind.chat
        ? hasRealName(source) && (avatar !== '' || members.length > 0)
        : kind === TrayKind.friendRequest
          ? hasRealName(source) && avatar !== ''
          : [2, 4, 5].includes(kind),
  }
}

/** Fetches what a record lacks to be shown. */
export async function completeTrayMessage(record: TrayRecord): Promise<TrayRecord> {
  if (!record || record.tray_ready) return record
  const kind = record.show_bb_type
  let more: Source = {}
  if (kind === TrayKind.chat && record.chat_id && !hasRealName(record))
    more = (await fetchSessionSummaryCached(record.chat_id)) ?? {}
  if (kind === TrayKind.friendRequest) {
    if (record.uid && !hasRealName(record)) more = (await fetchUserInfoCached(record.uid)) ?? {}
    more = { ...more, notices: 1, content: contents[kind] }
  }
  return normalizeTrayMessage({ ...record, ...more }, kind)
}

const GROUP = 2
/** What is said in a group stands under the group's name and picture, and reads as in the list of chats. */
export async function groupOf(message: Source): Promise<Source> {
  const chat_id = message.chat_id as Id
  const session = (listedChat(chat_id) ?? (chat_id && (await fetchSessionSummaryCached(chat_id)))) as
    ChatSession | undefined
  if (Number(session?.type) !== GROUP) return {}
  const { name, avatar = '', members } = session!
  const content = lastLine(lineOf(session!, message as unknown as PushedMessage))
  return { name, real_name: name, avatar, members, content }
}

/** What was learned of a chat or a person holds for a while: names change. */
const KEPT_FOR = 60_000
/** Asks once for each id and keeps the answer; a failure is asked again the next time. */
function cached(load: (id: Id) => Promise<ServiceReply<object>>, failure: string) {
  const known = new Map<string, Promise<Source | undefined>>()
  return (id: Id) => {
    const key = String(id)
    const asked =
      known.get(key) ??
      load(id)
        .then(({ code, data }) => (code === 200 ? { ...data } : undefined))
        .catch((error: unknown) => console.error(failure, error))
        .then((found) => {
          if (found) setTimeout(() => known.delete(key), KEPT_FOR)
          else known.delete(key)
          return found ?? undefined
        })
    known.set(key, asked)
    return asked
  }
}
export const fetchSessionSummaryCached = cached((id) => simpleSession({ id }), '托盘补全会话失败:')
export const fetchUserInfoCached = cached((uid) => get_user_info({ uid }), '托盘补全用户信息失败:')

export function formatNoticeTitle(title: string | null | undefined, company?: string) {
  const own = title || '通知'
  const suffix = company ? `（${company}）` : ''
  return own.includes(suffix) ? own : own + suffix
}
