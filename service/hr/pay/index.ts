import type { House } from '../../house.ts'
import type { Employees } from '../employees/employees.ts'
import { openSalaries } from './salaries.ts'
import { paySlips } from './slips.ts'

/** What people earn, and what they are told of it. */
export function openPay(house: House, employees: Employees) {
  const salaries = openSalaries(house, employees)
  paySlips(house, salaries)
  return salaries
}
