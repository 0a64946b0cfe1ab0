import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'

/** Applications. The catalogue itself is in the core, since others show it as well. */

/** `used_list` holds the keys of the chosen ones in their order, joined by commas. */
export const editIconSetting = (body: { used_list: string }) =>
  httpPost<{ used_list: string }>('desktop/staff.IconSetting/Edit', body)

/** To-dos. */

export interface AgencyMatter {
  agency_matters_id: number
  content: string
  /** When it is due. */
  date: string
  /** Whose contracts it is about. */
  contract_staff_id?: Id
}
/** `is_complete` is 1 for those that are done; `order` 1 begins with the oldest, 2 with the newest. */
export const fetchAgencyMattersList = (query: {
  page?: number
  page_size: number
  is_complete: 0 | 1
  order: 1 | 2
  content?: string
}) =>
  httpGet<{ agency_matters_list: { data: AgencyMatter[]; total: number } }>(
    'desktop/hr.AgencyMatters/list',
    query,
  )
export const addAgencyMatters = (body: Omit<AgencyMatter, 'agency_matters_id'>) =>
  httpCreate('desktop/hr.AgencyMatters/add', body)
/** One id, or several joined by commas. */
export const completeAgencyMatters = (body: { agency_matters_id: Id }) =>
  httpPost('desktop/hr.AgencyMatters/complete', body)
export const deleteAgencyMatters = (body: { agency_matters_id: Id }) =>
  httpPost('desktop/hr.AgencyMatters/delete', body)

/** What the company has published. */

export interface CompanyNotice {
  customer_notice_staff_id: Id
  notice_title: string
  create_time: string
  /** 2 when the person has read it. */
  read_status: Id
}
export const fetchCustomerNoticeList = (query: {
  page_size: number
  notice_title: string
  notice_type_id: string
}) => httpGet<{ list: { data: CompanyNotice[] } }>('desktop/staff.CustomerNotice/List', query)

export interface SystemMessage {
  /** Of the notice or institution, as this person got it. */
  id: Id
  title: string
  /** 1 is a notice, 2 an institution. */
  field_type: Id
  field: string
  field_name: string
  /** The service spells it so. */
  relaese_time: string
}
export const fetchMessageIndexTop = (query: { page_size?: number; notice_type_id?: '0'; title?: string }) =>
  httpGet<{ list: SystemMessage[]; total: number }>('desktop/staff.Message/indexTop', query)
