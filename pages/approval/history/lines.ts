/*
 * Turns a row of the history into short lines of label and value, from nested pairs for expenses
 * and from two parallel lists otherwise.
 */
import { isEmpty } from '@/kit/form/fields.ts'
import { ApprovalType, isCustom } from '../kinds.ts'
import type { ApprovalRow } from '../types.ts'

const LONGEST = 12
const cut = (text: string) => (text.length > LONGEST ? `${text.slice(0, LONGEST)}...` : text)

/** What was asked for: each filled field with its value, of expenses each item. */
export function linesOf(row: ApprovalRow): string[] {
  if (Number(row.approval_type) === ApprovalType.expense)
    return (row.approve_attr ?? []).flat().map(([label, value]) => `${label} :${cut(String(value ?? ''))}`)
  const { field_serialize = [], value_serialize = [] } = row
  const colon = isCustom(row) ? ':' : ' :'
  return field_serialize.flatMap((label, index) => {
    const value = value_serialize[index]
    // An empty array makes `flatMap` drop the field, while `index` still pairs the later labels
    // with their own values.
    return isEmpty(value) ? [] : `${label}${colon}${[value].flat().join('/')}`
  })
}
