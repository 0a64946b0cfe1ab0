import { isDeepStrictEqual } from 'node:util'
import { once } from '../../ground/once.ts'
import type { House } from '../../house.ts'
import { heldOn } from './groups-history.ts'
import { type AttendancePlan, AttendanceType } from './groups-plans.ts'
import { groupFields, type GroupRecord } from './groups-records.ts'

/** A group with its plan. */
type PlannedGroup = GroupRecord & AttendancePlan & { attendance_group_id: number }

/** What tells the entries of a list apart: days of a week, dates, cycles, or simply numbers. */
function keyOf(entry: unknown) {
  const { weekday, date, shift_cycle_id } = Object(entry) as Record<string, unknown>
  return weekday ?? date ?? shift_cycle_id ?? entry
}
/** A list as it is at another time, with what has come, gone or changed from `before` to `after`. */
function listAt(then: unknown[], before: unknown[], after: unknown[]) {
  const inList = (list: unknown[], entry: unknown) => list.find((one) => keyOf(one) === keyOf(entry))
  const kept = after.flatMap((entry) =>
    isDeepStrictEqual(entry, inList(before, entry)) ? (inList(then, entry) ?? []) : [entry],
  )
  return [...kept, ...then.filter((entry) => ![before, after].some((list) => inList(list, entry)))]
}
/** The same for those fields of a record that were changed. */
function recordAt(then: object, before: object, after: object, names = Object.keys(after)) {
  const valueAt = (name: string) => {
    const [value, was, is] = [then, before, after].map((one) => (one as Record<string, unknown>)[name])
    if (isDeepStrictEqual(was, is)) return value
    return Array.isArray(value) && Array.isArray(was) && Array.isArray(is) ? listAt(value, was, is) : is
  }
  return { ...then, ...Object.fromEntries(names.map((name) => [name, valueAt(name)])) }
}
/** Of a plan only what was changed, too, unless it is one of another type. */
function groupAt(then: PlannedGroup, before: PlannedGroup, after: PlannedGroup) {
  const group = recordAt(then, before, after, Object.keys(groupFields))
  if (before.attendance_type !== after.attendance_type) return group as PlannedGroup
  const attendance_value =
    then.attendance_type === after.attendance_type
      ? recordAt(then.attendance_value, before.attendance_value, after.attendance_value)
      : then.attendance_value
  return { ...group, attendance_value } as PlannedGroup
}

/** The dates that a plan takes out of its week, by list; perhaps only what it says of one. */
const specialIn = ({ attendance_type, attendance_value: plan }: PlannedGroup, date?: string) =>
  (['must_punch_date', 'no_must_punch_date'] as const).map((name) =>
    attendance_type === AttendanceType.fixed ? plan[name].filter((one) => !date || one.date === date) : [],
  )

/** By which rules each group works, and since when. */
export function openGroupRules({ service }: Pick<House, 'service'>) {
  const { db, clock } = service
  const of = (attendance_group_id: number) =>
    db
      .prepare<[number], { from_date: string; data: string }>(
        'SELECT from_date, data FROM attendance_rules WHERE attendance_group_id = ? ORDER BY from_date DESC',
      )
      .all(attendance_group_id)
      .map(({ from_date, data }) => ({ from_date, group: JSON.parse(data) as PlannedGroup }))

  const on = (attendance_group_id: number, date?: string) => heldOn(of(attendance_group_id), date)
  const set = (group: PlannedGroup, from_date: string) =>
    void db
      .prepare('INSERT OR REPLACE INTO attendance_rules VALUES (?, ?, ?)')
      .run(group.attendance_group_id, from_date, JSON.stringify(group))

  return {
    on,
    /** The same for as many groups and days as are asked for. */
    all() {
      const rulesOf = once(of)
      return (attendance_group_id: number, date: string) => heldOn(rulesOf(attendance_group_id), date)
    },
    /** It is like this from its first day on. */
    set,
    /**
     * What was changed in a group counts from that date on; what is to change on a later one still does so then, unless
     * nothing else was changed: who saves it once more wants that sooner. Tells whether anything was.
     */
    change(before: PlannedGroup, after: PlannedGroup, from_date: string) {
      const { attendance_group_id } = after
      const names = Object.keys(groupFields) as (keyof GroupRecord)[]
      const isChanged = names.some((name) => !isDeepStrictEqual(before[name], after[name]))
      const coming = of(attendance_group_id).filter((one) => one.from_date > from_date)
      const now = { from_date, group: on(attendance_group_id, from_date)?.group ?? before }
      const [last, ...earlier] = [...coming, now] as [typeof now]
      set(after, last.from_date)
      for (const { from_date, group } of earlier)
        set(isChanged ? groupAt(group, before, after) : after, from_date)
      return isChanged
    },
    /**
     * What is said now of single dates that are over holds on them, and all else stays as it was then. Whoever tidies the
     * lists takes back only what was said late. Tells which dates are others now, the last first: whoever hears of one is
     * also reminded of what he misses on the next.
     */
    changePast(before: PlannedGroup, after: PlannedGroup) {
      const dates = [before, after].flatMap((group) => specialIn(group).flat()).map(({ date }) => date)
      const lastFirst = [...new Set(dates)].toSorted().reverse()
      return lastFirst.filter((date) => {
        const said = specialIn(after, date)
        if (date >= clock.today() || isDeepStrictEqual(specialIn(before, date), said)) return false
        const { group, from_date } = on(after.attendance_group_id, date) ?? {}
        if (group?.attendance_type !== AttendanceType.fixed) return false
        const known = specialIn(group)
        const isKept = (one: { date: string }) =>
          one.date !== date || !(said.flat().length || 'is_late' in one)
        const [must_punch_date, no_must_punch_date] = known.map((list, index) => [
          ...list.filter(isKept),
          ...said[index]!.map((one) => ({ ...one, is_late: 1 })),
        ])
        const attendance_value = { ...group.attendance_value, must_punch_date, no_must_punch_date }
        set({ ...group, attendance_value } as PlannedGroup, from_date!)
        return !isDeepStrictEqual(known, [must_punch_date, no_must_punch_date])
      })
    },
    /** A part of the rules is otherwise from today on, also in what is to count later; the rest of them stays. */
    patch: (attendance_group_id: number, part: object) =>
      void db
        .prepare(
          `UPDATE attendance_rules SET data = json_patch(data, ?)
           WHERE attendance_group_id = ? AND from_date >= (
             SELECT MAX(from_date) FROM attendance_rules WHERE attendance_group_id = ? AND from_date <= ?)`,
        )
        .run(JSON.stringify(part), attendance_group_id, attendance_group_id, clock.today()),
  }
}
export type GroupRules = ReturnType<typeof openGroupRules>
