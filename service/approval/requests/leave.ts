import { halvesOn, momentAt } from '../../attendance/calendar.ts'
import { LeaveUnit } from '../../attendance/leaves/kinds.ts'
import { refuse } from '../../frame.ts'
import { moment, num, orText, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { type RequestMeans, requestType } from './request.ts'

const AFTERNOON = '2'
export function leave({ leaves, absences, attendance }: RequestMeans) {
  const kindFor = (staff: Staff, type: number) =>
    leaves.kindsFor(staff).find((kind) => kind.vacation_setting_id === type) ?? refuse('请选择请假类型')

  return requestType({
    type: ApprovalType.leave,
    call: 'senAskForLeaveApproval',
    fields: {
      type: num,
      start_time: moment,
      end_time: moment,
      start_action: orText(),
      end_action: orText(),
      remarks: text,
      self_time: orText(),
    },

    read(form, staff) {
      const kind = kindFor(staff, form.type)
      const { hour, day } = leaves.measure(staff, kind, form)
      const half = (action: string) =>
        kind.vacation_unit !== LeaveUnit.halfDay ? '' : action === AFTERNOON ? ' 下午' : ' 上午'
      return {
        hours: hour,
        condition: { time: hour, day, ask_for_leve_type: form.type },
        lines: [
          ['type', '请假类型', kind.vacation_name],
          ['start_time', '开始时间', form.start_time + half(form.start_action)],
          ['end_time', '结束时间', form.end_time + half(form.end_action)],
          ['duration', '时长', kind.vacation_unit === LeaveUnit.hour ? `${hour}小时` : `${day}天`],
          ['remarks', '请假事由', form.remarks],
        ],
      }
    },

    sent(id, form, staff) {
      const kind = kindFor(staff, form.type)
      leaves.take(id, staff, kind, leaves.measure(staff, kind, form), form.start_time)
    },
    approved(id, form, staff) {
      const kind = leaves.kinds(staff.customer_id).find((one) => one.vacation_setting_id === form.type)
      const days = attendance.days(staff)
      /** A day, or half of it, begins and ends with the work; a free one at midnight. */
      function edge(date: string, action: string, end: 0 | 1) {
        const { morning, afternoon } = halvesOn(days(date))
        const isHalf = kind?.vacation_unit === LeaveUnit.halfDay
        const isLater = isHalf ? action === AFTERNOON : end === 1
        return momentAt(date, (isLater ? afternoon : morning)[end])
      }
      const inHours = kind?.vacation_unit === LeaveUnit.hour
      absences.add(id, staff.customer_id, {
        staff_id: staff.staff_id,
        why: '请假中',
        start_time: inHours ? form.start_time : edge(form.start_time, form.start_action, 0),
        end_time: inHours ? form.end_time : edge(form.end_time, form.end_action, 1),
      })
    },
    undone(id, staff) {
      leaves.balances.giveBack(id, staff)
      absences.remove(id)
    },
  })
}
