import { pipe, regex } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { bitByBit } from '../../ground/bit-by-bit.ts'
import { DAY, PEOPLE } from '../../ground/news.ts'
import type { House } from '../../house.ts'
import { text } from '../../input.ts'
import { GRANTED, WHEREABOUTS } from '../whereabouts.ts'
import { dayAfter, monthDay } from '../../ground/days.ts'
import { momentAt } from '../calendar.ts'
import { planOf } from '../groups/groups-records.ts'
import type { AttendanceGroups } from '../groups/groups.ts'
import {
  AttendanceType,
  DayType,
  type ScheduledDay,
  type ShiftCycle,
  type ShiftGroupPlan,
  weekdayOf,
  workDateOf,
} from '../groups/groups-plans.ts'
import { timesText } from '../groups/groups-texts.ts'
import { holidaysIn, publicHolidays } from '../holidays.ts'
import { timesIn } from '../lines/lines-day.ts'
import { checkSeen, checkToCome, isEdited, refuseElsewhere, seenStateOf } from './roster-edits.ts'
import { endOf } from '../results/slots.ts'
import type { ShiftSettings } from '../shifts/shift-settings.ts'
import type { Staff } from '../../people/directory.ts'

/** Who plans. */
export type Planner = Pick<Member, 'staff_id' | 'customer_id'>
type Shift = ReturnType<ShiftSettings['all']>[number]

/** Somebody's day as a roster shows it. */
export interface ScheduleCell extends ScheduledDay {
  staff_id: number
  date: string
  allow_change: number
  shift_name: string
  shift_color: string
  attendance_describe: string
  attendance_time: string
  /** How much of the day is rest: 0, 0.5 or 1. */
  rest_day: number
  is_shift_line: number
  is_approval: number
  approval_detail: { name: string; value: string }[]
  tag_type: number
  seen: string
}

/** What is planned for somebody's month in a group. */
export interface PlannedMonth {
  staff: Staff
  days: { date: string; day: ScheduledDay }[]
  /** The one that he follows there, if the group still has it. */
  cycle: ShiftCycle | undefined
  /** Whether he attends there on any day from today on. */
  isPresent: boolean
}

/** A month as it travels, `YYYYMM`. */
export const month = pipe(text, regex(/^\d{4}(0[1-9]|1[0-2])$/))
/** What free days read as. */
export const REST = '休'
export const LEAVE_REST = '假休'
const WEEK = ['一', '二', '三', '四', '五', '六', '日']
const Tag = { none: 0, entry: 1, leaving: 2 } as const

/** The dates of a month, `YYYYMM`. */
export function datesOf(month: string): string[] {
  const [year, index] = [Number(month.slice(0, 4)), Number(month.slice(4))]
  const days = new Date(Date.UTC(year, index, 0)).getUTCDate()
  return Array.from({ length: days }, (_, day) =>
    new Date(Date.UTC(year, index - 1, day + 1)).toISOString().slice(0, 10),
  )
}
export const monthKey = (date: string) => date.slice(0, 7).replace('-', '')

const isWeekend = (date: string) => weekdayOf(date) > 5
/** Free for most people: a weekend or holiday. */
export const isFreeDay = (date: string) => !(publicHolidays.get(date) ?? !isWeekend(date))

export function shiftRecord(shift: Shift) {
  const { shift_setting_id, shift_name, shift_color, shift_hours } = shift
  const attendance_time = timesText(shift.values)
  return {
    id: shift_setting_id,
    shift_setting_id,
    shift_name,
    shift_color,
    shift_hours,
    shift_type_by_day: DayType.shift as number,
    attendance_describe: `${shift_name}: ${attendance_time}`,
    attendance_time,
  }
}

/** How a day reads; `shift` is its own. */
function describe({ painted, ...day }: ScheduledDay, shift: Shift | undefined) {
  if (shift) {
    const { id: _, shift_hours: _hours, ...record } = shiftRecord(shift)
    return { ...day, ...record, is_shift_line: 0 }
  }
  const rests = day.shift_type_by_day === DayType.rest
  const hours = painted ? timesIn(painted).map((one) => one.replaceAll(' ', '')) : []
  return {
    ...day,
    is_shift_line: Number(hours.length > 0),
    shift_name: rests ? (day.work_day ? LEAVE_REST : REST) : hours.join(' '),
    shift_color: '',
    attendance_describe: rests ? '休息' : '',
    attendance_time: '',
  }
}
/** How much of somebody's day is rest: 0, 0.5 or 1. */
export function restOn(plans: ReturnType<AttendanceGroups['plans']>, staff_id: number, date: string) {
  const { work, days } = plans.on(staff_id, date)
  if (work.length) return 1 - Math.min(1, days)
  // Where each day is planned by itself, one without a plan isn't free yet.
  return plans.group(staff_id, date)?.attendance_type === AttendanceType.shifts
    ? Number(plans.scheduled(staff_id, date).shift_type_by_day === DayType.rest)
    : 1
}
const restIn = (cells: readonly ScheduleCell[]) => cells.reduce((sum, { rest_day }) => sum + rest_day, 0)

