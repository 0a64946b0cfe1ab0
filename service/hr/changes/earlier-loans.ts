import { only } from '../../ground/fields.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import type { Standing } from '../../people/standings.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { type Fields, TRANSFER } from './change-records.ts'

/** Puts right what became of people who were moved for good while they were lent out, when their plans were taken over. */
export function earlierLoans({ service, people, standings, attendance }: House) {
  const { db, clock } = service

  /** A move held only what it changed from one day to the next, and so nothing of what he had for a time already. */
  function completeMoves() {
    const moves = db
      .prepare<[], { id: number; written: string; data: string }>(
        `SELECT id, date(create_time) AS written, data FROM personnel_changes
         WHERE data ->> 'state' IN ('asked', 'set') AND data ->> 'end_date' = ''`,
      )
      .all()
    for (const { id, written, data } of moves) {
      const { staff_id, abnormal_type, state, date, ...one } = JSON.parse(data) as Fields
      const [was, becomes] = [one.was, one.becomes] as Partial<Standing>[]
      const staff = people.staff(staff_id)
      // What ended because somebody left was no loan.
      if (!staff || date < staff.entry_date) continue
      if (abnormal_type !== TRANSFER && was?.depart_id === becomes?.depart_id) continue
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
      else standings.write(staff, { from: date, change, cause: id }, {})
    }
  }

  /** Who was moved for good before a loan was over has attended at home again since. */
  function attendThere(staff: Staff) {
    const today = clock.today()
    const departOn = (day: string) => standings.on(staff, day)?.depart_id
    const his = standings.of(staff)
    for (const { until, cause } of his) {
      if (!until || until >= today) continue
      const back = dayAfter(until)
      const isMoved = his.some(
        (one) => !one.until && one.cause > cause && one.from <= back && 'depart_id' in one.change,
      )
      if (!isMoved) continue
      const gone = standings
        .turns(staff)
        .find((day) => day > back && day <= today && departOn(day) !== departOn(back))
      if (gone) standings.changed.tell(staff.staff_id, back, dayBefore(gone))
      else attendance.groups.place(staff)
    }
  }

  return [
    completeMoves,
    () => {
      for (const { customer_id } of people.companies()) people.colleagues(customer_id).forEach(attendThere)
    },
  ] as const
}
