import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'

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
export const addConfirmTemplate = (body: SentTemplate) => httpCreate(template('addConfirmTemplate'), body)
export const editConfirmTemplate = (body: SentTemplate & { pay_confirm_template_id: Id }) =>
  httpPost(template('editConfirmTemplate'), body)
export const useConfirmTemplate = (body: { pay_confirm_template_id: Id }) =>
  httpPost(template('useConfirmTemplate'), body)
export const deleteConfirmTemplate = (body: { pay_confirm_template_id: Id }) =>
  httpPost(template('deleteConfirmTemplate'), body)

export interface ItemAmount {
  field_id: Id
  salary: number
}
/** What people of a grade earn. */
export interface SalaryLevel {
  level_id: Id
  name: string
  content: ItemAmount[]
}
export interface OfferedTemplate {
  pay_confirm_template_id: Id
  template_name: string
  template_item: { field_id: Id; name: string }[]
}
/** What somebody is, and what he earns on probation and after it, if that has been set. */
interface Earned {
  employee_status: Id
  probation_item?: ItemAmount[]
  regular_item?: ItemAmount[]
}
/** How that is now, and from each later day on which it is to change. */
export interface Paid extends Earned {
  planned?: ({ from: string } & Earned)[]
}
export type PresentSalary = Required<Paid> & { pay_confirm_template_id: Id }
/** What a salary is set with, and whom it is for. */
export interface SalaryForm<Info = object> {
  info: Info & {
    real_name: string
    depart_id: Id
    depart_name: string
    post_name: string
    entry_time: string
    employee_status: Id
  }
  template_list: OfferedTemplate[]
}

const setting = '/desktop/hr.Staff/confirmSalary'
const change = '/desktop/hr.StaffChangeSalary/handleChangeSalary'
export const fetchConfirmSalaryForm = (query: { staff_id: Id }) =>
  httpGet<SalaryForm<{ employee_type_name: string; employee_status_name: string }>>(setting, query)
export const fetchHandleChangeSalaryForm = (query: { staff_id: Id }) =>
  httpGet<SalaryForm<{ employee_type_cn: string; employee_status_cn: string } & PresentSalary>>(change, query)
/** Both take a form with files where somebody has to agree. */
export const confirmSalary = (salary: object) => httpCreate(setting, salary)
export const handleChangeSalary = (salary: object) => httpCreate(change, salary)
export const fetchPaySalaryLevelDictionary = () =>
  httpGet<SalaryLevel[]>('/desktop/customer.CustomerPaySalaryLevel/dictionary')
