import { addDays, addMonths } from '../../ground/days.ts'

/** Where a contract stands, as the dictionary 合同状态 numbers it. */
export const ContractState = { running: 122, expired: 123, notBegun: 124 } as const
/** Contracts for good, or until some work is done, have neither a last day nor a term. */
export const isOpenEnded = (contract_type: number) => contract_type === 102 || contract_type === 103
/** 实习协议 and 劳务合同 make nobody an employee. */
export const isEmployment = (contract_type: number) => contract_type !== 104 && contract_type !== 105

/** How many months the terms of the dictionary 合同期限 last. */
export const MONTHS: Record<number, number> = { 111: 6, 112: 12, 113: 24, 114: 36, 115: 60, 116: 120 }
/** The last day of a term. Where its day doesn't come round, because that month is too short, it ends with the month. */
export function endOfTerm(start_date: string, months: number) {
  const round = addMonths(start_date, months)
  return round.slice(8) === start_date.slice(8) ? addDays(round, -1) : round
}
/** Who knows its first day and term knows the last day, too. */
export function endByTerm({
  contract_type,
  contract_period = 0,
  start_date,
}: Partial<Dates> & { contract_period?: number }) {
  const months = MONTHS[contract_period]
  return months && start_date && !isOpenEnded(contract_type!) ? endOfTerm(start_date, months) : ''
}
/** The term between two days, if there is one; many count the day on which it comes round as the last. */
export function periodOf({ start_date, end_date }: Pick<Dates, 'start_date' | 'end_date'>) {
  const isIt = ([, months]: [string, number]) =>
    [-1, 0].some((days) => addMonths(start_date, months, days) === end_date)
  return Number(Object.entries(MONTHS).find(isIt)?.[0] ?? 0)
}

export interface Dates {
  contract_type: number
  contract_status: number
  start_date: string
  end_date: string
  contract_dimission_date: string
  /** 1 where that is the last day on which it held, and not the first on which it didn't any more. */
  is_last_day?: number
  is_held?: number
}
/** One that was ended goes no further than it would have. */
export const lastDay = ({ end_date, contract_dimission_date: ended }: Dates) =>
  [ended, end_date].filter(Boolean).toSorted()[0] ?? ''

/** It still holds on the last day of its term, but not on the one as of which it was ended. */
export const firstWithout = ({ end_date, contract_dimission_date: ended, is_last_day }: Dates) =>
  [is_last_day ? addDays(ended, 1) : ended, end_date && addDays(end_date, 1)].filter(Boolean).toSorted()[0] ??
  ''

/** What the dates don't tell, because there is no last day or it is today, is as the department has it. */
export function contractStateOn(contract: Dates, today: string) {
  const [last, over] = [lastDay(contract), firstWithout(contract)]
  if (over && over <= today) return ContractState.expired
  if (contract.contract_status === ContractState.expired && !(last > today)) return ContractState.expired
  if (!last && contract.is_held) return ContractState.notBegun
  return contract.start_date > today ? ContractState.notBegun : ContractState.running
}

/** Of those that still hold, the last; or else the one that held longest, for a renewal may have ended before it began. */
function newestOf<C extends Dates>(contracts: readonly C[], today: string) {
  const untilWhen = (contract: C) => lastDay(contract) || contract.start_date
  return (
    contracts.findLast((one) => contractStateOn(one, today) !== ContractState.expired) ??
    contracts.toSorted((a, b) => untilWhen(a).localeCompare(untilWhen(b))).at(-1)
  )
}

/**
 * The one by which it is told whether somebody has a contract, of all his contracts from the first on; and the newest
 * of those that he has signed beside it, such as a 劳务合同. Neither follows or hides the other.
 */
export function presentOf<C extends Dates>(contracts: readonly C[], today: string) {
  const isOnWith =
    ({ start_date: day }: C) =>
    (one: C) =>
      // One that begins on the last day of another follows it.
      isEmployment(one.contract_type) && one.start_date <= day && (lastDay(one) || '9999') > day
  const isBeside = (one: C) => !isEmployment(one.contract_type) && contracts.some(isOnWith(one))
  const main = contracts.filter((one) => !isBeside(one))
  return { present: newestOf(main, today), beside: newestOf(contracts.filter(isBeside), today) }
}
