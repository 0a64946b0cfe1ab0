import type { Member } from '../../frame.ts'
import { standing } from '../../ground/dated-changes.ts'
import { changedIn, only } from '../../ground/fields.ts'
import type { House } from '../../house.ts'
import { LEAVING, LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import type { Standing } from '../../people/standings.ts'
import { addDays } from '../../ground/days.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import type { PeopleKnown, Place } from '../employees/people-known.ts'
import type { Salaries } from '../pay/salaries.ts'
import {
  BECOMES_REGULAR,
  type Change,
  ChangeStatus,
  type Fields,
  openChangeRecords,
  PLACE,
  type PlaceKnown,
  SECONDMENT,
  TRANSFER,
} from './change-records.ts'
import { earlierLoans } from './earlier-loans.ts'
import { asRecorded, earlierPlans, earlierRecords } from './earlier-plans.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

type Written = Pick<Fields, 'staff_id' | 'abnormal_type' | 'date'> &
  Partial<Omit<Fields, 'was' | 'becomes' | 'change' | 'state' | 'by'>> & {
    place: Partial<Place>
    /** 1 when this is all of his place as it is to be; otherwise what is empty stays as it is. */
    is_whole: number
    further?: Partial<Pick<Standing, 'is_regular' | 'to_formal_time'>>
  }
interface Due {
  id: number
  customer_id: number
}
interface Stretch {
  depart_id: number
  first: string
  last: string
}

/**
 * What happens to the places of employees: transfers, promotions, secondments, and that they become regular. Each is
 * written down, waits for consent if it needs some, and comes on its day.
 *
 *     const id = jobChanges.write(me, { staff_id, abnormal_type: 81, date, place: { depart_id } })
 *     jobChanges.settle(me, id)
 *     jobChanges.drop(me, id)
 */
export function openJobChanges(
  house: House,
  { employees, known, salaries }: { employees: Employees; known: PeopleKnown; salaries: Salaries },
) {
  const { service, people, approvals, standings, departures, jobs, notices } = house
  const { today } = service.clock
  const { store, statusOf, lastDay, isAway, wasRefused, row } = openChangeRecords(house, known)
  employees.keeps(store)

  const find = (me: Reader, staff_approval_id: number) =>
    staff_approval_id ? store.all(me, { staff_approval_id })[0] : undefined

  const due = jobs.later('planned change', turn, { refused: giveUp })
  function turn({ id, customer_id }: Due) {
    const one = store.find({ staff_id: 0, customer_id }, id)
    if (one?.state !== 'set') return
    const me = { staff_id: one.by, customer_id }
    if (one.end_date && one.end_date < today()) goHome(me, one.staff_id)
    else begin(me, one)
  }
  /** He is back from where he was lent to. Who has left meanwhile did so as one of his own department. */
  function goHome(me: Reader, staff_id: number) {
    const staff = people.staff(staff_id)!
    if (staff.staff_status !== LEFT) return catchUp(me, staff_id)
    const own = standings.lasting(staff, departures.dayOf(staff))
    employees.carryOut(me, staff_id, only(own, PLACE))
  }
  function giveUp({ id, customer_id }: Due, reason: string) {
    const me = { staff_id: 0, customer_id }
    const one = store.find(me, id)
    if (!one) return
    withdraw(me, id)
    const what = one.abnormal_type === BECOMES_REGULAR ? '转正' : '人事异动'
    notices.notDone(one.by, `${one.real_name}的${what}未能按计划生效`, reason)
  }
  function begin(me: Reader, one: Change) {
    const { staff_abnormal_record_id: id, staff_id, abnormal_type, shift_transfer_staff_id, end_date } = one
    // Somebody else has made him a regular employee by now.
    if (abnormal_type === BECOMES_REGULAR && without(me, one).is_regular) return withdraw(me, id)
    catchUp(me, staff_id)
    const staff = people.staff(staff_id)!
    if (shift_transfer_staff_id && staff.staff_status !== LEFT)
      departures.give('attendance_group_head', staff, shift_transfer_staff_id)
    if (end_date >= today()) due.at(addDays(end_date, 1), { id, customer_id: me.customer_id })
  }
  function withdraw(me: Reader, id: number) {
    store.change(me, { staff_abnormal_record_id: id, state: 'off' })
    due.drop({ id, customer_id: me.customer_id })
    standings.undo(me, id)
  }

  /** How he would stand now if it had never been. */
  const without = (me: Reader, { staff_id, staff_abnormal_record_id: id }: Change) =>
    standing(
      standings.of({ ...me, staff_id }).filter(({ cause }) => cause !== id),
      standings.presentDay({ ...me, staff_id }),
    )
  /** What he would be today if he weren't leaving or gone. */
  function present(me: Reader, staff_id: number): EmployeeChanges {
    const { has_left: _, is_regular, ...present } = standings.known({ ...me, staff_id })
    return {
      ...present,
      ...(is_regular !== undefined && { employee_status: is_regular ? REGULAR : PROBATION }),
    }
  }

  /** Nothing stands in its way any more. */
  function settle(me: Reader, id: number) {
    const one = store.one(me, id)
    if (one.state !== 'asked') return
    store.change(me, { staff_abnormal_record_id: id, state: 'set', by: me.staff_id })
    if (!one.is_sync) return
    const { staff_id, date, regular_salary: regular } = one
    salaries.agree(me, { staff_id, day: date, regular, cause: id })
    writeStanding(me, one)
    if (date <= today()) return begin(me, { ...one, by: me.staff_id })
    due.at(date, { id, customer_id: me.customer_id })
    tellDay(me, one)
  }
  /** He stands so from its day on, perhaps for a time. */
  function writeStanding(me: Reader, { staff_id, date, end_date: until, ...one }: Change) {
    const staff = people.staff(staff_id)!
    const change = one.change as Partial<Standing>
    const written = { from: date, until, change, cause: one.staff_abnormal_record_id }
    const is_regular = Number(departures.statusOf(staff) === REGULAR)
    standings.write(staff, written, { ...employees.one(me, staff_id), is_regular })
    // What personnel writes down late counts now, whatever has changed since then. What was only granted late doesn't.
    const isWrittenLate = date < one.create_time.slice(0, 10) && people.may(one.by, 'transfer_employee')
    const present = isWrittenLate ? change : only(change, ['is_regular', 'to_formal_time'])
    const isLate = date < today() && (!until || until >= today())
    const since = [standings.known(staff), ...(until ? [] : [standings.lasting(staff, today())])]
    if (isLate && since.some((now) => changedIn(present, now).length))
      standings.write(staff, { ...written, change: present, from: today() }, {})
  }
  /** His file says already when he becomes regular. */
  function tellDay(me: Reader, { staff_id, change, staff_abnormal_record_id: cause }: Change) {
    const { to_formal_time } = change as Partial<Standing>
    if (!to_formal_time) return
    const staff = people.staff(staff_id)!
    standings.write(staff, { from: standings.presentDay(staff), change: { to_formal_time }, cause }, {})
    catchUp(me, staff_id)
  }
  employees.formalDateMoves((me, staff_id, day) => {
    const one = store
      .all(me, { staff_id, abnormal_type: BECOMES_REGULAR })
      .find((one) => statusOf(me, one) === ChangeStatus.waiting)
    if (!one || one.date === day) return
    const { staff_abnormal_record_id: id } = one
    standings.undo(me, id)
    salaries.undo(me, id)
    const moved = { date: day, change: { ...(one.change as object), to_formal_time: day } }
    store.change(me, { ...moved, staff_abnormal_record_id: id, state: 'asked' })
    settle(me, id)
  })

  /** His record says what counts today. Who is leaving isn't made a regular employee, and who has left is what he was. */
  function catchUp(me: Reader, staff_id: number) {
    const now = employees.find(me, staff_id)
    if (!now || now.employee_status === LEFT) return
    const { employee_status, to_formal_time, ...place } = present(me, staff_id)
    const isLeaving = now.employee_status === LEAVING
    const state = isLeaving
      ? employee_status === departures.statusOf(people.staff(staff_id)!) && { to_formal_time }
      : { employee_status, to_formal_time }
    const changes = Object.entries({ ...place, ...state }).filter(
      ([name, value]) => value !== undefined && now[name as keyof typeof now] !== value,
    )
    if (changes.length) employees.carryOut(me, staff_id, Object.fromEntries(changes))
  }

  /** It doesn't come, or is taken back: all else counts as if it had never been. */
  function drop(me: Reader, id: number) {
    const one = store.one(me, id)
    if (one.state === 'off') return
    withdraw(me, id)
    catchUp(me, one.staff_id)
    salaries.undo(me, id)
    approvals.takeBack(me, one.staff_approval_id)
  }
  /** Nobody decides any more whether he becomes what he is by now. */
  people.changes((staff, { staff_status: before }) => {
    const { staff_id, staff_status, real_name } = staff
    if (staff_status !== REGULAR || before === REGULAR) return
    for (const { staff_abnormal_record_id: id, state, staff_approval_id } of store.all(staff, {
      staff_id,
      abnormal_type: BECOMES_REGULAR,
    })) {
      if (state !== 'asked') continue
      withdraw(staff, id)
      approvals.cameTrue(staff_approval_id, `${real_name}已转正`)
    }
  })
  people.returns((staff, _, { status }) => {
    if (status !== PROBATION) return
    for (const { staff_abnormal_record_id, date } of store.all(staff, {
      staff_id: staff.staff_id,
      abnormal_type: BECOMES_REGULAR,
    }))
      if (date >= staff.entry_date) store.change(staff, { staff_abnormal_record_id, state: 'off' })
  })
  const [completeMoves, attendWhereMoved] = earlierLoans(house)
  service.steps('planned changes', [
    ...earlierPlans(house, { employees, due: (day, id, customer_id) => due.at(day, { id, customer_id }) }),
    completeMoves,
    attendWhereMoved,
    // Whether somebody was regular had the name of a state that can also be leaving or gone.
    inItsOwnName('standings', 'change', '$'),
    inItsOwnName('personnel_changes', 'data', '$.change'),
    earlierRecords(house),
    asRecorded(house, employees),
    attendWhereMoved,
  ])

  /** Who works elsewhere for a time today, and where. */
  function lent(me: Reader) {
    const running = store
      .all(me, { abnormal_type: SECONDMENT, date: { to: today() } })
      .filter((one) => isAway(me, one))
      .map((one) => ({ ...one, place: one.becomes as PlaceKnown, end_date: lastDay(me, one) }))
      // He may have got another place meanwhile.
      .filter(({ staff_id, place }) => people.staff(staff_id)?.depart_id === place.depart_id)
      .toSorted((one, other) => one.end_date.localeCompare(other.end_date))
    return new Map(
      running.map(({ staff_id, place, date, end_date }) => [
        staff_id,
        {
          transfer_status: 1,
          transfer_depart_name: place.depart_name,
          transfer_start: date,
          transfer_end: end_date,
        },
      ]),
    )
  }
  people.lent = (customer_id) => lent({ staff_id: 0, customer_id })

  return {
    store,
    statusOf,
    row,
    /** The newest first, as the file of an employee lists them. */
    of: (me: Reader, staff_id: number) =>
      store
        .all(me, { staff_id })
        .map((one) => row(me, one))
        .filter(
          ({ abnormal_status: status }) => status === ChangeStatus.waiting || status === ChangeStatus.done,
        )
        .map(({ staff_abnormal_record_id: id, abnormalType, date, abnormal_details }) => ({
          ...{ id, abnormalType, date, abnormal_details },
        })),
    lent,
    isAway,
    /** A secondment that takes some of these days, or is to, unless it is prolonged. What is over stands in nobody's way. */
    lentBetween: (me: Reader, staff_id: number, { depart_id, first, last }: Stretch) =>
      store
        .all(me, { staff_id, abnormal_type: SECONDMENT, date: { to: last } })
        .filter((one) => statusOf(me, one) !== ChangeStatus.dropped)
        .map((one) => ({ date: one.date, end_date: lastDay(me, one), ...(one.becomes as PlaceKnown) }))
        .filter((one) => one.depart_id !== depart_id || last <= one.end_date)
        .find(({ end_date }) => end_date >= first && end_date >= today()),
    /** One that is still to come. */
    pending: (me: Reader, staff_id: number, abnormal_type: number) =>
      store
        .all(me, { staff_id, abnormal_type })
        .find((one) => ([ChangeStatus.asked, ChangeStatus.waiting] as number[]).includes(statusOf(me, one))),
    find,
    /** The newest one, if those who had to agree said no. */
    refused(me: Reader, staff_id: number, abnormal_type: number) {
      const [newest] = store.all(me, { staff_id, abnormal_type })
      return newest && wasRefused(newest) ? newest : undefined
    },

    write(me: Reader, { place, is_whole, further = {}, ...written }: Written): number {
      const { staff_id, date, abnormal_type: type } = written
      const before = find(me, written.staff_approval_id ?? 0)
      if (before) {
        // It is asked for once more.
        const { staff_abnormal_record_id } = before
        store.change(me, { staff_abnormal_record_id, state: 'asked' })
        return staff_abnormal_record_id
      }
      const was = known.placeOn(me, staff_id, date)
      const isChosen = ([name, id]: [string, number | undefined]) =>
        is_whole && name !== 'depart_id' ? id !== undefined : Boolean(id)
      const becomes = { ...was, ...Object.fromEntries(Object.entries(place).filter(isChosen)) }
      // Who gets a place has all of it, also what he had there for a time until now.
      const isPlaced = type === TRANSFER || type === SECONDMENT || was.depart_id !== becomes.depart_id
      const lasting = isPlaced ? { ...was, ...standings.lasting({ ...me, staff_id }, date) } : was
      const moved = PLACE.filter((name) => becomes[name] !== was[name] || becomes[name] !== lasting[name])
      const { staff_abnormal_record_id: id } = store.add(me, {
        ...{ abnormal_reason: 0, end_date: '', abnormal_remarks: '', shift_transfer_staff_id: 0 },
        ...{ regular_salary: '', work_and_achievement: '', problems_and_improvement: '' },
        ...{ comments_and_suggestions: '', staff_approval_id: 0, state: 'asked', by: me.staff_id },
        ...written,
        is_sync: date < today() ? (written.is_sync ?? 1) : 1,
        change: { ...only(becomes, moved), ...further },
        was,
        becomes: known.placeOf(me, becomes),
      })
      return id
    },

    settle,
    present,
    drop,
    /** Its request was refused or taken back. */
    undone: (staff_approval_id: number, me: Reader) =>
      void store.all(me, { staff_approval_id }).forEach((one) => drop(me, one.staff_abnormal_record_id)),
  }
}
export type JobChanges = ReturnType<typeof openJobChanges>

const inItsOwnName = (table: string, column: string, change: string) => {
  const [before, status] = [`'${change}.employee_status'`, `"${column}" ->> '${change}.employee_status'`]
  return `
    UPDATE ${table} SET "${column}" = json_set("${column}", '${change}.is_regular', ${status} = ${REGULAR})
      WHERE ${status} IN (${PROBATION}, ${REGULAR});
    UPDATE ${table} SET "${column}" = json_remove("${column}", ${before}) WHERE ${status} IS NOT NULL`
}
