import { ApprovedBy, type ApproverEntry, type ApproverStep } from '../types.ts'
import type { TemplateNode } from './api.ts'

/** The way of a company's own form, as its applicant sees it and as it is sent. */

export const DecidedBy = { people: 1, passing: 2, refusing: 3 } as const
export const WAYS: Readonly<Record<string, string>> = { 1: '依次审批', 2: '或签审批', 3: '会签审批' }

const isForCopies = ({ approved }: TemplateNode) => Boolean(approved.cc_notice)
const titleOf = ({ approved: { type, approver_way, cc_notice } }: TemplateNode) =>
  cc_notice ||
  { [DecidedBy.passing]: '自动通过', [DecidedBy.refusing]: '自动拒绝' }[Number(type)] ||
  (WAYS[approver_way] ?? '审批')

/** Steps with their people. Whoever stands there as the applicant's leader is looked up again each time. */
export function stepsOf(nodes: readonly TemplateNode[], leader: Partial<ApproverEntry> = {}) {
  const peopleIn = (wanted: boolean) =>
    nodes
      .filter((node) => isForCopies(node) === wanted)
      .flatMap(({ node_id: step, approved: { staff = [] } }) =>
        staff.map((one) => ({ ...one, ...(Number(one.approved_by) === ApprovedBy.leader && leader), step })),
      )
  return {
    steps: nodes.map((node): ApproverStep => ({
      id: node.node_id,
      title: titleOf(node),
      type: node.node_type,
      copies: isForCopies(node),
      automatic: !isForCopies(node) && Number(node.approved.type) !== DecidedBy.people,
    })),
    default_approver: peopleIn(false),
    default_cc: peopleIn(true),
  }
}

/** Each step with the ids of its people, every one followed by a comma. */
export const peopleAsSent = (steps: readonly ApproverStep[], people: readonly ApproverEntry[]) => ({
  approved_by: JSON.stringify(
    steps.map(({ id, type, automatic }) => ({
      node_id: id,
      staff_id: automatic
        ? 0
        : people
            .filter(({ step }) => step === id)
            .map(({ staff_id }) => `${staff_id},`)
            .join(''),
      node_type: type,
    })),
  ),
})
