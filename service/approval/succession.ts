import { Refusal } from '../frame.ts'
import type { House } from '../house.ts'
import { LEFT, type Staff } from '../people/directory.ts'
import type { Approvals, Viewer } from './approvals.ts'
import { ApprovalType, Origin, PlaceStatus, StepStatus } from './codes.ts'
import { isOpen } from './flow.ts'
import { type OpenPlace, openPlaces, resume } from './places.ts'
import type { Approval, StoredPlace } from './store.ts'
import { NOBODY } from './telling.ts'
import { canDecide, decidersAbout, decidersInto } from './ways.ts'

/** A request that somebody has still to decide on, and his places in it. */
interface OpenTo {
  approval: Approval
  there: StoredPlace[]
}

/** Who asks for somebody else to come: whoever leads the department decides. */
const NEWCOMERS: ApprovalType[] = [ApprovalType.onboarding, ApprovalType.staffing]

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
        this.#replace(open.approval, open.there, next, next ? `${why}交接给${next.real_name}` : `已${why}`)
    }
  }

  /**
   * He hasn't left after all, or has come back to where he was: he decides on what is about those whom he leads, and on
   * what has passed on from him by itself, unless somebody has decided on it, or another is nearer to it by now.
   */
  handBack(staff: Staff, why: string) {
    const { people } = this.#house
    const { store } = this.#approvals
    const led = people
      .departments(staff.customer_id)
      .flatMap((one) => (one.head_staff_id === staff.staff_id ? one.depart_id : []))
    for (const id of led.length ? store.runningIn(people.departmentsWithin(staff.customer_id, led)) : []) {
      const approval = store.get(id)!
      const about = people.staff(approval.staff_id)!
      this.#follow(approval, about, about.depart_id)
    }
    for (const id of store.running(staff.staff_id)) this.#giveBack(store.get(id)!, staff, why)
  }
  #giveBack(approval: Approval, staff: Staff, why: string) {
    const his = openPlaces(this.#approvals.store.steps(approval.flow_id)).find(
      (place) =>
        place.line.some((one) => one.staff_id === staff.staff_id) &&
        this.#isDue(approval, staff.staff_id, place),
    )
    if (his) this.#replace(approval, [his.line.at(-1)!], staff, `${why}，交还给${staff.real_name}`)
    this.#fill(approval)
  }
  /** Whether he is to decide rather than who does now. */
  #isDue(approval: Approval, staff_id: number, place: OpenPlace) {
    const [first, last] = [place.line[0]!, place.line.at(-1)!]
    const present = isOpen(last) ? last.staff_id : 0
    if (present === staff_id) return false
    if (first.approved_by === Origin.leader) {
      const leaders = this.#leadersFor(approval, place).map((one) => one.staff_id)
      const [his, other] = [leaders.indexOf(staff_id), leaders.indexOf(present)]
      const isNearer = his >= 0 && (other < 0 || his < other)
      if (isNearer || first.staff_id === staff_id) return isNearer
    }
    return this.present(approval, first.staff_id) === staff_id
  }
  /** Where nobody decides because whoever should had a part in it anyway, he does once he has none any more. */
  #fill(approval: Approval) {
    const { people, departures } = this.#house
    for (const place of openPlaces(this.#approvals.store.steps(approval.flow_id))) {
      const [first, last] = [place.line[0]!, place.line.at(-1)!]
      if (isOpen(last)) continue
      const staff = people.staff(first.staff_id)!
      const heir = staff.staff_status === LEFT && departures.heirOf('approval', staff)
      const isLeaders = first.approved_by === Origin.leader && !(heir && canDecide(people, heir, approval))
      const next = isLeaders
        ? this.#leadersFor(approval, place)[0]
        : people.staff(this.present(approval, first.staff_id))
      if (next) this.#replace(approval, [last], next, '')
    }
  }

  /** Whose leader decides there: that of whom it is about, or of the colleague with whom he changes shifts. */
  #ledIn({ staff_id, details }: Approval, { isLast }: OpenPlace) {
    const { informed = [] } = details as { informed?: number[] }
    return (isLast && informed.find((one) => one !== staff_id)) || staff_id
  }
  /** Who leads him, or the department that is to take him in, the nearest first. */
  #leadersFor(approval: Approval, place: OpenPlace) {
    const { people } = this.#house
    const into = people.department(this.#into(approval))
    if (into && (place.isLast || NEWCOMERS.includes(approval.approval_type)))
      return decidersInto(people, into, approval)
    const staff = people.staff(this.#ledIn(approval, place))!
    return decidersAbout(people, staff, { ...approval, staff_id: staff.staff_id })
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
    for (const staff of deciders) if (staff.staff_status !== LEFT) this.#giveBack(approval, staff, '恢复审批')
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
      if (next) this.#replace(open.approval, led, next, `调岗交接给${next.real_name}`)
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
    const { staff_id } = about
    const before = decidersInto(people, from, { ...approval, staff_id }).map((one) => one.staff_id)
    const places = openPlaces(this.#approvals.store.steps(approval.flow_id))
    for (const place of places.toReversed()) {
      const [first, last] = [place.line[0]!, place.line.at(-1)!]
      const isOthers =
        this.#ledIn(approval, place) !== staff_id ||
        (place.isLast && this.#into(approval)) ||
        (!places.some((one) => one.isLast) && this.#leadsOthers(approval, place, from_depart_id))
      // As long as he stays where he is, what the heir of his leader has taken over is his.
      const isHeirs =
        from_depart_id === about.depart_id &&
        first.staff_id !== last.staff_id &&
        this.present(approval, first.staff_id) === last.staff_id
      if (last.approved_by !== Origin.leader || isOthers || isHeirs) continue
      const now = this.#leadersFor(approval, place)
      const level = Math.min(...place.line.map((one) => Math.max(before.indexOf(one.staff_id), 0)))
      const next = now[level] ?? now.at(-1)
      if (!next || (isOpen(last) && next.staff_id === last.staff_id)) continue
      if (isOpen(last)) this.#keepLater(approval, last)
      this.#replace(approval, [last], next, `调岗交接给${next.real_name}`)
    }
    this.#fill(approval)
  }
  /** Whoever decides there alone also leads the colleague with whom he changes shifts, or where he is to go. */
  #leadsOthers(approval: Approval, { line }: OpenPlace, from_depart_id: number) {
    const theirs = { line, isLast: true }
    const hasOthers = this.#ledIn(approval, theirs) !== approval.staff_id
    return (
      (hasOthers || ![0, from_depart_id].includes(this.#into(approval))) &&
      this.#leadersFor(approval, theirs)[0]?.staff_id === line.at(-1)!.staff_id
    )
  }
  /** Who is asked once though the next step is his as well still decides there when this one is another's. */
  #keepLater({ flow_id, promoter }: Approval, place: StoredPlace) {
    const { store } = this.#approvals
    const later = store.steps(flow_id).find((one) => one.step_id > place.step_id)
    // Nobody has to agree with the owner instead.
    if (later?.people.length === 0 && this.#house.people.staff(promoter)!.role !== 'owner')
      store.addPlaceBeside({ ...place, step_id: later.step_id }, place.staff_id, Origin.named)
  }

  /** Another decides in these places, and has one if so. Who has a part in it anyway gets no second one. */
  #replace(approval: Approval, there: StoredPlace[], next: Staff | undefined, why: string) {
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
    if (isVacant) resume(steps, places[0]!)
    else
      for (const place of places)
        Object.assign(place, { status: PlaceStatus.transferred, approval_opinion: why, passed_on: 1 })
    store.saveSteps(steps)
    if (next && !takesPart) store.addPlaceBeside(places[0]!, next.staff_id)
    const goOn = () =>
      this.#approvals.goOn(approval.staff_approval_id, {
        what: next && !isVacant ? 'transferred' : 'agreed',
        by: isVacant ? NOBODY.staff_id : places[0]!.staff_id,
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
