import { Leaves } from '../attendance/leaves.ts'
import type { House } from '../house.ts'
import { Approvals } from './approvals.ts'
import { attachments } from './attachments.ts'
import { deciding } from './deciding.ts'
import { drafts } from './drafts.ts'
import { forms } from './forms.ts'
import { leaveRequest } from './leave.ts'
import { countWaiting, lists } from './lists.ts'
import { sending } from './sending.ts'

/** Requests of the company's people, and those who decide on them. */
export function approval(house: House) {
  const approvals = new Approvals(house)
  const leaves = new Leaves(house.service, house.people)
  forms(house, approvals, leaves)
  drafts(house, approvals.kinds)
  sending(house, approvals, [leaveRequest(leaves)])
  attachments(house, approvals)
  deciding(house, approvals)
  lists(house, approvals)
  house.badges.add('approval_num', ({ staff_id }) => countWaiting(house.service, staff_id))
}
