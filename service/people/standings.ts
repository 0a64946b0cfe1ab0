import { counting, type DatedChange, datedChanges, standing } from '../ground/dated-changes.ts'
import { dayAfter, dayBefore, isDay } from '../ground/days.ts'
import { event } from '../ground/events.ts'
import { only } from '../ground/fields.ts'
import type { House } from '../house.ts'
import { isStaying, LEFT, REGULAR, type Staff } from './directory.ts'

/** What changes about somebody's work in the course of time. */
export interface Standing {
  depart_id: number
  post_id: number
  job_id: number
  customer_contract_company_id: number
  /** 0 while he is on probation, and as long as he isn't made a regular employee because he is leaving. */
  is_regular: number
  to_formal_time: string
  /** 1 from the first day on which he doesn't work here any more. */
  has_left: number
}
type Field = keyof Standing
type Written = Pick<DatedChange<Standing>, 'from' | 'change'> & Partial<DatedChange<Standing>>
type Whose = Pick<Staff, 'staff_id' | 'customer_id'>

const fieldsOf = (change: object) => Object.keys(change) as Field[]
/** Each day on which something becomes otherwise. */
const turnsIn = (all: readonly DatedChange<Standing>[]) =>
  [...new Set(all.flatMap(({ from, until }) => (until ? [from, dayAfter(until)] : from)))].toSorted()

/** What his record says of it. */
export const standingOf = ({ depart_id, post_id, staff_status }: Staff): Partial<Standing> => ({
  depart_id,
  post_id,
  ...(isStaying(staff_status) && { is_regular: Number(staff_status === REGULAR) }),
})

/**
 * Where somebody stands on any day, past or to come:
 *
 *     standings.on(staff, '2026-04-10')?.depart_id // nothing when he doesn't work here then
 *     const staffOn = standings.all(me)
 *     everybody.filter((staff) => staffOn(staff, day)?.depart_id === depart_id)
 *
 * His record holds today's; only what was or will be otherwise is written here, whoever changes it. What is planned
 * comes with its `cause`, and is over with it:
 *
 *     standings.write(staff, { from: '2026-04-01', until: '2026-06-30', change: { depart_id }, cause }, standingOf(staff))
 *     standings.undo(staff, cause)
 */
