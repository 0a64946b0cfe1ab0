import { ApprovedBy, type ApproverEntry } from '../types.ts'

type Person = Pick<ApproverEntry, 'staff_id' | 'real_name' | 'avatar'>
const is = ({ approved_by }: ApproverEntry, how: number) => Number(approved_by) === how

/** A place that the applicant fills, and one that still waits for it. */
export const isPlace = (entry: ApproverEntry) => is(entry, ApprovedBy.chosen)
export const isOpenPlace = (entry: ApproverEntry) => isPlace(entry) && !(Number(entry.staff_id) > 0)
/** Only whom the applicant has added, he may take out again. */
export const isAdded = (entry: ApproverEntry) => is(entry, ApprovedBy.added)

export const emptied = (): ApproverEntry => ({
  staff_id: 0,
  real_name: '发起人自选',
  approved_by: ApprovedBy.chosen,
  node_title: '审批人',
})
export const has = (people: readonly ApproverEntry[], { staff_id }: Person) =>
  people.some((one) => Number(one.staff_id) === Number(staff_id))
export const entryOf = ({ staff_id, real_name, avatar }: Person, approved_by: number): ApproverEntry => ({
  staff_id,
  real_name,
  avatar,
  approved_by,
})
/** Everybody once, whoever was there first. */
export const withAdded = (people: readonly ApproverEntry[], more: readonly Person[]) =>
  more.reduce<ApproverEntry[]>(
    (all, person) => (has(all, person) ? all : [...all, entryOf(person, ApprovedBy.added)]),
    [...people],
  )
export const idsOf = (people: readonly ApproverEntry[]) => people.map(({ staff_id }) => staff_id).join(',')

/**
 * The people as the company has them now, with whom the applicant has chosen himself: in the places that he
 * fills, and added behind them.
 */
export function renewed(fresh: readonly ApproverEntry[], old: readonly ApproverEntry[]) {
  const places = old.filter(isPlace)
  const filled = fresh.map((entry) => {
    const chosen = isPlace(entry) ? places.shift() : undefined
    const stays = chosen && !isOpenPlace(chosen) && !has(fresh, chosen)
    return stays ? { ...chosen, node_title: entry.node_title } : entry
  })
  return withAdded(filled, old.filter(isAdded))
}
