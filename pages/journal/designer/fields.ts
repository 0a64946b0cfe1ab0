import { newChoice, newQuestion } from '@/kit/questions/questions.ts'
import type { JournalFormField } from '../api.ts'
import { type DesignField, fieldKinds, fieldOffersChoices, JournalFieldType, takesFiles } from '../kinds.ts'

export const OTHER = '其他'

/** A stored field as the designer holds it. "其他" is stored as the last answer. */
export function readField({
  key,
  name,
  tip = '',
  type,
  required,
  max,
  limit,
  item = [],
}: JournalFormField): DesignField {
  const other = fieldOffersChoices(type) && item.length > 1 && item.at(-1) === OTHER
  const kind = fieldKinds.find((one) => one.type === type) ?? { type, name: '', about: '', icon: '' }
  return newQuestion<DesignField>(kind, {
    key,
    name,
    tip,
    required: Number(required) === 1,
    max: max ?? 1,
    limit: limit ?? 1,
    other,
    choices: (other ? item.slice(0, -1) : item).map((one) => newChoice(one)),
  })
}

/** The field as it is stored, at its place in the form. */
export const writeField = (
  { key, name, tip, type, required, ...field }: DesignField,
  at: number,
): JournalFormField => ({
  key,
  name,
  tip,
  type,
  ...(type === JournalFieldType.boxes && { max: field.max }),
  ...(takesFiles(type) && { limit: field.limit }),
  item: fieldOffersChoices(type)
    ? [...field.choices.map((one) => one.name), ...(field.other ? [OTHER] : [])]
    : [],
  required: Number(required),
  index: at + 1,
})
