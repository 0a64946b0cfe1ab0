import { elapsedBetween, workedBetween } from '../../attendance/calendar.ts'
import { refuse } from '../../frame.ts'
import { num, orNum, orText, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { type Means, request } from './request.ts'

/** Hours away from the desk, or at it when others have left. */
const stretch = { start_time: text, end_time: text, remarks: text, self_time: orText() }
interface Stretch {
  start_time: string
  end_time: string
}

const checked = (form: Stretch) => {
  if (form.end_time <= form.start_time) refuse('结束时间必须晚于开始时间')
  return form
}

export function goingOut({ leaves, absences }: Means) {
  const length = (form: Stretch, staff: Staff) => {
    const { start_time, end_time } = checked(form)
    return workedBetween(leaves.calendar(staff.customer_id), start_time, end_time)
  }
  const away = (why: '外出中' | '出差中') => ({
    approved: (id: number, { start_time, end_time }: Stretch, { customer_id, staff_id }: Staff) =>
      absences.add(id, customer_id, { staff_id, why, start_time, end_time }),
    undone: absences.remove,
  })

  return [
    request({
      type: ApprovalType.goingOut,
      call: 'sendOutApproval',
      fields: stretch,
      read(form, staff) {
        const { hour, day } = length(form, staff)
        return {
          hours: hour,
          condition: { time: hour, day },
          lines: [
            ['start_time', '开始时间', form.start_time],
            ['end_time', '外出结束时间', form.end_time],
            ['duration', '时长(小时)', hour],
            ['remarks', '外出事由', form.remarks],
          ],
        }
      },
      ...away('外出中'),
    }),
    request({
      type: ApprovalType.businessTrip,
      call: 'senEvectionApproval',
      fields: { ...stretch, out_addrs: text, tool: text },
      read(form, staff) {
        const { hour, day } = length(form, staff)
        return {
          hours: hour,
          condition: { time: hour, day },
          lines: [
            ['out_addrs', '出差地点', form.out_addrs],
            ['start_time', '开始时间', form.start_time],
            ['end_time', '结束时间', form.end_time],
            ['duration', '时长(小时)', hour],
            ['remarks', '出差事由', form.remarks],
            ['tool', '出差工具', form.tool],
          ],
        }
      },
      ...away('出差中'),
    }),
  ]
}

const ACCOUNTING: Record<number, string> = { 1: '计为调休', 2: '计为加班费' }
const IN_HOURS = 1

export function overtime({ leaves, absences }: Means) {
  const length = (form: Stretch, staff: Staff) => {
    const { start_time, end_time } = checked(form)
    return elapsedBetween(leaves.calendar(staff.customer_id), start_time, end_time)
  }
  return request({
    type: ApprovalType.overtime,
    call: 'senWorkovertimeApproval',
    fields: { ...stretch, calculate: num, overtime_duration_unit: orNum(IN_HOURS) },
    settings: () => ({
      info: { overtime_duration_unit: IN_HOURS, calculate: 3 },
      overtime_change_list: ACCOUNTING,
    }),
    read(form, staff) {
      const { hour, day } = length(form, staff)
      return {
        hours: hour,
        condition: { time: hour, day },
        lines: [
          ['start_time', '开始时间', form.start_time],
          ['end_time', '结束时间', form.end_time],
          ['calculate', '核算方式', ACCOUNTING[form.calculate] ?? refuse('请选择核算方式')],
          ['duration', '时长(小时)', hour],
          ['remarks', '加班事由', form.remarks],
        ],
      }
    },
    approved(id, form, staff) {
      const { customer_id, staff_id } = staff
      const { start_time, end_time } = form
      absences.add(id, customer_id, { staff_id, why: '加班中', start_time, end_time })
      if (form.calculate === 1) leaves.grantForOvertime(id, staff, length(form, staff).hour)
    },
    undone(id) {
      absences.remove(id)
      leaves.takeBackForOvertime(id)
    },
  })
}
