import type { Member } from '../frame.ts'

/** The numbers on the main window's navigation: messages, approvals, address book. */
type Badge = 'message_num' | 'approval_num' | 'book_num'

type Person = Pick<Member, 'staff_id' | 'staff_account_id'>
type Count = (me: Person) => number

/** Each module adds what it has waiting for a person. */
export class Badges {
  readonly #counts: [Badge, Count][] = []

  add = (badge: Badge, count: Count) => void this.#counts.push([badge, count])

  of(me: Person): Record<Badge, number> {
    const sums = { message_num: 0, approval_num: 0, book_num: 0 }
    for (const [badge, count] of this.#counts) sums[badge] += count(me)
    return sums
  }
}
