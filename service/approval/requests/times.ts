import { datesBetween, dayAfter, dayBefore } from '../../ground/days.ts'
import type { LeaveKind } from '../../attendance/leaves/kinds.ts'
import { timesOf } from '../../attendance/overtime-times.ts'
import type { LeavePeriod } from '../../attendance/leaves/leaves.ts'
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

interface LeaveOrOvertime extends Period {
  /** Of leave only. */
  kind?: LeaveKind
}

/** Overtime may be asked for in whole days. */
export const wholeDays = ({ start_time, end_time }: Period): Period =>
  start_time.length > 10
    ? { start_time, end_time }
    : { start_time: `${start_time} 00:00`, end_time: `${end_time} 24:00` }

/** More than a day of overtime means the same hours of each one. */
const partsOf = (one: LeaveOrOvertime): LeaveOrOvertime[] =>
  one.kind ? [one] : timesOf(one).map((time) => ({ ...one, ...time }))

/** When people are away or work overtime by what they have asked for, be it granted or not decided yet. */
export function askedTimes({ approvals, attendance, leaves }: RequestMeans) {
  function periodOf(staff: Staff, type: ApprovalType, form: Period): LeaveOrOvertime {
    if (type !== ApprovalType.leave) return wholeDays(form)
    const leave = form as LeavePeriod & { type: number }
    const kind = leaves.kind(staff.customer_id, leave.type)!
    return { kind, ...leaves.times(staff, kind, leave) }
  }
  /** Those of some types that touch a time. */
  const within = (staff: Staff, types: readonly ApprovalType[], { start_time, end_time }: Period) =>
    approvals.store
      .standing([staff.staff_id], types, dayBefore(start_time), dayAfter(end_time))
      .flatMap(({ approval_type, approval_name, content }) =>
        partsOf(periodOf(staff, approval_type, content as unknown as Period)).map((one) => ({
          approval_name,
          ...one,
        })),
      )
      .filter((one) => one.start_time < end_time && one.end_time > start_time)

  /** Most kinds of leave take nothing of free days: whoever is on leave then can work overtime. */
  function isWhileOnLeave(staff: Staff, { natural_days }: LeaveKind, one: Period, other: Period) {
    if (natural_days) return true
    const days = attendance.expectedDays(staff)
    const from = one.start_time > other.start_time ? one.start_time : other.start_time
    const to = one.end_time < other.end_time ? one.end_time : other.end_time
    return [...datesBetween(from, to)].some((date) => to > `${date} 00:00` && days(date).minutes > 0)
  }

  return {
    within,
    /** Refuses leave or overtime that nobody can have beside what he has asked for. */
    checkFree(staff: Staff, asked: LeaveOrOvertime) {
      for (const part of partsOf(asked)) {
        const other = within(staff, [ApprovalType.leave, ApprovalType.overtime], part).find((one) => {
          const leave = part.kind && one.kind ? undefined : (part.kind ?? one.kind)
          return !leave || isWhileOnLeave(staff, leave, part, one)
        })
        if (other) refuseBeside(other)
      }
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
