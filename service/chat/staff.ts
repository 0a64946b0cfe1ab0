import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import type { Chats } from './chats.ts'
import { ChatGroupType, type Conversation } from './conversations.ts'

/** Who is moved or leaves the company finds its groups as they are for him from then on. */
export function followStaff({ service, people, departures, channel }: House, chats: Chats) {
  const { conversations, invitations, friends } = chats

  // Groups that belong to a department settle when somebody looks at them. Who has one on his screen looks now.
  const settle = ({ staff_account_id }: Staff) => {
    if (channel.present().has(staff_account_id))
      service.afterCommit(() => service.transact(() => conversations.settle()))
  }
  people.moves(settle)
  departures.ends(settle)

  /** Whether a group is one of the company's people, and its owner no colleague of his elsewhere. */
  const isOf = ({ customer_id, staff_account_id }: Staff, { group_type, owner }: Conversation) => {
    const companies = people.companiesOf(owner).map((one) => one.customer_id)
    const others = people.companiesOf(staff_account_id).filter((one) => one.customer_id !== customer_id)
    return (
      group_type === ChatGroupType.free &&
      companies.includes(customer_id) &&
      !others.some((one) => companies.includes(one.customer_id))
    )
  }

  /** The group passes to who has been there longest, a colleague if there is one. */
  function passOn(group: Conversation, uid: number, customer_id: number): Conversation {
    const others = conversations.members(group.group_id).filter((one) => one.uid !== uid)
    const heir = others.find((one) => people.staffOf(one.uid, customer_id)) ?? others[0]
    return heir ? { ...group, owner: heir.uid } : group
  }

  /** He goes out of those of his groups that it is about, and nobody is asked any more to let him in there. */
  function goOut(uid: number, why: string, isAbout: (group: Conversation) => boolean, customer_id = 0) {
    for (const group of conversations.groupsOf(uid, '')) {
      const { group_id, owner } = group
      const after = owner === uid ? passOn(group, uid, customer_id) : group
      if (after.owner === uid || !isAbout(after)) continue
      // Said before he goes, so that he reads it too.
      chats.tip(group_id, uid, `“${chats.face(group_id, uid).name}”${why}，退出了群聊`)
      chats.dismiss(group_id, [uid])
      if (after.owner === owner) continue
      conversations.changeGroup(group_id, { owner: after.owner })
      chats.tip(group_id, after.owner, `“${chats.face(group_id, after.owner).name}”已成为新群主`)
      chats.decided(after.owner)
    }
    for (const group_id of invitations.to(uid))
      if (isAbout(conversations.get(group_id)!)) chats.dropInvitations(group_id, [uid])
  }
  const leave = (staff: Staff) =>
    goOut(staff.staff_account_id, '已离职', (group) => isOf(staff, group), staff.customer_id)
  departures.ends(leave)
  people.cancels((uid) => {
    goOut(uid, '已注销账号', ({ group_type }) => group_type === ChatGroupType.free)
    chats.decided(...friends.withdraw(uid))
  })

  service.steps('chat departures', [
    // Earlier versions left these people in the groups.
    () =>
      people
        .companies()
        .flatMap(({ customer_id }) => people.former(customer_id))
        .forEach(leave),
  ])
}
