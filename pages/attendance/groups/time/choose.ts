import type { Id } from '@bridge'
import { showOver } from '@/kit/dialogs/overlay.ts'
import type { PlanShift } from './plans.ts'

interface Question {
  shifts: readonly PlanShift[]
  current: readonly string[]
  many?: boolean
  fixed?: readonly string[]
}
async function choose(question: Question) {
  let chosen: PlanShift[] | undefined
  await showOver(() => import('./ShiftDialog.vue'), {
    ...question,
    onChosen: (shifts: PlanShift[]) => (chosen = shifts),
  })
  return chosen
}

/** One of the shifts, or nothing when the person leaves it as it is. */
export async function chooseShift(shifts: readonly PlanShift[], current?: Id) {
  const [chosen] = (await choose({ shifts, current: Number(current) ? [String(current)] : [] })) ?? []
  return chosen
}
/** Any of them; `fixed` ones can't be left out. */
export const chooseShifts = (
  shifts: readonly PlanShift[],
  current: readonly string[],
  fixed: readonly string[],
) => choose({ shifts, current: [...new Set([...current, ...fixed])], fixed, many: true })
