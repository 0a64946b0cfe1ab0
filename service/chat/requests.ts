/*
 * Lists friend requests and requests to join groups, and carries out what is decided on them.
 * Friend requests live in `friends` and keep a status; group requests live in `invitations` and
 * are dropped once decided. Accepting a friend goes through `befriend`, whether by an explicit
 * answer or because both people asked each other. The badge adds up what waits in the two places.
 */
import { type Member, refuse, say } from '../frame.ts'
import { paged, pageSize } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { num, orText, pageNumber } from '../input.ts'
import type { Chats } from './chats.ts'
import type { FriendRequest } from './friends.ts'
import { MessageType } from './messages.ts'
import { requestText } from './wording.ts'

/** Who would like to be a friend, or to come into a group, and what is decided. */
export function contactRequests({ service, people, badges }: House, chats: Chats) {
  const { conversations, friends, invitations } = chats
  // The account is taken to exist, so pass only the caller's own id or one from a stored request.
  // An id sent by a client is checked first, as in `add_friend`.
  const find = (uid: number) => people.account(uid)!

  badges.add(
    'book_num',
    ({ staff_account_id: uid }) => friends.waiting(uid) + invitations.waitingFor(uid).length,
  )

  const ofFriends = service.get(
    'desktop/mit.chat_user/friend_add_flows',
    { page: pageNumber, limit: pageSize(20) },
    (me, { page, limit }) => {
      const mine = me.staff_account_id
      // This pager comes from `ground/pages.ts` and takes an object, unlike `paged` in the chat
      // folder. `rest` is what it returns besides the rows.
      const { data, ...rest } = paged(friends.requests(mine), { page, page_size: limit })
      return {
        ...rest,
        data: data.map(({ request_id, from_uid, to_uid, status, message, time }) => {
          // The row shows the other side. If 42 asked 1, then 42 sees person 1 with `type` 1
          // (sent), and 1 sees person 42 with `type` 2 (received).
          const other = find(from_uid === mine ? to_uid : from_uid)
          return {
            id: request_id,
            type: from_uid === mine ? 1 : 2,
            status,
            uid: other.staff_account_id,
            real_name: other.real_name,
            avatar: other.avatar,
            des: message,
            create_time: chats.when(time),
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
      if (!people.account(friend_uid)) refuse('用户不存在')
      if (friend_uid === mine) refuse('不能添加自己为好友')
      if (friends.are(mine, friend_uid)) refuse('你们已经是好友了')
      // Both want it, so nobody has to wait.
      const theirs = friends.pending(friend_uid, mine)
      // The other one's open request is accepted instead of storing a second one in the opposite
      // direction. He is the sender, so he comes first in `decided`, as in `decideFriend`.
      if (theirs) {
        befriend(theirs)
        chats.decided(friend_uid, mine)
        return say('添加成功，你们已成为好友')
      }
      const { real_name, avatar } = find(mine)
      // A message over 200 UTF-16 units is shortened for storage, not refused.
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

  // Closes the request, makes the two friends and opens their conversation with a tip. The tip
  // carries the uid of the one who accepted; being of type 0, it is left out of the unread counts
  // in `messages.ts`.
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
    // From here on `checkPeer` in `rights.ts` refuses messages between the two, unless they share
    // a company.
    friends.part(mine, friend_uid)
    chats.decided(mine, friend_uid)
    return say('好友已删除')
  })

  // Requests to come into the person's groups.

  const intoGroups = service.get(
    'desktop/mit.chat_user/apply_flows',
    { page: pageNumber, limit: pageSize(20) },
    (me, { page, limit }) =>
      paged(
        invitations
          .waitingFor(me.staff_account_id)
          .map(({ invitation_id, uid, from_uid, name, group_id, time }) => {
            const { real_name, avatar } = find(uid)
            // Empty when the person asked for himself; otherwise the name of whoever wants to
            // bring him in.
            const by = from_uid === uid ? '' : find(from_uid).real_name
            return {
              id: invitation_id,
              uid,
              group_id,
              name: real_name,
              real_name,
              avatar,
              des: requestText(name, [real_name], by),
              create_time: chats.when(time),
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
      // Also narrows `state` to 1 or 2 for the two functions below.
      if (state !== 1 && state !== 2) refuse('请选择同意或拒绝')
      if (type === 1) decideFriend(me, id, state)
      else decideInvitation(me, id, state)
    },
  )

  function decideFriend(me: Member, id: number, state: 1 | 2) {
    const request = friends.request(id)
    // Only the one who was asked may decide. An unknown id gets the same answer as somebody else's
    // request.
    if (request?.to_uid !== me.staff_account_id) refuse('申请不存在')
    // Any status but 0 is a decision already made; without this check a second answer could
    // befriend the two again or overturn the first.
    if (request.status) refuse('该申请已处理')
    if (state === 1) befriend(request)
    else friends.decide(id, 2)
    chats.decided(request.from_uid, request.to_uid)
  }

  function decideInvitation(me: Member, id: number, state: 1 | 2) {
    // A decided invitation is dropped at the end of this function, so one that can't be found
    // counts as dealt with.
    const invitation = invitations.get(id) ?? refuse('该申请已处理')
    const { group_id, uid, from_uid } = invitation
    const { owner, dissolved } = conversations.get(group_id)!
    if (dissolved) refuse('群聊不存在或已解散')
    if (owner !== me.staff_account_id) refuse('仅限群主操作')
    if (state === 1) chats.admit(group_id, [uid], from_uid)
    // Dropped after a refusal as well as after an admission, so it doesn't go on waiting for the
    // owner.
    chats.dropInvitations(group_id, [uid])
  }

  return { ofFriends, intoGroups }
}
