import {
  array,
  type InferOutput,
  nullish,
  object,
  type ObjectEntries,
  type ObjectSchema,
  optional,
  pick,
  picklist,
  record,
  string,
} from 'valibot'
import { mobileNumber, mustName } from '../../ground/written.ts'
import { json, must, orDate, orMade, orNum, orText } from '../../input.ts'
import { fileParts, schemasOf, storedFields } from '../employees/employee-fields.ts'
import { isFilled } from '../employees/employees.ts'
import { askedFields, furtherOf } from '../employees/further-fields.ts'

/** How far the registration of a candidate is, as the dictionary 入职登记状态 numbers it. */
export const RegistrationState = { notSent: 61, sent: 62, filledIn: 63, confirmed: 64 } as const

const known = object(storedFields)

/** Where he works, and on which terms. */
const place = {
  depart_id: orNum(),
  post_id: orNum(),
  employee_type: orNum(),
  ...pick(known, ['job_id', 'customer_contract_company_id', 'salary_type', 'work_location']).entries,
}

/** What the personnel department writes down of somebody who is to come. */
export const offerFields = {
  real_name: mustName('请输入员工姓名'),
  mobile: mobileNumber('请输入手机号码'),
  sex: orNum(),
  mailbox: orText(),
  expect_entry_date: orDate,
  ...place,
  /** 1 when he was invited by SMS. */
  is_register: orNum(),
}

/** What is settled when he begins. */
export const entryFields = {
  ...place,
  entry_time: orDate,
  probation_type: orNum(),
  expect_to_formal_time: orDate,
  company_age_start_time: orDate,
  employee_status: orNum(),
  probation_salary: orText(),
  regular_salary: orText(),
  social_insurance_date: orDate,
  accumulation_fund_date: orDate,
  /** What he will be responsible for. */
  remarks: orText(),
}

const further = (part: Parameters<typeof furtherOf>[0]) => furtherOf(part, askedFields)

/** What he tells of himself, by the part of the form that it stands in. */
export const registrationFields = {
  person: {
    ...pick(known, [
      'nation',
      'face',
      'id_card_type',
      'id_card',
      'id_card_effect',
      'id_card_validity',
      'is_long',
      'birth',
      'marriage',
      'bred',
      'first_working_time',
      'native_city_ids',
      'native_city_cns',
      'census_register',
      'city_ids',
      'city_cns',
      'permanent_address',
      'education',
      'health_certificate_start',
      'health_certificate_validity',
    ]).entries,
    ...further('base'),
    domicile_address: orText(),
    height: orText(),
    weight: orText(),
  },
  card: pick(known, ['bank_card_no', 'bank_name', 'bank_card_deposit_bank']).entries,
  social: { ...schemasOf(fileParts.social), ...further('social') },
  contact: {
    ...pick(known, ['qq', 'wechat_number', 'urgent_contact', 'urgent_contact_number', 'current_address'])
      .entries,
    ...further('contact'),
  },
  job: further('post'),
}

export const candidateFields = {
  ...offerFields,
  ...entryFields,
  ...registrationFields.person,
  ...registrationFields.card,
  ...registrationFields.social,
  ...registrationFields.contact,
  ...registrationFields.job,
  employee_remark: orText(),
  social_risk_info: orText(),
  /** His answers to the company's own fields, as JSON. */
  custom: orMade,
  /** His documents as stored files, by what they are. */
  annex: nullish(json(record(string(), string())), {}),
  /** The names of what he has told, or personnel put right: the rest of somebody who has a file is known from there. */
  wrote: nullish(array(string())),
  sign: orText(),
  sign_date: orDate,
  /** Whether somebody vouches for who he is, and who. */
  is_auth: orNum(),
  auth_type: orNum(),

  state: optional(picklist(['pending', 'hired', 'given up']), 'pending'),
  register_status: orNum(RegistrationState.notSent),
  /** Stands in the address under which he registers; nobody can guess it. */
  secret: orText(),
  /** 1 when he becomes an employee by himself on his first day. */
  is_auto: orNum(),
  /** Who has planned that. */
  planned_by: orNum(),
  /** The employee that he has become, and the one that he was before. */
  hired: orNum(),
  worked_as: orNum(),
  staff_approval_id: orNum(),
  /** 1 when nobody had expected him until that request was granted. */
  is_requested: orNum(),
  give_up_reason: orNum(),
  give_up_remarks: orText(),
  /** Who wrote him down; empty when he came by himself. */
  added_by: orText(),
}

const period = { start_date: orDate, end_date: orDate, is_long: orNum() }
/** What he brings with him, as lists; `custom` holds the answers to the company's own fields. */
export const broughtFields = {
  staffEducation: {
    school: orText(),
    major: orText(),
    education: orNum(),
    scholar: orNum(),
    ...period,
    remarks: orText(),
    custom: orMade,
  },
  staffWork: {
    work_unit: orText(),
    job: orText(),
    ...period,
    witness: orText(),
    witness_phone: orText(),
    quit_reason: orText(),
    quit_amount: orText(),
    remarks: orText(),
    custom: orMade,
  },
  staffFamily: {
    full_name: orText(),
    self_relation: orText(),
    telephone: orText(),
    work_unit: orText(),
    take_office: orText(),
    custom: orMade,
  },
  staffTraining: {
    training_name: orText(),
    training_unit: orText(),
    ...period,
    training_hours: orText(),
    training_score: orText(),
    training_certificate_name: orText(),
    remarks: orText(),
    custom: orMade,
  },
}
/** What personnel knows each line by; candidates are asked for what the company wants to know. */
export const lineNames = {
  staffEducation: { school: must('请填写毕业院校') },
  staffWork: { work_unit: must('请填写工作单位') },
  staffFamily: { full_name: must('请填写成员姓名') },
  staffTraining: { training_name: must('请填写培训名称') },
}
type Values<E extends ObjectEntries> = InferOutput<ObjectSchema<E, undefined>>
export type Brought = keyof typeof broughtFields
/** The lists as they were written down. */
export type ToldLists = {
  [part in Brought]: Values<(typeof broughtFields)[part]>[]
}

export type Line = Record<string, unknown>
/** By what a line is known again, and what tells it from others of that name where both have it. */
const KNOWN_BY: Record<Brought, readonly [name: string, also?: string]> = {
  staffEducation: ['school', 'education'],
  staffWork: ['work_unit', 'start_date'],
  staffFamily: ['full_name'],
  staffTraining: ['training_name', 'start_date'],
}
/** Whether two lines are about the same, such as one school. */
export function isSameLine(part: Brought, one: Line, other: Line) {
  const [name, also = ''] = KNOWN_BY[part]
  const mayBe = one[also] === other[also] || !isFilled(one[also]) || !isFilled(other[also])
  return one[name] === other[name] && mayBe
}
