/*
 * Stores attendance groups as records and keeps incomplete ones out. One table of fields both
 * reads input with its defaults and gives the record its type, while the plan inside stays unread
 * until `planOf` reads it by the group's type. The check does so too, since what a plan must hold
 * depends on that type.
 */
import { type InferOutput, type ObjectSchema, unknown } from 'valibot'
import { refuse } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { ids, orNum, orText } from '../../input.ts'
import { timeOfDay } from '../shifts/shift.ts'
import { AttendanceType, readPlan } from './groups-plans.ts'

/**
 * The rules module goes through these keys to find and merge what was changed in a group, so a
 * field added here takes part in that too.
 */
export const groupFields = {
  attendance_group_name: orText(),
  depart_id: orNum(),
  join_attendance_depart: ids,
  auto_join_depart_ids: ids,
  no_join_attendance_personnel: ids,
  attendance_head: ids,
  lack_clock_remind: orNum(),
  clock_in_mode_setting_id: ids,
  clock_in_mode_open: orNum(),
  clock_in_out_open: orNum(),
  overtime_rule_id: orNum(),
  card_replacement_rule_id: orNum(),
  /** On free days: when a new one begins, and how people clock in. */
  start_time: timeOfDay('05:00'),
  type: orNum(1),
  need_approval: orText('0'),
  approval_method: orText('1'),
  allow_clock_in: orNum(1),
  allow_clock_in_type: ids,
  allow_clock_in_approval: orNum(),
  allow_clock_in_out_approval: orNum(),
  allow_clock_in_evection_approval: orNum(),
  allow_clock_in_no_approval_depart: ids,
  allow_clock_in_no_approval_personnel: ids,
  take_picture: orNum(),
  take_remarks: orNum(),
  face_check_open: orNum(),
  attendance_type: orNum(AttendanceType.fixed),
  /** The plan of its type. */
  attendance_value: unknown(),
}

export type GroupRecord = InferOutput<ObjectSchema<typeof groupFields, undefined>>

/**
 * A type other than 2 or 3 is read as a fixed week, because `readPlan` falls through to that.
 */
export const planOf = ({ attendance_type, attendance_value }: GroupRecord) =>
  readPlan(attendance_type, attendance_value)

/** The groups of a company as they will be once the last change counts. */
export const openGroupRecords = ({ service, people }: Pick<House, 'service' | 'people'>) =>
  records({ service, people }, 'attendance_groups', {
    id: 'attendance_group_id',
    fields: groupFields,
    check(group, { customer_id }) {
      if (!group.attendance_group_name) refuse('请填写考勤组名称')
      const departments = people.departments(customer_id)
      // A company without departments passes, as there would be nothing to choose from.
      if (departments.length && !departments.some((one) => one.depart_id === group.depart_id))
        refuse('请选择所属组织')
      if (!group.attendance_head.length) refuse('请选择考勤负责人')
      if (group.clock_in_mode_open && !group.clock_in_mode_setting_id.length)
        refuse('开启地点打卡后必须选择打卡地点')
      if (!group.overtime_rule_id) refuse('请选择加班规则')
      if (!group.card_replacement_rule_id) refuse('请选择补卡规则')
      const { attendance_type, attendance_value: plan } = planOf(group)
      // The ids have been joined to a text by now, so an empty list is '' and counts as missing,
      // while 3 and 5 give '3,5'. Painted days need no shift, hence the look at `shift_line`.
      if (attendance_type === AttendanceType.shifts && !plan.shift_line && !plan.shift_setting_ids)
        refuse('考勤时间选择固定排班制时，考勤班次必选一项')
    },
  })
export type GroupRecords = ReturnType<typeof openGroupRecords>
