import type { House } from '../../house.ts'
import type { GroupEvents } from './groups-events.ts'
import type { Memberships } from './groups-memberships.ts'
import type { GroupRecords } from './groups-records.ts'
import { departsOf, newcomerAt } from './groups-scope.ts'

/** Whoever comes, moves or leaves attends from then on where the people there do. */
export function followMoves(
  { service, people, departures }: Pick<House, 'service' | 'people' | 'departures'>,
  groups: GroupRecords,
  memberships: Memberships,
  { replanned, changedSince }: GroupEvents,
) {
  const { today } = service.clock

  people.moves(({ staff_id, customer_id, depart_id }, from_depart_id, began) => {
    const last = memberships.on(staff_id)
    // Who attends by himself goes on doing so.
    if (last?.attendance_group_id && !last.depart_id) return
    const all = groups.all({ staff_id, customer_id })
    const departs = departsOf(people, customer_id)
    const here = newcomerAt({ departs: departs(depart_id) }, all)
    if (from_depart_id && here.depart_id === newcomerAt({ departs: departs(from_depart_id) }, all).depart_id)
      return
    if (!here.attendance_group_id) {
      if (last?.attendance_group_id) memberships.leave(staff_id, today(), last.attendance_group_id)
      return
    }
    // His first day may have been written down late. Who never really left has attended until now.
    const isLate = began && began < today() && (last?.from_date ?? '') <= began
    memberships.attend(staff_id, isLate ? began : today(), here.attendance_group_id, here.depart_id)
    replanned.tell([staff_id], today())
    if (isLate) changedSince.tell(staff_id, began)
  })

  people.firstDayChanged(({ staff_id, entry_date }, before) => {
    const first = memberships.on(staff_id, before)
    // Where he attended on the day that was thought his first, he has attended since he began.
    if (first?.attendance_group_id && entry_date < first.from_date) memberships.extend(first, entry_date)
    const [since, until] = [entry_date, before].toSorted() as [string, string]
    if (since < today()) changedSince.tell(staff_id, since, until)
  })

  departures.ends(({ staff_id }, day) => {
    if (memberships.on(staff_id)?.attendance_group_id) memberships.attend(staff_id, day, 0, 0)
    if (day < today()) changedSince.tell(staff_id, day)
  })
}
