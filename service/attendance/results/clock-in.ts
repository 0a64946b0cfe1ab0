/*
 * Answers the two phone calls with which people see their day and punch. Both begin with
 * `present`, which finds the day that the current moment belongs to, together with the plan of the
 * group and the overtime around it. `fault`, `shiftsFor` and `placesFor` judge that one picture,
 * so the screen and the punch follow the same rules. A punch is checked first, then a chosen shift
 * is planned, the made-up punches it replaces are cleared, and it is added last.
 */
import { refuse } from '../../frame.ts'
import type { House } from '../../house.ts'
import { orNum, orText } from '../../input.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { minutesSince } from '../calendar.ts'
import { AttendanceType, scheduledDay, shiftsInPlan } from '../groups/groups-plans.ts'
import { stretchOf } from '../shifts/shift.ts'
import { ClockWay } from './clockings.ts'
import { timeFor } from './phones.ts'
import type { ResultDay } from './results.ts'
import { Clocking, CLOCKING_NAMES, isInWindow, PUNCH_STATUS_NAMES, WINDOW } from './slots.ts'
import { timeOn } from './words.ts'

/** How people may punch on free days: not at all. */
const NOT_ON_FREE_DAYS = 3
/** What who has no shift on a day may do, by the rule of his group: choose one, or not punch. */
const Unplanned = { chooses: '1', stays: '2' } as const

