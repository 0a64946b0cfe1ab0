/*
 * Handles who enters and leaves a group, who owns it, and how its card is shared. join_method
 * decides between two paths for newcomers: chats.admit takes them in at once, or askOwner stores
 * an invitation and notifies the owner, who can list the waiting ones through apply_flows. People
 * go out through chats.dismiss, and whether the chat line is written before or after it decides
 * who is still there to read it. Nothing is kept here between requests; the stored state lies in
 * conversations and invitations.
 */
import { refuse, say } from '../frame.ts'
import { paged } from '../ground/pages.ts'
import { personName } from '../ground/person-name.ts'
import type { House } from '../house.ts'
import { ids, num, orNum, orText, pageNumber } from '../input.ts'
import type { Chats } from './chats.ts'
import { type Conversation, ChatGroupType, type Membership } from './conversations.ts'
import { CardType, MessageType } from './messages.ts'
import { rightsOf } from './rights.ts'
import { requestText } from './wording.ts'

/** Who comes into a group, who goes, and who owns it. */
export function members(house: House, chats: Chats) {
  const { service, people } = house
  const { conversations, invitations } = chats
  const {
    seat,
    checkPeer,
    group: groupOf,
    introduced,
    ownGroup,
    ownFreeGroup,
    acquaintances,
  } = rightsOf(house, chats)

  /** The owner hears that somebody waits. */
  const askOwner = (group: Conversation, uids: number[], from_uid: number) => {
    // A pair of group and uid is stored once. Asking again leaves the first row with its from_uid
    // and time, though the owner is still notified again.
    for (const uid of uids) invitations.add(group.group_id, uid, from_uid)
    const nameOf = (uid: number) => people.account(uid)!.real_name
    // Empty when the person asks for himself: uids [7] from 7 gives '', while uids [8] from 7
    // gives the name of 7.
    const by = uids.includes(from_uid) ? '' : nameOf(from_uid)
    service.push(group.owner, {
      action: 'chat_group_apply',
      group_id: group.group_id,
      apply_info: { des: requestText(group.name, uids.map(nameOf), by) },
    })
  }

  service.post(
    'desktop/mit.chat_group/addGroupMember',
    { group_id: num, uids: ids, type: orNum(1), code: orText() },
    (me, { group_id, uids, type, code }) => {
      const group = introduced(me, group_id, code)
      const uid = me.staff_account_id

      // Type 2 is somebody asking to come in himself; any other value, and the default 1, invites
      // others further down.
      if (type === 2) {
        // Asked with the staff id by some screens, with the account by others; either way for himself.
        if (uids.some((one) => one !== uid && one !== me.staff_id)) refuse('只能为自己申请加入群聊')
        if (conversations.membership(group_id, uid)?.active) refuse('你已在该群聊中')
        if (group.group_type !== ChatGroupType.free) refuse('该群仅限内部成员加入')
        // Method 2 leaves the request waiting and returns before admit, so he is not a member yet.
        if (group.join_method === 2) {
          askOwner(group, [uid], uid)
          return say('申请已提交，等待群主审核')
        }
        chats.admit(group_id, [uid], uid)
        return say('已加入群聊')
      }

      seat(me, group_id)
      const owner = group.owner === uid
      // In a free group members may invite as well; in the other kinds that is left to the owner.
      if (group.group_type !== ChatGroupType.free && !owner) refuse('仅限群主邀请成员')
      const theirs = acquaintances(uid)
      if (!uids.length || uids.some((one) => !theirs.has(one))) refuse('只能邀请同事或好友')
      // People already inside are skipped rather than refused: inviting 5 and 6 while 5 is a
      // member goes on with 6 alone. The request fails when nobody is left.
      const fresh = uids.filter((one) => !conversations.membership(group_id, one)?.active)
      if (!fresh.length) refuse('所选成员已在群聊中')
      // The owner's own invitations skip the approval, since he is the one who would give it.
      if (group.join_method === 2 && !owner) {
        askOwner(group, fresh, uid)
        return say('邀请已提交，等待群主审核')
      }
      chats.admit(group_id, fresh, uid)
      return say('邀请成功')
    },
  )

  service.post(
    'desktop/mit.chat_group/deleteGroupMember',
    { group_id: num, uids: ids },
    (me, { group_id, uids }) => {
      const { owner } = ownGroup(me, group_id)
      // Unknown uids, people who have already left and the owner himself drop out silently, so the
      // owner can't remove himself this way.
      const leaving = uids
        .map((uid) => conversations.membership(group_id, uid))
        .filter((one): one is Membership => one?.active === 1 && one.uid !== owner)
      if (!leaving.length) refuse('请选择要移除的群成员')
      // One member who came with his department stops the whole removal, including those who were
      // invited.
      if (leaving.some((one) => !one.invited)) refuse('部门内的成员随组织架构变动，不能移除')
      const names = chats.faces(leaving).map((one) => one.name)
      // Said before they go, so that they read it too.
      chats.tip(group_id, owner, `“${chats.face(group_id, owner).name}”将“${names.join('、')}”移出了群聊`)
      chats.dismiss(
        group_id,
        leaving.map((one) => one.uid),
      )
    },
  )

  service.post(
    'desktop/mit.chat_group/editGroupAdmin',
    { group_id: num, admin_uid: num },
    (me, { group_id, admin_uid }) => {
      ownFreeGroup(me, group_id)
      if (admin_uid === me.staff_account_id) refuse('你已是群主')
      // Checked before handing over, so that the group doesn't end up owned by somebody outside
      // it.
      if (!conversations.membership(group_id, admin_uid)?.active) refuse('该成员不在群聊中')
      chats.handOver(group_id, admin_uid)
    },
  )

  /** The chat disappears from the person's own list, on all his devices. */
  const dropChat = ({ chat_id, uid }: Membership) => {
    const chat_info = chats.session(conversations.chat(chat_id)!)
    conversations.change(chat_id, { hidden: 1 })
    service.push(uid, { action: 'delete_chat', chat_info: { ...chat_info, chat_id } })
  }

  service.post('desktop/mit.chat_group/dissolve', { group_id: num }, (me, { group_id }) => {
    ownFreeGroup(me, group_id)
    // Read before the dismissal, because the list is needed twice: for the uids to dismiss and for
    // the owner's own row at the end.
    const members = conversations.members(group_id)
    // Written while the members are still in the group, so that the line reaches them.
    chats.tip(group_id, me.staff_account_id, '群主解散了该群聊')
    chats.dismiss(
      group_id,
      members.map((one) => one.uid),
    )
    // The flag also takes the group's waiting invitations out of the owner's list, as waitingFor
    // skips dissolved groups.
    conversations.changeGroup(group_id, { dissolved: 1 })
    dropChat(members.find((one) => one.uid === me.staff_account_id)!)
  })

  service.post('desktop/mit.chat_group/quit', { group_id: num }, (me, { group_id }) => {
    const group = groupOf(me, group_id)
    const mine = seat(me, group_id)
    if (group.group_type !== ChatGroupType.free) refuse('公司群和部门群不能退出')
    if (group.owner === mine.uid) refuse('群主请先转让群聊，再退出')
    // The name is taken while he is still a member, since the line that uses it is written after
    // he has gone.
    const { name } = chats.face(group_id, mine.uid)
    chats.dismiss(group_id, [mine.uid])
    dropChat(mine)
    // Unlike a removal, this is said after the dismissal and is meant for those who stay.
    chats.tip(group_id, mine.uid, `“${name}”退出了群聊`)
  })

  const applications = service.get(
    'desktop/mit.chat_group/apply_flows',
    { group_id: num, page: pageNumber, keyword: orText() },
    (me, { group_id, page, keyword }) => {
      ownGroup(me, group_id)
      const name = personName(keyword)
      // Rows come newest first. The keyword is matched against the account's mobile, chat number
      // and real name, so accounts are looked up before filtering, and paging comes last so that
      // pages are cut from the matches.
      const rows = invitations
        .waitingFor(me.staff_account_id, group_id)
        .map(({ invitation_id, uid, from_uid }) => ({
          account: people.account(uid)!,
          // Who asked himself came by the group's card.
          row: {
            id: invitation_id,
            uid,
            from_user: from_uid === uid ? '群名片' : people.account(from_uid)!.real_name,
          },
        }))
        .filter(({ account }) =>
          [account.mobile, account.chat_no, account.real_name].some((one) => one.includes(name)),
        )
        .map(({ account, row }) => ({ ...row, name: account.real_name, avatar: account.avatar }))
      return paged(rows, { page, page_size: 20 })
    },
  )

  service.post(
    'desktop/mit.chat_group/sendGroupCard',
    { group_id: num, to_uids: ids, to_group_ids: ids },
    (me, { group_id, to_uids, to_group_ids }) => {
      const group = groupOf(me, group_id)
      if (group.group_type !== ChatGroupType.free) refuse('公司群和部门群不能分享')
      const uid = me.staff_account_id
      const theirs = acquaintances(uid)
      // The caller's own uid passes this check but is skipped below, so a request naming nobody
      // but himself ends with no targets and is refused.
      if (to_uids.some((one) => one !== uid && !theirs.has(one))) refuse('只能分享给同事或好友')
      // A target may be named both as a person and as the chat with him.
      const targets = new Set(to_group_ids)
      // pair gives the id of the chat with that person. If to_group_ids already holds that id, the
      // set keeps one and he gets a single card.
      for (const one of to_uids) if (one !== uid) targets.add(conversations.pair(uid, one))
      if (!targets.size) refuse('请选择转发对象')
      // Built once for all targets, so they receive the same group name, size and faces as they
      // stand at sending.
      const card = {
        type: CardType.group,
        title: '邀请你加入群聊',
        des: group.name,
        cover: '',
        ext_param: {
          group_id,
          group_name: group.name,
          group_users: conversations.size(group_id),
          group_user_list: chats
            .faces(conversations.members(group_id, 9))
            .map(({ avatar, real_name }) => ({ avatar, real_name })),
        },
      }
      for (const target of targets) {
        // Ids in to_group_ids come straight from the request, so the caller's place in a chat is
        // checked for each target before the card is posted there.
        seat(me, target)
        checkPeer(me, target)
        chats.post(target, { uid, type: MessageType.card, card })
      }
      return say('分享成功')
    },
  )

  return { applications }
}
