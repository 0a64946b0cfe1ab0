import { once } from '../../ground/once.ts'

/** What held on a day; without one, what will hold once the last change counts. */
type Held<T> = (id: number, date?: string) => T | undefined

/**
 * Answers for a day from all that somebody or some group has had, `of` each the newest first:
 *
 *     memberships.on(staff_id, '2026-03-11')?.attendance_group_id
 *     const memberOn = memberships.all() // for many people and days: each is looked up once
 */
export function history<T extends { from_date: string }>(of: (id: number) => readonly T[]) {
  const held =
    (read: typeof of): Held<T> =>
    (id, date = '9999') =>
      read(id).find(({ from_date }) => from_date <= date)
  return { on: held(of), all: () => held(once(of)) }
}
