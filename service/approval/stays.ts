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
export function followStays({ approvals, people, departures }: House) {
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
  departures.ends((staff, day) => {
    // Nobody decides on it any more, but on what he is owed.
    for (const one of store.runningAbout(staff.staff_id))
      if (fromOf(one) >= day) approvals.takeBack(NOBODY, one.staff_approval_id, `${staff.real_name}已离职`)
    lapse(staff, day)
  })
  departures.undone((staff) => {
    const day = staff.staff_status === LEFT ? departures.dayOf(staff) : '9999'
    for (const one of store.lapsed(staff.staff_id)) {
      if (fromOf(one) >= day) continue
      approvals.grantAgain(one.staff_approval_id)
      store.change(one.staff_approval_id, { lapsed: 0 })
    }
    lapse(staff, day)
  })

  people.returns((staff, _, { until }) => {
    const why = `${staff.real_name}已重新入职`
    for (const one of store.runningAbout(staff.staff_id))
      if (CHANGES.includes(one.approval_type)) approvals.stopAsking(NOBODY, one, why)
    // Who left before requests ended with that may still have some.
    if (until) approvals.quietly(() => lapse(staff, until))
    for (const { staff_approval_id } of store.lapsed(staff.staff_id))
      store.change(staff_approval_id, { lapsed: 0 })
  })
}
