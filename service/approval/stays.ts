import { Refusal } from '../frame.ts'
import type { House } from '../house.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import { ApprovalStatus, ApprovalType } from './codes.ts'
import type { Approval } from './store.ts'
import { NOBODY } from './telling.ts'

/** What was granted for days on which he works here. */
const ON_DAYS: ApprovalType[] = [
  ApprovalType.leave,
  ApprovalType.goingOut,
  ApprovalType.businessTrip,
  ApprovalType.overtime,
]
/** What is to become of somebody as long as he works here. */
const CHANGES: ApprovalType[] = [
  ApprovalType.regularisation,
  ApprovalType.jobChange,
  ApprovalType.salarySetting,
  ApprovalType.salaryChange,
]

/** What becomes of the requests of those who leave, don't leave after all, or come back. */
export function followStays({ service, approvals, people, departures }: House) {
  const { store } = approvals
  const fromOf = ({ approval_type, content }: Pick<Approval, 'approval_type' | 'content'>) =>
    approvals.request(approval_type)?.from?.(content) ?? ''
  const grantedFrom = ({ staff_id }: Staff, day: string) =>
    store
      .standing([staff_id], ON_DAYS, day, '9999')
      .filter((one) => one.approval_status === ApprovalStatus.approved && fromOf(one) >= day)

  /** He is gone from that day on: nothing comes of what was granted for later days, unless that turns out to be wrong. */
  function lapse(staff: Staff, day: string) {
    for (const { staff_approval_id: id } of grantedFrom(staff, day)) {
      approvals.takeBack(NOBODY, id, `${staff.real_name}已离职`)
      store.change(id, { lapsed: 1 })
    }
  }
  /** Nor does anybody decide on it any more, but on what he is owed. */
  function end(staff: Staff, day: string) {
    for (const one of store.runningAbout(staff.staff_id))
      if (fromOf(one) >= day) {
        approvals.takeBack(NOBODY, one.staff_approval_id, `${staff.real_name}已离职`)
        store.change(one.staff_approval_id, { lapsed: 2 })
      }
    lapse(staff, day)
  }
  departures.ends(end)

  const lastDayOf = (staff: Staff) => (staff.staff_status === LEFT ? departures.dayOf(staff) : '9999')
  /** Those decide on it again whose turn it was, or who does in their place by now. */
  function askAgain(id: number) {
    store.change(id, { lapsed: 0 })
    try {
      service.db.transaction(() => approvals.askAgain(id))()
      approvals.succession.settle(id)
    } catch (error) {
      // He can't ask for it any more. That keeps nobody from staying.
      if (!(error instanceof Refusal)) throw error
    }
  }
  departures.undone((staff) => {
    const day = lastDayOf(staff)
    for (const one of store.lapsed(staff.staff_id)) {
      if (fromOf(one) >= day) continue
      approvals.grantAgain(one.staff_approval_id)
      store.change(one.staff_approval_id, { lapsed: 0 })
    }
    for (const one of store.unaskedAbout(staff.staff_id)) {
      const { informed = [] } = one.details as { informed?: number[] }
      const isThere = (id: number) => fromOf(one) < lastDayOf(people.staff(id)!)
      if ([one.staff_id, ...informed].every(isThere)) askAgain(one.staff_approval_id)
    }
    end(staff, day)
  })

  people.returns((staff, _, { until }) => {
    const why = `${staff.real_name}已重新入职`
    for (const one of store.runningAbout(staff.staff_id))
      if (CHANGES.includes(one.approval_type)) approvals.stopAsking(NOBODY, one, why)
    // Who left before requests ended with that may still have some.
    if (until) approvals.quietly(() => lapse(staff, until))
    for (const { staff_approval_id } of [
      ...store.lapsed(staff.staff_id),
      ...store.unaskedAbout(staff.staff_id),
    ])
      store.change(staff_approval_id, { lapsed: 0 })
    store.leavePassedOn(staff.staff_id)
  })
}
