/*
 * Builds the leave request, which touches both a balance and the record of who is away. Reading
 * the form measures it and checks that the time is free; sending takes it from the balance,
 * approval takes it anew and enters the absence, and undoing gives back both. A callback
 * registered on building repeats the measuring for standing requests when a roster changes.
 */
import { dayBefore } from '../../ground/days.ts'
import type { Duration } from '../../attendance/calendar.ts'
import { type LeaveKind, LeaveUnit } from '../../attendance/leaves/kinds.ts'
import { AFTERNOON, type LeavePeriod } from '../../attendance/leaves/leaves.ts'
import { refuse } from '../../frame.ts'
import { moment, num, orText, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { type RequestMeans, requestType } from './request.ts'
import { askedTimes } from './times.ts'

/** Which of its lines tells how long it is. */
const LENGTH = 3

interface LeaveForm extends LeavePeriod {
  type: number
}

export function leave(means: RequestMeans) {
  const { people, standings, leaves, whereabouts, attendance, approvals } = means
  const { checkFree } = askedTimes(means)
  // For new forms: only a kind offered to this person passes, and any other is refused.
  const kindFor = (staff: Staff, type: number) =>
    leaves.kindsFor(staff).find((kind) => kind.vacation_setting_id === type) ?? refuse('请选择请假类型')

  // For requests already sent: it looks among all kinds of the customer, so one that is no longer
  // offered to him can still be worked with. It expects the kind to exist.
  const kindOf = (staff: Staff, { type }: LeaveForm) => leaves.kind(staff.customer_id, type)!

  const lengthIn = (kind: LeaveKind, { hour, day }: Duration) =>
    kind.vacation_unit === LeaveUnit.hour ? `${hour}小时` : `${day}天`

  // Whose days are planned otherwise is on leave when he would have worked now, and only that is taken from his balance.
  attendance.groups.replanned((staff_ids, first, last = '9999') => {
    const asked = approvals.store.standing(staff_ids, [ApprovalType.leave], dayBefore(first), last)
    for (const { staff_approval_id: id, promoter, content } of asked) {
      const form = content as unknown as LeaveForm
      const staff = people.staff(promoter)!
      // That was before he came back.
      if (form.end_time.slice(0, 10) < staff.entry_date) continue
      const kind = kindOf(staff, form)
      // Balance and absence are corrected before the check on his leaving, so they follow the plan
      // even where the length shown stays as it was.
      leaves.takeAnew(id, staff, kind, form)
      whereabouts.move(id, leaves.times(staff, kind, form))
      // That he will have left by then is no matter of the roster.
      if (!standings.on(staff, form.end_time.slice(0, 10))) continue
      const length = leaves.lengthOf(staff, kind, form)
      // `LENGTH` points at the duration among the lines made in `read`, after kind, start and end.
      // The text goes through `lengthIn` both times, so hours or days are named as on sending.
      approvals.measureAnew(id, length.hour, LENGTH, lengthIn(kind, length))
    }
  })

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
      const length = leaves.measure(staff, kind, form)
      checkFree(staff, { kind, ...leaves.times(staff, kind, form) })
      // Only kinds counted by half days get a suffix; whatever isn't the afternoon action, an
      // empty one included, reads as morning.
      const half = (action: string) =>
        kind.vacation_unit !== LeaveUnit.halfDay ? '' : action === AFTERNOON ? ' 下午' : ' 上午'
      return {
        hours: length.hour,
        condition: { time: length.hour, day: length.day, ask_for_leve_type: form.type },
        lines: [
          ['type', '请假类型', kind.vacation_name],
          ['start_time', '开始时间', form.start_time + half(form.start_action)],
          ['end_time', '结束时间', form.end_time + half(form.end_action)],
          ['duration', '时长', lengthIn(kind, length)],
          ['remarks', '请假事由', form.remarks],
        ],
      }
    },

    from: ({ start_time }) => start_time,
    // The balance goes down on sending, before anybody has agreed, so that open requests count
    // against it.
    sent: (id, form, staff) => leaves.take(id, staff, kindFor(staff, form.type), form),
    approved(id, form, staff) {
      const { staff_id, customer_id } = staff
      const kind = kindOf(staff, form)
      // It may have been given back since.
      leaves.takeAnew(id, staff, kind, form)
      whereabouts.add(id, customer_id, { staff_id, kind: 'leave', ...leaves.times(staff, kind, form) })
    },
    // Runs for refused requests as well, which is why the balance is released although no absence
    // may have been entered.
    undone(id, staff) {
      leaves.release(id, staff)
      whereabouts.remove(id)
    },
  })
}
