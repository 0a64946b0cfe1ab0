import { Method, Part, StepStatus } from './codes.ts'

/** One who decides. */
export interface Place {
  staff_id: number
  status: Part
}
export interface Step<P extends Place = Place> {
  method: Method
  status: StepStatus
  people: P[]
}
export type Outcome = 'running' | 'approved' | 'refused'

/** Steps follow one another; lets those decide whose turn it is. A step without people passes by itself. */
export function advance(steps: Step[]): Outcome {
  for (const step of steps) {
    if (step.status === StepStatus.passed) continue
    if (step.status === StepStatus.refused) return 'refused'
    step.status = StepStatus.running
    const waiting = step.people.filter((one) => one.status === Part.waiting)
    if (step.method !== Method.inTurn) waiting.forEach((one) => (one.status = Part.deciding))
    else if (waiting[0] && !step.people.some((one) => one.status === Part.deciding))
      waiting[0].status = Part.deciding
    if (step.people.some((one) => one.status === Part.deciding)) return 'running'
    step.status = StepStatus.passed
  }
  return 'approved'
}

/** The place of somebody whose turn it is. */
export const deciding = <P extends Place>(steps: Step<P>[], staff_id: number) =>
  steps
    .flatMap((step) => step.people)
    .find((one) => one.staff_id === staff_id && one.status === Part.deciding)

/** Whose turn it is decides: one refusal ends the flow, one agreement is enough where any one may decide. */
export function decide(steps: Step[], place: Place, agrees: boolean): Outcome {
  const step = steps.find((one) => one.people.includes(place))!
  place.status = agrees ? Part.agreed : Part.refused
  if (!agrees || step.method === Method.anyOne) {
    step.status = agrees ? StepStatus.passed : StepStatus.refused
    for (const other of step.people) if (other.status === Part.deciding) other.status = Part.waiting
  }
  return advance(steps)
}

/**
 * Nobody has to decide any more. The step that was running keeps its mark, so that one sees how far it came;
 * a flow that is only `closed`, because what it was for is no longer wanted, leaves none.
 */
export function stop(steps: Step[], closed = false) {
  for (const step of steps) {
    if (closed && step.status === StepStatus.running) step.status = StepStatus.waiting
    for (const one of step.people) if (one.status === Part.deciding) one.status = Part.revoked
  }
}
