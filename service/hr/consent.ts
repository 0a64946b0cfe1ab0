import { ApprovalType, METHOD_NAMES } from '../approval/codes.ts'
import type { Input } from '../approval/requests/request.ts'
import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { num, orNum } from '../input.ts'

/** Who decides on what the personnel department does to its people, where that needs consent. */
export function consent({ service, approvals }: House) {
  const about = { staff_id: orNum(), depart_id: orNum(), new_depart_id: orNum(), abnormal_type: orNum() }
  /** As the requests themselves look for those who decide: about a newcomer the head of his department does. */
  function planFor(
    me: Member,
    type: number,
    { staff_id, depart_id, new_depart_id, abnormal_type }: Input<typeof about>,
  ) {
    const isNew = type === ApprovalType.onboarding
    // Who becomes regular may work in another department from then on.
    const to = type === ApprovalType.regularisation ? depart_id : new_depart_id
    const condition = isNew ? { depart_id } : { staff_id, depart_id: to, abnormal_type }
    return approvals.planFor(me, type as ApprovalType, condition)
  }

  const described = service.get(
    'desktop/hr.StaffApproval/initiateApproval',
    { type: num, ...about },
    (me, { type, ...given }) => {
      const kind = approvals.kinds.find(me.customer_id, type) ?? refuse('该审批不存在')
      const methods = planFor(me, type, given).steps.map(({ method }) => METHOD_NAMES[method])
      return {
        icon_path: approvals.kinds.icon(kind),
        approval_describe: kind.approval_describe,
        approval_method_describe: [...new Set(methods)].join('、'),
      }
    },
  )
  service.post(
    'desktop/hr.Staff/getApprovalHeaderList',
    { approval_type: num, ...about },
    (me, { approval_type, ...given }) => {
      const plan = planFor(me, approval_type, given)
      return { default_approver: plan.steps.flatMap((step) => step.people), default_cc: plan.copies }
    },
  )

  return { described }
}
