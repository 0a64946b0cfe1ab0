import type { PhoneBookEntry } from '@/core/api/account.ts'
import type { AvatarPerson } from './avatar.ts'

/** A person, a department, a group or a chat, as every list shows them. */
export interface ListEntry {
  name: string
  /** Stands quietly behind the name, such as "（12）" or "(好友)". */
  note?: string
  /** What else is to be known of him, such as "主管" or "请假中". */
  tags?: readonly string[]
  /** Further lines below the name. */
  lines?: readonly string[]
  /** Whose avatar is shown; several people make a group's. */
  person?: AvatarPerson
  members?: readonly AvatarPerson[]
  /** An image in place of the avatar. */
  image?: string
}

/** The colours of tags; others stay plain. */
export const tagColours: Readonly<Record<string, string>> = {
  主管: 'var(--app-primary-strong)',
  超级管理员: 'var(--app-warning)',
  子管理: 'var(--app-warning)',
  借调中: '#6a4ac4',
  加班中: '#6a4ac4',
  请假中: 'var(--app-warning)',
  外出中: '#0d6a87',
  出差中: '#1f58c2',
}

/** A colleague with his place in the company and what he is doing now. */
export function personEntry(person: PhoneBookEntry): ListEntry {
  const { real_name, approval_type_cn, approval_type_time: time, post_name } = person
  const place = placeOf(person)
  return {
    name: real_name,
    person,
    tags: approval_type_cn ? [approval_type_cn] : [],
    lines: [
      time && `起止时间：${time}`,
      [place && `部门：${place}`, post_name && `岗位：${post_name}`].filter(Boolean).join('　'),
    ].filter((line): line is string => Boolean(line)),
  }
}

/** The department with the one above it. */
export const placeOf = ({ parent_name, depart_name }: Pick<PhoneBookEntry, 'parent_name' | 'depart_name'>) =>
  depart_name ? [parent_name, depart_name].filter(Boolean).join('-') : ''
