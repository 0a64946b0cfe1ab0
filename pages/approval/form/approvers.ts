import { ApprovedBy, type ApproverEntry, type ApproverStep } from '../types.ts'

type Person = Pick<ApproverEntry, 'staff_id' | 'real_name' | 'avatar' | 'step'>
const is = ({ approved_by }: ApproverEntry, how: number) => Number(approved_by) === how

/** A place that the applicant fills, and one that still waits for it. */
export const isPlace = (entry: ApproverEntry) => is(entry, ApprovedBy.picked)
export const isOpenPlace = (entry: ApproverEntry) => isPlace(entry) && !(Number(entry.staff_id) > 0)
/** Only whom the applicant has added, he may take out again. */
export const isAdded = (entry: ApproverEntry) => is(entry, ApprovedBy.added)
/** The applicant has chosen him, not the company. */
export const isChosen = (entry: ApproverEntry) => isAdded(entry) || (isPlace(entry) && !isOpenPlace(entry))

export const emptied = ({ step }: Partial<ApproverEntry> = {}): ApproverEntry => ({
  step,
  staff_id: 0,
  real_name: '发起人自选',
  approved_by: ApprovedBy.picked,
  node_title: '审批人',
})
/** Whether he is there already; in a way of steps, in the same one. */
export const isAmong = (people: readonly ApproverEntry[], { staff_id, step }: Person) =>
  people.some((one) => Number(one.staff_id) === Number(staff_id) && one.step === step)
export const entryOf = (
  { staff_id, real_name, avatar, step }: Person,
  approved_by: number,
): ApproverEntry => ({
  staff_id,
  real_name,
  avatar,
  approved_by,
  ...(step !== undefined && { step }),
})
/** Everybody once, whoever was there first. */
export const withAdded = (people: readonly ApproverEntry[], more: readonly Person[]) =>
  more.reduce<ApproverEntry[]>(
    (all, person) => (isAmong(all, person) ? all : [...all, entryOf(person, ApprovedBy.added)]),
    [...people],
  )
export const approverIds = (people: readonly ApproverEntry[]) =>
  people.map(({ staff_id }) => staff_id).join(',')

/**
 * The people as the company has them now, with whom the applicant has chosen himself: in the places that he
 * fills, and added behind them.
 */
export function renewed(
  fresh: readonly ApproverEntry[],
  old: readonly ApproverEntry[],
  steps: readonly ApproverStep[] = [],
) {
  const places = old.filter(isPlace)
  const filled = fresh.map((entry) => {
    const at = isPlace(entry) ? places.findIndex((place) => place.step === entry.step) : -1
    const chosen = at < 0 ? undefined : places.splice(at, 1)[0]
    const stays = chosen && !isOpenPlace(chosen) && !isAmong(fresh, chosen)
    return stays ? { ...chosen, node_title: entry.node_title } : entry
  })
  // Whose step is no longer there goes on in the last one.
  const stepOf = ({ step }: ApproverEntry) => (steps.some(({ id }) => id === step) ? step : steps.at(-1)?.id)
  return withAdded(
    filled,
    old.filter(isAdded).map((one) => ({ ...one, step: stepOf(one) })),
  )
}
