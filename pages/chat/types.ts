import type { Id } from '@bridge'
import type { ChatMember } from '@/core/api/people.ts'

export type { ChatMember }

/** The records that chat passes around, under their names on the wire. */

export const SessionType = { notice: 0, single: 1, group: 2 } as const

export const MessageType = {
  tip: 0,
  text: 1,
  image: 2,
  file: 3,
  voice: 4,
  video: 5,
  card: 6,
  systemTip: 99,
} as const

/** What stands for a message whose content is no text. */
export const MESSAGE_TYPE_LABELS: Readonly<Record<number, string>> = {
  1: '[文本]',
  2: '[图片]',
  3: '[文件]',
  4: '[音频]',
  5: '[视频]',
  6: '[组件]',
}

/** One entry of the session list: a chat, or a notification session (type 0). */
export interface ChatSession {
  /** The chat's id, or the notification session's. */
  id: Id
  /** The conversation that all members share. */
  group_id: Id
  type: number
  notice_type?: number
  /** The other person of a one-to-one chat. */
  uid?: Id
  name: string
  real_name?: string
  avatar?: string
  cover?: string
  /** Text of the last message, and what is shown without one. */
  des?: string
  last_notice_msg?: string
  /** Who has written it, in a group. */
  last_writer?: string
  /** Unix seconds. */
  time: number
  notices: number
  /** The message, or notice, up to which the unread ones are counted. */
  counted_to?: number
  /** 1 notifications on, 0 muted. */
  notice_status: number
  notice_call_num?: number
  top_status: number
  tags?: string[]
  members?: ChatMember[]
  online_state?: number
  online_state_info?: Record<string, unknown>
  customer_id?: number | null
  /** 1 and 2 follow the company's departments. */
  group_type?: number
  /** 1: the group was dissolved. */
  group_is_delete?: number

  /** From the conversation's details, once it was opened. */
  user_list?: ChatMember[]
  /** 0: no longer a member. */
  current_member_state?: number
  desp?: string
  /** 1 one-to-one, 2 group. */
  isGroup?: number
  admin_uid?: Id

  /** What was typed and not sent: its summary for the list, and the content itself. */
  draft?: string
  old_content?: InputContent
  pending_quote?: ChatMessage | null
}

export interface FileInfo {
  name?: string
  path?: string
  /** Lower case, without the dot. */
  ext?: string
  /** Bytes; seconds for a voice message. */
  size?: number
  /** The copy in the own file cache. Only this client sets it, never a sender. */
  local_file_info?: string
}

export interface QuoteInfo {
  id?: Id
  /** Missing: nothing is quoted. */
  type?: number
  uid?: Id
  real_name?: string
  content?: string
  file_name?: string
  file_path?: string
  file_ext?: string
  file_size?: number
  path?: string
  size?: number
  local_file_info?: string
}

export const CardType = { birthday: 1, welcome: 2, anniversary: 3, group: 4 } as const

/** The card of a type 6 message. */
export interface ModuleInfo {
  id: Id
  type: number
  title?: string
  des?: string
  cover?: string
  ext_param?: Record<string, unknown>
}

export interface ChatMessage {
  /** Missing until the service has the message. */
  id?: Id
  group_id: Id
  uid: Id
  type: number
  content: string
  /** Unix seconds; missing until the service has the message. */
  time?: number
  name?: string
  real_name?: string
  avatar?: string
  file_info?: FileInfo
  quote_id?: Id
  quote_info?: QuoteInfo
  /** Mentioned people, joined by commas; 0 stands for everybody. */
  call_uids?: string
  /** Own messages: 0 not yet read by the others. */
  read_status?: number
  is_emoji?: boolean
  emoji_id?: Id
  module_info?: ModuleInfo
  members?: ChatMember[]
  video_height?: number | ''
  /** Until when the sender may recall it, in Unix seconds. */
  revoke_expire_time?: number
  is_expired?: boolean
  /** Of own messages: `<group_id>_<milliseconds>`. */
  request_id?: string

  /** The rest is this client's own. */
  isMe: boolean
  send_status: MessageSendStatus
  send_status_msg?: string
  /** Sending, but the service can't be reached: it goes out by itself later. */
  waiting?: boolean
  /** This machine has no room to keep what waits beyond the life of the page. */
  unkept?: boolean
  /** Object URL of the picture that was sent from here; spares loading it again. */
  preview?: string
  /** Where a tip stands among the ids of its second; its own id doesn't tell. */
  rank?: number
  /** A recalled message that has become a tip. */
  itemType?: number
  revoke_content?: string
  /** Whom it called. */
  revoke_call_uids?: string
  /** Until when it may be written anew, in Unix seconds. */
  revoke_exit_expire_time?: number
}

/** 0 sent or received, 1 on its way, 2 refused. */
export const MessageSendStatus = { SUCCESS: 0, SENDING: 1, FAILED: 2 } as const
export type MessageSendStatus = (typeof MessageSendStatus)[keyof typeof MessageSendStatus]

/** A file in the input; stickers carry their number. */
export type InputFile = File & { emoji_id?: Id; path?: string }

/** One piece of what stands in the input, in its order. */
export type InputSegment =
  | { type: 'text'; content: string }
  | { type: 'At'; content: string; id: Id }
  | { type: 'file'; content: InputFile }

export interface InputContent {
  text: string
  segments: InputSegment[]
  /** The mentioned people, joined by commas. */
  mergedIds: string
}

/** One message that the input hands over. */
export type InputSendItem =
  { type: 'text'; content: string; mergedIds: string } | { type: 'file'; content: InputFile }

/** What is posted to the service. */
export interface OutgoingMessage {
  group_id: Id
  content: string
  call_uids: string
  /** JSON text of an attachment. */
  file_info: string | Record<string, never>
  quote_id?: Id
  quote_info?: QuoteInfo
  isMe: true
  video_height: ''
  module_data: []
  read_status: 0
  type: number
  uid?: Id
  request_id: string
  emoji_id?: Id
}

/** Ids come as numbers and as text; a missing one equals nothing. */
export const sameId = (a: Id | null | undefined, b: Id | null | undefined) =>
  a != null && b != null && a !== '' && String(a) === String(b)

/** Chats and notification sessions count separately, so the kind belongs to the key. */
export type SessionKey = `chat:${Id}` | `notice:${Id}`
export const isNotice = (session: Pick<ChatSession, 'type'>) => Number(session.type) === SessionType.notice
export const sessionKey = (session: Pick<ChatSession, 'id' | 'type'>): SessionKey =>
  `${isNotice(session) ? 'notice' : 'chat'}:${session.id}`
export const sameSession = (
  a: Pick<ChatSession, 'id' | 'type'> | null | undefined,
  b: Pick<ChatSession, 'id' | 'type'> | null | undefined,
) => !!a && !!b && sessionKey(a) === sessionKey(b)

/** Who has left a conversation may read it, but not write. */
export const mayWrite = ({ current_member_state }: Pick<ChatSession, 'current_member_state'>) =>
  Number(current_member_state ?? 1) === 1

/** Stays the same while a message travels to the service and back. */
export const messageKey = (message: ChatMessage) => message.request_id || String(message.id)
