import type { Service } from '../frame.ts'
import type { House } from '../house.ts'
import { LEFT, type Staff } from '../people/directory.ts'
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
  departures.undone(settle)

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

  /**
   * He goes out of those of his groups that it is about, and nobody is asked any more to let him in there. Says which
   * they were, with who owns them from now on.
   */
  function goOut(uid: number, why: string, isAbout: (group: Conversation) => boolean, customer_id = 0) {
    const left = conversations.groupsOf(uid, '').flatMap((group) => {
      const { group_id, owner } = group
      const after = owner === uid ? passOn(group, uid, customer_id) : group
      if (after.owner === uid || !isAbout(after)) return []
      // Said before he goes, so that he reads it too.
      chats.tip(group_id, uid, `“${chats.face(group_id, uid).name}”${why}，退出了群聊`)
      chats.dismiss(group_id, [uid])
      if (after.owner !== owner) chats.handOver(group_id, after.owner)
      return { group_id, heir: owner === uid ? after.owner : 0 }
    })
    for (const group_id of invitations.to(uid))
      if (isAbout(conversations.get(group_id)!)) chats.dropInvitations(group_id, [uid])
    return left
  }
  people.cancels((uid) => {
    goOut(uid, '已注销账号', ({ group_type }) => group_type === ChatGroupType.free)
    chats.decided(...friends.withdraw(uid))
  })

  const leftGroups = openLeftGroups(service)
  function leave(staff: Staff) {
    const { staff_account_id: uid, customer_id } = staff
    // Where a department has him as a guest, he goes with those who leave it.
    for (const group of conversations.groupsOf(uid, '')) {
      const { group_id, last_seq: left_seq } = group
      if (group.customer_id === customer_id && conversations.membership(group_id, uid)!.invited)
        leftGroups.keep(staff, { group_id, heir: 0, left_seq })
    }
    for (const { group_id, heir } of goOut(uid, '已离职', (group) => isOf(staff, group), customer_id)) {
      const { left_seq } = conversations.membership(group_id, uid)!
      leftGroups.keep(staff, { group_id, heir, left_seq })
    }
  }
  departures.ends(leave)
  departures.undone((staff) => {
    const uid = staff.staff_account_id
    // He has left all the same, only on another day, or has no account any more.
    if (staff.staff_status === LEFT || people.isCancelled(uid)) return
    for (const { group_id, heir, left_seq } of leftGroups.take(staff)) {
      const { dissolved, owner } = conversations.get(group_id)!
      const place = () => conversations.membership(group_id, uid)!
      if (dissolved) continue
      if (!place().active && place().left_seq === left_seq) chats.bring(group_id, [uid], uid)
      if (owner === heir && place().active) chats.handOver(group_id, uid)
    }
  })
  // Who begins anew begins without them.
  people.returns((staff) => void leftGroups.take(staff))

  service.steps('chat departures', [
    // Earlier versions left these people in the groups.
    () =>
      people
        .companies()
        .flatMap(({ customer_id }) => people.former(customer_id))
        .forEach(leave),
  ])
}

/** A group that somebody has left with the company: who owns it since, if it was his, and what he saw last. */
interface LeftGroup {
  group_id: number
  heir: number
  /** As his place there had it: it is another one once he has come and gone again. */
  left_seq: number
}
/** What somebody has back should he stay after all. */
function openLeftGroups({ db, steps }: Service) {
  steps('chats left', [
    `CREATE TABLE chats_left (
      staff_id INTEGER NOT NULL, group_id INTEGER NOT NULL REFERENCES chat_groups, heir INTEGER NOT NULL,
      left_seq INTEGER NOT NULL, PRIMARY KEY (staff_id, group_id)) WITHOUT ROWID`,
    // Who had left before: the line that told of it was his last one there. Of two companies it doesn't say which.
    `INSERT INTO chats_left
       SELECT staff_id, m.group_id, ifnull(heir.uid, 0), left_seq
       FROM staff JOIN chat_members m ON m.uid = staff_account_id AND active = 0
         JOIN chat_messages last ON last.group_id = m.group_id AND last.seq = left_seq AND last.uid = m.uid
           AND last.type = 0 AND last.content LIKE '%”已离职，退出了群聊'
         LEFT JOIN chat_messages heir ON heir.group_id = m.group_id AND heir.seq = left_seq + 1
           AND heir.type = 0 AND heir.content LIKE '%”已成为新群主'
       WHERE staff_status = ${LEFT} GROUP BY chat_id HAVING count(*) = 1`,
  ])
  return {
    keep: ({ staff_id }: Staff, group: LeftGroup) =>
      void db
        .prepare('INSERT OR REPLACE INTO chats_left VALUES (@staff_id, @group_id, @heir, @left_seq)')
        .run({ staff_id, ...group }),
    take: ({ staff_id }: Staff) =>
      db
        .prepare<[number], LeftGroup>(
          'DELETE FROM chats_left WHERE staff_id = ? RETURNING group_id, heir, left_seq',
        )
        .all(staff_id),
  }
}
