import { Refusal } from '../frame.ts'
import type { House } from '../house.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import type { Approvals, Viewer } from './approvals.ts'
import { ApprovalType, Origin, PlaceStatus, StepStatus } from './codes.ts'
import { isOpen } from './flow.ts'
import type { Approval, StoredPlace, StoredStep } from './store.ts'
import { NOBODY } from './telling.ts'
import { canDecide, decidersAbout, decidersInto } from './ways.ts'

/** A request that somebody has still to decide on, and his places in it. */
interface OpenTo {
  approval: Approval
  there: StoredPlace[]
}

/** Who asks for somebody else to come: whoever leads the department decides. */
const NEWCOMERS: ApprovalType[] = [ApprovalType.onboarding, ApprovalType.staffing]

/**
 * Of each place in which nobody has decided yet, who had it one after another without wanting that: the last one decides,
 * or nobody, where he has a part in it anyway.
 */
function openLines(steps: StoredStep[]): StoredPlace[][] {
  const hasDecided = ({ status }: StoredPlace) =>
    status === PlaceStatus.agreed || status === PlaceStatus.refused
  return steps.flatMap((step, at) => {
    const isUndecided = !steps.slice(at).some(({ people }) => people.some(hasDecided))
    const isAhead = step.status === StepStatus.waiting || step.status === StepStatus.running
    return [...new Set(step.people.map((one) => one.position))].flatMap((position) => {
      const all = step.people.filter((one) => one.position === position)
      const last = all.at(-1)!
      const line = all.slice(all.findLastIndex((one) => one !== last && !one.passed_on) + 1)
      return (isOpen(last) ? isAhead : last.passed_on && isUndecided) ? [line] : []
    })
  })
}

