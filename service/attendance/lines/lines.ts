/*
 * Turns days painted as half-hour cells into planned days and back, for groups whose plan allows
 * it, and keeps what an hour of work or of a post is paid. A row sent by a window goes through
 * dayIn, is compared with the stored day, and only then reaches turns. rowsOf builds the same
 * shape of row from the stored plan, so both sides of that comparison pass through dayIn. The
 * group methods first call painted, directly or through staffOn, which refuses a group that
 * doesn't qualify.
 */
import { type Member, refuse } from '../../frame.ts'
import { monthDay } from '../../ground/days.ts'
import { DAY } from '../../ground/news.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orNum, orText } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { planOf } from '../groups/groups-records.ts'
import {
  AttendanceType,
  DayType,
  type ScheduledDay,
  scheduledDay,
  UNPLANNED,
} from '../groups/groups-plans.ts'
import { DayPart, HALF_HOURS, halfHoursIn, type PaintedDay } from './lines-day.ts'
import { restAccount } from '../roster/rests.ts'
import { checkSeen, checkToCome, isEdited, refuseElsewhere, seenStateOf } from '../roster/roster-edits.ts'
import { clockOf } from '../shifts/shift.ts'

/** What the hours of a group are paid by. */
export const Wage = { work: 1, post: 2 } as const
const NO_WORK_COLOUR = '#d5dbe4'

/** Somebody's day as open windows paint it. */
export interface LineRow {
  staff_id: number
  day_type: number
  middle_line: string
  shift_line_type_by_day: number
  rest_day: number
  work_day: number
  data_value: { key: string; value: number; customer_hour_salary_work_id: number | '' }[]
  /**
   * The state that rowsOf gave the window; save uses it to tell whether the row was edited and to
   * check it against the stored day.
   */
  seen?: string
}

/** The column of a half hour. */
export const keyOf = (date: string, minutes: number) =>
  date.replaceAll('-', '') + clockOf(minutes).replace(':', '')
/**
 * Undoes keyOf: after the eight digits of the date come two for the hour and two for the minutes,
 * so 202603160930 gives 9 * 60 + 30 = 570.
 */
const minutesIn = (key: string) => Number(key.slice(8, 10)) * 60 + Number(key.slice(10))

/** What a painted row means, whatever else came with it. */
export function dayIn(row: LineRow): ScheduledDay {
  // Rest wins over the cells: whatever was painted is dropped, and only a work_day of exactly 1 is
  // kept as 1.
  if (row.shift_line_type_by_day === DayType.rest)
    return scheduledDay(0, DayType.rest, Number(row.work_day === 1))
  const { day_type, middle_line } = row
  // Cells with another value than 1 are empty. Number('') is 0, so a cell without a kind of work
  // gets 0, and sorting gives the same day in whatever order the cells came.
  const work = row.data_value
    .filter((slot) => slot.value === 1)
    .map((slot) => [minutesIn(slot.key), Number(slot.customer_hour_salary_work_id) || 0] as const)
    .toSorted(([one], [other]) => one - other)
  // With no cells, a half day or a middle line still makes it a shift; without either of them the
  // day is as good as unplanned.
  if (!work.length && day_type === DayPart.whole && !middle_line) return UNPLANNED
  return { ...scheduledDay(0, DayType.shift), painted: { day_type, middle_line, work } }
}

