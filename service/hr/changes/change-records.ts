import { type InferOutput, type ObjectSchema, unknown } from 'valibot'
import { ApprovalStatus } from '../../approval/codes.ts'
import type { Member } from '../../frame.ts'
import { standing } from '../../ground/dated-changes.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orDate, orNum, orText } from '../../input.ts'
import { isGoing, LEFT, PROBATION } from '../../people/directory.ts'
import { addDays } from '../../ground/days.ts'
import type { PeopleKnown, Place } from '../employees/people-known.ts'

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
export type Fields = InferOutput<ObjectSchema<typeof fields, undefined>>
export type PlaceKnown = ReturnType<PeopleKnown['placeOf']>

/** What makes up a place. */
export const PLACE = ['depart_id', 'post_id', 'job_id', 'customer_contract_company_id'] as const

/** What is written down of each change to somebody's place, how far it is, and how it reads. */
export function openChangeRecords(house: House, known: PeopleKnown) {
  const { service, people, approvals, standings, departures } = house
  const { today } = service.clock
  const store = records(house, 'personnel_changes', {
    id: 'staff_abnormal_record_id',
    fields,
    by: ['staff_id', 'abnormal_type', 'abnormal_reason', 'date', 'staff_approval_id'],
    employees: true,
  })
  type Change = ReturnType<typeof store.one>

  /** Whether somebody was never made a regular employee, because he was leaving by then. */
  function isMissed({ staff_id, abnormal_type }: Change) {
    const staff = people.staff(staff_id)!
    return (
      abnormal_type === BECOMES_REGULAR &&
      isGoing(staff.staff_status) &&
      departures.statusBefore(staff) === PROBATION
    )
  }
  function statusOf(me: Reader, one: Change) {
    const { state, staff_abnormal_record_id: id, staff_id, customer_id, date } = { ...me, ...one }
    if (state !== 'set') return state === 'asked' ? ChangeStatus.asked : ChangeStatus.dropped
    const whose = { staff_id, customer_id }
    const dated = standings.of(whose).find(({ cause }) => cause === id)
    // Nothing happens any more to somebody who had left by then; who came back may only have begun later.
    const then = dated?.until ? standings.known(whose, date) : standings.lasting(whose, date)
    if (dated && ((dated.until && dated.until < date) || then.has_left)) return ChangeStatus.dropped
    // He got another place on the very day on which he was to be lent out.
    if (one.end_date && lastDay(me, one) < date) return ChangeStatus.dropped
    if (dated && date <= today() && isMissed(one))
      return people.staff(staff_id)!.staff_status === LEFT ? ChangeStatus.dropped : ChangeStatus.waiting
    return date > today() ? ChangeStatus.waiting : ChangeStatus.done
  }
  /** Of a secondment, which ends when he gets another place for good. */
  function lastDay({ customer_id }: Reader, { staff_id, staff_abnormal_record_id: id, end_date }: Change) {
    const all = standings.of({ staff_id, customer_id })
    // One that was written down late counts anew from then on.
    const at = all.findLastIndex(({ cause }) => cause === id)
    if (!end_date || at < 0) return end_date
    const last = all[at]!.until
    const next = all
      .slice(at + 1)
      .find(({ until, change }) => !until && 'depart_id' in change && !change.has_left)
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
    // Something of it may be told before its day, or count anew later.
    const at = all.findIndex(({ cause, from }) => cause === id && from === date)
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

  return { store, statusOf, lastDay, isAway, wasRefused, row }
}
export type Change = ReturnType<ReturnType<typeof openChangeRecords>['store']['one']>

function inWords({ abnormal_type, end_date }: Fields, was: PlaceKnown, becomes: PlaceKnown, status: string) {
  const moved = (['depart_name', 'post_name', 'job_name', 'company_name'] as const).flatMap((key) =>
    was[key] === becomes[key] ? [] : `${was[key] || '无'}→${becomes[key] || '无'}`,
  )
  const until = end_date && `至${end_date}`
  const kind = choiceTitle('异动类型', abnormal_type) + until
  return `${[kind, moved.join('，')].filter(Boolean).join('：')}（${status}）`
}
