import type { Id } from '@bridge'
import { httpGet, httpPost } from '@/core/http.ts'
import type { ListData } from '@/kit/list/list.ts'
import type { Allowances, sentShift, Shift, ShiftRow } from './shift/shift.ts'

/** What attendance asks of the service. */

interface Paging {
  page: number
  page_size: number
}

export const fetchShiftList = (query: Paging & { shift_name: string; depart_id: Id }) =>
  httpGet<ListData<ShiftRow>>('/desktop/customer.customer_shift_setting/list', query)
/** Types of shifts and names of days, by their codes. */
export type ShiftChoices = Record<'shift_type' | 'work_shift', Record<string, string>>
export const fetchShiftAddForm = () => httpGet<ShiftChoices>('/desktop/customer.customer_shift_setting/add')
export const fetchShiftEditForm = (query: { shift_setting_id: Id }) =>
  httpGet<{ info: Shift & { relaxed_data: Allowances } }>(
    '/desktop/customer.customer_shift_setting/edit',
    query,
  )
export const addShift = (shift: ReturnType<typeof sentShift>) =>
  httpPost('/desktop/customer.customer_shift_setting/add', shift)
export const editShift = (shift: ReturnType<typeof sentShift>) =>
  httpPost('/desktop/customer.customer_shift_setting/edit', shift)
export const deleteShift = (body: { shift_setting_id: Id }) =>
  httpPost('/desktop/customer.customer_shift_setting/delete', body)
