/*
 * Calls the server for electronic contracts: templates and their blanks, the contracts made from
 * them, and the log of sendings. The type given to a call is that of data in its reply, as
 * sendContracts shows when it reads known.data.keys. Some functions share an address and differ by
 * a flag: a list and its export, or filling in a contract and previewing it. checkRecipients comes
 * before a sending and supplies what checkSending asks about.
 */
import type { Id } from '@bridge'
import type { ContractCompany, HrLists } from '@/core/api/records.ts'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { EsignSendLog, EsignSendLogQuery } from './sends.ts'
import type { ContractSignTask, ContractSignTaskQuery } from './tasks.ts'
import type { ContractFillKey, ContractTemplate, ContractTemplateQuery, EsignFillSheet } from './templates.ts'

const base = '/desktop/esign.ContractTemplate'
/**
 * Rows and their total stand below info; what a list brings besides, such as the choices for its
 * filters, stands next to info.
 */
type Page<Row> = { info: { data: Row[]; total: number } }

export const fetchContractTemplateList = (query: ContractTemplateQuery) =>
  httpGet<Page<ContractTemplate> & { contract_company_list: ContractCompany[] }>(`${base}/getList`, query)
/** With somebody, what his file knows stands in the blanks already: as he is on the contract's first day. */
export const fetchContractFillKeys = (query: {
  template_id: string
  staff_id?: Id
  contract_start_time?: string
}) =>
  httpGet<{
    contract_no: string
    doc_title: string
    initiator_auto_sign: string
    participants_in_type: Id
    keys: ContractFillKey[]
  }>(`${base}/getFillKeys`, query)
/**
 * is_view comes after the spread, so a value in the contract can't replace it. The '' here and the
 * 1 in previewContract are what tells the two bodies apart.
 */
export const fillKeys = (contract: object) => httpCreate(`${base}/fillKeys`, { ...contract, is_view: '' })
/** The contract as it would be sent. */
export const previewContract = (contract: object) =>
  httpPost<{ viewpdf_url: string }>(`${base}/fillKeys`, { ...contract, is_view: 1 })
export const exportEsignUploadTemplate = (body: {
  template_id: string
  keys: readonly ContractFillKey[]
  staff_ids: readonly Id[]
  doc_title: string
  contract_start_time: string
}) => httpPost<MadeFile>('/desktop/excel.Excel/exportEsignUploadTemplate', body)
export const checkEsignStaffMobile = (form: FormData) =>
  httpPost<EsignFillSheet>('/desktop/excel.Excel/checkEsignStaffMobile', form)
/** Somebody who is to get a contract. */
export interface Recipient {
  staff_id: number
  real_name: string
  /** Since when he has one that isn't signed by both sides yet; empty without one. */
  began: string
  /**
   * Where this is falsy, checkSending counts 证件号码 among what is still blank.
   */
  has_id_card: Id
}
export const checkRecipients = (body: { staff_id: readonly Id[] }) =>
  httpPost<Recipient[]>(`${base}/checkRecipients`, body)
/**
 * sendContracts passes the values that all contracts share, template_id and the sheet's fill_data
 * in one body.
 */
export const mutilFillKeys = (contracts: object) => httpCreate(`${base}/mutilFillKeys`, contracts)

export type TasksReply = HrLists &
  Page<ContractSignTask> & {
    contract_template_list: { template_id: string; template_name: string }[]
    sign_status_list: { id: number; name: string; value: string }[]
    can_customer_mark: string
  }
export const fetchDealSignList = (query: ContractSignTaskQuery) =>
  httpPost<TasksReply>(`${base}/dealSignList`, query)
/**
 * Takes the same query as the list, but goes by GET and with excel: 1, for a reply that is a file
 * instead of rows.
 */
export const exportDealSignList = (query: ContractSignTaskQuery) =>
  httpGet<MadeFile>(`${base}/dealSignList`, { ...query, excel: 1 })
export const viewContract = (body: { contract_no: string }) =>
  httpPost<{ url: string }>(`${base}/viewContract`, body)

interface Some {
  /**
   * One id or several go under the same key.
   */
  contract_sign_id: Id | Id[]
}
export const sendUrl = (body: Some) => httpPost(`${base}/sendUrl`, body)
export const sendSignUrlAgain = (body: Some) => httpPost(`${base}/sendSignUrlAgain`, body)
export const reSign = (body: Some) => httpPost(`${base}/reSign`, body)
/** Takes contracts back, or forgets as whom an employee has proved himself. */
export const deleteContractSign = (body: Some | { staff_id: Id }) =>
  httpPost(`${base}/deleteContractSign`, body)
interface Numbers {
  /**
   * A list even for a single contract.
   */
  contract_no: string[]
}
export const initiatorGoSign = (body: Numbers) => httpPost(`${base}/initiatorGoSign`, body)
/** Those that stand among the contracts of their employees are known by their records. */
export const batchDownloadContract = (body: Numbers & { staff_contract_id: Id[] }) =>
  httpPost<MadeFile>(`${base}/batchDownloadContract`, body)

export const fetchSendLogList = (query: EsignSendLogQuery) =>
  httpPost<Page<EsignSendLog> & { admin_user_list: { admin_user_id: number; name: string }[] }>(
    `${base}/sendLogList`,
    query,
  )
interface One {
  send_log_id: number
}
export const fetchErrorLogList = (body: One) => httpPost<Page<Failure>>(`${base}/errorLogList`, body)
/**
 * The flag is export_excel here, not excel as for the tasks.
 */
export const exportErrorLogList = (body: One) =>
  httpPost<MadeFile>(`${base}/errorLogList`, { ...body, export_excel: 1 })
export const markSendLog = (body: One & { remark: string }) => httpPost(`${base}/sendLogStatus`, body)
export interface Failure {
  real_name: string
  mobile: string
  depart_name: string
  error_message: string
}
