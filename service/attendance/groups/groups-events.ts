import { event } from '../../ground/events.ts'

/** What others hear of groups. */
export const groupEvents = () => ({
  /** People's days are planned otherwise, from one to another. */
  replanned: event<[staff_ids: readonly number[], first: string, last?: string]>(),
  /** Somebody turns out to have begun or left on a day that is over, perhaps only for the days before another. */
  changedSince: event<[staff_id: number, date: string, until?: string]>(),
})
export type GroupEvents = ReturnType<typeof groupEvents>
