import { type Id, type TrayChat, TrayKind, type TrayMessage } from '../../bridge/index.ts'

const given = (value: unknown) => value != null && value !== ''
const noticeKey = (record: TrayMessage) => (given(record.notice_type) ? record.notice_type : record.type)

/** Records of one key are one entry of the list. Requests to join a group always stand alone. */
export function mergeKey(record: TrayMessage): string {
  switch (record.show_bb_type) {
    case TrayKind.chat:
      return `type_1_${record.chat_id}`
    case TrayKind.notice:
      return `type_2_${noticeKey(record)}_${given(record.customer_id) ? record.customer_id : 'unknown'}`
    case TrayKind.friendRequest:
      return `type_3_${record.customer_id || record.uid}`
    case TrayKind.addedToGroup:
      return `type_4_${record.group_id}`
    default:
      return `unique_${Date.now()}_${Math.random()}`
  }
}

const countOf = (record: TrayMessage) =>
  Math.max(1, record.tray_notice_count || Number(/(\d+)条新的/.exec(record.content ?? '')?.[1] ?? 1))
const counted = (count: number, what: string) => ({
  tray_notice_count: count,
  content: `${count}条新的${what}消息`,
})

/** The page knows how much is unread of a chat. */
const ofChat = <T extends Pick<TrayMessage, 'content' | 'tray_notice_count'>>(record: T): T =>
  (record.tray_notice_count ?? 0) > 1 ? { ...record, content: `${record.tray_notice_count}条新消息` } : record

function first(record: TrayMessage): TrayMessage {
  const { show_bb_type: kind, notice_base_title: base, title } = record
  if (kind === TrayKind.chat) return ofChat({ ...record })
  if (kind === TrayKind.notice) return { ...record, ...counted(countOf(record), base || title || '通知') }
  if (kind === TrayKind.addedToGroup) return { ...record, ...counted(1, '群聊') }
  return { ...record }
}

/** The titles of these notices name a person each, so that several go by what they are: approvals, and journals. */
const TOGETHER: Record<string, string> = { 1: '审批', 11: '日志' }

/** The stored record keeps its place and its fields; only the texts that count change, and whether it flashes. */
function again(old: TrayMessage, incoming: TrayMessage): TrayMessage {
  const flashes = old.flashes || incoming.flashes
  if (old.show_bb_type === TrayKind.chat && incoming.tray_notice_count)
    return ofChat({ ...old, ...incoming, flashes })
  const stored = { ...old, flashes }
  if (stored.show_bb_type === TrayKind.notice) return { ...stored, ...noticesTogether(stored, incoming) }
  if (stored.show_bb_type === TrayKind.addedToGroup)
    return { ...stored, ...counted(countOf(stored) + 1, '群聊') }
  return { ...stored, content: oneMore(stored) }
}

function noticesTogether(stored: TrayMessage, incoming: TrayMessage) {
  const first = stored.notice_base_title || incoming.notice_base_title || stored.title || '通知'
  const isSame = first === (incoming.notice_base_title || first)
  const base = (!isSame && TOGETHER[String(noticeKey(stored))]) || first
  const title = (stored.title || incoming.title || '通知').replace(first, base)
  return { title, notice_base_title: base, ...counted(countOf(stored) + 1, base) }
}

/** What a record says whose number nobody has told. */
function oneMore({ content: said, show_bb_type }: TrayMessage) {
  const content = said ?? ''
  const count = /^(\d+)条新消息$/.exec(content)?.[1]
  if (count) return `${Number(count) + 1}条新消息`
  // A friend request says "一条新的…" from the start; what people write to each other may say anything.
  const keeps = show_bb_type !== TrayKind.chat && content.includes('条新')
  return keeps ? content : '2条新消息'
}

/** The unread list with one more record: one entry for each key, in order of first arrival. */
export function handleMessageMerge(list: readonly TrayMessage[], incoming: TrayMessage): TrayMessage[] {
  const key = mergeKey(incoming)
  if (!list.some((entry) => entry.new_M_id === key)) return [...list, { ...first(incoming), new_M_id: key }]
  return list.map((entry) => (entry.new_M_id === key ? again(entry, incoming) : entry))
}

/** Records of these chats say what the list of chats says; what nobody has to read any more goes. */
export const withChats = (list: readonly TrayMessage[], chats: readonly TrayChat[]) =>
  list.flatMap((entry) => {
    const chat =
      entry.show_bb_type === TrayKind.chat &&
      chats.find(({ chat_id }) => String(chat_id) === String(entry.chat_id))
    if (!chat) return entry
    return chat.tray_notice_count ? { ...entry, ...ofChat(chat), last_msg_content: '' } : []
  })

export interface TraySession {
  chat_id?: Id
  notice_type?: Id
  customer_id?: Id
  uid?: Id
  group_id?: Id
}

export const namesSession = (session: TraySession) =>
  [session.chat_id, session.notice_type, session.uid, session.group_id].some(given)

/** Whether a record belongs to the session that a page has opened. Ids compare as text. */
export function trayMessageMatchesSession(record: TrayMessage, session: TraySession): boolean {
  const same = (left: unknown, right: unknown) => given(right) && String(left) === String(right)
  const kind = record.show_bb_type
  if (given(session.notice_type) && kind === TrayKind.notice)
    return (
      same(noticeKey(record), session.notice_type) &&
      (!given(session.customer_id) || same(record.customer_id, session.customer_id))
    )
  if (given(session.chat_id) && kind === TrayKind.chat) return same(record.chat_id, session.chat_id)
  if (given(session.uid) && kind === TrayKind.friendRequest) return same(record.uid, session.uid)
  if (given(session.group_id) && (kind === TrayKind.addedToGroup || kind === TrayKind.groupRequest))
    return same(record.group_id, session.group_id)
  return given(record.chat_id) && same(record.chat_id, session.chat_id)
}
