import { Origin, PlaceStatus, StepStatus } from './codes.ts'
import { isOpen } from './flow.ts'
import type { StoredPlace, StoredStep } from './store.ts'

/** A place in which nobody has decided yet. */
export interface OpenPlace {
  /** Who has had it one after another without wanting that: the last one decides, or nobody, where he has a part anyway. */
  line: StoredPlace[]
  /** The last one for a leader. Where others have to agree than who leads whom it is about, it is theirs. */
  isLast: boolean
}

/** The places of a flow in which nobody has decided yet, in their order. */
export function openPlaces(steps: StoredStep[]): OpenPlace[] {
  const hasDecided = ({ status }: StoredPlace) =>
    status === PlaceStatus.agreed || status === PlaceStatus.refused
  const [, ...forOthers] = steps
    .flatMap(({ people }) => people.filter((one, at) => people[at - 1]?.position !== one.position))
    .filter((one) => one.approved_by === Origin.leader)
  return steps.flatMap((step, at) => {
    const isUndecided = !steps.slice(at).some(({ people }) => people.some(hasDecided))
    const isAhead = step.status === StepStatus.waiting || step.status === StepStatus.running
    return [...new Set(step.people.map((one) => one.position))].flatMap((position) => {
      const all = step.people.filter((one) => one.position === position)
      const last = all.at(-1)!
      if (!(isOpen(last) ? isAhead : last.passed_on && isUndecided)) return []
      const line = all.slice(all.findLastIndex((one) => one !== last && !one.passed_on) + 1)
      return { line, isLast: all[0] === forOthers.at(-1) }
    })
  })
}

/** It comes once more to the step of a place that had passed without anybody there. */
export function resume(steps: StoredStep[], { step_id }: StoredPlace) {
  const at = steps.findIndex((step) => step.step_id === step_id)
  if (steps[at]!.status !== StepStatus.passed) return
  for (const step of steps.slice(at)) {
    step.status = StepStatus.waiting
    for (const one of step.people) if (one.status === PlaceStatus.deciding) one.status = PlaceStatus.waiting
  }
}