/** It comes to the step of that place once more. */
function resume(steps: StoredStep[], { step_id }: StoredPlace) {
  const at = steps.findIndex((step) => step.step_id === step_id)
  if (steps[at]!.status !== StepStatus.passed) return
  for (const step of steps.slice(at)) {
    step.status = StepStatus.waiting
    for (const one of step.people) if (one.status === PlaceStatus.deciding) one.status = PlaceStatus.waiting
  }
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
      return there.length ? [{ approval, there }] : []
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
  #takesIn(approval: Approval, departments: ReadonlySet<number>) {
    const into = this.#into(approval)
    const isThere = departments.has(this.#house.people.staff(approval.staff_id)!.depart_id)
    return !isThere && departments.has(into) ? into : 0
  }

  /** Who has once decided on it, or who does so now that he has left or cancelled his account. */
  present(approval: Approval, staff_id: number): number {
    const { people } = this.#house
    const staff = people.staff(staff_id)!
    if (staff.staff_status !== LEFT && people.canAnswer(staff)) return staff_id
    const heir = this.#house.departures.heirOf('approval', staff)
    return this.#standIn(approval, staff, { heir })?.staff_id ?? 0
  }

  /** What somebody who leaves had to decide on is for others now. */
  handOn(leaver: Staff, heir?: Staff, why = '离职') {
    const { people } = this.#house
    const led = people.departments(leaver.customer_id).filter((one) => one.head_staff_id === leaver.staff_id)
    const within = people.departmentsWithin(
      leaver.customer_id,
      led.map((one) => one.depart_id),
    )
    for (const open of this.#openTo(leaver)) {
      const next = this.#standIn(open.approval, leaver, { heir, into: this.#takesIn(open.approval, within) })
      // Only the owner's own requests pass without anybody.
      if (next || people.staff(open.approval.promoter)!.role === 'owner')
        this.#replace(
          leaver,
          open.approval,
          open.there,
          next,
          next ? `${why}交接给${next.real_name}` : `已${why}`,
        )
    }
  }

  /**
   * He hasn't left after all, or leads somebody again: he decides on what has passed on from him by itself, unless
   * somebody has decided on it, or another is nearer to it by now.
   */
  handBack(staff: Staff, why: string) {
    const { people } = this.#house
    for (const id of this.#approvals.store.running(staff.staff_id)) {
      const approval = this.#approvals.store.get(id)!
      const line = openLines(this.#approvals.store.steps(approval.flow_id)).find(
        (line) =>
          line.some((one) => one.staff_id === staff.staff_id) && this.#isDue(approval, staff.staff_id, line),
      )
      if (!line) continue
      const last = line.at(-1)!
      this.#replace(people.staff(last.staff_id)!, approval, [last], staff, `${why}，交还给${staff.real_name}`)
    }
  }
  /** Whether he is to decide rather than who does now. */
  #isDue(approval: Approval, staff_id: number, line: StoredPlace[]) {
    const [first, last] = [line[0]!, line.at(-1)!]
    const present = isOpen(last) ? last.staff_id : 0
    if (present === staff_id) return false
    if (first.approved_by === Origin.leader) {
      const isNearer = this.#leadersOf(approval).some((leaders) => {
        const [his, other] = [staff_id, present].map((id) => leaders.findIndex((one) => one.staff_id === id))
        return his! >= 0 && (other! < 0 || his! < other!)
      })
      if (isNearer || first.staff_id === staff_id) return isNearer
    }
    return this.present(approval, first.staff_id) === staff_id
  }
  /** Who leads each of those whom it concerns, `but` one, and the department that is to take somebody in. */
  #leadersOf(approval: Approval, but = 0) {
    const { people } = this.#house
    const { promoter, staff_id, details } = approval
    const { informed = [] } = details as { informed?: number[] }
    const into = people.department(this.#into(approval))
    return [
      ...[staff_id, ...informed]
        .filter((id) => id !== but)
        .map((id) => decidersAbout(people, people.staff(id)!, { promoter, staff_id: id })),
      ...(into ? [decidersInto(people, into, approval)] : []),
    ]
  }
  #into = ({ approval_type, content }: Approval) =>
    this.#approvals.request(approval_type)?.into?.(content) ?? 0

  /** Those decide on it who would if it had waited all the time, whoever has left, moved or come back since. */
  settle = (id: number) => {
    const { people, departures } = this.#house
    const { store } = this.#approvals
    const approval = store.get(id)!
    const deciders = store.deciders(id).map((one) => people.staff(one)!)
    for (const staff of deciders)
      if (staff.staff_status === LEFT) this.handOn(staff, departures.heirOf('approval', staff))
      else if (people.hasCancelled(staff.staff_account_id)) this.handOn(staff, undefined, '注销')
    const about = people.staff(approval.staff_id)!
    this.#follow(approval, about, about.depart_id)
    for (const staff of deciders) if (staff.staff_status !== LEFT) this.handBack(staff, '恢复审批')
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
      if (next) this.#replace(mover, open.approval, led, next, `调岗交接给${next.real_name}`)
    }
  }

  /** Whoever leads somebody by now decides on what is about him, as those did who led him where he was. */
  followMoved(mover: Staff, from_depart_id: number) {
    for (const approval of this.#approvals.store.runningAbout(mover.staff_id))
      this.#follow(approval, mover, from_depart_id)
  }
  #follow(approval: Approval, about: Staff, from_depart_id: number) {
    const { people } = this.#house
    const from = people.department(from_depart_id)
    if (!from || NEWCOMERS.includes(approval.approval_type)) return
    const parties = { promoter: approval.promoter, staff_id: about.staff_id }
    const [before, now] = [decidersInto(people, from, parties), decidersAbout(people, about, parties)]
    const others = this.#leadersOf(approval, about.staff_id).flat()
    const isAmong = (all: Staff[], { staff_id }: StoredPlace) => all.some((one) => one.staff_id === staff_id)
    const levelOf = ({ staff_id }: StoredPlace) =>
      Math.max(
        before.findIndex((one) => one.staff_id === staff_id),
        0,
      )
    for (const line of openLines(this.#approvals.store.steps(approval.flow_id)).toReversed()) {
      const [first, last] = [line[0]!, line.at(-1)!]
      // Who takes him in, or leads the colleague with whom he changes shifts, goes on doing so.
      const isOthers =
        isAmong(others, last) && (approval.staff_id !== about.staff_id || !isAmong(before, last))
      const isHeir =
        first.staff_id !== last.staff_id &&
        from_depart_id === about.depart_id &&
        this.present(approval, first.staff_id) === last.staff_id
      if (last.approved_by !== Origin.leader || isOthers || isHeir) continue
      const next = now[Math.min(...line.map(levelOf))] ?? now.at(-1)
      if (next && !(isOpen(last) && next.staff_id === last.staff_id))
        this.#replace(people.staff(last.staff_id)!, approval, [last], next, `调岗交接给${next.real_name}`)
    }
  }

  /** Another decides in these places, and has one if so. Who has a part in it anyway gets no second one. */
  #replace(before: Staff, approval: Approval, there: StoredPlace[], next: Staff | undefined, why: string) {
    const { store } = this.#approvals
    const steps = store.steps(approval.flow_id)
    const all = steps.flatMap((step) => step.people)
    const takesPart = all.some(
      (one) => one.staff_id === next?.staff_id && (isOpen(one) || one.status === PlaceStatus.agreed),
    )
    const ids = there.map((one) => one.staff_approval_cc_by_id)
    const places = all.filter((one) => ids.includes(one.staff_approval_cc_by_id))
    const isVacant = !places.some(isOpen)
    if (isVacant && takesPart) return
    for (const place of places.filter(isOpen))
      Object.assign(place, { status: PlaceStatus.transferred, approval_opinion: why, passed_on: 1 })
    // Nobody has decided there, because another had a part in it anyway: it comes to that step once more.
    if (isVacant) resume(steps, places[0]!)
    store.saveSteps(steps)
    if (next && !takesPart) store.addPlaceBeside(places[0]!, next.staff_id)
    const goOn = () =>
      this.#approvals.goOn(approval.staff_approval_id, {
        ...(next && !isVacant
          ? { what: 'transferred', by: before.staff_id }
          : { what: 'agreed', by: isVacant ? NOBODY.staff_id : before.staff_id }),
        heir: takesPart ? undefined : next?.staff_id,
      })
    try {
      this.#house.service.db.transaction(goOn)()
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      // Nobody else has to agree, but what was asked for can't be done any more. That keeps nobody from going.
      this.#approvals.stopAsking(NOBODY, approval, error.msg)
    }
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
