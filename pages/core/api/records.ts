/** Records of the service that the whole client keeps. */

export interface StaffRecord {
  staff_id: number
  staff_account_id: number
  customer_id: number
  real_name: string
  avatar: string
  mobile: string
  [more: string]: unknown
}

export interface Company {
  customer_id: number
  customer_name: string
  logo: string
  depart_cn?: string
  depart_id?: number
  post_cn?: string
}

export interface SignInReply {
  'X-Token': string
  Myinfo: { staff: StaffRecord; customer: Company; is_attendance_group: number }
}
