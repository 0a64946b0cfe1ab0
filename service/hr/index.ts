import type { House } from '../house.ts'
import { hrOptions } from './options.ts'
import { workHistory } from './work-history.ts'

/** Personnel files and what happens to people between their first and last day. */
export function hr(house: House) {
  hrOptions(house)
  workHistory(house)
}
