/*
 * Holds the requests about employees who become regular: listing them, settling one or many,
 * revoking that, and moving the planned day. The functions only put the call together and hand
 * back its result.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { Beginner, BeginnerQuery } from './beginners.ts'

const base = '/desktop/hr.StaffTurnRegular'

export const fetchTurnRegularList = (query: BeginnerQuery) =>
  httpGet<{ data: Beginner[]; total: number }>(`${base}/list`, query)

export type RegularisationReply = HrLists & {
  info: Beginner
  approval_switch?: { approval_turn_require: number }
}
/**
 * Fetches the form from the same path to which handleInduction sends it.
 */
export const fetchHandleInductionForm = (query: { staff_id: Id }) =>
  httpGet<RegularisationReply>(`${base}/handleInduction`, query)
export const handleInduction = (form: object) => httpCreate(`${base}/handleInduction`, form)
export const batchHandleInduction = (rows: readonly object[]) =>
  httpPost(`${base}/batchHandleInduction`, rows)
export const revokeTurnRegular = (body: { staff_id: Id }) => httpPost(`${base}/revoke`, body)
/**
 * Moves several people to one and the same day.
 */
export const moveFormalDate = (query: { staff_id: Id[]; expect_to_formal_time: string }) =>
  httpGet(`${base}/batchModifyToFormalDate`, query)
