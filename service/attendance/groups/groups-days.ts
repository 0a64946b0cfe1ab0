import type { Member } from '../../frame.ts'
import { once } from '../../ground/once.ts'
import type { House } from '../../house.ts'
import { datesBetween, dayBefore } from '../../ground/days.ts'
import { publicHolidays } from '../holidays.ts'
import { paintedDay } from '../lines/lines-day.ts'
import type { ShiftSettings } from '../shifts/shift-settings.ts'
import type { Cycles } from './groups-cycles.ts'
import { heldOn } from './groups-history.ts'
import type { Memberships } from './groups-memberships.ts'
import {
  AttendanceType,
  dayBy,
  DayType,
  type PlanMeans,
  type PlannedDay,
  ROSTERS,
  type ScheduledDay,
  scheduledDay,
  type ShiftCycle,
  shiftInCycle,
  UNPLANNED,
  USUAL_PLAN,
} from './groups-plans.ts'
import type { GroupRules } from './groups-rules.ts'

interface Means {
  shifts: ShiftSettings
  memberships: Memberships
  rules: GroupRules
  cycles: Cycles
  /** What was planned or changed for somebody's days of a month by itself: by date and group. */
  changedDays(staff_id: number, month: string): ReadonlyMap<string, ScheduledDay>
}

/**
 * What the people of a company have to do, and in which group; ask it for one person and day, or for all of a year:
 *
 *     const plans = groups.plans(me)
 *     plans.on(staff_id, '2026-03-11').work // [[540, 720], [780, 1080]]
 *     plans.group(staff_id, '2026-03-11')?.overtime_rule_id
 */
export function plansOf(
  me: Pick<Member, 'staff_id' | 'customer_id'>,
  { news }: House['service'],
  { shifts, memberships, rules, cycles, changedDays }: Means,
) {
  const means: PlanMeans = { shift: shifts.allOn(me), holidays: publicHolidays }
  news.read(me.customer_id, 'attendance_groups')
  news.read(me.customer_id, ROSTERS)
  const lifeOf = memberships.lives(me)
  const memberOn = (staff_id: number, date: string) => heldOn(lifeOf(staff_id), date)
  const ruleOn = rules.all()
  const cycleOn = cycles.all()
  const formerCycles = once(cycles.former)

  const groupBy = (attendance_group_id = 0, date: string) =>
    attendance_group_id ? ruleOn(attendance_group_id, date)?.group : undefined
  /** The rules of his group on that day; nothing for who attends in none. */
  const group = (staff_id: number, date: string) =>
    groupBy(memberOn(staff_id, date)?.attendance_group_id, date)
  /** The groups in which he attended on any day from one to another, the last one first. */
  const groupsBetween = (staff_id: number, start: string, end: string) =>
    lifeOf(staff_id)
      .filter(({ from_date }, index, his) => from_date <= end && (his[index - 1]?.from_date ?? '9') > start)
      .flatMap(({ attendance_group_id }) => groupBy(attendance_group_id, end) ?? [])

  // A roster asks for each day of thousands of people.
  const changedOf = once((staff_id: number) => once((month: string) => changedDays(staff_id, month)))
  const changed = (staff_id: number, date: string, attendance_group_id: number) =>
    changedOf(staff_id)(date.slice(0, 7)).get(`${date} ${attendance_group_id}`)

  /** By the cycle that he follows, unless that day was planned or changed by itself. */
  function scheduled(staff_id: number, date: string, plan = group(staff_id, date)) {
    if (plan?.attendance_type !== AttendanceType.shifts) return UNPLANNED
    const { attendance_group_id } = plan
    const single = changed(staff_id, date, attendance_group_id)
    if (single) return single
    const { shift_cycle_id = 0, first_date = '' } = cycleOn(staff_id, attendance_group_id, date) ?? {}
    if (!shift_cycle_id) return UNPLANNED
    const isHis = (cycle: ShiftCycle) => cycle.shift_cycle_id === shift_cycle_id
    const { shift_cycle, shift_line } = plan.attendance_value
    // Days that are painted begin empty.
    const gone = shift_line ? [] : formerCycles(attendance_group_id)
    const cycle = shift_cycle.find(isHis) ?? gone.find(isHis)
    return cycle && (!cycle.fills_until || date <= cycle.fills_until)
      ? scheduledDay(shiftInCycle(cycle, first_date, date, means))
      : UNPLANNED
  }
  function on(staff_id: number, date: string, plan = group(staff_id, date)): PlannedDay {
    const { painted, shift_setting_id } = scheduled(staff_id, date, plan)
    return painted ? paintedDay(painted) : dayBy(plan ?? USUAL_PLAN, date, means, shift_setting_id)
  }

  /** Whether the roster of a group has nothing for his day yet. */
  const isOpen = (staff_id: number, date: string, plan = group(staff_id, date)) =>
    plan?.attendance_type === AttendanceType.shifts &&
    scheduled(staff_id, date, plan).shift_type_by_day === DayType.nothing
  /** The same, with a usual day where his roster has nothing yet. */
  const expected = (staff_id: number, date: string, plan = group(staff_id, date)): PlannedDay =>
    isOpen(staff_id, date, plan) ? dayBy(USUAL_PLAN, date, means) : on(staff_id, date, plan)

  /** The first day that a group has planned for somebody, from one day until before another; else that other one. */
  function plannedSince(staff_id: number, attendance_group_id: number, from: string, until: string) {
    const isPlanned = (date: string) => {
      const plan = groupBy(attendance_group_id, date)
      return plan && !isOpen(staff_id, date, plan)
    }
    return [...datesBetween(from, dayBefore(until))].find(isPlanned) ?? until
  }

  /** Since when he has attended there, if that was on this day, `HH:mm`, and what he had to do elsewhere until then. */
  function began(staff_id: number, date: string) {
    const here = memberOn(staff_id, date)
    if (here?.from_date !== date || !here.from_time) return undefined
    const elsewhere = groupBy(memberOn(staff_id, dayBefore(date))?.attendance_group_id, date)
    return { at: here.from_time, until: elsewhere ? on(staff_id, date, elsewhere).work : [] }
  }
  return {
    group,
    groupsBetween,
    on,
    expected,
    scheduled,
    plannedSince,
    changed,
    began,
    /** The cycle that brings his next months in a group, if he follows one. */
    cycle: (staff_id: number, attendance_group_id: number) =>
      cycleOn(staff_id, attendance_group_id)?.shift_cycle_id ?? 0,
  }
}
