import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import type { Chats } from './chats.ts'
import { ChatGroupType, type Conversation } from './conversations.ts'

/** Who is moved or leaves the company finds its groups as they are for him from then on. */
export function followStaff({ service, people, departures, channel }: House, chats: Chats) {
  const { conversations, invitations } = chats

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

  /** The group passes to the colleague who has been there longest. */
  function passOn(group: Conversation, { customer_id, staff_account_id }: Staff): Conversation {
    const others = conversations.members(group.group_id).filter((one) => one.uid !== staff_account_id)
    const heir = others.find(({ uid }) => people.staffOf(uid, customer_id)) ?? others[0]
    return heir ? { ...group, owner: heir.uid } : group
  }

  function leave(staff: Staff) {
    const uid = staff.staff_account_id
    for (const group of conversations.groupsOf(uid, '')) {
      const { group_id, owner } = group
      const after = owner === uid ? passOn(group, staff) : group
      if (after.owner === uid || !isOf(staff, after)) continue
      // Said before he goes, so that he reads it too.
      chats.tip(group_id, uid, `“${chats.face(group_id, uid).name}”已离职，退出了群聊`)
      conversations.leave(group_id, [uid])
      if (after.owner === owner) continue
      conversations.changeGroup(group_id, { owner: after.owner })
      chats.tip(group_id, after.owner, `“${chats.face(group_id, after.owner).name}”已成为新群主`)
      chats.decided(after.owner)
    }
    const waiting = invitations.to(uid).filter((group_id) => isOf(staff, conversations.get(group_id)!))
    for (const group_id of waiting) invitations.remove(group_id, [uid])
  }
  departures.ends(leave)

  service.steps('chat departures', [
    // Earlier versions left these people in the groups.
    () =>
      people
        .companies()
        .flatMap(({ customer_id }) => people.former(customer_id))
        .forEach(leave),
  ])
}
