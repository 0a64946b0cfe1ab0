/*
 * Registers the request handlers that create a group, read its settings and member list, and
 * change its name, a member's nickname or the rules for joining and renaming. A handler gets the
 * group or the caller's own row through the helpers of rightsOf, refuses bad input, and then
 * writes through conversations. A new name or nickname goes to the members through chats.tell,
 * while pinning and muting touch the caller's own row and are pushed to him alone. No state is
 * held here: it lives in the conversations and invitations that chats carries.
 */
import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { ids, num, orNum, orText, text } from '../input.ts'
import { type Chats, TAGS } from './chats.ts'
import { ChatGroupType, MAX_MEMBERS, type Membership } from './conversations.ts'
import { rightsOf } from './rights.ts'

/** Whether somebody may ask to come into a group. */
export const JoinState = { open: 0, waiting: 1, member: 2 } as const

/** Groups: how they begin, what they are called, and how each member has them. */
export function groups(house: House, chats: Chats) {
  const { service, people } = house
  const { conversations, invitations } = chats
  // group is taken under the name groupOf because handlers call its result group, and a const of
  // that name would hide the function in its own initialiser.
  const {
    seat,
    place,
    group: groupOf,
    introduced,
    ownGroup,
    mayRename,
    acquaintances,
  } = rightsOf(house, chats)

  service.post(
    'desktop/mit.chat_group/create',
    { name: text, join_method: orNum(2), top_status: orNum(), uids: ids, depart_ids: ids },
    (me, { name, join_method, top_status, uids, depart_ids }) => {
      const title = name.trim()
      if (title.length < 2 || title.length > 8) refuse('群名数量限制2到8个字')
      checkName(title)
      const owner = me.staff_account_id
      const departments = depart_ids.map((id) => people.department(id) ?? refuse('部门不存在'))
      // A department of another company gets the same answer as one that doesn't exist, so the
      // reply doesn't tell the two apart.
      if (departments.some((one) => one.customer_id !== me.customer_id)) refuse('部门不存在')
      // The set merges people named both directly and through a department: uids 5 and 6 plus a
      // department of 6 and 7 give 5, 6 and 7.
      const chosen = new Set([
        ...uids,
        ...departments.flatMap((one) =>
          people.membersOf(one.depart_id, { deep: true }).map((staff) => staff.staff_account_id),
        ),
      ])
      // The owner goes out before the checks, since he is admitted separately and must not count
      // as one of the two others a group needs.
      chosen.delete(owner)
      const theirs = acquaintances(owner)
      if ([...chosen].some((uid) => !theirs.has(uid))) refuse('只能邀请同事或好友')
      if (chosen.size < 2) refuse('请选择至少两个成员')
      // chosen leaves out the owner, so >= keeps a place for him: with MAX_MEMBERS - 1 others the
      // group is exactly full.
      if (chosen.size >= MAX_MEMBERS) refuse(`群成员不能超过${MAX_MEMBERS}人`)

      // Anything but 1 becomes 2, the method under which newcomers wait for the owner.
      // setGroupJoinMethod falls back the other way, to 1.
      const group_id = conversations.create({ name: title, owner, join_method: join_method === 1 ? 1 : 2 })
      chats.admit(group_id, [owner, ...chosen], owner)
      // The owner's row is expected to exist once admit has run, so this lookup has to come after
      // it.
      const { chat_id } = conversations.membership(group_id, owner)!
      // changeOwn is a const declared further down. That works because this handler runs on a
      // request, after groups has finished.
      if (top_status) changeOwn(me, group_id, { top_status: 1 }, 'set_chat_top')
      return { ...chats.session(conversations.chat(chat_id)!), id: group_id, my_chat_id: chat_id }
    },
  )

  /** Who isn't a member sees what the group's card shows. */
  const settings = service.get(
    'desktop/mit.chat_group/getGroupSetting',
    { group_id: num, code: orText() },
    (me, { group_id, code }) => {
      const group = introduced(me, group_id, code)
      const uid = me.staff_account_id
      const mine = conversations.membership(group_id, uid)
      // A membership row can exist without being active, so finding one is not enough.
      const inside = mine?.active === 1
      const { name, des, group_type, owner, join_method, name_edit_method } = group
      const members = chats.faces(conversations.members(group_id, inside ? -1 : 9))
      const card = {
        id: group_id,
        group_id,
        // Whoever sees the card may hand it on.
        code: group.code,
        name,
        des,
        tags: TAGS[group_type],
        group_type,
        join_method,
        join_state: inside
          ? JoinState.member
          : invitations.of(group_id, uid)
            ? JoinState.waiting
            : JoinState.open,
        users: conversations.size(group_id),
        max_users: Math.max(MAX_MEMBERS, members.length),
      }
      // An outsider gets faces cut down to avatar and real name, without uids or the owner's id,
      // and gets them for free groups alone.
      if (!inside) {
        if (group_type !== ChatGroupType.free) refuse('该群仅限内部成员查看')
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
          group_nickname: mine.nickname,
          not_disturb_state: Number(mine.notice_status === 0),
          chat_top_state: mine.top_status,
        },
      }
    },
  )

  const memberList = service.get(
    'desktop/mit.chat_group/getGroupMemberList',
    { group_id: num, keyword: orText() },
    (me, { group_id, keyword }) => {
      const { owner } = groupOf(me, group_id)
      const absences = people.away(me.customer_id)
      // Absences are looked up by staff id while members come as account ids, so the account is
      // first resolved within the caller's company. Without an absence the result is undefined,
      // and spreading that below adds no fields.
      const away = (uid: number) => absences.get(people.staffOf(uid, me.customer_id)?.staff_id ?? 0)
      // The keyword is matched after faces, which supplies both names. An empty keyword matches
      // everybody, since includes('') is true.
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
    const { chat_id: id, uid } = place(me, group_id)
    conversations.change(id, change)
    service.push(uid, { action: 'chat_setting', chat_setting: { type, id, group_id } })
  }
  const SWITCH = { group_id: num, state: num }
  service.post('desktop/mit.chat_group/setGroupChatTop', SWITCH, (me, { group_id, state }) =>
    changeOwn(me, group_id, { top_status: state ? 1 : 0 }, state ? 'set_chat_top' : 'cancel_chat_top'),
  )
  // notice_status 1 means notifications are on. getGroupSetting reports the reverse:
  // not_disturb_state is 1 when notice_status is 0.
  const notify = (me: Member, group_id: number, on: boolean) =>
    changeOwn(me, group_id, { notice_status: Number(on) }, on ? 'open_notice' : 'close_notice')
  // The first is told whether notifications are on, the second whether the chat is muted.
  service.post('desktop/mit.chat_group/setGroupNoticeStatus', SWITCH, (me, { group_id, state }) =>
    notify(me, group_id, state !== 0),
  )
  // State 1 mutes here: state === 0 is false, so notice_status becomes 0. The same 1 sent to
  // setGroupNoticeStatus stores 1.
  service.post('desktop/mit.chat_group/setGroupChatNoticeStatus', SWITCH, (me, { group_id, state }) =>
    notify(me, group_id, state === 0),
  )

  service.post('desktop/mit.chat_group/setGroupName', { group_id: num, name: text }, (me, input) => {
    const { group_id } = input
    const group = groupOf(me, group_id)
    if (!mayRename(group, me.staff_account_id)) refuse('仅限群主才能修改')
    const name = input.name.trim()
    checkName(name)
    // The trimmed name is compared, so sending the old name with a stray space ends here without a
    // write, a push or a line in the chat.
    if (name === group.name) return
    conversations.changeGroup(group_id, { name })
    // Built per member, because members have their own chat_id for the same group.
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
      const { chat_id, uid } = seat(me, group_id)
      // An empty nickname is refused too, so this handler can replace a nickname but not clear it.
      if (!nickname || /[\s@]|所有人/.test(nickname)) refuse('请输入新的昵称，不能包含“所有人”、“@”或空格')
      if (nickname.length > 20) refuse('昵称不能超过20个字')
      conversations.change(chat_id, { nickname })
      // Two ids travel: chat_id belongs to the member who receives the message, uid to the one
      // whose nickname changed.
      chats.tell(group_id, (member) => ({
        action: 'group_setting',
        group_setting: { type: 'edit_group_nickname', chat_id: member.chat_id, group_id, uid, nickname },
      }))
    },
  )

  const METHOD = { group_id: num, method: num }
  service.post('desktop/mit.chat_group/setGroupJoinMethod', METHOD, (me, { group_id, method }) => {
    ownGroup(me, group_id)
    // 2 stays 2 and anything else, 0 or 7 included, is stored as 1.
    conversations.changeGroup(group_id, { join_method: method === 2 ? 2 : 1 })
  })
  service.post('desktop/mit.chat_group/setGroupNameEditMethod', METHOD, (me, { group_id, method }) => {
    ownGroup(me, group_id)
    conversations.changeGroup(group_id, { name_edit_method: method === 2 ? 2 : 1 })
  })

  return { settings, memberList }
}

/** A name that can't be taken for a mention. */
function checkName(name: string) {
  if (!name || /@|所有人/.test(name)) refuse('请输入新的群名，不能包含“所有人”或“@”')
  // This bound matters for renaming. Creating a group has already held the name to between 2 and
  // 8.
  if (name.length > 30) refuse('群名不能超过30个字')
}
