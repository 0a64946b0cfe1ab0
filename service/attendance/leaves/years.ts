import type { Staff } from '../../people/directory.ts'
import { HOURS_A_DAY } from '../calendar.ts'

/** What a year in the company brings. It is worked out each time, so it follows the file of its owner. */
interface YearlyGrant {
  vacation_balance_id: number
  year: number
  hours: number
  start_date: string
  end_date: string
}

/** No record stands behind such a grant: its number tells whose it is, and of which year. */
const YEARS = 10_000
const numberOf = (staff_id: number, year: number) => -(staff_id * YEARS + year)
export const ownerOf = (vacation_balance_id: number) => ({
  staff_id: Math.floor(-vacation_balance_id / YEARS),
  year: -vacation_balance_id % YEARS,
})

export const yearOf = (date: string) => Number(date.slice(0, 4))

/**
 * Five days after the first year in the company, one more for each further year, fifteen at most. Nobody knows what
 * somebody had taken of a year's leave who was entered after it.
 */
export function yearlyGrants(
  { staff_id, entered }: Pick<Staff, 'staff_id' | 'entered'>,
  since: string,
  first: number,
  last: number,
): YearlyGrant[] {
  const grants: YearlyGrant[] = []
  for (let year = Math.max(first, yearOf(entered)); year <= last; year++) {
    const years = year - yearOf(since)
    if (years >= 1 && years <= 100)
      grants.push({
        vacation_balance_id: numberOf(staff_id, year),
        year,
        hours: Math.min(15, 4 + years) * HOURS_A_DAY,
        start_date: `${year}-01-01`,
        end_date: `${year + 1}-03-31`,
      })
  }
  return grants
}
