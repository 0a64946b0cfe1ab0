import { once } from '../../ground/once.ts'
import type { People } from '../../people/directory.ts'

/** For whom a group is. */
export interface GroupScope {
  /** Departments with all below them. */
  departs: readonly number[]
  /** People who attend by themselves, wherever they work. */
  staff: readonly number[]
  /** People of those departments who don't attend in this group. */
  leftOut: readonly number[]
  /** People who needn't attend at all. */
  exempt: readonly number[]
}

/** Somebody with the departments that he belongs to: his own, the one above it, up to the company. */
export interface MemberPlace {
  staff_id: number
  departs: readonly number[]
}

/** A department with those above it. Who is in none yet, 0, stands below the company itself. */
export function departsOf(people: People, customer_id: number) {
  const all = people.departments(customer_id)
  const above = new Map(all.map((one) => [one.depart_id, one.parent_id]))
  const upFrom = once((depart_id: number): number[] =>
    above.has(depart_id) ? [depart_id, ...upFrom(above.get(depart_id)!)] : [],
  )
  return (depart_id: number) => upFrom(depart_id || (all[0]?.depart_id ?? 0))
}
/** Where everybody of a company works. */
export function placesIn(people: People, customer_id: number): MemberPlace[] {
  const departs = departsOf(people, customer_id)
  return people
    .colleagues(customer_id)
    .map(({ staff_id, depart_id }) => ({ staff_id, departs: departs(depart_id) }))
}

/** Through which of the departments somebody belongs to a group: the nearest, 0 for none. */
export const throughDepartment = ({ departs }: MemberPlace, chosen: readonly number[]) =>
  departs.find((one) => chosen.includes(one)) ?? 0

/** Who attends by a scope: through which department, or 0 for who does by himself. */
export function attendants(
  { departs, staff, leftOut, exempt }: GroupScope,
  everybody: readonly MemberPlace[],
) {
  const found = new Map<number, number>()
  const never = new Set(exempt)
  const not = new Set(leftOut)
  const alone = new Set(staff)
  for (const place of everybody) {
    const { staff_id } = place
    if (never.has(staff_id)) continue
    const through = throughDepartment(place, departs)
    if (alone.has(staff_id)) found.set(staff_id, 0)
    else if (through && !not.has(staff_id)) found.set(staff_id, through)
  }
  return found
}

interface Joining {
  attendance_group_id: number
  join_attendance_depart: readonly number[]
  /** Those of its departments whose newcomers join by themselves. */
  auto_join_depart_ids: readonly number[]
}

/** What becomes of somebody who is new at a place: the nearest department that any group has decides. */
export function newcomerAt({ departs }: Pick<MemberPlace, 'departs'>, groups: readonly Joining[]) {
  const depart_id =
    departs.find((one) => groups.some((group) => group.join_attendance_depart.includes(one))) ?? 0
  const group = groups.find((one) => one.auto_join_depart_ids.includes(depart_id))
  return { depart_id, attendance_group_id: group?.attendance_group_id ?? 0 }
}
