/*
 * Builds the requests for going out, business trips and overtime from one shared set of means.
 * Reading a form measures it against the person's planned days and makes the lines for the
 * approvers; approval then enters the time in `whereabouts`, and undoing takes it out again.
 * Overtime also has time off worked out anew at both points. Building the first two registers
 * callbacks as well, which measure standing requests again when a roster changes.
 */
import { type Duration, workedBetween } from '../../attendance/calendar.ts'
import {
  agreedDays,
  CHANGES,
  overtimeChoices,
  overtimeOf,
  OvertimeUnit,
  overtimeUnitOf,
} from '../../attendance/overtime.ts'
import { isWhole, timesOf } from '../../attendance/overtime-times.ts'
import { timeOn } from '../../attendance/results/words.ts'
import { refuse } from '../../frame.ts'
import { dayBefore } from '../../ground/days.ts'
import { moment, num, orNum, orText, text } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { ApprovalType } from '../codes.ts'
import { type RequestContent, type RequestMeans, requestType } from './request.ts'
import { askedTimes, type Period, refuseBeside, wholeDays } from './times.ts'

/** Hours away from the desk, or at it when others have left. */
const stretch = { start_time: moment, end_time: moment, remarks: text, self_time: orText() }

/** The length chooses the approvers, and stands among the lines. */
const made = (
  { hour, day }: Duration,
  before: RequestContent['lines'],
  after: RequestContent['lines'],
): RequestContent => ({
  hours: hour,
  condition: { time: hour, day },
  lines: [...before, ['duration', '时长(小时)', hour], ...after],
})

export function goingOut(means: RequestMeans) {
  const { people, standings, whereabouts, attendance, approvals } = means
  const { within } = askedTimes(means)
  /** How long it is for somebody; refuses one that ends before it begins, or leaves nothing to do beside his leave. */
  function length({ start_time, end_time }: Period, staff: Staff) {
    // Times compare as text, date first, so this holds across days; an equal start and end is
    // refused too.
    if (end_time <= start_time) refuse('结束时间必须晚于开始时间')
    const worked = (from: string, to: string) => workedBetween(attendance.expectedDays(staff), from, to)
    const all = worked(start_time, end_time)
    // Each leave is cut to the part inside the request: for 09:00 to 18:00 and a leave from 13:00
    // to 20:00, 13:00 to 18:00 is compared. It refuses when that part holds as many working hours
    // as the whole. A leave that covers less takes nothing off the length returned.
    for (const leave of within(staff, [ApprovalType.leave], { start_time, end_time })) {
      const from = leave.start_time > start_time ? leave.start_time : start_time
      const to = leave.end_time < end_time ? leave.end_time : end_time
      if (worked(from, to).hour === all.hour) refuseBeside(leave)
    }
    return all
  }
  /** It takes what he would work by the plan that counts, unless he will have left by then. `line` says how long that is. */
  const follow = (type: ApprovalType, line: number) =>
    attendance.groups.replanned((staff_ids, first, last = '9999') => {
      // '9999' sorts after any date of our time, so a change of plan without a last day reaches
      // all later requests.
      for (const one of approvals.store.standing(staff_ids, [type], dayBefore(first), last)) {
        const staff = people.staff(one.promoter)!
        const { start_time, end_time } = one.content as unknown as Period
        const end = end_time.slice(0, 10)
        // Two cases keep their old length: the request ended before his present entry date, or he
        // no longer stands in the staff on its last day.
        if (end < staff.entry_date || !standings.on(staff, end)) continue
        const { hour } = workedBetween(attendance.expectedDays(staff), start_time, end_time)
        approvals.measureAnew(one.staff_approval_id, hour, line, hour)
      }
    })
  // The number is the place of the duration among the lines that `read` makes, counted from 0:
  // start, end, duration gives 2, and the trip's destination in front makes it 3. Whoever adds or
  // moves a line before the duration must change it here.
  follow(ApprovalType.goingOut, 2)
  follow(ApprovalType.businessTrip, 3)
  // Both types share these effects and differ in the `kind` that is entered. The entry goes under
  // the request's id, by which `undone` finds it.
  const away = (kind: 'out' | 'trip') => ({
    from: ({ start_time }: Period) => start_time,
    approved: (id: number, { start_time, end_time }: Period, { customer_id, staff_id }: Staff) =>
      whereabouts.add(id, customer_id, { staff_id, kind, start_time, end_time }),
    undone: whereabouts.remove,
  })

  return [
    requestType({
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
      ...away('out'),
    }),
    requestType({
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
      ...away('trip'),
    }),
  ]
}

export function overtime(means: RequestMeans) {
  const { leaves, timeOff, whereabouts, attendance } = means
  const { checkFree } = askedTimes(means)
  return requestType({
    type: ApprovalType.overtime,
    call: 'senWorkovertimeApproval',
    fields: { ...stretch, calculate: num, overtime_duration_unit: orNum(OvertimeUnit.hours) },
    settings: (staff) => overtimeChoices(attendance, staff),
    read(form, staff) {
      const { days, first, length } = overtimeOf(attendance, staff, wholeDays(form))
      const overtime_days = agreedDays(attendance, staff, { days, first }, form.calculate)
      // `overtime_days` has to run parallel to `days`, since the index of one looks up the other.
      // Days without countable hours don't get their worth named in the lines.
      const worths = overtime_days.filter((_, index) => days[index]!.hour).map(({ worth }) => CHANGES[worth])
      checkFree(staff, wholeDays(form))
      // The first day's rule sets the unit of the line people read; `hours` and `condition` don't
      // depend on it.
      const inDays = overtimeUnitOf(first.rule) === OvertimeUnit.days
      const [one, ...others] = timesOf(wholeDays(form))
      const [from, to] = [one!.start_time.slice(11), timeOn(one!.start_time.slice(0, 10), one!.end_time)]
      // Said only when there is more than one stretch and they aren't whole days. From the 16th
      // 19:00 to the 18th 21:00 it adds that each day runs from 19:00 to 21:00, which start and
      // end alone would not tell.
      const daily = others.length && !isWhole(one!) ? `（每天${from}至${to}）` : ''
      return {
        hours: length.hour,
        condition: { time: length.hour, day: length.day },
        details: { overtime_days },
        lines: [
          ['start_time', '开始时间', form.start_time],
          ['end_time', '结束时间', form.end_time + daily],
          ['calculate', '核算方式', [...new Set(worths)].join('、')],
          ['duration', inDays ? '时长(天)' : '时长(小时)', inDays ? length.day : length.hour],
          ['remarks', '加班事由', form.remarks],
        ],
      }
    },
    from: ({ start_time }) => start_time,
    // What was agreed to counts, whatever rule has come since.
    approved(id, form, staff) {
      const { customer_id, staff_id } = staff
      whereabouts.add(id, customer_id, { staff_id, kind: 'overtime', ...wholeDays(form) })
      timeOff.changed(staff, { staff_approval_id: id, ...wholeDays(form) })
    },
    revoking(id, staff) {
      // Hours already taken from what this overtime earned block the revoking; with 0 it goes on.
      // `undone` doesn't ask again.
      const taken = leaves.takenFor(id, staff)
      if (taken) refuse(`该加班换得的调休已使用${taken}小时，请先撤销相应的请假申请`)
    },
    undone(id, staff) {
      // The entry is made on approval, so for overtime refused before that there is nothing to
      // remove, and time off is left alone. Otherwise the removed entry itself says which period
      // has to be worked out anew.
      const [was] = whereabouts.remove(id)
      if (was) timeOff.changed(staff, was)
    },
  })
}
