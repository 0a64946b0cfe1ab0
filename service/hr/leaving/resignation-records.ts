import { array, type InferOutput, nullish, object, type ObjectSchema } from 'valibot'
import { APPROVALS } from '../../approval/approvals.ts'
import { APPROVAL_STATUS_NAMES, ApprovalStatus } from '../../approval/codes.ts'
import type { Member } from '../../frame.ts'
import { choiceTitle, withReasons } from '../../ground/dictionaries.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { json, num, orDate, orNum, orText } from '../../input.ts'
import { PROBATION } from '../../people/directory.ts'
import { lengthBetween } from '../../ground/days.ts'
import type { Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** What the department writes down when somebody is to leave. */
export const writtenResignation = {
  expect_dimission_date: orDate,
  apply_date: orDate,
  salary_settlement_date: orDate,
  social_security_end_date: orDate,
  provident_fund_end_date: orDate,
  dimission_reason: orNum(),
  dimission_remarks: orText(),
  remarks: orText(),
  is_black: orNum(),
  inherit_staff_id: orNum(),
}
/** On which day which contract ends. */
export const contractEnds = json(array(object({ staff_contract_id: num, contract_dimission_date: orDate })))

const fields = {
  ...writtenResignation,
  staff_id: num,
  staff_approval_id: orNum(),
  state: orText('asked'),
  /** The day on which he is gone. */
  dimission_time: orDate,
  /** Without a list, contracts end with him. */
  contract_dimission: nullish(contractEnds),
  /** Who wanted it. */
  by: orNum(),
  /** What he was until he was to leave, and since when. */
  status_before: orNum(),
  entry_time: orDate,
  /** The last day on which somebody may have made him a regular employee. */
  stayed_until: orDate,
  dimission_from: orText(),
  /** 0 for those before his last one. */
  is_latest: orNum(1),
  recall_time: orText(),
}
export type Fields = InferOutput<ObjectSchema<typeof fields, undefined>>

/** On another day. Contracts that were to end with him still do. */
export const movedTo = (
  { dimission_time: before, contract_dimission }: Pick<Fields, 'dimission_time' | 'contract_dimission'>,
  dimission_time: string,
) => ({
  dimission_time,
  contract_dimission: contract_dimission?.map((end) =>
    end.contract_dimission_date === before ? { ...end, contract_dimission_date: dimission_time } : end,
  ),
})

const STATES: Record<string, string> = {
  asked: '审批中',
  leaving: '待生效',
  left: '已生效',
  dropped: '已放弃',
  returned: '已撤销',
}
export const PENDING = ['asked', 'leaving']

export const blank: Omit<Fields, 'staff_id'> = {
  expect_dimission_date: '',
  apply_date: '',
  salary_settlement_date: '',
  social_security_end_date: '',
  provident_fund_end_date: '',
  dimission_reason: 0,
  dimission_remarks: '',
  remarks: '',
  is_black: 0,
  inherit_staff_id: 0,
  staff_approval_id: 0,
  state: 'asked',
  dimission_time: '',
  contract_dimission: null,
  by: 0,
  status_before: 0,
  entry_time: '',
  stayed_until: '',
  dimission_from: '',
  is_latest: 1,
  recall_time: '',
}

/** What is written down of each time that somebody leaves, or was to, and how it reads. */
export function openResignationRecords(
  house: House,
  { employees, known }: { employees: Employees; known: PeopleKnown },
) {
  const { service, people, approvals } = house
  const today = () => service.clock.today()
  const store = records(house, 'resignations', {
    id: 'staff_dimission_id',
    fields,
    by: [
      'staff_id',
      'state',
      'dimission_reason',
      'dimission_time',
      'staff_approval_id',
      'status_before',
      'is_latest',
    ],
    employees: true,
  })

  /** As the lists show it. */
  function row(me: Reader, one: ReturnType<typeof store.one>) {
    const { staff_approval_id, state, staff_id, dimission_reason } = one
    const employee = employees.files.all(me, { staff_id })[0]
    const approval = approvals.store.get(staff_approval_id)
    if (approval) service.news.read(me.customer_id, APPROVALS, approval.promoter)
    const until = state === 'left' ? one.dimission_time : today()
    const isRefused = state === 'dropped' && approval?.approval_status === ApprovalStatus.refused
    return {
      ...one,
      id_card: employee?.id_card ?? '',
      job: { job_name: known.named.job(me, employee?.job_id ?? 0) },
      is_black: employee?.is_black ?? 0,
      inherit_staff_name: people.staff(one.inherit_staff_id)?.real_name ?? '',
      is_auto: Number(state === 'leaving'),
      approval_status: Number(staff_approval_id > 0),
      approval_status_type: approval?.approval_status ?? 0,
      approval_status_name: approval ? APPROVAL_STATUS_NAMES[approval.approval_status] : '',
      dimission_reason_type: reasonType(dimission_reason),
      dimission_reason_type_name: choiceTitle('离职原因', reasonType(dimission_reason)),
      dimission_reason_name: choiceTitle('离职原因', dimission_reason),
      dimission_is_probation: Number(one.status_before === PROBATION),
      si_ling: lengthBetween(
        // He may have begun anew since.
        (one.entry_time === employee?.entry_time && employee.company_age_start_time) || one.entry_time,
        until,
      ),
      effective_status_name: isRefused ? '审批未通过' : STATES[state]!,
    }
  }

  return { store, row }
}
export type Resignation = ReturnType<ReturnType<typeof openResignationRecords>['store']['one']>

/** What a reason belongs to; what belongs to nothing is its own kind. */
function reasonType(reason: number) {
  const found = withReasons('离职原因').find(({ dictionary_id }) => dictionary_id === reason)
  return found?.parent_id || found?.dictionary_id || 0
}
