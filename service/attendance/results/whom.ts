import type { InferOutput, ObjectSchema } from 'valibot'
import type { Member } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import type { House } from '../../house.ts'
import { ids, orNum, orText } from '../../input.ts'
import { LEFT, type Staff } from '../../people/directory.ts'

const Scope = { groups: '2', departments: '3' } as const

/** Whom a report is about. Without a scope it is everybody. */
export const scopeQuery = {
  code: orText(),
  /** Attendance groups or people, as the scope says. */
  ids,
  depart_ids: ids,
  employee_status: orNum(),
  /** Name or mobile number. */
  search: orText(),
}
export type ScopeQuery = InferOutput<ObjectSchema<typeof scopeQuery, undefined>>

/** Who worked there on any day of a stretch, and is meant; in the order of their numbers. */
export function peopleIn(
  { service, people, attendance }: House,
  me: Member,
  { code, ids, depart_ids, employee_status, search }: ScopeQuery,
  first: string,
  last: string,
): Staff[] {
  const plans = attendance.groups.plans(me)
  const groupsOf = ({ staff_id }: Staff) =>
    [first, last].map((date) => plans.group(staff_id, date)?.attendance_group_id)
  const former = service.db
    .prepare<[number], number>(`SELECT staff_id FROM staff WHERE customer_id = ? AND staff_status = ${LEFT}`)
    .pluck()
    .all(me.customer_id)
    .map((staff_id) => people.staff(staff_id)!)
    .filter((staff) => groupsOf(staff).some(Boolean))
  const named = new Set([
    ...ids,
    ...depart_ids.flatMap((id) => people.membersOf(id, { deep: true }).map((one) => one.staff_id)),
  ])
  const wanted = search.trim()
  return [...people.colleagues(me.customer_id), ...former].filter(
    (staff) =>
      (!staff.entry_date || staff.entry_date <= last) &&
      (!employee_status || staff.staff_status === employee_status) &&
      (!wanted || staff.real_name.includes(wanted) || staff.mobile.includes(wanted)) &&
      (code !== Scope.groups || groupsOf(staff).some((id) => id && ids.includes(id))) &&
      (code !== Scope.departments || named.has(staff.staff_id)),
  )
}

/** Who each of them is, as every report says it. */
export function describePeople(
  { service, attendance }: House,
  me: Member,
  staff: readonly Staff[],
  date: string,
) {
  const plans = attendance.groups.plans(me)
  const codes = new Map(
    service.db
      .prepare<[string], { staff_id: number; code: string }>(
        `SELECT staff_id, ifnull(data ->> 'code', '') AS code FROM employee_files
         WHERE staff_id IN (SELECT value FROM json_each(?))`,
      )
      .all(JSON.stringify(staff.map(({ staff_id }) => staff_id)))
      .map(({ staff_id, code }) => [staff_id, code]),
  )
  return staff.map(({ staff_id, real_name, mobile, staff_status, depart_name, post_name }) => ({
    staff_id,
    real_name,
    mobile,
    code: codes.get(staff_id) ?? '',
    employee_status_cn: choiceTitle('员工状态', staff_status),
    depart_name,
    post_name,
    attendance_group_name: plans.group(staff_id, date)?.attendance_group_name ?? '未加入考勤组',
  }))
}
