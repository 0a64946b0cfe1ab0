/*
 * Gives shifts, overtime rules, card replacement rules and legal holidays their typed calls.
 * Queries and bodies pass through as they are given, so records must be shaped before they get
 * here, and the reply's code is left to the caller. What is edited is read with httpGet and saved
 * with httpPost on the same path; what is new goes through httpCreate.
 */
import type { Id } from '@bridge'
import { httpCreate, httpGet, httpPost } from '@/core/http.ts'
import type { LegalHolidayDay } from './holidays/holidays.ts'
import type { CardRuleChoices, CardRuleRow, SentCardRule } from './rules/card-rule.ts'
import type { OvertimeModeRule, OvertimeRuleRow } from './rules/overtime.ts'
import type { Allowances, sentShift, ShiftRow, ShiftSetting } from './shift/shift.ts'

/** What attendance asks of the service. */

interface Paging {
  page: number
  page_size: number
}
export interface PageOf<Row> {
  data: Row[]
  total: number
}

/**
 * All four parts are required, unlike in the lists of rules below, so a caller without a filter
 * still has to pass a value for it.
 */
export const fetchShiftList = (query: Paging & { shift_name: string; depart_id: Id }) =>
  httpGet<PageOf<ShiftRow>>('/desktop/customer.customer_shift_setting/list', query)
/** Types of shifts and names of days, by their codes. */
export type ShiftChoices = Record<'shift_type' | 'work_shift', Record<string, string>>
export const fetchShiftAddForm = () => httpGet<ShiftChoices>('/desktop/customer.customer_shift_setting/add')
/**
 * The allowances lie under relaxed_data inside info, next to the shift's own settings.
 */
export const fetchShiftEditForm = (query: { shift_setting_id: Id }) =>
  httpGet<{ info: ShiftSetting & { relaxed_data: Allowances } }>(
    '/desktop/customer.customer_shift_setting/edit',
    query,
  )
/**
 * The body has the type that sentShift returns, so changing that function changes what adding and
 * editing accept. The import is of types only, and nothing of shift.ts is loaded for it.
 */
export const addShift = (shift: ReturnType<typeof sentShift>) =>
  httpCreate('/desktop/customer.customer_shift_setting/add', shift)
export const editShift = (shift: ReturnType<typeof sentShift>) =>
  httpPost('/desktop/customer.customer_shift_setting/edit', shift)
export const deleteShift = (body: { shift_setting_id: Id }) =>
  httpPost('/desktop/customer.customer_shift_setting/delete', body)

/**
 * Can be called with nothing at all; then neither a page nor its size is sent.
 */
export const fetchOvertimeRuleList = (query: Partial<Paging> & { overtime_name?: string } = {}) =>
  httpGet<PageOf<OvertimeRuleRow>>('/desktop/customer.CustomerOvertimeRule/list', query)
/** One kind of day of a rule, and what is said of all of it. */
export interface OvertimeInfo extends OvertimeModeRule {
  overtime_name: string
  suit_range: string
  suit_range_cn?: string[]
}
/**
 * Reads one kind of day, so a whole rule takes a call for each overtime_mode, while saving sends
 * all of them together in one value.
 */
export const fetchOvertimeRuleEditForm = (query: { overtime_rule_id: Id; overtime_mode: number }) =>
  httpGet<{ info: OvertimeInfo }>('/desktop/customer.CustomerOvertimeRule/edit', query)
interface SentOvertimeRule {
  overtime_name: string
  suit_range: string
  /** The JSON text of its three kinds of day. */
  value: string
}
export const addOvertimeRule = (rule: SentOvertimeRule) =>
  httpCreate('/desktop/customer.CustomerOvertimeRule/add', rule)
export const editOvertimeRule = (rule: SentOvertimeRule & { overtime_rule_id: Id }) =>
  httpPost('/desktop/customer.CustomerOvertimeRule/edit', rule)

export const fetchCardReplacementRuleList = (
  query: Partial<Paging> & { card_replacement_name?: string } = {},
) => httpGet<PageOf<CardRuleRow>>('/desktop/customer.CustomerCardReplacementRule/list', query)
export const fetchCardReplacementRuleAddForm = () =>
  httpGet<CardRuleChoices>('/desktop/customer.CustomerCardReplacementRule/add')
/**
 * The info has the type that adding and editing send, so it can go back in the same shape; only
 * the rule's id has to be joined to it for an edit.
 */
export const fetchCardReplacementRuleEditForm = (query: { card_replacement_rule_id: Id }) =>
  httpGet<{ info: SentCardRule }>('/desktop/customer.CustomerCardReplacementRule/edit', query)
export const addCardReplacementRule = (rule: SentCardRule) =>
  httpCreate('/desktop/customer.CustomerCardReplacementRule/add', rule)
export const editCardReplacementRule = (rule: SentCardRule & { card_replacement_rule_id: Id }) =>
  httpPost('/desktop/customer.CustomerCardReplacementRule/edit', rule)

export const fetchLegalHolidayCalendar = (query: { month: string }) =>
  httpGet<{ list: LegalHolidayDay[] }>(
    '/desktop/customer.CustomerLegalHolidayCalendar/legalHolidayCalendar',
    query,
  )
