import { array, nullish, pipe, string, transform, union, number } from 'valibot'
import { orDate, orNum, orText } from '../../input.ts'

const texts = pipe(
  nullish(array(union([string(), number()])), []),
  transform((values) => values ?? []),
)

/** What a company keeps of each employee, beside his place, his state and what is below him. */
export const employeeFields = {
  /** The number that the company gave him. */
  code: orText(),
  sex: orNum(),
  birth: orDate,
  birth_lunar: orNum(),
  name_used_before: orText(),
  english_name: orText(),
  id_card_type: orNum(1),
  id_card: orText(),
  id_card_effect: orDate,
  id_card_validity: orDate,
  /** The document never expires. */
  is_long: orNum(),
  marriage: orNum(),
  bred: orNum(),
  nation: orNum(),
  face: orNum(),
  native_city_ids: texts,
  native_city_cns: texts,
  city_ids: texts,
  city_cns: texts,
  census_register: orNum(),
  permanent_address: orText(),
  first_working_time: orDate,
  specialty: orText(),
  health_certificate_start: orDate,
  health_certificate_validity: orDate,

  customer_contract_company_id: orNum(),
  job_id: orNum(),
  work_city_ids: texts,
  work_city_cns: texts,
  work_location: orText(),
  salary_type: orNum(),
  probation_type: orNum(),
  to_formal_time: orDate,
  company_age_start_time: orDate,
  dimission_reason: orNum(),
  dimission_time: orDate,
  /** 1 for somebody who left and is not to come back. */
  is_black: orNum(),
  is_retire: orNum(),
  retire_time: orDate,
  policy_enjoy_date_start: orDate,
  policy_enjoy_date_end: orDate,

  /** Where the company reaches him, when it isn't the number that he signs in with. */
  company_mobile: orText(),
  qq: orText(),
  wechat_number: orText(),
  mailbox: orText(),
  current_address: orText(),
  urgent_contact: orText(),
  urgent_contact_number: orText(),
  urgent_relation: orText(),
  work_phone: orText(),
  work_qq: orText(),
  work_wechat_number: orText(),
  work_mailbox: orText(),

  bank_card_no: orText(),
  bank_name: orText(),
  bank_card_deposit_bank: orText(),
  bank_card_opening_city: orText(),
  /** Whether the first payments are made in this city: 1, 0, or nothing while nobody has said. */
  personal_social_security_account: orText(),
  is_local_first_payment: orText(),
  personal_provident_fund_account: orText(),
  is_local_first_payment_of_provident_fund: orText(),

  /** His highest degree, and his present contract. */
  education: orNum(),
  school: orText(),
  education_major: orText(),
  education_type: orNum(),
  education_full_time: orNum(),
  contract_no: orText(),
  contract_type: orNum(),
  contract_period: orNum(),
  contract_company_id: orNum(),
  contract_start_time: orDate,
  contract_end_time: orDate,
  contract_signing_date: orDate,

  remarks_job: orText(),
  /** When he was asked to use the client, and to register what the department must know. */
  invite_time: orText(),
  register_time: orText(),
  /** His answers to the company's own fields, as JSON. */
  custom: orText(),
}
