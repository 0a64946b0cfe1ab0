import type { Frame, Member } from '../frame.ts'
import type { Right } from '../people/rights.ts'

/** What a reply was made from, and how new it is: clients compare it with what they are told of changes. */
export interface Sources {
  at: number
  of: string[]
}

interface Call {
  me: Member | null
  right?: Right
  /** By company and kind: whose records were looked at, 0 for everybody's. */
  of: Map<string, Set<number>>
}
interface Reader {
  account: number
  /** Whose records he reads, and by which rights; what everybody may see needs none. */
  whose: Map<number, Set<Right | undefined>>
}
interface Surroundings {
  /** Whether he works in his company, and has the right. */
  may(staff_id: number, right?: Right): boolean
  deliver(account: number, frame: Frame): void
  afterCommit(work: () => void): void
}

/** Kinds of record that many others are shown with: who works where and under which name, and what departments there are. */
export const PEOPLE = 'people'
export const DEPARTMENTS = 'departments'
/** What somebody may do; whatever he was shown by a right has to be looked at again. */
export const RIGHTS = 'rights'
/** What day it is, for what is told in days from now. */
export const DAY = 'day'

/** What happens within this time is told at once, in milliseconds. */
const TOGETHER = 200
/** Of more people than these it is only told that there were some. */
const MOST_NAMED = 20
const EVERYBODY = 0

/**
 * Tells open windows that something they show has changed. Nobody has to say who shows what: every reply names what it
 * was made from, and whoever got it hears of changes to that, as long as he may read it. A push holds kinds of records
 * and whose they are, nothing of what stands in them:
 *
 *     { action: 'record_changes', at: 1773194400007, of: ['20001/work_history/30012', '20001/jobs'] }
 *
 * `records` takes part by itself. A module with tables of its own says two words:
 *
 *     service.news.read(me.customer_id, 'notices')
 *     service.news.changed(me.customer_id, 'notices')
 */
export class News {
  readonly #around: Surroundings
  /** Counts changes, and goes on after a restart. */
  #at = Date.now()
  #call: Call | undefined
  /** By company and kind, then by `staff_id`. */
  readonly #readers = new Map<string, Map<number, Reader>>()
  #news = new Map<string, Set<number>>()
  #timer: NodeJS.Timeout | undefined

  constructor(around: Surroundings) {
    this.#around = around
  }

  /** Does what a call asks for, perhaps one for people with a right only, and gives what its answer was made from. */
  follow<T>(me: Member | null, work: () => T, right?: Right): { result: T; sources?: Sources } {
    const call: Call = (this.#call = { me, right, of: new Map() })
    try {
      const result = work()
      if (!me || !call.of.size) return { result }
      this.#remember(me, call)
      return { result, sources: { at: this.#at, of: [...call.of].flatMap(namesOf) } }
    } finally {
      this.#call = undefined
    }
  }

  /** The running call looks at records of a kind, perhaps only at those of one employee. */
  read(customer_id: number, kind: string, staff_id = EVERYBODY) {
    const call = this.#call
    if (call?.me?.customer_id === customer_id) add(call.of, `${customer_id}/${kind}`, staff_id)
  }

  /** Something is different once the running call has succeeded. */
  changed(customer_id: number, kind: string, staff_id = EVERYBODY) {
    this.#around.afterCommit(() => {
      this.#at++
      add(this.#news, `${customer_id}/${kind}`, staff_id)
      this.#timer ??= setTimeout(() => this.#tell(), TOGETHER).unref()
    })
  }

  stop() {
    clearTimeout(this.#timer)
  }

  #remember({ staff_id, staff_account_id: account }: Member, { of, right }: Call) {
    for (const [kind, people] of of) {
      const readers = this.#readers.get(kind) ?? new Map<number, Reader>()
      this.#readers.set(kind, readers)
      const { whose } = readers.get(staff_id) ?? { whose: new Map<number, Set<Right | undefined>>() }
      readers.set(staff_id, { account, whose })
      for (const one of people) add(whose, one, right)
    }
  }

  #tell() {
    this.#timer = undefined
    const told = new Map<number, Set<string>>()
    for (const [kind, changed] of this.#news)
      for (const [staff_id, { account, whose }] of this.#readers.get(kind) ?? []) {
        const may = (one: number) =>
          [...(whose.get(one) ?? [])].filter((right) => this.#around.may(staff_id, right))
        const rights = may(EVERYBODY)
        // Whose records have changed is only for those who need a right to see them all.
        const isNamed = rights.some(Boolean) && changed.size <= MOST_NAMED
        const touched = (one: number) => changed.has(one) || changed.has(EVERYBODY)
        const own = () => [...whose.keys()].filter((one) => touched(one) && may(one).length)
        const people = isNamed ? changed : rights.length ? [EVERYBODY] : own()
        for (const name of namesOf([kind, people])) add(told, account, name)
      }
    this.#news = new Map()
    for (const [account, of] of told)
      this.#around.deliver(account, { action: 'record_changes', at: this.#at, of: [...of] })
  }
}

function add<K, V>(sets: Map<K, Set<V>>, key: K, value: V) {
  const set = sets.get(key)
  if (set) set.add(value)
  else sets.set(key, new Set([value]))
}
const namesOf = ([kind, people]: readonly [string, Iterable<number>]) =>
  [...people].map((staff_id) => (staff_id === EVERYBODY ? kind : `${kind}/${staff_id}`))
