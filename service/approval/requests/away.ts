import { type Duration, workedBetween } from '../../attendance/calendar.ts'
import { Calculation, OvertimeChange } from '../../attendance/overtime-rules.ts'
import {
  CHANGES,
  overtimeChoices,
  overtimeOf,
  OvertimeUnit,
  overtimeUnitOf,
  worthOf,
} from '../../attendance/overtime.ts'
import { refuse } from '../../frame.ts'
import { moment, num, orNum, orText, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { type RequestContent, type RequestMeans, requestType } from './request.ts'

/** Hours away from the desk, or at it when others have left. */
const stretch = { start_time: moment, end_time: moment, remarks: text, self_time: orText() }
interface Stretch {
  start_time: string
  end_time: string
}

/** The length chooses the approvers, and stands among the lines. */
const made = (
  { hour, day }: Duration,
  before: RequestContent['lines'],
  after: RequestContent['lines'],
): RequestContent => ({
  hours: hour,
  condition: { time: hour, day },
  lines: [...before, ['duration', '时长(小时)', hour], ...after],
})

export function goingOut(means: RequestMeans) {
  const { absences, attendance } = means
  /** How long it is for somebody; refuses one that ends before it begins. */
  function length({ start_time, end_time }: Stretch, staff: Staff) {
    if (end_time <= start_time) refuse('结束时间必须晚于开始时间')
    return workedBetween(attendance.days(staff), start_time, end_time)
  }
  const away = (why: '外出中' | '出差中') => ({
    approved: (id: number, { start_time, end_time }: Stretch, { customer_id, staff_id }: Staff) =>
      absences.add(id, customer_id, { staff_id, why, start_time, end_time }),
    undone: absences.remove,
  })

  return [
    requestType({
      type: ApprovalType.goingOut,
      call: 'sendOutApproval',
      fields: stretch,
      read: (form, staff) =>
        made(
          length(form, staff),
          [
            ['start_time', '开始时间', form.start_time],
            ['end_time', '外出结束时间', form.end_time],
          ],
          [['remarks', '外出事由', form.remarks]],
        ),
      ...away('外出中'),
    }),
    requestType({
      type: ApprovalType.businessTrip,
      call: 'senEvectionApproval',
      fields: { ...stretch, out_addrs: text, tool: text },
      read: (form, staff) =>
        made(
          length(form, staff),
          [
            ['out_addrs', '出差地点', form.out_addrs],
            ['start_time', '开始时间', form.start_time],
            ['end_time', '结束时间', form.end_time],
          ],
          [
            ['remarks', '出差事由', form.remarks],
            ['tool', '出差工具', form.tool],
          ],
        ),
      ...away('出差中'),
    }),
  ]
}

export function overtime({ leaves, absences, attendance }: RequestMeans) {
  return requestType({
    type: ApprovalType.overtime,
    call: 'senWorkovertimeApproval',
    fields: { ...stretch, calculate: num, overtime_duration_unit: orNum(OvertimeUnit.hours) },
    settings: (staff) => overtimeChoices(attendance, staff),
    read(form, staff) {
      const { rule, length } = overtimeOf(attendance, staff, form)
      const inDays = overtimeUnitOf(rule) === OvertimeUnit.days
      return {
        hours: length.hour,
        condition: { time: length.hour, day: length.day },
        lines: [
          ['start_time', '开始时间', form.start_time],
          ['end_time', '结束时间', form.end_time],
          ['calculate', '核算方式', CHANGES[worthOf(rule, form.calculate)]],
          ['duration', inDays ? '时长(天)' : '时长(小时)', inDays ? length.day : length.hour],
          ['remarks', '加班事由', form.remarks],
        ],
      }
    },
    approved(id, form, staff) {
      const { customer_id, staff_id } = staff
      const isDated = form.start_time.length <= 10
      absences.add(id, customer_id, {
        staff_id,
        why: '加班中',
        start_time: isDated ? `${form.start_time} 00:00` : form.start_time,
        end_time: isDated ? `${form.end_time} 24:00` : form.end_time,
      })
      const { rule, length } = overtimeOf(attendance, staff, form)
      // What counts by punches is granted without anybody asking.
      if (
        rule.calculation_method === Calculation.approved &&
        worthOf(rule, form.calculate) === OvertimeChange.timeOff
      )
        leaves.grantForOvertime(id, staff, length.hour * rule.overtime_change_value)
    },
    undone(id, staff) {
      absences.remove(id)
      leaves.balances.takeBack(id, staff)
    },
  })
}
