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
  /** The grant that is taken back with it, or 0: that pays before any other. */
  undoes?: number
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
  function pay(at: number, taken_by: number, due: number) {
    const hours = Math.min(due, left[at]!)
    if (hours <= 0) return due
    payments.push({ grant: all[at]!, taken_by, hours })
    left[at] = exact(left[at]! - hours)
    return exact(due - hours)
  }
  const others = takes.map((take) => {
    const { undoes, taken_by, hours } = take
    if (!undoes) return take
    const own = all.flatMap(({ vacation_balance_id: id }, at) => (id === undoes ? at : []))
    return { ...take, hours: own.reduce((due, at) => pay(at, taken_by, due), hours) }
  })
  let unpaid = 0
  /** Those before it are used up or over. */
  let first = 0
  for (const { taken_by, date, hours } of others.toSorted((one, other) => order(one.date, other.date))) {
    while (first < all.length && (left[first]! <= 0 || all[first]!.end_date < date)) first++
    let due = hours
    for (let at = first; due > 0 && at < all.length; at++) {
      if (all[at]!.start_date <= date) due = pay(at, taken_by, due)
    }
    unpaid += due
  }
  return { payments, unpaid: rounded(unpaid) }
}

const order = <T extends string | number>(one: T, other: T) => (one < other ? -1 : one > other ? 1 : 0)
/** Thirds of an hour leave nothing behind. */
const exact = (hours: number) => Math.round(hours * 1e6) / 1e6
