/*
 * Puts working time into short Chinese lines for display. A shift plan names the shifts of its
 * pool, a free plan gives one line of days and hours, and otherwise the worked days are grouped by
 * equal times. Strings among the segments are dropped.
 */
import { type AttendancePlan, AttendanceType, type PlannedShift } from './groups-plans.ts'
import { type ShiftSegment, TOMORROW } from '../shifts/shift.ts'

/** "09:00-18:00", "22:00-次日06:00", or "次日01:00-05:00" for what comes after a midnight. */
export const timesText = (segments: readonly (ShiftSegment | string)[]) =>
  segments
    .filter((one) => typeof one !== 'string')
    .map(
      ({ work_type, work_time, closing_type, closing_time }) =>
        `${work_type === TOMORROW ? '次日' : ''}${work_time}-${closing_type > work_type ? '次日' : ''}${closing_time}`,
    )
    .join('，')

/** "周一至周五", or one by one where some between them are missing. */
function daysText(days: readonly { weekday: string; weekday_cn: string }[]) {
  const [first, last] = [days[0], days.at(-1)]
  // Needs the days in rising order: 1 to 5 gives 5 - 1 === 4, a stretch, but 1, 2, 4 gives 3
  // against 2 and is listed.
  const isStretch = days.length > 2 && Number(last!.weekday) - Number(first!.weekday) === days.length - 1
  return isStretch
    ? `${first!.weekday_cn}至${last!.weekday_cn}`
    : days.map((day) => day.weekday_cn).join('、')
}
/** Of more, the first are named. */
const MOST_SHIFTS = 4
function poolLines(pool: readonly PlannedShift[]) {
  const lines = pool.map((shift) => `${shift.shift_name} ${timesText(shift.values)}`)
  // Five shifts give three lines and 等5个班次, so the number counts the named ones too.
  return lines.length > MOST_SHIFTS ? [...lines.slice(0, MOST_SHIFTS - 1), `等${lines.length}个班次`] : lines
}

const isWorked = (day: { check: string }) => day.check === '1'

/** Working time in a few words, days with the same times together. */
export function workingTimeLines(
  { attendance_type, attendance_value: plan }: AttendancePlan,
  shifts: readonly PlannedShift[],
): string[] {
  if (attendance_type === AttendanceType.shifts) {
    const pool = plan.shift_setting_ids.split(',')
    return poolLines(shifts.filter((shift) => pool.includes(String(shift.shift_setting_id))))
  }
  if (attendance_type === AttendanceType.free)
    return [`${daysText(plan.weekday.filter(isWorked))} 每天${plan.working_hours}小时`]
  const works = plan.weekday.filter(isWorked).map((day) => {
    const shift = shifts.find((one) => one.shift_setting_id === day.shift_setting_id)
    // A day whose shift isn't among those given falls back on its own date segments.
    return { ...day, times: timesText(shift?.values ?? day.date) }
  })
  // The Set keeps the order in which the times first occur.
  return [...new Set(works.map((day) => day.times))].map(
    (times) => `${daysText(works.filter((day) => day.times === times))} ${times}`,
  )
}
