/*
 * Answers what the request forms ask while they are being filled in: which kinds are offered, how
 * a form is set up, who would decide, and how long a stretch of time counts. The handlers ask
 * `kinds`, `approvals.planFor`, `leaves` and `attendance` and return the result without filing a
 * request. The handlers for groups and settings are returned as well, so that the caller can use
 * them again.
 */
import { workedBetween } from '../attendance/calendar.ts'
import { overtimeOf } from '../attendance/overtime.ts'
import { record, string, unknown } from 'valibot'
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { json, moment, num, orNum, orText } from '../input.ts'
import type { Approvals } from './approvals.ts'
import { ApprovalType } from './codes.ts'
import type { Condition } from './kinds.ts'
import { wholeDays } from './requests/times.ts'

/** What the request forms ask before anything is sent: kinds, settings, approvers, leave and durations. */
export function forms({ service, people, leaves, attendance }: House, approvals: Approvals) {
  const { kinds } = approvals
  const { get, post } = service
  const staffOf = (staff_id: number) => people.staff(staff_id)!

  const groups = get('desktop/approval.ApprovalPublicSetting/list', {}, (me) =>
    kinds
      .groups(approvals.offered(me.customer_id))
      .map((group) => ({ ...group, list: group.list.map(kinds.entry) })),
  )
  // A kind whose type is 0 is sent with an empty string, the others with their number as text.
  get('desktop/approval.ApprovalPublicSetting/getAllApprovalType', {}, (me) =>
    kinds.all(me.customer_id).map(({ approval_type, template_id, approval_name }) => ({
      approval_type: approval_type ? String(approval_type) : '',
      template_id,
      approval_name,
    })),
  )

  // What the kind of request itself returns as settings is spread last, and so replaces defaults
  // of the same name, such as the empty `info`.
  const settings = get('desktop/approval.StaffApproval/initiateApproval', { type: num }, (me, { type }) => {
    // Type 0 isn't looked up at all and ends in the same refusal as an unknown one.
    const kind = (type && kinds.find(me.customer_id, type)) || refuse('该审批不存在')
    const { naming, conditional, custom_field } = kind.settings
    // Planned without a condition, as nothing is filled in yet; `getApprovalFlow` below plans
    // again with the values of the form.
    const plan = approvals.planFor(me, kind.approval_type)
    return {
      approval_type: kind.approval_type,
      approval_name: kind.approval_name,
      approval_describe: kind.approval_describe,
      icon_path: kinds.icon(kind),
      is_self_process: Number(conditional),
      default_approver: plan.steps.flatMap((step) => step.people),
      default_cc: plan.copies,
      system_field_naming: { items: naming },
      custom_field: custom_field ?? { fields: [] },
      info: {},
      ...approvals.request(kind.approval_type)?.settings?.(staffOf(me.staff_id)),
    }
  })

  get(
    'desktop/approval.StaffApproval/getApprovalFlow',
    { approval_type: num, condition: json(record(string(), unknown())) },
    (me, { approval_type, condition }) => {
      // The people of all steps are put into one list in the order of the steps, so the limits
      // between steps aren't visible in the answer.
      const plan = approvals.planFor(me, approval_type as ApprovalType, condition as Condition)
      return { default_approver: plan.steps.flatMap((step) => step.people), default_cc: plan.copies }
    },
  )

  /** Who decides on a request about somebody else, or for a department. */
  get(
    'desktop/approval.StaffApproval/getApprovalHeaderList',
    { approval_type: num, staff_id: orNum(), depart_id: orNum() },
    (me, { approval_type, ...about }) =>
      approvals.planFor(me, approval_type as ApprovalType, about).steps.flatMap((step) => step.people),
  )

  get('desktop/approval.StaffApproval/getAskForLeaveApprovalType', {}, (me) =>
    leaves.offered(staffOf(me.staff_id)),
  )

  post(
    'desktop/approval.StaffApproval/CalculateDuration',
    {
      start_time: moment,
      end_time: moment,
      type: num,
      ask_type: orNum(),
      start_action: orText(),
      end_action: orText(),
    },
    (me, { type, ask_type, ...stretch }) => {
      const staff = staffOf(me.staff_id)
      // `stretch` is what remains of the input: both times and both actions.
      const { start_time, end_time } = stretch
      if (type === ApprovalType.leave) {
        const kinds = leaves.kindsFor(staff)
        // Searched among the kinds open to this person, so the id of a kind he can't take is
        // refused just like a missing one.
        const kind = kinds.find((one) => one.vacation_setting_id === ask_type) ?? refuse('请选择请假类型')
        return leaves.measure(staff, kind, stretch)
      }
      // Counts the entries that `overtimeOf` finds once the stretch is widened by `wholeDays`.
      if (type === ApprovalType.overtime) return overtimeOf(attendance, staff, wholeDays(stretch)).length
      // Leave and overtime have returned by now, so this check covers the remaining types. Equal
      // times are refused too: 09:00 to 09:00 is no duration.
      if (end_time <= start_time) refuse('结束时间必须晚于开始时间')
      // Measured against the days on which this person is expected to work, and not as the plain
      // difference between the two times.
      return workedBetween(attendance.expectedDays(staff), start_time, end_time)
    },
  )

  return { groups, settings }
}
