import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import type { Chats } from './chats.ts'
import { type Conversation, ChatGroupType, type Membership } from './conversations.ts'

/** Who may do what in a conversation. Every call asks here first. */
export function rightsOf(
  { people, sessions }: House,
  { conversations, friends, invitations, messages }: Chats,
) {
  /** The person's place in a conversation, which he may have left: he keeps what he has seen. */
  const place = (me: Member, group_id: number): Membership =>
    conversations.membership(group_id, me.staff_account_id) ?? refuse('你不在该会话中')

  const seat = (me: Member, group_id: number): Membership => {
    const mine = place(me, group_id)
    return mine.active ? mine : refuse('你已不在该群聊中')
  }

  const group = (me: Member, group_id: number): Conversation => {
    seat(me, group_id)
    const found = conversations.get(group_id)!
    return found.group_type === ChatGroupType.pair ? refuse('群聊不存在') : found
  }

  const ownGroup = (me: Member, group_id: number): Conversation => {
    const found = group(me, group_id)
    return found.owner === me.staff_account_id ? found : refuse('仅限群主操作')
  }

  /** A group that somebody brought together; the others belong to their department. */
  const ownFreeGroup = (me: Member, group_id: number): Conversation => {
    const found = ownGroup(me, group_id)
    return found.group_type === ChatGroupType.free ? found : refuse('公司群和部门群随组织架构管理')
  }

  const mayRename = (found: Conversation, uid: number) => found.name_edit_method === 1 || found.owner === uid

  const mayTalk = (a: number, b: number) => people.sharedCompany(a, b) !== undefined || friends.are(a, b)

  /** Whether the second was a colleague of the first. */
  const hasLeft = (uid: number, peer: number) =>
    people
      .companiesOf(uid)
      .some(({ customer_id }) => people.former(customer_id).some((one) => one.staff_account_id === peer))
  /** Between two people, nothing is said to whom the person may not talk to any more. */
  function checkPeer({ staff_account_id: uid }: Member, group_id: number) {
    if (conversations.get(group_id)!.group_type !== ChatGroupType.pair) return
    const { uid: peer } = conversations.members(group_id).find((one) => one.uid !== uid)!
    if (sessions.isCancelled(peer)) refuse('对方账号已注销，无法接收消息')
    if (!mayTalk(uid, peer))
      refuse(hasLeft(uid, peer) ? '对方已离职，无法接收消息' : '对方还不是你的好友，无法发送消息')
  }

  /** Who was never in a group sees its card and may ask to join only if a member, or its QR code, led him there. */
  const introduced = (me: Member, group_id: number, code: string): Conversation => {
    const found = conversations.get(group_id)
    const uid = me.staff_account_id
    const knows =
      found?.group_type &&
      (conversations.membership(group_id, uid) ||
        found.code === code ||
        invitations.of(group_id, uid) ||
        messages.hasIntroduced(group_id, uid))
    return knows && !found.dissolved ? found : refuse('群聊不存在或已解散')
  }

  /** Everybody whom the person may talk to: his colleagues and his friends. */
  const acquaintances = (uid: number) =>
    new Set([
      ...people
        .companiesOf(uid)
        .flatMap((company) => people.colleagues(company.customer_id).map((one) => one.staff_account_id)),
      ...friends.of(uid).map((one) => one.friend_uid),
    ])

  return {
    ...{ place, seat, group, introduced, ownGroup, ownFreeGroup },
    ...{ mayRename, mayTalk, checkPeer, acquaintances },
  }
}
