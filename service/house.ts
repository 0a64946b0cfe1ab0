import { Service } from './frame.ts'
import { Notices } from './notices/notices.ts'
import { People } from './people/directory.ts'
import { seedPeople } from './people/seed.ts'

/**
 * What every module of the service gets: a module is a function `chat(house)` that adds its calls,
 * listed in `modules.ts`. What others need of a module becomes a field here.
 */
export interface House {
  service: Service
  people: People
  badges: Badges
  notices: Notices
}

/** Numbers on the main window's navigation; each module adds what it has waiting for a person. */
export class Badges {
  readonly #counters: {
    badge: Badge
    count: (me: { staff_id: number; staff_account_id: number }) => number
  }[] = []
  add(badge: Badge, count: (me: { staff_id: number; staff_account_id: number }) => number) {
    this.#counters.push({ badge, count })
  }
  of(me: { staff_id: number; staff_account_id: number }): Record<Badge, number> {
    const sums = { message_num: 0, approval_num: 0, book_num: 0 }
    for (const { badge, count } of this.#counters) sums[badge] += count(me)
    return sums
  }
}
export type Badge = 'message_num' | 'approval_num' | 'book_num'

export interface HouseOptions {
  /** The database file; a house in memory without one. */
  file?: string
  /** How many people the first company starts with. */
  people?: number
}

export function openHouse({ file, people: size }: HouseOptions = {}): House {
  const service = new Service(file)
  const people = new People(service)
  seedPeople(service, people, size)
  return { service, people, badges: new Badges(), notices: new Notices(service, people) }
}
