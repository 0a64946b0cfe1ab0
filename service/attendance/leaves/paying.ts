import { rounded } from '../calendar.ts'

/** Hours that can be used from one day to another. */
export interface Grant {
  vacation_balance_id: number
  hours: number
  start_date: string
  end_date: string
}

/** Hours that somebody takes on a day. */
export interface Take {
  /** The request or deduction that they belong to. */
  taken_by: number
  date: string
  hours: number
}

export interface Payment {
  grant: Grant
  taken_by: number
  hours: number
}

/**
 * Who pays for what: each day is paid with what can be used then, and of that with what ends first, in whatever order
 * grants and requests came. No other order pays for more.
 */
export function settle(grants: readonly Grant[], takes: readonly Take[]) {
  const all = grants.toSorted(
    (one, other) =>
      order(one.end_date, other.end_date) || order(one.vacation_balance_id, other.vacation_balance_id),
  )
  const left = all.map(({ hours }) => hours)
  const payments: Payment[] = []
  let unpaid = 0
  /** Those before it are used up or over. */
  let first = 0
  for (const { taken_by, date, hours } of takes.toSorted((one, other) => order(one.date, other.date))) {
    while (first < all.length && (left[first]! <= 0 || all[first]!.end_date < date)) first++
    let due = hours
    for (let at = first; due > 0 && at < all.length; at++) {
      const grant = all[at]!
      const paid = grant.start_date <= date ? Math.min(due, left[at]!) : 0
      if (paid <= 0) continue
      payments.push({ grant, taken_by, hours: paid })
      left[at] = exact(left[at]! - paid)
      due = exact(due - paid)
    }
    unpaid += due
  }
  return { payments, unpaid: rounded(unpaid) }
}

const order = <T extends string | number>(one: T, other: T) => (one < other ? -1 : one > other ? 1 : 0)
/** Thirds of an hour leave nothing behind. */
const exact = (hours: number) => Math.round(hours * 1e6) / 1e6
