import { type Member, refuse, say } from '../frame.ts'
import { paged, pageSize, paging } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { num, orText, pageNumber, text } from '../input.ts'
import type { Account } from '../people/directory.ts'
import { isMobile } from '../people/profile.ts'
import { onlineState } from '../people/online.ts'
import type { Chats } from './chats.ts'
import type { FriendRequest } from './friends.ts'
import { MessageType } from './messages.ts'
import { rightsOf } from './rights.ts'
import { requestText } from './wording.ts'

/** Finding people, befriending them, and the lists of friends, groups and requests. */
export function addressBook(house: House, chats: Chats) {
  const { service, people, badges } = house
  const { conversations, friends, invitations } = chats
  const { mayTalk } = rightsOf(house, chats)

  badges.add(
    'book_num',
    ({ staff_account_id: uid }) => friends.waiting(uid) + invitations.waitingFor(uid).length,
  )

  const companies = (uid: number) => people.companiesOf(uid).map((one) => one.customer_name)
  const posts = (uid: number) =>
    people
      .companiesOf(uid)
      .map((one) => people.staffOf(uid, one.customer_id)!.post_name)
      .filter(Boolean)
  const work = ({ staff_account_id, customer_id }: Account) =>
    [people.company(customer_id)?.customer_name, people.staffOf(staff_account_id, customer_id)?.post_name]
      .filter(Boolean)
      .join(' · ')
  const find = (uid: number): Account => people.account(uid) ?? refuse('用户不存在')
  const when = (seconds: number) => service.clock.stamp(seconds * 1000).slice(0, 16)

  const found = service.get('desktop/mit.chat_user/search_account', { keyword: text }, (_, { keyword }) => {
    const account = people.findAccount(keyword.trim())
    // A cancelled account has no number any more.
    if (!account || !isMobile(account.mobile)) refuse('未搜索到该用户')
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
      const shown = limit ? all.slice((page - 1) * limit, page * limit) : all
      const list = shown.map(({ friend_uid: uid, since }) => {
        const account = find(uid)
        const group_id = conversations.pair(mine, uid)
        return {
          uid,
          group_id,
          my_chat_id: conversations.membership(group_id, mine)!.chat_id,
          real_name: account.real_name,
          name: account.real_name,
          avatar: account.avatar,
          des: work(account),
          create_time: when(since),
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
      const which = type === 'make' || type === 'join' ? type : ''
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

  const friendCounts = service.get('desktop/mit.chat_user/get_friend_stats', {}, (me) => ({
    friend_num: friends.of(me.staff_account_id).length,
    wai_deal_apply_num: friends.waiting(me.staff_account_id),
  }))
  const groupCounts = service.get('desktop/mit.chat_user/get_group_stats', {}, (me) => ({
    my_create_num: conversations.countGroups(me.staff_account_id, 'make'),
    my_join_num: conversations.countGroups(me.staff_account_id, 'join'),
    wait_deal_num: invitations.waitingFor(me.staff_account_id).length,
  }))

  // Friend requests.

  const requests = service.get(
    'desktop/mit.chat_user/friend_add_flows',
    { page: pageNumber, limit: pageSize(20) },
    (me, { page, limit }) => {
      const mine = me.staff_account_id
      const { data, ...rest } = paged(friends.requests(mine), { page, page_size: limit })
      return {
        ...rest,
        data: data.map(({ request_id, from_uid, to_uid, status, message, time }) => {
          const other = find(from_uid === mine ? to_uid : from_uid)
          return {
            id: request_id,
            type: from_uid === mine ? 1 : 2,
            status,
            uid: other.staff_account_id,
            real_name: other.real_name,
            avatar: other.avatar,
            des: message,
            create_time: when(time),
          }
        }),
      }
    },
  )

  service.post(
    'desktop/mit.chat_user/add_friend',
    { friend_uid: num, apply_msg: orText() },
    (me, { friend_uid, apply_msg }) => {
      const mine = me.staff_account_id
      find(friend_uid)
      if (friend_uid === mine) refuse('不能添加自己为好友')
      if (friends.are(mine, friend_uid)) refuse('你们已经是好友了')
      // Both want it, so nobody has to wait.
      const theirs = friends.pending(friend_uid, mine)
      if (theirs) {
        befriend(theirs)
        chats.decided(friend_uid, mine)
        return say('添加成功，你们已成为好友')
      }
      const { real_name, avatar } = find(mine)
      friends.ask(mine, friend_uid, apply_msg.slice(0, 200))
      service.push(friend_uid, {
        action: 'add_friend_apply',
        apply_info: {
          uid: mine,
          real_name,
          name: real_name,
          avatar,
          content: apply_msg,
          time: service.clock.seconds(),
        },
      })
      return say('申请已发送')
    },
  )

  function befriend({ request_id, from_uid, to_uid }: FriendRequest) {
    friends.decide(request_id, 1)
    friends.join(from_uid, to_uid)
    const group_id = conversations.pair(from_uid, to_uid)
    chats.post(group_id, {
      uid: to_uid,
      type: MessageType.tip,
      content: '你们已成为好友，现在可以开始聊天了',
    })
  }

  service.post('desktop/mit.chat_user/del_friend', { friend_uid: num }, (me, { friend_uid }) => {
    const mine = me.staff_account_id
    if (!friends.are(mine, friend_uid)) refuse('对方不是你的好友')
    friends.part(mine, friend_uid)
    chats.decided(mine, friend_uid)
    return say('好友已删除')
  })

  // Requests to come into the person's groups.

  const waiting = service.get(
    'desktop/mit.chat_user/apply_flows',
    { page: pageNumber, limit: pageSize(20) },
    (me, { page, limit }) =>
      paged(
        invitations
          .waitingFor(me.staff_account_id)
          .map(({ invitation_id, uid, from_uid, name, group_id, time }) => {
            const { real_name, avatar } = find(uid)
            const by = from_uid === uid ? '' : find(from_uid).real_name
            return {
              id: invitation_id,
              uid,
              group_id,
              name: real_name,
              real_name,
              avatar,
              des: requestText(name, [real_name], by),
              create_time: when(time),
            }
          }),
        { page, page_size: limit },
      ),
  )

  /** `type` 1 decides on a friend request, 2 on a request to come into a group; `state` 1 accepts. */
  service.post(
    'desktop/mit.chat_user/deal_apply',
    { type: num, id: num, state: num },
    (me, { type, id, state }) => {
      if (state !== 1 && state !== 2) refuse('请选择同意或拒绝')
      if (type === 1) decideFriend(me, id, state)
      else decideInvitation(me, id, state)
    },
  )

  function decideFriend(me: Member, id: number, state: 1 | 2) {
    const request = friends.request(id)
    if (request?.to_uid !== me.staff_account_id) refuse('申请不存在')
    if (request.status) refuse('该申请已处理')
    if (state === 1) befriend(request)
    else friends.decide(id, 2)
    chats.decided(request.from_uid, request.to_uid)
  }

  function decideInvitation(me: Member, id: number, state: 1 | 2) {
    const invitation = invitations.get(id) ?? refuse('该申请已处理')
    const { group_id, uid, from_uid } = invitation
    const { owner, dissolved } = conversations.get(group_id)!
    if (dissolved) refuse('群聊不存在或已解散')
    if (owner !== me.staff_account_id) refuse('仅限群主操作')
    if (state === 1) chats.admit(group_id, [uid], from_uid)
    chats.dropInvitations(group_id, [uid])
  }

  return { found, user, friendList, groupList, friendCounts, groupCounts, requests, waiting }
}
