import type { Id } from '@bridge'
import { openChildWindow } from '@/core/windows.ts'
import { toast } from '@/core/message.ts'

/** What contracts are made from; the documents themselves are kept in the web console. */
export interface ContractTemplate {
  contract_template_id: number
  template_id: string
  template_name: string
  customer_contract_company_id: number
  customer_contract_company_name: string
  contract_type: number
  contract_type_name: string
  real_name: string
  create_time: string
  local_file: string
}
export interface ContractTemplateQuery {
  customer_contract_company_id: Id
  template_name: string
}

/** A place in a template that is filled in for each contract. */
export interface ContractFillKey {
  key: string
  name: string
  value: string
}

/** What the service has read in a filled sheet. */
export interface EsignFillSheet {
  /** Goes back as it came. */
  fill_data: unknown
  /** How many can be sent. */
  sign_num: number
  header: string[]
  list: string[][]
  /** Why a row can't be sent, beside each; empty for those that can. */
  reasons?: string[]
  /** Who they are that can be sent one. */
  staff_ids?: number[]
}

/** Opens a document in a window of its own, of which there is one for each. */
export function showDocument(url: string | undefined, size = { w: 920, h: 700 }) {
  if (!url) return toast.warning('暂无预览')
  openChildWindow({ type: 'ext-web', url, winId: `chat_file_${url}`, ...size })
}

/** What is said of a template in which nothing can be filled in. */
export const NO_BLANKS = '当前合同未设置控件，请前往B端设置否则无法使用。'
