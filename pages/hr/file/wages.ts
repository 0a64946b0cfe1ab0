/*
 * Describes the pay part of an employee's file in three independent groups: bank card, monthly
 * salary and social insurance. Each list is typed by its own record, so a field name that the
 * record lacks is a type error.
 */
import { type Field, radio, text, YES_NO } from '@/kit/form/fields.ts'

/** The account that somebody's salary goes to. */
export interface SalaryCard {
  bank_card_no: string
  bank_card_opening_city: string
  bank_name: string
  bank_card_deposit_bank: string
}
export const cardFields: Field<SalaryCard>[] = [
  text('bank_card_no', '工资卡卡号', { placeholder: '请输入卡号' }),
  text('bank_card_opening_city', '工资卡开户城市', { placeholder: '请输入开户城市' }),
  text('bank_name', '银行名称'),
  text('bank_card_deposit_bank', '工资卡开户行', { placeholder: '请输入开户行' }),
]

/** What somebody earns in a month. */
export interface MonthlySalary {
  /**
   * Both amounts are texts and are edited in text fields, so convert them before calculating.
   */
  probation_salary: string
  regular_salary: string
}
export const wageFields: Field<MonthlySalary>[] = [
  text('probation_salary', '试用期工资'),
  text('regular_salary', '正式工资'),
]

export interface SocialInsurance {
  personal_social_security_account: string
  /** Whether the first payment is made in this city. */
  is_local_first_payment: number | string
  personal_provident_fund_account: string
  /**
   * The same question for the provident fund, answered independently of the one above. Either may
   * hold a number or a text, so compare after `Number`.
   */
  is_local_first_payment_of_provident_fund: number | string
}
export const socialFields: Field<SocialInsurance>[] = [
  text('personal_social_security_account', '个人社保账户', { placeholder: '请输入社保账户' }),
  radio('is_local_first_payment', '是否本地首次缴纳社保', YES_NO),
  text('personal_provident_fund_account', '个人公积金账户', { placeholder: '请输入公积金账户' }),
  radio('is_local_first_payment_of_provident_fund', '是否本地首次缴纳公积金', YES_NO),
]
