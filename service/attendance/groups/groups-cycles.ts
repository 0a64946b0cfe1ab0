import type { House } from '../../house.ts'
import { dayAfter, dayBefore, endOfNextMonth } from '../../ground/days.ts'
import type { GroupEvents } from './groups-events.ts'
import { heldOn } from './groups-history.ts'
import { once } from '../../ground/once.ts'
import {
  type AttendancePlan,
  cyclesOf,
  firstDayAnew,
  isPainted,
  ROSTERS,
  type ShiftCycle,
} from './groups-plans.ts'

/** Which cycle somebody follows in a group, and since when. */
interface Followed {
  attendance_group_id: number
  from_date: string
  /** 0 for none. */
  shift_cycle_id: number
  /** When its first day was, or would have been. */
  first_date: string
}

/** Who follows which cycle in each of the groups in which he ever attends. */
export function openCycles(
  { service, people }: Pick<House, 'service' | 'people'>,
  { replanned }: GroupEvents,
) {
  const { db, clock, news } = service
  /** The newest first. */
  const of = (staff_id: number) =>
    db
      .prepare<[number], Followed>(
        `SELECT attendance_group_id, from_date, shift_cycle_id, first_date
         FROM followed_cycles WHERE staff_id = ? ORDER BY from_date DESC`,
      )
      .all(staff_id)
  const held = (his: typeof of) => (staff_id: number, attendance_group_id: number, date?: string) =>
    heldOn(
      his(staff_id).filter((one) => one.attendance_group_id === attendance_group_id),
      date,
    )
  const on = held(of)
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

  const write = (staff_id: number, followed: Followed) =>
    db
      .prepare(
        `INSERT OR REPLACE INTO followed_cycles (staff_id, attendance_group_id, from_date, shift_cycle_id, first_date)
         VALUES (@staff_id, @attendance_group_id, @from_date, @shift_cycle_id, @first_date)`,
      )
      .run({ ...followed, staff_id })
  /** From a date on somebody's shifts in that group follow it. */
  function follow(staff_id: number, attendance_group_id: number, shift_cycle_id: number, from_date: string) {
    db.prepare(
      'DELETE FROM followed_cycles WHERE staff_id = ? AND attendance_group_id = ? AND from_date >= ?',
    ).run(staff_id, attendance_group_id, from_date)
    write(staff_id, { attendance_group_id, from_date, shift_cycle_id, first_date: from_date })
    news.changed(people.staff(staff_id)!.customer_id, ROSTERS)
    replanned.tell([staff_id], from_date)
  }
  /** He doesn't follow his cycle there any more. What it has filled of this month and the next stays. */
  function unfollow(staff_id: number, attendance_group_id: number) {
    const began = on(staff_id, attendance_group_id)?.from_date ?? ''
    const after = dayAfter(endOfNextMonth(clock.today()))
    follow(staff_id, attendance_group_id, 0, began > after ? began : after)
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
      if (on(staff_id, attendance_group_id)?.shift_cycle_id === shift_cycle_id)
        unfollow(staff_id, attendance_group_id)
  }
  /** It has more or fewer days from a date on: whoever follows it goes on where he is. */
  function resize(before: ShiftCycle, after: ShiftCycle, attendance_group_id: number, from_date: string) {
    for (const staff_id of followersOf(before.shift_cycle_id)) {
      const now = on(staff_id, attendance_group_id, from_date)
      if (now?.shift_cycle_id === before.shift_cycle_id)
        write(staff_id, {
          ...now,
          from_date,
          first_date: firstDayAnew(before, after, now.first_date, from_date),
        })
    }
  }

  return {
    all: () => held(once(of)),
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
    /** A group has another plan than before, from a date on; on that day it went by the one that is `running`. */
    replace(
      attendance_group_id: number,
      before: AttendancePlan,
      after: AttendancePlan,
      from_date: string,
      running = before,
    ) {
      const kept = new Map(cyclesOf(after).map((one) => [one.shift_cycle_id, one]))
      /** Days that are painted begin empty, though a group keeps its cycles for when they aren't any more. */
      function filledUntil(cycle: ShiftCycle, { is_auto_monthly }: ShiftCycle) {
        if (isPainted(after)) return isPainted(before) ? cycle.fills_until : dayBefore(from_date)
        const known = isPainted(before) ? '' : cycle.fills_until
        return is_auto_monthly ? '' : known || endOfNextMonth(clock.today())
      }
      for (const cycle of cyclesOf(before)) {
        const now = kept.get(cycle.shift_cycle_id)
        if (!now) {
          drop(cycle, attendance_group_id)
          continue
        }
        now.fills_until = filledUntil(cycle, now)
        const known = cyclesOf(running).find((one) => one.shift_cycle_id === cycle.shift_cycle_id)
        if (now.set_shift.length !== cycle.set_shift.length)
          resize(known ?? cycle, now, attendance_group_id, from_date)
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
