import { type InferOutput, type ObjectSchema, unknown } from 'valibot'
import { ApprovalStatus } from '../../approval/codes.ts'
import type { Member } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orDate, orNum, orText } from '../../input.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import type { PeopleKnown, Place } from '../employees/people-known.ts'
import type { Salaries } from '../pay/salaries.ts'
import type { PlannedChanges } from './planned-changes.ts'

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
  /** Where he worked, and where he is to. */
  was: unknown(),
  becomes: unknown(),
  /** What else changes about him. */
  further: unknown(),
  regular_salary: orText(),
  work_and_achievement: orText(),
  problems_and_improvement: orText(),
  comments_and_suggestions: orText(),
}
type Fields = InferOutput<ObjectSchema<typeof fields, undefined>>
type PlaceKnown = ReturnType<PeopleKnown['placeOf']>
type Written = Pick<Fields, 'staff_id' | 'abnormal_type' | 'date'> &
  Partial<Omit<Fields, 'was' | 'becomes' | 'further' | 'state'>> & {
    place: Partial<Place>
    /** 1 when this is all of his place as it is to be; otherwise what is empty stays as it is. */
    is_whole: number
    further?: EmployeeChanges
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
  {
    employees,
    known,
    planned,
    salaries,
  }: { employees: Employees; known: PeopleKnown; planned: PlannedChanges; salaries: Salaries },
) {
  const { service, people, approvals } = house
  const store = records(house, 'personnel_changes', {
    id: 'staff_abnormal_record_id',
    fields,
    by: ['staff_id', 'abnormal_type', 'abnormal_reason', 'date', 'staff_approval_id'],
    employees: true,
  })
  employees.keeps(store)
  type Change = ReturnType<typeof store.one>

  function statusOf(me: Reader, { state, staff_abnormal_record_id: id }: Change) {
    if (state !== 'set') return state === 'asked' ? ChangeStatus.asked : ChangeStatus.dropped
    const plan = planned.state(me, id)
    if (plan === 'void') return ChangeStatus.dropped
    return plan === 'waiting' ? ChangeStatus.waiting : ChangeStatus.done
  }
  /** Of a secondment, which a transfer ends. */
  const lastDay = (me: Reader, { staff_abnormal_record_id: id, end_date }: Change) =>
    (end_date && planned.lastDay(me, id)) || end_date
  const wasRefused = ({ staff_approval_id: id }: Change) =>
    approvals.store.get(id)?.approval_status === ApprovalStatus.refused

  /** As lists show it. */
  function row(me: Reader, one: Change) {
    const [was, becomes] = [one.was as PlaceKnown, one.becomes as PlaceKnown]
    const status = statusOf(me, one)
    const { staff_approval_id } = one
    const end_date = lastDay(me, one)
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

  /** It doesn't come, or is taken back. */
  function drop(me: Reader, id: number) {
    const one = store.one(me, id)
    if (one.state === 'off') return
    store.change(me, { staff_abnormal_record_id: id, state: 'off' })
    planned.undo(me, id)
    salaries.undo(me, id)
    approvals.drop(me, one.staff_approval_id)
  }

  /** Who works elsewhere for a time today, and where. */
  function lent(me: Reader) {
    const today = service.clock.today()
    const running = store
      .all(me, { abnormal_type: SECONDMENT, date: { to: today } })
      .filter((one) => one.end_date >= today && statusOf(me, one) === ChangeStatus.done)
      .map((one) => ({ ...one, place: one.becomes as PlaceKnown, end_date: lastDay(me, one) }))
      // He may have got another place meanwhile.
      .filter(
        ({ staff_id, place, end_date }) =>
          end_date >= today && people.staff(staff_id)?.depart_id === place.depart_id,
      )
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
    /** A secondment that takes some of these days, or is to. What is over stands in nobody's way. */
    lentBetween: (me: Reader, staff_id: number, first: string, last: string) =>
      store
        .all(me, { staff_id, abnormal_type: SECONDMENT, date: { to: last } })
        .filter((one) => statusOf(me, one) !== ChangeStatus.dropped)
        .map((one) => ({ date: one.date, end_date: lastDay(me, one), ...(one.becomes as PlaceKnown) }))
        .find(({ end_date }) => end_date >= first && end_date >= service.clock.today()),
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
      const was = known.placeOf(me, employees.one(me, written.staff_id))
      const isChosen = ([name, id]: [string, number | undefined]) =>
        is_whole && name !== 'depart_id' ? id !== undefined : Boolean(id)
      const chosen = Object.fromEntries(Object.entries(place).filter(isChosen))
      const isPast = written.date < service.clock.today()
      const { staff_abnormal_record_id: id } = store.add(me, {
        ...{ abnormal_reason: 0, end_date: '', abnormal_remarks: '', shift_transfer_staff_id: 0 },
        ...{ regular_salary: '', work_and_achievement: '', problems_and_improvement: '' },
        ...{ comments_and_suggestions: '', staff_approval_id: 0, state: 'asked' },
        ...written,
        is_sync: isPast ? (written.is_sync ?? 1) : 1,
        was,
        becomes: known.placeOf(me, { ...was, ...chosen }),
        further,
      })
      return id
    },

    /** Nothing stands in its way any more. */
    settle(me: Reader, id: number) {
      const one = store.one(me, id)
      if (one.state !== 'asked') return
      store.change(me, { staff_abnormal_record_id: id, state: 'set' })
      if (!one.is_sync) return
      const [was, becomes] = [one.was as PlaceKnown, one.becomes as PlaceKnown]
      const moved = (['depart_id', 'post_id', 'job_id', 'customer_contract_company_id'] as const).filter(
        (key) => was[key] !== becomes[key],
      )
      const change: EmployeeChanges = {
        ...Object.fromEntries(moved.map((key) => [key, becomes[key]])),
        ...(one.further as EmployeeChanges),
      }
      const { staff_id, date: day, regular_salary: regular } = one
      salaries.agree(me, { staff_id, day, regular, cause: id })
      const { abnormal_type: type } = one
      const isForGood = type === TRANSFER || (type !== SECONDMENT && moved.includes('depart_id'))
      planned.change(id, me, one.date, one.staff_id, change, {
        until: one.end_date,
        shifts_to: one.shift_transfer_staff_id,
        place: isForGood ? becomes : null,
      })
    },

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
