import type { House } from '../house.ts'
import { attachments } from './attachments.ts'
import { deciding } from './deciding.ts'
import { designedForms } from './designed.ts'
import { drafts } from './drafts.ts'
import { forms } from './forms.ts'
import { countWaiting, approvalLists } from './lists.ts'
import { allRequests } from './requests/index.ts'
import { seedApprovals } from './seed.ts'
import { approvalStatistics } from './statistics.ts'
import { templates } from './templates.ts'
import { weeklyStatistics } from './weekly.ts'

/** Once all kinds of requests are known, with what they change. */
export const decisionsOfFormer = ({ service, approvals }: House) =>
  service.steps('decisions of former employees', [() => approvals.handOnOfFormer()])

/** Requests of the company's people, and those who decide on them. */
export function approval(house: House) {
  const { approvals, people, absences, departures } = house
  people.away = absences.now
  departures.duty('approval', {
    held: approvals.titlesFor,
    pass: (from, to) => approvals.handOn(from, to),
    lapse: (from) => approvals.handOn(from),
    back: approvals.handBack,
  })
  departures.ends((staff, day) => approvals.dropFrom(staff, day))
  people.returns((staff) => {
    approvals.endChanges(staff)
    const gone = departures.formerStays(staff).map(({ until }) => until)
    if (gone.length) approvals.voidAbsences(staff, gone.toSorted().at(-1)!)
  })
  people.moves((staff, from_depart_id) => from_depart_id && approvals.handOnOfMoved(staff, from_depart_id))
  for (const request of allRequests(house)) approvals.register(request)
  house.badges.add('approval_num', ({ staff_id }) => countWaiting(house.service, staff_id))
  forms(house, approvals)
  drafts(house, approvals)
  templates(house, approvals)
  attachments(house, approvals)
  deciding(house, approvals)
  approvalLists(house, approvals)
  approvalStatistics(house)
  weeklyStatistics(house)
  designedForms(house, approvals)
  seedApprovals(house, approvals)
}
