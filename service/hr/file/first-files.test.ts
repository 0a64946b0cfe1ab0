/*
 * Moves the clock through six years in steps of nine days and checks that the made-up contracts
 * move along with it.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { addDays } from '../../ground/days.ts'
import { SOON } from '../roster/roster-counts.ts'
import { firstFile } from './first-files.ts'

it('starts with one contract that soon ends and one that has ended, on whatever day', () => {
  const house = openTestHouse()
  const { clock } = house.service
  const everybody = house.people.everybody().toSorted((a, b) => a.entry_date.localeCompare(b.entry_date))
  for (let day = '2026-01-01'; day < '2032-01-01'; day = addDays(day, 9)) {
    clock.set(Date.parse(`${day}T12:00:00`))
    // Numbers start at 1 in order of entry, as firstFile picks its two special contracts by
    // number.
    const ends = everybody
      .map((staff, index) => firstFile(house, staff, index + 1).contract_end_time)
      .filter((end) => end && end <= addDays(day, SOON))
    // One false for the contract that still runs, one true for the one that is over.
    expect(ends.map((end) => end < day).sort(), day).toEqual([false, true])
  }
})
