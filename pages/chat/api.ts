/*
 * Sends chat requests to the service, one function for each endpoint, and keeps no state between
 * calls. Reads pass a query to httpGet; changes pass a body to httpPost or httpCreate. The
 * interfaces describe the answers for the compiler, and nothing here checks them at run time.
 * Lists of people, groups or messages travel as one string, so callers join them before the call.
 */
import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { GroupApplication } from '@/core/api/people.ts'
import type { ChatMember, ChatMessage, ChatSession, OutgoingMessage } from './types.ts'

/** Chats, groups and quick replies. */

const chat = '/index.php/desktop/mit.chat'

/**
 * storePage in cache.ts takes its page oldest first, with `page[0]` as the lower bound, so a list
 * from here has to be turned round before it is stored.
 */
interface MessagePage {
  /** Newest first. */
  list: ChatMessage[]
  /** 0 while older ones exist. */
  is_end: number
}
export interface ChatDetail {
  id: Id
  des: string
  /** 1 one-to-one, 2 group. */
  type: number
  admin_uid: Id
  /** 0: no longer a member. */
  current_member_state: number
  user_list: ChatMember[]
}
/** A group with what the signed-in person may do to it. Who isn't a member gets only the first part. */
export interface GroupSetting {
  id: Id
  group_id: Id
  name: string
  des: string
  tags: string[]
  /** 1 and 2 follow the company's departments. */
  group_type: number
  /** 1 anybody may join and invite, 2 the owner decides. */
  join_method: number
  /** 0 he may ask to join, 1 he has asked, 2 he is a member. */
  join_state: number
  users: number
  max_users: number
  user_list: ChatMember[]
  /** For its QR code; only members know it. */
  code?: string

  /**
   * From here on a field may be absent, which means not told rather than 0 or switched off.
   */
  admin_uid?: Id
  /** 1 any member may rename the group, 2 only the owner. */
  name_edit_method?: number
  group_setting_edit?: number
  group_name_edit?: number
  /**
   * Read back as `group_nickname`, the name is sent as `nickname` by setGroupNickName.
   */
  member_setting?: { group_nickname: string; not_disturb_state: number; chat_top_state: number }
}

/**
 * The list comes under `data`, where the message pages use `list`.
 */
export const sessions = () => httpGet<{ data: ChatSession[] }>(`${chat}/sessions`)
/**
 * Asks by `id`, while the message calls below ask by `group_id`. A session carries both and they
 * can differ, as 31 and 7 do in the cache test, yet both are of type Id, so the compiler doesn't
 * notice a mix-up.
 */
export const simpleSession = (query: { id: Id; open_active?: 0 | 1 }) =>
  httpGet<ChatSession>(`${chat}/simpleSession`, query)
export const mit_chat_detail = (query: { group_id: Id }) => httpGet<ChatDetail>(`${chat}/detail`, query)
export const getMessageList = (query: { page: number; group_id: Id }) =>
  httpGet<MessagePage>(`${chat}/getMessageList`, query)
/**
 * Pages like getMessageList, but from its own endpoint and with filters that may each be left out.
 */
export const getGroupMessageRecord = (query: {
  page: number
  group_id: Id
  time_limit?: string
  time_type?: Id
  keyword?: string
  type?: Id
}) => httpGet<MessagePage>(`${chat}/getGroupMessageRecord`, query)
export const sendMessage = (message: OutgoingMessage) => httpPost(`${chat}/send`, message)
export const setRead = (body: { time: Date; ids: string; group_id: Id }) => httpPost(`${chat}/setRead`, body)
export const setRevoke = (body: { id: Id }) => httpPost(`${chat}/setRevoke`, body)
export const deleteSession = (body: { id: Id }) => httpPost(`${chat}/deleteSession`, body)
export const setServiceTop = (body: { id: Id; state: number }) => httpPost(`${chat}/setServiceTop`, body)
export const setServiceRead = (body: { id: Id }) => httpPost(`${chat}/setServiceRead`, body)
/**
 * The session goes by `chat_id` here and by `id` in setServiceRead.
 */
export const setAppNoticeRead = (body: { chat_id: Id; ids: string }) =>
  httpPost(`${chat}/setAppNoticeRead`, body)
/**
 * The words arrive as one string, so the caller has to take them apart.
 */
export const getDirtyWords = () => httpGet<{ words: string }>(`${chat}/getDirtyWords`)

/**
 * The index signature lets further fields through as unknown. It also lets a misspelt field name
 * compile, which then reads as unknown instead of failing.
 */
interface Emoji {
  emoji_id: number
  emoji_url: string
  [more: string]: unknown
}
interface EmojiGroup {
  id: number
  icon: string
  name: string
  emojis: Emoji[]
  [more: string]: unknown
}
/**
 * Collected emojis come beside the groups, not as one of them. The path is written out here, so a
 * change to `chat` doesn't reach the emoji calls.
 */
export const fetchEmojiGroups = () =>
  httpGet<{ list: EmojiGroup[]; collect_emojis: Emoji[] }>('desktop/mit.chat/getEmojiGroup')
