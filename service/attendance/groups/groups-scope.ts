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
interface MemberPlace {
  staff_id: number
  departs: readonly number[]
}

/** A department with those above it. Who is in none yet, 0, stands below the company itself. */
export function departsOf(people: People, customer_id: number) {
  const upFrom = once((depart_id: number): number[] => {
    const found = people.department(depart_id)
    return found ? [depart_id, ...upFrom(found.parent_id)] : []
  })
  return (depart_id: number) => upFrom(depart_id || (people.root(customer_id)?.depart_id ?? 0))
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
  no_join_attendance_personnel: readonly number[]
}

/** In which group somebody attends, 0 for none. */
export interface AttendedPlace {
  attendance_group_id: number
  /** Through which of its departments, 0 for who attends by himself; without a group, the one in which he needn't. */
  depart_id: number
}
export const NOWHERE: AttendedPlace = { attendance_group_id: 0, depart_id: 0 }
export const isSame = (one: AttendedPlace, other: AttendedPlace) =>
  one.attendance_group_id === other.attendance_group_id && one.depart_id === other.depart_id

/** The nearest of somebody's departments that any group has; 0 if there is none. */
export const nearestIn = ({ departs }: Pick<MemberPlace, 'departs'>, groups: readonly Joining[]) =>
  departs.find((one) => groups.some((group) => group.join_attendance_depart.includes(one))) ?? 0

/**
 * Where somebody attends who comes to a place: as was last decided about him there, else like everybody who is new. What
 * was `decided` has the newest first.
 */
export function attendsAt(
  place: MemberPlace,
  groups: readonly Joining[],
  decided: readonly AttendedPlace[],
): AttendedPlace {
  const groupOf = ({ attendance_group_id: id }: AttendedPlace) =>
    groups.find((one) => one.attendance_group_id === id)
  const [last = NOWHERE] = decided
  // Who attends by himself goes on doing so.
  if (!last.depart_id && groupOf(last)) return last
  const depart_id = nearestIn(place, groups)
  if (!depart_id) return NOWHERE
  const known = decided.find(
    (one) =>
      one.depart_id === depart_id &&
      (!one.attendance_group_id || groupOf(one)?.join_attendance_depart.includes(depart_id)),
  )
  if (known && !known.attendance_group_id) return known
  const group = known
    ? groupOf(known)
    : groups.find(({ auto_join_depart_ids }) => auto_join_depart_ids.includes(depart_id))
  return group && !group.no_join_attendance_personnel.includes(place.staff_id)
    ? { attendance_group_id: group.attendance_group_id, depart_id }
    : NOWHERE
}
