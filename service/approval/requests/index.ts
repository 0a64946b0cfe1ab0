import { goingOut, overtime } from './away.ts'
import { leave } from './leave.ts'
import type { RequestMeans, RequestType } from './request.ts'
import { staffing } from './staffing.ts'
import { expense, payment, purchase, requisition } from './spending.ts'

/** Every type of request that can be sent. */
export const allRequests = (means: RequestMeans): RequestType[] => [
  leave(means),
  ...goingOut(means),
  overtime(means),
  purchase,
  requisition,
  expense,
  payment,
  staffing(means),
]
