import { extensionOf } from '@/kit/files/file-kinds.ts'
import { formatChatTime } from '@/core/time-label.ts'
import { CardType, type ChatMember, type ChatMessage, MessageSendStatus, MessageType } from '../types.ts'

/** Messages further apart than this have the time between them, in seconds. */
const MESSAGE_TIME_GAP = 300

/** A message that waits to be sent carries the time of its writing in its request id. */
const timeOf = ({ time, request_id }: ChatMessage) => time ?? Number(request_id?.split('_').pop()) / 1000

/** The time above a message; empty when it stands close to the one before. */
export function timeLabel(message: ChatMessage, previous: ChatMessage | undefined, now?: Date) {
  const time = timeOf(message)
  const isClose = previous && Math.abs(time - timeOf(previous)) <= MESSAGE_TIME_GAP
  return isClose ? '' : formatChatTime(time, now)
}

export const isTip = ({ type }: Pick<ChatMessage, 'type'>) =>
  type === MessageType.tip || type === MessageType.systemTip

/** Whether there is anything to show. What somebody has sent is always shown. */
export function shouldRenderMessage({ type, content, name, real_name }: ChatMessage) {
  if (name || real_name) return true
  if (isTip({ type })) return content !== ''
  return type === MessageType.text
    ? content.trim() !== ''
    : type > MessageType.text && type <= MessageType.card
}

/** The size of a file that was sent: 1.00 MB, 1024.00 KB. */
export function formatFileSize(bytes = 0) {
  const kilobytes = bytes / 1024
  return kilobytes >= 1024 ? `${(kilobytes / 1024).toFixed(2)} MB` : `${kilobytes.toFixed(2)} KB`
}

const ALL_MEMBERS_MENTION = '所有人'

/** All names by which the members of a group can be mentioned. */
export const memberNames = (members: readonly ChatMember[] | undefined): ReadonlySet<string> =>
  new Set(
    (members ?? []).flatMap(({ real_name, name, nickname, group_nickname }) =>
      [real_name, name, nickname, group_nickname].flatMap((one) => one?.trim() || []),
    ),
  )

/** Only the group's owner can call everybody. */
export const mentionsOf =
  (names: ReadonlySet<string>, byOwner: boolean) =>
  (name: string): boolean =>
    name === ALL_MEMBERS_MENTION ? byOwner : names.has(name)

const icons: Readonly<Record<string, readonly string[]>> = {
  1: ['zip', 'rar', '7z', 'tar', 'gz', 'bz2'],
  2: ['xls', 'xlsx', 'csv', 'ods'],
  3: ['ppt', 'pptx', 'odp'],
  4: ['pdf'],
  5: ['txt', 'md', 'log'],
  6: ['doc', 'docx', 'odt'],
  8: ['mp4', 'mov', 'avi', 'mkv', 'flv'],
  9: ['jpg', 'jpeg', 'png', 'gif', 'bmp', 'webp'],
}
/** The number of the picture that stands for a kind of file. */
export function fileIconNumber(name: string | undefined) {
  const extension = extensionOf(name ?? '')
  return Number(Object.keys(icons).find((number) => icons[number]!.includes(extension)) ?? 7)
}

/** What is quoted, as a message of its own: it is drawn and opened like any other. */
export function quotedMessage({ quote_info, group_id, isMe }: ChatMessage): ChatMessage | undefined {
  if (!quote_info?.type) return
  const { id, type, uid = '', real_name, content = '', file_name, file_ext } = quote_info
  // The service hasn't answered yet to what waits to be sent.
  const { path = quote_info.file_path, size = quote_info.file_size } = quote_info
  return {
    id,
    group_id,
    uid,
    type,
    content,
    name: real_name,
    file_info: { name: file_name, path, ext: file_ext, size },
    isMe,
    send_status: MessageSendStatus.SUCCESS,
  }
}

export const menuTexts = {
  collect: '添加为表情',
  copy: '复制',
  forward: '转发',
  quote: '引用',
  recall: '撤回',
  save: '另存为...',
  discard: '删除',
} as const
export type MenuAction = keyof typeof menuTexts

/** What can be done with a message; `now` in Unix seconds. */
export function actionsFor(message: ChatMessage, now: number): MenuAction[] {
  const { id, type, isMe, is_emoji, file_info, module_info, send_status, revoke_expire_time = 0 } = message
  // Before it is the service's, others can't get it.
  if (id === undefined) return send_status === MessageSendStatus.FAILED ? ['copy', 'discard'] : ['copy']
  // Addresses of what was sent from a client don't tell what lies there.
  const isSticker = is_emoji || file_info?.ext === 'gif' || extensionOf(file_info?.path ?? '') === 'gif'
  const offered: [MenuAction, boolean][] = [
    ['collect', type === MessageType.image && isSticker],
    ['copy', true],
    // What the company wishes somebody is for where it stands.
    ['forward', type !== MessageType.card || Number(module_info?.type) === CardType.group],
    ['quote', true],
    ['recall', isMe && revoke_expire_time > now],
    ['save', type !== MessageType.text && type !== MessageType.voice],
  ]
  return offered.flatMap(([action, isOffered]) => (isOffered ? action : []))
}
