import { evaluateMathExpression } from '@/core/arithmetic.ts'
import { isEmpty, itemsOf } from '../form/fields.ts'
import {
  type CustomFieldDefinition,
  type CustomValues,
  isSection,
  customFieldKey,
  type CustomFieldPlace,
  type FormulaToken,
} from './definition.ts'

/** As digits, which formulas take; what is below zero stands for itself in parentheses. */
function inDigits(number: number) {
  const digits = String(number).includes('e') ? number.toFixed(20) : String(number)
  return number < 0 ? `(${digits})` : digits
}
function signOf(token: FormulaToken | null) {
  const text = String(token).trim().replace('×', '*').replace('÷', '/')
  return /^[\d.+\-*/()]+$/.test(text) ? text : ''
}
const isOperand = (token: FormulaToken | null): token is { vModel: string } =>
  typeof token === 'object' && Boolean(token?.vModel)

/** What a formula comes to; empty when that can't be said. Nothing of it is ever run as code. */
export function calculate(
  { expression = [], required }: Pick<CustomFieldDefinition, 'expression' | 'required'>,
  valueOf: (key: string) => unknown,
  place: CustomFieldPlace,
): number | '' {
  const isTemplate = place === 'template'
  const values = expression.map((token) => (isOperand(token) ? valueOf(token.vModel) : signOf(token)))
  const isMissing = expression.some((token, index) => isOperand(token) && isEmpty(values[index]))
  if (isMissing && (isTemplate || required)) return ''
  const numberIn = (value: unknown) =>
    isTemplate ? Number.parseFloat(String(value)) : Number(isEmpty(value) ? 0 : value) || 0
  const text = values.map((value, index) =>
    isOperand(expression[index]!) ? inDigits(numberIn(value)) : value,
  )
  const result = evaluateMathExpression(text.join(''))
  if (Number.isNaN(result)) return ''
  // A tenth has no end in binary numbers; what that leaves behind the digits is nobody's result.
  return Number(isTemplate ? result.toPrecision(15) : result.toFixed(6)) || 0
}

/**
 * The value of a calculation field, worked out from what its neighbours hold now. Within a section these are the
 * fields of the same row.
 */
export function resultOf(
  field: CustomFieldDefinition,
  among: readonly CustomFieldDefinition[],
  values: CustomValues,
  place: CustomFieldPlace,
  above: readonly CustomFieldDefinition[] = [],
): number | '' {
  // A formula that leads back to itself has no result.
  if (above.includes(field)) return ''
  const valueIn = (fields: readonly CustomFieldDefinition[], record: CustomValues, key: string) => {
    const one = fields.find((one) => customFieldKey(one) === key && !isSection(one))
    if (!one) return undefined
    return { value: isFormula(one) ? resultOf(one, fields, record, place, [...above, field]) : record[key] }
  }
  const find = (key: string) => {
    const own = valueIn(among, values, key)
    if (own || place === 'template') return own?.value
    for (const section of among.filter(isSection))
      for (const row of itemsOf<CustomValues>(values[customFieldKey(section)])) {
        const found = valueIn(section.children ?? [], row, key)
        if (found) return found.value
      }
  }
  return calculate(field, find, place)
}
export const isFormula = ({ tag }: CustomFieldDefinition) => tag === 'fc-calculate'
