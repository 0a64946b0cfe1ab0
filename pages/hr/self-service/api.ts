import { httpPost } from '@/core/http.ts'

/** How people are invited to use the client. */
export interface ClientInvitation {
  customer_invitation_code: string
  expires_time: string
  /** The picture of the code that leads to the link. */
  qr_code: string
  short_ink: string
}
export const getIdentifyingCode = (body: { reset: 0 | 1 }) =>
  httpPost<ClientInvitation>('/desktop/hr.Staff/GetIdentifyingCode', body)

export interface OpeningStatistics {
  is_open: number
  not_open: number
  /** Who doesn't follow the official account. */
  bot_bind: number
  /** Applications from outside that wait. */
  non_staff_apply_num: number
  /** 1 where people from outside may apply, 2 where they may not. */
  is_apt_white_list_reg: number
}
export const getOpeningStatistics = () =>
  httpPost<OpeningStatistics>('/desktop/hr.Staff/GetOpeningStatistics')
export const editIsSptWhiteListReg = (body: { is_apt_white_list_reg: number }) =>
  httpPost('/desktop/hr.Staff/EditIsSptWhiteListReg', body)
