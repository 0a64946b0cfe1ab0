import type { Id } from '@bridge'
import type { AvatarPerson } from '@/kit/people/avatar.ts'
import type { GroupSetting } from '../api.ts'

/** What the card shows, and what the phone app reads from its code. */
export interface QrOwner {
  name: string
  about: string
  person?: AvatarPerson
  members?: readonly AvatarPerson[]
  code: string
  /** Below the staff site; opened in the client or in the phone app it shows the person. */
  link?: string
}

export interface CardPerson extends AvatarPerson {
  staff_account_id?: Id
  uid?: Id
  customer_names?: string
}
export function ownerOfPerson(person: CardPerson): QrOwner {
  const uid = person.staff_account_id ?? person.uid
  return {
    name: person.real_name ?? '',
    about: person.customer_names ?? '',
    person,
    code: JSON.stringify({ type: 'add_friends', uid }),
    link: `#/pages/chat/userInfor?id=${uid}&type=add_friends`,
  }
}

export const ownerOfGroup = ({ id, name, des, user_list, code }: GroupSetting): QrOwner => ({
  name,
  about: des,
  members: user_list,
  code: JSON.stringify({ type: 'group', group_id: id, code }),
})

/** Whether the person may ask to come into the group. */
export const JoinState = { open: 0, waiting: 1, member: 2 } as const