/** Days of whole groups, painted in half hours, and what an hour of them is worth. */
export function openLines(house: House) {
  const { service, people, attendance } = house
  const { groups, turns } = attendance
  const { today } = service.clock

  const works = records(house, 'hour_work_types', {
    id: 'customer_hour_salary_work_id',
    fields: {
      work_name: must('请输入用工名称'),
      salary: num,
      color: orText(NO_WORK_COLOUR),
      /** 0 for the whole company. */
      depart_id: orNum(),
      intro: orText(),
    },
    order: 'create_time',
  })
  const wages = records(house, 'post_wages', {
    id: 'customer_post_salary_id',
    fields: { post_id: num, salary: num },
  })
  service.steps('lines', [
    () => {
      for (const { customer_id } of people.companies()) {
        const company = { customer_id, staff_id: 0 }
        const [top] = people.departments(customer_id)
        for (const [work_name, salary, color, depart_id] of [
          ['日常工时', 25, '#8fc7ff', 0],
          ['夜间工时', 36, '#b9a5f5', 0],
          ['接待', 28, '#ffc27a', top?.depart_id ?? 0],
          ['盘点', 30, '#8fdcb0', top?.depart_id ?? 0],
        ] as const)
          works.add(company, { work_name, salary, color, depart_id, intro: '' })
        for (const { post_id } of people.posts(customer_id)) wages.add(company, { post_id, salary: 30 })
      }
    },
  ])

  /** A group whose days are painted. */
  function painted(me: Member, attendance_group_id: number) {
    const group = groups.one(me, attendance_group_id)
    const { attendance_type, attendance_value: plan } = planOf(group)
    if (attendance_type !== AttendanceType.shifts || !plan.shift_line) return refuse('该考勤组未开启划线排班')
    return { group, wage: plan.shift_line_work_type }
  }

  /** Who attends there on a day. */
  function staffOn(me: Member, attendance_group_id: number, date: string): Staff[] {
    // Called only for its refusal.
    painted(me, attendance_group_id)
    // A candidate may belong to another group on this date, so the plan of the day decides. Ids
    // without a staff record drop out.
    const plans = groups.plans(me)
    return groups
      .candidates(me, attendance_group_id)
      .filter((staff_id) => plans.group(staff_id, date)?.attendance_group_id === attendance_group_id)
      .flatMap((staff_id) => people.staff(staff_id) ?? [])
  }

  /** Shows people's days, each with what there is to rest in that month. */
  function rowsOf(me: Member, attendance_group_id: number, date: string) {
    const { wage } = painted(me, attendance_group_id)
    const plans = groups.plans(me)
    const colours = new Map(works.all(me).map((one) => [one.customer_hour_salary_work_id, one.color]))
    const disable = Number(date < today())
    service.news.read(me.customer_id, DAY)

    return (staff: Staff) => {
      const { staff_id, real_name, mobile, post_id, post_name, staff_type } = staff
      const day = plans.scheduled(staff_id, date)
      // These serve a day that wasn't painted: its half hours get kind 0, and a shift that has
      // hours but counts for less than one day is shown as a morning.
      const { work, days } = plans.on(staff_id, date)
      // A shift that came by a request is hours like others.
      const shown: PaintedDay = day.painted ?? {
        day_type: work.length && days < 1 ? DayPart.morning : DayPart.whole,
        middle_line: '',
        work: halfHoursIn(work).map((at) => [at, 0]),
      }
      const worked = new Map(shown.work)
      const rests = day.shift_type_by_day === DayType.rest
      const { setting, minus, left } = restAccount(plans, staff_id, date)
      const row = {
        staff_id,
        real_name,
        post_id,
        post_cn: post_name,
        mobile,
        type_cn: choiceTitle('员工类型', staff_type),
        day_type: shown.day_type,
        middle_line: shown.middle_line,
        shift_line_type_by_day: rests ? DayType.rest : DayType.shift,
        rest_day: Number(rests),
        work_day: day.work_day,
        rest: { setting, minus, un_plan_num: Math.max(0, left) },
        data_value: HALF_HOURS.map((at) => {
          // undefined means an empty cell and 0 a painted one without a kind, so the two have to
          // be told apart below.
          const work_id = worked.get(at)
          // The plain colour is left for groups paid by post, for kind 0 and for a kind that is no
          // longer among works.
          const colour = (wage === Wage.work && colours.get(work_id ?? 0)) || NO_WORK_COLOUR
          return {
            key: keyOf(date, at),
            value: Number(work_id !== undefined),
            color: work_id === undefined ? '' : colour,
            customer_hour_salary_work_id: work_id || ('' as const),
            disable,
          }
        }),
      }
      // Made from the row and not from the stored day, because save gets its state the same way,
      // through dayIn.
      return { ...row, seen: seenStateOf(dayIn(row)) }
    }
  }

  /** Sets the days that were edited. Nothing is changed when one can't be. */
  function save(me: Member, attendance_group_id: number, date: string, rows: readonly LineRow[]) {
    const here = new Map(staffOn(me, attendance_group_id, date).map((staff) => [staff.staff_id, staff]))
    const { wage } = painted(me, attendance_group_id)
    const known = new Set([0, ...works.all(me).map((one) => one.customer_hour_salary_work_id)])
    const rowOf = rowsOf(me, attendance_group_id, date)
    for (const row of rows) {
      // For 2026-03-16 each key has to start with 20260316; one cell of another day is enough to
      // refuse.
      if (row.data_value.some(({ key }) => !key.startsWith(keyOf(date, 0).slice(0, 8))))
        refuse('排班日期不一致，请刷新后重试')
      const staff =
        here.get(row.staff_id) ?? refuseElsewhere(people.staff(row.staff_id)?.real_name ?? '', date)
      const wanted = dayIn(row)
      const now = dayIn(rowOf(staff))
      // Rows nobody edited are skipped before the checks, so a past day or a kind since removed
      // doesn't stop the others from being saved.
      if (!isEdited(wanted, now, row.seen)) continue
      checkToCome(date, today())
      if (wage === Wage.work && wanted.painted?.work.some(([, work_id]) => !known.has(work_id)))
        refuse('用工时薪发生变动，请刷新后重试')
      checkSeen(now, row.seen, `${staff.real_name}${monthDay(date)}`)
      turns.plan(staff.staff_id, date, wanted)
    }
  }

  /** Gives people the same day again on others. Who had nothing planned on it keeps those. */
  function copy(me: Member, attendance_group_id: number, staff_ids: number[], from: string, to: string[]) {
    painted(me, attendance_group_id)
    const plans = groups.plans(me)
    // The days are gathered before the first write, so a copy can't read what it has just written.
    // Each person has to be in the group on the source date and on every target.
    const days = staff_ids.flatMap((staff_id) => {
      const belongs = [from, ...to].every(
        (date) => plans.group(staff_id, date)?.attendance_group_id === attendance_group_id,
      )
      if (!belongs) refuse(`${people.staff(staff_id)?.real_name ?? '员工'}在所选日期不属于该考勤组，无法复制`)
      const day = plans.scheduled(staff_id, from)
      return day.shift_type_by_day === DayType.nothing ? [] : [{ staff_id, day }]
    })
    if (!days.length) refuse(`所选人员在${monthDay(from)}没有排班，无法复制`)
    for (const date of to) {
      checkToCome(date, today())
      turns.planAll(days.map((one) => ({ ...one, date })))
    }
  }

  /** People without a post, and posts whose hours cost nothing yet. */
  function unpaid(me: Member, attendance_group_id: number) {
    const staff = staffOn(me, attendance_group_id, today())
    const paid = new Set(wages.all(me).map((one) => one.post_id))
    // People who share a post fall together here, so it is listed once; an empty post id is
    // filtered out below, as those people are in staff_list.
    const posts = new Map(staff.map(({ post_id, post_name }) => [post_id, post_name]))
    return {
      staff_list: staff
        .filter((one) => !one.post_id)
        .map(({ staff_id: id, real_name }) => ({ id, real_name })),
      post_list: [...posts]
        .filter(([id]) => id && !paid.has(id))
        .map(([id, post_name]) => ({ id, post_name })),
    }
  }

  return { works, painted, staffOn, rowsOf, save, copy, unpaid }
}
export type Lines = ReturnType<typeof openLines>
