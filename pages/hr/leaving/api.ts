/*
 * Wraps the service calls around employees who leave, from the lists and the resignation form to
 * confirming, cancelling and rehiring. Many come in pairs on one path: a GET fetches what a form
 * needs and a second call sends the form back. The functions keep no state and hand on what the
 * HTTP helpers return. Reply types are promises to the compiler only; nothing here checks them at
 * run time.
 */
import type { Id } from '@bridge'
import type { DictionaryEntry, HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { EmployeeKnown } from '../EmployeeHead.vue'
import type { Handover, ResignRiskReport } from './handover.ts'
import type { BackToJobForm } from './re-hire.ts'
import type { Confirmation, HandleDimissionForm, LeavingContract } from './resignation.ts'
import type { DimissionListQuery, Resigned } from './resigned.ts'

/**
 * Shared by the calls for leaving; the three under `Workbenches` at the end spell out their own
 * paths.
 */
const base = '/desktop/hr.StaffDimission'

export type ResignedReply = HrLists &
  MadeFile & { list: { data: Resigned[]; total: number }; open_black_list?: Id }
/**
 * An export goes to the same path as the list with `is_export` added, and so the reply type covers
 * a made file as well as rows.
 */
type Query = DimissionListQuery & { is_export?: 1 }
export const fetchDimissionWaitList = (query: Query) => httpGet<ResignedReply>(`${base}/waitList`, query)
export const fetchStaffDimissionList = (query: Query) => httpGet<ResignedReply>(`${base}/list`, query)
export const fetchDimissionList = (query: Query) => httpGet<ResignedReply>(`${base}/dimissionList`, query)

interface About {
  staff_id: Id
}
export type ResignationReply = HrLists & {
  info: EmployeeKnown & { depart_id: Id }
  inherit_info?: { desc: string }
  open_black_list?: Id
  approval_switch?: { approval_out_require: number }
}
export const fetchHandleDimissionForm = (query: About) =>
  httpGet<ResignationReply>(`${base}/handleDimission`, query)
/**
 * The body is a plain `object`, so the compiler doesn't check its fields; the caller answers for
 * them.
 */
export const handleDimission = (form: object) => httpCreate(`${base}/handleDimission`, form)

export const fetchEditDimissionForm = (query: About) =>
  httpGet<HrLists & { info: EmployeeKnown; dimission_info: HandleDimissionForm & { approval_status: Id } }>(
    `${base}/editDimission`,
    query,
  )
/**
 * Fields may be left out, but `About` makes `staff_id` compulsory.
 */
export const editDimission = (body: Partial<HandleDimissionForm> & About) =>
  httpPost(`${base}/editDimission`, body)

export const fetchConfirmDimissionForm = (query: About) =>
  httpGet<
    HrLists & {
      info: EmployeeKnown & { is_black: Id }
      dimission_info: Confirmation
      open_black_list?: Id
      inherit_info?: { can_inherit: Id; desc: string }
      contract_info?: { list: LeavingContract[] }
    }
  >(`${base}/confirmDimission`, query)
export const confirmDimission = (body: object) => httpPost(`${base}/confirmDimission`, body)
/**
 * `staff_id` is a list here. One contract type and one date go with all the ids, so employees who
 * need different ones take separate calls.
 */
export const batchConfirmDimission = (body: {
  staff_id: Id[]
  dimission_contract_type: Id
  cancel_contract_date: string
}) => httpPost(`${base}/batchConfirmDimission`, body)

/**
 * The statuses that somebody may have once he stays; giving up and cancelling both send one back
 * as `employee_status`.
 */
interface Staying {
  employee_status_list: DictionaryEntry[]
}
/**
 * Unlike the form for cancelling, this one is fetched without naming an employee.
 */
export const fetchGiveUpDimissionForm = () => httpGet<Staying>(`${base}/giveUpDimission`)
export const giveUpDimission = (body: About & { employee_status: Id }) =>
  httpPost(`${base}/giveUpDimission`, body)
export const fetchCancelDimissionForm = (query: About) =>
  httpGet<Staying & Pick<EmployeeKnown, 'employeeType'>>(`${base}/cancelDimission`, query)
export const cancelDimission = (body: About & { employee_status: Id }) =>
  httpPost(`${base}/cancelDimission`, body)

/**
 * Goes out as a GET, so its values travel in the query and not in a body.
 */
export const removeBlack = (query: About & { is_black?: 1 }) => httpGet(`${base}/removeBlack`, query)
export const fetchBackToJobForm = (query: About) =>
  httpGet<HrLists & { info: BackToJobForm }>(`${base}/backToJob`, query)
export const backToJob = (body: BackToJobForm & About) => httpCreate(`${base}/backToJob`, body)
/**
 * Takes `staff_dimission_id`, where the calls around it take `staff_id`.
 */
export const sendRecallNotice = (body: { staff_dimission_id: Id }) =>
  httpPost(`${base}/sendRecallNotice`, body)

export const fetchResignRisk = (query: About) =>
  httpGet<ResignRiskReport>('/desktop/hr.Workbenches/resignRisk', query)
/**
 * `approval` may be missing, so check for it before reading its counts.
 */
export const fetchResignRiskDimission = (query: About) =>
  httpGet<{ approval?: { total: number; remaining: number } }>(
    '/desktop/hr.Workbenches/resignRiskDimission',
    query,
  )
export const resignTransfer = (body: Handover) => httpPost('/desktop/hr.Workbenches/resignTransfer', body)
