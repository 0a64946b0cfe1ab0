import type { Id } from '@bridge'
import { isEmpty } from './fields.ts'
import { StaffStatus } from './hr-options.ts'

/** What somebody wrote into a table of pay items, by item. */
export type Amounts = Record<string, Id>

/** What somebody earns while he is on probation, and after it. */
export type PayState = 'probation' | 'regular'
/** Nothing is set for who is leaving. */
export const payStateOf = (employee_status: Id) =>
  (({ [StaffStatus.probation]: 'probation', [StaffStatus.regular]: 'regular' }) as Record<number, PayState>)[
    Number(employee_status)
  ]

/**
 * What is sent of pay items, beside what is earned already: all of them, and which ones are `written`. Where the amount
 * stays the same, nothing was. Also 0 is one. A form without the table has no amounts.
 */
export function sentPay(items: readonly { field_id: Id; earned: Id }[], amounts: Amounts = {}) {
  const list = items.map(({ field_id, earned }) => {
    const amount = amounts[field_id]
    return { field_id, salary: Number(isEmpty(amount) ? earned : amount) || 0 }
  })
  const isWritten = ({ field_id, earned }: (typeof items)[number]) =>
    !isEmpty(amounts[field_id]) && (isEmpty(earned) || Number(amounts[field_id]) !== Number(earned))
  return { list, written: items.filter(isWritten).map(({ field_id }) => field_id) }
}
