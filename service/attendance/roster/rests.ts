import type { AttendanceGroups } from '../groups/groups.ts'
import { datesOf, isFreeDay, monthKey, restOn } from './roster.ts'

type Plans = ReturnType<AttendanceGroups['plans']>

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
