import type { House } from '../house.ts'
import { LEFT } from '../people/directory.ts'
import { attachments } from './attachments.ts'
import { deciding } from './deciding.ts'
import { designedForms } from './designed.ts'
import { drafts } from './drafts.ts'
import { forms } from './forms.ts'
import { countWaiting, approvalLists } from './lists.ts'
import { allRequests } from './requests/index.ts'
import { seedApprovals } from './seed.ts'
import { followStays } from './stays.ts'
import { approvalStatistics } from './statistics.ts'
import { templates } from './templates.ts'
import { weeklyStatistics } from './weekly.ts'

/** Once all kinds of requests are known, with what they change, and who takes over from whom. */
export function decisionsLeftBehind({ service, people, departures, approvals }: House) {
  const { store, succession } = approvals
  service.steps('decisions of former employees', [() => succession.handOnOfFormer()])
  service.steps('heads moved away', [
    () => {
      for (const [head, depart_id] of departures.headsMovedAway()) {
        people.setHead(depart_id, 0)
        succession.handOnOfMoved(head, depart_id)
      }
    },
  ])
  // They waited for who had led them before.
  service.steps('requests of those who have moved', [() => store.allRunning().forEach(succession.settle)])
}

/** Requests of the company's people, and those who decide on them. */
export function approval(house: House) {
  const { approvals, people, whereabouts, departures } = house
  const { succession } = approvals
  people.away = whereabouts.now
  departures.duty('approval', {
    held: succession.titlesFor,
    pass: (from, to) => succession.handOn(from, to),
    lapse: (from) => succession.handOn(from),
    // Who hasn't left after all has it back once he leads again whom he led.
    back: () => undefined,
  })
  departures.undone((staff) => staff.staff_status !== LEFT && succession.handBack(staff, '撤销离职'))
  people.cancels((uid) => {
    for (const { customer_id } of people.companiesOf(uid))
      succession.handOn(people.staffOf(uid, customer_id)!, undefined, '注销')
  })
  followStays(house)
  people.moves((staff, from_depart_id) => {
    if (!from_depart_id) return
    succession.handOnOfMoved(staff, from_depart_id)
    succession.followMoved(staff, from_depart_id)
    succession.handBack(staff, '调回')
  })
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
