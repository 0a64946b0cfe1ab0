import type { Department, People, Staff } from '../people/directory.ts'
import { Method, Origin } from './codes.ts'
import type { Condition, KindSettings, Test, Way, Who } from './kinds.ts'

/** A person of a flow, as forms show it. */
export interface FlowPerson {
  /** 0 while the applicant has still to pick somebody. */
  staff_id: number
  real_name: string
  avatar: string
  approved_by: Origin
  node_title: string
}
export interface FlowPlan {
  steps: { method: Method; people: FlowPerson[] }[]
  copies: FlowPerson[]
}

const holds = (condition: Condition) => (test: Test) => {
  const value = condition[test.key]
  if (Array.isArray(test.value)) return test.value.some((one) => String(one) === String(value ?? ''))
  // Forms add amounts up, which leaves a trace behind the cents.
  const amount = Math.round(Number(value ?? 0) * 100) / 100
  return test.is === 'at least' ? amount >= test.value : amount < test.value
}

const wayFor = ({ ways }: KindSettings, condition: Condition): Way =>
  ways.find((way) => way.when.every(holds(condition))) ?? { when: [], steps: [], copies: [] }

/** Stands in a place until the applicant has picked somebody. */
const TO_PICK = { staff_id: 0, real_name: '发起人自选', avatar: '' }
const entry = (
  staff: Pick<Staff, keyof typeof TO_PICK>,
  approved_by: Origin,
  node_title: string,
): FlowPerson => ({
  staff_id: staff.staff_id,
  real_name: staff.real_name,
  avatar: staff.avatar,
  approved_by,
  node_title,
})

/** Whom a request comes from, and whom it is about. */
interface Parties {
  promoter: number
  staff_id: number
}

/** Nobody grants what he has asked for, nor decides about himself; only the owner has nobody above him. */
export const mayDecide = (one: Staff, { promoter, staff_id }: Parties) =>
  one.staff_id !== promoter && (one.staff_id !== staff_id || one.role === 'owner')

/** Who has no client, or none any more, isn't asked, nor is who is still to begin: he couldn't answer. */
export const canDecide = (people: People, one: Staff, parties: Parties) =>
  mayDecide(one, parties) && people.canAnswer(one)

/** These leaders, and at last the owner, as far as they may decide. */
function upToOwner(people: People, leaders: Staff[], customer_id: number, parties: Parties): Staff[] {
  const all = [...leaders, ...people.withRole(customer_id, 'owner')].filter((one) =>
    canDecide(people, one, parties),
  )
  return [...new Map(all.map((one) => [one.staff_id, one])).values()]
}
/** Who can decide about somebody, the nearest first. About the owner nobody else can. */
export const decidersAbout = (people: People, about: Staff, parties: Parties) =>
  upToOwner(
    people,
    about.role === 'owner' ? [] : people.leadersOf(about.staff_id),
    about.customer_id,
    parties,
  )

/** Who can decide on whom a department takes in, the nearest first. */
export const decidersInto = (
  people: People,
  { depart_id, customer_id }: Pick<Department, 'depart_id' | 'customer_id'>,
  parties: Parties,
) => upToOwner(people, people.headsFrom(depart_id), customer_id, parties)

function find(people: People, customer_id: number, who: Exclude<Who, { is: 'leader' | 'pick' }>): Staff[] {
  if (who.is !== 'staff') return people.withRole(customer_id, who.is)
  const staff = people.staff(who.staff_id)
  return staff && people.staffOf(staff.staff_account_id, customer_id) ? [staff] : []
}

/**
 * Who decides on this applicant's request, each only once, and who hears of it. The condition may name somebody else
 * whom it is about, somebody whose shifts change with his, and a department: that of a newcomer, or the one to which a
 * colleague is to move.
 */
