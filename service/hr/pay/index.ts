import type { House } from '../../house.ts'
import { openSalaries } from './salaries.ts'
import { paySlips } from './slips.ts'

/** What people earn, and what they are told of it. */
export function openPay(house: House) {
  const salaries = openSalaries(house)
  paySlips(house, salaries)
  return salaries
}
