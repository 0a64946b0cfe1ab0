/*
 * Sends the requests behind birthday and entry-date greetings and gives each reply its type. The
 * two occasions have separate addresses for their lists and counts but share row and count types,
 * so one screen definition can serve both. Template content, sending and the log tell them apart
 * by `care_type` instead. What comes from `occasions.ts` is types alone, which matters because
 * that module imports these functions at run time.
 */
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { MadeFile } from '@/kit/files/save-reply.ts'
import type { PageQuery } from '@/kit/list/list.ts'
import type { CareListEntry, CareListQuery } from './occasions.ts'
import type { CareSendLogQuery, CareSendRecord } from './sent.ts'

const base = '/desktop/hr.StaffCare'
type Rows<Row> = { list: { data: Row[]; total: number } }

/** How many people have their day when. */
export interface CareStatistics {
  today: number
  cur_week: number
  cur_month: number
  last_month: number
  next_month: number
}
export const fetchBirthList = (query: CareListQuery & PageQuery) =>
  httpGet<Rows<CareListEntry>>(`${base}/birthList`, query)
export const fetchEntryList = (query: CareListQuery & PageQuery) =>
  httpGet<Rows<CareListEntry>>(`${base}/entryList`, query)
export const fetchBirthStatis = () => httpGet<CareStatistics>(`${base}/birthStatis`)
export const fetchEntryStatis = () => httpGet<CareStatistics>(`${base}/entryStatis`)
/**
 * Posts to the address that `fetchBirthList` reads; `is_export: 1` asks for a file in place of
 * rows. It stands after the spread, so nothing in `query` can override it.
 */
export const exportBirthList = (query: Omit<CareListQuery, 'depart_id'>) =>
  httpPost<MadeFile>(`${base}/birthList`, { ...query, is_export: 1 })

/** How many templates the company has, of whatever kind. */
export const countCareTemplates = () =>
  httpGet<{ total: number } | null>('/desktop/hr.StaffCareTemplate/list', {
    type: 2,
    page: 1,
    page_size: 999,
  })

export interface CareTemplate {
  template_id: number
  template_name: string
  content: string
  template_img?: string
  /** Markup that lies over the picture. */
  h5_content?: string
}
/** `is_msg` is 1 for an SMS and 2 for a page. */
export const fetchTemplateContent = (query: { care_type: number; is_msg: 1 | 2 }) =>
  httpGet<CareTemplate[] | null>(`${base}/getTemplateContent`, query)
export const checkCanSendPlatform = (body: { staff_ids: number[] }) =>
  httpPost(`${base}/checkCanSendPlatform`, body)
/**
 * The compiler doesn't tie the optional `release_time` to `release_type`, so the caller has to
 * keep the two in step.
 */
export interface CareSendRequest {
  staff_ids: number[]
  care_type: number
  send_type: number
  release_type: number
  release_time?: string
  template_id: number
}
export const sendCareMsg = (body: CareSendRequest) => httpCreate(`${base}/sendCareMsg`, body)

export const fetchSendList = (query: CareSendLogQuery & PageQuery & { care_type: number }) =>
  httpGet<Rows<CareSendRecord>>(`${base}/sendList`, query)
