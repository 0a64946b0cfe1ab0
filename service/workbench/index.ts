import type { House } from '../house.ts'
import { applications } from './applications.ts'
import { todos } from './todos.ts'

/** What people start from: their applications, and what they have to do. */
export function workbench(house: House) {
  for (const part of [applications, todos]) part(house)
}
