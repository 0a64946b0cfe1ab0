/*
 * Asks whose day is to be copied, from which day and onto which others, and sends that for one
 * attendance group. copyDays describes the dialog; its people field calls pickMembers, which loads
 * the group's members anew at each pick and shows them in the organization picker.
 */
import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { failureText } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { date, days, people } from '@/kit/form/fields.ts'
import { pickOrganization } from '@/kit/organization/organization.ts'
import { copyShiftLine, fetchHrDepartmentAddForm } from './api.ts'

/** The group as a department of its own, for the picker. */
const GROUP = { type: 'depart', depart_id: -999001, parent_id: 0, depart_name: '考勤组人员' }
/**
 * Gives undefined when the reply isn't 200, the group has no members or something fails.
 */
async function pickMembers(group_id: Id, chosen: readonly Id[]) {
  try {
    const { code, data } = await fetchHrDepartmentAddForm({ group_id })
    if (code !== 200) return
    const members = data.member_list.filter((one) => one.type === 'member')
    if (!members.length) return void toast.warning('当前考勤组暂无人员')
    // Members get GROUP as their parent in place of their own, so that they hang below that one
    // entry. The await keeps a failure of the picker inside this try; without it the catch would
    // miss it.
    return await pickOrganization({
      kind: 'people',
      multiple: true,
      title: '选择复制排班人员',
      id: 'lineSchedulingCopy',
      selected: { people: chosen },
      list: [
        { ...GROUP, statistics: members.length },
        ...members.map((one) => ({ ...one, parent_id: GROUP.depart_id })),
      ],
    })
  } catch (error) {
    // An error for which failureText has no words passes in silence.
    if (failureText(error)) toast.error('获取考勤组成员失败')
  }
}

interface Copy {
  staff_ids: Id[]
  names: string[]
  copy_day: string
  value_day: string[]
}
/** Gives people the same day again on others. */
export const copyDays = (attendance_group_id: Id) =>
  askFields<Copy, unknown>({
    title: '复制员工排班',
    keep: `lines.copy.${attendance_group_id}`,
    note: '通过此操作可以将以上已选人员，通过已排日期复制至目标日期（可选择多个）。',
    fields: [
      people('staff_ids', '人员', {
        required: '请选择人员',
        named: 'names',
        pick: (chosen) => pickMembers(attendance_group_id, chosen),
      }),
      date('copy_day', '已排日期', { required: '请选择已排日期' }),
      days('value_day', '目标日期', {
        required: '请选择目标日期',
        placeholder: '选择一个或多个日期',
        // Dates written this way sort as text, so today can still be picked and yesterday can't.
        // Today is worked out at each call, which keeps it right past midnight.
        isOut: (day) => day < dayjs().format('YYYY-MM-DD'),
      }),
    ],
    // Ids and target days go as text joined by commas; names stays in the form and isn't sent.
    send: ({ staff_ids, copy_day, value_day }) =>
      copyShiftLine({
        attendance_group_id,
        staff_ids: staff_ids.join(),
        copy_day,
        value_day: value_day.join(),
      }),
    ok: '复制成功',
    width: 630,
  })
