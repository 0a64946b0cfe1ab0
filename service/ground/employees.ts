/*
 * Turns the filters of an employee list into SQL conditions with their bound values, and turns the
 * employees found into rows for the screen. `employeesLike` leaves out each filter that is empty,
 * and its caller puts the remaining conditions into a query that names the tables `s` and `a`.
 * `employeeRow` works on a `Staff` object alone and looks up the titles of its codes.
 */
import type { InferOutput, ObjectSchema } from 'valibot'
import { ids, orDate, orNum, orText } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { choiceTitle } from './dictionaries.ts'
import { personName } from './person-name.ts'
import { writtenMobile } from './written.ts'

/** How lists of employees, and of records about them, are narrowed; what is empty doesn't count. */
export const employeeQuery = {
  /** Name or mobile number. */
  search_value: orText(),
  depart_id: ids,
  post_id: orNum(),
  employee_type: orNum(),
  employee_status: ids,
  entry_start_time: orDate,
  entry_end_time: orDate,
}
/**
 * Callers may leave out any field, which then narrows nothing, just like an empty one.
 */
export type EmployeeQuery = Partial<InferOutput<ObjectSchema<typeof employeeQuery, undefined>>>

/** Departments with all below them. Who is in none belongs to the company itself, the uppermost. */
const WITHIN = `WITH RECURSIVE below (id) AS (
  SELECT value FROM json_each(@like_depart) UNION SELECT depart_id FROM departments JOIN below ON parent_id = id)
  SELECT id FROM below UNION ALL SELECT parent_id FROM departments JOIN below ON depart_id = id WHERE parent_id = 0`

/** The conditions as SQL on `staff s` and `accounts a`, with their values. */
export function employeesLike(query: EmployeeQuery) {
  const search = query.search_value ?? ''
  // Only a complete number, 1 and ten more digits, is searched for in this form. Part of a number
  // goes through `personName` instead and is still looked for in both mobile columns.
  const number = writtenMobile(search)
  // A list travels as one JSON text that `json_each` unfolds in SQL. No choice gives '' rather
  // than '[]', which would count as a filter and match nobody.
  const any = (chosen: number[] = []) => (chosen.length ? JSON.stringify(chosen) : '')
  // Each name must equal the @ parameter in its SQL. If a chosen department has parent_id 0,
  // `WITHIN` also yields 0, so staff with depart_id 0 are found too. Both entry dates are
  // inclusive.
  const conditions: [name: string, value: unknown, sql: string][] = [
    [
      'like_search',
      /^1\d{10}$/.test(number) ? number : personName(search),
      '(instr(lower(a.real_name), lower(@like_search)) OR instr(a.mobile, @like_search) OR instr(s.company_mobile, @like_search))',
    ],
    ['like_depart', any(query.depart_id), `s.depart_id IN (${WITHIN})`],
    ['like_post', query.post_id, 's.post_id = @like_post'],
    ['like_type', query.employee_type, 's.staff_type = @like_type'],
    [
      'like_status',
      any(query.employee_status),
      's.staff_status IN (SELECT value FROM json_each(@like_status))',
    ],
    ['like_from', query.entry_start_time, 's.entry_date >= @like_from'],
    ['like_to', query.entry_end_time, 's.entry_date <= @like_to'],
  ]
  const asked = conditions.filter(([, value]) => value)
  // `fromEntries` takes just the first two items of each triple, so `values` holds exactly the
  // parameters that `where` uses.
  return {
    where: asked.map(([, , sql]) => sql),
    values: Object.fromEntries(asked) as Record<string, unknown>,
  }
}

/** An employee under the names by which lists know him. */
export const employeeRow = (staff: Staff) => {
  const { staff_id, real_name, avatar, mobile, depart_id, depart_name, post_id, post_name } = staff
  const type = choiceTitle('员工类型', staff.staff_type)
  const status = choiceTitle('员工状态', staff.staff_status)
  // Fields are picked one by one, so whatever else `Staff` holds stays out of lists. Codes go out
  // as number and title, such as 43 with '全职'; an unknown code has the title ''.
  return {
    staff_id,
    real_name,
    avatar,
    mobile,
    entry_time: staff.entry_date,
    depart_id,
    depart_name,
    department: { depart_id, depart_name },
    post_id,
    post_name,
    post: { post_id, post_name },
    employee_type: staff.staff_type,
    employee_type_cn: type,
    employeeType: { dictionary_id: staff.staff_type, title: type },
    employee_status: staff.staff_status,
    employee_status_cn: status,
    employeeStatus: { dictionary_id: staff.staff_status, title: status },
  }
}
export type EmployeeRow = ReturnType<typeof employeeRow>
