/*
 * Flattens the form's fields into pairs of key and current value, descending into the rows of
 * sections, and answers the asked conditions from them by name.
 */
import {
  type CustomFieldDefinition,
  type CustomValues,
  isSection,
  customFieldKey,
} from '@/kit/custom/definition.ts'
import { isFormula, resultOf } from '@/kit/custom/formulas.ts'
import { itemsOf } from '@/kit/form/fields.ts'
import type { ConditionValue } from './api.ts'

/** What the approvers depend on, with the values that the form holds now; of several rows the last one counts. */
export function conditionOf(
  asked: readonly ConditionValue[],
  fields: readonly CustomFieldDefinition[],
  record: CustomValues,
): ConditionValue[] {
  function valuesOf(among: readonly CustomFieldDefinition[], values: CustomValues): [string, unknown][] {
    return among.flatMap((field): [string, unknown][] => {
      const key = customFieldKey(field)
      if (isSection(field))
        return itemsOf<CustomValues>(values[key]).flatMap((row) => valuesOf(field.children ?? [], row))
      // A formula is worked out from its neighbours in the same row, not read from the record.
      return [[key, isFormula(field) ? resultOf(field, among, values, 'template') : values[key]]]
    })
  }
  const values = new Map(valuesOf(fields, record))
  // An emptied field gives '', while a name that the form lacks, or whose section has no rows,
  // keeps the value it came with.
  return asked.map(({ name, value }) => ({
    name,
    value: values.has(name) ? (values.get(name) ?? '') : value,
  }))
}
