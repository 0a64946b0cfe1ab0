import { type Member, refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { ids, num, orNum, orText, page, text } from '../input.ts'
import { type Chats, TAGS } from './chats.ts'
import { type Conversation, GroupType, MAX_MEMBERS, type Membership } from './conversations.ts'
import { MessageType } from './messages.ts'

/** Groups: who is in them, what they are called, and what their owners decide. */
export function groups({ service, people }: House, chats: Chats) {
  const { conversations, invitations, friends } = chats

  const seatIn = (me: Member, group_id: number): Membership => {
    const place = conversations.membership(group_id, me.staff_account_id)
    return place?.active ? place : refuse('您不在该群聊中')
  }
  const groupOf = (me: Member, group_id: number): Conversation => {
    const group = conversations.get(group_id)
    seatIn(me, group_id)
    return group?.group_type ? group : refuse('群聊不存在')
  }
  const ownGroup = (me: Member, group_id: number): Conversation => {
    const group = groupOf(me, group_id)
    return group.owner === me.staff_account_id ? group : refuse('仅限群主操作')
  }
  /** A group that somebody brought together; the others belong to their department. */
  const ownFreeGroup = (me: Member, group_id: number): Conversation => {
    const group = ownGroup(me, group_id)
    return group.group_type === GroupType.free ? group : refuse('公司群和部门群随组织架构管理')
  }
  const mayRename = (group: Conversation, uid: number) => group.name_edit_method === 1 || group.owner === uid

  /** Colleagues and friends; nobody else can be brought into a group. */
  const known = (uid: number) =>
    new Set([
      ...people
        .companiesOf(uid)
        .flatMap((company) => people.colleagues(company.customer_id).map((one) => one.staff_account_id)),
      ...friends.of(uid).map((one) => one.friend_uid),
    ])

  service.post(
    'desktop/mit.chat_group/create',
    { name: text, join_method: orNum(2), top_status: orNum(), uids: ids, depart_ids: ids },
    (me, { name, join_method, top_status, uids, depart_ids }) => {
      const title = name.trim()
      if (title.length < 2 || title.length > 8) refuse('群名数量限制2到8个字')
      checkName(title)
      const owner = me.staff_account_id
      const departments = depart_ids.map((id) => people.department(id) ?? refuse('部门不存在'))
      if (departments.some((one) => one.customer_id !== me.customer_id)) refuse('部门不存在')
      const chosen = new Set([
        ...uids,
        ...departments.flatMap((one) =>
          people.membersOf(one.depart_id, { deep: true }).map((staff) => staff.staff_account_id),
        ),
      ])
      chosen.delete(owner)
      const theirs = known(owner)
      if ([...chosen].some((uid) => !theirs.has(uid))) refuse('只能邀请同事或好友')
      if (chosen.size < 2) refuse('请选择至少两个成员')
      if (chosen.size >= MAX_MEMBERS) refuse(`群成员不能超过${MAX_MEMBERS}人`)

      const group_id = conversations.create({ name: title, owner, join_method: join_method === 1 ? 1 : 2 })
      chats.admit(group_id, [owner, ...chosen], owner)
      const { chat_id } = conversations.membership(group_id, owner)!
      if (top_status) changeOwn(me, group_id, { top_status: 1 }, 'set_chat_top')
      return { ...chats.session(conversations.chat(chat_id)!), id: group_id, my_chat_id: chat_id }
    },
  )

  /** Who isn't a member sees what the group's card shows. */
  service.get('desktop/mit.chat_group/getGroupSetting', { group_id: num }, (me, { group_id }) => {
    const group = conversations.get(group_id)
    if (!group?.group_type || group.dissolved) refuse('群聊不存在或已解散')
    const uid = me.staff_account_id
    const place = conversations.membership(group_id, uid)
    const inside = place?.active === 1
    const { name, des, group_type, owner, join_method, name_edit_method } = group
    const members = chats.faces(conversations.members(group_id, inside ? -1 : 9))
    const card = {
      id: group_id,
      group_id,
      name,
      des,
      tags: TAGS[group_type],
      group_type,
      join_method,
      join_state: inside ? 2 : invitations.of(group_id, uid) ? 1 : 0,
      users: conversations.size(group_id),
      max_users: Math.max(MAX_MEMBERS, members.length),
    }
    if (!inside) {
      if (group_type !== GroupType.free) refuse('该群仅限内部成员查看')
      return {
        ...card,
        user_list: members.map(({ avatar, real_name }) => ({ avatar, real_name, name: real_name })),
      }
    }
    return {
      ...card,
      user_list: members.map((one) => ({ ...one, admin: Number(one.uid === owner) })),
      admin_uid: owner,
      name_edit_method,
      group_setting_edit: Number(owner === uid),
      group_name_edit: Number(mayRename(group, uid)),
      member_setting: {
        group_nickname: place.nickname,
        not_disturb_state: Number(place.notice_status === 0),
        chat_top_state: place.top_status,
      },
    }
  })

  service.get(
    'desktop/mit.chat_group/getGroupMemberList',
    { group_id: num, keyword: orText() },
    (me, { group_id, keyword }) => {
      const { owner } = groupOf(me, group_id)
      const absences = people.away(me.customer_id)
      const away = (uid: number) => absences.get(people.staffOf(uid, me.customer_id)?.staff_id ?? 0)
      const list = chats
        .faces(conversations.members(group_id))
        .filter((one) => one.real_name.includes(keyword) || one.name.includes(keyword))
        .map((one) => ({
          ...one,
          adminItem: one.uid === owner ? '（群主）' : '',
          admin: Number(one.uid === owner),
          ...(absences.size > 0 && away(one.uid)),
        }))
      return { list }
    },
  )

  // Settings of the person's own chat. They show in his list once the push arrives.

  const changeOwn = (me: Member, group_id: number, change: Partial<Membership>, type: string) => {
    const place = conversations.membership(group_id, me.staff_account_id) ?? refuse('您不在该会话中')
    conversations.change(place.chat_id, change)
    service.push(place.uid, { action: 'chat_setting', chat_setting: { type, id: place.chat_id, group_id } })
  }
  const SWITCH = { group_id: num, state: num }
  service.post('desktop/mit.chat_group/setGroupChatTop', SWITCH, (me, { group_id, state }) =>
    changeOwn(me, group_id, { top_status: state ? 1 : 0 }, state ? 'set_chat_top' : 'cancel_chat_top'),
  )
  const notify = (me: Member, group_id: number, on: boolean) =>
    changeOwn(me, group_id, { notice_status: Number(on) }, on ? 'open_notice' : 'close_notice')
  // The first is told whether notifications are on, the second whether the chat is muted.
  service.post('desktop/mit.chat_group/setGroupNoticeStatus', SWITCH, (me, { group_id, state }) =>
    notify(me, group_id, state !== 0),
  )
  service.post('desktop/mit.chat_group/setGroupChatNoticeStatus', SWITCH, (me, { group_id, state }) =>
    notify(me, group_id, state === 0),
  )

  service.post('desktop/mit.chat_group/setGroupName', { group_id: num, name: text }, (me, input) => {
    const { group_id } = input
    const group = groupOf(me, group_id)
    if (!mayRename(group, me.staff_account_id)) refuse('仅限群主才能修改')
    const name = input.name.trim()
    checkName(name)
    if (name === group.name) return
    conversations.changeGroup(group_id, { name })
    chats.tell(group_id, ({ chat_id }) => ({
      action: 'group_setting',
      group_setting: { type: 'edit_group_name', chat_id, group_id, group_name: name },
    }))
    const by = chats.face(group_id, me.staff_account_id).name
    chats.tip(group_id, me.staff_account_id, `“${by}”修改群名为“${name}”`)
  })

  service.post(
    'desktop/mit.chat_group/setGroupNickName',
    { group_id: num, nickname: text },
    (me, { group_id, nickname }) => {
      groupOf(me, group_id)
      const { chat_id, uid } = seatIn(me, group_id)
      if (!nickname || nickname.length > 20 || /[\s@]|所有人/.test(nickname))
        refuse('请输入新的昵称，不能包含“所有人”、“@”或空格')
      conversations.change(chat_id, { nickname })
      chats.tell(group_id, (member) => ({
        action: 'group_setting',
        group_setting: { type: 'edit_group_nickname', chat_id: member.chat_id, group_id, uid, nickname },
      }))
    },
  )

  const METHOD = { group_id: num, method: num }
  service.post('desktop/mit.chat_group/setGroupJoinMethod', METHOD, (me, { group_id, method }) => {
    ownGroup(me, group_id)
    conversations.changeGroup(group_id, { join_method: method === 2 ? 2 : 1 })
  })
  service.post('desktop/mit.chat_group/setGroupNameEditMethod', METHOD, (me, { group_id, method }) => {
    ownGroup(me, group_id)
    conversations.changeGroup(group_id, { name_edit_method: method === 2 ? 2 : 1 })
  })

  // Coming and going.

  /** The owner hears that somebody waits. */
  const askOwner = (group: Conversation, uids: number[], from_uid: number) => {
    for (const uid of uids) invitations.add(group.group_id, uid, from_uid)
    service.push(group.owner, { action: 'chat_group_apply', group_id: group.group_id })
  }

  service.post(
    'desktop/mit.chat_group/addGroupMember',
    { group_id: num, uids: ids, type: orNum(1) },
    (me, { group_id, uids, type }) => {
      const group = conversations.get(group_id)
      if (!group?.group_type || group.dissolved) refuse('群聊不存在或已解散')
      const uid = me.staff_account_id

      if (type === 2) {
        // Asked with the staff id by some screens, with the account by others; either way for himself.
        if (uids.some((one) => one !== uid && one !== me.staff_id)) refuse('只能为自己申请加入群聊')
        if (conversations.membership(group_id, uid)?.active) refuse('您已在该群聊中')
        if (group.group_type !== GroupType.free) refuse('该群仅限内部成员加入')
        if (group.join_method === 2) {
          askOwner(group, [uid], uid)
          return say('申请已提交，等待群主审核')
        }
        chats.admit(group_id, [uid], uid)
        return say('已加入群聊')
      }

      seatIn(me, group_id)
      const owner = group.owner === uid
      if (group.group_type !== GroupType.free && !owner) refuse('仅限群主邀请成员')
      const theirs = known(uid)
      if (!uids.length || uids.some((one) => !theirs.has(one))) refuse('只能邀请同事或好友')
      const fresh = uids.filter((one) => !conversations.membership(group_id, one)?.active)
      if (!fresh.length) refuse('所选成员已在群聊中')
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
      const leaving = uids
        .map((uid) => conversations.membership(group_id, uid))
        .filter((one): one is Membership => one?.active === 1 && one.uid !== owner)
      if (!leaving.length) refuse('请选择要移除的群成员')
      if (leaving.some((one) => !one.invited)) refuse('部门内的成员随组织架构变动，不能移除')
      const names = chats.faces(leaving).map((one) => one.name)
      // Said before they go, so that they read it too.
      chats.tip(group_id, owner, `“${chats.face(group_id, owner).name}”将“${names.join('、')}”移出了群聊`)
      conversations.leave(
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
      if (admin_uid === me.staff_account_id) refuse('您已是群主')
      if (!conversations.membership(group_id, admin_uid)?.active) refuse('该成员不在群聊中')
      conversations.changeGroup(group_id, { owner: admin_uid })
      chats.tip(group_id, me.staff_account_id, `“${chats.face(group_id, admin_uid).name}”已成为新群主`)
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
    const members = conversations.members(group_id)
    chats.tip(group_id, me.staff_account_id, '群主解散了该群聊')
    conversations.leave(
      group_id,
      members.map((one) => one.uid),
    )
    conversations.changeGroup(group_id, { dissolved: 1 })
    dropChat(members.find((one) => one.uid === me.staff_account_id)!)
  })

  service.post('desktop/mit.chat_group/quit', { group_id: num }, (me, { group_id }) => {
    const group = groupOf(me, group_id)
    const place = seatIn(me, group_id)
    if (group.group_type !== GroupType.free) refuse('公司群和部门群不能退出')
    if (group.owner === place.uid) refuse('群主请先转让群聊，再退出')
    const { name } = chats.face(group_id, place.uid)
    conversations.leave(group_id, [place.uid])
    dropChat(place)
    chats.tip(group_id, place.uid, `“${name}”退出了群聊`)
  })

  service.get(
    'desktop/mit.chat_group/apply_flows',
    { group_id: num, page, keyword: orText() },
    (me, { group_id, page, keyword }) => {
      ownGroup(me, group_id)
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
          [account.mobile, account.chat_no, account.real_name].some((one) => one.includes(keyword)),
        )
        .map(({ account, row }) => ({ ...row, name: account.real_name, avatar: account.avatar }))
      return paged(rows, page)
    },
  )

  service.post(
    'desktop/mit.chat_group/sendGroupCard',
    { group_id: num, to_uids: ids, to_group_ids: ids },
    (me, { group_id, to_uids, to_group_ids }) => {
      const group = groupOf(me, group_id)
      if (group.group_type !== GroupType.free) refuse('公司群和部门群不能分享')
      const uid = me.staff_account_id
      const theirs = known(uid)
      if (to_uids.some((one) => one !== uid && !theirs.has(one))) refuse('只能分享给同事或好友')
      // A target may be named both as a person and as the chat with him.
      const targets = new Set(to_group_ids)
      for (const one of to_uids) if (one !== uid) targets.add(conversations.pair(uid, one))
      if (!targets.size) refuse('请选择转发对象')
      const card = {
        type: 4 as const,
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
        seatIn(me, target)
        chats.post(target, { uid, type: MessageType.card, card })
      }
      return say('分享成功')
    },
  )
}

/** A name that can't be taken for a mention. */
function checkName(name: string) {
  if (!name || name.length > 30 || /@|所有人/.test(name)) refuse('请输入新的群名，不能包含“所有人”或“@”')
}

export function paged<T>(rows: T[], page: number, limit = 20) {
  const last_page = Math.max(1, Math.ceil(rows.length / limit))
  return {
    data: rows.slice((page - 1) * limit, page * limit),
    total: rows.length,
    current_page: page,
    last_page,
  }
}
