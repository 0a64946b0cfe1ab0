import type { InferOutput, ObjectSchema } from 'valibot'
import type { Member } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { personName } from '../../ground/person-name.ts'
import type { SheetColumn } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { ids, orNum, orText } from '../../input.ts'
import { LEFT, type Staff } from '../../people/directory.ts'

/** Departments and people are chosen together. */
export const Scope = { everybody: '1', groups: '2', people: '3' } as const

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
  { service, people, departures, attendance }: House,
  me: Pick<Member, 'staff_id' | 'customer_id'>,
  { code, ids, depart_ids, employee_status, search }: ScopeQuery,
  first: string,
  last: string,
  { byPost = false } = {},
): Staff[] {
  const plans = attendance.groups.plans(me)
  const former = service.db
    .prepare<[number], number>(`SELECT staff_id FROM staff WHERE customer_id = ? AND staff_status = ${LEFT}`)
    .pluck()
    .all(me.customer_id)
    .filter((staff_id) => plans.groupsBetween(staff_id, first, last).length)
    .map((staff_id) => people.staff(staff_id)!)
  const departments = people.departmentsWithin(me.customer_id, depart_ids)
  /** To which who is in no department yet belongs. */
  const company = people.root(me.customer_id)?.depart_id ?? 0
  const wanted = search.trim().toLowerCase()
  const called = personName(wanted)
  return [...people.colleagues(me.customer_id), ...former]
    .filter(
      (staff) =>
        (staff.entry_date <= last ||
          departures.formerStays(staff).some(({ from, until }) => from <= last && until > first)) &&
        (!employee_status || staff.staff_status === employee_status) &&
        (staff.real_name.toLowerCase().includes(called) ||
          staff.mobile.includes(wanted) ||
          (byPost && staff.post_name.toLowerCase().includes(wanted))) &&
        (code !== Scope.groups ||
          plans
            .groupsBetween(staff.staff_id, first, last)
            .some((one) => ids.includes(one.attendance_group_id))) &&
        (code !== Scope.people ||
          ids.includes(staff.staff_id) ||
          departments.has(staff.depart_id || company)),
    )
    .sort((one, other) => one.staff_id - other.staff_id)
}

/** Who each of them is, as every report says it, with the group in which he attended last, or will if he is to come. */
export function describePeople(
  { service, attendance }: House,
  me: Member,
  staff: readonly Staff[],
  date: string,
  since = date,
) {
  const plans = attendance.groups.plans(me)
  const soFar = [date, service.clock.today()].toSorted()[0]!
  const codes = new Map(
    service.db
      .prepare<[number, string], { staff_id: number; code: string }>(
        `SELECT staff_id, ifnull(data ->> 'code', '') AS code FROM employee_files
         WHERE customer_id = ? AND staff_id IN (SELECT value FROM json_each(?))`,
      )
      .all(me.customer_id, JSON.stringify(staff.map(({ staff_id }) => staff_id)))
      .map(({ staff_id, code }) => [staff_id, code]),
  )
  return staff.map(({ staff_id, real_name, mobile, staff_status, depart_name, post_name }) => {
    const group =
      plans.groupsBetween(staff_id, since, soFar)[0] ?? plans.groupsBetween(staff_id, since, date).at(-1)
    const attendance_group_name = group?.attendance_group_name ?? '未加入考勤组'
    return {
      staff_id,
      real_name,
      mobile,
      code: codes.get(staff_id) ?? '',
      employee_status_cn: choiceTitle('员工状态', staff_status),
      post_name,
      // Some lists know these by other names.
      depart_name,
      depart_cn: depart_name,
      attendance_group_name,
      attendance_group_cn: attendance_group_name,
    }
  })
}
type Described = ReturnType<typeof describePeople>[number]

/** Who it is, in the first columns of every workbook. */
export const personColumns: readonly SheetColumn<Described>[] = [
  { title: '姓名', value: (row) => row.real_name },
  { title: '手机号', value: (row) => row.mobile, width: 14 },
  { title: '工号', value: (row) => row.code },
  { title: '状态', value: (row) => row.employee_status_cn },
  { title: '部门', value: (row) => row.depart_name, width: 20 },
  { title: '岗位', value: (row) => row.post_name, width: 16 },
  { title: '考勤组', value: (row) => row.attendance_group_name, width: 16 },
]
