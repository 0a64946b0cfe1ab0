import { type Field, itemsOf, type Option, valuesOf } from '@/kit/form/fields.ts'
import type { Filling } from '../form/request-form.ts'

/** Forms with rows of items begin with one, and send them as JSON text. */
export const firstRow = <I extends object>(fields: readonly Field<I>[]): I[] => [valuesOf(fields)]
export const sentRows = <R extends { items: object[] }>(record: R) => ({
  ...record,
  items: JSON.stringify(record.items),
})
export const restoreRows = <I extends object>(record: { items: I[] }, fields: readonly Field<I>[]) => {
  const items = itemsOf<I>(record.items)
  record.items = items.length ? items : firstRow(fields)
}

/** Choices that the settings of a form bring along. */
export const byName = (list: unknown): Option[] =>
  ((list ?? []) as { id: number; name: string }[]).map(({ id, name }) => ({ value: id, label: name }))

/** What is missing is said with the company's name for it. */
export const mustHave = <R extends object, A extends object>(
  { label }: Filling<R, A>,
  fields: readonly Field<R>[],
): Field<R>[] =>
  fields.map((field) =>
    field.required === true ? { ...field, required: `${label(field.key, field.label)}不能为空` } : field,
  )
