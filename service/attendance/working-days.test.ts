/*
 * Holds `workingDays` to a slow count of the minutes outside work, over plans of nine days drawn
 * from a fixed seed. That count takes the beginnings of days from `begins` itself, so it proves
 * only that `beside` agrees with them and that no shift crosses one. The table at the end pins the
 * beginnings themselves.
 */
import { expect, it } from 'vitest'
import { addDays, dayNumber } from '../ground/days.ts'
import { momentAt } from './calendar.ts'
import { FREE_DAY, type PlannedDay } from './groups/groups-plans.ts'
import { DAY } from './shifts/shift.ts'
import { workingDays } from './working-days.ts'

const FIRST = '2026-03-02'
const shift = { shift_setting_id: 1, shift_name: '', shift_hours: 1, values: [] }
const rest = { open_rest_time: 0, rest_start_time: '', rest_end_time: '' }
/**
 * Hours may pass 24: `works(22, 30)` is 1320 to 1800, ending at 06:00 on the next day.
 */
const works = (from: number, to: number): PlannedDay => ({
  ...{ shift: { ...shift, ...rest }, work: [[from * 60, to * 60]] },
  ...{ minutes: (to - from) * 60, days: 1 },
})
const KINDS = [FREE_DAY, works(0, 8), works(6, 14), works(9, 18), works(12, 20), works(16, 24), works(22, 30)]

it('cuts any time as a plain count does, minute by minute', () => {
  // A fixed seed gives the same plans on each run, so a failure can be repeated.
  let state = 7
  const random = (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  for (let round = 0; round < 60; round++) {
    const plan: PlannedDay[] = []
    // Nobody works two shifts at once.
    for (let day = 0; day < 9; day++) {
      // Yesterday's end, seen from today's midnight: after 22-30 it is 360, which rules out 0-8
      // but still allows 6-14.
      const ends = (plan.at(-1)?.work[0]?.[1] ?? 0) - DAY
      const possible = KINDS.filter(({ work }) => !work.length || work[0]![0] >= ends)
      plan.push(possible[random(possible.length)]!)
    }
    const planned = (date: string) => plan[dayNumber(date) - dayNumber(FIRST)] ?? FREE_DAY
    const days = workingDays(planned, () => undefined)
    // `begins` counts from each day's own midnight and can be negative; here all are put on one
    // scale from `FIRST`.
    const begins = plan.map((_, day) => day * DAY + days.begins(addDays(FIRST, day)))
    const isWork = (minute: number) =>
      plan.some(({ work }, day) =>
        work.some(([from, to]) => from <= minute - day * DAY && minute - day * DAY < to),
      )

    // Starts on days 2 to 5 and lasts at most 1440 minutes, so planned days lie on both sides.
    const start = 2 * DAY + random(4 * DAY)
    const end = start + 1 + random(DAY)
    const expected: Record<string, number> = {}
    for (let minute = start; minute < end; minute++) {
      if (isWork(minute)) continue
      const date = addDays(
        FIRST,
        begins.findLastIndex((one) => one <= minute),
      )
      expected[date] = (expected[date] ?? 0) + 1
    }
    const counted: Record<string, number> = {}
    for (const { date, from, to } of days.beside(momentAt(FIRST, start), momentAt(FIRST, end)))
      counted[date] = (counted[date] ?? 0) + to - from
    expect(counted).toEqual(expected)
    // Nobody comes to his shift, or leaves it, on another day.
    for (const [day, { work }] of plan.entries())
      for (const [from, to] of work) {
        expect(begins[day]).toBeLessThanOrEqual(day * DAY + from)
        // The last day has no next beginning to compare with.
        if (day < 8) expect(begins[day + 1]).toBeGreaterThanOrEqual(day * DAY + to)
      }
  }
})

// Beginnings are in hours: -3 is 21:00 on the evening before, and 7.5 lies midway between 06:00
// and 09:00.
it.each<[string, yesterday: PlannedDay, today: PlannedDay, begins: number]>([
  ['after a free one', FREE_DAY, works(9, 18), 0],
  ['when the group says', works(9, 18), works(9, 18), 5],
  ['well before an early shift', works(9, 18), works(6, 14), 3],
  ['on the evening before one that begins at midnight', works(9, 18), works(0, 8), -3],
  ['well after a night', works(22, 30), FREE_DAY, 11],
  ['halfway between a night and the next shift', works(22, 30), works(9, 18), 7.5],
])('begins a day %s', (_, yesterday, today, begins) => {
  const days = workingDays(
    (date) => (date < FIRST ? yesterday : today),
    () => undefined,
  )
  expect(days.begins(FIRST) / 60).toBe(begins)
})
