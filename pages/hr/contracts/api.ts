/*
 * Carries the requests about staff contracts: lists of signed, unsigned and recorded ones, their
 * forms, and the actions on one or many. Several addresses serve twice, where a GET brings what a
 * form needs and a POST to the same address carries out the action. Replies for lists and forms
 * often include the choice lists of `HrLists`, so a screen can fill its filters or fields from the
 * same answer.
 */
import type { Id } from '@bridge'
import type { DepartmentEntry, HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { Contract } from '../file/contract.ts'
import type { ContractRecord, RecordsQuery } from './records.ts'
import type { SignedContract, SignedQuery } from './signed.ts'
import type { Term } from './questions.ts'
import type { Unsigned, UnsignedContractQuery } from './unsigned.ts'

const base = '/desktop/hr.StaffContract'

export type SignedReply = HrLists & {
  list: { data: SignedContract[]; total: number }
  admin_user_list: { admin_user_id: number; name: string }[]
}
/**
 * Reads a list although it posts; the query travels as the body.
 */
export const queryStaffContractList = (query: SignedQuery) => httpPost<SignedReply>(`${base}/list`, query)
/**
 * The rows are of another type here, so `list` is taken out before it is declared anew. Simply
 * adding it would demand rows that are both types at once.
 */
export type RecordsReply = Omit<SignedReply, 'list'> & {
  list: { data: ContractRecord[]; total: number }
  /** Who can mind the ends of contracts. */
  server_user_list: { admin_user_id: number; name: string }[]
  contract_template_list: { template_id: string; template_name: string }[]
}
export const fetchContractSignLogList = (query: RecordsQuery) =>
  httpGet<RecordsReply>(`${base}/contractSignLogList`, query)
/**
 * Takes the same query as `fetchContractSignLogList`, so a file can be asked for with the filters
 * that the list has.
 */
export const exportSignedContractData = (query: RecordsQuery) =>
  httpGet<MadeFile>('/desktop/excel.Excel/exportSignedContractData', query)
export const batchSignedContractDimission = (form: FormData) =>
  httpPost('/desktop/excel.Excel/batchSignedContractDimission', form)
export const batchDeleteContract = (body: { staff_contract_id: Id[] }) =>
  httpPost(`${base}/batchDeleteContract`, body)
/**
 * Only reads who minds a department's contracts, in spite of its address; `info` is null where
 * there is nobody.
 */
export const fetchWarningServer = (query: { depart_id: Id }) =>
  httpGet<{ info: { server_user_id: number } | null }>(`${base}/changeWarningServer`, query)
/**
 * Either the department or the signed contract says what is meant. All three keys are required, so
 * the one that doesn't apply is sent as an empty string.
 */
export const changeWarningServer = (body: { server_user_id: Id; depart_id: Id; contract_sign_id: Id }) =>
  httpPost(`${base}/changeWarningServer`, body)
export const processContract = (body: { staff_contract_id: Id; is_renew: Id; is_delete: Id }) =>
  httpPost(`${base}/processContract`, body)

export type UnsignedReply = HrLists & { list: { data: Unsigned[]; total: number } }
export const fetchUnsignedContractList = (query: UnsignedContractQuery) =>
  httpGet<UnsignedReply>(`${base}/unsignedContractList`, query)

/** How many people of a department have a contract, and how many contracts end soon. */
export interface Situation extends DepartmentEntry {
  employees_num: number
  signed_num: number
  unsigned_num: number
  about_to_end_num: number
}
/**
 * Posts without a body. The two dates come back beside the rows and apply to the reply as a whole.
 */
export const contractGeneralSituation = () =>
  httpPost<{ list: Situation[]; end_date_start: string; end_date_end: string }>(
    `${base}/contractGeneralSituation`,
  )

export const fetchBatchRenewSignContractForm = () => httpGet<HrLists>(`${base}/batchRenewSignContract`)
/**
 * Goes by contracts that exist already, whereas `batchSignContract` goes by people and needs no
 * contract id.
 */
export const batchRenewSignContract = (body: Term & { staff_contract_id: Id[] }) =>
  httpCreate(`${base}/batchRenewSignContract`, body)
export const batchSignContract = (body: Term & { staff_id: Id[] }) =>
  httpCreate(`${base}/batchSignContract`, body)
export const batchDimissionContract = (body: { staff_contract_id: Id[]; contract_dimission_date: string }) =>
  httpPost(`${base}/batchDimissionContract`, body)
export const batchChangeContractType = (body: { staff_contract_id: Id[]; contract_type: Id }) =>
  httpPost(`${base}/batchChangeContractType`, body)

export const fetchCreateContractForm = () => httpGet<HrLists>(`${base}/createContract`)
/**
 * `object` lets any form through, so the compiler won't notice a missing field here or in
 * `editContract`.
 */
export const createContract = (contract: object) => httpCreate(`${base}/createContract`, contract)
/**
 * Brings the contract and the choice lists in one object, with the contract under `info`.
 */
export const fetchEditContractForm = (query: { staff_contract_id: Id }) =>
  httpGet<HrLists & { info: Contract }>(`${base}/editContract`, query)
/**
 * The contract's own id has to be in the object; `askContract` adds it.
 */
export const editContract = (contract: object) => httpPost(`${base}/editContract`, contract)