/** What the people of a group work in a month, day by day. */
export function rosters({ service, people, standings, attendance, whereabouts }: House) {
  const { groups, shifts, turns } = attendance
  const { today } = service.clock

  /** A group whose days are planned one by one. */
  function planned(me: Planner, attendance_group_id: number) {
    const group = groups.one(me, attendance_group_id)
    const plan = planOf(group)
    if (plan.attendance_type !== AttendanceType.shifts) return refuse('该考勤组不是排班制，无法排班')
    const pool = plan.attendance_value.shift_setting_ids.split(',').map(Number)
    return {
      group,
      plan: plan.attendance_value satisfies ShiftGroupPlan,
      pool: shifts.all(me).filter((shift) => pool.includes(shift.shift_setting_id)),
    }
  }

  const header = (month: string) => {
    const special = new Map(holidaysIn(month).map((day) => [day.date, day]))
    return datesOf(month).map((date) => {
      const { holiday_or_cn = '', holiday_value_cn = '' } = special.get(date.replaceAll('-', '')) ?? {}
      const isWorked = isWeekend(date) && publicHolidays.get(date) === true
      return {
        date,
        labe: date,
        date_cn: `${Number(date.slice(8))}日`,
        week: weekdayOf(date),
        week_cn: `周${WEEK[weekdayOf(date) - 1]}`,
        holiday_today_cn: holiday_or_cn || holiday_value_cn,
        holiday_recess: Number(publicHolidays.get(date) === false),
        weekend: Number(isWeekend(date)),
        workday: isWorked ? 2 : 1,
        work_date: isWorked ? workDateOf(date) : '',
      }
    })
  }

  /** Everybody who attends there on any day of the month; of thousands only few are looked at day by day. */
  function monthOf(me: Member, attendance_group_id: number, month: string) {
    const dates = datesOf(month)
    const { plan } = planned(me, attendance_group_id)
    const known = new Map(shifts.all(me).map((shift) => [shift.shift_setting_id, shift]))
    const shiftOn = shifts.allOn(me)
    const plans = groups.plans(me)
    const workingDays = attendance.workingDays(me)
    const staffOn = standings.all(me)
    const now = today()
    for (const kind of [DAY, PEOPLE, WHEREABOUTS]) service.news.read(me.customer_id, kind)

    /** With the times of that day, under the name that the shift has by now. */
    function shown({ date, day }: PlannedMonth['days'][number]) {
      const shift = shiftOn(day.shift_setting_id, date)
      const now = known.get(day.shift_setting_id)
      const named = now && { shift_name: now.shift_name, shift_color: now.shift_color }
      return describe(day, shift && { ...shift, ...named })
    }

    function one(staff_id: number): PlannedMonth[] {
      const staff = people.staff(staff_id)
      const days = dates
        .filter((date) => plans.group(staff_id, date)?.attendance_group_id === attendance_group_id)
        .map((date) => ({ date, day: plans.scheduled(staff_id, date) }))
      if (!staff || !days.length) return []
      const followed = plans.cycle(staff_id, attendance_group_id)
      const cycle = plan.shift_cycle.find((one) => one.is_auto_monthly && one.shift_cycle_id === followed)
      const isPresent = plans
        .groupsBetween(staff_id, now, '9999')
        .some((one) => one.attendance_group_id === attendance_group_id)
      return [{ staff, days, cycle, isPresent }]
    }

    function row({ staff, days, cycle }: PlannedMonth) {
      const { staff_id } = staff
      const [first, last] = [days[0]!.date, days.at(-1)!.date]
      const next = dayAfter(last)
      const away = whereabouts.between(staff_id, first, next).filter(({ kind }) => kind === 'leave')
      const workOn = (date: string) => plans.on(staff_id, date)
      /** When his day is over: a night shift ends on the next date. */
      const closes = (date: string) =>
        [momentAt(date, endOf(workOn(date)) ?? 0), `${dayAfter(date)} 00:00`].toSorted()[1]!
      const { begins } = workingDays(staff_id)
      const opens = (date: string) => momentAt(date, begins(date))
      const leaves = !staffOn(staff, next)
      const shift_list = days.map((one): ScheduleCell => {
        const { date, day } = one
        const asked = away.filter((one) => one.start_time < closes(date) && one.end_time > opens(date))
        return {
          staff_id,
          date,
          allow_change: Number(date >= now),
          ...shown(one),
          rest_day: restOn(plans, staff_id, date),
          is_approval: Number(asked.length > 0),
          approval_detail: asked.map(({ kind, start_time, end_time }) => ({
            name: GRANTED[kind],
            value: `${start_time} 至 ${end_time}`,
          })),
          tag_type: date === staff.entry_date ? Tag.entry : leaves && date === last ? Tag.leaving : Tag.none,
          seen: seenStateOf(day),
        }
      })
      // As many days as most people have free.
      const rest_all = days.filter(({ date }) => isFreeDay(date)).length
      return {
        staff_id,
        real_name: staff.real_name,
        rest_all,
        rest_used: restIn(shift_list.filter(({ date }) => date <= now)),
        rest_unplan: Math.max(0, rest_all - restIn(shift_list)),
        is_setting: 1,
        cycle_name: cycle?.cycle_name ?? '',
        shift_cycle_id: cycle?.shift_cycle_id ?? 0,
        shift_list,
      }
    }

    const everybody = async () => (await bitByBit(groups.candidates(me, attendance_group_id), one)).flat()
    /** What a day reads as in a workbook. */
    const nameOf = (one: PlannedMonth['days'][number]) => shown(one).shift_name
    return { everybody, row, nameOf }
  }

  interface Wanted {
    staff_id: number
    date: string
    day: ScheduledDay
    seen?: string
  }
  /** Sets those of the days that were edited. Nothing is changed when one can't be. */
  function save(me: Planner, attendance_group_id: number, days: readonly Wanted[]) {
    const { pool } = planned(me, attendance_group_id)
    const plans = groups.plans(me)
    const edited = days.filter(({ staff_id, date, day, seen }) => {
      const now = plans.scheduled(staff_id, date)
      if (!isEdited(day, now, seen)) return false
      const name = people.staff(staff_id)?.real_name ?? ''
      if (plans.group(staff_id, date)?.attendance_group_id !== attendance_group_id)
        refuseElsewhere(name, date)
      checkToCome(date, today())
      if (day.shift_setting_id && !pool.some((shift) => shift.shift_setting_id === day.shift_setting_id))
        refuse('班次在考勤组中发生变动，请刷新后重试')
      checkSeen(now, seen, `${name}${monthDay(date)}`)
      return true
    })
    turns.planAll(edited)
  }

  /** From that day on these people's months are filled from a cycle, until that is ended. */
  function begin(
    me: Planner,
    attendance_group_id: number,
    staff_ids: readonly number[],
    shift_cycle_id: number,
    start_date: string,
  ) {
    const cycle = planned(me, attendance_group_id).plan.shift_cycle.find(
      (one) => one.shift_cycle_id === shift_cycle_id,
    )
    if (!cycle?.is_auto_monthly) return refuse('排班周期无有效班次，请重新选择')
    if (start_date < today()) refuse('排班开始日期不能早于今天')
    const plans = groups.plans(me)
    const month = datesOf(monthKey(start_date)).filter((date) => date >= start_date)
    for (const staff_id of staff_ids) {
      const his = month.filter(
        (date) => plans.group(staff_id, date)?.attendance_group_id === attendance_group_id,
      )
      // Who comes later in the month finds it running.
      if (!his.length) refuseElsewhere(people.staff(staff_id)?.real_name ?? '', start_date)
      const overwrites = cycle.is_overwrite === 1
      if (!overwrites)
        // What another cycle has brought this month stays, too.
        turns.planAll(
          his
            .filter((date) => !plans.changed(staff_id, date, attendance_group_id))
            .map((date) => ({ staff_id, date, day: plans.scheduled(staff_id, date) }))
            .filter(({ day }) => day.shift_type_by_day !== DayType.nothing),
        )
      turns.clear(staff_id, attendance_group_id, start_date, overwrites)
      groups.follow(staff_id, attendance_group_id, shift_cycle_id, start_date)
    }
  }

  /** This month and the next stay as they are filled; those after them are planned by hand again. */
  function end(me: Member, attendance_group_id: number, staff_id: number, shift_cycle_id: number) {
    planned(me, attendance_group_id)
    if (!shift_cycle_id || groups.plans(me).cycle(staff_id, attendance_group_id) !== shift_cycle_id)
      refuse('该员工的自动排班已关闭')
    groups.unfollow(staff_id, attendance_group_id)
  }

  return { planned, header, monthOf, save, begin, end }
}
export type Rosters = ReturnType<typeof rosters>
