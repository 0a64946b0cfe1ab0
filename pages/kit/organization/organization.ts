import type { Id } from '@bridge'
import type { PhoneBookEntry } from '@/core/api/account.ts'
import { secureStorage } from '@/core/storage.ts'
import { openDialog } from '../dialogs/dialog.ts'

/** What the picker answers with: a department, or a person in one. */
export interface OrgDepartment {
  type: 'depart'
  depart_id: number
  depart_name: string
  parent_id: number
  statistics?: number
}
export interface OrgMember extends PhoneBookEntry {
  type: 'member'
  /** Key of the person in this department: its id followed by his. */
  depart_id: number
  /** The department in which he was picked. */
  parent_id: number
}
export type OrgNode = OrgDepartment | OrgMember

type Kind = 'people' | 'departments' | 'both'
type Picked<K extends Kind> = K extends 'people'
  ? OrgMember
  : K extends 'departments'
    ? OrgDepartment
    : OrgNode

export interface PickOptions<K extends Kind = Kind> {
  kind: K
  title?: string
  /** Chosen from the start. */
  selected?: { departments?: readonly Id[]; people?: readonly Id[] }
  /** People (`staff_id`) who are chosen and stay so. */
  locked?: readonly Id[]
  /** Cannot be chosen: departments, and people by `staff_account_id`. */
  disabled?: { departments?: readonly Id[]; accounts?: readonly Id[] }
  /** Only the people in `selected` can be chosen. */
  onlySelected?: boolean
  /** Offers the person's friends as well. */
  friends?: boolean
  /** The service's filter of people, such as "probation_period". */
  userType?: string
  /** The picker id on the wire, where another window reads it. */
  id?: string
  /** A flat list to choose from, in place of the company. */
  list?: readonly object[]
  /** The reduced tree that personnel screens use. */
  personnel?: boolean
}

const kinds = { people: 'pepos', departments: 'checkbox', both: 'checkbox-pepos' }
const titles = { people: '选择人员', departments: '选择部门', both: '选择人员或部门' }

/**
 * Lets the person choose people or departments of his company; null when he chooses nothing.
 *
 *     const person = await pickOrganization({ kind: 'people' })
 *     const people = await pickOrganization({ kind: 'people', multiple: true, selected: { people: [7] } })
 */
export function pickOrganization<K extends Kind>(
  options: PickOptions<K> & { multiple: true },
): Promise<Picked<K>[] | null>
export function pickOrganization<K extends Kind>(
  options: PickOptions<K> & { multiple?: false },
): Promise<Picked<K> | null>
export function pickOrganization(options: PickOptions & { multiple?: boolean }): Promise<unknown> {
  const { kind, multiple = false, title = titles[kind], selected, locked, disabled, list } = options
  return openDialog('Organization', {
    title,
    winId: 'organization',
    size: { width: multiple ? 720 : 430, height: 560, resizable: false },
    props: {
      type: kinds[kind],
      id: options.id ?? 'picker',
      smc: !multiple,
      idList: { depart: selected?.departments ?? [], meber: selected?.people ?? [] },
      closableId: { meber: locked ?? [] },
      delList: { depart: disabled?.departments ?? [], meber: disabled?.accounts ?? [] },
      isRemove: options.onlySelected,
      isFriend: options.friends,
      get_user_type: options.userType,
      isB: options.personnel,
      ...(list && handOver(list)),
    },
  })
}

/** Long lists don't fit into an address; they go through the storage, and the picker takes them out. */
function handOver(list: readonly object[]) {
  const externalListKey = `organization_${crypto.randomUUID()}`
  secureStorage.set(externalListKey, list)
  return { useExternalList: true, externalListKey }
}
