import type { House } from '../../house.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import type { GroupEvents } from './groups-events.ts'
import { dayAfter } from '../../ground/days.ts'
import { heldOn } from './groups-history.ts'
import type { Memberships } from './groups-memberships.ts'
import { isSame, NOWHERE } from './groups-scope.ts'

/** Whoever comes, moves or leaves attends from then on where the people there do. */
export function followMoves(
  { service, people, departures, standings }: Pick<House, 'service' | 'people' | 'departures' | 'standings'>,
  memberships: Memberships,
  { replanned, changedSince }: GroupEvents,
) {
  const { today } = service.clock
  const changed = (staff_id: number, day: string) => {
    if (day < today()) changedSince.tell(staff_id, day)
  }

  function place(staff: Staff) {
    const { staff_id, depart_id } = staff
    const decided = memberships.decided(staff_id)
    const now = heldOn(decided, today())
    const here = memberships.comers(staff)(staff, depart_id, decided)
    if (isSame(here, decided[0] ?? NOWHERE)) return
    // It may have been written down late, but nothing that was decided since then is undone.
    const from = [standings.placedSince(staff), now?.from_date ?? ''].toSorted()[1] || today()
    memberships.attend(staff_id, from, here)
    replanned.tell([staff_id], from)
    changed(staff_id, from)
  }
  people.moves(place)
  standings.changed((staff_id, from, until) => {
    if (from > today()) replanned.tell([staff_id], from)
    // What is written down or taken back once it is over doesn't move anybody today.
    if (!until || until >= today()) return
    const next = dayAfter(until)
    if (memberships.decideAnew(people.staff(staff_id)!, from, next)) changedSince.tell(staff_id, from, next)
  })

  people.firstDayChanged(({ staff_id, entry_date }, before) => {
    const [since, until] = [entry_date, before].toSorted() as [string, string]
    // A file may have no first day.
    if (!since) return
    memberships.beginOn(staff_id, entry_date, before)
    if (since < today()) changedSince.tell(staff_id, since, until)
  })

  // Nothing is decided about who leaves: he isn't there any more, unless that is taken back.
  function comesOrGoes({ staff_id }: Staff, day: string) {
    replanned.tell([staff_id], day)
    changed(staff_id, day)
  }
  people.changes((staff, before) => {
    if (staff.staff_status === LEFT && before.staff_status !== LEFT)
      comesOrGoes(staff, departures.dayOf(staff) || today())
  })
  departures.undone(comesOrGoes)
  people.returns((staff) => {
    memberships.attend(staff.staff_id, staff.entry_date, NOWHERE)
    place(staff)
  })
}
