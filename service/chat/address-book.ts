/*
 * Registers the requests by which a member looks up other people and pages through his own friends
 * and groups, and returns most of them to the caller by name. The handlers take the reader from
 * `me`, so the lists and counts are his own, and look up a given uid through find(), which refuses
 * an unknown one. Both the friend list and the request for a colleague's conversation go through
 * conversations.pair(), so these reads may insert a conversation that didn't exist.
 */
import { refuse } from '../frame.ts'
import { paging } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { num, orText, pageNumber, text } from '../input.ts'
import type { Account } from '../people/directory.ts'
import { onlineState } from '../people/online.ts'
import type { Chats } from './chats.ts'
import { rightsOf } from './rights.ts'

/** Finding people, and the lists of friends and groups. */
export function addressBook(house: House, chats: Chats) {
  const { service, people, sessions } = house
  const { conversations, friends, invitations } = chats
  const { mayTalk } = rightsOf(house, chats)

  const companies = (uid: number) => people.companiesOf(uid).map((one) => one.customer_name)
  // The companies come from the same uid, so staffOf() is taken to find a record in each. Empty
  // posts are dropped to avoid stray separators, so the list can be shorter than that of the
  // companies and doesn't match it by position.
  const posts = (uid: number) =>
    people
      .companiesOf(uid)
      .map((one) => people.staffOf(uid, one.customer_id)!.post_name)
      .filter(Boolean)
  const find = (uid: number): Account => people.account(uid) ?? refuse('用户不存在')

  const found = service.get('desktop/mit.chat_user/search_account', { keyword: text }, (_, { keyword }) => {
    const account = people.findAccount(keyword.trim())
    // A cancelled account gets the same answer as an unknown keyword.
    if (!account || sessions.isCancelled(account.staff_account_id)) refuse('未搜索到该用户')
    const uid = account.staff_account_id
    return {
      uid,
      name: account.real_name,
      avatar: account.avatar,
      customer_name: companies(uid).join('、'),
      post_name: posts(uid).join('、'),
    }
  })

  const user = service.get('desktop/mit.chat_user/get_user_info', { uid: num }, (me, { uid }) => {
    const { real_name, avatar, chat_no, mobile, online_state } = find(uid)
    const own = uid === me.staff_account_id
    // For oneself this stays undefined, so is_colleague is 0 and the number comes from the
    // account. A colleague's number comes from his staff record in the shared company, even if he
    // is a friend as well.
    const shared = own ? undefined : people.sharedCompany(me.staff_account_id, uid)
    const is_friend = Number(friends.are(me.staff_account_id, uid))
    return {
      uid,
      staff_account_id: uid,
      real_name,
      name: real_name,
      avatar,
      chat_no,
      // Strangers get no number that they could call.
      mobile: shared
        ? people.staffOf(uid, shared.customer_id)!.mobile
        : own || is_friend
          ? mobile
          : mobile.replace(/^(\d{3})\d{4}/, '$1****'),
      customer_names: companies(uid).join('、'),
      post_names: posts(uid).join('、'),
      is_friend,
      is_colleague: Number(shared !== undefined),
      online_state,
      online_state_info: onlineState(online_state),
    }
  })

  service.get('desktop/mit.chat_user/get_colleague_group_id', { uid: num }, (me, { uid }) => {
    const mine = me.staff_account_id
    find(uid)
    // This comes before pair(): with oneself the conversation would have a single member, and
    // peer() would find nobody.
    if (uid === mine) refuse('不能和自己聊天')
    if (!mayTalk(mine, uid)) refuse('对方不是你的同事或好友')
    const group_id = conversations.pair(mine, uid)
    return { group_id, chat_id: conversations.membership(group_id, mine)!.chat_id }
  })

  const friendList = service.get(
    'desktop/mit.chat_books/getFriendList',
    { page: pageNumber, limit: paging.limit },
    (me, { page, limit }) => {
      const mine = me.staff_account_id
      const all = friends.of(mine)
      // A limit of 0 means the whole list, whatever the page; page 2 with a limit of 20 takes
      // entries 20 to 39, counted from 0.
      const shown = limit ? all.slice((page - 1) * limit, page * limit) : all
      const list = shown.map(({ friend_uid: uid, since }) => {
        const account = find(uid)
        // Only friends on the shown page get a conversation here if they have none; pair() adds
        // both people, so the membership below exists.
        const group_id = conversations.pair(mine, uid)
        return {
          uid,
          group_id,
          my_chat_id: conversations.membership(group_id, mine)!.chat_id,
          real_name: account.real_name,
          name: account.real_name,
          avatar: account.avatar,
          des: chats.workOf(uid, me),
          create_time: chats.when(since),
        }
      })
      return { list, total: all.length }
    },
  )

  const groupList = service.get(
    'desktop/mit.chat_books/getGroupList',
    { page: pageNumber, limit: paging.limit, type: orText() },
    (me, { page, limit, type }) => {
      const uid = me.staff_account_id
      // Any other type, the empty one included, lists owned and joined groups together.
      const which = type === 'make' || type === 'join' ? type : ''
      // SQLite reads a negative LIMIT as no limit; the offset is then 0, as with friends.
      const size = limit || -1
      const list = conversations.groupsOf(uid, which, size, limit ? (page - 1) * limit : 0).map((group) => ({
        id: group.group_id,
        group_id: group.group_id,
        my_chat_id: conversations.membership(group.group_id, uid)!.chat_id,
        name: group.name,
        group_type: group.group_type,
        users: conversations.size(group.group_id),
        members: chats.faces(conversations.members(group.group_id, 9)),
      }))
      return { list, total: conversations.countGroups(uid, which) }
    },
  )

  // The key `wai_deal_apply_num` is part of the answer as spelled, and the test compares the whole
  // object, so renaming it breaks both.
  const friendCounts = service.get('desktop/mit.chat_user/get_friend_stats', {}, (me) => ({
    friend_num: friends.of(me.staff_account_id).length,
    wai_deal_apply_num: friends.waiting(me.staff_account_id),
  }))
  // Ownership divides the two counts: a group counts as made by whoever owns it now, so handing it
  // over moves it from one count to the other.
  const groupCounts = service.get('desktop/mit.chat_user/get_group_stats', {}, (me) => ({
    my_create_num: conversations.countGroups(me.staff_account_id, 'make'),
    my_join_num: conversations.countGroups(me.staff_account_id, 'join'),
    wait_deal_num: invitations.waitingFor(me.staff_account_id).length,
  }))

  return { found, user, friendList, groupList, friendCounts, groupCounts }
}
