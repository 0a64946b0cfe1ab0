import { type Duration, elapsedBetween, workedBetween } from '../../attendance/calendar.ts'
import { refuse } from '../../frame.ts'
import { num, orNum, orText, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { type Made, type Means, request } from './request.ts'

/** Hours away from the desk, or at it when others have left. */
const stretch = { start_time: text, end_time: text, remarks: text, self_time: orText() }
interface Stretch {
  start_time: string
  end_time: string
}

/** How long a stretch is for somebody; refuses one that ends before it begins. */
const counted =
  ({ leaves }: Means, count: typeof workedBetween) =>
  ({ start_time, end_time }: Stretch, { customer_id }: Staff) => {
    if (end_time <= start_time) refuse('结束时间必须晚于开始时间')
    return count(leaves.calendar(customer_id), start_time, end_time)
  }
/** The length chooses the approvers, and stands among the lines. */
const made = ({ hour, day }: Duration, before: Made['lines'], after: Made['lines']): Made => ({
  hours: hour,
  condition: { time: hour, day },
  lines: [...before, ['duration', '时长(小时)', hour], ...after],
})

export function goingOut(means: Means) {
  const { absences } = means
  const length = counted(means, workedBetween)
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
    request({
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

const ACCOUNTING: Record<number, string> = { 1: '计为调休', 2: '计为加班费' }
const IN_HOURS = 1

export function overtime(means: Means) {
  const { leaves, absences } = means
  const length = counted(means, elapsedBetween)
  return request({
    type: ApprovalType.overtime,
    call: 'senWorkovertimeApproval',
    fields: { ...stretch, calculate: num, overtime_duration_unit: orNum(IN_HOURS) },
    settings: () => ({
      info: { overtime_duration_unit: IN_HOURS, calculate: 3 },
      overtime_change_list: ACCOUNTING,
    }),
    read: (form, staff) =>
      made(
        length(form, staff),
        [
          ['start_time', '开始时间', form.start_time],
          ['end_time', '结束时间', form.end_time],
          ['calculate', '核算方式', ACCOUNTING[form.calculate] ?? refuse('请选择核算方式')],
        ],
        [['remarks', '加班事由', form.remarks]],
      ),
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
