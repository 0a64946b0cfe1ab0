/*
 * Defines the leave request by handing its defaults, loading, fields and sending to `requestForm`,
 * with the rules for units and times taken from `rules.ts`.
 */
import { fetchAskForLeaveApprovalType, senAskForLeaveApproval } from '../api.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { kindOf, type Leave, leaveFields, type LeaveAnswers, leaveStretch } from './rules.ts'

export const askForLeave = requestForm<Leave, LeaveAnswers>({
  type: ApprovalType.leave,
  name: '请假',
  defaults: () => ({
    type: '',
    start_time: '',
    end_time: '',
    start_action: '1',
    end_action: '1',
    remarks: '',
  }),
  async load() {
    const reply = await fetchAskForLeaveApprovalType()
    if (reply.code !== 200) throw reply
    return { kinds: reply.data }
  },
  fields: leaveFields,
  restore({ record, answers }) {
    // Ids are compared as texts, so '3' finds 3 and takes the list's own form of it. A kind no
    // longer offered keeps its id.
    record.type = kindOf(record, answers)?.vacation_setting_id ?? record.type
    record.start_action = String(record.start_action ?? '')
    record.end_action = String(record.end_action ?? '')
  },
  duration: leaveStretch,
  // Only two blanks mean that there is no duration yet; an `hour` of 0 still gives a flow.
  flow: ({ record, duration: { hour = '', day = '' } }) =>
    hour === '' && day === '' ? undefined : { time: hour, day, ask_for_leve_type: record.type },
  send: senAskForLeaveApproval,
})
