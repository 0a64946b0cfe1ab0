import { only } from '../../ground/fields.ts'
import type { SchemaStep } from '../../ground/steps.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import type { Standing } from '../../people/standings.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { type Fields, TRANSFER } from './change-records.ts'

/** Puts right what became of people who were moved for good while they were lent out, when their plans were taken over. */
export function earlierLoans(
  { service, people, standings, attendance }: House,
  due: (day: string, id: number, customer_id: number) => void,
): SchemaStep[] {
  const { db, clock } = service

  /** A move held only what it changed from one day to the next, and so nothing of what he had for a time already. */
  function completeMoves() {
    const moves = db
      .prepare<[], { id: number; customer_id: number; written: string; data: string }>(
        `SELECT id, customer_id, date(create_time) AS written, data FROM personnel_changes
         WHERE data ->> 'state' IN ('asked', 'set') AND data ->> 'end_date' = ''`,
      )
      .all()
    for (const { id, customer_id, written, data } of moves) {
      const { staff_id, abnormal_type, state, date, ...one } = JSON.parse(data) as Fields
      const [was, becomes] = [one.was, one.becomes] as Partial<Standing>[]
      const staff = people.staff(staff_id)
      if (!staff || (abnormal_type !== TRANSFER && was?.depart_id === becomes?.depart_id)) continue
      const his = standings.of(staff)
      const isAsked = state === 'asked'
      const changes = isAsked
        ? [one.change as object]
        : his.flatMap(({ cause, change }) => (cause === id ? change : []))
      const missing = his
        .filter(({ from, until }) => from <= written && written <= until)
        .flatMap((lent) => Object.keys(lent.change))
        .filter((name) => !changes.some((change) => name in change))
      if (!changes.length || !missing.length) continue
      const change = only(becomes!, missing as (keyof Standing)[])
      if (isAsked)
        db.prepare(
          `UPDATE personnel_changes SET data = json_set(data, '$.change', json_patch(data -> '$.change', ?)) WHERE id = ?`,
        ).run(JSON.stringify(change), id)
      else {
        standings.write(staff, { from: date, change, cause: id }, {})
        if (date <= clock.today()) due(clock.today(), id, customer_id)
      }
    }
  }

  /** Who stayed where he had been lent to has attended at home again since. */
  function attendThere(staff: Staff) {
    const today = clock.today()
    const departOn = (day: string) => standings.on(staff, day)?.depart_id
    for (const { until, change } of standings.of(staff)) {
      if (!until || until >= today || departOn(dayAfter(until)) !== change.depart_id) continue
      const gone = standings
        .turns(staff)
        .find((day) => day > until && day <= today && departOn(day) !== change.depart_id)
      if (gone) standings.changed.tell(staff.staff_id, dayAfter(until), dayBefore(gone))
      else attendance.groups.place(staff)
    }
  }

  return [
    completeMoves,
    () => {
      for (const { customer_id } of people.companies()) people.colleagues(customer_id).forEach(attendThere)
    },
  ]
}
