import { personName } from '@/core/checks.ts'
import type { PlannedDepartment, PlannedStaff } from './api.ts'

/** A department with its own people, by its way from the top. */
export interface StaffGroup {
  depart_id: string
  path: string
  staff: (PlannedStaff & { staff_id: string })[]
}

/** Departments in which somebody works, parents before their children. */
export const departmentsIn = (
  departments: readonly PlannedDepartment[],
  above: readonly string[] = [],
): StaffGroup[] =>
  departments.flatMap(({ depart_id, depart_name, staff_list, children }) => {
    const path = [...above, depart_name]
    const staff = staff_list.map((one) => ({ ...one, staff_id: String(one.staff_id) }))
    const own = staff.length ? [{ depart_id: String(depart_id), path: path.join('>'), staff }] : []
    return [...own, ...departmentsIn(children, path)]
  })

/** A department that is meant shows everybody, another one only whom the text means. */
export function found(departments: readonly StaffGroup[], text: string): StaffGroup[] {
  const name = personName(text).toLowerCase()
  return departments
    .map((one) =>
      one.path.includes(text)
        ? one
        : { ...one, staff: one.staff.filter((who) => who.real_name.toLowerCase().includes(name)) },
    )
    .filter((one) => one.staff.length)
}