export function openStandings({ service, people }: Pick<House, 'service' | 'people'>) {
  const changes = datedChanges<Standing>({ service }, 'standings')
  const { today } = service.clock
  /** He came, moved or went otherwise than was known, or will, from one day to another if that ends. */
  const changed = event<[staff_id: number, from: string, until: string]>()

  /** Writes down what everybody has gone by already. */
  function enter(staff: Staff, written: Written, present: Partial<Standing>) {
    const { staff_id: about, entry_date } = staff
    const known = changes.on(staff, about, entry_date)
    const never = fieldsOf(written.change).filter((name) => !(name in known) && present[name] !== undefined)
    // He may get another place before he begins.
    const from = entry_date < written.from ? entry_date : written.from
    if (never.length) changes.add(staff, { about, from, change: only(present, never) })
    changes.add(staff, { about, ...written })
  }
  /** `present` is how he stands today: what never changed before has been so since his first day. */
  function write(staff: Staff, written: Written, present: Partial<Standing>) {
    enter(staff, written, present)
    changed.tell(staff.staff_id, written.from, written.until ?? '')
  }
  function undo(me: Pick<Staff, 'customer_id'>, cause: number) {
    for (const { about, from, until } of changes.undo(me, cause)) changed.tell(about, from, until)
  }

  /** What is said of somebody today counts from now on: of who is still to begin, from his first day. */
  function presentDay({ staff_id }: Whose) {
    const { entry_date } = people.staff(staff_id)!
    return entry_date > today() ? entry_date : today()
  }
  /** Something is otherwise now. What came on its day, or with his first one, is known already. */
  function note(staff: Staff, before: Partial<Standing>, now: Partial<Standing>) {
    const present = presentDay(staff)
    const known = changes.on(staff, staff.staff_id, present)
    const isNew = staff.entered === today()
    const others = fieldsOf(now).filter((name) => {
      if (now[name] === before[name]) return false
      const was = name in known ? known[name] : isNew ? undefined : before[name]
      return was !== undefined && was !== now[name]
    })
    // Who is new has been like this since his first day, unless that has changed already.
    const hasTurned = changes
      .of(staff, staff.staff_id)
      .filter((one) => one.from > staff.entry_date && one.from <= today())
      .some(({ change }) => others.some((name) => name in change))
    const from = isNew && !hasTurned ? staff.entry_date : present
    if (others.length) write(staff, { from, change: only(now, others) }, before)
  }
  people.changes((staff, before) => note(staff, standingOf(before), standingOf(staff)))
  people.returns((staff, day) => {
    const { staff_id: about, entry_date: from } = staff
    changes.add(staff, { about, from, change: { ...standingOf(staff), ...changes.on(staff, about, from) } })
    changes.end(staff, about, dayBefore(day))
  })

  /** Whether it was said of him as he is, or planned for a day of its own; his file tells at once when he becomes regular. */
  const isSaid = ({ until, change, cause }: DatedChange<Standing>) =>
    !until && (!cause || fieldsOf(change).join() === 'to_formal_time')
  /** What was said of his first day goes along with it, and his former time here ends when this one begins. */
  function begins(staff: Staff, before = staff.entry_date) {
    const { staff_id, entry_date: first } = staff
    if (!isDay(first)) return
    const begun = changes.of(staff, staff_id).find(isSaid)?.from
    changes.redate(staff, staff_id, (one) => {
      const { from, until } = one
      if (until) return { from, until: from < first && dayAfter(until) === before ? dayBefore(first) : until }
      const since = from === begun ? first : presentDay(staff)
      return { from: isSaid(one) && since < from ? since : from, until }
    })
  }
  people.firstDayChanged(begins)

  /** All that is known of somebody's days, by his changes. */
  function courseOf(staff: Staff, his: readonly DatedChange<Standing>[]) {
    const known = (day: string) => standing(his, day)
    return {
      turns: () => turnsIn(his),
      known,
      on(day: string) {
        const then = known(day)
        const isGone =
          then.has_left ?? (staff.staff_status === LEFT && !his.some(({ change }) => change.has_left))
        // Before his first day he can only have been here in a former time, which has ended.
        const wasHere = () => counting(his, day).some(({ until, change }) => until && 'depart_id' in change)
        const hasBegun = day >= staff.entry_date || wasHere()
        return hasBegun && !isGone ? { ...staff, ...then } : undefined
      },
    }
  }
  /** The same for as many people as are asked for. */
  function courses(me: Pick<Staff, 'customer_id'>) {
    const changesOf = changes.each(me)
    return (staff: Staff) => courseOf(staff, changesOf(staff.staff_id))
  }

  return {
    of: (whose: Whose) => changes.of(whose, whose.staff_id),
    turns: (whose: Whose) => turnsIn(changes.of(whose, whose.staff_id)),
    /** Who is to come, move or go after today, by `staff_id`. */
    ahead: (me: Pick<Staff, 'customer_id'>) => changes.ahead(me, today()),
    courses,
    /** Since when he has been in his department. */
    placedSince(staff: Staff) {
      const his = changes.of(staff, staff.staff_id)
      const turns = turnsIn(his).filter((day) => day <= today())
      const elsewhere = turns.findLastIndex(
        (day) => (standing(his, day).depart_id ?? staff.depart_id) !== staff.depart_id,
      )
      return elsewhere < 0 ? staff.entry_date : (turns[elsewhere + 1] ?? today())
    },
    presentDay,
    /** As far as it ever was or will be otherwise than today. */
    known: (whose: Whose, day = presentDay(whose)) => changes.on(whose, whose.staff_id, day),
    /** The same without what is only for a time. */
    lasting: (whose: Whose, day: string) =>
      standing(
        changes.of(whose, whose.staff_id).filter(({ until }) => !until),
        day,
      ),
    on: (staff: Staff, day: string) => courseOf(staff, changes.of(staff, staff.staff_id)).on(day),
    /** The same for as many as are asked for. */
    all(me: Pick<Staff, 'customer_id'>) {
      const course = courses(me)
      return (staff: Staff, day: string) => course(staff).on(day)
    },
    changed,
    begins,
    enter,
    write,
    note,
    undo,
    forget: changes.forget,
  }
}
export type Standings = ReturnType<typeof openStandings>
