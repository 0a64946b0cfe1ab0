import type { Id } from '@bridge'

/** What columns of personnel's lists have in common. What a list is for stands still at their right, or comes into view first. */
export const inSight = { fixed: 'right', sought: true } as const

/** In pixels, with the room before it. */
const AVATAR = 36
const tag = (signs: number) => signs * 12 + 20

/** Eight signs: a longer name would take the room in which what is done with a row stands still. */
const LONGEST_NAME = AVATAR + 8 * 14

/** Whose row it is, as `PersonCell` shows it. */
export const personColumn = <Label extends string>(label: Label) =>
  ({ key: 'real_name', label, fixed: 'left', extra: () => AVATAR, longest: LONGEST_NAME }) as const
/** What a contract is called leaves room for how far it is. */
export const contractTitle = { key: 'doc_title', label: '合同标题', longest: 126 } as const
/** A name that may be marked with a sign. */
export const besideMarked = ({ is_black }: { is_black?: Id }) =>
  AVATAR + (Number(is_black) === 1 ? tag(1) : 0)
/** A day on which something comes about by itself, as its mark of four signs says. */
export const besideDay = ({ is_auto }: { is_auto?: Id }) => (Number(is_auto) === 1 ? tag(4) : 0)
