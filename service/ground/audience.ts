import type { InferOutput } from 'valibot'
import { object } from 'valibot'
import { ids, orNum } from '../input.ts'
import type { People, Staff } from '../people/directory.ts'

/**
 * Whom a notice, form or rule is for: everybody, departments with those below them, and single people. A record keeps
 * it as a field, `for: audience`, and it also holds for those who come later.
 */
export const audience = object({ all: orNum(), departs: ids, staff: ids })
export type Audience = InferOutput<typeof audience>

/** Everybody who is meant now, each once. */
export function audienceOf(people: People, customer_id: number, { all, departs, staff }: Audience): Staff[] {
  if (all) return people.colleagues(customer_id)
  const named = new Set([
    ...staff,
    ...departs.flatMap((id) => people.membersOf(id, { deep: true }).map((one) => one.staff_id)),
  ])
  return people.colleagues(customer_id).filter((one) => named.has(one.staff_id))
}

export function isMeant(people: People, who: Staff, { all, departs, staff }: Audience): boolean {
  if (all || staff.includes(who.staff_id)) return true
  // Who is in no department yet belongs to the company itself.
  let place = people.department(who.depart_id) ?? people.root(who.customer_id)
  while (place && !departs.includes(place.depart_id)) place = people.department(place.parent_id)
  return place !== undefined
}
