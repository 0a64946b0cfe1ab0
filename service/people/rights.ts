/**
 * What a person may be allowed to do, by module. The client hides a module whose entry is closed and
 * the pages whose key is 0; the service asks `people.may` before it does anything.
 */
export const MODULES = {
  hr_open: [
    'staff_roster',
    'entry_employee',
    'become_employee',
    'transfer_employee',
    'resign_employee',
    'employee_care',
    'contract_manage',
  ],
  attendance_open: [
    'attendance_manage',
    'holiday_balance',
    'attendance_group',
    'attendance_schedule',
    'attendance_statistics',
    'abnormal_processing',
  ],
  company_open: ['company_manage', 'notice_manage', 'approval_manage', 'journal_manage'],
} as const

type Module = keyof typeof MODULES
/** A module stands for any right in it. */
export type Right = Module | (typeof MODULES)[Module][number]

export type CompanyRole = 'owner' | 'admin' | 'personnel' | 'staff'

/** What a role brings along; heading a department needs no right, `headOf` and `leadersOf` tell. */
export const MODULES_OF: Record<CompanyRole, readonly Module[]> = {
  owner: ['hr_open', 'attendance_open', 'company_open'],
  admin: ['hr_open', 'attendance_open', 'company_open'],
  personnel: ['hr_open', 'attendance_open'],
  staff: [],
}

export function roleMay(role: CompanyRole, right: Right): boolean {
  return MODULES_OF[role].some(
    (module) => module === right || (MODULES[module] as readonly string[]).includes(right),
  )
}

/** Of two roles the one that may do more. */
export const widerRole = (one: CompanyRole, other: CompanyRole): CompanyRole =>
  MODULES_OF[one].length > MODULES_OF[other].length ? one : other
