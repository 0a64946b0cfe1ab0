import type { Id } from '@bridge'
import { httpGet, httpPost } from '@/core/http.ts'
import type { PageQuery } from '@/kit/list/list.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { ShiftCycle, ShiftGroupPlan } from '../groups/time/plans.ts'
import type { RosterDay, RosterRow, RosterShift } from './month.ts'

/** What the pages of rosters ask of the service. */

const rosters = '/desktop/customer.CustomerShiftRecord'
interface Group {
  attendance_group_id: Id
}

/** Somebody whose months can be filled by themselves. */
export interface PlannedStaff {
  staff_id: Id
  real_name: string
  avatar?: string
  /** The cycle that already does so. */
  cycle_name: string
}
export interface PlannedDepartment {
  depart_id: Id
  depart_name: string
  staff_list: PlannedStaff[]
  children: PlannedDepartment[]
}
/** How many people work a shift, or rest, on each day. */
export interface HeadCount extends Partial<RosterShift> {
  shift_setting_id: Id
  shift_name: string
  shift_type_by_day: number
  shift_statistics: number[]
}
export interface RosterPage {
  header: RosterDay[]
  shift_list: { data: RosterRow[]; total: number }
  info: {
    attendance_group_name: string
    attendance_describe: RosterShift[]
    attendance_value: ShiftGroupPlan
  }
  shift_statistics: HeadCount[]
  staff_list_by_department: PlannedDepartment[]
  rank_auto_list: ShiftCycle[]
  customer_staff_infos: { staff_id: Id; real_name: string }[]
}
export type RosterQuery = Group & { real_name: string; month: string }

export const fetchShiftRecordEditForm = (query: RosterQuery & PageQuery) =>
  httpGet<RosterPage>(`${rosters}/edit`, query)
/** `shift_list` is the JSON text of whole days. */
export const editShiftRecord = (roster: Group & { shift_list: string }) => httpPost(`${rosters}/edit`, roster)
/** `attendance_value` is the JSON text of the group's whole plan. */
export const modifyUnShiftsStatus = (group: Group & { attendance_value: string }) =>
  httpPost(`${rosters}/modifyUnShiftsStatus`, group)
export const batchSetStaffCycleAutoShift = (
  body: Group & { staff_ids: string[]; shift_cycle_id: string; start_date: string; call_number: string },
) => httpPost(`${rosters}/batchSetStaffCycleAutoShift`, body)
export const delStaffCycleAutoShift = (body: Group & { staff_id: Id; shift_cycle_id: Id }) =>
  httpPost('/desktop/customer.customerShiftRecord/delStaffCycleAutoShift', body)

export const exportCustomerShiftRecord = (query: Group & { month: string }) =>
  httpGet<MadeFile>('/desktop/excel.Excel/exportCustomerShiftRecord', query)
export const importCustomerShiftRecord = (form: FormData) =>
  httpPost('/desktop/excel.Excel/importCustomerShiftRecord', form)
