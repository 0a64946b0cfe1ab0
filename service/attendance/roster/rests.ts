import type { AttendanceGroups } from '../groups/groups.ts'
import { AttendanceType, DayType } from '../groups/groups-plans.ts'
import { datesOf, isFreeDay, monthKey } from './roster.ts'

type Plans = ReturnType<AttendanceGroups['plans']>

/** How much of somebody's day is rest: 0, 0.5 or 1. */
function restOn(plans: Plans, staff_id: number, date: string) {
  const { work, days } = plans.on(staff_id, date)
  if (work.length) return 1 - Math.min(1, days)
  // Where each day is planned by itself, one without a plan isn't free yet.
  return plans.group(staff_id, date)?.attendance_type === AttendanceType.shifts
    ? Number(plans.scheduled(staff_id, date).shift_type_by_day === DayType.rest)
    : 1
}

/**
 * How many days somebody has to rest in the month of a date, as many as most people have free, and how many of them he
 * rests until a day. Only those count on which he attends in the same group as on that date.
 */
export function restAccount(plans: Plans, staff_id: number, date: string, until = '9999') {
  const groupOn = (day: string) => plans.group(staff_id, day)?.attendance_group_id
  const his = datesOf(monthKey(date)).filter((one) => groupOn(one) === groupOn(date))
  const setting = his.filter(isFreeDay).length
  const minus = his.filter((one) => one <= until).reduce((sum, one) => sum + restOn(plans, staff_id, one), 0)
  return { setting, minus, left: setting - minus }
}
