import { type Member, readInput, refuse } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import {
  AttendanceType,
  type FreeHoursPlan,
  type PlannedShift,
  shiftsInPlan,
} from '../groups/groups-plans.ts'
import { GRANTED } from '../whereabouts.ts'
import { restAccount } from '../roster/rests.ts'
import { segments, TODAY, TOMORROW } from '../shifts/shift.ts'
import type { CorrectedDay } from './corrections.ts'
import { Handling } from './day.ts'
import { overtimeOnFreeDay } from './overtime-day.ts'
import type { ResultDay } from './results.ts'
import { Clocking, PunchStatus } from './slots.ts'
import { timeOn } from './words.ts'

type Shown = Pick<PlannedShift, 'shift_setting_id' | 'shift_name' | 'shift_hours' | 'values'>
const shown = ({ shift_setting_id, shift_name, shift_hours, values }: Shown): Shown => ({
  shift_setting_id,
  shift_name,
  shift_hours,
  values,
})

/** What somebody punches for his overtime on a free day is put right like that of a shift, which isn't in any list. */
export const OVERTIME_SHIFT = -1
function overtimeShift(day: ResultDay): Shown | undefined {
  const due = overtimeOnFreeDay(day)
  const on = (moment: string) => (moment.slice(0, 10) > day.date ? TOMORROW : TODAY)
  const values = due.map((one) => {
    const [from, to] = [one.comes || one.start_time, one.leaves || one.end_time]
    const times = { work_time: from.slice(11), closing_time: to.slice(11) }
    return readInput(segments.item, { ...times, work_type: on(from), closing_type: on(to) })
  })
  return due.length
    ? {
        ...{ shift_setting_id: OVERTIME_SHIFT, shift_name: GRANTED.overtime, shift_hours: 0 },
        values,
      }
    : undefined
}

/** From how many hours on it is a whole day, or half of one, where people come and go as they like. */
function hoursOf(plan: FreeHoursPlan) {
  const converts = Number(plan.working_hours_switch)
  return {
    working_hours_open: converts && plan.working_hours_open,
    working_hours: plan.working_hours,
    working_hours_half_open: converts && plan.working_hours_half_open,
    working_hours_half: plan.working_hours_half,
    working_day_start: plan.working_day_start,
  }
}

/** What counts of somebody's punches, or what they were corrected to; the newest first. */
function clockingOf({ date, slots }: ResultDay, isFree: boolean, corrected?: CorrectedDay) {
  const entries = slots.flatMap(({ part, clocking_type, status, due, punch }, index) => {
    const entered = corrected?.rows[index]?.clock_time ?? ''
    const time = punch?.time ?? entered
    if (!time) return []
    const clocking_time = punch ? timeOn(date, time) : ''
    const attendance_time = (due || time).slice(11, 16)
    // Who comes as he likes may do so before his day begins, for overtime: then its time alone doesn't say on which day.
    const clock_time = entered || (isFree ? time.slice(0, 16) : '')
    return [{ part, clocking_type, clock_status: status, clocking_time, attendance_time, clock_time }]
  })
  // The dialog asks for the last of them that is missing: who comes as he likes comes and leaves in turns.
  if (isFree)
    for (const [index, entry] of entries.entries()) {
      entry.part = Math.floor(index / 2) + 1
      entry.clocking_type = index % 2 ? Clocking.leaving : Clocking.coming
    }
  // A remark needs an entry to stand in.
  if (corrected && !entries.length) entries.push(BLANK)
  return entries
    .map((entry, index) => ({ id: index + 1, ...entry, adjust_remark: corrected?.remark ?? '' }))
    .reverse()
}
const BLANK = {
  part: 0,
  clocking_type: Clocking.coming,
  clock_status: PunchStatus.open,
  clocking_time: '',
  attendance_time: '',
  clock_time: '',
}

/** Everything that speaks for or against somebody's day, for who is about to correct it. */
export function dayToCorrect(
  { service, attendance, results }: House,
  me: Member,
  staff: Staff,
  date: string,
) {
  const { staff_id } = staff
  const plans = attendance.groups.plans(me)
  const [day] = results.of(me)(staff).between(date, date) as [ResultDay]
  const plan = plans.group(staff_id, date)
  if (day.why || !plan) return refuse(day.why)
  const corrected = results.corrections.between(staff_id, date, date).get(date)
  const shift = day.planned.shift ?? overtimeShift(day)
  const pool = shiftsInPlan(plan)
  const shiftOn = attendance.shifts.allOn(me)

  return {
    clocking: clockingOf(day, plan.attendance_type === AttendanceType.free, corrected),
    original_clocking: day.punches
      .filter((punch) => !punch.staff_approval_id)
      .map(({ clocking_id, time }) => ({ id: clocking_id, clocking_time: timeOn(date, time) }))
      .reverse(),
    approval: [
      ...day.away
        // What begins at midnight is about the next day, unless he works then.
        .filter((one) => one.minutes || one.start_time.slice(0, 10) <= date)
        .map(({ staff_approval_id, kind, start_time, end_time }) => ({
          id: staff_approval_id,
          name: GRANTED[kind],
          time: `${start_time} 至 ${end_time}`,
        })),
      ...day.overtime.map(({ staff_approval_id, start_time, end_time }) => ({
        id: staff_approval_id,
        name: GRANTED.overtime,
        time: `${start_time} 至 ${end_time}`,
      })),
      ...day.punches
        .filter((punch) => punch.staff_approval_id)
        .map(({ staff_approval_id, time }) => ({
          id: staff_approval_id,
          name: '补卡',
          time: time.slice(0, 16),
        })),
    ],
    rest_info: restAccount(plans, staff_id, date, service.clock.today()),
    today: {
      attendance_type: plan.attendance_type,
      attendance_value: {
        shift_line: plan.attendance_type === AttendanceType.shifts ? plan.attendance_value.shift_line : 0,
      },
      ...(plan.attendance_type === AttendanceType.free && hoursOf(plan.attendance_value)),
      shift_setting_list: attendance.shifts
        .all(me)
        .filter((one) => pool.includes(one.shift_setting_id))
        // Whoever was on time by the shift of that day stays so.
        .map((one) => shown(shiftOn(one.shift_setting_id, date)!)),
    },
    intraday: {
      attendance_type: plan.attendance_type,
      attendance_value: shift
        ? { shift_setting_id: shift.shift_setting_id, shift_hours: shift.shift_hours }
        : null,
      shift_setting_list: shift ? [shown(shift)] : [],
    },
    /** How it was corrected. */
    day_type: corrected?.day_type ?? Handling.attendance,
  }
}
