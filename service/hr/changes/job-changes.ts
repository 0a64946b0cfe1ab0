import { type InferOutput, type ObjectSchema, unknown } from 'valibot'
import { ApprovalStatus } from '../../approval/codes.ts'
import type { Member } from '../../frame.ts'
import { standing } from '../../ground/dated-changes.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orDate, orNum, orText } from '../../input.ts'
import { LEAVING, LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import type { Standing } from '../../people/standings.ts'
import { addDays } from '../dates.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import type { PeopleKnown, Place } from '../employees/people-known.ts'
import type { Salaries } from '../pay/salaries.ts'
import { earlierPlans } from './earlier-plans.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

export const TRANSFER = 81
export const BECOMES_REGULAR = 179
export const SECONDMENT = 385

/** How far a change is, on the wire; those that are done with can be deleted. */
export const ChangeStatus = { asked: 183, waiting: 184, done: 185, dropped: 342 } as const
const TITLES = { 183: '审批中', 184: '待生效', 185: '已生效', 342: '已撤销' }

const fields = {
  staff_id: num,
  abnormal_type: num,
  abnormal_reason: orNum(),
  date: orDate,
  /** The last day of a secondment. */
  end_date: orDate,
  abnormal_remarks: orText(),
  /** 0 for what is only written down, because it was done long ago. */
  is_sync: orNum(1),
  /** Who takes over his attendance duties. */
  shift_transfer_staff_id: orNum(),
  staff_approval_id: orNum(),
  state: orText('set'),
  /** Who wanted it. */
  by: orNum(),
  /** What changes, and nothing else. */
  change: unknown(),
  /** Where he was to work until then, and from then on, as those read it who agreed. */
  was: unknown(),
  becomes: unknown(),
  regular_salary: orText(),
  work_and_achievement: orText(),
  problems_and_improvement: orText(),
  comments_and_suggestions: orText(),
}
type Fields = InferOutput<ObjectSchema<typeof fields, undefined>>
type PlaceKnown = ReturnType<PeopleKnown['placeOf']>
type Written = Pick<Fields, 'staff_id' | 'abnormal_type' | 'date'> &
  Partial<Omit<Fields, 'was' | 'becomes' | 'change' | 'state' | 'by'>> & {
    place: Partial<Place>
    /** 1 when this is all of his place as it is to be; otherwise what is empty stays as it is. */
    is_whole: number
    further?: Pick<EmployeeChanges, 'employee_status' | 'to_formal_time'>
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

/** What makes up a place. */
const PLACE = ['depart_id', 'post_id', 'job_id', 'customer_contract_company_id'] as const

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
  const store = records(house, 'personnel_changes', {
    id: 'staff_abnormal_record_id',
    fields,
    by: ['staff_id', 'abnormal_type', 'abnormal_reason', 'date', 'staff_approval_id'],
    employees: true,
  })
  employees.keeps(store)
  type Change = ReturnType<typeof store.one>

  /** Whether somebody was never made a regular employee, because he was leaving by then. */
  function isMissed({ staff_id, abnormal_type }: Change) {
    const staff = people.staff(staff_id)!
    const isGoing = staff.staff_status === LEAVING || staff.staff_status === LEFT
    return abnormal_type === BECOMES_REGULAR && isGoing && departures.statusBefore(staff) === PROBATION
  }
  function statusOf(me: Reader, one: Change) {
    const { state, staff_abnormal_record_id: id, staff_id, customer_id, date } = { ...me, ...one }
    if (state !== 'set') return state === 'asked' ? ChangeStatus.asked : ChangeStatus.dropped
    const whose = { staff_id, customer_id }
    const dated = standings.of(whose).find(({ cause }) => cause === id)
    // Nothing happens any more to somebody who had left by then.
    if (dated && ((dated.until && dated.until < date) || standings.known(whose, date).has_left))
      return ChangeStatus.dropped
    // He got another place on the very day on which he was to be lent out.
    if (one.end_date && lastDay(me, one) < date) return ChangeStatus.dropped
    if (dated && date <= today() && isMissed(one))
      return people.staff(staff_id)!.staff_status === LEFT ? ChangeStatus.dropped : ChangeStatus.waiting
    return date > today() ? ChangeStatus.waiting : ChangeStatus.done
  }
  /** Of a secondment, which ends when he gets another place for good. */
  function lastDay({ customer_id }: Reader, { staff_id, staff_abnormal_record_id: id, end_date }: Change) {
    const all = standings.of({ staff_id, customer_id })
    const at = all.findIndex(({ cause }) => cause === id)
    if (!end_date || at < 0) return end_date
    const last = all[at]!.until
    const next = all.slice(at + 1).find(({ until, change }) => !until && 'depart_id' in change)
    return next && next.from <= last ? addDays(next.from, -1) : last
  }
  /** Whether it has taken him elsewhere for a time, from where he is still to come back. */
  const isAway = (me: Reader, one: Change) =>
    one.end_date >= today() && statusOf(me, one) === ChangeStatus.done && lastDay(me, one) >= today()
  const wasRefused = ({ staff_approval_id: id }: Change) =>
    approvals.store.get(id)?.approval_status === ApprovalStatus.refused

  /** How he stood without it when it came, or will. */
  function before(me: Reader, { staff_id, staff_abnormal_record_id: id, date }: Change) {
    const all = standings.of({ ...me, staff_id })
    const at = all.findIndex(({ cause }) => cause === id)
    return standing(all.slice(0, Math.max(at, 0)), date)
  }
  /** From where to where he moves. What has changed before it since it was written down has changed that as well. */
  function placesOf(me: Reader, one: Change): [was: PlaceKnown, becomes: PlaceKnown] {
    const [was, becomes] = [one.was as PlaceKnown, one.becomes as PlaceKnown]
    const then = { ...was, ...before(me, one) }
    if (PLACE.every((name) => then[name] === was[name])) return [was, becomes]
    return [known.placeOf(me, then), known.placeOf(me, { ...then, ...(one.change as Partial<Place>) })]
  }

  /** As lists show it. */
  function row(me: Reader, one: Change) {
    const [was, becomes] = placesOf(me, one)
    const status = statusOf(me, one)
    const { staff_approval_id } = one
    const end_date = status === ChangeStatus.dropped ? one.end_date : lastDay(me, one)
    const titled = (dictionary_id: number, title: string) => (dictionary_id ? { dictionary_id, title } : null)
    return {
      ...one,
      end_date,
      abnormalType: titled(one.abnormal_type, choiceTitle('异动类型', one.abnormal_type)),
      abnormalReason: titled(one.abnormal_reason, choiceTitle('异动原因', one.abnormal_reason)),
      is_auto: Number(status === ChangeStatus.waiting),
      original_depart_name: was.depart_name,
      change_depart_name: becomes.depart_name,
      originalPost: { post_name: was.post_name },
      changePost: { post_name: becomes.post_name },
      originalJob: { job_name: was.job_name },
      changeJob: { job_name: becomes.job_name },
      originalCustomerContractCompany: { company_name: was.company_name },
      changeCustomerContractCompany: { company_name: becomes.company_name },
      approval_status: Number(staff_approval_id > 0),
      staffApproval: staff_approval_id ? { staff_approval_id } : null,
      abnormal_status: status,
      abnormalStatus: { dictionary_id: status, title: wasRefused(one) ? '审批未通过' : TITLES[status] },
      abnormal_details: inWords({ ...one, end_date }, was, becomes, TITLES[status]),
    }
  }

  const find = (me: Reader, staff_approval_id: number) =>
    staff_approval_id ? store.all(me, { staff_approval_id })[0] : undefined

  const due = jobs.later('planned change', turn, { refused: giveUp })
  function turn({ id, customer_id }: Due) {
    const one = store.find({ staff_id: 0, customer_id }, id)
    if (one?.state !== 'set') return
    const me = { staff_id: one.by, customer_id }
    if (one.end_date && one.end_date < today()) catchUp(me, one.staff_id)
    else begin(me, one)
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
    // Somebody has made him a regular employee earlier.
    if (abnormal_type === BECOMES_REGULAR && before(me, one).employee_status === REGULAR)
      return withdraw(me, id)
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

  /** What he would be today if he weren't leaving or gone. */
  function present(me: Reader, staff_id: number): EmployeeChanges {
    const { has_left: _, ...present } = standings.known({ ...me, staff_id })
    return present
  }

  /** Nothing stands in its way any more. */
  function settle(me: Reader, id: number) {
    const one = store.one(me, id)
    if (one.state !== 'asked') return
    store.change(me, { staff_abnormal_record_id: id, state: 'set', by: me.staff_id })
    if (!one.is_sync) return
    const { staff_id, date, end_date: until, regular_salary: regular } = one
    salaries.agree(me, { staff_id, day: date, regular, cause: id })
    const change = one.change as Partial<Standing>
    const written = { from: date, until, change, cause: id }
    standings.write(people.staff(staff_id)!, written, employees.one(me, staff_id))
    // What is written down late counts now, whatever has changed since then.
    if (date < today() && (!until || until >= today()))
      standings.write(people.staff(staff_id)!, { ...written, from: today() }, {})
    if (date <= today()) return begin(me, { ...one, by: me.staff_id })
    due.at(date, { id, customer_id: me.customer_id })
    // His file tells the day as well.
    const { to_formal_time } = change
    if (!to_formal_time) return
    standings.write(people.staff(staff_id)!, { from: today(), change: { to_formal_time }, cause: id }, {})
    catchUp(me, staff_id)
  }
  employees.formalDateMoves((me, staff_id, day) => {
    const one = store
      .all(me, { staff_id, abnormal_type: BECOMES_REGULAR })
      .find((one) => statusOf(me, one) === ChangeStatus.waiting)
    if (!one || one.date === day) return
    const { staff_abnormal_record_id: id, change } = one
    standings.undo(me, id)
    salaries.undo(me, id)
    const moved = { date: day, change: { ...(change as Partial<Standing>), to_formal_time: day } }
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
      ? employee_status === PROBATION && { to_formal_time }
      : { employee_status, to_formal_time }
    const changes = Object.entries({ ...place, ...state }).filter(
      ([name, value]) => value !== undefined && now[name as keyof typeof now] !== value,
    )
    if (changes.length) employees.change(me, staff_id, Object.fromEntries(changes))
  }

  /** It doesn't come, or is taken back: all else counts as if it had never been. */
  function drop(me: Reader, id: number) {
    const one = store.one(me, id)
    if (one.state === 'off') return
    withdraw(me, id)
    catchUp(me, one.staff_id)
    salaries.undo(me, id)
    approvals.drop(me, one.staff_approval_id)
  }
  /** Nobody decides any more whether he becomes what he is by now. */
  people.changes((staff, { staff_status: before }) => {
    const { staff_id, staff_status, real_name } = staff
    if (staff_status !== REGULAR || before === REGULAR) return
    for (const { state, staff_approval_id } of store.all(staff, { staff_id, abnormal_type: BECOMES_REGULAR }))
      if (state === 'asked')
        approvals.drop({ ...staff, staff_id: 0 }, staff_approval_id, `${real_name}已转正`)
  })
  people.returns((staff, before) => {
    if (departures.statusBefore(staff) !== PROBATION) return
    for (const { staff_abnormal_record_id, date } of store.all(staff, {
      staff_id: staff.staff_id,
      abnormal_type: BECOMES_REGULAR,
    }))
      if (date >= before.entry_date) store.change(staff, { staff_abnormal_record_id, state: 'off' })
  })
  service.steps(
    'planned changes',
    earlierPlans(house, { employees, due: (day, id, customer_id) => due.at(day, { id, customer_id }) }),
  )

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

function inWords({ abnormal_type, end_date }: Fields, was: PlaceKnown, becomes: PlaceKnown, status: string) {
  const moved = (['depart_name', 'post_name', 'job_name', 'company_name'] as const).flatMap((key) =>
    was[key] === becomes[key] ? [] : `${was[key] || '无'}→${becomes[key] || '无'}`,
  )
  const until = end_date && `至${end_date}`
  const kind = choiceTitle('异动类型', abnormal_type) + until
  return `${[kind, moved.join('，')].filter(Boolean).join('：')}（${status}）`
}
