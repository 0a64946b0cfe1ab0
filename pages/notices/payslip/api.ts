import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'

/** Whose pay slip it is. */
export interface Owner {
  avatar: string
  real_name: string
  customer_name: string
  mobile: string
}
/** What somebody was paid in a month. Flags are 1 or 0. */
export interface PaySlip {
  info: {
    staff_pay_slip_id: string
    staff_pay_sheet_id: Id
    pay_sheet_name: string
    month: string
    paid_salary: string
    salary_payable: string
    /** The values of the columns, in the order of their names. */
    serialize_field: string[]
    receive_status: number
    /** The service shows no amounts any more, or not before the slip is received. */
    is_hide: number
    is_sign_to_see: number
    /** Seconds until then. */
    hide_time_left: number
    is_see: number
    is_sign: number
    is_face_auth: number
  }
  header_list: string[]
}
export interface PaySlipMonth {
  staff_pay_slip_id: string
  staff_pay_sheet_id: Id
  month: string
}
interface PaySlipQuestion {
  create_time: string
  content: string
  back_time: string
  back_content: string
}

const call = (name: string) => `/desktop/payslip.StaffPaySlip/${name}`
interface One {
  staff_pay_slip_id: Id
}
interface Unlocked extends One {
  token: string
}
export const getStaffMessages = (query: One) => httpGet<{ info: Owner }>(call('inputPassword'), query)
export const inputPassword = (body: One & { password: string }) =>
  httpPost<{ token: string }>(call('inputPassword'), body)
export const forgetPassword = (body: {
  mobile: string
  sms: string
  password: string
  confirm_password: string
}) => httpPost(call('forgetPassword'), body)

export const payslipDetails = (query: Unlocked) => httpGet<PaySlip>(call('payslipDetails'), query)
export const staffPaySlipList = () => httpGet<{ list: PaySlipMonth[] }>(call('staffPaySlipList'))
export const receivePaySlip = (body: Unlocked & { sign: string }) => httpPost(call('receive'), body)
export const feedback = (body: One & { content: string }) =>
  httpCreate('/desktop/staff.Feedback/feedback', body)
export const feedbackReply = (query: One) =>
  httpGet<{ list: PaySlipQuestion[] }>(call('feedbackReply'), query)
