import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { DepartmentEntry, HrLists } from '@/core/api/records.ts'
import type { Configuration } from './configuration.ts'
import type { PosterRules } from './poster.ts'
import type { Registration } from './record.ts'

const base = '/desktop/hr.StaffEmployee'

/** Somebody who is still to come is known by the number of a candidate, an employee by his own. */
export interface Whose {
  type: string
  staff_employee_id: Id
}
export const fetchRegistration = ({ type, staff_employee_id }: Whose) =>
  type === 'recent'
    ? httpGet<Registration>('/desktop/hr.Staff/staffRelationInformation', { staff_id: staff_employee_id })
    : httpGet<Registration>(`${base}/info`, { staff_employee_id })

/** The same for a form on paper. */
export const queryRegistration = ({ type, staff_employee_id }: Whose) =>
  type === 'recent'
    ? fetchRegistration({ type, staff_employee_id })
    : httpPost<Registration>(`${base}/info`, { staff_employee_id })

/** `method` names what is changed. */
export const modifyStaffEmployee = (body: object) => httpPost(`${base}/modify`, body)
/** The same for a part that is a list, to which it adds. */
export const addToStaffEmployee = (body: object) => httpCreate(`${base}/modify`, body)

export const fetchEntryOptions = () => httpGet<HrLists>(`${base}/add`)

export const fetchEmployeeDepartmentList = () =>
  httpGet<{ department_list: DepartmentEntry[] }>(`${base}/getDepartmentList`)
/** Where those register who scan the poster of a department. */
export const fetchEmployeeQrcodeUrl = (query: { qr_depart_id: Id }) =>
  httpGet<{ url: string; rules: PosterRules; depart_name: string }>(`${base}/getQrcodeUrl`, query)

const configuration = '/desktop/hr.StaffEmployeeConfig/edit'
export const fetchStaffEmployeeConfigEditForm = () => httpGet<Configuration>(configuration)
export const editStaffEmployeeConfig = (body: Record<string, string>) => httpPost(configuration, body)
