import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '../http.ts'

export * from './account.ts'

/** Accounts, friends and requests to the signed-in person. */

const people = '/index.php/desktop/mit.chat_user'
const books = '/index.php/desktop/mit.chat_books'

/** A person as his card shows him. */
export interface UserInfo {
  uid: Id
  avatar: string
  real_name: string
  name: string
  customer_names: string
  post_names: string
  chat_no: string
  mobile: string
  is_friend: number
  is_colleague: number
  online_state_info?: { name: string }
}
export interface FriendEntry {
  uid: Id
  /** The conversation with him. */
  group_id: Id
  my_chat_id: Id
  real_name: string
  des: string
  avatar: string
  create_time: string
}
/** `type` 1 sent, 2 received; `status` 0 waiting, 1 accepted, 2 refused. */
export interface FriendRequest {
  id: Id
  type: number
  status: number
  real_name: string
  des: string
  create_time: string
  avatar: string
}
/** A member of a group or chat. */
export interface ChatMember {
  uid: Id
  name?: string
  real_name?: string
  nickname?: string
  group_nickname?: string
  avatar?: string
  /** 1 for the owner. */
  admin?: number
}
/** Somebody who would like to come into a group. */
export interface GroupApplication {
  id: Id
  name: string
  /** Who brings him; only a group's own list tells. */
  from_user?: string
  des: string
  avatar: string
  [more: string]: unknown
}
/** A group of the person's own list. */
export interface GroupListEntry {
  id: Id
  my_chat_id: Id
  name: string
  users: number
  members: ChatMember[]
}
/** How many there are, and how many requests wait for the person. */
export interface FriendStats {
  friend_num: number
  wai_deal_apply_num: number
}
export interface GroupStats {
  my_create_num: number
  my_join_num: number
  wait_deal_num: number
}

export const search_account = (query: { keyword: string }) =>
  httpGet<{ name: string; uid: Id; avatar?: string; customer_name: string; post_name: string }>(
    `${people}/search_account`,
    query,
  )
export const get_user_info = (query: { uid: Id; customer_id?: Id }) =>
  httpGet<UserInfo>(`${people}/get_user_info`, query)
export const get_colleague_group_id = (query: { uid: Id }) =>
  httpGet<{ group_id: Id; chat_id?: Id }>(`${people}/get_colleague_group_id`, query)
export const add_friend = (body: { friend_uid: Id; apply_msg: string }) =>
  httpCreate(`${people}/add_friend`, body)
export const del_friend = (body: { friend_uid: Id }) => httpPost(`${people}/del_friend`, body)
export const getFriendList = (query: { page: number; limit: number; model?: string; type?: string }) =>
  httpGet<{ list: FriendEntry[] }>(`${books}/getFriendList`, query)
/** The groups that the person made ("make"), joined ("join"), or both (""). */
export const get_group = (query: { page: number; limit: number; has_more?: boolean; type: string }) =>
  httpGet<{ list: GroupListEntry[] }>(`${books}/getGroupList`, query)
export const getFriendRequest = (query: { page: number; limit: number; model?: string; type?: string }) =>
  httpGet<{ data: FriendRequest[]; total: number }>(`${people}/friend_add_flows`, query)
/** `state` 1 accepts, 2 refuses. */
export const friendApply = (body: { id: Id; state: 1 | 2; type: 1 }) => httpPost(`${people}/deal_apply`, body)
export const deal_friend_apply = (body: { id: Id; state: 1 | 2; type: 2 }) =>
  httpPost(`${people}/deal_apply`, body)
export const get_friend_stats = () => httpGet<FriendStats>('/desktop/mit.chat_user/get_friend_stats')
export const get_group_stats = () => httpGet<GroupStats>('/desktop/mit.chat_user/get_group_stats')
export const get_group_apply_flows = (query: { page: number; limit: number; type: 2 }) =>
  httpGet<{ data: GroupApplication[]; total: number }>('/desktop/mit.chat_user/apply_flows', query)
