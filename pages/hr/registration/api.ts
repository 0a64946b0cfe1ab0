import type { Id } from '@bridge'
import { httpGet, httpPost } from '@/core/http.ts'
import type { HrLists } from '@/core/api/records.ts'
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

/** `method` names what is changed. */
export const modifyStaffEmployee = (body: object) => httpPost(`${base}/modify`, body)

export const fetchEntryOptions = () => httpGet<HrLists>(`${base}/add`)