/** People punch with their phones. */
export function clockInCalls({ service, people, attendance, results }: House) {
  const { clock } = service

  /** The day that a punch would be for now, and what his group says of it. */
  function present(me: { staff_id: number }) {
    const staff = people.staff(me.staff_id)!
    const { between, opens, dateAt } = results.of(staff)(staff)
    const date = dateAt(clock.stamp())
    const group = attendance.groups.plans(staff).group(staff.staff_id, date)
    const [yesterday, day] = between(dayBefore(date), date) as [ResultDay, ResultDay]
    // That of the evening before may still go on.
    const overtime = [...yesterday.overtime, ...day.overtime]
    // `closes` is the moment at which the next day opens, the end of what a punch may replace.
    return { staff, group, day, overtime, closes: opens(dayAfter(date)) }
  }
  // The rules are kept as text with commas, so `1,2` holds both. A day counts as unplanned while
  // it has neither a shift nor rest.
  const isUnplanned = ({ group, day }: Pick<ReturnType<typeof present>, 'group' | 'day'>, rule: string) =>
    !day.planned.shift &&
    !day.rested &&
    group?.attendance_type === AttendanceType.shifts &&
    // Nobody chooses a shift where hours are painted.
    !(rule === Unplanned.chooses && group.attendance_value.shift_line) &&
    group.attendance_value.no_rostering_clock_in_rules.split(',').includes(rule)
  /** The shifts from which he may choose one for the day. */
  const shiftsFor = (now: ReturnType<typeof present>) =>
    isUnplanned(now, Unplanned.chooses)
      ? attendance.shifts
          .all(now.staff)
          .filter((one) => shiftsInPlan(now.group!).includes(one.shift_setting_id))
      : []
  /** Why nobody can punch now, if so. */
  function fault({ group, day, overtime }: ReturnType<typeof present>) {
    if (!group) return '您未加入考勤组，无需打卡'
    if (!group.clock_in_mode_open) return '考勤组未开启地点打卡，不能用手机打卡'
    // Minutes run on from the start of the day's date, so 01:05 of the next morning is 1505 and
    // can be compared with the times of a shift that ends late.
    const since = (moment: string) => minutesSince(day.date, moment)
    const now = since(clock.stamp())
    // Whoever works overtime comes and leaves by that.
    const isOvertime = overtime.some(
      ({ start_time, end_time }) => now >= since(start_time) - WINDOW && now <= since(end_time) + WINDOW,
    )
    // Has to stand before the checks for free groups and missing shifts, which would return first
    // and let the free day pass.
    if (day.rested === 1 && group.type === NOT_ON_FREE_DAYS && !isOvertime) return '休息日不允许打卡'
    if (group.attendance_type === AttendanceType.free) return ''
    const { planned } = day
    const { shift } = planned
    if (!shift)
      return isUnplanned({ group, day }, Unplanned.stays) && !isOvertime ? '今日未排班，不可打卡' : ''
    // Unless the group insists on the times of the shift, a punch at any moment is taken.
    if (!group.attendance_value.is_no_allow_clock_invalid) return ''
    // One open window is enough; in each stretch index 0 is the time of coming and 1 that of
    // leaving.
    const isOpen = shift.values.some((segment) =>
      stretchOf(segment).some((due, index) =>
        isInWindow(segment, index ? Clocking.leaving : Clocking.coming, due, now, shift, WINDOW),
      ),
    )
    return isOpen || isOvertime ? '' : '不在打卡时间范围内，无法打卡'
  }

  /** Whoever punches now does it for the nearest time. What his phone was played for before that stays. */
  function replacedFrom({ date, planned, slots, overtime, punches }: ResultDay) {
    const now = clock.stamp()
    // Slots that ask for no punch don't attract one, and on a day without planned minutes none of
    // them do.
    const asked = planned.minutes ? slots.filter(({ isMade }) => !isMade) : []
    const dues = [
      ...asked.map((slot) => timeFor({ date, planned }, slot)),
      ...overtime.flatMap(({ comes, leaves }) => [comes, leaves]),
    ].filter(Boolean)
    // The nearest due time, the earlier in the list on a tie: 13:30 goes to 09:00 rather than
    // 18:00. Without any due times it is now for each punch, so the first punch of the day is the
    // answer below.
    function dueAt(time: string) {
      const distance = (due: string) => Math.abs(minutesSince(date, due) - minutesSince(date, time))
      return dues.toSorted((one, other) => distance(one) - distance(other))[0] ?? now
    }
    // With 09:00 and 18:00 due, a punch at 18:20 leaves one of 09:03 alone and replaces from 18:05
    // on.
    return punches.find(({ time }) => dueAt(time) >= dueAt(now))?.time ?? now
  }

  const placesFor = (one: ReturnType<typeof present>) =>
    attendance.places
      .all(one.staff)
      .filter(({ clock_in_mode_setting_id: id }) => one.group?.clock_in_mode_setting_id.includes(id))

  service.post('site/clocking/today', {}, (me) => {
    const now = present(me)
    const { day, group } = now
    return {
      date: day.date,
      group: group?.attendance_group_name ?? '',
      plan: day.planned.shift?.shift_name || (group && day.rested === 1 ? '休息' : ''),
      fault: fault(now),
      take_remarks: group?.take_remarks ?? 0,
      shifts: shiftsFor(now).map(({ shift_setting_id, shift_name }) => ({ shift_setting_id, shift_name })),
      places: placesFor(now).map(({ clock_in_mode_setting_id, clock_in_name }) => ({
        clock_in_mode_setting_id,
        clock_in_name,
      })),
      slots: day.slots.map(({ clocking_type, due, punch, status, isMade }) => ({
        name: CLOCKING_NAMES[clocking_type],
        due: timeOn(day.date, due),
        time: punch ? timeOn(day.date, punch.time) : '',
        status: isMade && !punch ? '无需打卡' : PUNCH_STATUS_NAMES[status],
      })),
      punches: day.punches.map(({ time }) => timeOn(day.date, time)),
    }
  })
  service.post(
    'site/clocking/punch',
    { clock_in_mode_setting_id: orNum(), shift_setting_id: orNum(), remarks: orText() },
    (me, { clock_in_mode_setting_id: id, shift_setting_id, remarks }) => {
      const now = present(me)
      const problem = fault(now)
      if (problem) refuse(problem)
      const places = placesFor(now)
      const place = places.find((one) => one.clock_in_mode_setting_id === id)
      if (!place) refuse('请选择打卡地点')
      if (now.group?.take_remarks && !remarks.trim()) refuse('请填写打卡备注')
      // An id that isn't on offer is passed over without a refusal, and the day stays as planned.
      if (shiftsFor(now).some((one) => one.shift_setting_id === shift_setting_id))
        attendance.turns.plan(me.staff_id, now.day.date, scheduledDay(shift_setting_id))
      // The range is worked out from the day as it was read at the start, before this punch
      // exists.
      results.clockings.replacePlayed(me.staff_id, replacedFrom(now.day), now.closes)
      results.clockings.add({
        staff_id: me.staff_id,
        time: clock.stamp(),
        clock_way: ClockWay.place,
        machine_name: place.clock_in_name,
        clocking_address: place.clock_in_address,
        remarks,
      })
    },
  )
}
