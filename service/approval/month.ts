/*
 * Counts what somebody has asked for in a calendar month and puts together what he sees above his
 * own request. `countData` decides whether there is anything to show, takes the month from the day
 * the request was made, and has `monthCount` ask the database. Nothing is written on the way.
 */
import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { ApprovalStatus, ApprovalType } from './codes.ts'
import type { Approval } from './store.ts'

/** Requests that go by working hours; their applicants see what they asked for in the month. */
const BY_HOURS: readonly number[] = [
  ApprovalType.leave,
  ApprovalType.cardRepair,
  ApprovalType.goingOut,
  ApprovalType.businessTrip,
  ApprovalType.overtime,
]

/** What a person has asked for in a month; what was refused or taken back doesn't count. */
export function monthCount({ service, leaves }: House, me: Member, type: number, month: string) {
  // The bounds compare as text, so day 31 does for shorter months too: nothing of March sorts
  // before '2026-02-31 23:59:59'. What counts is when a request was made, not the days it is for.
  const rows = service.db
    .prepare<[number, number, string, string], { kind: number | null; times: number; hours: number }>(
      `SELECT content ->> 'type' AS kind, count(*) AS times, sum(hours) AS hours FROM approvals
       WHERE promoter = ? AND approval_type = ? AND template_id = 0 AND create_time BETWEEN ? AND ?
         AND approval_status IN (${ApprovalStatus.running}, ${ApprovalStatus.approved})
       GROUP BY kind ORDER BY kind`,
    )
    .all(me.staff_id, type, `${month}-01`, `${month}-31 23:59:59`)
  const kinds = type === ApprovalType.leave ? leaves.kinds(me.customer_id) : []
  const name = (id: number | null) => kinds.find((kind) => kind.vacation_setting_id === id)?.vacation_name
  return {
    times: rows.reduce((sum, row) => sum + row.times, 0),
    data: rows.flatMap(({ kind, hours }) => {
      // A row without a known name is dropped here but stays in `times`. For types other than
      // leave `kinds` is empty, so `data` is empty while the count stands.
      const vacation_name = name(kind)
      return vacation_name ? [{ vacation_name, hour: Math.round(hours * 100) / 100 }] : []
    }),
  }
}

/** What the applicant sees above his own request. */
export function countData(house: House, me: Member, approval: Approval) {
  const { leaves } = house
  const { approval_type, approval_name, create_time } = approval
  if (approval.staff_id !== me.staff_id || !BY_HOURS.includes(approval_type)) return undefined
  const month = create_time.slice(0, 7)
  const staff = house.people.staff(me.staff_id)!
  // The type is tested within the search, so anything but leave finds no kind and `left_info`
  // stays empty.
  const kind = leaves
    .offered(staff)
    .find((one) => approval_type === ApprovalType.leave && one.vacation_setting_id === approval.content.type)
  return {
    month,
    abnormal_num: leaves.anomalies(me.staff_id, month),
    apply_num_cn: `本月${approval_name}${monthCount(house, me, approval_type, month).times}次`,
    left_info: kind?.set_leave_balance ? `${kind.vacation_name}余额${kind.surplus}${kind.surplus_cn}` : '',
  }
}
