import type { LeavePeriod } from '../../attendance/leaves/leaves.ts'
import { dayAfter, dayBefore } from '../../attendance/calendar.ts'
import { refuse } from '../../frame.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { stemOf } from '../kinds.ts'
import type { Approval } from '../store.ts'
import type { RequestMeans } from './request.ts'

/** `YYYY-MM-DD HH:mm` */
export interface Period {
  start_time: string
  end_time: string
}

/** Overtime may be asked for in whole days. */
export const wholeDays = ({ start_time, end_time }: Period): Period =>
  start_time.length > 10
    ? { start_time, end_time }
    : { start_time: `${start_time} 00:00`, end_time: `${end_time} 24:00` }

/** When people are away or work overtime by what they have asked for, be it granted or not decided yet. */
export function askedTimes({ approvals, leaves }: Pick<RequestMeans, 'approvals' | 'leaves'>) {
  function periodOf(staff: Staff, type: ApprovalType, form: Period) {
    if (type !== ApprovalType.leave) return wholeDays(form)
    const leave = form as LeavePeriod & { type: number }
    return leaves.times(staff, leaves.kind(staff.customer_id, leave.type)!, leave)
  }
  /** Those of some types that touch a time. */
  const within = (staff: Staff, types: readonly ApprovalType[], { start_time, end_time }: Period) =>
    approvals.store
      .standing([staff.staff_id], types, dayBefore(start_time), dayAfter(end_time))
      .map(({ approval_type, approval_name, content }) => ({
        approval_name,
        ...periodOf(staff, approval_type, content as unknown as Period),
      }))
      .filter((one) => one.start_time < end_time && one.end_time > start_time)

  return {
    within,
    /** Refuses what nobody can do while he does something else. */
    checkFree(staff: Staff, types: readonly ApprovalType[], period: Period) {
      const [other] = within(staff, types, period)
      if (other) refuseBeside(other)
    },
  }
}

export const refuseBeside = ({
  approval_name,
  start_time,
  end_time,
}: Period & Pick<Approval, 'approval_name'>) =>
  refuse(
    `与您的${stemOf({ approval_name })}申请（${start_time} 至 ${end_time}）时间重叠，请调整时间，或先撤销该申请`,
  )
