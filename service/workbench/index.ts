import type { House } from '../house.ts'
import { applications } from './applications.ts'
import { messages } from './messages.ts'
import { todos } from './todos.ts'

/** What people start from: their applications, what they have to do, and what the company has told them. */
export function workbench(house: House) {
  for (const part of [applications, todos, messages]) part(house)
}
