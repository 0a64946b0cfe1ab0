import { Refusal } from '../frame.ts'
import type { House } from '../house.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import type { Approvals, Viewer } from './approvals.ts'
import { Origin, PlaceStatus, StepStatus } from './codes.ts'
import { isOpen } from './flow.ts'
import type { Approval, StoredPlace, StoredStep } from './store.ts'
import { NOBODY } from './telling.ts'
import { canDecide, decidersAbout, decidersInto } from './ways.ts'

/** A request that somebody has still to decide on, and his places in it. */
interface OpenTo {
  approval: Approval
  steps: StoredStep[]
  there: StoredPlace[]
}

/** Who decides in place of those who leave or move. */
export class Succession {
  readonly #house: Omit<House, 'approvals'>
  readonly #approvals: Approvals

  constructor(house: Omit<House, 'approvals'>, approvals: Approvals) {
    this.#house = house
    this.#approvals = approvals
  }

  /** What somebody has still to decide on, now or when its flow comes to him. */
  #openTo = ({ staff_id }: Viewer): OpenTo[] =>
    this.#approvals.store.running(staff_id).flatMap((id) => {
      const approval = this.#approvals.store.get(id)!
      const steps = this.#approvals.store.steps(approval.flow_id)
      const there = steps
        .filter(({ status }) => status === StepStatus.waiting || status === StepStatus.running)
        .flatMap(({ people }) => people.filter((one) => one.staff_id === staff_id && isOpen(one)))
      return there.length ? [{ approval, steps, there }] : []
    })
  titlesFor = (viewer: Viewer) => this.#openTo(viewer).map(({ approval }) => approval.approval_title)

  /**
   * Who decides in place of somebody who has left or moved: his heir, unless he has asked for it or it is about him;
   * else who leads the one whom it is about now, or the department `into` which somebody is to come, and at last the
   * owner.
   */
  #standIn(
    { promoter, staff_id }: Approval,
    leaver: Staff,
    { heir, into = 0 }: { heir?: Staff; into?: number },
  ) {
    const { people } = this.#house
    const parties = { promoter, staff_id }
    if (heir && canDecide(people, heir, parties)) return heir
    const others = into
      ? decidersInto(people, people.department(into)!, parties)
      : decidersAbout(people, people.staff(staff_id)!, parties)
    return others.find((one) => one.staff_id !== leaver.staff_id)
  }
  /** The one of these departments that is to take somebody in from elsewhere, if the request asks for that. */
  #takesIn({ approval_type, content, staff_id }: Approval, departments: ReadonlySet<number>) {
    const into = this.#approvals.request(approval_type)?.into?.(content) ?? 0
    const isThere = departments.has(this.#house.people.staff(staff_id)!.depart_id)
    return !isThere && departments.has(into) ? into : 0
  }

  /** Who has once decided on it, or who does so now that he has left or cancelled his account. */
  present(approval: Approval, staff_id: number): number {
    const staff = this.#house.people.staff(staff_id)!
    if (staff.staff_status !== LEFT && !this.#house.people.hasCancelled(staff.staff_account_id))
      return staff_id
    const heir = this.#house.departures.heirOf('approval', staff)
    return this.#standIn(approval, staff, { heir })?.staff_id ?? 0
  }

  /** What somebody who leaves had to decide on is for others now. Says which of them got a place that they hadn't had. */
  handOn(leaver: Staff, heir?: Staff, why = '离职') {
    const { people } = this.#house
    const led = people.departments(leaver.customer_id).filter((one) => one.head_staff_id === leaver.staff_id)
    const within = people.departmentsWithin(
      leaver.customer_id,
      led.map((one) => one.depart_id),
    )
    return this.#openTo(leaver).flatMap((open) => {
      const next = this.#standIn(open.approval, leaver, { heir, into: this.#takesIn(open.approval, within) })
      // Only the owner's own requests pass without anybody.
      if (!next && people.staff(open.approval.promoter)!.role !== 'owner') return []
      const isNew = this.#replace(leaver, open, next, next ? `${why}交接给${next.real_name}` : `已${why}`)
      return isNew ? { staff_approval_id: open.approval.staff_approval_id, by: next!.staff_id } : []
    })
  }

  /** He hasn't left after all: he decides on what is still open. */
  handBack = (staff: Staff, passed: { staff_approval_id: number; by: number }[]) => {
    for (const { staff_approval_id, by } of passed) {
      const heir = this.#house.people.staff(by)!
      const open = this.#openTo(heir).find((one) => one.approval.staff_approval_id === staff_approval_id)
      if (open) this.#replace(heir, open, staff, `撤销离职，交还给${staff.real_name}`)
    }
  }

  /** What he had to decide on as the leader of those who stay where he was, or come there, is for their next leader. */
  handOnOfMoved(mover: Staff, from_depart_id: number) {
    const { people } = this.#house
    const left = people.departmentsWithin(mover.customer_id, [from_depart_id])
    const isLed = (leaders: Staff[]) => leaders.some((leader) => leader.staff_id === mover.staff_id)
    for (const open of this.#openTo(mover)) {
      const { staff_id } = open.approval
      const led = open.there.filter((place) => place.approved_by === Origin.leader)
      const into = this.#takesIn(open.approval, left)
      const isLeft = into
        ? !isLed(people.headsFrom(into))
        : left.has(people.staff(staff_id)!.depart_id) && !isLed(people.leadersOf(staff_id))
      const next = led.length && isLeft ? this.#standIn(open.approval, mover, { into }) : undefined
      if (next) this.#replace(mover, { ...open, there: led }, next, `调岗交接给${next.real_name}`)
    }
  }

  /** Another decides in these places, and has one if so. Who has a part in it anyway gets no second one. */
  #replace(before: Staff, { approval, steps, there }: OpenTo, next: Staff | undefined, why: string) {
    const takesPart = steps.some(({ people }) =>
      people.some(
        (one) => one.staff_id === next?.staff_id && (isOpen(one) || one.status === PlaceStatus.agreed),
      ),
    )
    for (const place of there)
      Object.assign(place, { status: PlaceStatus.transferred, approval_opinion: why })
    this.#approvals.store.saveSteps(steps)
    if (next && !takesPart) this.#approvals.store.addPlaceBeside(there[0]!, next.staff_id)
    const goOn = () =>
      this.#approvals.goOn(approval.staff_approval_id, {
        ...{ what: next ? 'transferred' : 'agreed', by: before.staff_id },
        heir: takesPart ? undefined : next?.staff_id,
      })
    try {
      this.#house.service.db.transaction(goOn)()
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      // Nobody else has to agree, but what was asked for can't be done any more. That keeps nobody from going.
      this.#approvals.stopAsking(NOBODY, approval, error.msg)
    }
    return next !== undefined && !takesPart
  }

  /** The same for those who had left before anybody took over from them. */
  handOnOfFormer() {
    const { people, departures } = this.#house
    for (const staff_id of this.#approvals.store.formerDeciders()) {
      const leaver = people.staff(staff_id)!
      this.handOn(leaver, departures.heirOf('approval', leaver))
    }
  }
}
