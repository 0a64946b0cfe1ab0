import type { AvatarPerson } from '@/core/components/avatar.ts'

/** One line of a chooser, and what can be done with it. */
export interface ChooserRow {
  key: string | number
  name: string
  /** Stands quietly behind the name, such as "（12）" or "(好友)". */
  note?: string
  /** What the person is doing now, such as "请假中". */
  state?: string
  /** Further lines below the name. */
  lines?: string[]
  /** Whose avatar is shown; several people make a group's. */
  person?: AvatarPerson
  members?: AvatarPerson[]
  /** An image in place of the avatar. */
  image?: string
  /** Can't be chosen. */
  disabled?: boolean
  /** Chosen for good. */
  locked?: boolean
  /** Holds rows of its own, which "下级" opens. */
  opens?: boolean
}

/** The colours in which a person's state is shown; others stay plain. */
export const stateColours: Readonly<Record<string, string>> = {
  加班中: '#7a5bd0',
  请假中: '#c77700',
  外出中: '#1580a0',
  出差中: '#2463d6',
}
