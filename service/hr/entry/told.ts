import { only } from '../../ground/fields.ts'
import { FULL_TIME, PROBATION } from '../../people/directory.ts'
import { type EmployeeChanges, isFilled } from '../employees/employees.ts'
import { IdDocument } from '../employees/id-documents.ts'
import { answersFilled, answersIn, ownAnswers } from '../registration/custom-fields.ts'
import { registrationFields, RegistrationState } from './candidate-fields.ts'
import type { Candidate } from './candidates.ts'

// What is written down of somebody who is to come, and what of it goes into his file.

/** Where he works and on which terms. */
export const placeOf = (one: Candidate): EmployeeChanges => ({
  depart_id: one.depart_id || undefined,
  post_id: one.post_id || undefined,
  job_id: one.job_id,
  employee_type: one.employee_type || FULL_TIME,
  employee_status: one.employee_status || PROBATION,
  entry_time: one.entry_time,
  customer_contract_company_id: one.customer_contract_company_id,
  salary_type: one.salary_type,
  work_location: one.work_location,
  probation_type: one.probation_type,
  to_formal_time: one.expect_to_formal_time,
  company_age_start_time: one.company_age_start_time || one.entry_time,
})

const { person, card, social, contact, job } = registrationFields
const TOLD = Object.keys({
  ...{ ...person, ...card, ...social, ...contact, ...job },
  ...{ custom: '', is_auth: 0, social_risk_info: '' },
}) as (keyof Candidate)[]

/** What is told here and stands in files, too. */
export const HIS = ['real_name', 'mobile', 'sex', 'mailbox', ...TOLD] as const
export const isSigned = ({ register_status }: Candidate) => register_status >= RegistrationState.filledIn

/** All of it by its names, with the company's own fields one by one. */
export const allToldBy = (one: { custom?: string }) => ({
  ...only(one, HIS),
  ...ownAnswers(one.custom ?? ''),
  custom: '',
})

/** Of those who registered before the names were kept, all counts that they have filled in, until it is confirmed. */
function namesOfOwn(one: Candidate): string[] {
  if (one.wrote || one.register_status !== RegistrationState.filledIn) return one.wrote ?? []
  const filled = Object.entries(allToldBy(one)).filter(([, value]) => isFilled(value))
  return ['id_card_type', ...filled.map(([name]) => name)]
}
/** With those that he has written now. */
export const withNames = (one: Candidate | undefined, wrote: string[]) => [
  ...new Set([...(one ? namesOfOwn(one) : []), ...wrote]),
]

/** What is his own word here, or personnel's. */
export function ownWords(one: Candidate): EmployeeChanges & { custom: string } {
  const names = namesOfOwn(one)
  const told: EmployeeChanges = only(
    one,
    HIS.filter((name) => names.includes(name)),
  )
  if ('id_card_type' in told) told.id_card_type ||= IdDocument.other
  const answers = answersIn(one.custom).filter(({ k }) => names.includes(`custom_${k}`))
  return { ...told, custom: JSON.stringify(answers) }
}

/** What goes into his file: of somebody who has one only what is new, otherwise all that is known of him. */
export const forFile = (one: Candidate): EmployeeChanges => ({
  ...placeOf(one),
  ...(one.hired || one.worked_as
    ? ownWords(one)
    : { sex: one.sex, mailbox: one.mailbox, ...(isSigned(one) && filledIn(one)) }),
})
function filledIn(one: Candidate): EmployeeChanges {
  const filled = TOLD.filter((name) => isFilled(one[name]))
  return {
    ...Object.fromEntries(filled.map((name) => [name, one[name]])),
    id_card_type: one.id_card_type || IdDocument.other,
    custom: answersFilled(one.custom),
  }
}
