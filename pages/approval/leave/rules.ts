import type { Id } from '@bridge'
import { choice, date, dateTime, type Field, notes, shown } from '@/kit/form/fields.ts'
import type { LeaveKind } from '../api.ts'
import type { Filling } from '../form/request-form.ts'

export interface Leave {
  /** The kind of leave, by its `vacation_setting_id`. */
  type: Id
  start_time: string
  end_time: string
  /** Halves of the first and the last day, where the kind counts in half days. */
  start_action: string
  end_action: string
  remarks: string
  /** Shown only. */
  duration?: undefined
}
export interface LeaveAnswers {
  kinds: LeaveKind[]
}
type LeaveFilling = Pick<Filling<Leave, LeaveAnswers>, 'record' | 'answers' | 'duration' | 'label'>

export const LeaveUnit = { day: 1, hour: 2, halfDay: 3 } as const
const HALVES = [
  { value: '1', label: '上午' },
  { value: '2', label: '下午' },
]

export const kindOf = ({ type }: Leave, { kinds = [] }: Partial<LeaveAnswers>) =>
  kinds.find((kind) => String(kind.vacation_setting_id) === String(type))

/** In what the leave is counted. A kind that is no longer offered leaves its trace in the times. */
export const unitOf = (leave: Leave, answers: Partial<LeaveAnswers>) =>
  Number(
    kindOf(leave, answers)?.vacation_unit ??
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
  const half = unitOf({ ...leave, start_time: '' }, answers) === LeaveUnit.halfDay ? '1' : ''
  Object.assign(leave, { start_time: '', end_time: '', start_action: half, end_action: half })
}

export function leaveFields({ record, answers, duration, label }: LeaveFilling): Field<Leave>[] {
  const unit = unitOf(record, answers)
  const inHours = unit === LeaveUnit.hour
  const moment = (key: 'start_time' | 'end_time', name: string, half: 'start_action' | 'end_action') =>
    (inHours ? dateTime : date)<Leave>(key, name, {
      required: true,
      placeholder: `请选择${label(key, `请假${name}`)}`,
      beside: unit === LeaveUnit.halfDay ? choice(half, '', HALVES, { required: true }) : undefined,
    })
  return [
    choice('type', '请假类型', (answers.kinds ?? []).map(optionOf), {
      required: true,
      wide: true,
      changed: (leave) => resetForLeaveKind(leave, answers),
    }),
    moment('start_time', '开始时间', 'start_action'),
    moment('end_time', '结束时间', 'end_action'),
    shown('duration', inHours ? '时长(小时)' : '时长(天)', {
      show: () => String((inHours ? duration.hour : duration.day) ?? ''),
    }),
    notes('remarks', '请假事由', { required: '请填写请假事由' }),
  ]
}

/** The stretch, once both ends are chosen. */
export function leaveStretch({ record, answers }: Pick<LeaveFilling, 'record' | 'answers'>) {
  const { type, start_time, end_time, start_action, end_action } = record
  if (!start_time || !end_time) return
  const overtime_duration_unit = unitOf(record, answers)
  return {
    start_time,
    end_time,
    ask_type: type,
    calculate: '',
    overtime_duration_unit,
    start_action,
    end_action,
  }
}
