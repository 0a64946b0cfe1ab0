import type { Id } from '@bridge'
import type { OrgNode } from './organization.ts'
import { placeKey } from './tree.ts'

/** What the opener of the picker asks for; the names are those on the wire. */
export interface PickerProps {
  /** "pepos" people, "checkbox" departments, anything else both. */
  type?: string
  /** The opener's mark, which comes back as `pagesId`. */
  id?: string
  /** One choice only. */
  smc?: boolean
  isFriend?: boolean
  /** Only the people of `idList` can be chosen. */
  isRemove?: boolean
  parentWindowId?: string
  delList?: Ids
  get_user_type?: string
  /** "group": the choice becomes a group chat. */
  special?: string
  idList?: Ids
  isB?: boolean
  closableId?: Ids
  scId?: Id
  useExternalList?: boolean
  externalListKey?: string
  externalList?: unknown
  externalTree?: unknown
}
interface Ids {
  depart?: Id[]
  meber?: Id[]
}

const setOf = (ids: readonly Id[] | undefined) => new Set((ids ?? []).map(String))

/** Which places can be chosen, and which chosen ones stay so. */
export function limitsOf({ type, isRemove, delList, idList, closableId }: PickerProps) {
  const departments = setOf(delList?.depart)
  const accounts = setOf(delList?.meber)
  const given = setOf(idList?.meber)
  const fixed = setOf(closableId?.meber)
  return {
    isDisabled: (node: OrgNode) =>
      node.type === 'depart'
        ? type === 'pepos' || departments.has(String(node.depart_id))
        : accounts.has(String(node.staff_account_id)) ||
          (Boolean(isRemove) && !given.has(String(node.staff_id))),
    isFixed: (node: OrgNode) =>
      node.type === 'member' && fixed.has(String(node.staff_id)) && given.has(String(node.staff_id)),
  }
}

/** The chosen places by their names. */
export type ChosenPlaces = Map<string, OrgNode>

/** A person who is taken out takes his department along, which no longer stands for all of its people. */
export function toggle(choice: ChosenPlaces, node: OrgNode, on: boolean) {
  if (on) return void choice.set(placeKey(node), node)
  choice.delete(placeKey(node))
  choice.delete(`depart-${node.parent_id}`)
}

/** Departments first. */
export function chosenInOrder(choice: ChosenPlaces): OrgNode[] {
  const nodes = [...choice.values()]
  return [
    ...nodes.filter((node) => node.type === 'depart'),
    ...nodes.filter((node) => node.type === 'member'),
  ]
}

/** Under which names the answer travels: some openers know one picker from another only by them. */
export const answerNames = ({ id, smc }: PickerProps) => ({
  winId: smc || id === 'xcsr' ? 'iniversalID' : id,
  pagesId: id,
})