export function planFor(
  people: People,
  applicant: Staff,
  settings: KindSettings,
  condition: Condition,
): FlowPlan {
  const way = wayFor(settings, condition)
  const { customer_id } = applicant
  const ours = <T extends { customer_id: number }>(one: T | undefined) =>
    one?.customer_id === customer_id ? one : undefined
  const colleague = ours(people.staff(Number(condition.staff_id) || 0))
  const department = ours(people.department(Number(condition.depart_id) || 0))
  const about = colleague ?? applicant
  const parties = { promoter: applicant.staff_id, staff_id: about.staff_id }
  const present = decidersAbout(people, about, parties)
  const there = department && decidersInto(people, department, parties)
  const leaders = (!colleague && there) || present

  function decidersFor(who: Exclude<Who, { is: 'pick' }>): Staff[] {
    if (who.is === 'leader') return [leaders[who.level - 1] ?? leaders.at(-1)].filter((one) => !!one)
    const found = find(people, customer_id, who).filter((one) => canDecide(people, one, parties))
    // Whoever can't decide on this one leaves it to the next leader, but nobody has to agree with the owner instead.
    return found.length || applicant.role === 'owner' ? found : leaders.slice(0, 1)
  }
  const seen = new Set<number>()
  const entries = (found: Staff[], origin: Origin, title: string) =>
    found
      .filter(({ staff_id }) => !seen.has(staff_id) && seen.add(staff_id))
      .map((staff) => entry(staff, origin, title))

  const steps = way.steps.map(({ title, method, who }) => ({
    method,
    people: who.flatMap((one): FlowPerson[] =>
      one.is === 'pick'
        ? [entry(TO_PICK, Origin.picked, title)]
        : entries(decidersFor(one), one.is === 'leader' ? Origin.leader : Origin.named, title),
    ),
  }))
  // His present leader lets him go, and the new one takes him.
  const isLed = way.steps.some(({ who }) => who.some((one) => one.is === 'leader'))
  if (colleague && there && isLed && department.depart_id !== colleague.depart_id) {
    const receiving = entries(there.slice(0, 1), Origin.leader, '新部门负责人')
    if (receiving.length) steps.push({ method: Method.inTurn, people: receiving })
  }
  // Whoever gives somebody his own shift for another one has a leader as well.
  const partner = ours(people.staff(Number(condition.change_staff_id) || 0))
  if (partner && isLed) {
    const theirs = decidersAbout(people, partner, { ...parties, staff_id: partner.staff_id })
    const agreeing = entries(theirs.slice(0, 1), Origin.leader, '替换人负责人')
    if (agreeing.length) steps.push({ method: Method.inTurn, people: agreeing })
  }

  const told = new Set([applicant.staff_id])
  const copies = way.copies
    .flatMap((who) =>
      who.is === 'leader' ? decidersFor(who) : who.is === 'pick' ? [] : find(people, customer_id, who),
    )
    .filter((staff) => !told.has(staff.staff_id) && told.add(staff.staff_id))
    .map((staff) => entry(staff, Origin.named, '抄送人'))
  return { steps, copies }
}

/** Of those whom the applicant has chosen, the ones that the company has set already aren't his. */
function besides(people: FlowPerson[], chosen: Staff[]) {
  const set = new Set(people.map((one) => one.staff_id))
  return chosen.filter((staff) => !set.has(staff.staff_id))
}
/** They take the free places in their order; who finds none is left over. */
const seated = (people: FlowPerson[], others: Staff[]) =>
  people.map((one) => {
    const staff = one.staff_id ? undefined : others.shift()
    return staff ? entry(staff, Origin.picked, one.node_title) : one
  })
const added = (others: Staff[]) => others.map((staff) => entry(staff, Origin.added, '审批人'))

/**
 * The plan with what the applicant has chosen: his list of approvers has those of the plan, the people for its
 * free places and those that he added, in a list for each step or in one for all. What the company has set stays,
 * whatever he says.
 */
export function complete(
  plan: FlowPlan,
  chosen: { all: Staff[] } | { steps: Staff[][] },
  copied: Staff[],
): FlowPlan {
  let steps
  if ('steps' in chosen)
    steps = plan.steps.map(({ method, people }, at) => {
      const others = besides(people, chosen.steps[at] ?? [])
      return { method, people: [...seated(people, others), ...added(others)] }
    })
  else {
    const others = besides(
      plan.steps.flatMap((step) => step.people),
      chosen.all,
    )
    steps = plan.steps.map(({ method, people }) => ({ method, people: seated(people, others) }))
    if (others.length) steps.push({ method: Method.inTurn, people: added(others) })
  }
  const told = new Set(plan.copies.map((one) => one.staff_id))
  const more = copied
    .filter((staff) => !told.has(staff.staff_id) && told.add(staff.staff_id))
    .map((staff) => entry(staff, Origin.added, '抄送人'))
  return { steps, copies: [...plan.copies, ...more] }
}
