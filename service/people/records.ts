import type { Account, Company, People, Staff } from './directory.ts'

/** What the client keeps of the signed-in person and of the company that he works in. */
export const staffRecord = (staff: Staff) => ({
  staff_id: staff.staff_id,
  staff_account_id: staff.staff_account_id,
  customer_id: staff.customer_id,
  real_name: staff.real_name,
  avatar: staff.avatar,
  depart_id: staff.depart_id,
  depart_name: staff.depart_name,
  post_name: staff.post_name,
  entry_time: staff.entry_date,
})

export const companyRecord = (company: Company, staff?: Staff) => ({
  customer_id: company.customer_id,
  customer_name: company.customer_name,
  logo: company.logo,
  depart_cn: staff?.depart_name ?? '',
  depart_id: staff?.depart_id ?? 0,
  post_cn: staff?.post_name ?? '',
})

/** The person in the company that he works in at the moment; nothing before he is in one. */
export function presentWork(people: People, { staff_account_id, customer_id, mobile }: Account) {
  const staff = people.staffOf(staff_account_id, customer_id)
  const company = people.company(customer_id)
  if (!staff || !company) return undefined
  return {
    staff: { ...staffRecord(staff), mobile },
    customer: companyRecord(company, staff),
    is_attendance_group: Number(people.attends(staff)),
  }
}

/** What the service tells a client itself: that its person works in another company now, has signed in elsewhere, or is gone. */
export const ClientNotice = { switched: 99, elsewhere: 100, cancelled: 101 } as const

/** Tells the windows of a person that he works in another company now, or with 0 in none. */
export const companyChanged = (customer_id: number, request_id = '') => ({
  action: 'message_notice',
  notice_data: { type: ClientNotice.switched, customer_id, request_id },
})
