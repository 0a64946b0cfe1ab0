/*
 * Gives the pages of attendance groups their typed calls: the groups themselves, the people and
 * departments in them, and the shifts and clock-in places they draw on. Most functions only bind a
 * path to its types and return the service's reply. fetchWhereabouts does more: it splits a long
 * list of people into several requests and joins the answers into one reply, so callers treat it
 * like a single call.
 */
import type { Id } from '@bridge'
import type { DepartmentEntry } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost, type ServiceReply } from '@/core/http.ts'
import type { ListData, PageQuery } from '@/kit/list/list.ts'
import type { AttendanceGroupEditForm, ClockPlace, Lists, ScopeDepartmentRow, SentGroup } from './group.ts'
import type { PlanShift } from './time/plans.ts'

/** What the pages of attendance groups ask of the service. */

const groups = '/desktop/customer.CustomerAttendanceGroup'

export interface AttendanceGroupRow {
  attendance_group_id: Id
  attendance_group_name: string
  depart_id: Id
  customer_attendance_group_personnel_count: number
  attendance_type: number
  attendance_type_cn: string
  shift_line: number
  shift_line_work_type: number
  attendance_time: string[]
}
export interface GroupPage {
  data: AttendanceGroupRow[]
  total: number
  /**
   * Departments come with the page of groups, beside the rows and not inside them.
   */
  depart: DepartmentEntry[]
}
export const fetchAttendanceGroupList = (
  query: Partial<PageQuery> & {
    attendance_group_name?: string
    power_menu?: string
    only_shift?: number
    type?: number
  },
) => httpGet<GroupPage>(`${groups}/list`, query)
export const fetchAttendanceGroupEditForm = (query: { attendance_group_id: Id }) =>
  httpGet<AttendanceGroupEditForm>(`${groups}/edit`, query)
/**
 * A new group always sends an empty effect_type; an edit must send a number along with the group's
 * id.
 */
export const addAttendanceGroup = (group: SentGroup & { effect_type: '' }) =>
  httpCreate(`${groups}/add`, group)
export const editAttendanceGroup = (group: SentGroup & { attendance_group_id: Id; effect_type: number }) =>
  httpPost(`${groups}/edit`, group)
export const deleteAttendanceGroup = (body: { attendance_group_id: Id }) => httpPost(`${groups}/delete`, body)

/** Who is planned by some cycles of a group, and until when he still is once it has them no more. */
export const fetchCycleStaffList = (query: { attendance_group_id: Id; shift_cycle_id: string }) =>
  httpGet<{ until: string; staff: { real_name: string }[] }>(`${groups}/cycleStaffList`, query)

/** What departments bring into a group; a new one has no id yet. */
export const fetchStaffNotAttendList = (query: { attendance_group_id: Id; join_attendance_depart: string }) =>
  httpGet<ScopeDepartmentRow[]>(`${groups}/staffNotAttendList`, query)
/** Somebody with the group in which he attends, if he is in one. */
export interface OtherGroupMember {
  staff_id: Id
  real_name: string
  attendance_group_name: string
}
/**
 * Kept inside this module, since its query must stay short; fetchWhereabouts is the way to it.
 */
const fetchStaffNotAttendDetails = (query: { staff_id: string }) =>
  httpGet<{ list: OtherGroupMember[] }>(`${groups}/staffNotAttendDetails`, query)
/** An address holds the numbers of so many people. */
const AT_ONCE = 500
/** Where these people attend. */
export async function fetchWhereabouts(people: readonly Id[]): Promise<ServiceReply<OtherGroupMember[]>> {
  const list: OtherGroupMember[] = []
  // One request after another: 1200 people go as 500, 500 and 200, and the answers are joined in
  // that order. With nobody to ask about, no request is made and the reply is a success with an
  // empty list.
  for (let at = 0; at < people.length; at += AT_ONCE) {
    // The data is split off so that a failed reply can be passed on with its own code and message,
    // but with a list in place of the object.
    const { data, ...reply } = await fetchStaffNotAttendDetails({
      staff_id: people.slice(at, at + AT_ONCE).join(),
    })
    // One failure ends the loop and drops what was gathered, because part of the list would look
    // like the whole answer.
    if (reply.code !== 200) return { ...reply, data: [] }
    list.push(...data.list)
  }
  // Made by hand, as no single reply stands for all the requests.
  return { code: 200, msg: '', data: list }
}
/**
 * People come in the same shape as from fetchWhereabouts, with the departments in a list of their
 * own.
 */
export const fetchOtherAttendanceGroups = (query: {
  attendance_group_id: Id
  depart_id: string
  staff_id: string
}) =>
  httpGet<{ depart_list: DepartmentEntry[]; staff_list: OtherGroupMember[] }>(
    `${groups}/otherAttendanceGroups`,
    query,
  )

/**
 * Asks for one large page instead of paging, so 2100 is the most shifts it requests.
 */
export const fetchShiftSettingList = () =>
  httpGet<{ data: PlanShift[] }>('/desktop/customer.CustomerShiftSetting/list', {
    page: 1,
    page_size: 2100,
    type: 1,
  })
export const fetchOrganizationList = () =>
  httpGet<{ depart_list: Lists['organization'] }>('/desktop/hr.Staff/dropDown', {
    method: 9,
    type: 2,
    is_all: 1,
  })

const places = '/desktop/customer.CustomerClockInModeSetting'
/**
 * The name is part of the type even when nothing is searched for, so a text must still be passed.
 */
export const fetchClockInModeSettingList = (query: {
  clock_in_name: string
  page: number
  page_size: number
}) => httpGet<ListData<ClockPlace>>(`${places}/list`, query)
export const addClockInModeSetting = (place: object) => httpCreate(`${places}/add`, place)
