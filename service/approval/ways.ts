import type { People, Staff } from '../people/directory.ts'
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

export const wayFor = ({ ways }: KindSettings, condition: Condition): Way =>
  ways.find((way) => way.when.every(holds(condition))) ?? { when: [], steps: [], copies: [] }

const entry = (staff: Staff, approved_by: Origin, node_title: string): FlowPerson => ({
  staff_id: staff.staff_id,
  real_name: staff.real_name,
  avatar: staff.avatar,
  approved_by,
  node_title,
})

/** Who leads those that a request is about: a department or somebody else if it names one, the applicant if not. */
function leadersFor(people: People, applicant: Staff, { staff_id, depart_id }: Condition): Staff[] {
  const leaders: Staff[] = []
  let place = people.department(Number(depart_id) || 0)
  if (place?.customer_id !== applicant.customer_id) {
    const about = people.staff(Number(staff_id) || 0)
    return people.leadersOf(
      about?.customer_id === applicant.customer_id ? about.staff_id : applicant.staff_id,
    )
  }
  for (; place; place = people.department(place.parent_id)) {
    const head = people.headOf(place.depart_id)
    if (head) leaders.push(head)
  }
  return leaders
}

function find(people: People, applicant: Staff, condition: Condition, who: Who): Staff[] {
  switch (who.is) {
    case 'leader': {
      // Who leads those that it is about can't grant it to himself.
      const leaders = leadersFor(people, applicant, condition).filter(
        (one) => one.staff_id !== applicant.staff_id,
      )
      const leader = leaders[who.level - 1] ?? leaders.at(-1)
      return leader ? [leader] : people.withRole(applicant.customer_id, 'owner')
    }
    case 'owner':
      return people.withRole(applicant.customer_id, 'owner')
    case 'personnel':
      return people.withRole(applicant.customer_id, 'personnel')
    case 'staff': {
      const staff = people.staff(who.staff_id)
      return staff && people.staffOf(staff.staff_account_id, applicant.customer_id) ? [staff] : []
    }
    case 'pick':
      return []
  }
}

/** Who decides on this applicant's request, each only once, and who hears of it. Nobody decides on his own. */
export function planFor(
  people: People,
  applicant: Staff,
  settings: KindSettings,
  condition: Condition,
): FlowPlan {
  const way = wayFor(settings, condition)
  const seen = new Set([applicant.staff_id, Number(condition.staff_id) || 0])
  const fresh = (staff: Staff) => !seen.has(staff.staff_id) && seen.add(staff.staff_id)
  const steps = way.steps.map(({ title, method, who }) => ({
    method,
    people: who.flatMap((one): FlowPerson[] =>
      one.is === 'pick'
        ? [
            {
              staff_id: 0,
              real_name: '发起人自选',
              avatar: '',
              approved_by: Origin.picked,
              node_title: title,
            },
          ]
        : find(people, applicant, condition, one)
            .filter(fresh)
            .map((staff) => entry(staff, one.is === 'leader' ? Origin.leader : Origin.named, title)),
    ),
  }))
  const told = new Set([applicant.staff_id])
  const copies = way.copies
    .flatMap((who) => find(people, applicant, condition, who))
    .filter((staff) => !told.has(staff.staff_id) && told.add(staff.staff_id))
    .map((staff) => entry(staff, Origin.named, '抄送人'))
  return { steps, copies }
}

/**
 * The plan with what the applicant has chosen: his list of approvers has those of the plan, the people for its
 * free places and those that he added. What the company has set stays, whatever the list says.
 */
export function complete(plan: FlowPlan, chosen: Staff[], copied: Staff[]): FlowPlan {
  const set = new Set(plan.steps.flatMap((step) => step.people.map((one) => one.staff_id)))
  const others = chosen.filter((staff) => !set.has(staff.staff_id))
  const steps = plan.steps.map(({ method, people }) => ({
    method,
    people: people.map((one) => {
      const staff = one.staff_id ? undefined : others.shift()
      return staff ? entry(staff, Origin.picked, one.node_title) : one
    }),
  }))
  if (others.length)
    steps.push({
      method: Method.inTurn,
      people: others.map((staff) => entry(staff, Origin.added, '审批人')),
    })
  const told = new Set(plan.copies.map((one) => one.staff_id))
  const added = copied
    .filter((staff) => !told.has(staff.staff_id) && told.add(staff.staff_id))
    .map((staff) => entry(staff, Origin.added, '抄送人'))
  return { steps, copies: [...plan.copies, ...added] }
}
