import type { House } from '../../house.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import type { GroupEvents } from './groups-events.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { heldOn } from './groups-history.ts'
import type { plansOf } from './groups-days.ts'
import type { Memberships } from './groups-memberships.ts'
import { type AttendedPlace, isSame, NOWHERE } from './groups-scope.ts'

/** Whoever comes, moves or leaves attends from then on where the people there do. */
export function followMoves(
  { service, people, departures, standings }: Pick<House, 'service' | 'people' | 'departures' | 'standings'>,
  memberships: Memberships,
  plans: (me: Staff) => ReturnType<typeof plansOf>,
  { replanned, changedSince }: GroupEvents,
) {
  const { today } = service.clock
  const changed = (staff_id: number, day: string) => {
    if (day < today()) changedSince.tell(staff_id, day)
  }

  /**
   * Nobody plans days that are over: those that he has worked stay as they were unless the group there has them, too, or
   * he turns out never to have left it.
   */
  function attendedSince(staff: Staff, place: AttendedPlace, from: string, until: string) {
    const before = heldOn(memberships.decided(staff.staff_id), dayBefore(from)) ?? NOWHERE
    return from >= until || isSame(before, place)
      ? from
      : plans(staff).plannedSince(staff.staff_id, place.attendance_group_id, from, until)
  }

  function place(staff: Staff) {
    const { staff_id, depart_id } = staff
    const decided = memberships.decided(staff_id)
    const now = heldOn(decided, today())
    const here = memberships.comers(staff)(staff, depart_id, decided)
    if (isSame(here, decided[0] ?? NOWHERE)) return
    // It may have been written down late, but nothing that was decided since then is undone.
    const came = [standings.placedSince(staff), now?.came_on || now?.from_date || ''].toSorted()[1] || today()
    // Who was entered only today has attended nowhere else until now, even if his first day is over.
    const isMoved = now?.attendance_group_id && staff.entered !== today()
    const from = isMoved ? attendedSince(staff, here, came, today()) : came
    memberships.attend(staff_id, from, here, came < from ? came : '')
    replanned.tell([staff_id], from)
    changed(staff_id, from)
  }
  people.moves(place)
  standings.changed((staff_id, from, until) => {
    if (from > today()) replanned.tell([staff_id], from)
    const staff = people.staff(staff_id)!
    // A move without an end lasts until the next one.
    const following = standings.of(staff).find((one) => one.from > from && 'depart_id' in one.change)
    const next = until ? dayAfter(until) : following?.from
    // What is written down or taken back once it is over doesn't move anybody today.
    if (!next || next > today()) return
    const placeOn = memberships.placesOn(staff)
    const [then, later] = [placeOn(from), placeOn(next)]
    const since = then ? attendedSince(staff, then, from, next) : from
    const before =
      until || !later ? next : plans(staff).plannedSince(staff_id, later.attendance_group_id, next, today())
    if (since < next && memberships.decideAnew(staff, since, before))
      changedSince.tell(staff_id, since, before)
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
  people.returns(({ staff_id }, day) => memberships.attend(staff_id, day, NOWHERE))
  return { place }
}
