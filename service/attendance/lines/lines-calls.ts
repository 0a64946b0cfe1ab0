/*
 * Registers the calls behind the page on which the days of an attendance group are painted in half
 * hours. The schemas here check what is sent and turn it into values. These go to `lines`, which
 * reads, saves and copies the rows, or to `lineClocks`, which keeps when a group's lines begin and
 * how its people punch. Writing either of those settings first looks the group up through
 * `lines.painted`. The same `lines` is then passed on to the workbook calls.
 */
import { array, object, pipe, regex, string, transform } from 'valibot'
import { refuse } from '../../frame.ts'
import { paged, paging } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import type { House } from '../../house.ts'
import { date, ids, json, num, orNum, orText, realDate, text } from '../../input.ts'
import { flatMember } from '../../people/phone-book.ts'
import { DayType } from '../groups/groups-plans.ts'
import { DayPart } from './lines-day.ts'
import { clockFields } from './lines-clock.ts'
import { lineSheets } from './lines-sheets.ts'
import { openLines } from './lines.ts'
import { timeOfDay } from '../shifts/shift.ts'

/**
 * Dates joined by commas, each kept once and in the order sent: "2026-03-13,2026-03-13,2026-03-16"
 * gives two. Empty text gives an empty list, which passes here and is refused by the copy itself.
 */
const dates = pipe(
  orText(),
  transform((value) => [...new Set(value.split(',').filter(Boolean))]),
  array(pipe(string(), transform(realDate))),
)
/**
 * The key of a half hour is its date and time run together: 202603120930 begins at 09:30 on March
 * 12. Minutes other than 00 and 30 don't pass, nor does an hour of 24.
 */
const sentRows = json(
  array(
    object({
      staff_id: num,
      day_type: orNum(DayPart.whole),
      middle_line: timeOfDay(),
      shift_line_type_by_day: orNum(DayType.shift),
      rest_day: orNum(),
      work_day: orNum(),
      data_value: array(
        object({
          key: pipe(text, regex(/^\d{8}([01]\d|2[0-3])[03]0$/)),
          value: orNum(),
          customer_hour_salary_work_id: orNum(),
        }),
      ),
      seen: orText(),
    }),
  ),
)
export function lineCalls(house: House) {
  const { service, people, attendance } = house
  const { lineClocks } = attendance
  const lines = openLines(house)
  const { get, post } = service.for('attendance_schedule')
  const base = 'desktop/customer.CustomerShiftLine'
  const own = { attendance_group_id: num }

  const painted = get(`${base}/getShiftLineList`, own, (me, { attendance_group_id }) => {
    const { group, wage } = lines.painted(me, attendance_group_id)
    const works = lines.works.all(me)
    // A group without a department gets an empty `work_type_list`. Without the first half of that
    // test, work types that have no department either would count as its own.
    return {
      post_list: people.posts(me.customer_id).map((one) => ({ id: one.post_id, ...one })),
      work_type_list: works.filter((one) => one.depart_id && one.depart_id === group.depart_id),
      parent_work_type_list: works.filter((one) => !one.depart_id),
      shift_line_work_type: wage,
      group_detail: {
        attendance_group_name: group.attendance_group_name,
        start_time: lineClocks.one(me, attendance_group_id).line_start,
      },
    }
  })
  post(
    `${base}/lineStart`,
    { ...own, line_start: pipe(text, regex(/^([01]\d|2[0-3]):00$/)) },
    (me, { attendance_group_id, line_start }) => {
      // The answer is left aside. What matters is the order: if this throws for the group, nothing
      // has been stored yet.
      lines.painted(me, attendance_group_id)
      lineClocks.set(me, attendance_group_id, { line_start })
    },
  )

  const rows = get(
    `${base}/getShiftLineStaffList`,
    {
      ...own,
      ...paging,
      day: date,
      post_id: ids,
      depart_ids: ids,
      employee_type: ids,
      salary_type: ids,
      search: orText(),
    },
    (me, { attendance_group_id, day, search, ...wanted }) => {
      const word = personName(search).toLowerCase()
      // Choosing nothing filters nothing.
      const isAny = (chosen: readonly number[], value: number) => !chosen.length || chosen.includes(value)
      const departments = people.departmentsWithin(me.customer_id, wanted.depart_ids)
      // Who is in no department counts as belonging to the uppermost one, so he is found when that
      // is among those chosen.
      const company = people.root(me.customer_id)?.depart_id ?? 0
      const staff = lines
        .staffOn(me, attendance_group_id, day)
        .filter(
          (one) =>
            isAny(wanted.post_id, one.post_id) &&
            isAny([...departments], one.depart_id || company) &&
            isAny(wanted.employee_type, one.staff_type) &&
            (!wanted.salary_type.length || wanted.salary_type.includes(people.salaryTypeOf(one.staff_id))) &&
            (one.real_name.toLowerCase().includes(word) || one.mobile.includes(word)),
        )
      // The page is cut out first, so rows are worked out just for the people on it.
      const page = paged(staff, wanted)
      return { ...page, data: page.data.map(lines.rowsOf(me, attendance_group_id, day)) }
    },
  )
  post(
    `${base}/saveShiftLine`,
    { ...own, day: date, line_data: sentRows },
    (me, { attendance_group_id, day, line_data }) => lines.save(me, attendance_group_id, day, line_data),
  )
  post(
    `${base}/copyShiftLine`,
    { ...own, staff_ids: ids, copy_day: date, value_day: dates },
    (me, { attendance_group_id, staff_ids, copy_day, value_day }) => {
      if (!staff_ids.length) refuse('请选择人员')
      if (!value_day.length) refuse('请选择目标日期')
      lines.copy(me, attendance_group_id, staff_ids, copy_day, value_day)
    },
  )

  get(`${base}/shiftLineCheck`, own, (me, { attendance_group_id }) => lines.unpaid(me, attendance_group_id))
  get(`${base}/getShiftLineClockInTimeSetting`, own, (me, { attendance_group_id }) => {
    lines.painted(me, attendance_group_id)
    return lineClocks.read(me, attendance_group_id)
  })
  // A setting that is left out is stored with its default, not kept as it was: sending
  // `clock_on_front` alone puts `minutes_of_serious_minors` back to 120. `line_start` isn't among
  // these fields and stays.
  post(
    `${base}/getShiftLineClockInTimeSetting`,
    { ...own, ...clockFields },
    (me, { attendance_group_id, ...clock }) => {
      lines.painted(me, attendance_group_id)
      lineClocks.set(me, attendance_group_id, clock)
    },
  )

  /** Those of an attendance group, or everybody, below their departments. */
  service.get('desktop/hr.HrDepartment/add', { group_id: orNum() }, (me, { group_id }) => {
    // Somebody in no group drops out as soon as a group is asked for. The departments are listed
    // either way.
    const members = attendance.groups.members(me)
    return {
      member_list: [
        ...house.options.dropDown(me, 'depart_list').depart_list,
        ...people
          .colleagues(me.customer_id)
          .filter((one) => !group_id || members.get(one.staff_id)?.attendance_group_id === group_id)
          .map(flatMember),
      ],
    }
  })

  lineSheets(house, lines)
  return { painted, rows }
}
