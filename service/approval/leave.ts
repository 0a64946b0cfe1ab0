/*
 * Ties the leave form to the balances of leave. `read` measures the stretch and gives the
 * condition that picks the way and the lines to show; `sent` takes the hours off under the
 * request's id, and `undone` gives them back.
 */
import type { Leaves, Stretch } from '../attendance/leaves.ts'
import { LeaveUnit } from '../attendance/leaves.ts'
import { refuse } from '../frame.ts'
import { num, orText, text } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { ApprovalType } from './codes.ts'
import { request } from './requests.ts'

const HALVES: Record<string, string> = { 1: ' 上午', 2: ' 下午' }

export function leaveRequest(leaves: Leaves) {
  // Only kinds open to this person are searched, so the id of another kind is refused just like an
  // unknown one.
  const kindFor = (staff: Staff, type: number) =>
    leaves.kindsFor(staff).find((kind) => kind.vacation_setting_id === type) ?? refuse('请选择请假类型')

  return request({
    type: ApprovalType.leave,
    call: 'senAskForLeaveApproval',
    fields: {
      type: num,
      start_time: text,
      end_time: text,
      start_action: orText(),
      end_action: orText(),
      remarks: text,
      self_time: orText(),
    },

    read(form, staff) {
      const kind = kindFor(staff, form.type)
      const { hour, day } = leaves.measure(kind, form)
      const halves = kind.vacation_unit === LeaveUnit.halfDay
      // Any action but 1 or 2, an empty one included, is shown as the morning.
      const at = (time: string, action: string) => time + (halves ? (HALVES[action] ?? HALVES[1]) : '')
      return {
        condition: { time: hour, day, ask_for_leve_type: form.type },
        lines: [
          ['type', '请假类型', kind.vacation_name],
          ['start_time', '开始时间', at(form.start_time, form.start_action)],
          ['end_time', '结束时间', at(form.end_time, form.end_action)],
          ['duration', '时长', kind.vacation_unit === LeaveUnit.hour ? `${hour}小时` : `${day}天`],
          ['remarks', '请假事由', form.remarks],
        ],
      }
    },

    sent(id, form, staff) {
      const kind = kindFor(staff, form.type)
      // Hours are taken whatever unit the kind is shown in.
      leaves.take(id, staff, kind, leaves.measure(kind, form as Stretch).hour, form.start_time)
    },
    undone: leaves.giveBack,
  })
}
