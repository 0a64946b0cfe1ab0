import { optional, unknown } from 'valibot'
import type { House } from '../house.ts'
import { ids, orText } from '../input.ts'
import type { Approvals } from './approvals.ts'

/** What every form sends beside its own fields. */
const COMMON = {
  approved_by: orText(),
  cc: ids,
  custom: optional(unknown()),
  fullStructure: optional(unknown()),
}

/** The calls that send requests, one for each type. */
export function sending({ service }: House, approvals: Approvals) {
  for (const request of approvals.requests())
    service.post(
      `desktop/approval.StaffApproval/${request.call}`,
      { ...request.fields, ...COMMON },
      (me, { approved_by, cc, ...form }) => ({
        staff_approval_id: approvals.send(me, request, form, { approved_by, cc }),
      }),
    )
}
