import type { House } from '../../house.ts'
import { dayAfter, endOfNextMonth } from '../calendar.ts'
import type { GroupEvents } from './groups-events.ts'
import { history } from './groups-history.ts'
import { cyclesOf, type AttendancePlan, ROSTERS, type ShiftCycle } from './groups-plans.ts'

/** Who follows which cycle of his group, and since when; 0 stands for none. */
export function openCycles(
  { service, people }: Pick<House, 'service' | 'people'>,
  { replanned }: GroupEvents,
) {
  const { db, clock, news } = service
  const { on, all } = history((staff_id) =>
    db
      .prepare<[number], { shift_cycle_id: number; from_date: string }>(
        'SELECT shift_cycle_id, from_date FROM followed_cycles WHERE staff_id = ? ORDER BY from_date DESC',
      )
      .all(staff_id),
  )
  /** Everybody who has ever followed one. */
  const followersOf = (shift_cycle_id: number) =>
    db
      .prepare<[number], number>('SELECT DISTINCT staff_id FROM followed_cycles WHERE shift_cycle_id = ?')
      .pluck()
      .all(shift_cycle_id)
  /** Those that a group doesn't have any more, or all such. */
  const former = (attendance_group_id = 0) =>
    db
      .prepare<[object], string>(
        'SELECT data FROM former_cycles WHERE @attendance_group_id IN (0, attendance_group_id)',
      )
      .pluck()
      .all({ attendance_group_id })
      .map((data) => JSON.parse(data) as ShiftCycle)

  /** From a date on somebody's shifts follow it. */
  function follow(staff_id: number, shift_cycle_id: number, from_date: string) {
    db.prepare('DELETE FROM followed_cycles WHERE staff_id = ? AND from_date >= ?').run(staff_id, from_date)
    db.prepare('INSERT INTO followed_cycles VALUES (?, ?, ?)').run(staff_id, from_date, shift_cycle_id)
    news.changed(people.staff(staff_id)!.customer_id, ROSTERS)
    replanned.tell([staff_id], from_date)
  }
  /** He doesn't follow his cycle any more. What it has filled of this month and the next stays. */
  function unfollow(staff_id: number) {
    const began = on(staff_id)?.from_date ?? ''
    const after = dayAfter(endOfNextMonth(clock.today()))
    follow(staff_id, 0, began > after ? began : after)
  }

  /** Whoever follows it keeps the months that it has filled. */
  function drop(cycle: ShiftCycle, attendance_group_id: number) {
    const { shift_cycle_id } = cycle
    db.prepare('INSERT OR REPLACE INTO former_cycles VALUES (?, ?, ?)').run(
      shift_cycle_id,
      attendance_group_id,
      JSON.stringify(cycle),
    )
    for (const staff_id of followersOf(shift_cycle_id))
      if (on(staff_id)?.shift_cycle_id === shift_cycle_id) unfollow(staff_id)
  }

  return {
    on,
    all,
    former,
    follow,
    unfollow,
    /** The cycles of a plan get the numbers by which people follow them. */
    number(plan: AttendancePlan) {
      for (const cycle of cyclesOf(plan))
        cycle.shift_cycle_id ||= Number(
          db.prepare('INSERT INTO shift_cycles DEFAULT VALUES').run().lastInsertRowid,
        )
    },
    /** A group has another plan than before. */
    replace(attendance_group_id: number, before: AttendancePlan, after: AttendancePlan) {
      const kept = new Map(cyclesOf(after).map((one) => [one.shift_cycle_id, one]))
      for (const cycle of cyclesOf(before)) {
        const now = kept.get(cycle.shift_cycle_id)
        if (now)
          now.fills_until = now.is_auto_monthly ? '' : cycle.fills_until || endOfNextMonth(clock.today())
        else drop(cycle, attendance_group_id)
      }
    },
    /** Whose months may still be filled with a shift by a cycle that is gone. */
    formerlyFilledWith: (shift_setting_id: number) =>
      former()
        .filter(({ set_shift }) => set_shift.some((day) => Number(day.shift_setting_id) === shift_setting_id))
        .flatMap(({ shift_cycle_id }) => followersOf(shift_cycle_id)),
  }
}
export type Cycles = ReturnType<typeof openCycles>
