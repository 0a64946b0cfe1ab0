/*
 * Gathers all that the group editor needs into one reply. The four lists are fetched side by side,
 * and the first refusal among them is returned as it is. A new group is then built from the lists
 * alone, while a stored one is fetched next, since its departments decide which rows to ask for.
 */
import type { Id } from '@bridge'
import type { ServiceReply } from '@/core/http.ts'
import { mapReply } from '@/kit/form/record.ts'
import { fetchCardReplacementRuleList, fetchOvertimeRuleList } from '../api.ts'
import {
  fetchAttendanceGroupEditForm,
  fetchOrganizationList,
  fetchShiftSettingList,
  fetchStaffNotAttendList,
} from './api.ts'
import { type AttendanceGroup, type Lists, newGroup, readGroup } from './group.ts'

interface Editable {
  group: AttendanceGroup
  lists: Lists
}

/** A group to edit, or a new one, with all that it chooses from. Either everything is there, or nothing. */
export async function loadGroup(attendance_group_id: Id): Promise<ServiceReply<Editable>> {
  const [overtime, cards, shifts, organization] = await Promise.all([
    fetchOvertimeRuleList(),
    fetchCardReplacementRuleList(),
    fetchShiftSettingList(),
    fetchOrganizationList(),
  ])
  const refused = [overtime, cards, shifts, organization].find(({ code }) => code !== 200)
  if (refused) return refused as ServiceReply<never>
  const lists: Lists = {
    overtime: overtime.data.data,
    cards: cards.data.data,
    shifts: shifts.data.data,
    organization: organization.data.depart_list,
  }
  if (!attendance_group_id) {
    // The rules with which it begins may be edited on the way.
    const [one, other] = [overtime.sources, cards.sources]
    // Sources are given only when both rule lists have them, with the smaller of the two at
    // values: 5 and 3 give 3.
    const sources = one && other && { at: Math.min(one.at, other.at), of: [...one.of, ...other.of] }
    return { code: 200, msg: '', data: { group: newGroup(lists), lists }, sources }
  }

  const stored = await fetchAttendanceGroupEditForm({ attendance_group_id })
  if (stored.code !== 200) return stored as ServiceReply<never>
  const join_attendance_depart = stored.data.join_depart.join()
  // A group without departments has no rows, so an empty successful reply takes the place of the
  // request.
  const rows = join_attendance_depart
    ? await fetchStaffNotAttendList({ attendance_group_id, join_attendance_depart })
    : { code: 200, msg: '', data: [] }
  return mapReply({ ...rows, sources: stored.sources }, (rows) => ({
    group: readGroup(stored.data, rows, lists),
    lists,
  }))
}