export const addEmojiCollect = (body: { emoji_url: string }) =>
  httpPost('desktop/mit.chat/addEmojiCollect', body)
/**
 * Collecting goes by address but removing by number, so the `emoji_id` has to be known first;
 * `collect_emojis` carries it.
 */
export const delEmojiCollect = (body: { emoji_id: Id }) => httpPost('desktop/mit.chat/delEmojiCollect', body)

const group = '/index.php/desktop/mit.chat_group'

export const getGroupSetting = (query: { group_id: Id }) =>
  httpGet<GroupSetting>(`${group}/getGroupSetting`, query)
export const setGroupChatTop = (body: { group_id: Id; state: number }) =>
  httpPost(`${group}/setGroupChatTop`, body)
export const setGroupNoticeStatus = (body: { group_id: Id; state: number }) =>
  httpPost(`${group}/setGroupNoticeStatus`, body)
/**
 * Same body as setGroupNoticeStatus but another endpoint, so the compiler can't tell the two
 * apart.
 */
export const setGroupChatNoticeStatus = (body: { group_id: Id; state: number }) =>
  httpPost(`${group}/setGroupChatNoticeStatus`, body)
export const setGroupName = (body: { group_id: Id; name: string }) => httpPost(`${group}/setGroupName`, body)
export const setGroupNickName = (body: { group_id: Id; nickname: string }) =>
  httpPost(`${group}/setGroupNickName`, body)
/**
 * `method` takes the values of `join_method` in GroupSetting, 1 or 2; the type number doesn't
 * enforce that.
 */
export const setGroupJoinMethod = (body: { group_id: Id; method: number }) =>
  httpPost(`${group}/setGroupJoinMethod`, body)
/**
 * `method` here follows `name_edit_method`: 1 any member, 2 only the owner.
 */
export const setGroupNameEditMethod = (body: { group_id: Id; method: number }) =>
  httpPost(`${group}/setGroupNameEditMethod`, body)
/**
 * Takes no page and its answer names no last one, unlike the applications below.
 */
export const getGroupMemberList = (query: {
  group_id: Id
  keyword?: string
  admin_uid?: Id
  is_show_admin?: number
}) => httpGet<{ list: ChatMember[] }>(`${group}/getGroupMemberList`, query)
/** An invitation names people and companies; `type` 2 with the own account applies to join. */
export const addGroupMember = (body: {
  group_id: Id
  uids: string
  customer_uids?: string
  customer_id?: Id
  /**
   * The literal type admits no other value; a plain invitation leaves it out.
   */
  type?: 2
}) => httpCreate(`${group}/addGroupMember`, body)
export const deleteGroupMember = (body: { group_id: Id; uids: string }) =>
  httpPost(`${group}/deleteGroupMember`, body)
export const editGroupAdmin = (body: { group_id: Id; admin_uid: Id }) =>
  httpPost(`${group}/editGroupAdmin`, body)
export const dissolve = (body: { group_id: Id }) => httpPost(`${group}/dissolve`, body)
/**
 * Takes the same body as dissolve, so passing the wrong one of the two compiles.
 */
export const quit = (body: { group_id: Id }) => httpPost(`${group}/quit`, body)
/**
 * Despite `get` in its name this is a change, not a read: it calls `create` through httpCreate.
 * `uids` and `depart_ids` are both required, so with nobody or no department chosen an empty
 * string has to be passed.
 */
export const getCreate = (body: {
  name: string
  join_method: number
  top_status: number
  uids: string
  depart_ids: string
}) => httpCreate<ChatSession>(`${group}/create`, body)
export const sendGroupCard = (body: { group_id: Id; to_uids: string; to_group_ids: string }) =>
  httpCreate(`${group}/sendGroupCard`, body)
/**
 * The end of this list is told by `last_page`, not by `is_end` as with messages.
 */
export const apply_flows_group = (query: { group_id: Id; page: number; keyword?: string }) =>
  httpGet<{ data: GroupApplication[]; last_page: number }>(`${group}/apply_flows`, query)

/**
 * One shape for the three calls below, which differ in their endpoint alone.
 */
type Wishes = { list: string[] }
export const getAnniversaryWishes = (query: { message_id: Id }) =>
  httpGet<Wishes>(`${group}/getAnniversaryWishes`, query)
export const getOnboardingWishes = (query: { message_id: Id }) =>
  httpGet<Wishes>(`${group}/getOnboardingWishes`, query)
export const getBirthdayBlessingWords = (query: { message_id: Id }) =>
  httpGet<Wishes>(`${group}/getBirthdayBlessingWords`, query)

const phrases = '/index.php/desktop/mit.chat_reply_word'

export const reply_word_list = () => httpGet<{ list: { id: Id; content: string }[] }>(`${phrases}/list`)
export const reply_word_add = (body: { content: string }) => httpCreate(`${phrases}/add`, body)
/**
 * Takes the `id` from reply_word_list; reply_word_add has none to send.
 */
export const reply_word_save = (body: { content: string; id: Id }) => httpPost(`${phrases}/save`, body)
export const reply_word_delete = (body: { id: Id }) => httpPost(`${phrases}/delete`, body)
