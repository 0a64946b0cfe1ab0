import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { datedChanges } from './dated-changes.ts'
import { once } from './once.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** What `records` gives, as far as it matters here. */
interface Kept {
  one(me: Reader, id: number): object
  find(me: Reader, id: number): object | undefined
  change(me: Reader, changes: never): void
  fields: object
}

/**
 * Rules that can change, while each day keeps those that held on it: what is changed today counts from today on.
 *
 *     const rules = withPast(house, 'overtime_rule_changes', 'overtime_rule_id', records(house, 'overtime_rules', …))
 *     rules.change(me, { overtime_rule_id, value })
 *     rules.on(me, overtime_rule_id, '2026-03-11') // as it was then
 *
 * Reports ask for many days, and read each rule once: `const ruleOn = rules.allOn(me)`.
 */
export function withPast<K extends Kept>(
  { service }: Pick<House, 'service'>,
  table: string,
  id: string,
  kept: K,
) {
  type Rule = ReturnType<K['one']>
  const past = datedChanges<Rule>({ service }, table)
  const written = (rule: object) =>
    Object.fromEntries(Object.entries(rule).filter(([name]) => name in kept.fields)) as Partial<Rule>

  function change(me: Reader, changes: never) {
    const about = changes[id] as number
    const before = kept.one(me, about)
    kept.change(me, changes)
    // Until its first change it was always like this.
    if (!past.of(me, about).length) past.add(me, { about, from: '', change: written(before) })
    past.add(me, { about, from: service.clock.today(), change: written(changes) })
  }
  function allOn(me: Reader) {
    const now = once((about: number) => kept.find(me, about) as Rule | undefined)
    const then = past.all(me)
    return (about: number, day: string): Rule | undefined => {
      const rule = now(about)
      return rule && { ...rule, ...then(about, day) }
    }
  }
  return {
    ...kept,
    change: change as K['change'],
    allOn,
    on: (me: Reader, about: number, day: string) => allOn(me)(about, day),
  }
}
