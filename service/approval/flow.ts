import { Method, PlaceStatus, StepStatus } from './codes.ts'

/** One who decides. */
export interface FlowPlace {
  staff_id: number
  status: PlaceStatus
  approval_opinion?: string
}
export interface FlowStep<P extends FlowPlace = FlowPlace> {
  method: Method
  status: StepStatus
  people: P[]
}
export type FlowOutcome = 'running' | 'approved' | 'refused'

/**
 * Steps follow one another; lets those decide whose turn it is. A step without people passes by itself, and who has
 * agreed in the one before needn't say so again.
 */
export function advance(steps: FlowStep[]): FlowOutcome {
  let agreed: FlowPlace[] = []
  for (const step of steps) {
    const before = agreed
    if (step.people.length) agreed = step.people.filter((one) => one.status === PlaceStatus.agreed)
    if (step.status === StepStatus.passed) continue
    if (step.status === StepStatus.refused) return 'refused'
    step.status = StepStatus.running
    const waiting = step.people.filter((one) => one.status === PlaceStatus.waiting)
    if (step.method !== Method.inTurn) waiting.forEach((one) => (one.status = PlaceStatus.deciding))
    else if (waiting[0] && !step.people.some((one) => one.status === PlaceStatus.deciding))
      waiting[0].status = PlaceStatus.deciding
    for (const place of step.people.filter((one) => one.status === PlaceStatus.deciding)) {
      const said = before.find((one) => one.staff_id === place.staff_id)
      if (said)
        return decideStep(steps, Object.assign(place, { approval_opinion: said.approval_opinion }), true)
    }
    if (step.people.some((one) => one.status === PlaceStatus.deciding)) return 'running'
    step.status = StepStatus.passed
  }
  return 'approved'
}

/** The place of somebody whose turn it is. */
export const turnOf = <P extends FlowPlace>(steps: FlowStep<P>[], staff_id: number) =>
  steps
    .flatMap((step) => step.people)
    .find((one) => one.staff_id === staff_id && one.status === PlaceStatus.deciding)

/** He may still have to decide. */
export const isOpen = ({ status }: FlowPlace) =>
  status === PlaceStatus.waiting || status === PlaceStatus.deciding

/** Whose turn it is decides: one refusal ends the flow, one agreement is enough where any one may decide. */
export function decideStep(steps: FlowStep[], place: FlowPlace, agrees: boolean): FlowOutcome {
  const step = steps.find((one) => one.people.includes(place))!
  place.status = agrees ? PlaceStatus.agreed : PlaceStatus.refused
  if (!agrees || step.method === Method.anyOne) {
    step.status = agrees ? StepStatus.passed : StepStatus.refused
    for (const other of step.people)
      if (other.status === PlaceStatus.deciding) other.status = PlaceStatus.waiting
  }
  return advance(steps)
}

/**
 * Nobody has to decide any more. The step that was running keeps its mark, so that one sees how far it came;
 * a flow that is only `closed`, because what it was for is no longer wanted, leaves none.
 */
export function stop(steps: FlowStep[], closed = false) {
  for (const step of steps) {
    if (closed && step.status === StepStatus.running) step.status = StepStatus.waiting
    for (const one of step.people) if (one.status === PlaceStatus.deciding) one.status = PlaceStatus.revoked
  }
}
