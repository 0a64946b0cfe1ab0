/*
 * Registers three routes for the forms a company has designed: reading a form, previewing who
 * decides on it, and sending it in. The client first learns which fields the conditions depend on,
 * then sends their values to get numbered steps, and finally returns its choice of people under
 * those same numbers. Each route looks the form up within the member's own company before anything
 * else. Planning and storing are left to `approvals`.
 */
import { array, looseObject, unknown } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { json, num, orNum, orText } from '../input.ts'
import type { Approvals } from './approvals.ts'
import { ApprovalType, Origin } from './codes.ts'
import type { Condition } from './kinds.ts'
import { filledFields, templateRequest } from './requests/template.ts'

const StepKind = { decide: 1, copy: 2 } as const
export const DecidedBy = { people: 1, passing: 2, refusing: 3, copies: 4 } as const

/** The forms that a company has designed itself. */
export function templates({ service, people, files }: House, approvals: Approvals) {
  const { kinds } = approvals
  const { get, post } = service
  // A number of 0 stands for no form, so it is refused without a lookup.
  const find = (me: Member, template_id: number) =>
    (template_id && kinds.find(me.customer_id, ApprovalType.template, template_id)) || refuse('该审批不存在')

  const form = get('desktop/approval.SelfApproval/getForm', { template_id: num }, (me, { template_id }) => {
    const kind = find(me, template_id)
    const { fields = [] } = kind.settings.template ?? {}
    // Several ways may test the same field: two that both test `where` still ask for it once.
    const asked = new Set(kind.settings.ways.flatMap((way) => way.when.map((test) => test.key)))
    return {
      approval_setting_info: {
        icon: kinds.icon(kind),
        approval_describe: kind.approval_describe,
        approval_name: kind.approval_name,
      },
      fields,
      condition_fields: [...asked].map((name) => ({ name, value: '' })),
    }
  })

  const condition = json(array(looseObject({ name: unknown(), value: unknown() })))
  const nodes = get(
    'desktop/approval.SelfApproval/getApprovalNodeList',
    { template_id: num, condition },
    (me, { template_id, condition }) => {
      // Called only for its refusal; the kind itself isn't needed here.
      find(me, template_id)
      // Names become keys, so when one is sent twice the last value counts.
      const values = Object.fromEntries(
        condition.map(({ name, value }) => [String(name), value]),
      ) as Condition
      const plan = approvals.planFor(me, ApprovalType.template, values, template_id)
      // Only the first leader counts as the direct one. Without any, the client gets an empty
      // object and no step may keep the leader's mark.
      const [leader] = people.leadersOf(me.staff_id)
      const node = <A>(node_id: number, node_type: number, approved: A) => ({
        node_id,
        node_type,
        approved,
      })
      return {
        direct_leader: leader
          ? { staff_id: leader.staff_id, real_name: leader.real_name, avatar: leader.avatar }
          : {},
        approval_list: [
          ...plan.steps.map(({ method, people: staff }, index) =>
            node(index + 1, StepKind.decide, {
              type: staff.length ? DecidedBy.people : DecidedBy.passing,
              approver_way: method,
              cc_notice: '',
              staff: staff.map((one) =>
                // The client puts the leader in for this mark, so nobody else may carry it.
                one.approved_by === Origin.leader && one.staff_id !== leader?.staff_id
                  ? { ...one, approved_by: Origin.named }
                  : one,
              ),
            }),
          ),
          // Its number stays when the condition changes the steps.
          node(0, StepKind.copy, {
            type: DecidedBy.copies,
            approver_way: 1,
            cc_notice: '抄送人',
            staff: plan.copies,
          }),
        ],
      }
    },
  )

  // `staff_id` is text because one node can carry several people, joined by commas.
  const chosen = json(array(looseObject({ node_id: orNum(), staff_id: orText(), node_type: orNum() })))
  post(
    'desktop/approval.SelfApproval/submitApproval',
    { template_id: num, field: filledFields, approved_by: chosen },
    (me, { template_id, field, approved_by }) => {
      const kind = find(me, template_id)
      // Collects the people of the matching nodes in the order sent. "7,,9" gives 7 and 9: empty
      // pieces become 0 and text that isn't a number becomes NaN, and both are dropped.
      const people = (is: (node: (typeof approved_by)[number]) => boolean) =>
        approved_by
          .filter(is)
          .flatMap((node) => node.staff_id.split(','))
          .map(Number)
          .filter(Boolean)
      // Copy nodes are left out first, so that the count of steps is that of the deciding nodes
      // alone.
      const decides = approved_by.filter((node) => node.node_type === StepKind.decide)
      // Steps follow the node numbers, not the order of arrival: nodes sent as 2, 1 still yield
      // the people of node 1 first. A node without people leaves an empty list, which keeps the
      // later steps in their places.
      const picked = {
        approved_by: '',
        // As they were numbered when they were shown.
        steps: decides.map((_, at) => people((node) => decides.includes(node) && node.node_id === at + 1)),
        cc: people((node) => node.node_type === StepKind.copy),
      }
      return {
        staff_approval_id: approvals.send(me, templateRequest(kind, files), { field }, picked, template_id),
      }
    },
  )

  return { form, nodes }
}
