import { currentStaff } from '@/core/session.ts'

/** A request is about the person himself, until he chooses somebody else. */
export function me() {
  const { staff_id = 0, real_name = '' } = currentStaff() ?? {}
  return { applicant: staff_id, applicant_name: real_name }
}
