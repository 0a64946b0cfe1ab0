import type { Id } from '@bridge'
import { httpGet, httpPost } from '@/core/http.ts'

/** A selection of pay items that are set together. */
export interface SalaryTemplate {
  pay_confirm_template_id: Id
  template_name: string
  /** 1 for the one that the company always has, and for the one that it uses. */
  default: number
  used: number
  /** JSON text. */
  template_item: string
}
/** A pay item as the form of a template offers it. */
export interface TemplateItem {
  field_id: Id
  pay_item_id: Id
  name: string
  /** 1 for what is set for each employee. */
  belong: number
  check: number
}

const template = (call: string) => `/desktop/customer.CustomerPayStaff/${call}`
export const fetchConfirmTemplateList = () =>
  httpGet<{ list: { data: SalaryTemplate[] } }>(template('confirmTemplateList'))
export const fetchAddConfirmTemplateForm = () =>
  httpGet<{ template_item_list: TemplateItem[] }>(template('addConfirmTemplate'))
export const fetchEditConfirmTemplateForm = (query: { pay_confirm_template_id: Id }) =>
  httpGet<{
    info: { template_name: string; template_item: { field_id: Id }[] }
    template_item_list: TemplateItem[]
  }>(template('editConfirmTemplate'), query)

interface SentTemplate {
  template_name: string
  template_item: string
}
export const addConfirmTemplate = (body: SentTemplate) => httpPost(template('addConfirmTemplate'), body)
export const editConfirmTemplate = (body: SentTemplate & { pay_confirm_template_id: Id }) =>
  httpPost(template('editConfirmTemplate'), body)
export const useConfirmTemplate = (body: { pay_confirm_template_id: Id }) =>
  httpPost(template('useConfirmTemplate'), body)
export const deleteConfirmTemplate = (body: { pay_confirm_template_id: Id }) =>
  httpPost(template('deleteConfirmTemplate'), body)
