import type { Member } from '../../frame.ts'
import { asPlace } from '../../ground/regions.ts'
import type { Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'
import type { Salaries } from '../pay/salaries.ts'

/** What personnel files say of the blanks in contracts, by their keys; empty where they say nothing. */
export function openBlanks(employees: Employees, known: PeopleKnown, salaries: Salaries) {
  function pay(me: Reader, staff_id: number, day?: string) {
    if (!salaries.isMonthly(staff_id) || !salaries.mayKnow(me, staff_id)) return ''
    const { regular_salary, probation_salary } = salaries.wages(me, staff_id, day)
    return regular_salary || probation_salary
  }
  /** As he is and earns on the contract's first day, if it is known yet. */
  return (me: Reader, staff_id: number, day?: string): Record<string, string> => {
    const { work_city_cns, work_location, current_address, permanent_address } = employees.one(me, staff_id)
    const city = asPlace(work_city_cns)
    return {
      post: known.placeOn(me, staff_id, day).post_name,
      // Some write the city down once more.
      place: work_location.startsWith(String(work_city_cns[0])) ? work_location : city + work_location,
      pay: pay(me, staff_id, day),
      address: current_address || permanent_address,
    }
  }
}
type Reader = Pick<Member, 'staff_id' | 'customer_id'>
