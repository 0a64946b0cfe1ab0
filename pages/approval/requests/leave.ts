/*
 * Asks for leave in the unit of the chosen kind: hours, days or half days. `load` brings the
 * kinds, `leaveKindOf` finds the chosen one, and `leaveUnitOf` decides the unit that the fields,
 * the reset and the length all go by. Choosing another kind clears the times, because they may be
 * in the wrong format for it. `leaveStretch` gathers what the length is counted from.
 */
import type { Id } from '@bridge'
import { choice, type Field, notes } from '@/kit/form/fields.ts'
import { mapReply } from '@/kit/form/record.ts'
import { fetchAskForLeaveApprovalType, type LeaveKind, senAskForLeaveApproval } from '../api.ts'
import { type Filling, requestForm } from '../form/request-form.ts'
import { byLength, endsOf, type RequestedStretch, stretch } from '../form/stretch.ts'
import { ApprovalType } from '../kinds.ts'

export interface Leave extends RequestedStretch {
  /** The kind of leave, by its `vacation_setting_id`. */
  type: Id
  /** Halves of the first and the last day, where the kind counts in half days. */
  start_action: string
  end_action: string
  remarks: string
}
interface LeaveAnswers {
  kinds: LeaveKind[]
}
type LeaveFilling = Pick<Filling<Leave, LeaveAnswers>, 'record' | 'answers' | 'duration' | 'label'>

/**
 * The numbers match `vacation_unit` of a kind, and are compared after conversion with `Number`.
 */
export const LeaveUnit = { day: 1, hour: 2, halfDay: 3 } as const
const HALVES = [
  { value: '1', label: '上午' },
  { value: '2', label: '下午' },
]

/**
 * Ids are compared as text, so 2 and '2' are the same kind. Gives undefined when nothing matches,
 * also before the kinds have been loaded.
 */
export const leaveKindOf = ({ type }: Leave, { kinds = [] }: Partial<LeaveAnswers>) =>
  kinds.find((kind) => String(kind.vacation_setting_id) === String(type))

/** In what the leave is counted. A kind that is no longer offered leaves its trace in the times. */
export const leaveUnitOf = (leave: Leave, answers: Partial<LeaveAnswers>) =>
  Number(
    leaveKindOf(leave, answers)?.vacation_unit ??
      (leave.start_time?.length === 'YYYY-MM-DD'.length ? LeaveUnit.day : LeaveUnit.hour),
  )

const optionOf = (kind: LeaveKind) => ({
  value: kind.vacation_setting_id,
  label: kind.vacation_name,
  detail:
    Number(kind.set_leave_balance) === 1
      ? `（剩余${kind.surplus}${kind.surplus_cn}）`
      : `（${kind.vacation_unit_cn}请假）`,
  note: kind.vacation_balance_rules_cn,
})

/** Another kind may count in other units, so its times are chosen anew. */
export function resetForLeaveKind(leave: Leave, answers: Partial<LeaveAnswers>) {
  // Needs `leave.type` to be the new kind already. A half-day kind gets '1' for both halves, any
  // other kind ''.
  const half = leaveUnitOf({ ...leave, start_time: '' }, answers) === LeaveUnit.halfDay ? '1' : ''
  Object.assign(leave, { start_time: '', end_time: '', start_action: half, end_action: half })
}

/**
 * The unit is worked out once per call and settles both the format of the times and whether the
 * halves are asked. With half days each time field gets its half beside it; otherwise `half` gives
 * undefined.
 */
export function leaveFields(filling: LeaveFilling): Field<Leave>[] {
  const { record, answers } = filling
  const unit = leaveUnitOf(record, answers)
  const half = (key: 'start_action' | 'end_action') =>
    unit === LeaveUnit.halfDay ? choice<Leave>(key, '', HALVES, { required: true }) : undefined
  return [
    choice('type', '请假类型', (answers.kinds ?? []).map(optionOf), {
      required: true,
      wide: true,
      changed: (leave) => resetForLeaveKind(leave, answers),
    }),
    ...stretch<Leave>(filling, '请假', {
      inDays: unit !== LeaveUnit.hour,
      beside: { start_time: half('start_action'), end_time: half('end_action') },
    }),
    notes('remarks', '请假事由', { required: '请填写请假事由' }),
  ]
}

/**
 * The halves go along for every kind; where they don't count, a change of kind has left them
 * blank.
 */
export const leaveStretch = ({ record, answers }: Pick<LeaveFilling, 'record' | 'answers'>) => ({
  ...endsOf(record),
  ask_type: record.type,
  overtime_duration_unit: leaveUnitOf(record, answers),
  start_action: record.start_action,
  end_action: record.end_action,
})

export const askForLeave = requestForm<Leave, LeaveAnswers>({
  type: ApprovalType.leave,
  name: '请假',
  // The halves begin at '1', so a half-day kind has both set even before anything is reset.
  defaults: () => ({
    type: '',
    start_time: '',
    end_time: '',
    start_action: '1',
    end_action: '1',
    remarks: '',
  }),
  load: async () => mapReply(await fetchAskForLeaveApprovalType(), (kinds) => ({ kinds })),
  fields: leaveFields,
  restore({ record, answers }) {
    // Takes the id as the list has it, so a stored '1' becomes 1 and equals the option's value. A
    // kind that is no longer offered keeps its own id.
    record.type = leaveKindOf(record, answers)?.vacation_setting_id ?? record.type
    // The options in `HALVES` have text values, so a stored 1 becomes '1'; a missing half becomes
    // '' and not the word undefined.
    record.start_action = String(record.start_action ?? '')
    record.end_action = String(record.end_action ?? '')
  },
  duration: leaveStretch,
  // Without a length from `byLength` its empty result is passed on; otherwise the kind is added to
  // a copy of it.
  flow(filling) {
    const length = byLength(filling)
    return length && { ...length, ask_for_leve_type: filling.record.type }
  },
  send: senAskForLeaveApproval,
})
