/*
 * Asks for overtime and how it is to count. The company's rule sets the unit and may also fix the
 * way of counting; `ruleOf` reads it for the fields, and `modeFor` and `restore` bring the record
 * into line with it. The length is asked for with the ends, the way of counting and the unit, and
 * it leads on to the flow through `byLength`.
 */
import dayjs from 'dayjs'
import { choice, notes } from '@/kit/form/fields.ts'
import { senWorkovertimeApproval } from '../api.ts'
import { mustHave } from '../form/must-have.ts'
import { requestForm } from '../form/request-form.ts'
import { byLength, endsOf, type RequestedStretch, stretch } from '../form/stretch.ts'
import { ApprovalType } from '../kinds.ts'
import type { ApprovalFormSettings } from '../types.ts'

interface Overtime extends RequestedStretch {
  /** 1 gives time off, 2 is paid. */
  calculate: number
  overtime_duration_unit: number
  remarks: string
}

/**
 * Compared with the unit in the company's rule; any other unit asks for times as well as dates.
 */
const IN_DAYS = 2
const DAY = 'YYYY-MM-DD'
/** As the company's rule. */
const EMPLOYEE_CHOOSES = 3
/**
 * Missing settings become 0, which stands for no rule. The keys of the list are text, so they are
 * converted to compare equal with the numeric `calculate`.
 */
const ruleOf = ({ info, overtime_change_list }: ApprovalFormSettings) => ({
  mode: Number(info?.calculate ?? 0),
  unit: Number(info?.overtime_duration_unit ?? 0),
  modes: Object.entries((overtime_change_list ?? {}) as Record<string, string>).map(([mode, label]) => ({
    value: Number(mode),
    label,
  })),
})

/** How it counts: as the company's rule says, or as the employee chose where he may. */
export function modeFor(settings: ApprovalFormSettings, chosen: unknown) {
  const { mode } = ruleOf(settings)
  // A rule of 2 gives 2 whatever was chosen. With a rule of 3, or none, a choice of '2' gives 2
  // and a blank one gives 1.
  return mode && mode !== EMPLOYEE_CHOOSES ? mode : Number(chosen) || 1
}

/** What more than a day of it means: it counts the same hours of each one. */
export function sameHours({ start_time, end_time }: Pick<Overtime, 'start_time' | 'end_time'>) {
  // Exactly 24 hours still gives no hint. Blank times make the difference NaN, which the negated
  // comparison also turns away; a start of ten characters is a date without hours.
  if (!(dayjs(end_time).diff(start_time, 'minute') > 24 * 60) || start_time.length === DAY.length) return ''
  // Characters 11 to 15 are the HH:mm part, and padded times compare rightly as text. From 09:00
  // to 18:00 stays within the day, while from 22:00 to 06:00 gets 次日 before the end; so do equal
  // times.
  const [from, to] = [start_time, end_time].map((time) => time.slice(11, 16)) as [string, string]
  return `超过24小时，按每天${from}至${to > from ? '' : '次日'}${to}计算`
}

export const overtime = requestForm<Overtime>({
  type: ApprovalType.overtime,
  name: '加班',
  defaults: () => ({ start_time: '', end_time: '', calculate: 1, overtime_duration_unit: 1, remarks: '' }),
  restore({ record, settings }) {
    // Stored values give way to the present rule, so what is sent agrees with a choice that the
    // form may have disabled.
    record.calculate = modeFor(settings, record.calculate)
    record.overtime_duration_unit = ruleOf(settings).unit || 1
  },
  fields(filling) {
    const { mode, unit, modes } = ruleOf(filling.settings)
    // Relies on `stretch` giving start, end and length in this order; only the end gets the hint.
    const [start, end, length] = stretch<Overtime>(filling, '加班', { inDays: unit === IN_DAYS })
    return [
      start!,
      { ...end!, hint: sameHours },
      length!,
      choice('calculate', '核算方式', modes, { disabled: () => mode !== EMPLOYEE_CHOOSES }),
      ...mustHave(
        filling,
        [notes<Overtime>('remarks', '加班事由', { required: true })],
        (name) => `请填写${name}`,
      ),
    ]
  },
  // Takes the two settings out first, so that `endsOf` gets the rest of the record, then adds them
  // beside the ends.
  duration: ({ record: { calculate, overtime_duration_unit, ...record } }) => ({
    ...endsOf(record),
    calculate,
    overtime_duration_unit,
  }),
  flow: byLength,
  send: senWorkovertimeApproval,
})
