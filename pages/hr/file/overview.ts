/** Who an employee is, as his file begins. Words are empty where nothing is known. */
export interface Overview {
  info: {
    staff_id: number
    real_name: string
    avatar: string
    mobile: string
    sex: number
    birth: string
    depart_cn: string
    post_cn: string
    employee_type_cn: string
    employee_status_cn: string
    education_cn: string
    school: string
    native_province_cn?: string
    native_city_cn?: string
    working_years: number
    /** How long he has been here, in words. */
    si_ling: string
    marriage: number
    marriage_cn?: string
    dimission_time?: string
    dimission_reason?: number | string
    dimission_reason_cn?: string
    staffJob: {
      code: string
      work_phone?: string
      work_mailbox?: string
      /** He has proved who he is. */
      is_auth?: number
      /** He uses the client. */
      is_open_client?: number
      social_risk_info?: unknown
      expect_dimission_date?: string
    } | null
  }
  /** Stands above how he came along. */
  list_top?: string
  list?: { id: number; date: string; describe: string }[]
}
