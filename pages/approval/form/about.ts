import type { Id } from '@bridge'
import { currentStaff } from '@/core/session.ts'
import { person } from '@/kit/form/fields.ts'
import { fetchApprovalStaffInfo } from '../api.ts'
import type { ApprovalType } from '../kinds.ts'
import type { Filling } from './request-form.ts'

/** A request about somebody, who may be another than who makes it. */
export interface About {
  applicant: Id
  applicant_name: string
}

/** It begins with the person himself. */
export const aboutMe = (): About => {
  const { staff_id = '', real_name = '' } = currentStaff() ?? {}
  return { applicant: staff_id, applicant_name: real_name }
}

export const applicant = <R extends About>(
  { label }: Pick<Filling<R>, 'label'>,
  { label: name = '申请人（员工姓名）', ...more }: Partial<ReturnType<typeof person<R>>> = {},
) => {
  const placeholder = `请点击选择${label('applicant', name)}`
  return person<R>('applicant', name, { named: 'applicant_name', required: true, placeholder, ...more })
}

/** What is known of somebody, for a kind of request, and where he works on the day that it is about. */
export const knownOf = <R extends object>(
  approval_type: ApprovalType,
  whom: (record: R) => Id | undefined,
  dayOf: (record: R) => string | undefined = () => undefined,
) => ({
  of({ record }: { record: R }) {
    const staff_id = whom(record)
    return staff_id ? { staff_id, approval_type, date: dayOf(record) || undefined } : undefined
  },
  ask: fetchApprovalStaffInfo,
})
